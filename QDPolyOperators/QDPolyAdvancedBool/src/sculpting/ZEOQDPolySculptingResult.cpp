// Sculpting: replaces a part of the old skin by the new one. There are three methods. Each checks its result before it
// is used:
//
// 1. JoinSkins: the old skin is split along the seam, and the part that stays is joined with the new skin. The volumes
//    of both sides must be the difference (IsBalanced), and no slit or loose sheet may stay along the seam (IsTight).
// 2. CombineVolumes (ZEOQDPolySculptingCombination.cpp): if that fails, these volumes are combined with a solid by
//    Boolean operations. No common face of two of its volumes may be cut (KeepsWalls), and they mustn't be merged
//    (KeepsVolumesApart). A surface gets the faces on the other side of the volumes. Thin faces that are missing or
//    superfluous are corrected (CloseSlits), and none may stay on the old surface (HasFilm).
// 3. A surface for which that fails, too, keeps the slit of the first method.

#include <algorithm>
#include <cmath>

#include "ZEOGeometricObjects/ZEOGeoFactory.h"
#include "ZEOGeometricObjects/ZEOGeometryObjects.h"
#include "ZEOMathematics/ZEOMathBox.h"
#include "ZEOPolyhedralInterfaces/ZEOIPolyMesh.h"
#include "ZEOQDModelInterfaces/ZEOTopology.h"
#include "ZEOQDPolySculptingTopExt.h"
#include "framework/ZEOQDPolySubOperator.h"
#include "framework/ZEOQDPolyVariables.h"
#include "public/ZEOQDPolyBodyJoinTopOper.h"
#include "public/ZEOQDPolyDisconnectShellTopOper.h"
#include "public/ZEOQDPolySplitShellTopOper.h"

using Ext = ZEOQDPolySculptingTopExt;

// Returns the volume between the face and a point, negative if the face's normal points to the point. Adds the area of
// the face to `area`.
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

// Adds up these volumes for all faces, with their oriented normals. For closed shells, the position of the point
// doesn't matter.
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
  if (options.isSplitMode && _Inputs.isVolumic) return _Sides[Cut].volume ? CombineVolumes() : E_FAIL;
  ZEOBody* sewn = SewNewSkin();
  ZEOBody* seam = sewn ? _Working.Add(ComputeBoundary(*sewn)) : nullptr;
  if (options.isSplitMode) return seam ? KeepSkinsApart(*seam, *sewn) : E_FAIL;
  return seam ? JoinSkins(*seam, *sewn) : CombineVolumes();
}

// If the new skin and the rest of the old one don't form a valid body, the volumes are used. Along the seam, the join
// may leave thin faces as a separate shell, or a slit.
HRESULT Ext::JoinSkins(ZEOBody& seam, ZEOBody& sewn) {
  ZEOBody* rest = HasWalls() ? nullptr : TakeRestOfSkin(seam, sewn);
  ZEOBody* whole = rest ? JoinBodies({rest, &sewn}, _Inputs.isVolumic, GetJournals(true)) : nullptr;
  const bool isSound = whole && (_Inputs.isVolumic ? whole->IsHomogeneous(3) : IsTight(*whole));
  const ZEORef<ZEOKVXJournalList> journal = _RunJournal;
  if (!isSound && CombineVolumes() < 0) {
    const bool isChanged = _Sides[Cut].volume || _Sides[Fill].volume;
    if (!whole || _Inputs.isVolumic || !isChanged || HasBeenInterrupted()) return E_FAIL;
    _RunJournal = journal;  // a surface with a slit is still a surface
    _IsCombined = false;
  }
  if (!_SculptedBody) _SculptedBody = whole;
  const bool hasOwnSeam = _IsCombined && (_Sides[Cut].volume || _Sides[Fill].volume);
  if (options.scar.isMade && !hasOwnSeam) TakeScar(seam, false);
  return S_OK;
}

// The result is one of the two skins. Joined, they divide the matter bodies.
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

// If the seam stays open, the border gets longer.
bool Ext::IsTight(const ZEOBody& sculpted) const {
  return GetBorderLength(sculpted) <= GetBorderLength(*_Inputs.skin) + _Tolerance.LargeResolutionForLengthTest();
}

// Returns whether the volumes of both sides are the difference between the skins. They aren't if the rest lacks pieces
// of the old skin, or has shells that no seam bounds, such as a lump that stands on the floor of a pocket.
bool Ext::IsBalanced(const ZEOBody& rest, const ZEOBody& sewn) const {
  const auto isTouched = [&](const ZEOCell* face) {
    return _Sides[Cut].touched.Contains(face) || _Sides[Fill].touched.Contains(face);
  };
  if (std::ranges::any_of(rest.GetCells(2), isTouched)) return false;
  ZEOMathBox place;
  ZEOMathPoint low, high;
  _Inputs.skin->GetBoundingBox(place);
  place.GetExtremities(low, high);
  const ZEOMathPoint apex = low - 0.37 * (high - low);  // in no plane of the skin's faces
  double area = 0.0;
  const auto measure = [&](const ZEOBody* body, short orientation) {
    return body ? orientation * MeasureCone(*body, apex, area) : 0.0;
  };
  const double difference = measure(&rest, GetSkinOrientation()) + measure(&sewn, GetOutwardOrientation()) -
                            measure(_Inputs.skin, GetSkinOrientation()) + measure(_Sides[Cut].volume, -1) -
                            measure(_Sides[Fill].volume, -1);
  return std::fabs(difference) <= _Tolerance.GetResolution() * area;
}

// ---------------------------------------------------------------------------------------------------------------------
// The steps

Ext::Journals Ext::GetSkinJournals() {
  Journals journals = GetJournals(!SplitsSkin());
  if (_ScarJournal) journals.push_back(_ScarJournal.Get());
  return journals;
}

// Joins the bodies that are sewn as a whole, with the orientation of the first of them.
HRESULT Ext::JoinBodiesToSew() {
  ZEOListPtrZEOBody bodies;
  for (const BodyToSew& sewn : _Inputs.bodiesToSew) {
    if (!IsSewnAsWhole(sewn)) continue;
    const bool isTurned = sewn.orientation != GetOutwardOrientation();
    bodies.Append(isTurned ? _Working.Add(_ToolKit.CreateShellBodyWithReverseOrientation(*sewn.body)) : sewn.body);
    if (!bodies.Last()) return E_FAIL;
  }
  if (bodies.Size() == 0) return S_OK;
  _BodyToSew = bodies.Size() == 1 ? bodies[1] : JoinBodies(bodies, false, GetSkinJournals());
  return _BodyToSew ? S_OK : E_FAIL;
}

// If the new skin stays apart from the old one, only its border divides the old one.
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

// The seam comes from two computations, so both borders may differ by a few resolutions at sharp corners.
ZEOBody* Ext::JoinBodies(const ZEOListPtrZEOBody& bodies, bool isVolume, const Journals& journals) {
  for (const double tolerance : {_Tolerance.GetResolution(), _Tolerance.LargeResolutionForLengthTest()}) {
    ZEOQDPolySubOperator join(MakeReportingTopData(), [&](ZEOTopData* topData) {
      return ZEOCreatePolyBodyJoinTopOper(&_PolyFactory, topData, bodies);
    });
    if (!join) return nullptr;
    join->SetTolerance(tolerance);
    if (isVolume) join->SetVolumeCreationMode(1, 1);
    if (TryRunStep(join, 20.0) != S_OK) continue;
    for (ZEOKVXJournalList* journal : journals) journal->InsertCopy(*join.GetJournal());
    return _Working.Add(join.TakeResult());
  }
  return nullptr;
}

// Returns the part of the old skin outside the seam. Across many faces, the seam may deviate by a few resolutions.
// Volumes can do without this part.
ZEOBody* Ext::TakeRestOfSkin(ZEOBody& seam, const ZEOBody& sewn) {
  if (ZEOQDPolyVariables::ZEOQDPolySculpting_ForceDisconnect) return SeparateSkin(seam, sewn);
  for (const double threshold : {_Tolerance.GetResolution(), _Tolerance.LargeResolutionForLengthTest()}) {
    ZEOBody* rest = SplitSkin(seam, sewn, threshold);
    if (rest || HasBeenInterrupted()) return rest;
  }
  return _Inputs.isVolumic ? nullptr : SeparateSkin(seam, sewn);
}

ZEOBody* Ext::SplitSkin(ZEOBody& seam, const ZEOBody& sewn, double threshold) {
  ZEOQDPolySubOperator split(MakeReportingTopData(), [&](ZEOTopData* topData) {
    return ZEOCreatePolySplitShellTopOper(&_PolyFactory, topData, _Inputs.skin, &seam, GetSideOfRest());
  });
  if (split) split->SetContactThreshold(threshold);
  if (TryRunStep(split, 10.0) != S_OK || !IsBalanced(*split.GetResult(), sewn)) return nullptr;
  for (ZEOKVXJournalList* journal : GetJournals(!options.isSplitMode || options.splitsBodyToSculpt)) {
    journal->InsertCopy(*split.GetJournal());
  }
  return _Working.Add(split.TakeResult());
}

// Divides the skin along the seam first, and then distinguishes the pieces by their side. Returns null if a piece lies
// on both sides.
ZEOBody* Ext::SeparateSkin(ZEOBody& seam, const ZEOBody& sewn) {
  ZEOQDPolySubOperator disconnect(MakeReportingTopData(), [&](ZEOTopData* topData) {
    return ZEOCreatePolyDisconnectShellTopOper(&_PolyFactory, topData, _Inputs.skin, &seam);
  });
  if (disconnect) disconnect->ActivateCellPacks(true);
  if (TryRunStep(disconnect, 10.0) != S_OK) return nullptr;
  ZEOListPtrZEOCell faces;
  ZEORawCollint orientations, packs, sides;
  ZEOQDPolyOrientedCells kept;
  ZEOListPtrZEOGeometry deleted;
  disconnect->GetSeparateLists(faces, orientations, packs, &sides);
  if (sides.Locate(ZEOSideFull)) return nullptr;
  for (int i = 1; i <= faces.Size(); ++i) {
    // Pieces that no wire bounds stay.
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

// The new skin lies on the first side of the seam, the old one on the second.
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
