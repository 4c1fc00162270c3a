#pragma once

#include "QDPolyBasicOper/ZEOQDPolyGeoOperator.h"
#include "WQ2CLAMP/ZEOColl.h"
#include "ZEOGeometricObjects/ZEOKVXJournal.h"

class ZEOKVXConvertMultiBodyToPoly;
class ZEOQDPolyMultiBodyTessExt;

// Tessellates several bodies, domains and cells together, so that cells that they share have one image. A run always
// returns 0; objects that can't be tessellated have no image.
class ZEO_OPERATORS_API ZEOQDPolyMultiBodyTessOper : public ZEOQDPolyGeoOperator {
  ZEO_POLY_GEO_OPERATOR(ZEOQDPolyMultiBodyTessOper, ZEOQDPolyGeoOperator, ZEOQDPolyMultiBodyTessExt)

  virtual void AddTopology(ZEOIKVXObject& topology);
  virtual void AddTopologyList(ZEOListPtrZEOIKVXObject& topologies);
  virtual void ClearTopologyList();
  // Returns the image of an added topology, or of anything in it, that the last run made. It belongs to the caller.
  // Returns null if there is none.
  virtual ZEOIKVXObject* ReadImage(ZEOIKVXObject* source);

  // Images aren't checked, and may be invalid.
  virtual void AllowInvalidResults(unsigned char allow);
  // These options are described in ZEOQDPolyTessBodyTopOper and its base class.
  virtual void SetSag(double sag);
  virtual void SetMaxStep(double maxStep);
  virtual void SetMaxAngle(double maxAngle);
  virtual void SetJournalType(ZEOKVXJournal::Type type);
  void SetLevelOfReferenceToExactSurfaces(int level);
  void SetLevelOfReferenceToExactCurves(int level);
  void EnableVertexNormalsLayer(unsigned char enable);
  void EnableVertexTangentsLayer(unsigned char enable);

  // Cells and domains are tessellated in temporary bodies. This keeps these bodies, and those of the images.
  void KeepTemporaryTopology(unsigned char keep);
  // For a replay, see ZEOQDPolyTessBodyTopOper.
  void SetOriginalBeforeCrossFactory(ZEOGeoFactory* factory);
  void SetFactoryToClose(ZEOGeoFactory* factory);
};

// The images are made in this factory; the topologies may come from others. Returns null if the factory is missing.
ZEO_OPERATORS_API ZEOQDPolyMultiBodyTessOper* ZEOCreatePolyMultiBodyTessOper(ZEOGeoFactory* factory,
                                                                             ZEOSoftwareConfiguration* configuration);
// Returns the same operator behind the interface that the kernel uses.
ZEO_OPERATORS_API ZEOKVXConvertMultiBodyToPoly* ZEOCreateConvertMultiBodyToPolyBridge(
    ZEOGeoFactory* factory, ZEOSoftwareConfiguration* configuration);
