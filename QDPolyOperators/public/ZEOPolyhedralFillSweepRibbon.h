#pragma once

#include "QDPolyBasicOper/ZEOQDPolyTopOperator.h"
#include "WQ2CLAMP/ZEOColl.h"

class ZEOFace;
class ZEOMathDirection;
class ZEOVertex;

// Joins shells that were swept along wires, the guide, by faces in the gaps between them.
//
// The result consists of patches: those of the shells, and the fills. Patches are counted from 1, and so are shells,
// profiles and transitions, in the order in which they were added; 0 is the answer for what cannot be used, and for all
// that is added after a run.
class ZEO_OPERATORS_API ZEOPolyhedralFillSweepRibbon : public ZEOQDPolyTopOperator {
  ZEO_META_CLASS(ZEOPolyhedralFillSweepRibbon, ZEOQDPolyTopOperator)

 public:
  // A shell with its border edges on the guide and opposite to it; some of its faces may be left out.
  virtual int AddSweepBody(ZEOBody* body, const ZEOListPtrZEOCell& freeCellsOnGuide,
                           const ZEOListPtrZEOCell& oppositeCells, const ZEOListPtrZEOCell* facesToRemove) = 0;
  // A wire that leaves the guide at that vertex, to which the fills beside it reach.
  virtual int AddSweepProfileBody(ZEOBody* wireBody, ZEOVertex* vertexOnGuide) = 0;

  // How to fill between two of them: past vertices of both that belong together, or as a part of a plane. The last
  // argument marks planes as the only shapes.
  virtual int AddSweepTransition(int previous, int next, ZEOBody* previousBody, ZEOBody* nextBody,
                                 const ZEOListPtrZEOVertex* previousVertices,
                                 const ZEOListPtrZEOVertex* nextVertices) = 0;
  virtual int AddShapeTransition(int previous, int next, ZEOBody* shape, unsigned char planarOnly) = 0;
  // Along which gaps are filled that have no transition.
  virtual void SetRefDraftDirection(const ZEOMathDirection& direction) = 0;
  // With a reference direction, the fills go on along it until they are past the target.
  virtual void EnableExtrapolationBeyondTarget(ZEOBody* target) = 0;

  // After a run. The side tells where the result lies: 1 on the left, -1 on the right, 2 unknown.
  virtual void GetOutputBoundaryEdgesOnGuide(ZEOListPtrZEOCell& edges, ZEORawCollint& orientations, short* side) = 0;
  virtual void GetOutputOppositeBoundaryEdges(ZEOListPtrZEOCell& edges, ZEORawCollint& orientations, short* side) = 0;
  virtual void GetAllOutputFillFaces(ZEOListPtrZEOCell& faces) = 0;
  virtual int GetNbInputSweepBodies() = 0;
  virtual int GetNbOutputPatches() = 0;
  // Parallel lists; they answer their length.
  virtual int GetOutputSweepPatches(ZEORawCollint& patches, ZEORawCollint* bodies) = 0;
  virtual int GetOutputFillPatches(ZEORawCollint& patches, ZEORawCollint* transitions, ZEORawCollint* previousBodies,
                                   ZEORawCollint* nextBodies) = 0;
  virtual void GetOutputPatchCells(int patch, ZEOListPtrZEOCell& faces, ZEOListPtrZEOCell& edgesOnGuide,
                                   ZEOListPtrZEOCell& oppositeEdges) = 0;
  virtual int RetrieveInputBodyIDFromPatch(int patch) = 0;
  virtual int RetrievePatchesFromGuideCell(ZEOCell* guideCell, ZEORawCollint& patches, unsigned char fillOnly) = 0;

 protected:
  using ZEOQDPolyTopOperator::ZEOQDPolyTopOperator;
};

// Null unless the guide is polyhedral.
ZEO_OPERATORS_API ZEOPolyhedralFillSweepRibbon* ZEOCreatePolyhedralFillSweepRibbon(ZEOGeoFactory* factory,
                                                                                   ZEOTopData* topData, ZEOBody* guide);
