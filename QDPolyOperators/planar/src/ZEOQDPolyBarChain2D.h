#pragma once

#include <vector>

#include "ZEOPolygonalTools/ZEOPolyElements2D.h"

struct ZEOPolyWire2D;

// A wire of a polygon that is being divided into edges. Bar i connects vertex i with the next one, along the chain or
// against it. In a closed chain, the last vertex is the first one again.
class ZEOQDPolyBarChain2D {
 public:
  explicit ZEOQDPolyBarChain2D(const ZEOPolyWire2D& wire);

  std::vector<ZEOPolyBar2D*> bars;
  std::vector<ZEOPolyVertex2D*> vertices;

  int GetNbBars() const { return static_cast<int>(bars.size()); }
  bool IsClosed() const { return vertices.front() == vertices.back(); }
  bool RunsAlong(int bar) const { return bars[bar]->GetStart() == vertices[bar]; }

  // Returns the vertices at which the edges end, in ascending order; the first edge begins at vertex 0. `isCut` decides
  // where edges end, given the bars before and after a vertex. A closed chain is rotated to begin at such a vertex, and
  // gets at least two edges, because the border of a face needs several.
  template <class IsCut>
  std::vector<int> FindEndsOfEdges(IsCut isCut) {
    if (IsClosed() && !IsBranch(vertices[0]) && !isCut(bars.back(), vertices[0], bars[0])) {
      int first = 1;
      while (first < GetNbBars() && !isCut(bars[first - 1], vertices[first], bars[first])) ++first;
      if (first < GetNbBars()) StartAt(first);
    }
    std::vector<int> ends;
    for (int i = 1; i < GetNbBars(); ++i) {
      if (isCut(bars[i - 1], vertices[i], bars[i])) ends.push_back(i);
    }
    if (IsClosed() && ends.empty()) ends.push_back((GetNbBars() + 2) / 2 - 1);
    ends.push_back(GetNbBars());
    return ends;
  }

 private:
  static bool IsBranch(const ZEOPolyVertex2D* vertex);
  void StartAt(int vertex);
};
