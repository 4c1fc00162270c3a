#include <unordered_map>

#include "ZEOGeometricObjects/ZEOCrvParam.h"
#include "ZEOMathematics/ZEOMathPoint.h"
#include "ZEOQDModelInterfaces/ZEOCell.h"
#include "ZEOQDModelInterfaces/ZEODomain.h"

namespace {

// An edge in the direction in which the domain runs through it.
struct Step {
  int rank;
  short orientation;
  ZEOVertex* from;
  ZEOVertex* to;

  void Turn() {
    if (orientation != ZEOOrientationUnknown) orientation = -orientation;
    std::swap(from, to);
  }
};

Step StepOf(const ZEOEdgeDomain& domain, int rank) {
  short orientation = 1;
  const ZEOEdge* edge = domain.GetEdge(rank, &orientation);
  Step step{rank, orientation, edge->GetStartVertex(), edge->GetEndVertex()};
  if (orientation == -1) std::swap(step.from, step.to);
  return step;
}

bool IsChain(const std::vector<Step>& steps) {
  for (std::size_t k = 1; k < steps.size(); ++k) {
    if (!steps[k].from || steps[k - 1].to != steps[k].from) return false;
  }
  return true;
}

using Ends = std::unordered_map<const ZEOVertex*, std::vector<int>>;

// Finds a closed walk through all steps in their own directions, starting with the first one; empty if there is none.
// This is Hierholzer's algorithm for Eulerian circuits.
std::vector<Step> SortLoop(const std::vector<Step>& steps) {
  Ends leaving;
  for (std::size_t k = steps.size(); k-- > 0;) leaving[steps[k].from].push_back(static_cast<int>(k));

  // Follow the path until it is stuck at its start, then insert detours from the vertices passed, last one first.
  std::vector<int> path{leaving[steps[0].from].back()}, sorted;
  leaving[steps[0].from].pop_back();
  while (!path.empty()) {
    std::vector<int>& next = leaving[steps[path.back()].to];
    if (next.empty()) {
      sorted.push_back(path.back());
      path.pop_back();
    } else {
      path.push_back(next.back());
      next.pop_back();
    }
  }
  std::vector<Step> loop;
  for (std::size_t k = sorted.size(); k-- > 0;) loop.push_back(steps[sorted[k]]);
  return loop.size() == steps.size() && IsChain(loop) ? loop : std::vector<Step>();
}

// Returns the single chain of all steps, reversed where needed so that the first one keeps its direction; empty if
// there is none.
std::vector<Step> SortWire(const std::vector<Step>& steps) {
  Ends ends;
  for (std::size_t k = 0; k < steps.size(); ++k) {
    ends[steps[k].from].push_back(static_cast<int>(k));
    ends[steps[k].to].push_back(static_cast<int>(k));
  }
  for (const auto& [vertex, edges] : ends) {
    if (!vertex || edges.size() > 2) return {};
  }
  // Follows the chain from the end of the given step, which is the first step in either direction, up to a free end or
  // back to that step.
  const auto follow = [&](Step step, std::vector<Step>& chain) {
    int current = 0;
    while (ends[step.to].size() == 2) {
      const std::vector<int>& both = ends[step.to];
      current = both[0] == current ? both[1] : both[0];
      if (current == 0) return;
      const ZEOVertex* vertex = step.to;
      step = steps[current];
      if (step.from != vertex) step.Turn();
      chain.push_back(step);
    }
  };
  std::vector<Step> chain{steps[0]};
  follow(steps[0], chain);
  if (chain.size() == steps.size()) return chain;
  if (chain.back().to == steps[0].from) return {};

  Step turned = steps[0];
  turned.Turn();
  std::vector<Step> before;
  follow(turned, before);
  for (Step& step : before) step.Turn();
  before = std::vector<Step>(before.rbegin(), before.rend());
  before.insert(before.end(), chain.begin(), chain.end());
  return before.size() == steps.size() ? before : std::vector<Step>();
}

}  // namespace

ZEOEdge* ZEOEdgeDomain::GetEdge(int rank, short* orientation) const {
  return ZEOKVXCast<ZEOEdge>(GetCell(rank, orientation));
}

unsigned char ZEOEdgeDomain::IsClosed() const {
  if (GetNbEdges() == 0) return 0;  // also when the domain was removed
  if (_isClosed == Unknown) _isClosed = ChainsBack();
  return _isClosed;
}

void ZEOEdgeDomain::ChangeHolders(bool structure) {
  _isClosed = Unknown;
  ZEODomain::ChangeHolders(structure);
}

bool ZEOEdgeDomain::ChainsBack() const {
  const int count = GetNbEdges();
  const ZEOVertex* vertex = StepOf(*this, count).to;
  for (int rank = 1; rank <= count; ++rank) {
    const Step step = StepOf(*this, rank);
    if (!vertex || step.from != vertex) return false;
    vertex = step.to;
  }
  return true;
}

ZEOVertex* ZEOEdgeDomain::GetVertex(int rank) const {
  if (rank < 0 || rank > GetNbEdges() || GetNbEdges() == 0) return nullptr;
  return rank == 0 ? StepOf(*this, 1).from : StepOf(*this, rank).to;
}

int ZEOEdgeDomain::LocateVertex(const ZEOVertex& vertex) const {
  int first = -1;
  for (const ZEOVertexUse& end : vertex.GetEdgeUses()) {
    for (const ZEOCellUse& use : end.edge->GetUses()) {
      if (use.domain != this) continue;
      const bool isBefore = end.side == (use.orientation == -1 ? -1 : 1);
      const int rank = isBefore ? use.rank - 1 : use.rank;
      if (first == -1 || rank < first) first = rank;
    }
  }
  return first;
}

int ZEOEdgeDomain::GetExtremities(ZEOVertex*& first, ZEOVertex*& last, ZEOMathDirection* tangents) const {
  first = last = nullptr;
  if (GetNbEdges() == 0 || IsClosed()) return 0;
  first = GetVertex(0);
  last = GetVertex(GetNbEdges());
  if (tangents) {
    for (const int end : {0, 1}) {
      short orientation = 1;
      const ZEOEdge* edge = GetEdge(end == 0 ? 1 : GetNbEdges(), &orientation);
      const short along = orientation == -1 ? -1 : 1;
      ZEOCrvParam params[2];
      ZEOMathVector tangent;
      if (edge->GetParams(params[0], params[1]) < 0) continue;
      if (edge->EvalTangent(params[along == 1 ? end : 1 - end], tangent)) {
        tangents[end] = ZEOMathDirection(along * tangent);
      }
    }
  }
  return 2;
}

void ZEOEdgeDomain::Invert() {
  std::vector<int> ranks;
  std::vector<short> orientations;
  for (int rank = GetNbEdges(); rank >= 1; --rank) {
    Step step = StepOf(*this, rank);
    step.Turn();
    ranks.push_back(rank);
    orientations.push_back(step.orientation);
  }
  Rearrange(ranks, orientations);
}

HRESULT ZEOEdgeDomain::Complete() {
  if (IsRemoved()) return E_FAIL;
  std::vector<Step> steps;
  steps.reserve(GetNbEdges());
  for (int rank = 1; rank <= GetNbEdges(); ++rank) steps.push_back(StepOf(*this, rank));
  if (IsChain(steps)) return S_OK;

  const std::vector<Step> chain = GetKind() == ZEOKVXKind::Loop ? SortLoop(steps) : SortWire(steps);
  if (chain.empty()) return S_OK;
  std::vector<int> ranks;
  std::vector<short> orientations;
  for (const Step& step : chain) {
    ranks.push_back(step.rank);
    orientations.push_back(step.orientation);
  }
  Rearrange(ranks, orientations);
  return S_OK;
}
