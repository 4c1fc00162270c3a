#pragma once

#include "QDPolyBasicOper/ZEOQDPolyTopOperator.h"
#include "WQ2CLAMP/ZEOColl.h"

class ZEOFace;
class ZEOMathDirection;
class ZEOMathPlane;
class ZEOVertex;
class ZEOWire;

// Sweeps a profile along wires: the result consists of strips of faces, each at an angle to the draft direction, and
// each beginning where the one before ends. A body of faces is swept along its border. The run fails without a profile
// or strips.
//
// Angle 0 leads against the draft direction, pi/2 perpendicular to it, and pi along it. Sides are ZEOSideLeft and
// ZEOSideRight of the wires, seen from the tip of the draft direction.
class ZEO_OPERATORS_API ZEOPolyhedralSweepDraft : public ZEOQDPolyTopOperator {
  ZEO_META_CLASS(ZEOPolyhedralSweepDraft, ZEOQDPolyTopOperator)

 public:
  // Sets the profile for all vertices, with one angle and one length for each strip. Positive angles lead to the left,
  // negative ones to the right. All functions that set profiles return E_FAIL if the lists are empty or have different
  // lengths, or if a vertex is missing.
  virtual HRESULT SetGlobalProfile(const ZEORawColldouble& angles, const ZEORawColldouble& lengths) = 0;
  // Sets a body whose vertices may have local profiles. The wires are cut at these vertices.
  virtual void SetBodyOfVerticesWithLocalProfiles(ZEOBody* body) = 0;
  // These set the profile at certain vertices. Between vertices, one profile changes gradually into the next. All
  // profiles must lead to the same side. Wires with different profiles are swept separately: where strips of two wires
  // meet, neither ends. Flat strips overlap there, and the run fails if others cross.
  virtual HRESULT SetLocalProfileAtVertex(ZEOVertex* vertex, const ZEORawColldouble& angles,
                                          const ZEORawColldouble& lengths) = 0;
  virtual HRESULT SetLocalProfileAtVertices(const ZEOListPtrZEOVertex& vertices, const ZEORawColldouble& angles,
                                            const ZEORawColldouble& lengths) = 0;

  // These add strips behind those of the profiles. They return the number of the strip, or 0 for one that can't be
  // built, which is left out.
  virtual int AddStripWithLength(short side, double angle, double length) = 0;
  // The strip ends at the reference plane, moved by `offset` along its normal. Only for operators that were made with a
  // plane.
  virtual int AddStripUpToPlane(short side, double angle, double offset) = 0;

  // The profile at each vertex lies in the plane that bisects the wire there.
  virtual void EnablePlanarProfileBehavior() = 0;
  // Places the profile at an end of an open wire (0 start, 1 end) in this infinite planar body. With a
  // `deviationAngle`, in radians, its offsets across the wire are divided by the cosine of that angle, except where the
  // strips continue around the end of the wire.
  virtual HRESULT ConstraintPlanarProfileAtWireExtremity(ZEOWire* wire, int extremity, ZEOBody* planarBody,
                                                         double deviationAngle) = 0;
  // Strips before this one get no faces.
  virtual void StartRibbonFromRank(int rank) = 0;
  // Corners are rounded. On by default.
  virtual void SetRoundedMode(unsigned char rounded) = 0;
  // Extends the last strip until it has passed the target: at its own angle or, with `byExtrusion`, straight along the
  // draft direction. With `optimised`, each vertex is moved only as far as necessary; otherwise all are moved by the
  // same length. Newer levels of the configuration always optimise.
  virtual void EnableExtrapolationBeyondTarget(ZEOBody* target, unsigned char optimised, unsigned char byExtrusion) = 0;
  // The result is a volume: one more strip leads back to the first wire, and faces close the ends of open wires.
  virtual void EnableVolumeClosure() = 0;

  // The results of a run.

  // These return the border of the result on its first and on its last wire, and the orientation of each edge relative
  // to the wire. `side` is the side of the edges on which the result lies; 2 is unknown. There are no such edges with
  // volume closure.
  virtual void GetOutputReferenceBoundaryEdges(ZEOListPtrZEOCell& edges, ZEORawCollint& orientations, short* side) = 0;
  virtual void GetOutputOppositeBoundaryEdges(ZEOListPtrZEOCell& edges, ZEORawCollint& orientations, short* side) = 0;
  // Returns the border that begins at an end of an open wire and runs through all strips. `first` and `last`, which may
  // be null, receive its ends.
  virtual void GetOutputBoundaryEdgesFromInputVertex(ZEOVertex* vertex, ZEOListPtrZEOCell& edges,
                                                     ZEORawCollint& orientations, ZEOVertex** first, ZEOVertex** last,
                                                     short* side) = 0;
  // Returns 1 if nothing was extended, and E_FAIL if the extension failed.
  virtual HRESULT GetOutputExtrapolationFaces(ZEOListPtrZEOCell& faces) = 0;
  // Returns the faces that close the ends of open wires, each with its vertex and its kind: 0 at a start, 1 at an end.
  // The return value is 1 without volume closure.
  virtual HRESULT GetOutputClosureFacesFromGuideExtremities(ZEOListPtrZEOVertex& vertices, ZEOListPtrZEOFace& faces,
                                                            ZEORawCollint* kinds) = 0;

 protected:
  using ZEOQDPolyTopOperator::ZEOQDPolyTopOperator;
};

// Return null unless the body is polyhedral. With a reference plane, the draft direction is its normal.
ZEO_OPERATORS_API ZEOPolyhedralSweepDraft* ZEOCreatePolyhedralSweepDraft(ZEOGeoFactory* factory, ZEOTopData* topData,
                                                                         ZEOBody* wireBody,
                                                                         const ZEOMathDirection& draftDirection);
ZEO_OPERATORS_API ZEOPolyhedralSweepDraft* ZEOCreatePolyhedralSweepDraft(ZEOGeoFactory* factory, ZEOTopData* topData,
                                                                         ZEOBody* wireBody,
                                                                         const ZEOMathPlane& referencePlane);
