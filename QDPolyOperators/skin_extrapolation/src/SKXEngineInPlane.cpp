#include <algorithm>
#include <cmath>
#include <utility>

#include "ZEOGeometricObjects/ZEOGeoFactory.h"
#include "ZEOGeometricObjects/ZEOKVXJournal.h"
#include "ZEOMathematics/ZEOMathPlane.h"
#include "ZEOMathematics/ZEOTolerance.h"
#include "ZEOQDModelInterfaces/ZEOTopology.h"
#include "framework/ZEOQDPolySubOperator.h"
#include "public/ZEOQDPolyPlanarParallelTopOper.h"
#include "skin_extrapolation/SKXEngine.h"

// If a flat skin is extended in its plane, the parallel of its border shows what is left of each edge.

// `plane` gets the skin's normal.
bool SKXEngine::IsFlat(ZEOMathPlane& plane) const {
  const VertexInf& first = _Vertices.front();
  plane = ZEOMathPlane(first._PntVI, first._NormalAve);
  return std::ranges::all_of(_Vertices, [&](const VertexInf& vertex) {
    return std::abs(plane.GetSignedDistance(vertex._PntVI)) <= _Tolerance.ResolutionForLengthTest() &&
           (vertex._NormalAve - first._NormalAve).Norm() <= _Tolerance.EpsgForAngleTest();
  });
}

// Returns the copies in the order of the border. Empty unless the border is closed, and its parallel is a single line,
// too.
std::vector<SKXEngine::CopyInPlane> SKXEngine::FindCopiesInPlane() {
  ZEOMathPlane plane;
  if (!_WireBodyIsClosed || !IsFlat(plane)) return {};
  ZEOListPtrZEOCell sides;
  ZEOMapOfPtrToInt rankOf;
  for (int edge = 0; edge < GetNbEdges(); ++edge) {
    ZEOVertex* const ends[2] = {GetVertex(edge)._vtx, GetVertex(edge + 1)._vtx};
    sides.Append(_Working.Add(_ToolKit.BuildLinearEdgeBetweenPolyVertices(ends)));
    rankOf.Insert(sides.Last(), sides.Size());
  }
  ZEOBody* const border = _Working.Add(_ToolKit.CreateBodyFromListOfCells(sides));
  const ZEORef<ZEOKVXJournalList> journal(new ZEOKVXJournalList(_Configuration.Get()));
  ZEOQDPolySubOperator parallel(ZEOTopData(_Configuration.Get(), journal.Get()), [&](ZEOTopData* topData) {
    return ZEOCreatePolyPlanarParallelTopOper(&_PolyFactory, topData, border, plane);
  });
  if (!parallel) return {};
  parallel->SetOffsetValue(_ENG_ExtrapolLength);
  parallel->SetRoundedMode(0);
  if (parallel.Run() != S_OK || parallel.GetResult()->GetNbDomains() != 1) return {};

  std::vector<CopyInPlane> copies;
  for (const auto& [edge, orientation] : parallel.GetResult()->GetDomain(1)->GetOrientedCells<ZEOEdge>()) {
    const ZEOListPtrZEOGeometry sources = journal->GetFirsts(*edge);
    const int rank = sources.Size() == 1 ? rankOf.Get(sources[1]) : 0;
    if (rank == 0) return {};
    if (copies.empty() || copies.back().edge != rank - 1) copies.push_back({rank - 1, {}});
    copies.back().end = edge->GetPolyPoints(orientation).Last();
  }
  // The line may begin inside a copy.
  if (copies.size() > 1 && copies.front().edge == copies.back().edge) copies.pop_back();
  int nbPassed = 0;
  for (std::size_t k = 0; k < copies.size(); ++k) nbPassed += GetNbPassed(copies, k);
  return nbPassed == GetNbEdges() ? copies : std::vector<CopyInPlane>();
}

// Returns the number of edges along the border from copy `k` to the next one.
int SKXEngine::GetNbPassed(const std::vector<CopyInPlane>& copies, std::size_t k) const {
  return (copies[(k + 1) % copies.size()].edge - copies[k].edge + GetNbEdges()) % GetNbEdges();
}

// Moves all vertices between two copies to the point where these meet.
unsigned char SKXEngine::MoveInPlane(const std::vector<CopyInPlane>& copies) {
  const std::size_t count = copies.size();
  const auto getEnd = [&](std::size_t k) { return copies[k % count].end; };
  const auto isCorner = [&](std::size_t k) {
    const ZEOMathDirection in(getEnd(k) - getEnd(k + count - 1)), out(getEnd(k + 1) - getEnd(k));
    return (in ^ out).Norm() > _Tolerance.EpsgForAngleTest();
  };
  std::size_t start = 0;
  while (start < count && !isCorner(start)) ++start;

  ZEOMathPoint last;
  for (std::size_t k = start; k < start + count; ++k) {
    const int before = copies[k % count].edge, after = before + GetNbPassed(copies, k % count);
    ZEOMathPoint place = getEnd(k);
    if (!isCorner(k)) {
      // Both copies lie on one line. They meet in front of the middle of the bay, or where the vertex would move by
      // itself.
      const VertexInf &first = GetVertex(before + 1), &second = GetVertex(after);
      const ZEOMathPoint wanted =
          after == before + 1 ? first._PntOffsetVertexPerp : first._PntVI + 0.5 * (second._PntVI - first._PntVI);
      const ZEOMathVector way = getEnd(k + 1) - last;
      place = last + std::clamp((wanted - last) * way / way.SquareNorm(), 0.1, 0.9) * way;
    }
    JoinCopies(before, after, place);
    last = place;
  }
  for (int edge = 0; edge < GetNbEdges(); ++edge) {
    if (!MakeOffsetEdge(edge)) return 0;
  }
  Visu_OffsetEdges(0, GetNbEdges() - 1, STATICOLOR_blue);
  return 1;
}
