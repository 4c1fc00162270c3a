/*
 * Keeps the points of an edge in one of two forms, as curve parameters or as positions on the
 * polyhedral curve of the edge. GetEdgeSupport returns the edge and gives either form as
 * parameters, so callers needn't know which one is stored. Dump prints the values after those of
 * the base class, and StreamSpecData passes a count and then the values to a record.
 */
#include "QDPolyBodyServices/ZEOQDPolySetOfEdgePoints.h"

#include "ZEOGeometricObjects/ZEOGeometryObjects.h"
#include "ZEOMathStream/ZEOKVXOutput.h"
#include "framework/ZEOQDPolyRecord.h"

namespace {

// The values 3 and 7 with the name pos print as ( 2 pos = 3 , 7 ), apart from padding. An empty
// list prints just its count and name.
template <class T>
void DumpValues(ZEOKVXOutput& out, const char* name, const ZEOColl<T>& values, int width) {
  out << " (" << kvxsetw(2) << values.Size() << " " << name;
  for (int i = 1; i <= values.Size(); ++i) out << (i == 1 ? " = " : " , ") << kvxsetw(width) << values[i];
  out << " ) ";
}

}  // namespace

ZEOEdge* ZEOQDPolySetOfEdgePtParameters::GetEdgeSupport(ZEOListValZEOCrvParam* params) const {
  if (params) *params = _Params;
  return &GetEdge();
}

void ZEOQDPolySetOfEdgePtParameters::Dump(ZEOKVXOutput& out) const {
  ZEOQDPolySetOfEdgePoints::Dump(out);
  ZEORawColldouble values;
  for (const ZEOCrvParam& param : _Params) values.Append(param.GetParam());
  DumpValues(out, "param", values, 6);
}

void ZEOQDPolySetOfEdgePtParameters::StreamSpecData(ZEOQDPolyRecord& record) {
  int count = _Params.Size();
  record.Count("NbEdgePoints", count);
  // The list takes the size that `count` has after the call, so that the loop has an item for each
  // value in the record.
  _Params.SetSize(count);
  for (ZEOCrvParam& param : _Params) {
    StreamParam(record, "_EdgeCrvParams[] LocalParam", "_EdgeCrvParams[] ArcNumber", GetEdge(), param);
  }
}

ZEOEdge* ZEOQDPolySetOfEdgePtPositions::GetEdgeSupport(ZEOListValZEOCrvParam* params) const {
  if (!params) return &GetEdge();
  params->RemoveAll();
  const ZEOGeoPolyCurve* curve = GetEdge().GetPolyCurve();
  for (const int position : _Positions) {
    ZEOCrvParam param;
    if (!curve || curve->GetPointParam(position, param) < 0) {
      // One position without a parameter empties the whole list, so the caller never gets
      // parameters that don't match the positions. The edge is returned all the same.
      params->RemoveAll();
      break;
    }
    params->Append(param);
  }
  return &GetEdge();
}

void ZEOQDPolySetOfEdgePtPositions::Dump(ZEOKVXOutput& out) const {
  ZEOQDPolySetOfEdgePoints::Dump(out);
  DumpValues(out, "pos", _Positions, 2);
}

void ZEOQDPolySetOfEdgePtPositions::StreamSpecData(ZEOQDPolyRecord& record) {
  int count = _Positions.Size();
  record.Count("NbEdgePoints", count);
  _Positions.SetSize(count);
  for (int& position : _Positions) record.Long("_EdgeCrvPositions[]", position);
}
