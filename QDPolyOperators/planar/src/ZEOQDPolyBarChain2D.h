#pragma once

#include <vector>

#include "ZEOPolygonalTools/ZEOPolyElements2D.h"

struct ZEOPolyWire2D;

// A wire of a polygon on its way to become edges: bar i runs between vertex i and the next one, along the chain or
// against it. A closed chain ends with its first vertex.
class ZEOQDPolyBarChain2D {
 public:
  explicit ZEOQDPolyBarChain2D(const ZEOPolyWire2D& wire);

  std::vector<ZEOPolyBar2D*> bars;
  std::vector<ZEOPolyVertex2D*> vertices;

  int GetNbBars() const { return static_cast<int>(bars.size()); }
  bool IsClosed() const { return vertices.front() == vertices.back(); }
  bool RunsAlong(int bar) const { return bars[bar]->GetStart() == vertices[bar]; }

  // The vertices at which the edges end, in ascending order; the first edge starts at vertex 0. Edges end where the cut
  // rule says so, given the bars before and after a vertex. A closed chain is turned to begin there, and becomes two
  // edges at least: a face needs a border of several.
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
