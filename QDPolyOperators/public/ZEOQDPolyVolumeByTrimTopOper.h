#pragma once

#include "QDPolyBasicOper/ZEOQDPolyTopOperator.h"
#include "WQ2CLAMP/ZEOColl.h"

class ZEOMathDirection;
class ZEOQDPolyVolumeByTrimTopExt;

// Makes the volume that two shells enclose, a body and its extension: of each stays what lies on one side of the other
// one. A third shell may continue the extension, and a stopper may be taken away from the volume.
class ZEO_OPERATORS_API ZEOQDPolyVolumeByTrimTopOper : public ZEOQDPolyTopOperator {
  ZEO_POLY_OPERATOR(ZEOQDPolyVolumeByTrimTopOper, ZEOQDPolyTopOperator, ZEOQDPolyVolumeByTrimTopExt)

  // It continues the extension. On request also volumes stay that have no face of the extension, and those go that have
  // none of the body to join but where it is the extension, too.
  void SetBodyToJoin(ZEOBody* body, unsigned char keepVolumesFromExtension,
                     unsigned char ignoreLumpsNotConnectedToExtension);
  // The same for a body that only connects the extension with the first shell. What it encloses is then made as small
  // as the faces of the extension allow, by planes along the draft direction. They lean by the first angle where they
  // start at faces to keep, by the second one along the connecting shape, in degrees. Gaps up to the least length,
  // which may be null, are closed. Level 0 minimises nothing, -1 only behind a stopper. 2, 4 and 7 leave out planes
  // that clash; 3 and more go along the whole shape.
  void SetConnectingShape(ZEOBody& body, const ZEOMathDirection& draftDirection, unsigned char positiveDraft,
                          const double draftAngles[2], int minimizationLevel, const double* minLength,
                          unsigned char keepVolumesFromExtension, unsigned char ignoreLumpsNotConnectedToExtension);
  // The volume keeps that distance from it where it is minimised. Domains and their lengths are only recorded.
  void AddStopperBody(ZEOBody* stopper, double globalAnchoringLength, const ZEOListPtrZEODomain& domains,
                      const ZEORawColldouble& lengths);

  // The run appends the faces of the result that come from one of the bodies, with their sources and their orientations
  // in their shell. Those of the stopper count as faces of the body to join. Lists that the operator shall delete live
  // as long as it does.
  void RequestResultFacesFromBody(ZEOBody& body, ZEOListPtrZEOCell& originFaces, ZEOListPtrZEOCell& resultFaces,
                                  ZEORawCollint& orientations, unsigned char deleteLists);
  // The same for edges of the result between a face of the first body and one of the second. The orientations are those
  // along the face of the first body.
  void RequestResultEdgesFromBodies(ZEOBody& body1, ZEOBody& body2, ZEOListPtrZEOCell& boundedFacesOrigins1,
                                    ZEOListPtrZEOCell& boundedFacesOrigins2, ZEOListPtrZEOCell& resultEdges,
                                    ZEORawCollint& orientations, unsigned char deleteLists);
};

// Sides: 1 where the oriented normals of the other shell point, -1 the other one. Null unless both are polyhedral.
ZEO_OPERATORS_API ZEOQDPolyVolumeByTrimTopOper* ZEOCreatePolyVolumeByTrimTopOper(ZEOGeoFactory* factory,
                                                                                 ZEOTopData* topData,
                                                                                 ZEOBody* shellBody1,
                                                                                 ZEOBody* shellBody2, short sideToKeep1,
                                                                                 short sideToKeep2);
