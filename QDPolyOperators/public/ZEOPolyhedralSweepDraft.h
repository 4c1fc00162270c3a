#pragma once

#include "QDPolyBasicOper/ZEOQDPolyTopOperator.h"
#include "WQ2CLAMP/ZEOColl.h"

class ZEOFace;
class ZEOMathDirection;
class ZEOMathPlane;
class ZEOVertex;
class ZEOWire;

// Sweeps a profile along wires: strips of faces, each at an angle to the draft direction, one beginning where the other
// ended. For a body of faces, along its border. Without a profile or strips to follow it, the run fails.
//
// Angle 0 leads against the draft direction, pi/2 across it, and pi along it. Sides are ZEOSideLeft and ZEOSideRight of
// the wires, seen from the tip of the draft direction.
class ZEO_OPERATORS_API ZEOPolyhedralSweepDraft : public ZEOQDPolyTopOperator {
  ZEO_META_CLASS(ZEOPolyhedralSweepDraft, ZEOQDPolyTopOperator)

 public:
  // Profiles have one angle and one length for each strip. Positive angles lead to the left, negative ones to the
  // right. E_FAIL for lists that are empty or of different lengths; without a vertex too.
  virtual HRESULT SetGlobalProfile(const ZEORawColldouble& angles, const ZEORawColldouble& lengths) = 0;
  // A body whose vertices may have profiles of their own: the wires are cut there.
  virtual void SetBodyOfVerticesWithLocalProfiles(ZEOBody* body) = 0;
  // Between vertices, profiles go over into each other. All must lead to the same side.
  virtual HRESULT SetLocalProfileAtVertex(ZEOVertex* vertex, const ZEORawColldouble& angles,
                                          const ZEORawColldouble& lengths) = 0;
  virtual HRESULT SetLocalProfileAtVertices(const ZEOListPtrZEOVertex& vertices, const ZEORawColldouble& angles,
                                            const ZEORawColldouble& lengths) = 0;

  // Strips that follow those of the profiles. They answer their number; 0 for one that cannot be built, which is left
  // out.
  virtual int AddStripWithLength(short side, double angle, double length) = 0;
  // To the reference plane, moved by the offset along its normal. Only for operators made with a plane.
  virtual int AddStripUpToPlane(short side, double angle, double offset) = 0;

  // At each vertex, the profile lies in the plane that bisects the wire there.
  virtual void EnablePlanarProfileBehavior() = 0;
  // At an end of an open wire, 0 the start and 1 the end, it lies in that infinite planar body.
  virtual HRESULT ConstraintPlanarProfileAtWireExtremity(ZEOWire* wire, int extremity, ZEOBody* planarBody,
                                                         double deviationAngle) = 0;
  // Strips before that one have no faces.
  virtual void StartRibbonFromRank(int rank) = 0;
  // Around corners; on at first.
  virtual void SetRoundedMode(unsigned char rounded) = 0;
  // The last strip goes on until it reaches the target: by the last angle, or straight along the draft direction.
  virtual void EnableExtrapolationBeyondTarget(ZEOBody* target, unsigned char optimised, unsigned char byExtrusion) = 0;
  // The result is a volume: a strip leads back to the first wire, and faces close the ends of open wires.
  virtual void EnableVolumeClosure() = 0;

  // After a run.

  // The border of the result on its first and on its last wire, how its edges run against the wire, and on which side
  // of them the result lies; 2 for unknown. Nothing with volume closure.
  virtual void GetOutputReferenceBoundaryEdges(ZEOListPtrZEOCell& edges, ZEORawCollint& orientations, short* side) = 0;
  virtual void GetOutputOppositeBoundaryEdges(ZEOListPtrZEOCell& edges, ZEORawCollint& orientations, short* side) = 0;
  // The border that leaves an end of an open wire, through all strips.
  virtual void GetOutputBoundaryEdgesFromInputVertex(ZEOVertex* vertex, ZEOListPtrZEOCell& edges,
                                                     ZEORawCollint& orientations, ZEOVertex** first, ZEOVertex** last,
                                                     short* side) = 0;
  // 1 when nothing was extended, E_FAIL when that failed.
  virtual HRESULT GetOutputExtrapolationFaces(ZEOListPtrZEOCell& faces) = 0;
  // The faces that close the ends of open wires; kind 0 is a start, 1 an end. 1 without volume closure.
  virtual HRESULT GetOutputClosureFacesFromGuideExtremities(ZEOListPtrZEOVertex& vertices, ZEOListPtrZEOFace& faces,
                                                            ZEORawCollint* kinds) = 0;

 protected:
  using ZEOQDPolyTopOperator::ZEOQDPolyTopOperator;
};

// Null unless the body is polyhedral. The reference plane is that of the profiles; its normal is the draft direction.
ZEO_OPERATORS_API ZEOPolyhedralSweepDraft* ZEOCreatePolyhedralSweepDraft(ZEOGeoFactory* factory, ZEOTopData* topData,
                                                                         ZEOBody* wireBody,
                                                                         const ZEOMathDirection& draftDirection);
ZEO_OPERATORS_API ZEOPolyhedralSweepDraft* ZEOCreatePolyhedralSweepDraft(ZEOGeoFactory* factory, ZEOTopData* topData,
                                                                         ZEOBody* wireBody,
                                                                         const ZEOMathPlane& referencePlane);
