#pragma once

#include "public/ZEOPolyhedralSweepDraft.h"

class ZEOQDPolySweepDraftTopExt;

// Adds what other operators need of a swept draft.
class ZEO_OPERATORS_API ZEOQDPolySweepDraftTopOper : public ZEOPolyhedralSweepDraft {
  ZEO_POLY_OPERATOR(ZEOQDPolySweepDraftTopOper, ZEOPolyhedralSweepDraft, ZEOQDPolySweepDraftTopExt)

  HRESULT SetGlobalProfile(const ZEORawColldouble& angles, const ZEORawColldouble& lengths) override;
  void SetBodyOfVerticesWithLocalProfiles(ZEOBody* body) override;
  HRESULT SetLocalProfileAtVertex(ZEOVertex* vertex, const ZEORawColldouble& angles,
                                  const ZEORawColldouble& lengths) override;
  HRESULT SetLocalProfileAtVertices(const ZEOListPtrZEOVertex& vertices, const ZEORawColldouble& angles,
                                    const ZEORawColldouble& lengths) override;
  int AddStripWithLength(short side, double angle, double length) override;
  int AddStripUpToPlane(short side, double angle, double offset) override;
  void EnablePlanarProfileBehavior() override;
  HRESULT ConstraintPlanarProfileAtWireExtremity(ZEOWire* wire, int extremity, ZEOBody* planarBody,
                                                 double deviationAngle) override;
  void StartRibbonFromRank(int rank) override;
  void SetRoundedMode(unsigned char rounded) override;
  void EnableExtrapolationBeyondTarget(ZEOBody* target, unsigned char optimised, unsigned char byExtrusion) override;
  void EnableVolumeClosure() override;

  void GetOutputReferenceBoundaryEdges(ZEOListPtrZEOCell& edges, ZEORawCollint& orientations, short* side) override;
  void GetOutputOppositeBoundaryEdges(ZEOListPtrZEOCell& edges, ZEORawCollint& orientations, short* side) override;
  void GetOutputBoundaryEdgesFromInputVertex(ZEOVertex* vertex, ZEOListPtrZEOCell& edges, ZEORawCollint& orientations,
                                             ZEOVertex** first, ZEOVertex** last, short* side) override;
  HRESULT GetOutputExtrapolationFaces(ZEOListPtrZEOCell& faces) override;
  HRESULT GetOutputClosureFacesFromGuideExtremities(ZEOListPtrZEOVertex& vertices, ZEOListPtrZEOFace& faces,
                                                    ZEORawCollint* kinds) override;

  // The journal adds the number of the strip to new faces, and to edges across the strips.
  virtual void SetAdditionalJournalInfoPerStrip(unsigned char onFaces, unsigned char onSideEdges);
  // Strips are envelopes of the cones that stand on their wire.
  void EnableConeEnvelopeBehavior();
  // The result consists of the edges of the strips, without faces.
  void EnableSkeletonMode();

  // Returns the border of a body of faces as a new body of wires, which belongs to the caller. Appends the vertices at
  // which the faces lean away from the direction, and the angle of each. Returns null for other bodies.
  static ZEOBody* ExtractBoundaryWithAngularDeviationAtVertices(ZEOBody& body, const ZEOMathDirection& direction,
                                                                ZEOSoftwareConfiguration* configuration,
                                                                ZEOListPtrZEOVertex& vertices,
                                                                ZEORawColldouble& deviations);
};

// These do the same as ZEOCreatePolyhedralSweepDraft.
ZEO_OPERATORS_API ZEOQDPolySweepDraftTopOper* ZEOCreatePolySweepDraftTopOper(ZEOGeoFactory* factory,
                                                                             ZEOTopData* topData, ZEOBody* wireBody,
                                                                             const ZEOMathDirection& draftDirection);
ZEO_OPERATORS_API ZEOQDPolySweepDraftTopOper* ZEOCreatePolySweepDraftTopOper(ZEOGeoFactory* factory,
                                                                             ZEOTopData* topData, ZEOBody* wireBody,
                                                                             const ZEOMathPlane& referencePlane);
