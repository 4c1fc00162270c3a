// Sculpting: makes the result from the volumes of both sides if the skins alone give none. ZEOQDPolySculptingResult.cpp
// explains when that is.

#include <algorithm>
#include <vector>

#include "QDPolyBodyServices/ZEOQDPolyFullCellInBodyTools.h"
#include "ZEOGeometricObjects/ZEOGeoFactory.h"
#include "ZEOGeometricObjects/ZEOGeometryObjects.h"
#include "ZEOMathStream/ZEOTraceOtherWay.h"
#include "ZEOPolyhedralInterfaces/ZEOIPolyMesh.h"
#include "ZEOQDModelInterfaces/ZEOKVXDiagnosis.h"
#include "ZEOQDModelInterfaces/ZEOOperatorOptions.h"
#include "ZEOQDModelInterfaces/ZEOTopOpInError.h"
#include "ZEOQDModelInterfaces/ZEOTopology.h"
#include "ZEOQDPolySculptingTopExt.h"
#include "framework/ZEOQDPolySubOperator.h"
#include "public/ZEOQDPolyBodyBooleanTopOper.h"

using Ext = ZEOQDPolySculptingTopExt;

// Makes the result without the seam, from the volumes of both sides.
HRESULT Ext::CombineVolumes() {
  const bool isUnchanged = !_Sides[Cut].volume && !_Sides[Fill].volume;
  if (isUnchanged && !_LiesOnSkin) return FailToChange();
  _RunJournal.Reset(new ZEOKVXJournalList(GetSoftwareConfiguration()));  // the new skin isn't in the result
  _IsCombined = true;
  if (isUnchanged) {
    _SculptedBody = _Working.Add(_PolyFactory.CreateBody());
    for (ZEODomain* domain : _Inputs.body->GetDomains()) _SculptedBody->AddDomain(*domain);
    return S_OK;
  }
  _SculptedBody = _Inputs.isVolumic ? SculptVolumes() : SculptSurface();
  if (_SculptedBody && options.scar.isMade && !options.isSplitMode) TakeScarOfCombination();
  return _SculptedBody ? S_OK : E_FAIL;
}

// Fails because the tools don't reach the body, or because none of them has connecting bodies.
HRESULT Ext::FailToChange() {
  const auto hasWalls = [](const BodyToSew& sewn) { return sewn.connecting[Cut] || sewn.connecting[Fill]; };
  const bool isApart = _Inputs.bodiesToSew.empty() || std::ranges::any_of(_Inputs.bodiesToSew, hasWalls);
  const ZEORef reason(isApart
                          ? new ZEOKVXDiagnosis("TopOpInHybOpBodyNotIntersecting_ERR_6601", "ZEOTopologicalOperators")
                          : new ZEOKVXDiagnosis("QDPolyInSculptingWithoutConnectingBody", "QDPolyOperators"));
  SetPendingError(ZEOQDPolyCreateError(Restriction, {}));
  static_cast<ZEOTopOpInError*>(GetPendingError())->SetDiagnosisList({reason.Get()});
  return E_FAIL;
}

// Removes what is cut out from the body and, unless nothing is sewn, adds what is filled in.
ZEOBody* Ext::SculptVolumes() {
  ZEOBody* sculpted = _Inputs.body;
  for (const Side side : {Cut, Fill}) {
    if (!_Sides[side].volume || (side == Fill && options.isSplitMode)) continue;
    ZEOQDPolySubOperator combine(MakeReportingTopData(), [&](ZEOTopData* topData) {
      return ZEOCreatePolyBooleanTopOper(&_PolyFactory, topData, side == Cut ? ZEOBoolRemoval : ZEOBoolUnion, sculpted,
                                         _Sides[side].volume);
    });
    // Volumes that touch have to stay apart.
    if (combine && side == Cut) combine->ForcePartitioningMode();
    if (combine && side == Fill && HasWalls()) {
      combine->DisableSimplifyMode();
      combine->SetVolumeJournalMode(1);
    }
    if (RunStep(combine, 40.0) != S_OK) return nullptr;
    const ZEOKVXJournalList& changes = *combine.GetJournal();
    const bool isSound = side == Cut ? options.isSplitMode || KeepsWalls(*combine.GetResult(), changes)
                                     : KeepsVolumesApart(*sculpted, *combine.GetResult(), changes);
    if (!isSound) return nullptr;
    ReportCombination(*sculpted, *combine.GetResult(), changes);
    sculpted = _Working.Add(combine.TakeResult());
  }
  return sculpted;
}

static std::vector<const ZEOEdge*> GetBorder(const ZEOCell& face) {
  std::vector<const ZEOEdge*> edges;
  for (const auto& loop : face.GetLocatedDomains()) {
    if (loop.location == ZEOLocationInside) continue;
    for (const ZEOCell* cell : loop.domain->GetCells()) {
      if (const auto* edge = ZEOKVXCast<ZEOEdge>(cell)) edges.push_back(edge);
    }
  }
  return edges;
}

static double GetArea(const ZEOFace& face) {
  double area = 0.0;
  const ZEOPolyMeshView mesh = face.GetPolySurface()->GetMesh()->GetView();
  for (int k = 0; k < mesh.count; ++k) {
    const auto [a, b, c] = mesh.GetVertices(mesh.GetTriangleId(k));
    area += ((mesh.position[b] - mesh.position[a]) ^ (mesh.position[c] - mesh.position[a])).Norm() / 2;
  }
  return area;
}

static bool IsThin(const ZEOFace& face, double resolution) {
  double length = 0.0;
  for (const ZEOEdge* edge : GetBorder(face)) length += edge->GetLength();
  return GetArea(face) <= resolution * length;
}

// Corrects thin faces. Several layers of one body that became a single thin face have been counted once. That was wrong
// if more than half of the border of such a face is open.
static void CloseSlits(std::vector<Ext::SurfacePiece>& pieces, double resolution) {
  ZEOSetOfPtr open;
  const auto passEdges = [&](const Ext::SurfacePiece& piece) {
    for (const ZEOEdge* edge : GetBorder(*piece.face)) {
      if (open.Remove(edge) != S_OK) open.Insert(edge);
    }
  };
  std::vector<Ext::SurfacePiece*> thin;
  for (Ext::SurfacePiece& piece : pieces) {
    if (piece.isKept) passEdges(piece);
    if (IsThin(*piece.face, resolution)) thin.push_back(&piece);
  }
  const auto isWrong = [&](const Ext::SurfacePiece* piece) {
    double length = 0.0, openLength = 0.0;
    for (const ZEOEdge* edge : GetBorder(*piece->face)) {
      length += edge->GetLength();
      if (open.Contains(edge)) openLength += edge->GetLength();
    }
    return openLength > 0.5001 * length;  // so that each change reduces the open length
  };
  for (bool isChanged = true; isChanged;) {
    isChanged = false;
    for (Ext::SurfacePiece* piece : thin) {
      if (!isWrong(piece)) continue;
      piece->isKept = !piece->isKept;
      passEdges(*piece);
      isChanged = true;
    }
  }
}

// The volumes lie between the old surface and the new one. Faces that two volumes share, or that a thin volume has on
// both sides, aren't part of the new surface.
std::vector<Ext::SurfacePiece> Ext::ChoosePieces(const ZEOBody& combined, const ZEOKVXJournalList& journal) const {
  std::vector<SurfacePiece> pieces;
  for (const ZEODomain* shell : combined.GetDomains(2)) {
    for (const auto& [face, orientation] : shell->GetOrientedCells<ZEOFace>()) {
      const ZEOListPtrZEOGeometry sources = FindSources({face}, journal);
      const auto isOddIn = [&](const ZEOBody* body) {
        int count = 0;
        for (const ZEOGeometry* source : sources)
          count += body && body->IsHolding(static_cast<const ZEOCell&>(*source));
        return count % 2 == 1;
      };
      const bool isOfSkin = isOddIn(_Inputs.skin), isOfCut = isOddIn(_Sides[Cut].volume),
                 isOfFill = isOddIn(_Sides[Fill].volume);
      const short turned = static_cast<short>(isOfSkin || isOfCut ? orientation : -orientation);
      pieces.push_back({face, turned, (isOfSkin != isOfCut) != isOfFill});
    }
  }
  CloseSlits(pieces, _Tolerance.GetResolution());
  return pieces;
}

// Returns whether a face is kept that a volume has from the old surface. Such a face should coincide with the old
// surface. If rounding has moved it away, both would stay.
bool Ext::HasFilm(const std::vector<SurfacePiece>& pieces, const ZEOKVXJournalList& journal) const {
  return std::ranges::any_of(pieces, [&](const SurfacePiece& piece) {
    if (!piece.isKept || IsThin(*piece.face, 2 * _Tolerance.GetResolution())) return false;
    const ZEOListPtrZEOGeometry sources = FindSources({piece.face}, journal);
    ZEOListPtrZEOCell ofVolume;
    for (ZEOGeometry* source : sources) ofVolume.Append(static_cast<ZEOCell*>(source));
    return !IsOfSkin(sources) && std::ranges::any_of(_Sides, [&](const SideState& side) {
      return side.volume && IsOfSkin(FindSources(ofVolume, *side.journal));
    });
  });
}

// Surfaces that nearly coincide may get common faces at one tolerance, but not at another. Returns null if no tolerance
// works.
ZEOBody* Ext::SculptSurface() {
  ZEOListPtrZEOBody bodies = {_Inputs.skin, _Sides[Cut].volume, _Sides[Fill].volume};
  bodies.RemoveNulls();
  for (const double width : {1.0, 2.0, 4.0}) {
    const ZEORef<ZEOKVXJournalList> journal(new ZEOKVXJournalList(GetSoftwareConfiguration()));
    const ZEOBody* combined = MakeBodiesCompatible(bodies, *journal, true, width * _Tolerance.GetResolution());
    if (!combined) return nullptr;
    const std::vector<SurfacePiece> pieces = ChoosePieces(*combined, *journal);
    ZEOBody* sculpted = BuildSurface(pieces);
    if (!sculpted) return nullptr;
    if (HasFilm(pieces, *journal) || !IsTight(*sculpted)) continue;
    if (width > 1) ZEOTraceOtherWay("volumes combined with more tolerance");
    ReportCombination(*_Inputs.skin, *sculpted, *journal);
    return sculpted;
  }
  return nullptr;
}

ZEOBody* Ext::BuildSurface(const std::vector<SurfacePiece>& pieces) {
  ZEOQDPolyOrientedCells faces;
  for (const SurfacePiece& piece : pieces) {
    if (piece.isKept) faces.Append(*piece.face, piece.orientation);
  }
  return faces.Size() > 0 ? _Working.Add(CreateBodyFromListOfCells(faces)) : nullptr;
}

// The tools may also end on each other, or outside the result. So the seam is the border of what is new in the result.
void Ext::TakeScarOfCombination() {
  ZEOQDPolyFullCellInBodyTools::Faces ofVolumes, walls, ofSurfaces, found;
  ZEOQDPolyFullCellInBodyTools(*_SculptedBody, GetSoftwareConfiguration()).GetAllFaces(ofVolumes, walls, ofSurfaces);
  const auto& outside = _Inputs.isVolumic ? ofVolumes : ofSurfaces;
  const int sign = (_Inputs.isVolumic ? -1 : 1) * GetOutwardOrientation();
  for (int i = 1; i <= outside.cells.Size(); ++i) {
    if (IsOfSkin(FindSources({outside.cells[i]}, *_RunJournal))) continue;
    found.Append(*outside.cells[i], sign * outside.orientations[i]);
  }
  if (found.cells.Size() == 0) return;
  ZEOBody* skin = _Working.Add(CreateBodyFromListOfCells(found));
  ZEOBody* seam = skin ? _Working.Add(ComputeBoundary(*skin)) : nullptr;
  if (!seam) return;
  if (_ScarJournal) {
    _ScarJournal.Reset(new ZEOKVXJournalList(GetSoftwareConfiguration()));
    for (ZEOCell* edge : seam->GetCells(1)) {
      _ScarJournal->ReportCreation(FindSourcesAt(*edge, *_SculptedBody, *_RunJournal), edge);
    }
  }
  TakeScar(*seam, false);
}

// Fails and returns false if a common face of two volumes was cut, which is only allowed if nothing is sewn. A cut
// leaves nothing of such a face, or gives it a new end where nothing else of the body meets it.
bool Ext::KeepsWalls(const ZEOBody& combined, const ZEOKVXJournalList& journal) {
  const auto isNewEnd = [&](const ZEOEdge* edge) {
    return std::ranges::count_if(FindSourcesAt(*edge, combined, journal), [&](const ZEOGeometry* source) {
             return _Inputs.body->IsHolding(static_cast<const ZEOCell&>(*source));
           }) == 1;
  };
  const auto isCut = [&](const ZEOGeometry* part) {
    return std::ranges::any_of(GetBorder(static_cast<const ZEOCell&>(*part)), isNewEnd);
  };
  ZEOListPtrZEOCell cut;
  for (ZEOFace* wall : _Inputs.walls) {
    ZEOListPtrZEOGeometry parts;
    if (combined.IsHolding(*wall)) continue;
    journal.FindLasts(wall, parts, ZEOKVXJournal::OrItself);
    if (parts.Size() == 0 || std::ranges::any_of(parts, isCut)) cut.Append(wall);
  }
  if (cut.Size() == 0) return true;
  FailToFit({{{CreateBodyFromListOfCells(cut)}, {}}});
  return false;
}

// What is filled in belongs to the volume on which it lies. If it lies on several volumes, it would merge them: fails
// and returns false.
bool Ext::KeepsVolumesApart(const ZEOBody& former, const ZEOBody& combined, const ZEOKVXJournalList& journal) {
  if (!HasWalls()) return true;
  for (const ZEOCell* volume : combined.GetCells(3)) {
    const ZEOListPtrZEOGeometry origins = journal.GetFirsts(*volume, ZEOKVXJournal::OrItself);
    ZEOListPtrZEOCell joined;
    for (ZEOGeometry* origin : origins) {
      auto* cell = ZEOKVXCast<ZEOCell>(origin);
      if (cell && former.IsHolding(*cell)) joined.Append(cell);
    }
    if (joined.Size() <= 1) continue;
    FailToFit({{{CreateBodyFromListOfCells(joined)}, {}}});
    return false;
  }
  return true;
}

// Reports the faces of the combined body. Faces that don't come from the former body come from one of the volumes.
void Ext::ReportCombination(const ZEOBody& former, const ZEOBody& combined, const ZEOKVXJournalList& journal) {
  ZEOSetOfPtr used;
  for (ZEOCell* face : combined.GetCells(2)) {
    ZEOListPtrZEOGeometry ofFormer, sources;
    for (ZEOGeometry* origin : FindSources({face}, journal)) {
      auto& cell = static_cast<ZEOCell&>(*origin);
      if (former.IsHolding(cell)) {
        ofFormer.Append(origin);
        used.Insert(origin);
        continue;
      }
      for (const SideState& state : _Sides) {
        if (state.volume && state.volume->IsHolding(cell)) sources.Append(FindSources({&cell}, *state.journal));
      }
    }
    if (ofFormer.Locate(face)) continue;
    for (ZEOKVXJournalList* told : GetJournals(true)) {
      if (ofFormer.Size() > 0) told->Report(ZEOKVXJournal::Modification, ofFormer, {face});
      if (ofFormer.Size() == 0) told->ReportCreation(sources, face);
    }
  }
  ZEOListPtrZEOGeometry deleted;
  for (ZEOCell* face : former.GetCells(2)) {
    if (!used.Contains(face)) deleted.Append(face);
  }
  if (deleted.Size() > 0) _RunJournal->ReportDeletion(deleted);
}
