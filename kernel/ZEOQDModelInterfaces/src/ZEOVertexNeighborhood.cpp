#include <algorithm>

#include "ZEOPolyhedralMathematics/ZEOHTable.h"
#include "ZEOQDModelInterfaces/ZEOBody.h"
#include "ZEOQDModelInterfaces/ZEOCell.h"
#include "ZEOQDModelInterfaces/ZEOCellIterators.h"
#include "ZEOQDModelInterfaces/ZEODomain.h"

ZEOVertexNeighborhood* ZEOVertexNeighborhood::New(const ZEOVertex& vertex, const ZEOBody& body, const ZEOTopData*) {
  if (!body.IsHolding(vertex)) return nullptr;
  auto* neighborhood = new ZEOVertexNeighborhood;
  for (const ZEOVertexUse& end : vertex.GetEdgeUses()) {
    if (body.IsHolding(*end.edge)) neighborhood->_ends.push_back({end.edge, end.side, {}});
  }
  neighborhood->FindCorners(body);
  neighborhood->SortFans();
  return neighborhood;
}

void ZEOVertexNeighborhood::FindCorners(const ZEOBody& body) {
  ZEOMapOfIntIntToInt positions;  // from edge tag and side to the position in `_ends`, plus 1
  for (const End& end : _ends) {
    positions.Insert(static_cast<int>(end.edge->GetTag()), end.side, static_cast<int>(&end - _ends.data()) + 1);
  }
  const auto find = [&positions](const ZEOCellUse& use, short side) {
    return positions.Get(static_cast<int>(use.cell->GetTag()), side) - 1;
  };
  // Returns the edge end by which a loop leaves that arrives by `arriving`; -1 if it doesn't arrive there.
  const auto findLeaving = [&](const ZEOCellUse& use, int arriving) {
    const ZEODomain& loop = *use.domain;
    const ZEOCellUse& next = loop.GetUse(use.rank % loop.GetNbCells() + 1);
    if (use.orientation != ZEOOrientationUnknown) {
      // The loop arrives at the end of an edge that it runs along, or at the start of one that it runs against.
      return use.orientation == _ends[arriving].side ? -1 : find(next, next.orientation);
    }
    // Here the edge lies inside the face. The corner extends from one side of this edge to the next edge, or around the
    // end to its other side.
    const ZEOCellUse& last = loop.GetUse(use.rank > 1 ? use.rank - 1 : loop.GetNbCells());
    int leaving = std::max(find(next, 1), find(next, -1));
    if (leaving == -1 || leaving == arriving) leaving = std::max(find(last, 1), find(last, -1));
    return leaving == -1 ? arriving : leaving;
  };
  for (int arriving = 0; arriving < std::ssize(_ends); ++arriving) {
    for (const ZEOCellUse& use : _ends[arriving].edge->GetUses()) {
      const int leaving = findLeaving(use, arriving);
      if (leaving == -1) continue;
      for (const ZEODomainUse& holder : use.domain->GetHolders()) {
        auto* face = ZEOKVXCast<ZEOFace>(holder.holder);
        if (!face || !body.IsHolding(*face)) continue;
        for (const int end : {leaving, arriving}) _ends[end].corners.push_back(static_cast<int>(_corners.size()));
        _corners.push_back({face, {leaving, arriving}});
      }
    }
  }
}

void ZEOVertexNeighborhood::SortFans() {
  std::vector<bool> isDone(_corners.size());
  std::vector<std::vector<Entry>> fans;
  std::vector<std::size_t> closedFans;
  const auto append = [this](std::vector<Entry>& fan, int end) {
    fan.push_back({_ends[end].edge, _ends[end].side, nullptr, nullptr});
  };
  // Walks from an edge end through one of its corners and on, up to a border or back to the start.
  const auto walk = [&](int start, int corner) {
    std::vector<Entry> fan;
    append(fan, start);
    for (int end = start;;) {
      isDone[corner] = true;
      fan.push_back({_corners[corner].face, ZEOSideUnknown, nullptr, nullptr});
      end = _corners[corner].ends[0] == end ? _corners[corner].ends[1] : _corners[corner].ends[0];
      if (end == start && IsInner(end)) {
        closedFans.push_back(fans.size());
        break;
      }
      append(fan, end);
      if (!IsInner(end)) break;
      corner = OtherCorner(end, corner);
    }
    fans.push_back(std::move(fan));
  };
  for (const bool isOpen : {true, false}) {
    for (int end = 0; end < std::ssize(_ends); ++end) {
      if (IsInner(end) == isOpen) continue;
      for (const int corner : _ends[end].corners) {
        // A closed fan turns to the left around the normal of its first face.
        if (!isDone[corner] && (isOpen || _corners[corner].ends[0] == end)) walk(end, corner);
      }
    }
  }
  for (int end = 0; end < std::ssize(_ends); ++end) {
    if (!_ends[end].corners.empty()) continue;
    fans.emplace_back();
    append(fans.back(), end);
  }
  if (fans.size() > 1) {
    for (const std::size_t fan : closedFans) fans[fan].push_back(fans[fan].front());
  }
  for (const std::vector<Entry>& fan : fans) _entries.insert(_entries.end(), fan.begin(), fan.end());
}

int ZEOVertexNeighborhood::OtherCorner(int end, int corner) const {
  const std::vector<int>& corners = _ends[end].corners;
  return corners[0] == corner ? corners[1] : corners[0];
}

HRESULT ZEOVertexNeighborhood::Turn(const ZEOEdge& edge, const ZEOFace& face, ZEOEdge*& nextEdge,
                                    ZEOFace*& nextFace) const {
  nextEdge = nullptr;
  nextFace = nullptr;
  for (int end = 0; end < std::ssize(_ends); ++end) {
    if (_ends[end].edge != &edge) continue;
    for (const int corner : _ends[end].corners) {
      if (_corners[corner].face != &face) continue;
      const int next = _corners[corner].ends[0] == end ? _corners[corner].ends[1] : _corners[corner].ends[0];
      nextEdge = _ends[next].edge;
      if (IsInner(next)) nextFace = _corners[OtherCorner(next, corner)].face;
      return S_OK;
    }
  }
  return E_FAIL;
}
