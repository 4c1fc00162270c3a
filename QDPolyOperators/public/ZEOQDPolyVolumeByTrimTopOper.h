#pragma once

#include "QDPolyBasicOper/ZEOQDPolyTopOperator.h"
#include "WQ2CLAMP/ZEOColl.h"

class ZEOMathDirection;
class ZEOQDPolyVolumeByTrimTopExt;

// Makes the volume that two shells enclose, a body and its extension: each is trimmed, so that the part on one side of
// the other shell remains. A third shell may continue the extension, and a stopper may be subtracted from the volume.
class ZEO_OPERATORS_API ZEOQDPolyVolumeByTrimTopOper : public ZEOQDPolyTopOperator {
  ZEO_POLY_OPERATOR(ZEOQDPolyVolumeByTrimTopOper, ZEOQDPolyTopOperator, ZEOQDPolyVolumeByTrimTopExt)

  // Sets the body that continues the extension. With `keepVolumesFromExtension`, volumes without a face of the
  // extension are kept, too. With `ignoreLumpsNotConnectedToExtension`, volumes without a face of the body to join are
  // removed; faces that also belong to the extension don't count.
  void SetBodyToJoin(ZEOBody* body, unsigned char keepVolumesFromExtension,
                     unsigned char ignoreLumpsNotConnectedToExtension);
  // Sets a body to join that only connects the extension with the first shell. The volume that it encloses is then
  // reduced as far as the faces of the extension allow, by planes along the draft direction. Set `positiveDraft` if the
  // volume is to be filled in, not if it is to be cut out. `draftAngles` are the angles of these planes in degrees: the
  // first one where they start at faces to keep, the second one along the connecting shape. Gaps up to `minLength`,
  // which may be null, are closed.
  //
  // `minimizationLevel` 0 reduces nothing, -1 only the volume behind a stopper. Levels 2, 4 and 7 leave out planes that
  // clash; 3 and more apply along the whole shape.
  void SetConnectingShape(ZEOBody& body, const ZEOMathDirection& draftDirection, unsigned char positiveDraft,
                          const double draftAngles[2], int minimizationLevel, const double* minLength,
                          unsigned char keepVolumesFromExtension, unsigned char ignoreLumpsNotConnectedToExtension);
  // Sets a stopper. Where the volume is reduced, it keeps the distance `globalAnchoringLength` from the stopper.
  // Domains and their lengths are only recorded.
  void AddStopperBody(ZEOBody* stopper, double globalAnchoringLength, const ZEOListPtrZEODomain& domains,
                      const ZEORawColldouble& lengths);

  // The run appends the faces of the result that come from `body`, with their source faces and their orientations in
  // the shell. Faces of the stopper count as faces of the body to join. With `deleteLists`, the operator takes over the
  // lists, and deletes them with itself.
  void RequestResultFacesFromBody(ZEOBody& body, ZEOListPtrZEOCell& originFaces, ZEOListPtrZEOCell& resultFaces,
                                  ZEORawCollint& orientations, unsigned char deleteLists);
  // The run appends the edges of the result between a face of the first body and a face of the second one, with the
  // source faces of both. The orientations are those relative to the face of the first body. `deleteLists` works as
  // above.
  void RequestResultEdgesFromBodies(ZEOBody& body1, ZEOBody& body2, ZEOListPtrZEOCell& boundedFacesOrigins1,
                                    ZEOListPtrZEOCell& boundedFacesOrigins2, ZEOListPtrZEOCell& resultEdges,
                                    ZEORawCollint& orientations, unsigned char deleteLists);
};

// The sides to keep are 1 where the oriented normals of the other shell point, and -1 on the other side. Returns null
// unless both bodies are polyhedral.
ZEO_OPERATORS_API ZEOQDPolyVolumeByTrimTopOper* ZEOCreatePolyVolumeByTrimTopOper(ZEOGeoFactory* factory,
                                                                                 ZEOTopData* topData,
                                                                                 ZEOBody* shellBody1,
                                                                                 ZEOBody* shellBody2, short sideToKeep1,
                                                                                 short sideToKeep2);
