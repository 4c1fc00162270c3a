/*
 * Joins sweep bodies that follow a guide body into a ribbon, and fills the gaps between them. The
 * caller first adds the sweeps, then the transitions, which name two sweeps by number, and reads
 * the result after the run. Patch numbers tie the getters together: some list them, others turn
 * one into its cells or lead back to the input.
 */
#pragma once

#include "public/ZEOPolyhedralFillSweepRibbon.h"

class ZEOQDPolyFillSweepRibbonTopExt;

// Implements ZEOPolyhedralFillSweepRibbon.
class ZEO_OPERATORS_API ZEOQDPolyFillSweepRibbonTopOper : public ZEOPolyhedralFillSweepRibbon {
  ZEO_POLY_OPERATOR(ZEOQDPolyFillSweepRibbonTopOper, ZEOPolyhedralFillSweepRibbon, ZEOQDPolyFillSweepRibbonTopExt)

  int AddSweepBody(ZEOBody* body, const ZEOListPtrZEOCell& freeCellsOnGuide, const ZEOListPtrZEOCell& oppositeCells,
                   const ZEOListPtrZEOCell* facesToRemove) override;
  int AddSweepProfileBody(ZEOBody* wireBody, ZEOVertex* vertexOnGuide) override;
  // The numbers previous and next stand for two sweeps, so both sweeps have to be added before
  // their transition. The overload at the end of the class takes a direction in place of the
  // bodies and vertices.
  int AddSweepTransition(int previous, int next, ZEOBody* previousBody, ZEOBody* nextBody,
                         const ZEOListPtrZEOVertex* previousVertices, const ZEOListPtrZEOVertex* nextVertices) override;
  int AddShapeTransition(int previous, int next, ZEOBody* shape, unsigned char planarOnly) override;
  void SetRefDraftDirection(const ZEOMathDirection& direction) override;
  void EnableExtrapolationBeyondTarget(ZEOBody* target) override;

  void GetOutputBoundaryEdgesOnGuide(ZEOListPtrZEOCell& edges, ZEORawCollint& orientations, short* side) override;
  void GetOutputOppositeBoundaryEdges(ZEOListPtrZEOCell& edges, ZEORawCollint& orientations, short* side) override;
  void GetAllOutputFillFaces(ZEOListPtrZEOCell& faces) override;
  int GetNbInputSweepBodies() override;
  int GetNbOutputPatches() override;
  int GetOutputSweepPatches(ZEORawCollint& patches, ZEORawCollint* bodies) override;
  // The three pointer lists tell where the fill patches come from: the transition, and the bodies
  // before and after the gap.
  int GetOutputFillPatches(ZEORawCollint& patches, ZEORawCollint* transitions, ZEORawCollint* previousBodies,
                           ZEORawCollint* nextBodies) override;
  void GetOutputPatchCells(int patch, ZEOListPtrZEOCell& faces, ZEOListPtrZEOCell& edgesOnGuide,
                           ZEOListPtrZEOCell& oppositeEdges) override;
  int RetrieveInputBodyIDFromPatch(int patch) override;
  // Leads from the input to the result, the opposite way to RetrieveInputBodyIDFromPatch. A guide
  // cell can have several patches, hence the list.
  int RetrievePatchesFromGuideCell(ZEOCell* guideCell, ZEORawCollint& patches, unsigned char fillOnly) override;

  // Fills the gap along a direction.
  virtual int AddSweepTransition(int previous, int next, const ZEOMathDirection& direction);
};

// Does the same as ZEOCreatePolyhedralFillSweepRibbon.
ZEO_OPERATORS_API ZEOQDPolyFillSweepRibbonTopOper* ZEOCreatePolyFillSweepRibbonTopOper(ZEOGeoFactory* factory,
                                                                                       ZEOTopData* topData,
                                                                                       ZEOBody* guide);
