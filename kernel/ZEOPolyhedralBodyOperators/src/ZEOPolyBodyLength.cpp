/*
 * Measures the total length of a body's edges and finds the start, end, middle and centre of the
 * line that they form. Walk first strings the edges into chains and breaks them into straight
 * bars, all in walking direction. ComputeEdgesLength then goes over these bars twice, because the
 * middle can only be located once the total length is known.
 */
#include "ZEOPolyhedralBodyOperators/ZEOPolyBodyLength.h"

#include <deque>
#include <vector>

#include "ZEOMathematics/ZEOMathPoint.h"
#include "ZEOPolyhedralInterfaces/ZEOIPolyCurve.h"
#include "ZEOPolyhedralObjects/ZEOPolyEdgeUse.h"

namespace {

struct Bar {
  ZEOMathPoint from, to;
  double GetLength() const { return from.DistanceTo(to); }
};

// Follows the edges of a body one after the other, chain by chain.
class Walk {
 public:
  explicit Walk(const ZEOPolyBody& body) {
    const int nbEdges = body.GetNbEdges();
    // Indexed by tag, which assumes that no edge has a higher tag than the last one.
    if (nbEdges > 0) _isPassed.resize(body.GetEdge(nbEdges)->GetCellTag() + 1);
    for (int i = 1; i <= nbEdges; ++i)
      if (!_isPassed[body.GetEdge(i)->GetCellTag()]) AddChain(*body.GetEdge(i));
  }
  const std::vector<Bar>& GetBars() const { return _bars; }

 private:
  struct Use {
    const ZEOPolyEdge* edge;
    bool isForward;
  };

  // Extends the chain from the end of the edge first, then from its start. So a closed chain begins at the start of the
  // edge.
  void AddChain(const ZEOPolyEdge& edge) {
    std::deque<Use> chain = {{&edge, true}};
    _isPassed[edge.GetCellTag()] = true;
    // Where several edges meet, the walk takes the first one not yet passed; the others join later
    // or start chains of their own.
    for (const ZEOPolyVertex* at = edge.GetEndVertex(); const ZEOPolyEdge* next = PassEdgeAt(at);) {
      chain.push_back({next, next->GetStartVertex() == at});
      at = chain.back().isForward ? next->GetEndVertex() : next->GetStartVertex();
    }
    for (const ZEOPolyVertex* at = edge.GetStartVertex(); const ZEOPolyEdge* next = PassEdgeAt(at);) {
      chain.push_front({next, next->GetEndVertex() == at});
      at = chain.front().isForward ? next->GetStartVertex() : next->GetEndVertex();
    }
    for (const Use& use : chain) AddBars(use);
  }

  const ZEOPolyEdge* PassEdgeAt(const ZEOPolyVertex* vertex) {
    for (ZEOPolyVertexEdgeIterator it(vertex); !it.End(); ++it) {
      if (_isPassed[it.GetEdge()->GetCellTag()]) continue;
      // Marking the edge before it is returned keeps it from being used twice and ends the walk
      // around a closed chain.
      _isPassed[it.GetEdge()->GetCellTag()] = true;
      return it.GetEdge();
    }
    return nullptr;
  }

  void AddBars(const Use& use) {
    const ZEOIPolyCurve* curve = ZEOPolyGetAnyCurve(*use.edge);
    const int nbVertices = curve ? curve->GetNbVertices() : 0;
    const auto getPlace = [&](int rank) {
      ZEOMathPoint place;
      // A backward edge is read from its far end: with 5 vertices, rank 1 gives vertex 5 and rank
      // 2 gives vertex 4.
      curve->GetVertexPosition(use.isForward ? rank : nbVertices + 1 - rank, place);
      return place;
    };
    for (int rank = 1; rank < nbVertices; ++rank) _bars.push_back({getPlace(rank), getPlace(rank + 1)});
  }

  std::vector<bool> _isPassed;  // by tag
  std::vector<Bar> _bars;
};

}  // namespace

HRESULT ZEOPolyBodyLength::ComputeEdgesLength(const ZEOPolyBody& body, double& length, ZEOMathPoint& start,
                                              ZEOMathPoint& end, ZEOMathPoint& middle, ZEOMathPoint& centre) const {
  length = 0;
  start = end = middle = centre = ZEOMathPoint();
  const Walk walk(body);
  ZEOMathPoint weighted;
  for (const Bar& bar : walk.GetBars()) {
    length += bar.GetLength();
    // Each bar counts by its own midpoint times its length, so finely divided curves don't pull
    // the centre towards them.
    weighted = weighted + bar.GetLength() * (0.5 * bar.from + 0.5 * bar.to);
  }
  // Without any length, the points stay at their defaults, and the division below is avoided.
  if (length == 0) return S_FALSE;
  // With several chains, start and end may belong to different ones.
  start = walk.GetBars().front().from;
  end = walk.GetBars().back().to;
  centre = 1 / length * weighted;

  double left = length / 2;
  for (const Bar& bar : walk.GetBars()) {
    // With bars of length 2 and 4, left is 3: the first bar leaves 1, so the middle lies a quarter
    // along the second. Gaps between chains add nothing.
    if (left <= bar.GetLength()) {
      middle = bar.from + (bar.GetLength() > 0 ? left / bar.GetLength() : 0) * (bar.to - bar.from);
      break;
    }
    left -= bar.GetLength();
  }
  return S_OK;
}
