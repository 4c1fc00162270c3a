// Makes the offset of surfaces to one side, and thick surfaces between surfaces and their offset.

#include <cmath>
#include <memory>

#include "BordersOnShells.h"
#include "RoughOffsetCapture.h"
#include "ZEOGeometricObjects/ZEOGeoFactory.h"
#include "ZEOGeometricObjects/ZEOKVXJournal.h"
#include "ZEOMathStream/ZEOKVXOutput.h"
#include "ZEOMathStream/ZEOTraceOtherWay.h"
#include "ZEOPolyhedralMathematics/ZEOHTable.h"
#include "ZEOPolyhedralObjects/ZEOPolyCompactMeshConst.h"
#include "ZEOPolyhedralObjects/ZEOPolyMeshImpl.h"
#include "ZEOQDModelInterfaces/ZEOTopOpInError.h"
#include "ZEOQDModelInterfaces/ZEOTopology.h"
#include "ZEOQDPolyRoughOffsetBorderFiller.h"
#include "ZEOQDPolyRoughOffsetTopExt.h"
#include "border_smoother/ZEOQDPolyRoughOffsetBorderSmoother.h"
#include "conversion/ZEOQDPolyMeshFromBodyConverter.h"
#include "framework/ZEOQDPolySubOperator.h"
#include "framework/ZEOQDPolyWorkingObjects.h"
#include "public/ZEOQDPolyBodyJoinTopOper.h"

using Ext = ZEOQDPolyRoughOffsetTopExt;

// Fails if shells end on each other so that their offsets would meet. This avoids the offset of thousands of triangles
// that were never joined. Shells with common vertices are accepted, because they may still be offset as one shell.
HRESULT Ext::CheckBorders(std::vector<Subset> subsets) {
  if (subsets.size() < 2 || UniteTouchingShells(subsets)) return S_OK;
  BordersOnShells borders(_Tolerance.ResolutionForLengthTest());
  for (ZEODomain* shell : _Body.GetDomains()) {
    const std::unique_ptr<ZEOQDPolyMeshFromBodyConverter> converter(
        ZEOCreateZEOQDPolyMeshFromBodyConverter(_PolyFactory, *GetSoftwareConfiguration(), &_Body, *shell));
    if (!converter) return E_FAIL;
    converter->SetMeshOrientation(options.offset > 0 ? 1 : -1);
    ZEORef<ZEOPolyCompactMeshConst> mesh;
    if (converter->Run(mesh.Out()) < 0) return E_FAIL;
    borders.AddShell(*mesh);
  }
  if (!borders.DoOffsetsMeet(std::abs(options.offset))) return S_OK;
  return FailWith("QDPolyInPolyRoughOffsetSurfaceIntersection_ERR_9228", "", "Join shells that end on each other.");
}

HRESULT Ext::OffsetShells(const std::vector<Subset>& subsets, double start, double end, ZEOBody*& result) {
  ZEOQDPolyWorkingObjects working;
  ZEOListPtrZEOBody offsets;
  const ZEORef<ZEOKVXJournalList> journal(GetWorkingJournal() ? new ZEOKVXJournalList(GetSoftwareConfiguration())
                                                              : nullptr);
  const double share = (end - start) / static_cast<double>(subsets.size() + 1);  // the last share is for the join
  for (const Subset& subset : subsets) {
    ZEOBody* offset = nullptr;
    if (OffsetShell(subset, start, start + share, journal.Get(), offset) < 0) return E_FAIL;
    if (offset) offsets.Append(working.Add(offset));
    start += share;
  }
  if (offsets.Size() < 2) {
    if (journal) GetWorkingJournal()->InsertCopy(*journal);
    if (offsets.Size() == 1) result = working.Release(offsets[1]);
    return S_OK;
  }

  ZEOQDPolySubOperator join(MakeChildTopData(), [&](ZEOTopData* topData) {
    return ZEOCreatePolyBodyJoinTopOper(&_PolyFactory, topData, offsets);
  });
  if (TrySubOperator(join, start, end) != S_OK) {
    TraceRoughOffset("ERROR while merging the offsets of the different domains");
    // Where bent shells touch in a corner, their offsets may pass through each other above it. If they are offset as
    // one shell, they touch there, too.
    std::vector<Subset> united = subsets;
    if (!HasBeenInterrupted() && UniteTouchingShells(united)) {
      _Used = {};
      if (OffsetShells(united, end, end, result) == S_OK) {
        ZEOTraceOtherWay("shells that touch, moved as one");
        return S_OK;
      }
    }
    return FailWith("QDPolyInPolyRoughOffsetSurfaceIntersection_ERR_9228", "");
  }
  if (journal) GetWorkingJournal()->InsertCopy(*journal);
  InsertJournalOf(join);
  if (journal) GetWorkingJournal()->Tass();
  result = join.TakeResult();
  return S_OK;
}

// The requested accuracy is the minimum: if the borders of a rough surface can't be smoothed, finer grids may help.
HRESULT Ext::OffsetShell(Subset subset, double start, double end, ZEOKVXJournalList* journal, ZEOBody*& result) {
  constexpr int NbFinerGrids = 2;
  constexpr double ShareOfFirst = 0.9;  // mostly, there is only one grid
  const UsedGrids before = _Used;
  for (int grid = 0;; ++grid) {
    const double tryEnd = grid == NbFinerGrids ? end : start + ShareOfFirst * (end - start);
    bool isNothingLeft = false;
    const HRESULT code = TryOffsetOfShell(subset, start, tryEnd, journal, result, isNothingLeft);
    if (code == S_OK && grid > 0) ZEOTraceOtherWay("a finer grid");
    if (code != S_FALSE) return code;
    if (grid == NbFinerGrids || !RefineSubset(subset)) {
      if (!isNothingLeft) return E_FAIL;
      SetPendingError(nullptr);
      return S_OK;
    }
    _Used = before;
    SetPendingError(nullptr);
    start = tryEnd;
  }
}

ZEOBody* Ext::MakeOneShell(const Subset& subset) const {
  ZEOShell* shell = _PolyFactory.CreateShell();
  for (const int domain : subset.domains) {
    for (const auto& [face, orientation] : _Body.GetDomain(domain)->GetOrientedCells()) {
      shell->AddCell(*face, orientation);
    }
  }
  ZEOBody* body = _PolyFactory.CreateBody();
  body->AddDomain(*shell);
  return body;
}

// `result` is null if nothing is left. Returns 1 if the borders can't be smoothed. A possible reason is that nothing is
// left that the grid can represent.
HRESULT Ext::TryOffsetOfShell(const Subset& subset, double start, double end, ZEOKVXJournalList* journal,
                              ZEOBody*& result, bool& isNothingLeft) {
  const int rank = subset.domains.front(), captured = _Body.GetNbDomains() > 1 ? rank : 0;
  ZEOQDPolyWorkingObjects working;
  ZEOBody& body = subset.domains.size() > 1 ? *working.Add(MakeOneShell(subset)) : _Body;
  ZEODomain& shell = *body.GetDomain(subset.domains.size() > 1 ? 1 : rank);
  const std::unique_ptr<ZEOQDPolyMeshFromBodyConverter> converter(
      ZEOCreateZEOQDPolyMeshFromBodyConverter(_PolyFactory, *GetSoftwareConfiguration(), &body, shell));
  if (!converter) return E_FAIL;
  ZEOMapOfIntToPtr vertices;
  ZEOMapOfIntIntToPtr edges;
  converter->SetMeshOrientation(1);
  converter->SetCellMaps(1, &vertices, &edges, 1);
  ZEORef<ZEOPolyCompactMeshConst> mesh;
  if (converter->Run(mesh.Out()) < 0) return E_FAIL;

  const double offsetEnd = start + 0.5 * (end - start), cleaningEnd = start + 0.6 * (end - start);
  ZEORef<ZEOIPolyMesh> offset(ZEOPolyMeshImpl::New(1, 0, 0));
  if (RunFuzzyOffset(*mesh, *offset, subset.depth, start, offsetEnd) < 0) {
    if (!HasBeenInterrupted()) ZEOKVXOutput::GetOut() << "PolyRoughOffset : the fuzzy offset failed. [skin case]\n";
    return E_FAIL;
  }
  const bool isOpen = !ZEOKVXCast<ZEOShell>(&shell)->IsClosed();
  if (!isOpen) ZEOKVXOutput::GetOut() << "WARNING : offset of a closed surface\n";
  if (CleanOffsetOfShell(offset, isOpen, subset.voxelSize, offsetEnd, cleaningEnd) < 0) return E_FAIL;
  if (!offset) return SetProgressionValue(end) == E_FAIL ? E_FAIL : S_OK;

  // The surfaces that rise from a border don't meet the offset where another border is nearer to it. The second method,
  // cutting by distance, helps there.
  constexpr int ClosesHoles = 9244;
  bool closesHoles = true;
  ZEORef<ZEOTopOpInError> reason;
  for (const bool isCutByDistance : {false, true}) {
    const ZEORef<ZEOKVXJournalList> ofSmoother(journal ? new ZEOKVXJournalList(GetSoftwareConfiguration()) : nullptr);
    ZEOQDPolyRoughOffsetBorderSmoother smoother(_PolyFactory, GetSoftwareConfiguration(),
                                                {body, shell, *mesh, edges, *offset, options.offset, subset.voxelSize,
                                                 options.isThick, isCutByDistance, ofSmoother.Get(), captured});
    smoother.RecordKVXProgressBar(CreateChildProgressBar(cleaningEnd, end));
    ZEOBody* smoothed = nullptr;
    if (smoother.Run(smoothed) >= 0) {
      if (isCutByDistance) ZEOTraceOtherWay("borders cut by their distance");
      working.Add(smoothed);
      if (SetProgressionValue(end) == E_FAIL) return E_FAIL;
      if (journal) journal->InsertCopy(*ofSmoother);
      result = working.Release(smoothed);
      return S_OK;
    }
    if (smoother.HasBeenInterrupted()) {
      Interrupt();
      return E_FAIL;
    }
    ZEORef<ZEOTopOpInError> error;
    error.Reset(smoother.TakeError());
    closesHoles = closesHoles && error && error->GetId() == ClosesHoles;
    if (!reason) reason = std::move(error);
    isNothingLeft = isCutByDistance && !options.isThick && smoother.IsNothingLeft();
    if (!isOpen) break;
  }
  if (reason) {
    SetPendingError(reason.Detach());
  } else {
    FailWith("QDPolyInPolyRoughOffsetInternalError_ERR_9227", "fail while smoothing the borders of the result.");
  }
  return closesHoles ? E_FAIL : S_FALSE;  // a finer grid closes the holes, too
}

// `offset` becomes null if nothing is left.
HRESULT Ext::CleanOffsetOfShell(ZEORef<ZEOIPolyMesh>& offset, bool isOpen, double voxelSize, double start, double end) {
  if (offset->GetNbTriangles() > 0 && isOpen && !options.isAddTrianglesDisabled) {
    ZEOQDPolyRoughOffsetBorderFiller filler(_Tolerance);
    constexpr double WidestNotch = 4;  // in voxels; a wider one may lie between two parts of the border
    filler.SetMaxDistance(WidestNotch * voxelSize);
    ZEORef<ZEOIPolyMesh> filled;
    if (filler.AddTrianglesOnBorder(*offset, filled) < 0) {
      ZEOKVXOutput::GetOut() << "FAILED while adding triangles on the borders of the mesh\n";
    } else {
      offset = filled;
    }
  }
  if (offset->GetNbTriangles() > 0 && CheckAndHealSubmesh(offset, !isOpen, start, end) < 0) return E_FAIL;
  if (offset && offset->GetNbTriangles() == 0) offset.Reset();
  return SetProgressionValue(end) == E_FAIL ? E_FAIL : S_OK;
}
