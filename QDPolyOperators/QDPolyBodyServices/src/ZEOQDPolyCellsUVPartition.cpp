#include "QDPolyBodyServices/ZEOQDPolyCellsUVPartition.h"

#include "QDPolyBodyServices/ZEOQDPolyBasicGeoServices.h"
#include "QDPolyBodyServices/ZEOQDPolyEdgePoint.h"
#include "ZEOGeometricObjects/ZEOGeoFactory.h"
#include "ZEOGeometricObjects/ZEOGeometryObjects.h"
#include "ZEOQDModelInterfaces/ZEOTopology.h"

namespace {

// The nearest vertex and the nearest edge of a point, closer than the tolerance.
struct Nearest {
  explicit Nearest(double tolerance) : toVertex(tolerance), toEdge(tolerance) {}

  ZEOVertex* vertex = nullptr;
  double toVertex;
  ZEOEdge* edge = nullptr;
  double toEdge;
  ZEOCrvParam param;

  void TryVertex(ZEOVertex* candidate, double distance) {
    if (!candidate || distance >= toVertex) return;
    vertex = candidate;
    toVertex = distance;
  }

  void TryEdge(ZEOEdge* candidate, const ZEOMathPoint& point, bool endsAreVertices,
               ZEOSoftwareConfiguration* configuration) {
    short orientation = 1;
    const ZEOGeoPolyCurve* curve = candidate->GetPolyCurve(&orientation);
    ZEOListValZEOCrvParam places;
    ZEORawCollint ends;
    double distance = 0;
    if (!curve ||
        !ZEOQDPolyBasicGeoServices::ProjectPointOnPolyCurve(configuration, point, *curve, distance, places, &ends)) {
      return;
    }
    // Inside a bend, and at the vertex of a closed edge, several places are equally near: the first one counts.
    if (endsAreVertices && ends[1] != 0) {
      TryVertex(ends[1] == -orientation ? candidate->GetStartVertex() : candidate->GetEndVertex(), distance);
    } else if (distance < toEdge) {
      edge = candidate;
      toEdge = distance;
      param = places[1];
    }
  }
};

}  // namespace

ZEOQDPolyCellsUVPartition::ZEOQDPolyCellsUVPartition(const ZEOTopology& topology,
                                                     ZEOSoftwareConfiguration* configuration)
    : _Topology(topology),
      _SoftwareConfig(ZEORef<ZEOSoftwareConfiguration>::Share(configuration)),
      _Tolerance(topology.GetContainer()->GetTolerance().GetResolution()),
      _VertexTolerance(_Tolerance) {}

void ZEOQDPolyCellsUVPartition::SetTolValue(double tolerance, unsigned char extremityMode) {
  _Tolerance = tolerance;
  _ExtremityMode = extremityMode;
}

HRESULT ZEOQDPolyCellsUVPartition::Compute() {
  if (!_Boxes.IsEmpty()) return S_FALSE;
  _Topology.GetCells(_Cells, _Dimension);
  if (_Cells.Size() == 0) return S_FALSE;
  std::vector<ZEOMathBox> boxes(_Cells.Size());
  for (int i = 1; i <= _Cells.Size(); ++i) {
    if (_Cells[i]->GetBoundingBox(boxes[i - 1]) < 0) return E_FAIL;
  }
  _CellAt = _Boxes.Build(boxes);
  return S_OK;
}

ZEOQDPolyCellPoint* ZEOQDPolyCellsUVPartition::RetrieveCellInContactWith(const ZEOMathPoint& point) const {
  ZEORawCollint candidates;
  _Boxes.ForEach([&](const ZEOMathBox& box) { return box.IsContaining(point, _Tolerance); },
                 [&](int place) { candidates.Append(_CellAt[place] + 1); });
  candidates.Sort();  // Of cells at the same distance the first one counts.

  Nearest nearest(_Tolerance);
  for (const int candidate : candidates) {
    if (auto* vertex = ZEOKVXCast<ZEOVertex>(_Cells[candidate])) {
      ZEOMathPoint position;
      if (vertex->GetPoint(position) == S_OK) nearest.TryVertex(vertex, position.DistanceTo(point));
    } else if (auto* edge = ZEOKVXCast<ZEOEdge>(_Cells[candidate])) {
      nearest.TryEdge(edge, point, _ExtremityMode, _SoftwareConfig.Get());
    }
  }
  const bool isEdgeFirst = _ExtremityMode && nearest.toEdge < _VertexTolerance && nearest.toVertex > _VertexTolerance;
  if (nearest.vertex && !(nearest.edge && isEdgeFirst)) return new ZEOQDPolyVertexPoint(*nearest.vertex);
  return nearest.edge ? new ZEOQDPolyEdgePointParameter(*nearest.edge, nearest.param) : nullptr;
}

unsigned char ZEOQDPolyCellsUVPartition::RetrieveAContactWith(const ZEOMathPoint& point,
                                                              ZEOQDPolyCellPoint** contact) const {
  ZEORef<ZEOQDPolyCellPoint> found(RetrieveCellInContactWith(point));
  const bool isTouching = found.Get() != nullptr;
  if (contact) *contact = found.Detach();
  return isTouching;
}

unsigned char ZEOQDPolyCellsUVPartition::RetrieveAContactWith(const ZEOVertex& vertex,
                                                              ZEOQDPolyCellPoint** contact) const {
  if (contact) *contact = nullptr;
  ZEOMathPoint point;
  return vertex.GetPoint(point) == S_OK && RetrieveAContactWith(point, contact);
}

ZEOVertex* ZEOQDPolyCellsUVPartition::RetrieveVertexInContactWith(const ZEOMathPoint& point) const {
  const ZEORef<ZEOQDPolyCellPoint> contact(RetrieveCellInContactWith(point));
  return contact ? contact->GetEquivalentVertex(_ExtremityMode ? &_VertexTolerance : &_Tolerance) : nullptr;
}

ZEOVertex* ZEOQDPolyCellsUVPartition::RetrieveVertexInContactWith(const ZEOVertex& vertex) const {
  ZEOMathPoint point;
  return vertex.GetPoint(point) == S_OK ? RetrieveVertexInContactWith(point) : nullptr;
}
