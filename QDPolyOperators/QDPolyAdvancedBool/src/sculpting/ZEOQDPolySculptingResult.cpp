// Sculpting: the new skin takes the place of a part of the old one. There are three roads, and each checks its result
// before it counts:
//
// 1. JoinSkins: the old skin is split along the seam, and what stays is joined with the new one. The volumes of both
//    sides must make the difference (IsBalanced), and no slit or loose sheet may stay along the seam (IsTight).
// 2. CombineVolumes: where that fails, a solid gets these volumes by Boolean operations. No common face of two of its
//    volumes may be cut (KeepsWalls), nor may they become one (KeepsVolumesApart). A surface gets the faces on the
//    other side of the volumes: thin ones that are missing or too many are put right (CloseSlits), and none may stay on
//    the old surface (HasFilm).
// 3. A surface for which that fails, too, has the slit of the first road.

#include <algorithm>
#include <cmath>

#include "QDPolyBodyServices/ZEOQDPolyFullCellInBodyTools.h"
#include "ZEOGeometricObjects/ZEOGeoFactory.h"
#include "ZEOGeometricObjects/ZEOGeometryObjects.h"
#include "ZEOMathematics/ZEOMathBox.h"
#include "ZEOPolyhedralInterfaces/ZEOIPolyMesh.h"
#include "ZEOQDModelInterfaces/ZEOOperatorOptions.h"
#include "ZEOQDModelInterfaces/ZEOTopology.h"
#include "ZEOQDPolySculptingTopExt.h"
#include "framework/ZEOQDPolySubOperator.h"
#include "framework/ZEOQDPolyVariables.h"
#include "public/ZEOQDPolyBodyBooleanTopOper.h"
#include "public/ZEOQDPolyBodyJoinTopOper.h"
#include "public/ZEOQDPolyDisconnectShellTopOper.h"
#include "public/ZEOQDPolySplitShellTopOper.h"

using Ext = ZEOQDPolySculptingTopExt;

// What lies between the face and a point, less where its normal points to it. Adds the area of the face.
static double MeasureCone(const ZEOFace& face, const ZEOMathPoint& apex, double& area) {
  double volume = 0.0;
  short onSurface = 1;
  const ZEOPolyMeshView mesh = face.GetPolySurface(&onSurface)->GetMesh()->GetView();
  for (int k = 0; k < mesh.count; ++k) {
    const auto corners = mesh.GetVertices(mesh.GetTriangleId(k));
    const ZEOMathPoint& corner = mesh.position[corners[0]];
    const ZEOMathVector normal = (mesh.position[corners[1]] - corner) ^ (mesh.position[corners[2]] - corner);
    volume += onSurface * (normal * (corner - apex)) / 6;
    area += normal.Norm() / 2;
  }
  return volume;
}

// The same for all faces with their oriented normals. For closed shells the point is of no importance.
static double MeasureCone(const ZEOBody& body, const ZEOMathPoint& apex, double& area) {
  double volume = 0.0;
  for (const ZEODomain* shell : body.GetDomains(2)) {
    for (const auto& [face, orientation] : shell->GetOrientedCells<ZEOFace>()) {
      volume += orientation * MeasureCone(*face, apex, area);
    }
  }
  return volume;
}

HRESULT Ext::BuildResultBody() {
  if (options.isSplitMode && _IsVolumic) return _Sides[Cut].volume ? CombineVolumes() : E_FAIL;
  ZEOBody* sewn = SewNewSkin();
  ZEOBody* seam = sewn ? _Working.Add(ComputeBoundary(*sewn)) : nullptr;
  if (options.isSplitMode) return seam ? KeepSkinsApart(*seam, *sewn) : E_FAIL;
  return seam ? JoinSkins(*seam, *sewn) : CombineVolumes();
}

// Where the new skin and the rest of the old one make no sound body, the volumes do: along the seam the join may leave
// thin faces as a shell of their own, or a slit.
HRESULT Ext::JoinSkins(ZEOBody& seam, ZEOBody& sewn) {
  ZEOBody* rest = HasWalls() ? nullptr : TakeRestOfSkin(seam, sewn);
  ZEOBody* whole = rest ? JoinBodies({rest, &sewn}, _IsVolumic, GetJournals(true)) : nullptr;
  const bool isSound = whole && (_IsVolumic ? whole->IsHomogeneous(3) : IsTight(*whole));
  const ZEORef<ZEOKVXJournalList> journal = _RunJournal;
  if (!isSound && CombineVolumes() < 0) {
    const bool isChanged = _Sides[Cut].volume || _Sides[Fill].volume;
    if (!whole || _IsVolumic || !isChanged || HasBeenInterrupted()) return E_FAIL;
    _RunJournal = journal;  // A surface with a slit is still one.
    _IsCombined = false;
  }
  if (!_SculptedBody) _SculptedBody = whole;
  const bool hasOwnSeam = _IsCombined && (_Sides[Cut].volume || _Sides[Fill].volume);
  if (options.scar.isMade && !hasOwnSeam) TakeScar(seam, false);
  return S_OK;
}

// The result is one of both skins. Together they divide the matter bodies.
HRESULT Ext::KeepSkinsApart(ZEOBody& seam, ZEOBody& sewn) {
  const bool hasMatter = !options.matterBodies.empty();
  ZEOBody* rest = nullptr;
  if (options.splitsBodyToSculpt || hasMatter) {
    rest = HasWalls() ? nullptr : TakeRestOfSkin(seam, sewn);
    if (rest && hasMatter) _PartitioningBody = JoinBodies({rest, &sewn}, false, GetJournals(false));
    if (!rest || (hasMatter && !_PartitioningBody)) return E_FAIL;
  }
  const bool isTurned = !options.splitsBodyToSculpt && GetOutwardOrientation() == -1;
  ZEOBody* turned = isTurned ? _Working.Add(_ToolKit.CreateShellBodyWithReverseOrientation(sewn)) : &sewn;
  _SculptedBody = options.splitsBodyToSculpt ? rest : turned;
  if (options.scar.isMade) TakeScar(seam, isTurned);
  return S_OK;
}

static double GetBorderLength(const ZEOBody& body) {
  double length = 0.0;
  for (const ZEOCell* edge : body.GetCells(1)) {
    if (edge->IsOnBorder(body)) length += static_cast<const ZEOEdge*>(edge)->GetLength();
  }
  return length;
}

// Where the seam stays open, the border grows.
bool Ext::IsTight(const ZEOBody& sculpted) const {
  return GetBorderLength(sculpted) <= GetBorderLength(*_Skin) + _Tolerance.LargeResolutionForLengthTest();
}

// Whether the volumes of both sides make the difference. The rest may lack pieces of the old skin, or hold shells that
// no seam bounds, as of a lump that stands on the floor of a pocket.
bool Ext::IsBalanced(const ZEOBody& rest, const ZEOBody& sewn) const {
  const auto isTouched = [&](const ZEOCell* face) {
    return _Sides[Cut].touched.Contains(face) || _Sides[Fill].touched.Contains(face);
  };
  if (std::ranges::any_of(rest.GetCells(2), isTouched)) return false;
  ZEOMathBox place;
  ZEOMathPoint low, high;
  _Skin->GetBoundingBox(place);
  place.GetExtremities(low, high);
  const ZEOMathPoint apex = low - 0.37 * (high - low);  // In no plane of the skin's faces.
  double area = 0.0;
  const auto measure = [&](const ZEOBody* body, short orientation) {
    return body ? orientation * MeasureCone(*body, apex, area) : 0.0;
  };
  const double difference = measure(&rest, GetSkinOrientation()) + measure(&sewn, GetOutwardOrientation()) -
                            measure(_Skin, GetSkinOrientation()) + measure(_Sides[Cut].volume, -1) -
                            measure(_Sides[Fill].volume, -1);
  return std::fabs(difference) <= _Tolerance.GetResolution() * area;
}

// There is a result without the seam, too: the volumes of both sides tell it.
HRESULT Ext::CombineVolumes() {
  const bool isUnchanged = !_Sides[Cut].volume && !_Sides[Fill].volume;
  if (isUnchanged && !_LiesOnSkin) {
    SetPendingError(ZEOQDPolyCreateError(
        {.id = "TopOpInHybOpBodyNotIntersecting_ERR_6601", .catalogue = "ZEOTopologicalOperators"}, {}));
    return ExplainError(Operation);
  }
  _RunJournal.Reset(new ZEOKVXJournalList(GetSoftwareConfiguration()));  // The new skin is not in the result.
  _IsCombined = true;
  if (isUnchanged) {
    _SculptedBody = _Working.Add(_PolyFactory.CreateBody());
    for (ZEODomain* domain : _Body->GetDomains()) _SculptedBody->AddDomain(*domain);
    return S_OK;
  }
  _SculptedBody = _IsVolumic ? SculptVolumes() : SculptSurface();
  if (_SculptedBody && options.scar.isMade && !options.isSplitMode) TakeScarOfCombination();
  return _SculptedBody ? S_OK : E_FAIL;
}

// What is cut out is taken away from them, and what is filled in is added unless nothing is sewn.
ZEOBody* Ext::SculptVolumes() {
  ZEOBody* sculpted = _Body;
  for (const Side side : {Cut, Fill}) {
    if (!_Sides[side].volume || (side == Fill && options.isSplitMode)) continue;
    ZEOQDPolySubOperator combine(MakeReportingTopData(), [&](ZEOTopData* topData) {
      return ZEOCreatePolyBooleanTopOper(&_PolyFactory, topData, side == Cut ? ZEOBoolRemoval : ZEOBoolUnion, sculpted,
                                         _Sides[side].volume);
    });
    // Volumes that touch stay apart.
    if (combine && side == Cut) combine->ForcePartitioningMode();
    if (combine && side == Fill && HasWalls()) {
      combine->DisableSimplifyMode();
      combine->SetVolumeJournalMode(1);
    }
    if (RunStep(combine, 5.0) != S_OK) return nullptr;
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

static bool IsThin(const ZEOFace& face, double resolution) {
  double area = 0.0, length = 0.0;
  MeasureCone(face, ZEOMathPoint(), area);
  for (const ZEOEdge* edge : GetBorder(face)) length += edge->GetLength();
  return area <= resolution * length;
}

// Several layers of one body that became one thin face have been counted once. Where most of the edges around such a
// face are open, that was wrong.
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
    return openLength > 0.5001 * length;  // So less is open with each face that changes.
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

// The volumes lie between the old surface and the new one. What two of them have in common, or a thin volume on both
// sides, is not part of the new one.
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
      const bool isOfSkin = isOddIn(_Skin), isOfCut = isOddIn(_Sides[Cut].volume),
                 isOfFill = isOddIn(_Sides[Fill].volume);
      const short turned = static_cast<short>(isOfSkin || isOfCut ? orientation : -orientation);
      pieces.push_back({face, turned, (isOfSkin != isOfCut) != isOfFill});
    }
  }
  CloseSlits(pieces, _Tolerance.GetResolution());
  return pieces;
}

// What a volume has from the old surface lies on it. Where rounding has moved it off, both would stay.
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

// What nearly coincides may become common at one tolerance, and not at another. Null when it never does.
ZEOBody* Ext::SculptSurface() {
  ZEOListPtrZEOBody bodies = {_Skin, _Sides[Cut].volume, _Sides[Fill].volume};
  bodies.RemoveNulls();
  for (const double width : {1.0, 0.5, 2.0, 4.0}) {
    const ZEORef<ZEOKVXJournalList> journal(new ZEOKVXJournalList(GetSoftwareConfiguration()));
    const ZEOBody* combined = MakeBodiesCompatible(bodies, *journal, true, width * _Tolerance.GetResolution());
    if (!combined) return nullptr;
    const std::vector<SurfacePiece> pieces = ChoosePieces(*combined, *journal);
    ZEOBody* sculpted = BuildSurface(pieces);
    if (!sculpted) return nullptr;
    if (HasFilm(pieces, *journal) || !IsTight(*sculpted)) continue;
    ReportCombination(*_Skin, *sculpted, *journal);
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

// The tools may also end on each other, or outside the result. So the seam is where what is new in it ends.
void Ext::TakeScarOfCombination() {
  ZEOQDPolyFullCellInBodyTools::Faces ofVolumes, walls, ofSurfaces, found;
  ZEOQDPolyFullCellInBodyTools(*_SculptedBody, GetSoftwareConfiguration()).GetAllFaces(ofVolumes, walls, ofSurfaces);
  const auto& outside = _IsVolumic ? ofVolumes : ofSurfaces;
  const int sign = (_IsVolumic ? -1 : 1) * GetOutwardOrientation();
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

// Only without sewing may a cut go across the common face of two volumes. It leaves nothing of that face, or gives it a
// new end, where nothing else of the body meets it.
bool Ext::KeepsWalls(const ZEOBody& combined, const ZEOKVXJournalList& journal) {
  const auto isNewEnd = [&](const ZEOEdge* edge) {
    return std::ranges::count_if(FindSourcesAt(*edge, combined, journal), [&](const ZEOGeometry* source) {
             return _Body->IsHolding(static_cast<const ZEOCell&>(*source));
           }) == 1;
  };
  const auto isCut = [&](const ZEOGeometry* part) {
    return std::ranges::any_of(GetBorder(static_cast<const ZEOCell&>(*part)), isNewEnd);
  };
  ZEOListPtrZEOCell cut;
  for (ZEOFace* wall : _Walls) {
    ZEOListPtrZEOGeometry parts;
    if (combined.IsHolding(*wall)) continue;
    journal.FindLasts(wall, parts, ZEOKVXJournal::OrItself);
    if (parts.Size() == 0 || std::ranges::any_of(parts, isCut)) cut.Append(wall);
  }
  if (cut.Size() == 0) return true;
  FailToFit({{{CreateBodyFromListOfCells(cut)}, {}}});
  return false;
}

// What is filled in belongs to the volume on which it lies. On several it would make one of them.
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

// What is not of the former body comes from one of the volumes.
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

// ---------------------------------------------------------------------------------------------------------------------
// The steps

// The bodies that are sewn as a whole, as one that is turned as the first of them.
HRESULT Ext::JoinBodiesToSew() {
  ZEOListPtrZEOBody bodies;
  for (const BodyToSew& sewn : _BodiesToSew) {
    if (!IsSewnAsWhole(sewn)) continue;
    const bool isTurned = sewn.orientation != GetOutwardOrientation();
    bodies.Append(isTurned ? _Working.Add(_ToolKit.CreateShellBodyWithReverseOrientation(*sewn.body)) : sewn.body);
    if (!bodies.Last()) return E_FAIL;
  }
  if (bodies.Size() == 0) return S_OK;
  _BodyToSew = bodies.Size() == 1 ? bodies[1] : JoinBodies(bodies, false, GetSkinJournals());
  return _BodyToSew ? S_OK : E_FAIL;
}

// Where it stays apart from the old one, only its border divides that.
ZEOBody* Ext::SewNewSkin() {
  ZEOListPtrZEOBody pieces = {_BodyToSew, _Sides[Cut].scarPiece, _Sides[Fill].scarPiece};
  pieces.RemoveNulls();
  if (pieces.Size() < 2) return pieces.Get(1);
  if (!SplitsSkin()) return JoinBodies(pieces, false, GetSkinJournals());
  const ZEORef<ZEOKVXJournalList> sewing(new ZEOKVXJournalList(GetSoftwareConfiguration()));
  Journals journals = GetSkinJournals();
  journals.push_back(sewing.Get());
  ZEOBody* sewn = JoinBodies(pieces, false, journals);
  if (!sewn) return nullptr;
  for (ZEOCell* edge : GetBorderEdges(*sewn)) {
    ZEOListPtrZEOGeometry origins;
    if (sewing->FindFirsts(edge, origins) == S_OK && !origins.Locate(edge)) {
      _RunJournal->Report(ZEOKVXJournal::Modification, origins, {edge});
    }
  }
  return sewn;
}

// The seam comes from two computations, so both borders may lie a few resolutions apart at sharp corners.
ZEOBody* Ext::JoinBodies(const ZEOListPtrZEOBody& bodies, bool isVolume, const Journals& journals) {
  for (const double tolerance : {_Tolerance.GetResolution(), _Tolerance.LargeResolutionForLengthTest()}) {
    ZEOQDPolySubOperator join(MakeReportingTopData(), [&](ZEOTopData* topData) {
      return ZEOCreatePolyBodyJoinTopOper(&_PolyFactory, topData, bodies);
    });
    if (!join) return nullptr;
    join->SetTolerance(tolerance);
    if (isVolume) join->SetVolumeCreationMode(1, 1);
    if (TryRunStep(join, 5.0) != S_OK) continue;
    for (ZEOKVXJournalList* journal : journals) journal->InsertCopy(*join.GetJournal());
    return _Working.Add(join.TakeResult());
  }
  return nullptr;
}

// What of the old skin lies outside the seam. Over many faces the seam may lie a few resolutions off. Volumes can do
// without it.
ZEOBody* Ext::TakeRestOfSkin(ZEOBody& seam, const ZEOBody& sewn) {
  if (ZEOQDPolyVariables::ZEOQDPolySculpting_ForceDisconnect) return SeparateSkin(seam, sewn);
  for (const double threshold : {_Tolerance.GetResolution(), _Tolerance.LargeResolutionForLengthTest()}) {
    ZEOBody* rest = SplitSkin(seam, sewn, threshold);
    if (rest || HasBeenInterrupted()) return rest;
  }
  return _IsVolumic ? nullptr : SeparateSkin(seam, sewn);
}

ZEOBody* Ext::SplitSkin(ZEOBody& seam, const ZEOBody& sewn, double threshold) {
  ZEOQDPolySubOperator split(MakeReportingTopData(), [&](ZEOTopData* topData) {
    return ZEOCreatePolySplitShellTopOper(&_PolyFactory, topData, _Skin, &seam, GetSideOfRest());
  });
  if (split) split->SetContactThreshold(threshold);
  if (TryRunStep(split, 5.0) != S_OK || !IsBalanced(*split.GetResult(), sewn)) return nullptr;
  for (ZEOKVXJournalList* journal : GetJournals(!options.isSplitMode || options.splitsBodyToSculpt)) {
    journal->InsertCopy(*split.GetJournal());
  }
  return _Working.Add(split.TakeResult());
}

// Divides the skin along the seam first, and then tells the pieces apart by their side. Null where one lies on both.
ZEOBody* Ext::SeparateSkin(ZEOBody& seam, const ZEOBody& sewn) {
  ZEOQDPolySubOperator disconnect(MakeReportingTopData(), [&](ZEOTopData* topData) {
    return ZEOCreatePolyDisconnectShellTopOper(&_PolyFactory, topData, _Skin, &seam);
  });
  if (disconnect) disconnect->ActivateCellPacks(true);
  if (TryRunStep(disconnect, 5.0) != S_OK) return nullptr;
  ZEOListPtrZEOCell faces;
  ZEORawCollint orientations, packs, sides;
  ZEOQDPolyOrientedCells kept;
  ZEOListPtrZEOGeometry deleted;
  disconnect->GetSeparateLists(faces, orientations, packs, &sides);
  if (sides.Locate(ZEOSideFull)) return nullptr;
  for (int i = 1; i <= faces.Size(); ++i) {
    // What no wire bounds stays.
    if (sides[i] == GetSideOfRest() || sides[i] == ZEOSideUnknown) {
      kept.Append(*faces[i], orientations[i]);
    } else {
      deleted.Append(faces[i]);
    }
  }
  _Working.Add(disconnect.TakeResult());
  ZEOBody* rest = kept.Size() > 0 ? _Working.Add(CreateBodyFromListOfCells(kept)) : nullptr;
  if (!rest || !IsBalanced(*rest, sewn)) return nullptr;
  for (ZEOKVXJournalList* journal : GetJournals(!options.isSplitMode || options.splitsBodyToSculpt)) {
    journal->InsertCopy(*disconnect.GetJournal());
    if (deleted.Size() > 0) journal->ReportDeletion(deleted);
  }
  return rest;
}

// The new skin lies on the first side, the old one on the second.
void Ext::TakeScar(ZEOBody& seam, bool isTurned) {
  const short first = (GetOutwardOrientation() == 1) == isTurned ? 1 : -1;
  _Scar = &seam;
  _ScarOrientations = {first, static_cast<short>(-first)};
  if (!_ScarJournal) return;
  for (ZEOCell* edge : seam.GetCells(1)) {
    ZEOListPtrZEOGeometry origins;
    if (_ScarJournal->FindFirsts(edge, origins) != S_OK) _ScarJournal->ReportKeeping(edge);
  }
}
