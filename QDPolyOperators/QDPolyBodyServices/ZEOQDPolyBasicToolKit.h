#pragma once

#include "WQ2CLAMP/ZEOColl.h"
#include "WQ2CLAMP/ZEOKVXUnknown.h"
#include "ZEOMathStream/ZEOSoftwareConfiguration.h"
#include "ZEOTopologicalObjects/ZEOTopMathEvalToolKit.h"

class ZEOGeoFactory;
class ZEOGeoPolyFactory;
class ZEOPlane;
class ZEOTolerance;

// Builds bodies and cells and answers questions on topology. Cheap to make: on the stack, or as a member of whoever
// needs it for long. What it creates belongs to the factory.
class ZEO_OPERATORS_API ZEOQDPolyBasicToolKit {
 public:
  ZEOQDPolyBasicToolKit(ZEOGeoPolyFactory& factory, ZEOSoftwareConfiguration* configuration);
  ZEOQDPolyBasicToolKit(const ZEOQDPolyBasicToolKit&) = delete;
  ZEOQDPolyBasicToolKit& operator=(const ZEOQDPolyBasicToolKit&) = delete;
  virtual ~ZEOQDPolyBasicToolKit();

  void SetSoftwareConfiguration(ZEOSoftwareConfiguration* configuration);

  // A new body of the given cells, which it shares: volumes that hang together become a lump, faces a shell, edges a
  // wire. One orientation for each cell, without list 1 for all. Where two neighbours contradict each other, `check`
  // turns one of them; without it there is no body. The list receives the new domains. Null on failure.
  ZEOBody* CreateBodyFromListOfCells(const ZEOListPtrZEOCell& cells, const ZEORawCollint* orientations = nullptr,
                                     ZEOListPtrZEODomain* domains = nullptr, unsigned char check = 1,
                                     unsigned char freeze = 0) const;
  // The same for cells of a checked body: the new one has its geometric label.
  ZEOBody* CreateBodyFromListOfBodyCells(const ZEOBody& source, const ZEOListPtrZEOCell& cells,
                                         const ZEORawCollint* orientations = nullptr,
                                         ZEOListPtrZEODomain* domains = nullptr, unsigned char check = 1,
                                         unsigned char freeze = 0) const;
  // 1 when there is no label.
  HRESULT PropagateBodyGeoLabel(const ZEOBody& from, ZEOBody& to) const;

  // One body of the cells of all bodies, common cells once. 1 and no body for a single one; E_FAIL without bodies, and
  // for polyhedral and exact ones together.
  HRESULT MergeBodiesSharingCells(const ZEOListPtrZEOBody& bodies, ZEOBody*& merged) const;

  ZEOVertex* BuildPolyVertexInSpace(const ZEOMathPoint& position) const;
  // Null for vertices that are the same, lie closer than the resolution, or are not polyhedral.
  ZEOEdge* BuildLinearEdgeBetweenPolyVertices(ZEOVertex* const vertices[2]) const;
  HRESULT BuildLinearBodyBetweenPolyVertices(ZEOVertex* const vertices[2], ZEOBody*& body,
                                             ZEOEdge** edge = nullptr) const;
  // An exact body of one face with the limits of the plane. Always 0: the body is null when it could not be made.
  HRESULT BuildPlanarBody(ZEOPlane& plane, ZEOBody*& body) const;

  // The same faces with opposite orientations. Null for what is not polyhedral or has no shell.
  ZEOShell* CreateShellWithReverseOrientation(const ZEOShell& shell) const;
  ZEOBody* CreateShellBodyWithReverseOrientation(const ZEOBody& body) const;

 protected:
  // A polyhedral edge with its ends and its geometry.
  ZEOEdge* CreateEdge(ZEOVertex& start, ZEOVertex& end, ZEOGeometry& curve, short orientation) const;

  ZEOGeoPolyFactory& _GeoPolyFactory;
  ZEOGeoFactory* _GeoFactory;
  ZEORef<ZEOSoftwareConfiguration> _SoftwareConfig;  // may be null
  mutable ZEOTopMathEvalToolKit _EvalToolKit;

  // Thresholds of the factory, the same for all services.
  const ZEOTolerance* _Tolerance;
  double _Resolution;
  double _SquareResolution;
  double _EpsgForLengthTest;
  double _LargeEpsgForLengthTest;
};
