/*
 * Cuts a body with a relimiter and keeps what lies on one side. The run first settles which body
 * to work on, the caller's or a polyhedral copy, and then chooses a way by the dimensions of both:
 * a split by a plane or shell, a Boolean operation or clipping with a volume, or a test of single
 * points. Most ways run one sub-operator and take over its result and journal. If nothing remains
 * on the wanted side, the run can succeed without a result. A volume cut by a single flat face can
 * be cut by the infinite plane of that face instead.
 */
#include "public/ZEOQDPolyRelimitBodyTopOper.h"

#include <algorithm>

#include "QDPolyBodyServices/ZEOQDPolyCutterSide.h"
#include "ZEOGeometricObjects/ZEOGeoFactory.h"
#include "ZEOGeometricObjects/ZEOGeoPolySurface.h"
#include "ZEOGeometricObjects/ZEOKVXJournal.h"
#include "ZEOGeometricObjects/ZEOSurface.h"
#include "ZEOMathStream/ZEOKVXOutput.h"
#include "ZEOMathematics/ZEOMathBox.h"
#include "ZEOPolyhedralInterfaces/ZEOIPolyMesh.h"
#include "ZEOQDModelInterfaces/ZEOTopology.h"
#include "ZEOTopologicalObjects/ZEOTopTools.h"
#include "boolean/ZEOQDPolyBasicBooleanTopExt.h"
#include "conversion/ZEOQDPolyOperUtil.h"
#include "framework/ZEOQDPolyCreateOperator.h"
#include "framework/ZEOQDPolyDump.h"
#include "framework/ZEOQDPolyLoader.h"
#include "framework/ZEOQDPolySubOperator.h"
#include "public/ZEOQDPolyBodyBooleanTopOper.h"
#include "public/ZEOQDPolySplitShellTopOper.h"
#include "public/ZEOQDPolySplitVolumeTopOper.h"
#include "public/ZEOQDPolySplitWireTopOper.h"

using Oper = ZEOQDPolyRelimitBodyTopOper;

// Builds on the Boolean extension for its operands, tolerance, tool kit and simplification mode.
// Operand 0 is the body, operand 1 the relimiter.
class ZEOQDPolyRelimitBodyTopExt : public ZEOQDPolyBasicBooleanTopExt {
  ZEO_POLY_EXTENSION(ZEOQDPolyRelimitBodyTopExt, "PolyRelimitBody")

  ZEOQDPolyRelimitBodyTopExt(ZEOGeoPolyFactory& factory, const ZEOTopData& topData, ZEOBody& body, ZEOBody& relimiter,
                             short side)
      : ZEOQDPolyBasicBooleanTopExt(factory, topData, body, relimiter, 0), _Side(side) {}

  // Has an effect only if a volume is cut by a shell that isn't an infinite plane.
  void SetRelimitVolByShellMode(int mode) { _ShellMode = mode; }

  int RunOperator() override;
  short GetRecordVersion() const override { return 3; }
  void RequireDefinitionOfInputAndOutputObjects() override;
  void DescribeRecord(ZEOQDPolyRecord& record) override;
  void DumpExt(ZEOKVXOutput& out) override;

 private:
  // A shell that consists of one planar face, and the infinite plane of that face with the orientation of the shell.
  struct FlatShell {
    // The caller's own face, even if the plane was computed from a converted copy, as the journal
    // has to name cells that the caller knows.
    ZEOCell* face = nullptr;
    // Remains null if the relimiter isn't flat or wasn't examined, which is how
    // RelimitVolumeByShell decides. It is registered with the working objects there and must not
    // be used beyond them.
    ZEOBody* plane = nullptr;
  };

  HRESULT PrepareBody(ZEOQDPolyWorkingObjects& working);
  bool IsFarApart() const;
  HRESULT RelimitByVolume(short dimension);
  HRESULT RelimitVolumeByShell(bool isPlane);
  HRESULT SplitByPlaneOf(const FlatShell& shell);
  HRESULT FindFlatShell(FlatShell& flat, ZEOQDPolyWorkingObjects& working);
  HRESULT RelimitVertices();
  HRESULT KeepAllOutside();
  HRESULT KeepDomains(const ZEOListPtrZEODomain& domains);

  // There is no operator for bodies with domains of different dimensions.
  HRESULT FailWithoutOperator() { return Fail("TopOpIntNotImplemented", "ZEOTopologicalOperators"); }

  // Runs the operator, and takes over its result and journal.
  template <class Operator>
  HRESULT Take(ZEOQDPolySubOperator<Operator>& oper) {
    // The creating functions give no operator for operands that they don't take, so this has to
    // come before the first use.
    if (!oper) return FailWithoutOperator();
    // Checked at compile time, because not all operators used with this template need to have the
    // method.
    if constexpr (requires { oper->DisableOperandsPersistency(); }) {
      oper->DisableOperandsPersistency();
    }
    if (RunSubOperator(oper, 0.0, 100.0) < 0) return E_FAIL;
    InsertJournalOf(oper);
    // An operator that succeeds without a result has found nothing on the wanted side. The journal
    // is taken over all the same, as it tells what was deleted.
    if (oper.GetResult()) SetResult(oper.TakeResult());
    return S_OK;
  }

  template <class Operator>
  HRESULT KeepHalfSpace(Operator* (*create)(ZEOGeoFactory*, ZEOTopData*, ZEOBody*, ZEOBody*, short)) {
    ZEOQDPolySubOperator split(MakeChildTopData(), [&](ZEOTopData* topData) {
      return create(&_PolyFactory, topData, _Body, _Operands[1], _Side);
    });
    if (split) split->SetKeepHalfSpaceMode(1);
    return Take(split);
  }

  // Has to be 1 or -1: 1 keeps the inside of a volume or the positive side of a plane, -1 keeps
  // the rest.
  short _Side;
  int _ShellMode = Oper::KeepShell;
  ZEOBody* _Body = nullptr;  // to be relimited in this run: the caller's body, or its polyhedral copy
};

// ---------------------------------------------------------------------------------------------------------------------
// The run

int ZEOQDPolyRelimitBodyTopExt::RunOperator() {
  Clear();
  ZEOQDPolyWorkingObjects working;
  if (PrepareBody(working) < 0) return E_FAIL;
  const ZEOBody& relimiter = *_Operands[1];
  const bool isPlane = ZEOQDPolyBasicToolKit::IsInfinitePlanarSurface(&relimiter);
  const short dimension = _Body->GetDimension();
  // Comes before the cases for planes, since a volume takes this way with planes and other shells
  // alike.
  if (dimension == 3 && relimiter.GetDimension() == 2) return RelimitVolumeByShell(isPlane);
  if (isPlane && dimension == 2) return KeepHalfSpace(ZEOCreatePolySplitShellTopOper);
  if (isPlane && dimension == 1) return KeepHalfSpace(ZEOCreatePolySplitWireTopOper);
  if (isPlane && dimension == 0) return RelimitVertices();
  // What is left needs a volume as relimiter. A wire with a curved shell, for instance, ends here
  // with an error.
  if (relimiter.GetDimension() != 3) return FailWithoutOperator();
  // Only tested for volumes: a plane or shell can separate what lies beyond its own box, while
  // everything outside the box of a finite volume is outside the volume.
  if (IsFarApart()) return KeepAllOutside();
  return RelimitByVolume(dimension);
}

// Converts the body if both are exact. The operators that do the work accept at most one exact body, except those for
// wires and points.
HRESULT ZEOQDPolyRelimitBodyTopExt::PrepareBody(ZEOQDPolyWorkingObjects& working) {
  // Set anew in each run, since it may still point to the copy from an earlier one.
  _Body = _Operands[0];
  if (ZEOQDPolyArePolyhedral(_Body) || ZEOQDPolyArePolyhedral(_Operands[1]) || _Body->GetDimension() <= 1) return S_OK;
  const ZEOTopData topData = MakeChildTopData();
  _Body = ZEOQDPolyOperUtil::GetPolyhedralBody(_PolyFactory, GetSoftwareConfiguration(), *_Body,
                                               ZEOKVXJournal::Modification, topData.GetJournal(), working);
  // Passes on the way from the caller's cells to those of the copy, without which the later
  // entries would start from unknown cells.
  InsertJournal(topData.GetJournal());
  return _Body ? S_OK : E_FAIL;
}

bool ZEOQDPolyRelimitBodyTopExt::IsFarApart() const {
  ZEOMathBox box, other;
  // If a box can't be determined, the bodies don't count as far apart, and the actual operation
  // decides.
  return _Body->GetBoundingBox(box) >= 0 && _Operands[1]->GetBoundingBox(other) >= 0 && !box.IsIntersecting(other);
}

HRESULT ZEOQDPolyRelimitBodyTopExt::RelimitByVolume(short dimension) {
  if (dimension == 0) return RelimitVertices();
  if (dimension == 1) {
    ZEOQDPolySubOperator clip(MakeChildTopData(), [&](ZEOTopData* topData) {
      return ZEOCreatePolyClipWireTopOper(&_PolyFactory, topData, _Body, _Operands[1], _Side);
    });
    return Take(clip);
  }
  ZEOQDPolySubOperator clip(MakeChildTopData(), [&](ZEOTopData* topData) {
    // Keeping the inside is an intersection, keeping the outside a removal. For a volume from 0 to
    // 10 along x and a relimiter from 6 to 20, side 1 leaves 6 to 10 and side -1 leaves 0 to 6.
    // Shells take the clipping operator instead, which gets the side itself.
    const ZEODynBooleanType type = _Side == 1 ? ZEOBoolIntersection : ZEOBoolRemoval;
    return dimension == 3 ? ZEOCreatePolyBooleanTopOper(&_PolyFactory, topData, type, _Body, _Operands[1])
                          : ZEOCreatePolyClippingTopOper(&_PolyFactory, topData, _Side, _Body, _Operands[1]);
  });
  if (clip && !_SimplifMode) clip->DisableSimplifyMode();
  return Take(clip);
}

HRESULT ZEOQDPolyRelimitBodyTopExt::RelimitVolumeByShell(bool isPlane) {
  ZEOQDPolyWorkingObjects working;
  FlatShell flat;
  // An infinite plane needs no replacement, and with KeepShell the shell must stay as it is, so
  // the search is left out for both.
  if (!isPlane && _ShellMode != Oper::KeepShell) {
    if (FindFlatShell(flat, working) < 0) return E_FAIL;
  }
  if (flat.plane && _ShellMode == Oper::ReplaceSinglePlanarShell) return SplitByPlaneOf(flat);

  ZEOQDPolySubOperator split(MakeChildTopData(), [&](ZEOTopData* topData) {
    return ZEOCreatePolySplitVolumeTopOper(&_PolyFactory, topData, _Body, _Operands[1],
                                           _Side == 1 ? ZEOSplitPositiveSideOnly : ZEOSplitNegativeSideOnly);
  });
  if (!split) return FailWithoutOperator();
  split->SetSelectionMode(ZEODynPositionVsPlaneMode);
  if (!_SimplifMode) split->DisableSimplifMode();
  // From here on there is a flat face and a second way. The shell is tried first, as its plane
  // could also cut regions of the volume that the face doesn't reach.
  if (!flat.plane) return Take(split);
  // Take does this for the other operators, but it isn't used here, because it would turn a failed
  // first attempt into a failed run.
  split->DisableOperandsPersistency();
  const HRESULT code = TrySubOperator(split, 0.0, 50.0);
  // Must come before the second attempt, or the work would go on after the user has stopped it.
  if (HasBeenInterrupted()) return E_FAIL;
  // A plane has no border, so it can divide the volume where the face ends inside it. The journal
  // of the first attempt isn't passed on in this case.
  if (code != S_OK || !split->GetCutVolumeDiagnosis()) return SplitByPlaneOf(flat);
  InsertJournalOf(split);
  SetResult(split.TakeResult());
  return S_OK;
}

// In the journal, the new faces come from the planar face, not from its plane.
HRESULT ZEOQDPolyRelimitBodyTopExt::SplitByPlaneOf(const FlatShell& shell) {
  ZEOQDPolySubOperator split(MakeChildTopData(), [&](ZEOTopData* topData) {
    return ZEOCreatePolySplitVolumeTopOper(&_PolyFactory, topData, _Body, shell.plane,
                                           _Side == 1 ? ZEOSplitPositiveSideOnly : ZEOSplitNegativeSideOnly);
  });
  if (!split) return FailWithoutOperator();
  split->SetSelectionMode(ZEODynPositionVsPlaneMode);
  if (!_SimplifMode) split->DisableSimplifMode();
  // The body of the plane has a single face, which takes the place of the relimiter's face during
  // the split.
  ZEOCell* planarFace = shell.plane->GetDomain(1)->GetCell(1);
  // The entry has to exist before the split adds its own. Together they lead from the caller's
  // face through the plane to the new faces, and the deletion below then removes the step in the
  // middle.
  ReportCreation({shell.face}, planarFace);
  const HRESULT code = Take(split);
  // Done even if the split failed, so that the temporary face doesn't stay in the journal.
  ReportDeletion(planarFace);
  return code;
}

// Returns 1 if the relimiter isn't a single planar face. Both exact and polyhedral faces can be planar.
HRESULT ZEOQDPolyRelimitBodyTopExt::FindFlatShell(FlatShell& flat, ZEOQDPolyWorkingObjects& working) {
  const ZEODomain* shell = _Operands[1]->GetNbDomains() == 1 ? _Operands[1]->GetDomain(1) : nullptr;
  // A flat surface made of two faces doesn't count, even if both lie in the same plane.
  if (!shell || shell->GetNbCells() != 1) return S_FALSE;
  ZEOBody* body = ZEOQDPolyOperUtil::GetPolyhedralBody(_PolyFactory, GetSoftwareConfiguration(), *_Operands[1],
                                                       ZEOKVXJournal::Modification, nullptr, working);
  const ZEOListPtrZEOCell faces = body ? body->GetCells(2) : ZEOListPtrZEOCell();
  if (faces.Size() != 1) return E_FAIL;
  const ZEOPolyMeshView mesh = static_cast<const ZEOFace*>(faces[1])->GetPolySurface()->GetMesh()->GetView();
  const ZEOMathPoint origin = mesh.position[mesh.GetVertices(mesh.GetTriangleId(0))[0]];
  ZEOMathVector normal(0, 0, 0);
  for (int k = 0; k < mesh.count; ++k) {
    const auto [a, b, c] = mesh.GetVertices(mesh.GetTriangleId(k));
    // Each cross product is as long as twice the area of its triangle, so large triangles
    // determine the direction and slivers hardly matter. The corners (0,0,0), (2,0,0) and (0,2,0)
    // add (0,0,4), for an area of 2.
    normal = normal + ((mesh.position[b] - mesh.position[a]) ^ (mesh.position[c] - mesh.position[a]));
  }
  // Without a direction there is no plane. This happens if all triangles are degenerate or if
  // their contributions cancel out.
  if (normal.Norm() == 0) return S_FALSE;
  // The order of the corners needn't agree with the orientation of the shell. With the wrong sign,
  // the split would keep the opposite side.
  if (normal * ZEOQDPolyCutterSide(*body, nullptr).GetNormal(origin) < 0) normal = -normal;
  const ZEOMathPlane plane(origin, ZEOMathDirection(normal));
  for (int k = 0; k < mesh.count; ++k) {
    for (const int corner : mesh.GetVertices(mesh.GetTriangleId(k))) {
      // The summed normal is only an average, so each corner has to be checked. A slightly bent
      // face fails here and is then treated as an ordinary shell.
      if (std::abs(plane.GetSignedDistance(mesh.position[corner])) > _Tolerance.GetResolution()) return S_FALSE;
    }
  }
  flat.face = shell->GetCell(1);
  const HRESULT code = _ToolKit.BuildPlanarBody(*_PolyFactory.CreatePlane(plane), flat.plane);
  working.Add(flat.plane);
  return code;
}

// Vertices on the skin or plane count as inside.
HRESULT ZEOQDPolyRelimitBodyTopExt::RelimitVertices() {
  short orientation = 1;
  // The orientation turns the distance to the side of the body of the plane, which can be opposite
  // to the normal of its surface.
  const ZEOPlane* plane = ZEOTopBodyTools::GetInfinitePlanarBodySurface(_Operands[1], &orientation);
  ZEOPolyBody* relimiter = plane ? nullptr : PrepareOperand(1, 0, ReportsModifications);
  if (!plane && !relimiter) return E_FAIL;
  const auto isInside = [&](const ZEOMathPoint& point) {
    // With a resolution of 0.001, a point 0.0005 behind the plane still counts as inside, one
    // 0.002 behind it doesn't. This also holds for side -1, which therefore drops points on the
    // plane.
    return plane ? orientation * plane->GetPlane().GetSignedDistance(point) > -_Tolerance.GetResolution()
                 : _ToolKit.IsPolyBodyEnclosingPoint(*relimiter, point) != S_FALSE;
  };
  ZEOListPtrZEODomain kept;
  ZEOListPtrZEOGeometry deleted;
  for (ZEODomain* domain : _Body->GetDomains()) {
    bool isKept = false;
    for (const ZEOCell* cell : domain->GetCells()) {
      ZEOMathPoint point;
      if (static_cast<const ZEOVertex*>(cell)->GetPoint(point) < 0) return E_FAIL;
      // One vertex on the wanted side is enough to keep the whole domain, as domains aren't
      // divided here.
      isKept |= isInside(point) == (_Side == 1);
    }
    if (isKept) {
      kept.Append(domain);
    } else {
      deleted.Append(ZEOListPtrZEOGeometry(domain->GetCells()));
    }
  }
  ReportDeletion(deleted);
  // If no domain is left, no empty body is created. The deletions reported above are then all that
  // the run delivers.
  return kept.Size() > 0 ? KeepDomains(kept) : S_OK;
}

// The relimiter is far from the body, so all of it lies outside.
HRESULT ZEOQDPolyRelimitBodyTopExt::KeepAllOutside() {
  const ZEOBody& body = *_Body;
  if (_Side == -1) return KeepDomains(body.GetDomains());
  // Reports the faces of volumes and shells, the edges of wires and the vertices of points.
  // Volumes have dimension 3, so the limit of 2 leads to their faces.
  ReportDeletion(body.GetCells(std::min<short>(body.GetDimension(), 2)));
  return S_OK;
}

HRESULT ZEOQDPolyRelimitBodyTopExt::KeepDomains(const ZEOListPtrZEODomain& domains) {
  // A body of its own for the result, so that the caller's body is never handed back as the
  // result, even if all of its domains remain.
  ZEOBody* result = _PolyFactory.CreateBody();
  for (ZEODomain* domain : domains) result->AddDomain(*domain);
  SetResult(result);
  return S_OK;
}

// ---------------------------------------------------------------------------------------------------------------------
// Record and dump

void ZEOQDPolyRelimitBodyTopExt::RequireDefinitionOfInputAndOutputObjects() {
  // The loader relies on this distinction: it finds the relimiter among the read inputs, or as the
  // second changed input if both are volumes.
  const bool areVolumes = _Operands[0]->GetDimension() == 3 && _Operands[1]->GetDimension() == 3;
  AddInputBody(_Operands[0], ZEOChangedInput);
  AddInputBody(_Operands[1], areVolumes ? ZEOChangedInput : ZEOReadInput);
}

void ZEOQDPolyRelimitBodyTopExt::DescribeRecord(ZEOQDPolyRecord& record) {
  record.Version("iVersion", 3);
  record.Short("SideToKeep", _Side);
  record.Short("RelimitVolShellMode", _ShellMode, 2);
  record.Boolean("SimplifMode", _SimplifMode, 3);
}

void ZEOQDPolyRelimitBodyTopExt::DumpExt(ZEOKVXOutput& out) {
  ZEOQDPolyOperTopExt::DumpExt(out);
  ZEOQDPolyDumpHeading(out, 29, "#     ZEOQDPolyRelimitBody     ", GetSoftwareConfiguration());
  for (const ZEOBody* operand : _Operands) out << "  * Operand = " << ZEOQDPolyNameAndTag{operand} << "\n";
  // The order has to match the values of the modes, which serve as indices. Values outside the
  // range are printed as nothing.
  constexpr const char* modes[] = {" KeepShell", " ReplaceSinglePlanarShell", " DoubleTry"};
  out << " Side to Keep for Operand 1 to Relimit = "
      << (_Side == 1    ? " LEFT"
          : _Side == -1 ? " RIGHT"
                        : "")
      << "\n Relimitation Mode of a volume by a shell = "
      << (_ShellMode >= 0 && _ShellMode <= Oper::DoubleTry ? modes[_ShellMode] : "")
      << "\nSimplification Mode = " << ZEOQDPolyTrueFalse(_SimplifMode) << "\n";
}

// ---------------------------------------------------------------------------------------------------------------------
// The operator

ZEO_POLY_OPERATOR_SOURCE(ZEOQDPolyRelimitBodyTopOper)

void Oper::SetRelimitVolByShellMode(int mode) { GetExtension().SetRelimitVolByShellMode(mode); }
void Oper::DisableSimplifMode() { GetExtension().DisableSimplifyMode(); }

ZEOQDPolyRelimitBodyTopOper* ZEOCreatePolyRelimitBodyTopOper(ZEOGeoFactory* factory, ZEOTopData* topData, ZEOBody* body,
                                                             ZEOBody* relimiter, short side) {
  if (!factory || !body || !relimiter) return nullptr;
  // Without top data there is no configuration, and the test for straight bodies gets null.
  ZEOSoftwareConfiguration* configuration = topData ? topData->GetSoftwareConfiguration() : nullptr;
  for (const ZEOBody* operand : {body, relimiter}) {
    // Exact operands are accepted only if they are straight. For a round one the caller gets null
    // instead of an operator that fails later.
    if (!ZEOQDPolyArePolyhedral(operand) && !ZEOTopBodyTools::IsAStraightBody(configuration, operand)) return nullptr;
  }
  auto* created = ZEOQDPolyCreateTopOperator<ZEOQDPolyRelimitBodyTopOper>(factory, topData, *body, *relimiter, side);
  if (created) created->SetPersistencyTransactionMode(0);
  return created;
}

extern "C" ZEO_OPERATORS_API ZEOKVXOperator* ZEOLoadPolyRelimitBody(ZEOKVXStream& stream, short level, short version) {
  ZEOQDPolyTopLoader loader(stream, level, version);
  // The counterpart of the definition of the inputs: one read input is the relimiter, none means
  // that two volumes were recorded as changed inputs. Both places have to be changed together.
  ZEOBody* relimiter =
      loader.GetReadInputs().Size() == 1 ? loader.GetReadInput<ZEOBody>(1) : loader.GetChangedInput<ZEOBody>(2);
  return loader.Finish(ZEOCreatePolyRelimitBodyTopOper(loader.GetFactory(), &loader.GetTopData(),
                                                       loader.GetChangedInput<ZEOBody>(1), relimiter, 1));
}
