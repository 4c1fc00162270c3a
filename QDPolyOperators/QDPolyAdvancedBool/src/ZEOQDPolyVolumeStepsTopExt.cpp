/*
 * Runs an operator as a series of steps, most of whose failures only mean that a step found
 * nothing. RunOperator clears the old state, hands over to RunSteps and empties the list of
 * working bodies whether that returns or throws. The boundary and closing steps go through
 * TryStep, which takes the error out of the step; they turn a code other than S_OK into null or
 * into another attempt. The searches for sources depend on the journals that steps have filled.
 */
#include "QDPolyAdvancedBool/ZEOQDPolyVolumeStepsTopExt.h"

#include <algorithm>

#include "WQ2CLAMP/ZEOError.h"
#include "ZEOGeometricObjects/ZEOGeoFactory.h"
#include "ZEOGeometricObjects/ZEOKVXJournal.h"
#include "ZEOMathematics/ZEOMathBox.h"
#include "ZEOQDModelInterfaces/ZEOTopology.h"
#include "framework/ZEOQDPolyErrorLocations.h"
#include "framework/ZEOQDPolySubOperator.h"
#include "public/ZEOQDPolyBodyCloseTopOper.h"
#include "public/ZEOQDPolyBoundaryTopOper.h"

using Ext = ZEOQDPolyVolumeStepsTopExt;

int Ext::RunOperator() {
  Clear();
  try {
    const int code = RunSteps();
    _Working.RemoveAll();
    return code;
  } catch (...) {
    _Working.RemoveAll();
    throw;
  }
}

ZEOTopData Ext::MakeReportingTopData() const {
  return ZEOTopData(GetSoftwareConfiguration(), ZEORef(new ZEOKVXJournalList(GetSoftwareConfiguration())).Get());
}

HRESULT Ext::TryStep(ZEOQDPolySubOperatorBase& step, double start, double end, int keptError) {
  const HRESULT code = TrySubOperator(step, start, end);
  ZEORef<ZEOError> error(step.TakeError());
  // With the default of 0 for `keptError`, no error is kept, whatever its number.
  if (error && keptError != 0 && error->GetId() == keptError) {
    SetPendingError(error.Detach());
  } else {
    ZEOQDPolyRemoveLocations(error.Get());
  }
  return code;
}

ZEOBody* Ext::ComputeBoundary(ZEOBody& body, ZEODomain* domain) {
  ZEOQDPolySubOperator compute(ZEOTopData(GetSoftwareConfiguration()), [&](ZEOTopData* topData) {
    return ZEOCreatePolyBoundaryTopOper(&_PolyFactory, topData, &body, domain, nullptr, ZEOPropagateNone);
  });
  return TryStep(compute, 0.0, 0.0) == S_OK ? compute.TakeResult() : nullptr;
}

// Returns the side of the shells on which the matter lies: 1 is the one to which their oriented normals point, 0 means
// that it lies on both.
static int FindMatter(const ZEOBody& shells, const ZEOBody& volumes) {
  ZEOMapOfPtrToInt orientations;
  for (const ZEODomain* shell : volumes.GetDomains(2)) {
    for (const auto& [face, orientation] : shell->GetOrientedCells()) orientations.Set(face, orientation);
  }
  int found = 0;
  for (const ZEODomain* shell : shells.GetDomains(2)) {
    for (const auto& [face, orientation] : shell->GetOrientedCells()) {
      const int side = orientations.Get(face) * orientation;
      // A side of 0 means that the closed volumes don't use the face. As `found` starts at 0, the
      // second test can only reject from the second face on.
      if (side == 0 || side == -found) return 0;
      found = side;
    }
  }
  return found;
}

ZEOBody* Ext::CloseShells(ZEOBody& shells, int& sideOfMatter) {
  ZEOMathBox box;
  shells.GetBoundingBox(box);
  const double size = std::max({box.GetSize(0), box.GetSize(1), box.GetSize(2)});
  // Tries small tolerances first, so that the shells are changed as little as needed. With a
  // resolution of 0.001 and a size of 100, the attempts use 0.001, 1, 2, 4 and so on up to 64; 128
  // ends the loop.
  for (double tolerance = _Tolerance.ResolutionForLengthTest(); tolerance < size;
       tolerance = std::max(2 * tolerance, 0.01 * size)) {
    ZEOQDPolySubOperator close(ZEOTopData(GetSoftwareConfiguration()), [&](ZEOTopData* topData) {
      return ZEOCreatePolyBodyCloseTopOper(&_PolyFactory, topData, &shells);
    });
    if (close) close->SetToleranceValue(tolerance);
    if (TryStep(close, 0.0, 0.0) != S_OK) continue;
    // The first closing that succeeds decides: if its matter lies on both sides, the result is
    // null and no larger tolerance is tried.
    sideOfMatter = FindMatter(shells, *close.GetResult());
    return sideOfMatter != 0 ? _Working.Add(close.TakeResult()) : nullptr;
  }
  return nullptr;
}

ZEOListPtrZEOGeometry Ext::FindSources(const ZEOListPtrZEOCell& faces, const ZEOKVXJournalList& journal) {
  ZEOListPtrZEOGeometry all;
  for (const ZEOCell* face : faces) {
    all.Append(journal.GetFirsts(*face, ZEOKVXJournal::OrItself));
  }
  return all;
}

ZEOListPtrZEOGeometry Ext::FindSourcesAt(const ZEOCell& edge, const ZEOBody& body, const ZEOKVXJournalList& journal) {
  ZEOListPtrZEOCell faces;
  edge.GetBoundedCells(body, faces, 2);
  return FindSources(faces, journal);
}
