#pragma once

#include "ZEOQDPolyLayDownTopExt.h"

class ZEOPlane;

// Lays wires and points down on an infinite plane. Of a wire, the parts between points of its polylines that lie on the
// plane within the tolerance are kept.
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
  // Returns the pieces in order along the curve, or the edge itself if it lies on the plane completely.
  ZEOListPtrZEOCell LayDownEdge(ZEOEdge& edge);
  ZEOEdge* LayDownPiece(ZEOEdge& edge, int first, int last);
  void ReportEdge(ZEOKVXJournalList& journal, ZEOEdge& edge, const ZEOListPtrZEOCell& pieces, bool isCopy) const;

  ZEOPlane* _Plane = nullptr;
  ZEOFace* _Face = nullptr;
};
