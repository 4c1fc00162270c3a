// Sculpting: prepares the bodies for the steps, with functions that all steps need.

#include "ZEOQDPolySculptingInputs.h"

#include <algorithm>
#include <memory>
#include <utility>

#include "ZEOGeometricObjects/ZEOGeoFactory.h"
#include "ZEOMathematics/ZEOMathBox.h"
#include "ZEOQDPolyObjects/ZEOQDPolyTopoTools.h"
#include "ZEOQDPolyUtilities/ZEOVolumePartitionBodyToolKit.h"
#include "ZEOTopologicalObjects/ZEOTopTools.h"
#include "conversion/ZEOQDPolyOperUtil.h"
#include "framework/ZEOQDPolySubOperator.h"
#include "framework/ZEOQDPolyVariables.h"
#include "public/ZEOQDPolyCompatibleTopOper.h"

using Ext = ZEOQDPolySculptingInputs;

// The body is held by reference and must outlive this object. _Inputs.body is still null here:
// Clear sets it, so Clear has to run before PrepareInputs, which dereferences it.
Ext::ZEOQDPolySculptingInputs(ZEOGeoPolyFactory& factory, const ZEOTopData& topData, ZEOBody& bodyToSculpt)
    : ZEOQDPolyVolumeStepsTopExt(factory, topData), _BodyToSculpt(bodyToSculpt) {
  if (ZEOQDPolyVariables::SculptingMinimization) ReadFootprintVariable(ZEOQDPolyVariables::SculptingMinimization);
}

void Ext::Clear() {
  ZEOQDPolyVolumeStepsTopExt::Clear();
  // Pointers from an earlier run are dropped together, while the caller's options stay as they
  // are. The steps then take their shares of the progress from the value set below.
  _Inputs = Inputs();
  _Inputs.body = &_BodyToSculpt;
  _Progress = 2.0;
}

// Returns the orientation of the tool, or otherwise of the first body to sew that has one. With imprints only, it is 1.
short Ext::GetOutwardOrientation() const {
  if (options.tool.orientation != ZEOOrientationUnknown) return options.tool.orientation;
  // The first known orientation counts for the whole new skin. JoinBodiesToSew later reverses the
  // bodies that are sewn as a whole with another one.
  for (const BodyToSew& sewn : options.bodiesToSew) {
    if (sewn.orientation != ZEOOrientationUnknown) return sewn.orientation;
  }
  return 1;
}

// The tool comes last.
std::vector<Ext::BodyToSew> Ext::GetGivenBodiesToSew() const {
  std::vector<BodyToSew> given = options.bodiesToSew;
  const ZEOBody* tool = options.tool.body;
  // With no other body, the tool is added even if it has one shell. Beside one other body, a tool
  // with 3 shells is added, but a tool with 1 shell is not. Beside two or more, it is left out.
  if (tool && (given.empty() || (given.size() == 1 && tool->GetNbDomains() > 1))) given.push_back(options.tool);
  return given;
}

// Exact bodies are accepted if they are straight.
HRESULT Ext::CheckInputs() {
  // The bodies come from the options and not from _Inputs, so this check doesn't depend on
  // PrepareInputs.
  ZEOListPtrZEOBody bodies;
  for (const MatterBody& matter : options.matterBodies) bodies.Append(matter.body);
  for (const SideOptions& side : options.sides) {
    for (const ImprintBody& imprint : side.imprints) bodies.Append(imprint.body);
  }
  for (const StopperBody& stopper : options.stoppers) bodies.Append(stopper.body);
  for (const ZEOBody* body : bodies) {
    if (ZEOTopTools::IsAKVXExactTopology(body) && !ZEOTopBodyTools::IsAStraightBody(GetSoftwareConfiguration(), body)) {
      return Fail("QDPolyInPolySculptingOpCXInput_ERR_9240");
    }
  }
  return S_OK;
}

HRESULT Ext::PrepareInputs() {
  // The journal for conversions must exist before imprints and stoppers are prepared, as
  // MakePolyhedral writes to it. The first preparation that fails keeps the later ones from
  // running.
  PrepareBodiesToSew();
  _Inputs.conversions.Reset(new ZEOKVXJournalList(GetSoftwareConfiguration()));
  return PrepareSkin() < 0 || PrepareImprints() < 0 || PrepareStopper() < 0 ? E_FAIL : S_OK;
}

// Takes the shells of volumes as the skin. If volumes touch, both have their common face, and a cut across it only
// leaves open pieces. In that case, and if nothing is sewn, the skin only has the faces with matter on one side.
HRESULT Ext::PrepareSkin() {
  _Inputs.isVolumic = _Inputs.body->GetDimension() == 3;
  _Inputs.skin = _Inputs.body;
  if (!_Inputs.isVolumic) return S_OK;
  // Boxes are a quick first test. They may meet although the lumps don't, which ShareFacesOfLumps
  // finds out.
  const bool doLumpsTouch = ZEOQDPolyTopoTools::DoBoxesMeet(_Inputs.body->GetDomains(3), _Tolerance.GetResolution());
  // This may replace _Inputs.body, so it has to come before the tool kit is made from that body.
  if (doLumpsTouch && ShareFacesOfLumps() < 0) return E_FAIL;
  const std::unique_ptr<ZEOVolumePartitionBodyToolKit> kit(
      ZEOCreateVolumePartitionBodyToolKit(_Inputs.body, GetSoftwareConfiguration()));
  if (!kit) return E_FAIL;
  // HasWalls reads this list in the next condition. For two cubes with one common face, the list
  // has that face, and the outer skin has the other 10 of the 11 faces.
  kit->GetInternalFaces(_Inputs.walls);
  if (options.isSplitMode || HasWalls()) {
    _Inputs.skin = MakeOuterSkin(*kit);
    return _Inputs.skin ? S_OK : E_FAIL;
  }
  _Inputs.skin = _Working.Add(_PolyFactory.CreateBody());
  for (ZEODomain* shell : _Inputs.body->GetDomains(2)) _Inputs.skin->AddDomain(*shell);
  return S_OK;
}

// Gives common faces to lumps that touch, as the volumes of one lump have them.
HRESULT Ext::ShareFacesOfLumps() {
  // The combination works on separate bodies, so each lump gets one of its own.
  ZEOListPtrZEOBody lumps;
  for (ZEODomain* lump : _Inputs.body->GetDomains(3)) {
    lumps.Append(_Working.Add(_PolyFactory.CreateBody()));
    lumps.Last()->AddDomain(*lump);
  }
  const ZEORef<ZEOKVXJournalList> journal(new ZEOKVXJournalList(GetSoftwareConfiguration()));
  // The volumes must stay apart here. If they were merged, their common faces would vanish, and
  // with them the walls that PrepareSkin collects.
  ZEOBody* shared = MakeBodiesCompatible(lumps, *journal, true);
  if (!shared) return E_FAIL;
  // Lumps that share a face count as one domain: two that touch become 1, two that don't remain 2.
  // With an unchanged number, the given body stays in use and no sharing journal is set.
  if (shared->GetNbDomains() == _Inputs.body->GetNbDomains()) return S_OK;  // near to each other, but apart
  _Inputs.body = shared;
  _Inputs.sharing = journal;
  return S_OK;
}

ZEOBody* Ext::MakeOuterSkin(const ZEOVolumePartitionBodyToolKit& volumes) {
  ZEOListPtrZEOFace faces;
  ZEORawCollint orientations;
  volumes.GetSkinFaces(faces, orientations);
  return _Working.Add(CreateBodyFromListOfCells(ZEOListPtrZEOCell(faces), &orientations));
}

// A tool with several shells is divided into one body for each.
void Ext::PrepareBodiesToSew() {
  _Inputs.bodiesToSew = GetGivenBodiesToSew();
  // The list is longer than the given one only if the tool was appended, and then the tool is its
  // last entry. With one other body and a tool of 3 shells, 2 entries shrink to 1, and SplitTool
  // adds up to 3.
  if (_Inputs.bodiesToSew.size() > options.bodiesToSew.size() && options.tool.body->GetNbDomains() > 1) {
    _Inputs.bodiesToSew.pop_back();
    SplitTool();
  }
  // This must follow the division of the tool, since a piece may lack a connecting body that the
  // whole tool has, and then isn't sewn as a whole.
  for (const BodyToSew& sewn : _Inputs.bodiesToSew) {
    if (!IsSewnAsWhole(sewn)) continue;
    for (const ZEOCell* face : sewn.body->GetCells(2)) _Inputs.sewnFaces.Insert(face);
  }
}

// Returns whether the whole body becomes part of the new skin. Otherwise only the part that bounds the volumes does, as
// imprints and stoppers may cut through the body.
bool Ext::IsSewnAsWhole(const BodyToSew& sewn) const {
  return sewn.connecting[Cut] && sewn.connecting[Fill] && options.stoppers.empty() &&
         options.sides[Cut].imprints.empty() && options.sides[Fill].imprints.empty();
}

// Each piece gets the connecting bodies whose boxes contain its border.
void Ext::SplitTool() {
  // A missing connecting body gives an empty list, so that side of each piece stays null.
  const auto split = [&](const ZEOBody* body) {
    ZEOListPtrZEOBody pieces;
    if (!body) return pieces;
    for (ZEODomain* domain : body->GetDomains()) {
      pieces.Append(_Working.Add(_PolyFactory.CreateBody()));
      pieces.Last()->AddDomain(*domain);
    }
    return pieces;
  };
  ZEOListPtrZEOBody connecting[] = {split(options.tool.connecting[Cut]), split(options.tool.connecting[Fill])};
  for (ZEOBody* piece : split(options.tool.body)) {
    const ZEOBody* border = _Working.Add(ComputeBoundary(*piece));
    // A piece without a border has nothing to connect, and is left out.
    if (!border) continue;
    BodyToSew sewn = {piece, options.tool.orientation, {}};
    // A connecting piece is removed from its list once it is taken, so no two pieces of the tool
    // get the same one.
    for (const Side side : {Cut, Fill}) sewn.connecting[side] = TakePieceAround(*border, connecting[side]);
    _Inputs.bodiesToSew.push_back(sewn);
  }
}

// Compares boxes, not shapes, and takes the first match. Along one axis, a border from 2 to 4 fits
// into a piece from 0 to 5, but not into one from 3 to 8. Returns null if no box fits, which a
// body to sew allows.
ZEOBody* Ext::TakePieceAround(const ZEOBody& border, ZEOListPtrZEOBody& pieces) const {
  ZEOMathBox inner;
  if (border.GetBoundingBox(inner) != S_OK) return nullptr;
  for (int rank = 1; rank <= pieces.Size(); ++rank) {
    ZEOMathBox outer;
    if (pieces[rank]->GetBoundingBox(outer) != S_OK) continue;
    if (!outer.IsContaining(inner, _Tolerance.GetResolution())) continue;
    ZEOBody* found = pieces[rank];
    pieces.RemoveAt(rank);
    return found;
  }
  return nullptr;
}

// Most steps don't accept exact bodies.
HRESULT Ext::MakePolyhedral(ZEOBody*& body) {
  // The pointer of the caller is replaced in place, so pass an entry of _Inputs and not one of the
  // options. A polyhedral body stays as it is and adds nothing to the journal.
  if (!ZEOTopTools::IsAKVXExactTopology(body)) return S_OK;
  ZEOTopData topData = MakeReportingTopData();
  body = _Working.Add(
      ZEOQDPolyOperUtil::ConvertExactBodyToPolyBody(&_PolyFactory, topData, body, ZEOKVXJournal::Modification));
  if (!body) return E_FAIL;
  _Inputs.conversions->InsertCopy(*topData.GetJournal());
  return S_OK;
}

HRESULT Ext::PrepareImprints() {
  for (const Side side : {Cut, Fill}) {
    // A copy is converted, because GetInputs still returns the bodies that the caller gave.
    _Inputs.imprints[side] = options.sides[side].imprints;
    for (ImprintBody& imprint : _Inputs.imprints[side]) {
      if (MakePolyhedral(imprint.body) < 0) return E_FAIL;
    }
  }
  return S_OK;
}

// Several stoppers are combined into one.
HRESULT Ext::PrepareStopper() {
  _Inputs.anchoringLength = 0.0;
  for (const StopperBody& stopper : options.stoppers) {
    // The stopper is appended first, so that MakePolyhedral can replace the entry in the list. The
    // options keep the given body.
    _Inputs.stoppers.Append(stopper.body);
    _Inputs.anchoringLength = std::max(_Inputs.anchoringLength, stopper.anchoringLength);
    if (MakePolyhedral(_Inputs.stoppers.Last()) < 0) return E_FAIL;
  }
  // The combination needs at least two bodies. A single stopper is used directly, without a
  // further step.
  if (_Inputs.stoppers.Size() < 2) {
    _Inputs.stopper = _Inputs.stoppers.Get(1);
    return S_OK;
  }
  const ZEORef<ZEOKVXJournalList> journal(new ZEOKVXJournalList(GetSoftwareConfiguration()));
  // Stoppers that touch are merged, as staysApart isn't set. The journal is local, so _Inputs has
  // no record of this combination.
  _Inputs.stopper = MakeBodiesCompatible(_Inputs.stoppers, *journal);
  return _Inputs.stopper ? S_OK : E_FAIL;
}

// ---------------------------------------------------------------------------------------------------------------------
// Steps

HRESULT Ext::RunStep(ZEOQDPolySubOperatorBase& step, double share) {
  // The old progress becomes the start, and the new one the end: a share of 5 at 2 runs from 2 to
  // 7, a share of 20 at 90 from 90 to 95. The progress advances even if the step fails.
  const double start = std::exchange(_Progress, std::min(_Progress + share, 95.0));
  return RunSubOperator(step, start, _Progress);
}

HRESULT Ext::TryRunStep(ZEOQDPolySubOperatorBase& step, double share) {
  // Counts the progress as RunStep does. A second attempt, as in JoinBodies with the larger
  // tolerance, therefore uses up another share.
  const double start = std::exchange(_Progress, std::min(_Progress + share, 95.0));
  return TryStep(step, start, _Progress);
}

ZEOBody* Ext::MakeBodiesCompatible(const ZEOListPtrZEOBody& bodies, ZEOKVXJournalList& journal, bool staysApart,
                                   double tolerance) {
  ZEOQDPolySubOperator combine(MakeReportingTopData(), [&](ZEOTopData* topData) {
    return ZEOCreatePolyCompatibleTopOper(&_PolyFactory, topData, bodies, nullptr);
  });
  if (combine && !staysApart) combine->EnableVolumicSimplifMode();
  if (combine && tolerance > 0.0) combine->SetTolerance(tolerance);
  // Any code but S_OK counts as a failure here, including positive ones. The journal of the caller
  // then stays unchanged.
  if (RunStep(combine, 5.0) != S_OK) return nullptr;
  journal.InsertCopy(*combine.GetJournal());
  return _Working.Add(combine.TakeResult());
}

// Each call computes the border anew and adds another body to _Working, so keep the list if it is
// needed twice. Without a border, the list is empty.
ZEOListPtrZEOCell Ext::GetBorderEdges(ZEOBody& body) {
  const ZEOBody* border = _Working.Add(ComputeBoundary(body));
  return border ? border->GetCells(1) : ZEOListPtrZEOCell();
}

// Mixes prepared and given bodies: the body to sculpt and the bodies to sew are those of _Inputs,
// with the pieces of a divided tool, while imprints and stoppers are the given ones, before any
// conversion.
ZEOListPtrZEOBody Ext::GetInputs() const {
  ZEOListPtrZEOBody inputs = {_Inputs.body};
  for (const BodyToSew& sewn : _Inputs.bodiesToSew) {
    for (ZEOBody* body : {sewn.body, sewn.connecting[Cut], sewn.connecting[Fill]}) inputs.Append(body);
  }
  for (const SideOptions& side : options.sides) {
    for (const ImprintBody& imprint : side.imprints) inputs.Append(imprint.body);
  }
  for (const StopperBody& stopper : options.stoppers) inputs.Append(stopper.body);
  inputs.RemoveNulls();
  return inputs;
}

ZEOListPtrZEOGeometry Ext::CollectCells(ZEOBody& body) {
  ZEOListPtrZEOGeometry cells(body.GetCells(2));
  if (body.GetDimension() == 2) cells.Append(GetBorderEdges(body));
  return cells;
}
