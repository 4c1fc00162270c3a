#pragma once

#include "QDPolyBasicOper/ZEOQDPolyTopOperator.h"
#include "WQ2CLAMP/ZEOColl.h"

class ZEOMathDirection;
class ZEOVertex;

// Builds layers of volumes on a surface. A layer lies between two translations of the surface along the reference
// direction. Around its border it follows a chain of dots, which are drawn in the plane across the border: the first
// coordinate leads away from the surface, at holes into the hole, the second one along the direction.
class ZEO_OPERATORS_API ZEOPolyhedralSweepPadPartition : public ZEOQDPolyTopOperator {
  ZEO_META_CLASS(ZEOPolyhedralSweepPadPartition, ZEOQDPolyTopOperator)

 public:
  // How far along the direction the surface is moved, once for each value.
  virtual void SetTranslationValues(const ZEORawColldouble& values) = 0;

  // The dots, everywhere or at vertices of the border; between these, they go over into each other. All sketches must
  // have as many dots, which lead to the same side of the border. The first global sketch stays. Local ones answer
  // their number, 0 without a vertex.
  virtual void SetGlobalSketch(const ZEOListValZEOMathPoint2D& dots) = 0;
  // A body whose vertices on the border may have sketches of their own: the border is cut there.
  virtual void SetBodyOfVerticesWithLocalSketches(ZEOBody* body) = 0;
  virtual int AddLocalSketchAtVertex(ZEOVertex* vertex, const ZEOListValZEOMathPoint2D& dots) = 0;
  virtual int AddLocalSketchAtVertices(const ZEOListPtrZEOVertex& vertices, const ZEOListValZEOMathPoint2D& dots) = 0;

  // Translations and dots by their numbers, from 1. Without dots the layer stands straight on the border. The journal,
  // if any, receives what the run tells of this layer. Answers the number of the layer.
  virtual int AddLayerProfile(int startTranslation, const ZEORawCollint& dots, int endTranslation,
                              ZEOKVXJournalList* journal) = 0;
  // Around corners; on at first.
  virtual void SetRoundedMode(unsigned char rounded) = 0;

  // After a run: the layer as a body of its own, which belongs to the caller.
  virtual ZEOBody* GetLayerProfileResult(int layer) = 0;

 protected:
  using ZEOQDPolyTopOperator::ZEOQDPolyTopOperator;
};

// Null unless the body is polyhedral and consists of open shells.
ZEO_OPERATORS_API ZEOPolyhedralSweepPadPartition* ZEOCreatePolyhedralSweepPadPartition(
    ZEOGeoFactory* factory, ZEOTopData* topData, ZEOBody* surface, const ZEOMathDirection& direction);
