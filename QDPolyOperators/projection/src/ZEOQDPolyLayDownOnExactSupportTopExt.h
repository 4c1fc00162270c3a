#pragma once

#include "ZEOQDPolyLayDownTopExt.h"

class ZEOPlane;

// Lays wires and points on an infinite plane: what lies on it within the tolerance stays, from point to point of the
// polylines.
class ZEOQDPolyLayDownOnExactSupportTopExt : public ZEOQDPolyLayDownTopExt {
  ZEO_CLASS_POOL(ZEOQDPolyLayDownOnExactSupportTopExt)

  using ZEOQDPolyLayDownTopExt::ZEOQDPolyLayDownTopExt;

  void Clear() override;

 protected:
  void PrepareRun() override;
  ZEOBody* LayDownWires(ZEOBody& prepared) override;
  bool LayDownVertex(ZEOVertex& vertex) override;

 private:
  bool IsOnPlane(const ZEOMathPoint& point) const;
  bool IsOnPlane(const ZEOGeoPolyCurve& curve) const;
  HRESULT AttachVertex(ZEOVertex& vertex) const;
  // The pieces in order along the curve; the edge itself when all of it lies on the plane.
  ZEOListPtrZEOCell LayDownEdge(ZEOEdge& edge);
  ZEOEdge* LayDownPiece(ZEOEdge& edge, int first, int last);
  void ReportEdge(ZEOKVXJournalList& journal, ZEOEdge& edge, const ZEOListPtrZEOCell& pieces, bool isCopy) const;

  ZEOPlane* _Plane = nullptr;
  ZEOFace* _Face = nullptr;
};
