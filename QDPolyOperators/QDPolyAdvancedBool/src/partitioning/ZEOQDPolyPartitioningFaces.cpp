// Where faces come from that a partitioning has divided.

#include <memory>

#include "ZEOGeometricObjects/ZEOKVXJournal.h"
#include "ZEOMathematics/ZEOTolerance.h"
#include "ZEOPolyhedralMathematics/ZEOPolyMathGeoDistanceUtil.h"
#include "ZEOQDModelInterfaces/ZEOTopology.h"
#include "ZEOQDPolyDividingCells.h"
#include "ZEOQDPolyPartitioningTopExt.h"
#include "ZEOTopologicalObjects/ZEOTopMathEvalToolKit.h"

namespace {

using DividingCell = ZEOQDPolyDividingCells::Cell;

// The way of a polyline where it is nearest to a place.
ZEOMathVector GetDirectionAt(const ZEOMathPoint& place, const ZEOListValZEOMathPoint& points) {
  double nearest = ZEOMathInfinite;
  ZEOMathVector direction;
  for (int i = 1; i < points.Size(); ++i) {
    const double distance = ZEOPolyMathGeoDistanceUtil::SqDistanceMin_PointSegment(place, points[i], points[i + 1], 0);
    if (distance >= nearest) continue;
    nearest = distance;
    direction = points[i + 1] - points[i];
  }
  return direction;
}

// On which side of a dividing body a face lies that has an edge from there. The edge runs around the face, which lies
// on its left; `ofFace` is the face's orientation in its shell.
int GetSide(ZEOQDPolyDividingCells& dividing, const DividingCell& origin, const ZEOFace& face, short ofFace,
            ZEOEdge& edge, short orientation) {
  const ZEOListValZEOMathPoint points = ZEOQDPolyGetPointsAlong({&edge}, {orientation});
  const int middle = points.Size() / 2;
  const ZEOMathVector way = points[middle + 1] - points[middle];
  const ZEOMathPoint place = points[middle] + 0.5 * way;
  if (origin.cell->GetDimension() == 1) {
    const ZEOMathVector wire = GetDirectionAt(place, ZEOQDPolyGetPointsAlong({origin.cell}, {origin.orientation}));
    return (way * wire > 0) == (ofFace != -1) ? 1 : -1;
  }
  ZEOMathDirection normal;
  ZEOTopMathEvalToolKit(ZEOTolerance(), nullptr).EvalNormalOnFace(face, edge, place, normal);
  return (normal ^ way) * dividing.GetNormal(origin, place) > 0 ? 1 : -1;
}

}  // namespace

void ZEOQDPolyPartitioningTopExt::ComputeResultFacesFiliation(const ZEOBody& result, const ZEOKVXJournalList& journal) {
  const auto getOrigins = [&](const ZEOCell& cell) {
    constexpr int ItselfWithoutOrigin = 5;
    ZEOListPtrZEOGeometry origins;
    journal.FindFirsts(&cell, origins, ItselfWithoutOrigin);
    return origins;
  };
  const std::unique_ptr<ZEOCellHashTable> sources(_Body.CreateCellTable(2));
  ZEOMapOfPtrToInt nbPieces;
  for (ZEOCell* face : result.GetCells(2)) {
    ZEOQDPolyPartitioningCellFiliation& filiation = AddFiliation(*face);
    for (ZEOGeometry* origin : getOrigins(*face)) {
      auto* source = ZEOKVXCast<ZEOCell>(origin);
      if (source && sources->Locate(source)) filiation.sourceCell = source;
    }
    nbPieces.Set(filiation.sourceCell, nbPieces.Get(filiation.sourceCell) + 1);
  }

  const ZEOListPtrZEOBody bodies = GetAllDividingBodies();
  ZEOQDPolyDividingCells dividing(bodies, GetSoftwareConfiguration());
  for (ZEOQDPolyPartitioningCellFiliation& filiation : _Filiations) {
    if (nbPieces.Get(filiation.sourceCell) < 2) continue;
    const auto& face = static_cast<const ZEOFace&>(*filiation.resultCell);
    short ofFace = 1;
    face.GetOrientationInBody(result, ofFace);
    for (const auto& [loop, location] : face.GetLocatedDomains()) {
      if (location == ZEOLocationInside) continue;
      for (const auto& [edge, orientation] : loop->GetOrientedCells<ZEOEdge>()) {
        for (const ZEOGeometry* geometry : getOrigins(*edge)) {
          const DividingCell* origin = dividing.Find(geometry);
          if (!origin || !filiation.dividingBodies.AppendOnce(bodies[origin->body])) continue;
          filiation.sides.Append(GetSide(dividing, *origin, face, ofFace, *edge, orientation));
        }
      }
    }
  }
}
