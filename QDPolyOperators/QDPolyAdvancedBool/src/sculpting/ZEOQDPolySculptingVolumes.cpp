// Sculpting: the volume of a side, and the part of the new skin that comes from it.

#include <tuple>

#include "QDPolyBodyServices/ZEOQDPolyFullCellInBodyTools.h"
#include "ZEOGeometricObjects/ZEOGeoFactory.h"
#include "ZEOQDModelInterfaces/ZEOTopology.h"
#include "ZEOQDPolySculptingTopExt.h"

using Ext = ZEOQDPolySculptingTopExt;

HRESULT Ext::BuildSideBody(Side side) {
  SideState& state = _Sides[side];
  if (state.pieces.Size() == 1) state.volume = state.pieces[1];
  if (state.pieces.Size() > 1 && MakeBodiesCompatible(state.pieces, state.volume, *state.journal) < 0) return E_FAIL;
  if (state.volume) FollowSideFaces(side);
  ReportUnusedInputs(side);
  state.journal->Tass();
  return S_OK;
}

// The faces become those that are left of them around the volume, all turned as the new skin.
void Ext::FollowSideFaces(Side side) {
  SideState& state = _Sides[side];
  const int sign = side == Cut ? GetOutwardOrientation() : -GetOutwardOrientation();
  ZEOMapOfPtrToInt outer;
  ZEOSetOfPtr ofVoids;
  for (const ZEOCell* volume : state.volume->GetCells(3)) {
    for (const auto& [shell, location] : volume->GetLocatedDomains()) {
      for (const auto& [face, orientation] : shell->GetOrientedCells()) {
        if (location == ZEOLocationVoid) ofVoids.Insert(face);
        if (location != ZEOLocationVoid) outer.Insert(face, orientation);
      }
    }
  }
  const ZEOListPtrZEOCell former = std::exchange(state.faces, {});
  ZEOSetOfPtr kept;
  for (ZEOCell* face : former) {
    ZEOListPtrZEOGeometry images, found;
    state.journal->FindLasts(face, images, 0);
    if (images.Size() == 0) _DeletedCells.Append(face);
    for (ZEOGeometry* image : images) {
      auto* cell = ZEOKVXCast<ZEOCell>(image);
      if (!cell || cell->GetDimension() != 2) continue;
      if (ofVoids.Contains(cell)) _DeletedCells.Append(cell);
      if (!outer.Contains(cell)) continue;
      found.Append(cell);
      if (kept.Insert(cell) != S_OK) continue;
      state.faces.Append(cell);
      state.orientations.Append(sign * outer.Get(cell));
    }
    if (found.Size() == 0 || found.Locate(face)) continue;
    for (ZEOKVXJournalList* journal : GetSkinJournals()) journal->Report(ZEOKVXJournal::Modification, {face}, found);
  }
}

// Whatever of the inputs is not in the volume is deleted there.
void Ext::ReportUnusedInputs(Side side) {
  ZEOListPtrZEOGeometry unused;
  const auto collect = [&](ZEOBody* body) {
    if (!body) return;
    for (ZEOGeometry* cell : CollectCells(*body)) {
      if (!_Sides[side].sources.Contains(cell)) unused.Append(cell);
    }
  };
  collect(_Skin);
  for (const BodyToSew& sewn : _BodiesToSew) {
    collect(sewn.body);
    collect(sewn.connecting[side]);
  }
  if (unused.Size() > 0) _Sides[side].journal->ReportDeletion(unused);
}

// ---------------------------------------------------------------------------------------------------------------------
// The scar

HRESULT Ext::BuildScarBody(Side side) {
  SideState& state = _Sides[side];
  if (state.faces.Size() == 0) return S_OK;
  state.scarPiece = _Working.Add(CreateBodyFromListOfCells(state.faces, &state.orientations));
  if (!state.scarPiece) return S_OK;
  ReportScarEdges(side);

  // Edges and vertices inside its faces were needed in the volume only.
  ZEOBody* cleaned = nullptr;
  ZEOListPtrZEODomain removed;
  ZEOMapOfPtrToPtr originals;
  ZEOQDPolyFullCellInBodyTools tools(*state.scarPiece, GetSoftwareConfiguration());
  if (!tools.CleanFullCellsInBody(cleaned, removed, originals) || !cleaned || cleaned == state.scarPiece) return S_OK;
  for (ZEOMapOfPtrToPtr::Iterator it(originals); !it.End(); ++it) {
    auto *made = static_cast<ZEOCell*>(it.GetKey()), *original = static_cast<ZEOCell*>(it.GetData());
    if (!original) continue;
    for (ZEOKVXJournalList* journal : GetRunJournals()) {
      journal->Report(ZEOKVXJournal::Modification, {original}, {made});
    }
  }
  state.scarPiece = _Working.Add(cleaned);
  return S_OK;
}

// Where the new skin ends on the old one, its edges come from the faces that meet there.
void Ext::ReportScarEdges(Side side) {
  const SideState& state = _Sides[side];
  ZEOSetOfPtr sewn;
  for (const BodyToSew& body : _BodiesToSew) {
    for (const ZEOCell* edge : GetBorderEdges(*body.body)) sewn.Insert(edge);
  }
  for (ZEOCell* edge : GetBorderEdges(*state.scarPiece)) {
    ZEOListPtrZEOCell neighbours;
    if (state.volume) edge->GetBoundedCells(*state.volume, neighbours, 2);
    bool isOnSkin = false, isOnSewn = false;
    ZEOListPtrZEOGeometry sources;
    for (const ZEOCell* face : neighbours) {
      ZEOListPtrZEOGeometry origins;
      state.journal->FindFirsts(face, origins, 0);
      for (ZEOGeometry* origin : origins) {
        const auto* cell = ZEOKVXCast<ZEOCell>(origin);
        if (!cell || _NewFaces.Contains(cell)) continue;
        sources.Append(origin);
        if (GetFaceRole(*cell) == FaceRole::Skin) {
          isOnSkin = true;
        } else if (sewn.Contains(edge) || cell->GetCells(1).Locate(edge)) {
          isOnSewn = true;
        }
      }
    }
    const bool isReported = SplitsSkin() ? !_IsVolumic && isOnSkin : isOnSkin || !isOnSewn;
    for (ZEOKVXJournalList* journal : GetRunJournals()) {
      if (isReported) journal->ReportCreation(sources, edge);
    }
    if (!isOnSkin || !options.scar.isMade || !options.scar.journal) continue;
    _ScarEdges.Append(edge);
    options.scar.journal->ReportCreation(sources, edge);
  }
}
