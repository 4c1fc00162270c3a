/*
 * Splits a shell, an infinite plane or the faces of a volume by a surface or a wire. If
 * extrapolation is on, the run first tries to continue a cut that ends inside the body; if that
 * isn't needed or doesn't help, it splits by the cutter as given, where possible with the nearby
 * faces first. When nothing works, the bodies are intersected once more to show in the error where
 * the splitter ends. Volumes and longer cuts are handed to child operators of the same kind, which
 * take over the options, the selected cells and the lying-on state of the splitter.
 */
#include "public/ZEOQDPolySplitShellTopOper.h"

#include <algorithm>
#include <vector>

#include "QDPolyBodyServices/ZEOQDPolyLinearBodyBuilder.h"
#include "ZEOGeometricObjects/ZEOGeoFactory.h"
#include "ZEOQDModelInterfaces/ZEOTopology.h"
#include "ZEOQDPolyBasicSplitShellTopExt.h"
#include "ZEOTopologicalObjects/ZEOTopTools.h"
#include "conversion/ZEOQDPolyOperUtil.h"
#include "framework/ZEOQDPolyCreateOperator.h"
#include "framework/ZEOQDPolyLoader.h"
#include "framework/ZEOQDPolySubOperator.h"
#include "framework/ZEOQDPolyVariables.h"
#include "public/ZEOQDPolyBodyIntersectTopOper.h"
#include "public/ZEOQDPolyExtrapolWireOnShellTopOper.h"
#include "public/ZEOQDPolyLayDownTopOper.h"

class ZEOQDPolySplitShellTopExt : public ZEOQDPolyBasicSplitShellTopExt {
  ZEO_POLY_EXTENSION(ZEOQDPolySplitShellTopExt, "PolySplitShell")

  ZEOQDPolySplitShellTopExt(ZEOGeoPolyFactory& factory, const ZEOTopData& topData, ZEOBody& body, ZEOBody& splitter,
                            short side)
      : ZEOQDPolyBasicSplitShellTopExt(factory, topData, body, splitter, side) {}

  int RunOperator() override;

 private:
  // If the cut ends inside the body, continues it to the border, and splits the body by that. Returns 1 if the cut
  // leads through without this, or stays too short.
  HRESULT SplitByLongerCut(bool& isTooShort);
  using LayDown = ZEOQDPolySubOperator<ZEOQDPolyLayDownTopOper>;
  void FindOwnEnds(ZEOBody& cut, const LayDown& laid, ZEOListPtrZEOCell& ends, ZEOListPtrZEODomain& wires);
  HRESULT SplitFaces();
  HRESULT SplitNearCutter();
  // Creates an operator with the same options.
  ZEOQDPolySplitShellTopOper* CreateSplit(ZEOTopData* topData, ZEOBody& body, ZEOBody& splitter) const;
  ZEOBody* CopySplitterWire(ZEOQDPolyWorkingObjects& working);

  HRESULT FailWithoutCut();
  HRESULT FailWhereSplitterEnds(bool isUncut);
};

// ---------------------------------------------------------------------------------------------------------------------
// The run

int ZEOQDPolySplitShellTopExt::RunOperator() {
  Clear();
  // The child operator gets a body of faces instead of the volume, so it takes the way below.
  if (_Operands[0]->GetDimension() == 3) return SplitFaces();
  const bool isWire = _Operands[1]->IsHomogeneous(1),
             isPlane = ZEOQDPolyBasicToolKit::IsInfinitePlanarSurface(_Operands[1]);
  // Only a wire or an infinite plane can be used to keep a half space.
  if (options.keepsHalfSpace && !isWire && !isPlane) {
    return Fail("TopOpInHybOpSplitHalfSpace_ERR_7565", "ZEOTopologicalOperators");
  }
  bool isTooShort = false;
  // A cut by an infinite plane can't end short, and an infinite body has no border to which a cut
  // could be continued.
  if (_ExtrapolOperand[0] && !isPlane && !ZEOQDPolyBasicToolKit::IsInfinitePlanarSurface(_Operands[0])) {
    const HRESULT code = SplitByLongerCut(isTooShort);
    // S_FALSE hands over to the plain split. A success as well as a real failure ends the run
    // here.
    if (code != S_FALSE) return code;
  }

  // Even if some lines are too short, others may cut the body.
  const HRESULT code = SplitNearCutter();
  // S_FALSE with a result still counts as a split; only without one has nothing been cut.
  const bool isUncut = code == S_FALSE && !GetResult();
  if (isUncut && isPlane) return FailWithoutCut();
  if (code >= 0 && !isUncut) return S_OK;
  // An error set by a step below is more precise than the general ones that follow, so it is kept.
  if (GetPendingError() || HasBeenInterrupted()) return E_FAIL;
  if (isTooShort) return Fail("QDPolyInPolySplitTrimShellsNoExtrapol_ERR_9216");
  if (ZEOQDPolyBasicToolKit::IsInfinitePlanarSurface(_Operands[0])) {
    return Fail("TopOpInHybOpInvalidSideSplitInput_ERR_7566", "ZEOTopologicalOperators");
  }
  // Without selected cells and with a side outside -1 to 1, a failed split returns a bare E_FAIL.
  // With side 1, for example, the ends of the splitter are searched for and shown.
  const bool isSelected = _FirstSelectedCells.Size() + _SecondSelectedCells.Size() > 0;
  const bool hasSide = isSelected || (options.side >= -1 && options.side <= 1);
  return hasSide || isUncut ? FailWhereSplitterEnds(isUncut) : E_FAIL;
}

// Returns the same as `Split`, but tries with the faces near the cutter first. All faces are needed with selected
// cells, if both sides are kept, and with a contact threshold.
HRESULT ZEOQDPolySplitShellTopExt::SplitNearCutter() {
  const bool isOneSide = options.side == 1 || options.side == -1,
             isSelected = _FirstSelectedCells.Size() + _SecondSelectedCells.Size() > 0;
  // A body with several domains and a splitter without faces also go straight to the split of the
  // whole body.
  if (!isOneSide || isSelected || options.contactThreshold || _Operands[0]->GetNbDomains() > 1 ||
      _Operands[1]->GetDimension() < 2) {
    return Split(options.side);
  }
  return RunFastPathFirst({.body = *_Operands[0], .isCutSheet = true}, {*_Operands[1]}, GetOverlayTolerance(), [this] {
    // The function may run a second time, on the whole body, so what the first attempt left has to
    // go.
    Clear();
    const HRESULT code = Split(options.side);
    // S_FALSE with a result becomes S_OK, so S_FALSE from here on means that nothing was cut.
    return code == S_FALSE && GetResult() ? S_OK : code;
  });
}

// Splits the faces of a volume as shells.
HRESULT ZEOQDPolySplitShellTopExt::SplitFaces() {
  // Holds the body of faces until the child operator is done with it.
  ZEOQDPolyWorkingObjects working;
  ZEOListPtrZEOCell innerFaces;
  ZEOBody* faces = working.Add(CreateBodyOfFaces(innerFaces));
  if (!faces) return E_FAIL;
  ZEOQDPolySubOperator split(MakeChildTopData(),
                             [&](ZEOTopData* topData) { return CreateSplit(topData, *faces, *_Operands[1]); });
  // CreateSplit doesn't pass on the extrapolation mode, so it is set here. The child then
  // continues a short cut itself.
  if (split) split->SetExtrapolationMode(_ExtrapolOperand[0]);
  if (RunSubOperator(split, 0.0, 100.0) < 0) return E_FAIL;
  InsertJournalOf(split);
  // The child may end well without a result. The run then succeeds without one too.
  if (split.GetResult()) SetResult(split.TakeResult());
  return S_OK;
}

HRESULT ZEOQDPolySplitShellTopExt::SplitByLongerCut(bool& isTooShort) {
  ZEOBody &body = *_Operands[0], &splitter = *_Operands[1];
  ZEOQDPolyWorkingObjects working;
  // A wire needs no intersection: it is the cut itself, so the operator stays empty and its
  // journal is left out further down.
  ZEOQDPolySubOperator intersect(MakeChildTopData(), [&](ZEOTopData* topData) {
    return splitter.IsHomogeneous(1) ? nullptr
                                     : ZEOCreatePolyBodyIntersectTopOper(&_PolyFactory, topData, &body, &splitter);
  });
  if (intersect && RunSubOperator(intersect, 0.0, 10.0) < 0) return E_FAIL;
  ZEOBody* cut = intersect ? intersect.GetResult() : CopySplitterWire(working);
  if (!cut) return FailWithoutCut();
  short dimension = 1;
  unsigned char isHomogeneous = 1, isManifold = 1;
  cut->GetHighestDimension(dimension, isHomogeneous, &isManifold);
  // A cut that isn't made of edges alone can't be continued. A branching one is only continued if
  // the side is 0. Otherwise the plain split has to deal with it.
  if (dimension != 1 || (!isManifold && options.side != 0)) return S_FALSE;

  // Turns the cut into edges on the body, whose ends can then be checked against the body's
  // border.
  ZEOQDPolySubOperator layDown(MakeChildTopData(), [&](ZEOTopData* topData) {
    return ZEOCreatePolyLayDownTopOper(&_PolyFactory, topData, cut, &body);
  });
  if (layDown && options.contactThreshold) {
    // Keeps the caller's threshold between the resolution and the large length tolerance: a
    // threshold of 0 is raised to the resolution.
    layDown->SetTolerance(
        std::clamp(*options.contactThreshold, _Tolerance.GetResolution(), _Tolerance.LargeResolutionForLengthTest()));
  }
  if (RunSubOperator(layDown, 10.0, 20.0) < 0) return E_FAIL;
  if (!layDown.GetResult()) {
    return Fail("TopOpIntHybOpInvalidSplitTrimInput_ERR_7560", "ZEOTopologicalOperators");
  }
  ZEOListPtrZEOCell ends;
  ZEOListPtrZEODomain wires;
  FindOwnEnds(*cut, layDown, ends, wires);
  // Every end is on the border or is none of the splitter's own, so there is nothing to continue.
  if (ends.Size() == 0) return S_FALSE;

  ZEOQDPolySubOperator extend(MakeChildTopData(), [&](ZEOTopData* topData) {
    return ZEOCreatePolyExtrapolWireOnShellTopOper(&_PolyFactory, topData, layDown.GetResult(), &body, ends, wires);
  });
  // Set before the attempt, so that RunOperator can blame the short cut if the plain split fails
  // as well.
  isTooShort = true;
  // A failed extension isn't an error yet, as the plain split may still work. Only an interruption
  // ends the run.
  if (TrySubOperator(extend, 20.0, 50.0) != S_OK) return HasBeenInterrupted() ? E_FAIL : S_FALSE;
  ZEOBody& longer = *extend.GetResult();
  // This child has no extrapolation mode, which keeps it from trying to continue the cut again.
  ZEOQDPolySubOperator split(MakeChildTopData(),
                             [&](ZEOTopData* topData) { return CreateSplit(topData, body, longer); });
  // The longer cut may only lead into a hole.
  if (TrySubOperator(split, 50.0, 100.0) != S_OK) return HasBeenInterrupted() ? E_FAIL : S_FALSE;
  // The journals go in only after the last step has worked, so a failed attempt leaves no entries
  // for the plain split. Their order follows the path of the cells: intersected, laid down,
  // extended, split.
  if (intersect) InsertJournalOf(intersect);
  InsertJournalOf(layDown);
  InsertJournalOf(extend);
  InsertJournalOf(split);
  // The wires aren't part of the result.
  if (ZEOKVXJournalList* journal = GetWorkingJournal()) _ToolKit.DeleteReportingBodyCellsFromJournal(longer, *journal);
  SetResult(split.TakeResult());
  return S_OK;
}

// Finds the ends of the laid-down cut inside the body, with the wire of each end. Ends that also lie inside the
// splitter are left out.
void ZEOQDPolySplitShellTopExt::FindOwnEnds(ZEOBody& cut, const LayDown& laid, ZEOListPtrZEOCell& ends,
                                            ZEOListPtrZEODomain& wires) {
  ZEOListPtrZEOCell inside;
  ZEOListPtrZEODomain wiresInside;
  // Fills two lists in step: the wire at a position belongs to the end at the same position.
  laid->IsResultDisconnectingTargetBody(inside, wiresInside);
  std::vector<EndOfCut> floating;
  const bool isWire = _Operands[1]->IsHomogeneous(1);
  // A wire has no faces inside which an end could lie, so the check is only for splitters with
  // faces.
  const bool isToCheck = !isWire && !ZEOQDPolyVariables::ZEOQDPolySplitShell_ForceDecomposeOper;
  if (isToCheck && inside.Size() > 0) FindEndsInside(cut, 1, floating);
  for (int i = 1; i <= inside.Size(); ++i) {
    ZEOMathPoint place;
    ZEOListPtrZEOCell edges;
    static_cast<const ZEOVertex*>(inside[i])->GetPoint(place);
    // Ends are compared by place, since the laid-down cut has other cells than the cut. A vertex
    // with two or more edges is a passage or a branch, not an end.
    if (IsAmong(floating, place) || inside[i]->GetBoundedCells(*laid.GetResult(), edges, 1) > 1) continue;
    ends.Append(inside[i]);
    wires.Append(wiresInside[i]);
  }
}

ZEOQDPolySplitShellTopOper* ZEOQDPolySplitShellTopExt::CreateSplit(ZEOTopData* topData, ZEOBody& body,
                                                                   ZEOBody& splitter) const {
  ZEOQDPolySplitShellTopOper* split =
      ZEOCreatePolySplitShellTopOper(&_PolyFactory, topData, &body, &splitter, options.side);
  if (!split) return nullptr;
  auto& extension = static_cast<ZEOQDPolySplitShellTopExt&>(split->GetPolyOperExtension());
  // Replaces all options at once, including the side given at creation. An option added to the
  // struct later is passed on without a change here.
  extension.options = options;
  extension._LyingOnOperand[1] = _LyingOnOperand[1];
  extension.SetSelectedCells(_FirstSelectedCells, _SecondSelectedCells);
  return split;
}

// Returns the splitter itself if it is polyhedral. An infinite line is cut off beyond the body.
ZEOBody* ZEOQDPolySplitShellTopExt::CopySplitterWire(ZEOQDPolyWorkingObjects& working) {
  ZEOBody* splitter = _Operands[1];
  // The splitter isn't given to the working objects, since it belongs to the caller. The wires
  // made below are.
  if (ZEOTopTools::IsAKVXPolyhedralTopology(splitter)) return splitter;
  ZEOMathLine line;
  ZEOMathBox box;
  ZEOBody* wire = nullptr;
  if (!ZEOTopBodyTools::IsAnInfiniteLinearBody(splitter, line)) {
    ZEOTopData topData(GetSoftwareConfiguration());
    wire = ZEOQDPolyOperUtil::ConvertExactBodyToPolyBody(&_PolyFactory, topData, splitter, ZEOKVXJournal::Modification);
  } else if (_Operands[0]->GetBoundingBox(box) >= 0) {
    if (ZEOQDPolyLinearBodyBuilder(line, box, _PolyFactory, GetSoftwareConfiguration()).Run(wire) < 0) return nullptr;
  }
  return working.Add(wire);
}

HRESULT ZEOQDPolySplitShellTopExt::FailWithoutCut() {
  const bool isPlane = ZEOQDPolyBasicToolKit::IsInfinitePlanarSurface(_Operands[1]);
  return Fail(isPlane ? "TopOpIntHybOpInvalidSplitTrimInput_ERR_7560" : "TopOpInHybOpBodyNotIntersecting_ERR_6601",
              "ZEOTopologicalOperators");
}

// Sets an error that shows the wires along which the splitter ends inside the body, or says that the bodies don't cut
// each other.
HRESULT ZEOQDPolySplitShellTopExt::FailWhereSplitterEnds(bool isUncut) {
  ZEOBody* cut = _Operands[1];
  const bool isWire = cut->IsHomogeneous(1);
  // Has no journal, because this intersection only serves the error and must leave no trace in the
  // operator's journal.
  ZEOQDPolySubOperator intersect(ZEOTopData(GetSoftwareConfiguration()), [&](ZEOTopData* topData) {
    return isWire ? nullptr : ZEOCreatePolyBodyIntersectTopOper(&_PolyFactory, topData, _Operands[0], cut);
  });
  if (intersect) {
    if (RunSubOperator(intersect, 0.0, 5.0) < 0) return E_FAIL;
    cut = intersect.GetResult();
    if (!cut) return FailWithoutCut();
  }
  std::vector<EndOfCut> ends, floating;
  // Either a wire for which the search has no answer, or a splitter that cuts nothing and ends
  // nowhere inside. In both cases there is no place to show.
  if ((FindEndsInside(*cut, 0, ends) == S_FALSE && isWire) || (isUncut && ends.empty())) {
    return Fail("TopOpIntHybOpInvalidSplitTrimInput_ERR_7560", "ZEOTopologicalOperators");
  }
  if (intersect) FindEndsInside(*cut, 1, floating);
  // At such an end the splitter itself goes on, so it isn't the place where the splitter is too
  // short.
  std::erase_if(ends, [&](const EndOfCut& end) { return IsAmong(floating, end.place); });
  // A ring that is cut across only once.
  if (ends.empty() && !isWire) return Fail("TopObInBoolIncompleteSplit_ERR_4500", "ZEOTopologicalObjects");
  return FailWhereCutsEnd("QDPolyInPolyBodySplitShells_ERR_9205", ends);
}

// ---------------------------------------------------------------------------------------------------------------------
// The operator

ZEO_POLY_OPERATOR_SOURCE(ZEOQDPolySplitShellTopOper)

using Oper = ZEOQDPolySplitShellTopOper;

void Oper::SetExtrapolationMode(unsigned char on) { GetExtension().SetExtrapolationMode(on); }
void Oper::SetKeepHalfSpaceMode(unsigned char on) { GetExtension().SetKeepHalfSpaceMode(on); }
void Oper::SetLyingOnMode(unsigned char on) { GetExtension().SetLyingOnMode(on); }
void Oper::SetUntouchedDomainsRemoveMode(unsigned char on) { GetExtension().options.removesUntouchedDomains = on; }
void Oper::SetSelectedCells(ZEOListPtrZEOCell& cellsToRemove, ZEOListPtrZEOCell& cellsToKeep) {
  GetExtension().SetSelectedCells(cellsToRemove, cellsToKeep);
}
void Oper::SetContactThreshold(double threshold) { GetExtension().options.contactThreshold = threshold; }
void Oper::DisableOperandsPersistency() { GetExtension().DisableOperandsPersistency(); }

ZEOQDPolySplitShellTopOper* ZEOCreatePolySplitShellTopOper(ZEOGeoFactory* factory, ZEOTopData* topData, ZEOBody* body,
                                                           ZEOBody* splitter, short side) {
  // The top data may be null, since the configuration is only read from it if it is there.
  if (!factory || !body || !splitter) return nullptr;
  const bool isPolyhedral = ZEOQDPolyArePolyhedral(body), isSplitterPolyhedral = ZEOQDPolyArePolyhedral(splitter);
  // At least one of the two has to be polyhedral. An infinite plane can be split by a polyhedral
  // splitter, but not by another infinite plane.
  if (isSplitterPolyhedral ? !isPolyhedral && !ZEOTopBodyTools::GetInfinitePlanarBodySurface(body) : !isPolyhedral) {
    return nullptr;
  }
  ZEOSoftwareConfiguration* configuration = topData ? topData->GetSoftwareConfiguration() : nullptr;
  // A splitter that isn't polyhedral must be an infinite plane or consist of straight pieces,
  // which CopySplitterWire can turn into a polyhedral wire.
  if (!isSplitterPolyhedral && !ZEOTopBodyTools::GetInfinitePlanarBodySurface(splitter) &&
      !ZEOTopBodyTools::IsBodyPolyLinearCompliant(configuration, splitter)) {
    return nullptr;
  }
  return ZEOQDPolyCreateTopOperator<ZEOQDPolySplitShellTopOper>(factory, topData, *body, *splitter, side);
}

ZEOQDPolySplitShellTopOper* ZEOCreatePolySplitShellWithExtrapolTopOper(ZEOGeoFactory* factory, ZEOTopData* topData,
                                                                       ZEOBody* body, ZEOBody* splitter, short side) {
  return ZEOCreatePolySplitShellTopOper(factory, topData, body, splitter, side);
}

extern "C" ZEO_OPERATORS_API ZEOKVXOperator* ZEOLoadPolySplitShell(ZEOKVXStream& stream, short level, short version) {
  ZEOQDPolyTopLoader loader(stream, level, version);
  auto* loaded = ZEOCreatePolySplitShellTopOper(loader.GetFactory(), &loader.GetTopData(),
                                                loader.GetChangedInput<ZEOBody>(1), loader.GetReadInput<ZEOBody>(1), 0);
  // The splitter and the selected cells share the list of read inputs, and the type tells them
  // apart. All cells go into the first of the two lists here.
  if (loaded) loaded->GetPolyOperExtension().SetSelectedCells(loader.Select<ZEOCell>(loader.GetReadInputs()), {});
  return loader.Finish(loaded);
}
