#pragma once

#include "QDPolyBasicOper/ZEOQDPolyGeoOperator.h"
#include "WQ2CLAMP/ZEOColl.h"

class ZEOGeoPolyBody;
class ZEOMapOfPtrToPtr;
class ZEOPolyBody;
class ZEOQDPolyBodyCheckerExt;

// Tells whether a polyhedral body is valid, and why not. Ask IsBodyValid: at levels that don't check the meshes, a run
// answers 1 for valid bodies, too. Solids of one body may touch, also all over their faces.
class ZEO_OPERATORS_API ZEOQDPolyBodyChecker : public ZEOQDPolyGeoOperator {
  ZEO_POLY_GEO_OPERATOR(ZEOQDPolyBodyChecker, ZEOQDPolyGeoOperator, ZEOQDPolyBodyCheckerExt)

  // What is checked: the topology; the meshes too; the topology, then where faces meet.
  enum Level { CheckTopo = 0, IsZEOBodyReady = 1, Autocheck = 2 };
  void SetCheckLevel(Level level);  // IsZEOBodyReady unless set
  // Recorded, without effect.
  void SetFreezeMode(unsigned char freezeMode);

  // The body's polyhedral image, if there is one already, and the map that leads from its cells to the body's. Both
  // remain the caller's; without map the anomalies name cells of the image.
  void SetPolyBody(ZEOPolyBody* polyBody, const ZEOMapOfPtrToPtr* map);
  void SetGeoPolyBody(ZEOGeoPolyBody* polyBody, const ZEOMapOfPtrToPtr* map);

  // Faces that meet, which the highest level finds, don't count here.
  unsigned char IsBodyValid() const;
  // The image that was checked, null without one.
  ZEOPolyBody* GetPolyBody() const;
  // With a reference for the caller on each.
  void GetErrors(ZEOListPtrZEOQDPolyAnomaly& errors) const;
  void GetWarnings(ZEOListPtrZEOQDPolyAnomaly& warnings) const;
  void GetNbAnomalies(int& nbErrors, int& nbWarnings) const;
};

// Null for a body that is not polyhedral.
ZEO_OPERATORS_API ZEOQDPolyBodyChecker* ZEOCreateQDPolyBodyChecker(ZEOGeoFactory* factory,
                                                                   ZEOSoftwareConfiguration* configuration,
                                                                   ZEOBody* body);
