// The volume by trim: if shell and source are only a few resolutions apart, trims can fail, lose everything, or take
// the other side. Boolean operations then find the volume.

#include <algorithm>
#include <ranges>

#include "QDPolyBodyServices/ZEOQDPolyCutterSide.h"
#include "ZEOGeometricObjects/ZEOGeoFactory.h"
#include "ZEOGeometricObjects/ZEOGeoPolySurface.h"
#include "ZEOMathematics/ZEOMathBox.h"
#include "ZEOPolyhedralInterfaces/ZEOIPolyMesh.h"
#include "ZEOQDModelInterfaces/ZEOOperatorOptions.h"
#include "ZEOQDModelInterfaces/ZEOTopology.h"
#include "ZEOQDPolyVolumeByTrimTopExt.h"
#include "framework/ZEOQDPolySubOperator.h"
#include "public/ZEOQDPolyBodyBooleanTopOper.h"
#include "public/ZEOQDPolyMassProperties3DGeoOper.h"
#include "public/ZEOQDPolySplitShellTopOper.h"
#include "public/ZEOQDPolySplitVolumeTopOper.h"

using Ext = ZEOQDPolyVolumeByTrimTopExt;

// Returns whether the trim's result has to be checked. A volume should only leave the box of the source if the shell
// bulges over the end of the source.
bool Ext::IsDoubtful(const ZEOBody& source) {
  constexpr int NotIntersecting = 6601;
  if (HasBeenInterrupted()) return false;
  if (!_Volume) return !GetPendingError() || GetPendingError()->GetId() != NotIntersecting;
  ZEOMathBox place, box;
  source.GetBoundingBox(place);
  _Volume->GetBoundingBox(box);
  return !place.IsContaining(box, _Tolerance.LargeResolutionForLengthTest()) || IsThin();
}

// Returns whether the volume is as thin as the resolution. The greater part of such a volume may be lost.
bool Ext::IsThin() {
  const std::unique_ptr<ZEOQDPolyMassProperties3DGeoOper> oper(
      ZEOCreatePolyMassProperties3DGeoOper(&_PolyFactory, GetSoftwareConfiguration(), _Volume));
  return oper && oper->GetVolume() <= _Tolerance.GetResolution() * oper->GetWetArea();
}

// Returns whether `isIt` is true for a point of the triangle. Large triangles are divided until their sides aren't
// longer than `length`.
template <class IsIt>
static bool HasPlace(const std::array<ZEOMathPoint, 3>& corners, double length, const IsIt& isIt) {
  const auto& [a, b, c] = corners;
  if (isIt(a + ((b - a) + (c - a)) / 3)) return true;
  if (std::max({a.DistanceTo(b), b.DistanceTo(c), c.DistanceTo(a)}) <= length) return false;
  const ZEOMathPoint ab = a + (b - a) / 2, bc = b + (c - b) / 2, ca = c + (a - c) / 2;
  for (const std::array<ZEOMathPoint, 3>& part : {std::array{a, ab, ca}, {ab, b, bc}, {ca, bc, c}, {ab, bc, ca}}) {
    if (HasPlace(part, length, isIt)) return true;
  }
  return false;
}

// Returns whether nothing of the body lies on this side of the shells: no corner, and no point in its faces, which may
// have no corner there. In a corner of the shells, a point may be one resolution off each side, which is more when
// measured from the corner itself.
bool Ext::IsApart(const ZEOBody& body, ZEOBody& shells, short side) const {
  const ZEOQDPolyCutterSide sides(shells, nullptr, 2 * _Tolerance.GetResolution());
  const auto isOnSide = [&](const ZEOMathPoint& point) { return sides.GetSide(point) == side; };
  const bool hasCorner = std::ranges::any_of(body.GetCells(0), [&](const ZEOCell* vertex) {
    ZEOMathPoint point;
    static_cast<const ZEOVertex*>(vertex)->GetPoint(point);
    return isOnSide(point);
  });
  if (hasCorner) return false;
  ZEOMathBox place;
  body.GetBoundingBox(place);
  const double length = std::max(place.GetLow().DistanceTo(place.GetHigh()) / 16, _Tolerance.GetResolution());
  return std::ranges::none_of(body.GetCells(2), [&](const ZEOCell* face) {
    const ZEOPolyMeshView mesh = static_cast<const ZEOFace*>(face)->GetPolySurface()->GetMesh()->GetView();
    return std::ranges::any_of(std::views::iota(0, mesh.count), [&](int rank) {
      const auto [a, b, c] = mesh.GetVertices(mesh.GetTriangleId(rank));
      return HasPlace({mesh.position[a], mesh.position[b], mesh.position[c]}, length, isOnSide);
    });
  });
}

// Returns whether a part of the extension lies where a volume would be. Corners show it at once, but a part may have
// none.
bool Ext::IsInside(ZEOBody& extension) {
  if (!IsApart(extension, _ShellBody1, _SidesToKeep[1])) return true;
  ZEOQDPolySubOperator split(ZEOTopData(GetSoftwareConfiguration()), [&](ZEOTopData* topData) {
    return ZEOCreatePolySplitShellTopOper(&_PolyFactory, topData, &extension, &_ShellBody1, _SidesToKeep[1]);
  });
  if (!split) return false;
  split->SetUntouchedDomainsRemoveMode(1);
  return TryStep(split, 60.0, 60.0) == S_OK;
}

// Returns whether the result is certainly wrong: the volume lies on the other side of the source, or there is none
// although the extension lies where it would be.
bool Ext::IsWrong(ZEOBody& source) {
  if (_Volume) return !IsThin() && IsApart(*_Volume, source, _SidesToKeep[0]);
  return !options.ignoresUnconnectedLumps && IsInside(_ShellBody2);
}

// Finds the volume between the shell and a source whose ends are closed somehow. Returns whether this volume, or none,
// replaces the result of the trim.
bool Ext::CombineVolume(ZEOBody& source, const ZEOKVXJournalList& journalOfSource) {
  int sideOfMatter = 0, sideOfTool = 0;
  ZEOBody* tool = CloseShells(source, sideOfTool);
  if (!tool || sideOfTool != _SidesToKeep[0]) return false;
  const auto isClosed = [](const ZEODomain* shell) { return static_cast<const ZEOShell&>(*shell).IsClosed() != 0; };
  if (!std::ranges::all_of(_ShellBody1.GetDomains(2), isClosed)) {
    ZEOQDPolySubOperator split(MakeReportingTopData(), [&](ZEOTopData* topData) {
      return ZEOCreatePolySplitVolumeTopOper(
          &_PolyFactory, topData, tool, &_ShellBody1,
          _SidesToKeep[1] == 1 ? ZEOSplitPositiveSideOnly : ZEOSplitNegativeSideOnly);
    });
    if (split) {
      split->SetSelectionMode(ZEODynRemoveMode);
      split->EnableCopyModeForCutting();  // so that the journal includes the shell
    }
    const HRESULT code = TryStep(split, 60.0, 60.0);
    // A tool that only touches the shell has no volume, although its faces may be split there.
    const bool isLost = code == S_FALSE && !IsApart(*tool, _ShellBody1, _SidesToKeep[1]) && IsInside(source);
    if (code < 0 || isLost) return false;
    return TakeVolume(split, source, *tool, journalOfSource);
  }
  ZEOBody* body = CloseShells(_ShellBody1, sideOfMatter);
  if (!body) return false;
  ZEOQDPolySubOperator combine(MakeReportingTopData(), [&](ZEOTopData* topData) {
    return ZEOCreatePolyBooleanTopOper(
        &_PolyFactory, topData, sideOfMatter == _SidesToKeep[1] ? ZEOBoolIntersection : ZEOBoolRemoval, tool, body);
  });
  return TryStep(combine, 60.0, 60.0) >= 0 && TakeVolume(combine, source, *tool, journalOfSource);
}

// Returns false if the ends of the tool bound the volume: the source is too short then.
bool Ext::TakeVolume(ZEOQDPolySubOperatorBase& combine, const ZEOBody& source, const ZEOBody& tool,
                     const ZEOKVXJournalList& journalOfSource) {
  ZEOBody* shells = _Working.Add(_PolyFactory.CreateBody());
  const ZEOBody* volumes = _Working.Add(combine.TakeResult());
  for (const ZEOCell* volume : volumes ? volumes->GetCells(3) : ZEOListPtrZEOCell()) {
    const ZEOListPtrZEOGeometry origins = FindSources(volume->GetCells(2), *combine.GetJournal());
    const auto isOfTool = [&](const ZEOGeometry* cell) { return tool.IsHolding(static_cast<const ZEOCell&>(*cell)); };
    const auto isOfSource = [&](const ZEOGeometry* cell) {
      return source.IsHolding(static_cast<const ZEOCell&>(*cell));
    };
    if (std::ranges::count_if(origins, isOfTool) > std::ranges::count_if(origins, isOfSource)) return false;
    if (std::ranges::none_of(origins, isOfSource)) continue;  // it lies apart from the source, as voids do
    for (ZEODomain* shell : volume->GetDomains()) shells->AddDomain(*shell);
  }

  SetPendingError(nullptr);
  ReplaceResult(nullptr);
  _Classes = {};
  _NewFaces.RemoveAll();
  _RunJournal.Reset(new ZEOKVXJournalList(GetSoftwareConfiguration()));
  _RunJournal->InsertCopy(journalOfSource);
  _RunJournal->InsertCopy(*combine.GetJournal());
  if (shells->GetNbDomains() > 0 && CheckClosedShells(*shells) < 0) return false;
  return shells->GetNbDomains() == 0 || FillShells(*shells) >= 0;
}
