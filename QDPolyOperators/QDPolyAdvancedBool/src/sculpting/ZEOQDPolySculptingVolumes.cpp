// Sculpting: builds the volume of each side, and the part of the new skin that comes from it.

#include "ZEOQDPolySculptingVolumes.h"

#include <algorithm>
#include <optional>

#include "QDPolyBodyServices/ZEOQDPolyCutterSide.h"
#include "QDPolyBodyServices/ZEOQDPolyFullCellInBodyTools.h"
#include "ZEOGeometricObjects/ZEOGeoFactory.h"
#include "ZEOMathematics/ZEOMathBox.h"
#include "ZEOQDModelInterfaces/ZEOOperatorOptions.h"
#include "ZEOQDModelInterfaces/ZEOTopology.h"
#include "framework/ZEOQDPolySubOperator.h"
#include "public/ZEOQDPolyBodyBooleanTopOper.h"

using Ext = ZEOQDPolySculptingVolumes;

void Ext::Clear() {
  ZEOQDPolySculptingInputs::Clear();
  _Sides.fill(SideState());
  _LiesOnSkin = false;
  _PlaceOfCut = nullptr;
  _StopperPieces.RemoveAll();
  _UsedCells.RemoveAll();
  for (ZEORef<ZEOKVXJournalList>* journal : {&_RunJournal, &_MatterJournal, &_ScarJournal}) journal->Reset();
}

void Ext::StartJournals() {
  const auto start = [&](ZEORef<ZEOKVXJournalList>& journal) {
    journal.Reset(new ZEOKVXJournalList(GetSoftwareConfiguration()));
  };
  start(_RunJournal);
  if (options.isSplitMode && !options.matterBodies.empty()) start(_MatterJournal);
  if (options.scar.journal) start(_ScarJournal);
  for (SideState& side : _Sides) {
    start(side.journal);
    side.journal->InsertCopy(*_Inputs.conversions);
  }
}

Ext::Journals Ext::GetJournals(bool isInResult) {
  Journals journals;
  if (isInResult) journals.push_back(_RunJournal.Get());
  if (_MatterJournal) journals.push_back(_MatterJournal.Get());
  return journals;
}

HRESULT Ext::BuildVolumes() {
  if (ComputeCutAndFillBodies() < 0 || ImprintBodies() < 0) return E_FAIL;
  return BuildSideBody(Fill) < 0 || BuildSideBody(Cut) < 0 ? E_FAIL : S_OK;
}

// Builds the volume of a side, without what is imprinted on the other side.
HRESULT Ext::BuildSideBody(Side side) {
  SideState& state = _Sides[side];
  if (AddToVolume(side, state.pieces) < 0) return E_FAIL;
  for (ZEOBody* imprint : _Sides[side == Cut ? Fill : Cut].imprintVolumes) {
    if (state.volume && RemoveFromVolume(side, *imprint) < 0) return E_FAIL;
  }
  if (AddUnusedImprints(side) < 0 || (side == Cut && AddToVolume(side, _StopperPieces) < 0)) return E_FAIL;
  if (side == Cut) _PlaceOfCut = state.volume;
  if (!state.volume || !_Inputs.isVolumic) return S_OK;
  FindTouchedFaces(side);
  const ZEOListPtrZEOBody opened = side == Cut ? FindOpenedVoids() : ZEOListPtrZEOBody();
  if (LeaveOutEnclosedShells(side) < 0) return E_FAIL;
  return opened.Size() > 0 ? EmptyOpenedVoids(opened) : S_OK;
}

// Leaves out closed shells that the tool surrounds. A void isn't cut out, but a lump inside it is. A lump isn't filled
// in, but a void inside it is.
HRESULT Ext::LeaveOutEnclosedShells(Side side) {
  ZEOBody* enclosed = FindShellsInside(side, *_Sides[side].volume);
  if (!enclosed) return S_OK;
  ZEOBody* matter = FillWithMatter(*enclosed);
  return matter ? RemoveFromVolume(side, *matter) : E_FAIL;
}

// In voids that the tool opens, there is nothing to cut, except for lumps that float there without touching the tool.
HRESULT Ext::EmptyOpenedVoids(ZEOListPtrZEOBody opened) {
  for (ZEOBody* place : opened) {
    ZEOBody* floating = FindShellsInside(Cut, *place);
    if (!floating) continue;
    ZEOBody* matter = FillWithMatter(*floating);
    if (!matter || AddToVolume(Cut, {matter}) < 0) return E_FAIL;
  }
  if (options.matterBodies.empty()) return S_OK;
  opened.Append(_PlaceOfCut);
  const ZEORef<ZEOKVXJournalList> unused(new ZEOKVXJournalList(GetSoftwareConfiguration()));
  _PlaceOfCut = MakeBodiesCompatible(opened, *unused);
  return _PlaceOfCut ? S_OK : E_FAIL;
}

void Ext::FindTouchedFaces(Side side) {
  SideState& state = _Sides[side];
  for (const ZEOGeometry* source : FindSources(state.volume->GetCells(2), *state.journal)) state.touched.Insert(source);
}

static bool IsTouched(const ZEODomain& shell, const ZEOSetOfPtr& touched) {
  return std::ranges::any_of(shell.GetCells(), [&](const ZEOCell* face) { return touched.Contains(face); });
}

// Returns what the tool cuts off from voids. Voids in which it ends stay closed.
ZEOListPtrZEOBody Ext::FindOpenedVoids() {
  ZEOBody* voids = nullptr;
  for (const ZEOCell* volume : _Inputs.body->GetCells(3)) {
    for (const auto& [shell, location] : volume->GetLocatedDomains()) {
      if (location != ZEOLocationVoid || !IsTouched(*shell, _Sides[Cut].touched)) continue;
      if (!voids) voids = _Working.Add(_PolyFactory.CreateBody());
      voids->AddDomain(*shell);
    }
  }
  return voids ? TrimVoids(*voids) : ZEOListPtrZEOBody();
}

// Returns the closed shells of the skin inside these volumes, as a body, or null if there are none. From then on, they
// count as touched.
ZEOBody* Ext::FindShellsInside(Side side, ZEOBody& volumes) {
  ZEOSetOfPtr& touched = _Sides[side].touched;
  ZEOMathBox place;
  volumes.GetBoundingBox(place);
  std::optional<ZEOQDPolyCutterSide> sides;
  const auto isInside = [&](const ZEOCell* vertex) {
    ZEOMathPoint point;
    static_cast<const ZEOVertex*>(vertex)->GetPoint(point);
    if (!sides) sides.emplace(volumes, nullptr);
    return sides->GetSide(point) == 1;
  };
  ZEOBody* found = nullptr;
  for (ZEODomain* shell : _Inputs.skin->GetDomains(2)) {
    ZEOMathBox box;
    shell->GetBoundingBox(box);
    if (!place.IsContaining(box, 0.0) || IsTouched(*shell, touched)) continue;
    if (std::ranges::none_of(shell->GetCells(0), isInside)) continue;
    if (!found) found = _Working.Add(_PolyFactory.CreateBody());
    found->AddDomain(*shell);
    for (const ZEOCell* face : shell->GetCells()) touched.Insert(face);
  }
  return found;
}

HRESULT Ext::AddToVolume(Side side, ZEOListPtrZEOBody pieces) {
  SideState& state = _Sides[side];
  if (pieces.Size() == 0) return S_OK;
  if (state.volume) pieces.Append(state.volume);
  state.volume = pieces.Size() == 1 ? pieces[1] : MakeBodiesCompatible(pieces, *state.journal);
  return state.volume ? S_OK : E_FAIL;
}

HRESULT Ext::RemoveFromVolume(Side side, ZEOBody& body) {
  SideState& state = _Sides[side];
  ZEOQDPolySubOperator remove(MakeReportingTopData(), [&](ZEOTopData* topData) {
    return ZEOCreatePolyBooleanTopOper(&_PolyFactory, topData, ZEOBoolRemoval, state.volume, &body);
  });
  if (RunStep(remove, 1.0) < 0) return E_FAIL;
  state.journal->InsertCopy(*remove.GetJournal());
  state.volume = _Working.Add(remove.TakeResult());
  return S_OK;
}

// Imprints inside the matter, or apart from it, only count if they change the other volumes.
HRESULT Ext::AddUnusedImprints(Side side) {
  SideState& state = _Sides[side];
  if (state.unusedImprints.Size() == 0 || !state.volume) return S_OK;
  ZEOListPtrZEOBody pieces = state.unusedImprints;
  pieces.Append(state.volume);
  const ZEORef<ZEOKVXJournalList> journal(new ZEOKVXJournalList(GetSoftwareConfiguration()));
  ZEOBody* combined = MakeBodiesCompatible(pieces, *journal);
  if (!combined) return E_FAIL;
  bool isChanged = false;
  for (const ZEOKVXJournal* item = journal->Next(nullptr); item; item = journal->Next(item)) {
    isChanged = isChanged || item->GetType() == ZEOKVXJournal::Modification;
  }
  if (!isChanged) return S_OK;
  state.journal->InsertCopy(*journal);
  state.volume = combined;
  return S_OK;
}

// ---------------------------------------------------------------------------------------------------------------------
// The new skin

// Takes the outer faces of the volume that lie neither on the old skin nor on a body that is sewn as a whole. They get
// the orientation of the bodies to sew.
HRESULT Ext::BuildScarBody(Side side) {
  SideState& state = _Sides[side];
  if (!state.volume) return S_OK;
  const int sign = (side == Cut ? 1 : -1) * GetOutwardOrientation();
  ZEOQDPolyOrientedCells faces;
  for (const ZEOCell* volume : state.volume->GetCells(3)) {
    for (const auto& [shell, location] : volume->GetLocatedDomains()) {
      for (const auto& [face, orientation] : shell->GetOrientedCells()) {
        const ZEOListPtrZEOGeometry origins = state.journal->GetFirsts(*face, ZEOKVXJournal::OrItself);
        if (location != ZEOLocationOuter || !IsOfNewSkin(origins)) continue;
        faces.Append(*face, sign * orientation);
        for (const ZEOGeometry* origin : origins) _UsedCells.Insert(origin);
        if (origins.Locate(face)) continue;
        for (ZEOKVXJournalList* journal : GetJournals(!SplitsSkin())) {
          if (origins.Size() > 0) journal->Report(ZEOKVXJournal::Modification, origins, {face});
          if (origins.Size() == 0) journal->ReportCreation({}, face);
        }
      }
    }
  }
  if (faces.Size() == 0) return S_OK;
  state.scarPiece = _Working.Add(CreateBodyFromListOfCells(faces));
  if (!state.scarPiece) return E_FAIL;
  ReportScarEdges(side);
  return CleanScarPiece(side);
}

bool Ext::IsOfNewSkin(const ZEOListPtrZEOGeometry& sources) const {
  return !IsOfSkin(sources) &&
         std::ranges::none_of(sources, [&](const ZEOGeometry* source) { return _Inputs.sewnFaces.Contains(source); });
}

bool Ext::IsOfSkin(const ZEOListPtrZEOGeometry& sources) const {
  return std::ranges::any_of(sources, [&](const ZEOGeometry* source) {
    const auto* cell = ZEOKVXCast<ZEOCell>(source);
    return cell && _Inputs.skin->IsHolding(*cell);
  });
}

// Removes edges and vertices inside the faces, which only the volume needed.
HRESULT Ext::CleanScarPiece(Side side) {
  ZEOBody*& piece = _Sides[side].scarPiece;
  ZEOBody* cleaned = nullptr;
  ZEOListPtrZEODomain removed;
  ZEOMapOfPtrToPtr originals;
  ZEOQDPolyFullCellInBodyTools tools(*piece, GetSoftwareConfiguration());
  if (!tools.CleanFullCellsInBody(cleaned, removed, originals) || !cleaned || cleaned == piece) return S_OK;
  piece = _Working.Add(cleaned);
  for (ZEOMapOfPtrToPtr::Iterator it(originals); !it.End(); ++it) {
    auto *made = static_cast<ZEOCell*>(it.GetKey()), *original = static_cast<ZEOCell*>(it.GetData());
    for (ZEOKVXJournalList* journal : GetJournals(!SplitsSkin())) {
      if (original) journal->Report(ZEOKVXJournal::Modification, {original}, {made});
    }
  }
  return S_OK;
}

// Where the new skin ends on the old one, its edges come from the faces that meet there.
void Ext::ReportScarEdges(Side side) {
  const SideState& state = _Sides[side];
  for (ZEOCell* edge : GetBorderEdges(*state.scarPiece)) {
    const ZEOListPtrZEOGeometry sources = FindSourcesAt(*edge, *state.volume, *state.journal);
    for (ZEOKVXJournalList* journal : GetJournals(!SplitsSkin() || !_Inputs.isVolumic))
      journal->ReportCreation(sources, edge);
    if (_ScarJournal && IsOfSkin(sources)) _ScarJournal->ReportCreation(sources, edge);
  }
}
