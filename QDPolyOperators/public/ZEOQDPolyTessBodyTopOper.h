#pragma once

#include "WQ2CLAMP/ZEOColl.h"
#include "ZEOQDModelInterfaces/ZEOOperatorOptions.h"
#include "public/ZEOConverterToPolyhedralBody.h"

class ZEOQDPolyTessBodyDriver;
class ZEOQDPolyTessBodyTopExt;

// Tessellates a body: the result has the same topology, with meshes, polylines and points.
class ZEO_OPERATORS_API ZEOQDPolyTessBodyTopOper : public ZEOConverterToPolyhedralBody {
  ZEO_POLY_OPERATOR(ZEOQDPolyTessBodyTopOper, ZEOConverterToPolyhedralBody, ZEOQDPolyTessBodyTopExt)

  void SetSag(double sag) override;
  void SetMaxStep(double maxStep) override;
  void SetMaxAngle(double maxAngle) override;
  void SetJournalType(ZEOKVXJournal::Type type) override;
  void EnableVolumeJournalMode() override;

  // Chooses the sag when none is set; OptimizedTessAccuracy unless given.
  void SetAccuracyLevel(ZEOQDTessAccuracyLevel level);
  // Exact geometry to which the polyhedral cells refer. Surfaces: 0 none, 1 planes, 2 canonical ones, 3 those behind
  // procedural ones, 4 procedural ones too. Curves: 0 none, 1 all, 2 lines and circles, 3 the same, but none for
  // polylines of two points.
  void SetLevelOfReferenceToExactSurfaces(int level);
  void SetLevelOfReferenceToExactCurves(int level);
  void EnableVertexNormalsLayer(unsigned char enable);
  void EnableVertexTangentsLayer(unsigned char enable);

  // Heals an invalid result whatever the configuration says.
  void ForceHealOnInvalidResult();
  // For the polyhedral body behind a geometric one.
  void EnableCanonicityTransfer();
  // These faces get values of their own there.
  void AddListOfSpecFaces(const ZEOListPtrZEOFace& faces, double sag, double angle, double step);

  // This is recorded, and changes nothing.
  void EnableHealingVolumeFilter();

  // For a replay in a new factory: that of the record, which must outlive the operator, and the new one, which is
  // closed with it.
  void SetOriginalBeforeCrossFactory(ZEOGeoFactory* factory);
  void SetFactoryToClose(ZEOGeoFactory* factory);
};

// Null without factory or body. The driver, which may be null, remains the caller's.
ZEO_OPERATORS_API ZEOQDPolyTessBodyTopOper* ZEOCreatePolyTessBodyTopOper(ZEOGeoFactory* factory, ZEOTopData* topData,
                                                                         ZEOBody* body,
                                                                         ZEOQDPolyTessBodyDriver* driver);
