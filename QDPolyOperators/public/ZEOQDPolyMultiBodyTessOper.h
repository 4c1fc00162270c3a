#pragma once

#include "QDPolyBasicOper/ZEOQDPolyGeoOperator.h"
#include "WQ2CLAMP/ZEOColl.h"
#include "ZEOGeometricObjects/ZEOKVXJournal.h"

class ZEOKVXConvertMultiBodyToPoly;
class ZEOQDPolyMultiBodyTessExt;

// Tessellates bodies, domains and cells together: what they share has one image. A run always answers 0; what could not
// be tessellated has no image.
class ZEO_OPERATORS_API ZEOQDPolyMultiBodyTessOper : public ZEOQDPolyGeoOperator {
  ZEO_POLY_GEO_OPERATOR(ZEOQDPolyMultiBodyTessOper, ZEOQDPolyGeoOperator, ZEOQDPolyMultiBodyTessExt)

  virtual void AddTopology(ZEOIKVXObject& topology);
  virtual void AddTopologyList(ZEOListPtrZEOIKVXObject& topologies);
  virtual void ClearTopologyList();
  // The image of an added topology, or of anything in it, made by the last run. Images belong to the caller. Null when
  // there is none.
  virtual ZEOIKVXObject* ReadImage(ZEOIKVXObject* source);

  // Images need not pass the check of bodies, and are not checked.
  virtual void AllowInvalidResults(unsigned char allow);
  // As those of ZEOQDPolyTessBodyTopOper.
  virtual void SetSag(double sag);
  virtual void SetMaxStep(double maxStep);
  virtual void SetMaxAngle(double maxAngle);
  virtual void SetJournalType(ZEOKVXJournal::Type type);
  void SetLevelOfReferenceToExactSurfaces(int level);
  void SetLevelOfReferenceToExactCurves(int level);
  void EnableVertexNormalsLayer(unsigned char enable);
  void EnableVertexTangentsLayer(unsigned char enable);

  // Cells and domains are tessellated in bodies of their own, which then go. Kept, they stay with their images.
  void KeepTemporaryTopology(unsigned char keep);
  // For a replay, as there.
  void SetOriginalBeforeCrossFactory(ZEOGeoFactory* factory);
  void SetFactoryToClose(ZEOGeoFactory* factory);
};

// The images are made in this factory; the topologies may come from others. Null without factory.
ZEO_OPERATORS_API ZEOQDPolyMultiBodyTessOper* ZEOCreatePolyMultiBodyTessOper(ZEOGeoFactory* factory,
                                                                             ZEOSoftwareConfiguration* configuration);
// The same behind the interface that the kernel knows.
ZEO_OPERATORS_API ZEOKVXConvertMultiBodyToPoly* ZEOCreateConvertMultiBodyToPolyBridge(
    ZEOGeoFactory* factory, ZEOSoftwareConfiguration* configuration);
