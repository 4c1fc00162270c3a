#include "ZEOPolyhedralObjects/ZEOPolyBarChains.h"

#include <algorithm>
#include <utility>

#include "WQ2CLAMP/ZEOSmallVector.h"
#include "ZEOPolyhedralInterfaces/ZEOIPolyMesh.h"
#include "ZEOPolyhedralObjects/ZEOPolyBody.h"
#include "ZEOPolyhedralObjects/ZEOPolySurfaceVertexLine.h"

namespace {

constexpr int None = -1;

struct Bar {
  int start, end;
  ZEOSmallVector<int, 2> faces;  // ascending
};

// Returns the bars in the order of their first sides, with the direction of these.
std::vector<Bar> MakeBars(const std::vector<ZEOPolyBarSide>& sides) {
  std::vector<Bar> bars;
  ZEOMapOfIntIntToInt numberOf;
  for (const ZEOPolyBarSide& side : sides) {
    const auto [lower, higher] = std::minmax(side.start, side.end);
    int number = static_cast<int>(bars.size());
    if (numberOf.Insert(lower, higher, number) == S_OK)
      bars.push_back({side.start, side.end, {}});
    else
      numberOf.Locate(lower, higher, number);
    bars[number].faces.push_back(side.face);
  }
  for (Bar& bar : bars) std::sort(bar.faces.begin(), bar.faces.end());
  return bars;
}

// Numbers the ends of bars: bar i has the ends 2 i (its start) and 2 i + 1.
class BarEnds {
 public:
  BarEnds(const std::vector<Bar>& bars, const ZEOHTable_D& chainEnds) : _bars(bars), _other(2 * bars.size(), None) {
    constexpr int Many = -2;
    ZEOMapOfIntToInt firstAt;
    for (int end = 0; end < std::ssize(_other); ++end) {
      const int vertex = GetVertex(end);
      if (chainEnds.Contains(vertex) || firstAt.Insert(vertex, end) == S_OK) continue;
      const int first = firstAt.Get(vertex);
      if (first == Many) continue;
      if (_other[first] == None) {
        _other[first] = end;
        _other[end] = first;
      } else {
        _other[std::exchange(_other[first], None)] = None;
        firstAt.Set(vertex, Many);
      }
    }
  }

  int GetVertex(int end) const { return end % 2 == 0 ? _bars[end / 2].start : _bars[end / 2].end; }

  // Returns the end of another bar with which a chain continues there, or `None`.
  int GetNext(int end) const {
    const int other = _other[end];
    return other != None && std::ranges::equal(_bars[other / 2].faces, _bars[end / 2].faces) ? other : None;
  }

 private:
  const std::vector<Bar>& _bars;
  // By end: the only other end at the same vertex, or `None`.
  std::vector<int> _other;
};

}  // namespace

std::vector<ZEOPolyBarChain> ZEOPolyJoinBars(const std::vector<ZEOPolyBarSide>& sides, const ZEOHTable_D& chainEnds) {
  const std::vector<Bar> bars = MakeBars(sides);
  const BarEnds ends(bars, chainEnds);
  std::vector<bool> isUsed(bars.size());

  // Appends the vertices of the chain from a bar through one of its ends. Returns false if the chain comes back to the
  // bar.
  const auto follow = [&](int from, ZEORawCollint& chain) {
    chain.Append(ends.GetVertex(from));
    for (int end = ends.GetNext(from); end != None; end = ends.GetNext(end)) {
      if (end / 2 == from / 2) return false;
      isUsed[end / 2] = true;
      end ^= 1;
      chain.Append(ends.GetVertex(end));
    }
    return true;
  };

  std::vector<ZEOPolyBarChain> chains;
  for (int first = 0; first < std::ssize(bars); ++first) {
    if (isUsed[first]) continue;
    isUsed[first] = true;
    ZEORawCollint before, after;
    const bool hasEnds = follow(2 * first + 1, after);
    if (hasEnds) {
      follow(2 * first, before);
      before.Reverse();
    } else {
      before.Append(bars[first].start);
    }
    before.Append(after);
    chains.push_back({std::move(before), {bars[first].faces.begin(), bars[first].faces.end()}, hasEnds});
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
  // If the chain has no ends, the last edge passes the vertex where the chain was opened.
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
