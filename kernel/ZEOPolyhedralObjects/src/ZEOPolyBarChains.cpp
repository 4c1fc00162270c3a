#include "ZEOPolyhedralObjects/ZEOPolyBarChains.h"

#include <algorithm>
#include <numeric>
#include <tuple>
#include <unordered_map>

#include "ZEOPolyhedralInterfaces/ZEOIPolyMesh.h"
#include "ZEOPolyhedralObjects/ZEOPolyBody.h"
#include "ZEOPolyhedralObjects/ZEOPolySurfaceVertexLine.h"

namespace {

struct Bar {
  int start, end;
  std::vector<int> faces;  // ascending
};

// In the order of their first sides.
std::vector<Bar> MakeBars(const std::vector<ZEOPolyBarSide>& sides) {
  std::vector<int> order(sides.size());
  std::iota(order.begin(), order.end(), 0);
  const auto key = [&](int i) { return std::minmax({sides[i].start, sides[i].end}); };
  std::stable_sort(order.begin(), order.end(), [&](int i, int j) { return key(i) < key(j); });

  std::vector<Bar> barOfSide(sides.size());  // of the first side of each bar
  for (auto first = order.begin(); first != order.end();) {
    const ZEOPolyBarSide& side = sides[*first];
    Bar& bar = barOfSide[*first] = {side.start, side.end, {}};
    const auto barKey = key(*first);
    for (; first != order.end() && key(*first) == barKey; ++first) bar.faces.push_back(sides[*first].face);
    std::sort(bar.faces.begin(), bar.faces.end());
  }
  std::erase_if(barOfSide, [](const Bar& bar) { return bar.faces.empty(); });
  return barOfSide;
}

// Finds the bar with which a chain goes on.
class Junctions {
 public:
  Junctions(const std::vector<Bar>& bars, const ZEOHTable_D& ends) : _bars(bars), _ends(ends) {
    for (int bar = 0; bar < std::ssize(bars); ++bar) {
      for (const int vertex : {bars[bar].start, bars[bar].end}) {
        Junction& junction = _junctions[vertex];
        if (junction.count < 2) junction.bar[junction.count] = bar;
        ++junction.count;
      }
    }
  }

  // -1 when the chain ends at the vertex.
  int GetNext(int bar, int vertex) const {
    const Junction& junction = _junctions.at(vertex);
    if (junction.count != 2 || _ends.Contains(vertex)) return -1;
    const int next = junction.bar[junction.bar[0] == bar];
    return _bars[next].faces == _bars[bar].faces ? next : -1;
  }

 private:
  struct Junction {
    int count = 0, bar[2];
  };
  const std::vector<Bar>& _bars;
  const ZEOHTable_D& _ends;
  std::unordered_map<int, Junction> _junctions;
};

}  // namespace

std::vector<ZEOPolyBarChain> ZEOPolyJoinBars(const std::vector<ZEOPolyBarSide>& sides, const ZEOHTable_D& ends) {
  const std::vector<Bar> bars = MakeBars(sides);
  const Junctions junctions(bars, ends);
  std::vector<bool> isUsed(bars.size());

  // Appends the way from a bar through one of its ends; false when it comes back to the bar.
  const auto follow = [&](int first, int vertex, ZEORawCollint& way) {
    way.Append(vertex);
    for (int bar = junctions.GetNext(first, vertex); bar >= 0; bar = junctions.GetNext(bar, vertex)) {
      if (bar == first) return false;
      isUsed[bar] = true;
      vertex = bars[bar].start == vertex ? bars[bar].end : bars[bar].start;
      way.Append(vertex);
    }
    return true;
  };

  std::vector<ZEOPolyBarChain> chains;
  for (int first = 0; first < std::ssize(bars); ++first) {
    if (isUsed[first]) continue;
    isUsed[first] = true;
    ZEORawCollint before, after;
    const bool hasEnds = follow(first, bars[first].end, after);
    if (hasEnds) {
      follow(first, bars[first].start, before);
      before.Reverse();
    } else {
      before.Append(bars[first].start);
    }
    before.Append(after);
    chains.push_back({std::move(before), bars[first].faces, hasEnds});
  }
  return chains;
}

void ZEOPolyMakeEdges(ZEOPolyBody& body, const ZEOPolyBarChain& chain, ZEORawCollint cuts,
                      const std::vector<ZEOPolyFace*>& faces, ZEOMapOfIntToPtr& vertexAt) {
  const auto getVertex = [&](int meshVertex) {
    ZEOPolyVertex* vertex = nullptr;
    if (!vertexAt.Locate(meshVertex, vertex)) vertexAt.Insert(meshVertex, vertex = body.MakeVertex());
    return vertex;
  };
  const int last = chain.vertices.Size();
  for (int& cut : cuts) {
    if (cut < 1 || cut > last || (cut == last && !chain.hasEnds)) cut = 1;
  }
  if (chain.hasEnds || cuts.Size() == 0) cuts.Append(1);
  if (chain.hasEnds) cuts.Append(last);
  cuts.Sort();
  cuts.RemoveDuplicates();
  // Without ends the last edge runs over the place where the chain was opened.
  if (!chain.hasEnds) cuts.Append(cuts[1] + last - 1);

  for (int i = 1; i < cuts.Size(); ++i) {
    ZEORawCollint piece;
    for (int k = cuts[i]; k <= cuts[i + 1]; ++k) piece.Append(chain.vertices[k > last ? k - last + 1 : k]);
    ZEOPolyVertex* start = getVertex(piece[1]);
    ZEOPolyEdge* edge = body.MakeEdge(start, getVertex(piece[piece.Size()]));
    for (const int face : chain.faces) {
      const ZEORef<ZEOPolySurfaceVertexLine> line(ZEOPolySurfaceVertexLine::New(faces[face]->GetSurface()->GetMesh()));
      for (const int vertex : piece) line->Append(vertex);
      body.FaceAddEdge(faces[face], edge, line.Get(), 0);
    }
  }
}
