#pragma once

#include "QDPolyBasicOper/ZEOQDPolyTopOperator.h"
#include "WQ2CLAMP/ZEOColl.h"

class ZEOFace;
class ZEOMathDirection;
class ZEOVertex;

// Joins shells that were swept along the same wires (the guide), and fills the gaps between them with faces.
//
// The result consists of patches: those of the shells, and the fills. Patches, shells, profiles and transitions are
// numbered from 1, in the order in which they were added. The `Add` functions return that number, or 0 for invalid
// arguments and after a run.
class ZEO_OPERATORS_API ZEOPolyhedralFillSweepRibbon : public ZEOQDPolyTopOperator {
  ZEO_META_CLASS(ZEOPolyhedralFillSweepRibbon, ZEOQDPolyTopOperator)

 public:
  // Adds a shell, with its border edges on the guide and on the opposite side. `facesToRemove`, which may be null,
  // lists faces that are left out.
  virtual int AddSweepBody(ZEOBody* body, const ZEOListPtrZEOCell& freeCellsOnGuide,
                           const ZEOListPtrZEOCell& oppositeCells, const ZEOListPtrZEOCell* facesToRemove) = 0;
  // Adds a wire that leaves the guide at `vertexOnGuide`. The fills beside it end on that wire.
  virtual int AddSweepProfileBody(ZEOBody* wireBody, ZEOVertex* vertexOnGuide) = 0;

  // These set how the gap between two shells or profiles is filled. `previous` and `next` are their numbers. A sweep
  // transition makes the listed vertices of both face each other; the bodies are those that hold the vertices, and may
  // be null. A shape transition fills the gap with a part of the plane `shape`. Shapes that aren't planes are refused
  // with `planarOnly`, and have no effect otherwise.
  virtual int AddSweepTransition(int previous, int next, ZEOBody* previousBody, ZEOBody* nextBody,
                                 const ZEOListPtrZEOVertex* previousVertices,
                                 const ZEOListPtrZEOVertex* nextVertices) = 0;
  virtual int AddShapeTransition(int previous, int next, ZEOBody* shape, unsigned char planarOnly) = 0;
  // Sets the direction along which gaps without a transition are filled.
  virtual void SetRefDraftDirection(const ZEOMathDirection& direction) = 0;
  // With a reference direction, the fills are extended along it until they have passed the target.
  virtual void EnableExtrapolationBeyondTarget(ZEOBody* target) = 0;

  // The results of a run. `side` is the side of the edges on which the result lies: 1 on the left, -1 on the right, 2
  // unknown.
  virtual void GetOutputBoundaryEdgesOnGuide(ZEOListPtrZEOCell& edges, ZEORawCollint& orientations, short* side) = 0;
  virtual void GetOutputOppositeBoundaryEdges(ZEOListPtrZEOCell& edges, ZEORawCollint& orientations, short* side) = 0;
  virtual void GetAllOutputFillFaces(ZEOListPtrZEOCell& faces) = 0;
  virtual int GetNbInputSweepBodies() = 0;
  virtual int GetNbOutputPatches() = 0;
  // These fill parallel lists, and return their length.
  virtual int GetOutputSweepPatches(ZEORawCollint& patches, ZEORawCollint* bodies) = 0;
  virtual int GetOutputFillPatches(ZEORawCollint& patches, ZEORawCollint* transitions, ZEORawCollint* previousBodies,
                                   ZEORawCollint* nextBodies) = 0;
  virtual void GetOutputPatchCells(int patch, ZEOListPtrZEOCell& faces, ZEOListPtrZEOCell& edgesOnGuide,
                                   ZEOListPtrZEOCell& oppositeEdges) = 0;
  // Returns the number of the shell that a patch belongs to, or 0 for a fill.
  virtual int RetrieveInputBodyIDFromPatch(int patch) = 0;
  // Returns how many patches, or with `fillOnly` how many fills, lie at a cell of the guide, and lists their numbers.
  virtual int RetrievePatchesFromGuideCell(ZEOCell* guideCell, ZEORawCollint& patches, unsigned char fillOnly) = 0;

 protected:
  using ZEOQDPolyTopOperator::ZEOQDPolyTopOperator;
};

// Returns null unless the guide is polyhedral.
ZEO_OPERATORS_API ZEOPolyhedralFillSweepRibbon* ZEOCreatePolyhedralFillSweepRibbon(ZEOGeoFactory* factory,
                                                                                   ZEOTopData* topData, ZEOBody* guide);
