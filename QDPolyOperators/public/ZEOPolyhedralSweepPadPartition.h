#pragma once

#include "QDPolyBasicOper/ZEOQDPolyTopOperator.h"
#include "WQ2CLAMP/ZEOColl.h"

class ZEOMathDirection;
class ZEOVertex;

// Builds layers of volumes on a surface. A layer lies between two translations of the surface along the reference
// direction. At the border its outline follows a chain of dots, which are points in the plane perpendicular to the
// border: the first coordinate leads away from the surface (at holes, into the hole), the second one along the
// direction.
class ZEO_OPERATORS_API ZEOPolyhedralSweepPadPartition : public ZEOQDPolyTopOperator {
  ZEO_META_CLASS(ZEOPolyhedralSweepPadPartition, ZEOQDPolyTopOperator)

 public:
  // Sets the distances along the direction by which the surface is translated.
  virtual void SetTranslationValues(const ZEORawColldouble& values) = 0;

  // These set the dots for the whole border, or at some vertices of it. Between vertices, one sketch changes gradually
  // into the next. All sketches must have the same number of dots and lead to the same side of the border. Only the
  // first global sketch counts. Functions for local sketches return the number of the sketch, or 0 without a vertex.
  virtual void SetGlobalSketch(const ZEOListValZEOMathPoint2D& dots) = 0;
  // Sets a body whose vertices on the border may have local sketches. The border is cut at these vertices.
  virtual void SetBodyOfVerticesWithLocalSketches(ZEOBody* body) = 0;
  virtual int AddLocalSketchAtVertex(ZEOVertex* vertex, const ZEOListValZEOMathPoint2D& dots) = 0;
  virtual int AddLocalSketchAtVertices(const ZEOListPtrZEOVertex& vertices, const ZEOListValZEOMathPoint2D& dots) = 0;

  // Adds a layer between two translations, given by their numbers from 1, as are the dots of its outline. Without dots,
  // the layer rises straight from the border. The journal, which may be null, receives what the run reports about this
  // layer. Returns the number of the layer.
  virtual int AddLayerProfile(int startTranslation, const ZEORawCollint& dots, int endTranslation,
                              ZEOKVXJournalList* journal) = 0;
  // Corners are rounded. On by default.
  virtual void SetRoundedMode(unsigned char rounded) = 0;

  // Returns the layer as a separate body after a run. It belongs to the caller.
  virtual ZEOBody* GetLayerProfileResult(int layer) = 0;

 protected:
  using ZEOQDPolyTopOperator::ZEOQDPolyTopOperator;
};

// Returns null unless the body is polyhedral and made of open shells.
ZEO_OPERATORS_API ZEOPolyhedralSweepPadPartition* ZEOCreatePolyhedralSweepPadPartition(
    ZEOGeoFactory* factory, ZEOTopData* topData, ZEOBody* surface, const ZEOMathDirection& direction);
