#pragma once

#include "QDPolyBasicOper/ZEOQDPolyOperTopExt.h"
#include "framework/ZEOQDPolyWorkingObjects.h"

// Base of operators on volumes that run many other operators as steps. They need the journals of these steps to find
// the role of each cell, even if the caller wants none.
class ZEOQDPolyVolumeStepsTopExt : public ZEOQDPolyOperTopExt {
 public:
  int RunOperator() final;

 protected:
  using ZEOQDPolyOperTopExt::ZEOQDPolyOperTopExt;

  // Does the run. Returns the result of RunOperator.
  virtual int RunSteps() = 0;

  // Returns the data for a step, with a new journal.
  ZEOTopData MakeReportingTopData() const;

  // Runs a step whose failure only means that there is nothing. The exception is the error with the number `keptError`:
  // it becomes the pending error.
  HRESULT TryStep(ZEOQDPolySubOperatorBase& step, double start, double end, int keptError = 0);

  // Returns the free border of a body, or of one of its domains, or null if there is none.
  ZEOBody* ComputeBoundary(ZEOBody& body, ZEODomain* domain = nullptr);

  // Returns the volumes that the shells bound together with faces that close them. Returns null unless the matter lies
  // on the same side of all shells; side 1 is the one to which their oriented normals point. Openings needn't be
  // planar, but the shells must stand out of the plane of their opening.
  ZEOBody* CloseShells(ZEOBody& shells, int& sideOfMatter);

  // Returns the objects from which these faces, or all faces at an edge, come according to the journal of a step.
  static ZEOListPtrZEOGeometry FindSources(const ZEOListPtrZEOCell& faces, const ZEOKVXJournalList& journal);
  static ZEOListPtrZEOGeometry FindSourcesAt(const ZEOCell& edge, const ZEOBody& body,
                                             const ZEOKVXJournalList& journal);

  ZEOQDPolyWorkingObjects _Working;  // deleted at the end of a run, however it ends
};
