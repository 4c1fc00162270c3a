// Repairs what the decimation may have broken in the pieces of an offset: a few triangles pass through each other, or a
// piece has lost its volume.

#include "RoughOffsetCapture.h"
#include "ZEOFuzzyPolyOper/ZEOPolySubMeshInclusionTree.h"
#include "ZEOMathStream/ZEOKVXOutput.h"
#include "ZEOPolyhedralBodyOperators/ZEOPolyBodyCheckedEditor.h"
#include "ZEOPolyhedralBodyOperators/ZEOPolyBodyGeoChecker.h"
#include "ZEOPolyhedralBodyOperators/ZEOPolyBodyHealingWithOverlay.h"
#include "ZEOPolyhedralBodyOperators/ZEOPolyBodyRemoveIntersectingSlivers.h"
#include "ZEOPolyhedralBodyOperators/ZEOPolyMeshChecker.h"
#include "ZEOPolyhedralObjects/ZEOPolyBody.h"
#include "ZEOPolyhedralObjects/ZEOPolyBodyToPolyMeshConverter.h"
#include "ZEOPolyhedralObjects/ZEOPolyMeshImpl.h"
#include "ZEOPolyhedralObjects/ZEOPolySurfaceBorderLoopsExtractor.h"
#include "ZEOPolyhedralOperators/ZEOPolySkinNesting.h"
#include "ZEOQDPolyRoughOffsetTopExt.h"
#include "framework/ZEOQDPolyVariables.h"

using Ext = ZEOQDPolyRoughOffsetTopExt;

namespace {

void Trace(const char* text) { ZEOKVXOutput::GetOut() << text << "\n"; }

// Returns null if the crossings don't come from slivers, or if the resulting triangles are no better.
ZEORef<ZEOIPolyMesh> RemoveSlivers(ZEOPolyBody& body, const ZEORawCollPV& crossings, const ZEOTolerance& tolerance) {
  // The body has a single face, made by CheckAndHealSubmesh, so the edited mesh is read back from
  // face 1. The checks run from cheap to costly, and each protects the next.
  ZEOPolyBodyCheckedEditor editor(&body, tolerance, nullptr, 2);
  const ZEORef<ZEOIPolyMesh> none;
  if (ZEOPolyBodyRemoveIntersectingSlivers(editor, crossings).Run() != S_OK) return none;
  if (editor.GetBody()->GetNbFaces() == 0) return none;
  // The cast gives null if the surface isn't a ZEOIPolyMesh. The test of `mesh` below has to come
  // before the checker uses it.
  auto* mesh = dynamic_cast<ZEOIPolyMesh*>(editor.GetBody()->GetFace(1)->GetSurface());
  ZEOPolyMeshChecker checker(2);
  // The two counts describe the mesh only after Run, so the order of these conditions matters.
  const bool isSound = mesh && checker.Run(*mesh) >= 0 && checker.GetNbDegenerateTriangles() == 0 &&
                       checker.GetNbUnreferencedVertices() == 0;
  return isSound ? ZEORef<ZEOIPolyMesh>::Share(mesh) : none;
}

// Uses the sign of the enclosed volume: it is negative if the triangles face inwards, as they do
// around a cavity.
bool IsFacingInwards(const ZEOIPolyMesh& closed, const ZEOTolerance& tolerance) {
  ZEOPolySkinNesting skin(tolerance.ResolutionForLengthTest());
  skin.AddSkin();
  skin.AddMesh(closed, 1);
  return skin.GetVolume({{0, 1}}) < 0;
}

}  // namespace

// With `areClosed`, the pieces have to be closed, and their holes are filled.
HRESULT Ext::ChecksAndHealAllSubmeshes(ZEOPolySubMeshInclusionTree& pieces, bool areClosed, double start, double end) {
  const int count = pieces.GetNbSubMeshes();
  const double share = (end - start) / std::max(1, count);
  // Goes backwards, so that removing a piece doesn't shift those still to be visited. With four
  // pieces between 0 and 1, each gets a progress share of 0.25; the max above avoids a division by
  // zero if there are none.
  for (int piece = count - 1; piece >= 0; --piece, start += share) {
    ZEORef<ZEOIPolyMesh> mesh = ZEORef<ZEOIPolyMesh>::Share(&pieces.GetSubMesh(piece));
    const HRESULT code = CheckAndHealSubmesh(mesh, areClosed, start, start + share);
    if (code < 0) {
      Trace("PolyRoughOffset DEBUG : HEAL post-decimation FAILED");
      return E_FAIL;
    }
    // S_OK means that the piece is unchanged. Otherwise the mesh is either the repaired one or
    // null, and the tree has to follow.
    if (code == S_OK) continue;
    if (mesh) {
      pieces.ReplaceSubMesh(piece, std::move(mesh));
    } else {
      pieces.RemoveSubMesh(piece);
    }
  }
  // An empty result is reported but isn't an error. The test of `count` excludes a tree that had
  // no pieces from the start.
  if (count > 0 && pieces.GetNbSubMeshes() == 0) {
    Trace(
        "WARNING : all the subMeshes were volumes/closed-surfaces with less than 4 triangles. Empty result for a "
        "domain.");
  }
  return S_OK;
}

// Returns 1 if the mesh has changed. The mesh is null then if nothing is left of it.
HRESULT Ext::CheckAndHealSubmesh(ZEORef<ZEOIPolyMesh>& mesh, bool isClosed, double start, double end) {
  // Without this decimation there is nothing to repair, so even the number of triangles and the
  // borders stay unchecked.
  if (options.isDecimationDisabled || ZEOQDPolyVariables::PolyRoughOffset_DecimationUnderControl) return S_OK;
  ZEOPolySurfaceBorderLoopsExtractor borders(mesh.Get());
  if (borders.Run() < 0) return E_FAIL;
  const bool isOpen = borders.GetNbLoops() > 0;
  // A closed surface needs at least four triangles, as in a tetrahedron. With three, a piece is
  // dropped if it is closed or has to be; an open one that may stay open is kept.
  if (mesh->GetNbTriangles() < 4 && (isClosed || !isOpen)) {
    Trace(isClosed ? "WARNING : a closed-surface has less than 4 triangles. [Case 2]"
                   : "WARNING : a closed-surface has less than 4 triangles. [Case 1]");
    mesh.Reset();
    return S_FALSE;
  }
  const ZEORef<ZEOPolyBody> body(ZEOPolyBody::NewNative(0));
  body->MakeFace(mesh.Get());
  // Removing slivers can't close a border, so an open piece that has to be closed goes straight to
  // the overlay.
  if (!(isClosed && isOpen) && !ZEOQDPolyVariables::PolyRoughOffset_ForceHealingWithOverlay) {
    const ZEORef<ZEOPolyBodyRemoveIntersectingSlivers::GeoCheckObserver> crossings(
        new ZEOPolyBodyRemoveIntersectingSlivers::GeoCheckObserver);
    ZEOPolyBodyGeoChecker checker;
    // The observer collects the crossings during FullCheck, and RemoveSlivers needs them
    // afterwards. So it has to be registered first.
    checker.RegisterObserver(crossings.Get());
    if (checker.FullCheck(body.Get(), -1, _Tolerance) != S_FALSE) return S_OK;
    TraceRoughOffset("WARNING : using the RemoveIntersectingSlivers");
    if (auto thinned = RemoveSlivers(*body, crossings->GetAnomalies(), _Tolerance)) {
      Trace("WARNING : HEAL post-decimation was needed.");
      mesh = std::move(thinned);
      return S_FALSE;
    }
    TraceRoughOffset("RemoveIntersectingSlivers FAILED, try with the overlay");
  }
  return HealWithOverlay(*body, isClosed, start, end, mesh);
}

// The last resort, after RemoveSlivers or instead of it. On success, `mesh` is replaced by a new
// one and the result is S_FALSE, which tells ChecksAndHealAllSubmeshes to store it.
HRESULT Ext::HealWithOverlay(ZEOPolyBody& body, bool isClosed, double start, double end, ZEORef<ZEOIPolyMesh>& mesh) {
  TraceRoughOffset("WARNING : using the healing with overlay");
  RoughOffsetCapture("offsetPolyBodyBeforeHeal.poly").Save(body);
  ZEOPolyBodyHealingWithOverlayOptions options = ZEOPolyBodyHealingWithOverlaySurfacicOptions();
  // This assignment replaces the whole set of options, so it has to come before the setters below.
  if (isClosed) options = ZEOPolyBodyHealingWithOverlayVolumicOptions();
  options.SetSoftwareConfiguration(GetSoftwareConfiguration());
  options.SetOverlayTolerance(_Tolerance.ResolutionForLengthTest());
  options.SetQDTolerance(_Tolerance);
  ZEOPolyBodyHealingWithOverlay healing(options);
  ZEORef<ZEOProgressCallbackAdapter> progress = StartChildProgressCallback(start, end);
  healing.SetProgressCallback(progress.Get());
  const HRESULT code = healing.Run(&body, nullptr, 0);
  // The child progress is ended before the result of the healing is judged, so that this happens
  // on failure, too. A negative code here ends the operation even if the healing has succeeded.
  if (EndChildProgressCallBack(progress) < 0) return E_FAIL;
  ZEORef<ZEOPolyBody> healed;
  if (code < 0 || healing.GetResult(healed.Out(), nullptr) != S_OK) {
    Trace("PolyBodyHealingWithOverlay FAILED");
    return E_FAIL;
  }
  RoughOffsetCapture("healedOffsetPolyBody.poly").Save(*healed);
  // The direction has to be taken from the old mesh, before the next line replaces it. An open
  // piece has no volume to measure, hence the test of `isClosed`.
  const bool isVoid = isClosed && IsFacingInwards(*mesh, _Tolerance);
  mesh.Reset(ZEOPolyMeshImpl::New(1, 0, 0));
  if (ZEOPolyBodyToPolyMeshConverter().Run(healed.Get(), mesh.Get()) < 0) {
    Trace("FAILED while converting a PolyBody into a PolyMesh");
    return E_FAIL;
  }
  // The healing may turn a cavity inside out. If the volume was -5 before and is 5 now, the flip
  // makes it negative again, so the piece remains a cavity.
  if (isClosed && IsFacingInwards(*mesh, _Tolerance) != isVoid) mesh->Flip(1);
  Trace("WARNING : Heal was needed to fill an hole after the fuzzyOffset.");
  return S_FALSE;
}
