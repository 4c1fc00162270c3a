#pragma once

#include "QDPolyBasicOper/ZEOQDPolyOperTopExt.h"
#include "framework/ZEOQDPolyWorkingObjects.h"

// Base of operators on volumes that run many others as steps. The journals of their steps count whether or not the
// caller wants one: they tell which cell plays which part.
class ZEOQDPolyVolumeStepsTopExt : public ZEOQDPolyOperTopExt {
 public:
  int RunOperator() final;

 protected:
  using ZEOQDPolyOperTopExt::ZEOQDPolyOperTopExt;

  // The run, with the result of RunOperator.
  virtual int RunSteps() = 0;

  // With a new journal.
  ZEOTopData MakeReportingTopData() const;

  // A step whose failure only means that there is nothing, except for the error with this number: that one becomes the
  // pending error.
  HRESULT TryStep(ZEOQDPolySubOperatorBase& step, double start, double end, int keptError = 0);

  // The free border of a body, or of one of its domains; null without any.
  ZEOBody* ComputeBoundary(ZEOBody& body, ZEODomain* domain = nullptr);

  // Volumes that shells bound together with faces that close them. Null unless the matter lies on one side of them all:
  // 1 is where their oriented normals point to. Openings need not be planar, but the shells must stand out of their
  // plane.
  ZEOBody* CloseShells(ZEOBody& shells, int& sideOfMatter);

  // What the journal of a step tells of faces, together: of these, or of all that meet at an edge.
  static ZEOListPtrZEOGeometry FindSources(const ZEOListPtrZEOCell& faces, const ZEOKVXJournalList& journal);
  static ZEOListPtrZEOGeometry FindSourcesAt(const ZEOCell& edge, const ZEOBody& body,
                                             const ZEOKVXJournalList& journal);

  ZEOQDPolyWorkingObjects _Working;  // during the run, whichever way it ends
};
