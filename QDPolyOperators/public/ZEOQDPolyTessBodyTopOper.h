#pragma once

#include "WQ2CLAMP/ZEOColl.h"
#include "ZEOQDModelInterfaces/ZEOOperatorOptions.h"
#include "public/ZEOConverterToPolyhedralBody.h"

class ZEOQDPolyTessBodyDriver;
class ZEOQDPolyTessBodyTopExt;

// Tessellates a body. The result has the same topology, with meshes, polylines and points.
class ZEO_OPERATORS_API ZEOQDPolyTessBodyTopOper : public ZEOConverterToPolyhedralBody {
  ZEO_POLY_OPERATOR(ZEOQDPolyTessBodyTopOper, ZEOConverterToPolyhedralBody, ZEOQDPolyTessBodyTopExt)

  void SetSag(double sag) override;
  void SetMaxStep(double maxStep) override;
  void SetMaxAngle(double maxAngle) override;
  void SetJournalType(ZEOKVXJournal::Type type) override;
  void EnableVolumeJournalMode() override;

  // Sets how the sag is chosen if none is set; OptimizedTessAccuracy by default.
  void SetAccuracyLevel(ZEOQDTessAccuracyLevel level);
  // These set to which exact geometry the polyhedral cells refer.
  // Surfaces: 0 none, 1 planes, 2 canonical surfaces, 3 also surfaces behind procedural ones, 4 also procedural ones.
  // Curves: 0 none, 1 all, 2 lines and circles, 3 lines and circles, but none for polylines of two points.
  void SetLevelOfReferenceToExactSurfaces(int level);
  void SetLevelOfReferenceToExactCurves(int level);
  void EnableVertexNormalsLayer(unsigned char enable);
  void EnableVertexTangentsLayer(unsigned char enable);

  // Heals an invalid result, whatever the configuration says.
  void ForceHealOnInvalidResult();
  // For the polyhedral body behind a geometric one: keeps a reference to the canonical surfaces and curves.
  void EnableCanonicityTransfer();
  // Sets separate values for these faces of that body.
  void AddListOfSpecFaces(const ZEOListPtrZEOFace& faces, double sag, double angle, double step);

  // Is recorded, but has no effect.
  void EnableHealingVolumeFilter();

  // For a replay in a new factory: the factory of the record, which must outlive the operator, and the new factory,
  // which is closed with the operator.
  void SetOriginalBeforeCrossFactory(ZEOGeoFactory* factory);
  void SetFactoryToClose(ZEOGeoFactory* factory);
};

// Returns null if the factory or the body is missing. `driver`, which may be null, still belongs to the caller.
ZEO_OPERATORS_API ZEOQDPolyTessBodyTopOper* ZEOCreatePolyTessBodyTopOper(ZEOGeoFactory* factory, ZEOTopData* topData,
                                                                         ZEOBody* body,
                                                                         ZEOQDPolyTessBodyDriver* driver);
