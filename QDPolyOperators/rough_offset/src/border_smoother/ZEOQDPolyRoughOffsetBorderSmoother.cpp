/*
 * Cuts an offset mesh along smooth curves that follow the borders of the input shell, and returns
 * the kept part as a body, closed into a volume for thick input. The curves come first, either
 * from a cutting surface or from the part above the input. Wires made from them split the imported
 * mesh, and area checks then refuse a split that kept a splinter or the wrong side. The steps
 * share `_Curves`, so they must run in this order; `_JournalOfSplit` and `_WireEdges` lead from
 * new edges back to the input borders.
 */
#include "ZEOQDPolyRoughOffsetBorderSmoother.h"

#include <algorithm>
#include <cmath>
#include <memory>
#include <set>

#include "CuttingSurface.h"
#include "MeshCurveCaptures.h"
#include "PartAboveInput.h"
#include "PolyRoughOffsetIntersectionSolver.h"
#include "ThickSurface.h"
#include "ZEOGeometricObjects/ZEOGeoFactory.h"
#include "ZEOGeometricObjects/ZEOKVXJournal.h"
#include "ZEOMathStream/ZEOKVXOutput.h"
#include "ZEOMathematics/ZEOMathBox.h"
#include "ZEOPolyhedralMathematics/ZEOHTable.h"
#include "ZEOPolyhedralObjects/ZEOPolyBody.h"
#include "ZEOPolyhedralObjects/ZEOPolyBodyBoundingEdgesCreator.h"
#include "ZEOPolyhedralObjects/ZEOPolyCompactMeshConst.h"
#include "ZEOPolyhedralObjects/ZEOPolyMeshCopier.h"
#include "ZEOQDModelInterfaces/ZEOTopOpInError.h"
#include "ZEOQDModelInterfaces/ZEOTopology.h"
#include "conversion/ZEOQDPolyBodyImporter.h"
#include "framework/ZEOQDPolySubOperator.h"
#include "framework/ZEOQDPolyWorkingObjects.h"
#include "public/ZEOQDPolyMassProperties3DGeoOper.h"
#include "public/ZEOQDPolySplitShellTopOper.h"
#include "rough_offset/src/RoughOffsetCapture.h"

using Smoother = ZEOQDPolyRoughOffsetBorderSmoother;

namespace {

// Returns E_FAIL so that a caller can trace and leave in one statement. It doesn't set `_Error`.
HRESULT Fail(const char* trace) {
  ZEOKVXOutput::GetOut() << trace << "\n";
  return E_FAIL;
}

}  // namespace

Smoother::ZEOQDPolyRoughOffsetBorderSmoother(ZEOGeoPolyFactory& factory, ZEOSoftwareConfiguration* configuration,
                                             const Input& input)
    : ZEOQDPolyBasicEngine(factory, configuration),
      _Input(input),
      _Curves(input.mesh, input.offsetMesh, input.offsetValue, factory.GetTolerance()) {}

Smoother::~ZEOQDPolyRoughOffsetBorderSmoother() = default;

// Gives the reference to the caller. The failures that set an error here concern thick input; the
// others just return E_FAIL, so null doesn't mean success.
ZEOTopOpInError* Smoother::TakeError() { return _Error.Detach(); }

// Also true if there are no pieces at all.
bool Smoother::IsNothingLeft() const { return std::ranges::none_of(_Curves.subMeshes, &OffsetSubMesh::isUseful); }

// `result` stays null unless every step succeeds, as it is set at the very end. Until then
// `working` holds the intermediate bodies.
HRESULT Smoother::Run(ZEOBody*& result) {
  result = nullptr;
  if (ComputeMeshCurves() < 0) return E_FAIL;
  ZEOQDPolyWorkingObjects working;
  ZEOBody* offset = working.Add(ImportOffset());
  if (!offset) return Fail("ERROR : FAILED to create the body from the offset mesh, in the BorderSmoother.");

  // Thick input leaves the progress from 80 to 95 to ThickSurface; otherwise the split takes it.
  const double end = _Input.isThick ? 80 : 95;
  Capture("polyBeforeSplit.poly", offset);
  if (_Curves.curves.empty()) {
    TraceRoughOffset(
        "WARNING : No meshCurves for the borderSmoother, there should only be closed-surface in the result.");
    // Without curves nothing is cut, so the offset can only be taken whole if each useful piece is
    // closed. An open one would keep its rough border.
    const auto isOpen = [](const OffsetSubMesh& piece) { return piece.isUseful && !piece.IsClosed(); };
    if (std::ranges::any_of(_Curves.subMeshes, isOpen)) {
      return Fail("FAILED : no meshCurves in the BorderSmoother, but still an open SubMesh.");
    }
    // The other branch reports within SplitOffsetMesh, so each path reports exactly once.
    ReportOffset(*offset);
  } else {
    ZEOBody* wires = working.Add(_PolyFactory.CreateBody());
    if (CreateWireForSplit(*wires) < 0) {
      return Fail("ERROR : ZEOQDPolyRoughOffsetBorderSmooter FAILED while creating the wire for the split");
    }
    Capture("wireForSplit.poly", wires);
    ZEOBody* splitted = nullptr;
    if (SplitOffsetMesh(*offset, *wires, end, splitted) < 0) {
      return Fail("ERROR : fail while splitting the offset-mesh by the wire");
    }
    offset = working.Add(splitted);
    Capture(_Input.isThick ? "resOffsetBody.poly" : "resultBody.poly", offset);
  }
  if (_Input.isThick) {
    ThickSurface thick(_PolyFactory, _Configuration.Get(), _Input, _Curves,
                       [this](const ZEOEdge& edge) { return FindBorderBelow(edge); });
    thick.RecordKVXProgressBar(CreateSubProgressBar(80, 95));
    ZEOBody* volume = nullptr;
    if (thick.Run(*offset, volume) < 0) {
      // Passes an interruption of the inner engine on, so that it doesn't look like a plain
      // failure of this one.
      if (thick.HasBeenInterrupted()) Interrupt();
      _Error.Reset(thick.TakeError());
      return Fail("ERROR : fail while generating the ThickSurface after the split.");
    }
    offset = working.Add(volume);
  }
  if (SetProgressValue(99) == E_FAIL) return E_FAIL;
  result = working.Release(offset);
  return S_OK;
}

// Fills `_Curves` step by step: border loops, removal of crumbs, cutting surface, curves. Crumbs
// must go before the curves are sought, or they would get curves of their own.
HRESULT Smoother::ComputeMeshCurves() {
  if (SetProgressValue(1) == E_FAIL) return E_FAIL;
  _Curves.ExtractBorderLoops();
  RemoveCrumbs();
  if (_Curves.subMeshes.empty()) {
    TraceRoughOffset("BorderSmoother FAILED : All the subMeshes have been deleted because too small.");
    return E_FAIL;
  }
  SaveOffsetMeshToObj(RoughOffsetCapture("outOffsetMesh.obj", _Input.domainIndex), _Curves);
  // A border edge has one face, so the map is unambiguous there. For an edge between two faces the
  // last one visited stays.
  std::map<const ZEOCell*, const ZEOCell*> faceOfEdge;
  for (const ZEOCell* face : _Input.shell.GetCells(2)) {
    for (const ZEOCell* edge : face->GetCells(1)) faceOfEdge[edge] = face;
  }
  const auto getFace = [&](int from, int to) -> const void* {
    ZEOEdge* edge = nullptr;
    // The table has the smaller vertex first, so the direction of the bar doesn't matter. An edge
    // that isn't found gives a null face.
    _Input.edges.Locate(std::min(from, to), std::max(from, to), edge);
    return faceOfEdge[edge];
  };
  if (ComputeCuttingSurface(_Curves, _Input.voxelSize, getFace) < 0) return E_FAIL;
  TraceRoughOffset("Nb border in initial mesh : %d", static_cast<int>(_Curves.borders.size()));
  SaveCuttingQuadsToObj(RoughOffsetCapture("outCuttingQuads.obj", _Input.domainIndex), _Curves);
  if (SetProgressValue(6) == E_FAIL) return E_FAIL;
  if (_Input.isCutByDistance) {
    PartAboveInput part(_Curves);
    part.FindCurves();
    // Kept for IsCutWrongly, which compares it with the area after the split.
    _AreaAbove = part.GetArea();
    std::set<int> borders;
    for (const MeshCurve& curve : _Curves.curves) borders.insert(_Curves.FindBorderBelow(curve));
    // A ribbon needs a curve above each border. Distinct borders are counted, not curves: three
    // curves above border 0 don't make up for a missing one above border 1.
    if (_Input.isThick && borders.size() < _Curves.borders.size()) return FailAsBorderHasNoCurve();
  } else if (FindCurvesOnCuttingSurface() < 0) {
    return E_FAIL;
  }
  TraceRoughOffset("%d meshCurves after the heal", static_cast<int>(_Curves.curves.size()));
  Capture("MCsHealed.obj", "CouplingAfterHealing.obj", _Curves.curves);
  if (IsNothingLeft()) {
    return Fail("WARNING : the result of the BorderSmoother is empty.");
  }
  return SetProgressValue(20) == E_FAIL ? E_FAIL : S_OK;
}

// Finds the curves border by border, so that a border without any shows up before healing. That is
// an error for thick input alone; an open surface can do without the curve.
HRESULT Smoother::FindCurvesOnCuttingSurface() {
  std::vector<BorderCurves> curvesOfBorders = ComputeMeshCurvePoints(_Curves);
  if (SetProgressValue(10) == E_FAIL) return E_FAIL;
  if (_Input.isThick && std::ranges::any_of(curvesOfBorders, &BorderCurves::empty)) return FailAsBorderHasNoCurve();
  std::vector<MeshCurve> found;
  // A flat copy for the trace and the capture, made before the healing takes the curves over.
  for (const BorderCurves& border : curvesOfBorders) found.insert(found.end(), border.begin(), border.end());
  TraceRoughOffset("%d meshCurves after the merge", static_cast<int>(found.size()));
  Capture("MCsBeforeHealing.obj", "CouplingBeforeHealing.obj", found);
  if (HealMeshCurves(_Curves, std::move(curvesOfBorders)) < 0) {
    return Fail("ERROR : Heal of meshCurves FAILED in ZEOQDPolyROughOffsetBorderSmoother");
  }
  if (PolyRoughOffsetIntersectionSolver(_Curves).HasMissedPiece()) {
    if (_Input.isThick) _Error.Reset(ThickSurface::MakeErrorOfOtherBorders());
    return Fail("ERROR : the meshCurves have missed a piece of the offset, in the BorderSmoother.");
  }
  return S_OK;
}

HRESULT Smoother::FailAsBorderHasNoCurve() {
  TraceRoughOffset(
      "FAILED : an origin-border does not generate a mesh-curve on the offseted-mesh. ThickSurface is impossible.");
  _Error.Reset(ThickSurface::MakeErrorOfOtherBorders());
  return E_FAIL;
}

void Smoother::Capture(const char* curvesFile, const char* couplingFile, const std::vector<MeshCurve>& curves) const {
  SaveMeshCurvesToObj(RoughOffsetCapture(curvesFile, _Input.domainIndex), _Curves, curves);
  SaveMCCouplingToObj(RoughOffsetCapture(couplingFile, _Input.domainIndex), _Curves, curves);
}

void Smoother::Capture(const char* file, ZEOBody* body) const {
  RoughOffsetCapture(file, _Input.domainIndex).Save(body, _Configuration.Get());
}

// Returns whether the box is smaller than the deviation of the offset.
bool Smoother::IsCrumb(const ZEOMathBox& box) const {
  // The limit is about 1.066 voxels: for a voxel size of 2, a piece whose longest side is 2.1 is a
  // crumb, and one of 2.2 is not.
  return std::max({box.GetSize(0), box.GetSize(1), box.GetSize(2)}) < (std::sqrt(3.0) / 2 + 0.2) * _Input.voxelSize;
}

void Smoother::RemoveCrumbs() {
  const auto count = std::erase_if(_Curves.subMeshes, [&](const OffsetSubMesh& piece) {
    ZEOMathBox box;
    piece.mesh->GetBoundingBox(box);
    // A closed mesh needs at least four triangles, those of a tetrahedron, to enclose a volume.
    return IsCrumb(box) || (piece.IsClosed() && piece.mesh->GetNbTriangles() < 4);
  });
  // If no piece remains, ComputeMeshCurves traces that and fails.
  if (count == 0 || _Curves.subMeshes.empty()) return;
  TraceRoughOffset("%d subMeshes have been deleted because too small in BorderSmoother.", static_cast<int>(count));
}

// Makes one face for each useful piece.
ZEOBody* Smoother::ImportOffset() const {
  // Works on copies of the meshes, so the pieces in `_Curves` stay available for the later area
  // checks. Returns null if any step fails.
  const ZEORef<ZEOPolyBody> polyBody(ZEOPolyBody::NewNative(0));
  for (const OffsetSubMesh& piece : _Curves.subMeshes) {
    if (!piece.isUseful) continue;
    const ZEORef<ZEOPolyCompactMeshConst> mesh(ZEOPolyMeshCopier::MakeCopy(*piece.mesh, nullptr, nullptr));
    polyBody->MakeFace(mesh.Get());
  }
  Poly::SetSkinType(polyBody.Get());
  if (ZEOPolyBodyBoundingEdgesCreator().Run(polyBody.Get()) < 0) return nullptr;
  const std::unique_ptr<ZEOQDPolyBodyImporter> importer(
      ZEOCreateQDPolyBodyImporter(&_PolyFactory, _Configuration.Get(), polyBody.Get()));
  if (!importer) return nullptr;
  importer->SetSurfacicBodyOrientationVsMesh(1);
  ZEOBody* body = nullptr;
  return importer->Run(body) < 0 ? nullptr : body;
}

// Keeps what lies left of the wires, so the direction of the curves decides which part survives.
// `offset` is still needed afterwards, to compare its area with that of the kept part.
HRESULT Smoother::SplitOffsetMesh(ZEOBody& offset, ZEOBody& wires, double end, ZEOBody*& splitted) {
  // Thick input needs this journal even if the caller wants none: FindBorderBelow uses it to find
  // the border for an edge of the offset.
  if (_Input.journal || _Input.isThick) _JournalOfSplit.Reset(new ZEOKVXJournalList(_Configuration.Get()));
  ZEOQDPolySubOperator split(ZEOTopData(_Configuration.Get(), _JournalOfSplit.Get()), [&](ZEOTopData* topData) {
    return ZEOCreatePolySplitShellTopOper(&_PolyFactory, topData, &offset, &wires, ZEOSideLeft);
  });
  if (TrySubOperator(split, 25, end) != S_OK) {
    return Fail("ERROR : split of the surface by the wire FAILED in ZEOQDPolyRoughOffsetBorderSmoother");
  }
  ZEOQDPolyWorkingObjects working;
  // Splinters go first, so that they neither count in the area checks nor get into the journal.
  ZEOBody* kept = working.Add(RemoveSplinters(split.TakeResult()));
  if (!kept || IsNextToNothing(*kept) || IsCutWrongly(*kept, offset)) return E_FAIL;
  splitted = working.Release(kept);
  ReportOffset(*splitted);
  return S_OK;
}

// Returns whether almost nothing is left. If a wire has corners as small as the resolution, the split may only keep a
// splinter beside it.
bool Smoother::IsNextToNothing(ZEOBody& body) const {
  constexpr double LeastWidth = 0.01;  // in voxels
  double length = 0;
  for (const MeshCurve& curve : _Curves.curves) length += _Curves.GetLength(curve);
  // With a voxel size of 2 and curves of total length 500, an area below 0.01 * 2 * 500 = 10
  // counts as nothing.
  return GetArea(body) < LeastWidth * _Input.voxelSize * length;
}

// Returns whether the split has kept the wrong side. This may happen if curves nearly touch each other, or are missing.
bool Smoother::IsCutWrongly(ZEOBody& kept, ZEOBody& offset) {
  double length = 0;
  for (const InputBorder& border : _Curves.borders) length += border.along.back();
  // Allows an error of a strip one voxel wide along all borders. With a voxel size of 1 and
  // borders of length 100, a cut by distance may differ from `_AreaAbove` by 100.
  const double area = GetArea(kept), maxError = _Input.voxelSize * length;
  if (_Input.isCutByDistance) return std::abs(area - _AreaAbove) > maxError;

  // Usually the offset extends this far beyond the border, and no closer check is needed.
  const double rim = std::max(6 * _Input.voxelSize, 0.6 * std::abs(_Input.offsetValue)) * length;
  // For a voxel size of 1, an offset of 20 and borders of length 100, the rim is 12 * 100 = 1200.
  // If a whole of 5000 loses 1100, the cut passes at once. If it loses 2000, the area above the
  // input is computed, and the cut is wrong if that exceeds 3000 + 100. Half of the whole replaces
  // the rim on small offsets, which could never lose that much.
  const double whole = GetArea(offset);
  return whole - area >= std::min(rim, whole / 2) && area + maxError < PartAboveInput(_Curves).GetArea();
}

// Returns 0 if the measure can't be created; IsNextToNothing then rejects the split.
double Smoother::GetArea(ZEOBody& body) const {
  const std::unique_ptr<ZEOQDPolyMassProperties3DGeoOper> measure(
      ZEOCreatePolyMassProperties3DGeoOper(&_PolyFactory, _Configuration.Get(), &body));
  return measure ? measure->GetWetArea() : 0;
}

// Removes the splinters that the split leaves where wires nearly touch, alone or beside the surface.
ZEOBody* Smoother::RemoveSplinters(ZEOBody* body) const {
  // Returns the same body if there is nothing to remove, or a new one made of the remaining faces
  // with their orientations.
  const int nbFaces = body->GetCells(2).Size();
  if (nbFaces < 2) return body;
  ZEOQDPolyOrientedCells kept;
  for (const ZEODomain* shell : body->GetDomains()) {
    for (const auto& [face, orientation] : shell->GetOrientedCells<ZEOFace>()) {
      ZEOMathBox box;
      face->GetBoundingBox(box);
      if (!IsCrumb(box) && !IsThin(*face, box)) kept.Append(*face, orientation);
    }
  }
  // If every face looks like a splinter, the body stays as it is, and IsNextToNothing decides by
  // its area.
  if (kept.Size() == 0 || kept.Size() == nbFaces) return body;
  ZEOQDPolyWorkingObjects working;
  // The old body goes to `working` only here, where a new one replaces it; the earlier returns
  // still hand it to the caller.
  working.Add(body);
  return _ToolKit.CreateBodyFromListOfCells(kept);
}

// Returns whether the face is narrower than a voxel.
bool Smoother::IsThin(ZEOFace& face, const ZEOMathBox& box) const {
  const std::unique_ptr<ZEOQDPolyMassProperties3DGeoOper> measure(
      ZEOCreatePolyMassProperties3DGeoOper(&_PolyFactory, _Configuration.Get(), &face));
  const double length = std::max({box.GetSize(0), box.GetSize(1), box.GetSize(2)});
  // Area divided by the longest side of the box estimates the width: an area of 40 over a length
  // of 50 gives 0.8, which is thin for a voxel size of 1. A face that can't be measured is kept.
  return measure && measure->GetWetArea() < _Input.voxelSize * length;
}

// The sources of a face are all faces of the shell; those of an edge on the border are the edges of the input below it.
void Smoother::ReportOffset(const ZEOBody& result) const {
  if (!_Input.journal) return;
  const ZEOListPtrZEOGeometry shellFaces(_Input.shell.GetCells(2));
  for (ZEOCell* face : result.GetCells(2)) {
    _Input.journal->ReportCreation(shellFaces, face, _Input.isThick ? new ZEOKVXJournalInfo(2) : nullptr);
  }
  // There was no split if the offset has no curves, and so no border edges to trace back.
  if (!_JournalOfSplit) return;
  for (ZEOCell* edge : result.GetCells(1)) {
    ZEOListPtrZEOGeometry wireEdges, origins;
    _JournalOfSplit->FindFirsts(edge, wireEdges);
    // Goes from the edge to the wire edges it came from, and from these to the input edges stored
    // by CreateWireForSplit. One edge can have several origins, as short stretches are merged
    // across vertices. An edge that comes from no wire is reported with an empty list.
    for (const ZEOGeometry* wireEdge : wireEdges) {
      const auto found = _WireEdges.find(wireEdge);
      if (found == _WireEdges.end()) continue;
      for (ZEOGeometry* origin : found->second.origins) origins.AppendOnce(origin);
    }
    _Input.journal->ReportCreation(origins, edge);
  }
}
