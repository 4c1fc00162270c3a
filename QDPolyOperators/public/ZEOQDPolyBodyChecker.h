#pragma once

#include "QDPolyBasicOper/ZEOQDPolyGeoOperator.h"
#include "WQ2CLAMP/ZEOColl.h"

class ZEOGeoPolyBody;
class ZEOMapOfPtrToPtr;
class ZEOPolyBody;
class ZEOQDPolyBodyCheckerExt;

// Checks whether a polyhedral body is valid, and reports what is wrong. After a run, call `IsBodyValid`; the return
// value of the run isn't enough, since at levels that don't check the meshes it is 1 for valid bodies, too. Solids of
// one body may touch, even with whole faces.
class ZEO_OPERATORS_API ZEOQDPolyBodyChecker : public ZEOQDPolyGeoOperator {
  ZEO_POLY_GEO_OPERATOR(ZEOQDPolyBodyChecker, ZEOQDPolyGeoOperator, ZEOQDPolyBodyCheckerExt)

  // CheckTopo checks the topology, IsZEOBodyReady also the meshes, and Autocheck the topology and then where faces
  // meet.
  enum Level { CheckTopo = 0, IsZEOBodyReady = 1, Autocheck = 2 };
  void SetCheckLevel(Level level);  // IsZEOBodyReady by default
  // Is recorded, but has no effect.
  void SetFreezeMode(unsigned char freezeMode);

  // These set the polyhedral image of the body, if there is one already, and the map from its cells to those of the
  // body. Both still belong to the caller. Without the map, anomalies refer to cells of the image.
  void SetPolyBody(ZEOPolyBody* polyBody, const ZEOMapOfPtrToPtr* map);
  void SetGeoPolyBody(ZEOGeoPolyBody* polyBody, const ZEOMapOfPtrToPtr* map);

  // Faces that meet, which only Autocheck finds, don't make a body invalid here.
  unsigned char IsBodyValid() const;
  // Returns the image that was checked, or null if there is none.
  ZEOPolyBody* GetPolyBody() const;
  // These return anomalies with a reference for the caller on each.
  void GetErrors(ZEOListPtrZEOQDPolyAnomaly& errors) const;
  void GetWarnings(ZEOListPtrZEOQDPolyAnomaly& warnings) const;
  void GetNbAnomalies(int& nbErrors, int& nbWarnings) const;
};

// Returns null if the body isn't polyhedral.
ZEO_OPERATORS_API ZEOQDPolyBodyChecker* ZEOCreateQDPolyBodyChecker(ZEOGeoFactory* factory,
                                                                   ZEOSoftwareConfiguration* configuration,
                                                                   ZEOBody* body);
