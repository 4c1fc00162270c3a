#pragma once

#include "public/ZEOPolyhedralSweepPadPartition.h"

class ZEOQDPolySweepPadPartitionTopExt;

// Implements ZEOPolyhedralSweepPadPartition.
class ZEO_OPERATORS_API ZEOQDPolySweepPadPartitionTopOper : public ZEOPolyhedralSweepPadPartition {
  ZEO_POLY_OPERATOR(ZEOQDPolySweepPadPartitionTopOper, ZEOPolyhedralSweepPadPartition, ZEOQDPolySweepPadPartitionTopExt)

  void SetTranslationValues(const ZEORawColldouble& values) override;
  void SetGlobalSketch(const ZEOListValZEOMathPoint2D& dots) override;
  void SetBodyOfVerticesWithLocalSketches(ZEOBody* body) override;
  int AddLocalSketchAtVertex(ZEOVertex* vertex, const ZEOListValZEOMathPoint2D& dots) override;
  int AddLocalSketchAtVertices(const ZEOListPtrZEOVertex& vertices, const ZEOListValZEOMathPoint2D& dots) override;
  int AddLayerProfile(int startTranslation, const ZEORawCollint& dots, int endTranslation,
                      ZEOKVXJournalList* journal) override;
  void SetRoundedMode(unsigned char rounded) override;
  ZEOBody* GetLayerProfileResult(int layer) override;
};

// Does the same as ZEOCreatePolyhedralSweepPadPartition.
ZEO_OPERATORS_API ZEOQDPolySweepPadPartitionTopOper* ZEOCreatePolySweepPadPartitionTopOper(
    ZEOGeoFactory* factory, ZEOTopData* topData, ZEOBody* surface, const ZEOMathDirection& direction);
