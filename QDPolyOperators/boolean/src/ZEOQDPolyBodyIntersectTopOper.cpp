/*
 * Intersects two polyhedral bodies, and has a shorter way for the case that one of them is an
 * infinite plane. RunOperator looks for such a plane and lets CutByPlane section the other body;
 * S_FALSE from there means that the general arrangement is needed. IntersectPolyBodies and
 * Intersect do that general work, on both bodies or on the first body and a list of parts. An
 * empty intersection is a success without a result, so callers must expect a null result after
 * S_OK. The public operator at the end just forwards its options to this extension.
 */
#include "public/ZEOQDPolyBodyIntersectTopOper.h"

#include <algorithm>
#include <vector>

#include "ZEOGeometricObjects/ZEOSurface.h"
#include "ZEOMathStream/ZEOKVXOutput.h"
#include "ZEOPolyhedralBodyOperators/ZEOPolyBodyIntersect.h"
#include "ZEOPolyhedralObjects/ZEOPolyBody.h"
#include "ZEOQDModelInterfaces/ZEOTopology.h"
#include "ZEOQDPolyBodyIntersectTopExt.h"
#include "ZEOTopologicalObjects/ZEOTopTools.h"
#include "framework/ZEOQDPolyCreateOperator.h"
#include "framework/ZEOQDPolyDump.h"
#include "framework/ZEOQDPolyLoader.h"
#include "framework/ZEOQDPolyRecord.h"
#include "framework/ZEOQDPolyVariables.h"
#include "planar/ZEOQDPolyPlaneSectionEngine.h"

// ---------------------------------------------------------------------------------------------------------------------
// The run

void ZEOQDPolyBodyIntersectTopExt::ManageVersioning() {
  ZEOQDPolyBasicBooleanTopExt::ManageVersioning();
  // Only ever switches the section on, so a request made through EnablePolyPlanarSection survives
  // at older levels.
  if (CheckVersioningLevel(ZEOKVXVersionLevel_ZEOQDPolyIntersect_PlanarSection)) _PolyPlanarSection = 1;
  _VersioningHelp.ForceUpdateActivationStatus(ZEOQDPolyVariables::ZEOQDPolyIntersect_PlanarSection, _PolyPlanarSection);
}

int ZEOQDPolyBodyIntersectTopExt::RunOperator() {
  Clear();
  // The first infinite plane decides, as the loop body returns once it has found one. If both
  // operands are planes, the second is not examined.
  for (const int operand : {0, 1}) {
    short orientation = 1;
    ZEOPlane* plane = ZEOTopBodyTools::GetInfinitePlanarBodySurface(_Operands[operand], &orientation);
    if (!plane) continue;
    SetReferencePlanarSurface(*plane);
    const ZEOBody& other = *_Operands[1 - operand];
    // Wires and bodies of mixed dimension don't qualify and take the general way.
    const bool isSection = _PolyPlanarSection && (other.IsHomogeneous(2) || other.IsHomogeneous(3)) &&
                           ZEOTopTools::IsAKVXPolyhedralTopology(&other);
    // S_FALSE stands both for a section that wasn't tried and for one that the engine gave up.
    const HRESULT code = isSection ? CutByPlane(operand, *plane, orientation) : S_FALSE;
    // A required section turns into a failure here instead of falling back. If neither operand is
    // an infinite plane, the requirement has no effect.
    return code != S_FALSE ? code : _IsSectionRequired ? E_FAIL : IntersectPolyBodies();
  }
  return IntersectPolyBodies();
}

// Lines only lie on faces near the other body, so the other faces can be left out.
HRESULT ZEOQDPolyBodyIntersectTopExt::IntersectPolyBodies() {
  // The fast path is given exactly two bodies and would know nothing of the parts or of a search
  // for points.
  if (_Parts.Size() > 0 || _HasPointsAlone) return Intersect();
  // The larger of the two tolerances decides what counts as near: 0.001 and 0.01 give 0.01.
  const double tolerance = std::max(_OverlayOptions.GetEffectiveTolerance(), GetOverlayTolerance());
  return RunFastPathFirst({.body = *_Operands[0], .isOnlyRead = true}, {.body = *_Operands[1], .isOnlyRead = true},
                          tolerance, [this] { return Intersect(); });
}

HRESULT ZEOQDPolyBodyIntersectTopExt::Intersect() {
  Clear();
  if (AreApart()) return S_OK;
  std::vector<ZEOPolyBody*> operands{PrepareOperand(0, 0, 0)};
  // The parts take the place of the second body, so it isn't prepared as well.
  if (_Parts.Size() == 0) operands.push_back(PrepareOperand(1, 0, 0));
  for (ZEOBody* part : _Parts) {
    ZEOQDPolyOperBodyJournal* journal = nullptr;
    // The new null entry is filled in through the reference. It is used only during this call, so
    // later growth of the vector does no harm.
    PreparePolyBodyOperand(*part, 0, 0, operands.emplace_back(), journal);
  }
  // A missing operand is an error only if one is pending; otherwise there is nothing to intersect,
  // and the result stays empty.
  if (std::ranges::count(operands, nullptr) > 0) return GetPendingError() ? E_FAIL : S_OK;

  ZEOPolyBodyIntersect intersect(GetOverlayTolerance());
  intersect.SetOptions(_OverlayOptions);
  if (_HasPointsAlone) intersect.FindPoints(_HasEndsAlongWires);
  // The first body must remain the first operand, since FindPoints looks for points on its wires.
  for (ZEOPolyBody* operand : operands) intersect.AddOperand(operand);
  if (RunAlgorithm(intersect) < 0) return E_FAIL;
  ZEORef<ZEOPolyBody> polyResult;
  if (intersect.GetResult(polyResult.Out(), &_Observer) < 0) return FailOnOperands();
  // No body from the algorithm means an empty intersection, which is S_OK.
  return polyResult && BuildAndSetResult(*polyResult, NoSide) < 0 ? E_FAIL : S_OK;
}

HRESULT ZEOQDPolyBodyIntersectTopExt::CutByPlane(int operand, ZEOPlane& plane, short orientation) {
  const ZEOQDPolyTimedComputation timed("PlanarRun");
  // The product of the normals changes its sign with their order.
  const bool isAlong = (_IsADirectAxisSystem != 0) == (operand == 0);
  // With the direct axis system off, a plane that is operand 0 passes on the reversed orientation
  // and one that is operand 1 passes it unchanged; switching it on swaps the two.
  ZEOQDPolyPlaneSectionEngine section(_PolyFactory, *_Operands[1 - operand], GetSoftwareConfiguration(),
                                      plane.GetPlane(), static_cast<short>(isAlong ? orientation : -orientation));
  section.SetReferenceFace(ZEOKVXCast<ZEOFace>(_Operands[operand]->GetDomain(1)->GetCell(1)));
  if (_IsSectionRequired) section.RequireLinesAlone();
  section.SetPart(_PartForSections);
  // The section writes to a journal of its own, which is inserted only after S_FALSE is ruled out.
  // The arrangement thus doesn't find entries of an abandoned section.
  const ZEOTopData topData = MakeChildTopData();
  section.SetJournal(topData.GetJournal());
  HRESULT code = section.Run();
  if (code == S_FALSE) return S_FALSE;
  InsertJournal(topData.GetJournal());
  ZEOQDPolyWorkingObjects working;
  // The section stays with the working objects until the consistency check has passed, so a
  // failure there sets no result.
  ZEOBody* result = code >= 0 ? working.Add(section.TakeResult()) : nullptr;
  if (result) {
    ZEOBody* final = nullptr;
    code = CheckLayDownConsistency(*result, final);
    if (code >= 0) SetResult(working.Release(final));
  }
  // Positive codes are folded into S_OK. An S_FALSE from the consistency check would otherwise
  // make RunOperator start the arrangement.
  return code < 0 ? E_FAIL : S_OK;
}

// ---------------------------------------------------------------------------------------------------------------------
// Record and dump

void ZEOQDPolyBodyIntersectTopExt::RequireDefinitionOfInputAndOutputObjects() {
  for (ZEOBody* operand : _Operands) AddInputBody(operand, ZEOReadInput);
}

// The last number of an entry is the version that introduced it, so a record of version 4 has
// neither of the last two. Parts, point search and the required section aren't recorded.
void ZEOQDPolyBodyIntersectTopExt::DescribeRecord(ZEOQDPolyRecord& record) {
  record.Version("iVersion", 6);
  record.Boolean("_IsADirectAxisSystem", _IsADirectAxisSystem, 2);
  record.Boolean("ExtrapolOperand0", _ExtrapolOperand[0], 3);
  record.Boolean("ExtrapolOperand1", _ExtrapolOperand[1], 3);
  record.Boolean("LyingOnOperand0", _LyingOnOperand[0], 3);
  record.Boolean("LyingOnOperand1", _LyingOnOperand[1], 3);
  record.Switch("_PlanarModelingRequest", _PlanarModelingRequest, 4);
  record.Boolean("_AuthorizeNotReadyBody", _AuthorizeNotReadyBody, 5);
  record.Boolean("_PolyPlanarSection", _PolyPlanarSection, 6);
}

void ZEOQDPolyBodyIntersectTopExt::DumpExt(ZEOKVXOutput& out) {
  const auto yesNo = [](bool value) { return value ? " TRUE " : " FALSE "; };
  ZEOQDPolyDumpTitle(out, 32, "#     ZEOQDPolyBodyIntersect      ");
  out << " Specification of Direct Axis System (N1, N2, Tw) : " << ZEOQDPolyTrueFalse(_IsADirectAxisSystem) << "\n\n";
  for (const int operand : {0, 1}) {
    // Counted from 0, unlike in the setters: operand #0 here is operand 1 of SetLyingOnOperand.
    out << " Specification for operand #" << kvxsetw(1) << operand
        << "  : \n Extrapolation = " << yesNo(_ExtrapolOperand[operand])
        << "\n LyingOnMode  = " << yesNo(_LyingOnOperand[operand]) << "\n\n";
  }
  DumpPlanarModeling(out);
  out << " Authorize non body ready : " << yesNo(_AuthorizeNotReadyBody)
      << "\n\n Enable the Poly Planar Section : " << yesNo(_PolyPlanarSection) << "\n\n";
  ZEOQDPolyBasicBooleanTopExt::DumpExt(out);
  out << "\n";
}

// ---------------------------------------------------------------------------------------------------------------------
// The operator

ZEO_POLY_OPERATOR_SOURCE(ZEOQDPolyBodyIntersectTopOper)

using Oper = ZEOQDPolyBodyIntersectTopOper;

void Oper::SetDirectAxisSystem(unsigned char on) { GetExtension().SetDirectAxisSystem(on); }
// Operand numbers other than 1 and 2 are ignored without an error, here and for the extrapolation.
void Oper::SetLyingOnOperand(unsigned char on, int operand) { GetExtension().SetLyingOnOperand(on, operand); }
void Oper::SetExtrapolOnOperand(unsigned char on, int operand) { GetExtension().SetExtrapolOnOperand(on, operand); }
void Oper::EnablePlanarModeling() { GetExtension().EnablePlanarModeling(); }
void Oper::AuthorizeNotReadyBody() { GetExtension().AuthorizeNotReadyBody(1); }
void Oper::EnablePolyPlanarSection() { GetExtension().EnablePolyPlanarSection(); }

ZEOQDPolyBodyIntersectTopOper* ZEOCreatePolyBodyIntersectTopOper(ZEOGeoFactory* factory, ZEOTopData* topData,
                                                                 ZEOBody* first, ZEOBody* second) {
  // Has to precede the dereferencing of both bodies below.
  if (!ZEOQDPolyBasicBooleanTopExt::AreOperands(topData, first, second)) return nullptr;
  return ZEOQDPolyCreateTopOperator<ZEOQDPolyBodyIntersectTopOper>(factory, topData, *first, *second);
}

extern "C" ZEO_OPERATORS_API ZEOKVXOperator* ZEOLoadPolyBodyIntersect(ZEOKVXStream& stream, short level,
                                                                      short version) {
  ZEOQDPolyTopLoader loader(stream, level, version);
  const ZEOListPtrZEOBody operands = loader.Select<ZEOBody>(loader.GetReadInputs());
  // Fewer or more than two bodies among the inputs can't be matched to the operands. The list
  // counts from 1, and its order decides which body is first.
  if (operands.Size() != 2) return nullptr;
  return loader.Finish(
      ZEOCreatePolyBodyIntersectTopOper(loader.GetFactory(), &loader.GetTopData(), operands[1], operands[2]));
}
