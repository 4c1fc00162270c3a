/*
 * Drives the extrusion of a body between two offsets along a direction, and creates, stores,
 * reloads and dumps the operator that does it. A run goes from RunOperator to ExtrudeBody, which
 * checks the body, turns the offsets into translation vectors, has ComputeExtrusion build the
 * result, and then either keeps and journals that result or deletes it. The checks communicate
 * through members, so the coplanarity flag must be set before CheckBody, and CheckOffsetValues
 * must succeed before the construction. `_Options` holds the request as given or read from a
 * record, while `_WorkingOffsets` is the copy that a run uses and may change. Refusals of the body
 * are gathered as anomalies, which become one pending error at the end.
 */
#include "public/ZEOQDPolyLinearExtrusionTopOper.h"

#include <cmath>

#include "ZEOGeometricObjects/ZEOKVXJournal.h"
#include "ZEOMathStream/ZEOKVXOutput.h"
#include "ZEOQDModelInterfaces/ZEOTopology.h"
#include "ZEOQDPolyLinearExtrusionTopExt.h"
#include "ZEOQDPolyObjects/ZEOQDPolyAnomaly.h"
#include "ZEOQDPolyObjects/ZEOQDPolyTrace.h"
#include "ZEOTopologicalObjects/ZEOCloneManager.h"
#include "framework/ZEOQDPolyCreateOperator.h"
#include "framework/ZEOQDPolyDump.h"
#include "framework/ZEOQDPolyLoader.h"
#include "framework/ZEOQDPolyRecord.h"

using Ext = ZEOQDPolyLinearExtrusionTopExt;

// `_WorkingOffsets` is declared before `_Options`, so it is already filled when it initializes the
// offsets there. Changing the order of the members would copy indeterminate values.
Ext::ZEOQDPolyLinearExtrusionTopExt(ZEOGeoPolyFactory& factory, const ZEOTopData& topData, ZEOBody& body,
                                    const ZEOMathDirection& direction, const double offsets[2])
    : ZEOQDPolyOperTopExt(factory, topData),
      _InputBody(body),
      _WorkingOffsets{offsets[0], offsets[1]},
      _Options{std::nullopt, direction, _WorkingOffsets} {}

Ext::ZEOQDPolyLinearExtrusionTopExt(ZEOGeoPolyFactory& factory, const ZEOTopData& topData, ZEOBody& body,
                                    const ZEOMathPlane& plane, const double offsets[2])
    : ZEOQDPolyOperTopExt(factory, topData),
      _InputBody(body),
      _WorkingOffsets{offsets[0], offsets[1]},
      _Options{plane, plane.GetNormal(), _WorkingOffsets} {}

Ext::~ZEOQDPolyLinearExtrusionTopExt() { ZEOQDPolyAnomaly::ReleaseList(_Anomalies); }

// ---------------------------------------------------------------------------------------------------------------------
// The run

int Ext::RunOperator() {
  const ZEOQDPolyTraceBlock block("%s", "ZEOQDPolyLinearExtrusionTopExt::RunOperator");
  // Also makes a second run possible on the same operator: infos, anomalies and changed working
  // offsets of the previous run would otherwise carry over.
  Clear();
  ZEOBody* result = ExtrudeBody(_InputBody);
  SetResult(result);
  return result ? S_OK : E_FAIL;
}

void Ext::Clear() {
  ZEOQDPolyOperTopExt::Clear();
  // DescribeRecord reads into `_Options` only, so this is also where offsets from a record reach
  // the run.
  _WorkingOffsets = _Options.offsets;
  _VtxInfos.clear();
  _EdgeInfos.clear();
  _FaceInfos.clear();
  _InnerInfos.clear();
  _VtxInfoOf.RemoveAll();
  _ZEOPlaneDirAndTopo = nullptr;
  _Made.RemoveAll();
  ZEOQDPolyAnomaly::ReleaseList(_Anomalies);
}

ZEOBody* Ext::ExtrudeBody(ZEOBody& body) {
  ZEOBody* result = nullptr;
  // CheckBody reads this flag, so it must be computed first.
  _IsCoplanarBody = CheckCoplanarDirAndTopo(body);
  if (CheckBody(body)) {
    if (CheckOffsetValues() < 0) {
      Fail("QDPolyInPolyLinearExtrusionInvalidValues_ERR_9235");
      return nullptr;
    }
    try {
      // A progression value of E_FAIL abandons the run. The result is then null without an
      // anomaly, so no error is built below.
      if (SetProgressionValue(20) != E_FAIL) result = ComputeExtrusion(body);
      if (result && (SetProgressionValue(40) == E_FAIL || IsResultSelfIntersecting(body, *result))) result = nullptr;
    } catch (...) {
      // ExtrudeBody is the owner of the unfinished objects until it returns, so they are deleted
      // before the exception goes on.
      KeepOnly(nullptr);
      throw;
    }
  }
  // Comes after the intersection test, since a rejected result is null by now and gets deleted
  // with the rest.
  KeepOnly(result);
  if (result) {
    ReportJournal();
  } else if (_Anomalies.Size() > 0) {
    QDPOLYTRA("%s : _Anomalies.Size() %d\n", "ZEOQDPolyLinearExtrusionTopExt::ErrorManagement", _Anomalies.Size());
    ZEOError* error = nullptr;
    ZEOQDPolyAnomaly::BuildError(_Anomalies, GetSoftwareConfiguration(), "QDPolyInPolyBodyLinearExtrusion_ERR_9208",
                                 ZEOString(), error);
    SetPendingError(error);
  }
  return result;
}

// Deletes everything else that was made.
void Ext::KeepOnly(ZEOBody* result) {
  for (auto& copy : _CopyOperators) copy.reset();
  // Releasing first takes the result out of the working objects; RemoveAll would otherwise delete
  // it too.
  _Made.Release(result);
  _Made.RemoveAll();
}

void Ext::AddAnomaly(int description, ZEOTopology* offender) {
  // The anomaly names the input body even if ExtrudeBody was given another one. The offender is
  // null when the body as a whole is refused.
  _Anomalies.Append(ZEOQDPolyAnomaly::Offense(&_InputBody, offender, nullptr, 0, description));
}

bool Ext::CheckBody(ZEOBody& body) {
  // Starts above every accepted dimension, so a value left unset is refused as volumic.
  short dimension = 4;
  unsigned char isHomogeneous = 0, isManifold = 0;
  ZEOListPtrZEOCell nonManifoldCells;
  body.GetHighestDimension(dimension, isHomogeneous, &isManifold, &nonManifoldCells);
  if (dimension > 2) {
    QDPOLYTRA("E_FAIL : Volumic body\n");
    AddAnomaly(ZEOQDPolyAnomaly::NotExtrudable, nullptr);
  } else if (dimension == 2 && _IsCoplanarBody) {
    QDPOLYTRA("E_FAIL : Surfacic coplanar body\n");
    AddAnomaly(ZEOQDPolyAnomaly::ParallelToDirection, nullptr);
  } else if (!isManifold && _IsCoplanarBody) {
    QDPOLYTRA("E_FAIL : Non manifold coplanar wire body\n");
    AddAnomaly(ZEOQDPolyAnomaly::CoplanarWire, nullptr);
  } else if (!isManifold) {
    // Reached by wires and shells that aren't coplanar with the direction. For example, three
    // wires that share a vertex pass, but an edge reported as non manifold adds an anomaly, one
    // per such edge.
    for (ZEOCell* cell : nonManifoldCells) {
      if (cell->GetDimension() == 0) continue;  // wires may meet
      QDPOLYTRA("E_FAIL : Non manifold surfacic body\n");
      AddAnomaly(ZEOQDPolyAnomaly::NotExtrudable, cell);
    }
  }
  // Tests the whole list, so an anomaly added earlier in the run also stops the extrusion.
  return _Anomalies.Size() == 0;
}

HRESULT Ext::CheckOffsetValues() {
  const ZEOQDPolyTraceBlock block("%s", "ZEOQDPolyLinearExtrusionTopExt::CheckOffsetValues");
  const double epsilon = _Tolerance.EpsgForLengthTest();
  bool isMoved = false;
  for (int k = 0; k < 2; ++k) {
    const bool isZero = std::fabs(_WorkingOffsets[k]) < epsilon;
    // An offset below the tolerance gives an exact null vector, so that copy isn't moved by a tiny
    // amount. Offsets 0 and 10 give a null vector and 10 times the direction.
    _TranslationVectors[k] = isZero ? ZEOMathVector() : _WorkingOffsets[k] * _Options.direction;
    isMoved = isMoved || !isZero;
  }
  const double height = _WorkingOffsets[1] - _WorkingOffsets[0];
  // The height uses the offsets as given, not the vectors. Offsets 5 and 5 move both copies but
  // have height 0, so they fail.
  const bool isPossible = std::fabs(height) >= epsilon + _Tolerance.ResolutionForLengthTest() &&
                          std::fabs(height) <= 2 * _Tolerance.ModelSize();
  // `isMoved` isn't redundant: offsets of -0.9 and 0.9 epsilon differ by 1.8 epsilon, which can
  // pass the height test although both vectors are null.
  if (!isMoved || !isPossible) return E_FAIL;
  // Offsets 10 and 0 give height -10, hence orientation -1 and a bottom-to-top vector opposite to
  // the direction: copy 0 is still the bottom.
  _OffsetOrientation = height > 0 ? 1 : -1;
  _BottomToTopVector = _OffsetOrientation * _Options.direction;
  return S_OK;
}

// The journal distinguishes the copies by their numbers, from 1. Vertices between faces aren't reported.
void Ext::ReportJournal() {
  ZEOKVXJournalList* journal = GetWorkingJournal();
  if (!journal) return;
  // Takes the images as auto because the infos hold arrays of different cell types.
  const auto reportCopies = [&](ZEOCell* source, const auto& images) {
    for (int copy = 0; copy < 2; ++copy) {
      journal->ReportCreation({source}, images[copy], new ZEOKVXJournalInfo(copy + 1));
    }
  };
  for (const VtxInfo& info : _VtxInfos) {
    // In a wire of two edges, the middle vertex has 2 and is skipped, while each end has 1 and
    // reports its connecting edge. An isolated vertex has 0 and also reports its two copies, as no
    // edge accounts for them.
    if (info.nbEdges > 1) continue;
    journal->ReportCreation({info.vertex}, info.connectingEdge);
    if (info.nbEdges == 0) reportCopies(info.vertex, info.images);
  }
  for (const EdgeInfo& info : _EdgeInfos) {
    journal->ReportCreation({info.edge}, info.face);
    // For a border edge only the side face is reported; its copies bound the copied faces.
    if (!info.isBorder) reportCopies(info.edge, info.images);
  }
  for (const FaceInfo& info : _FaceInfos) reportCopies(info.face, info.images);
  for (const InnerInfo& info : _InnerInfos) reportCopies(info.cell, info.images);
}

// ---------------------------------------------------------------------------------------------------------------------
// Record and dump

void Ext::RequireDefinitionOfInputAndOutputObjects() {
  AddInputBody(&_InputBody, ZEOReadInput);
  // Absent targets leave no gap: a lone second target becomes input 2, not 3. The position
  // therefore doesn't tell the side, and the flags stored by DescribeRecord are needed.
  for (ZEOBody* target : GetTargetBodies()) {
    if (target) AddInputBody(target, ZEOReadInput);
  }
}

void Ext::DescribeRecord(ZEOQDPolyRecord& record) {
  // These are references, so reading a record changes `_Options` itself. The same calls serve
  // reading and writing, and their order is the layout of the record.
  auto& [plane, direction, offsets] = _Options;
  short version = 1;
  record.Short("iVersion", version);
  record.Require(version == 1);
  // Records of version 1 have no such inputs, so asking for them would misplace all that follows.
  if (record.GetVersion() >= 2) DescribePolyInputs(record);
  if (record.Optional("InputBodyIsPlanar", plane)) {
    record.Plane("InputBodyPlane", *plane);
    // The direction isn't stored beside a plane, so it must be derived again to stay equal to the
    // normal.
    direction = plane->GetNormal();
  } else {
    // The coordinates pass through local copies, from which the direction is rebuilt only on
    // reading.
    double coordinates[] = {direction.GetX(), direction.GetY(), direction.GetZ()};
    record.Double("ProjectDirectionX", coordinates[0]);
    record.Double("ProjectDirectionY", coordinates[1]);
    record.Double("ProjectDirectionZ", coordinates[2]);
    if (record.IsReading()) direction = ZEOMathDirection(coordinates[0], coordinates[1], coordinates[2]);
  }
  if (!record.IsLookingThrough()) {  // the run has its own error for wrong offsets
    record.Length("OffsetValueMin", offsets[0]);
    record.Length("OffsetValueMax", offsets[1]);
  }
  const std::array<ZEOBody*, 2> targets = GetTargetBodies();
  std::array<bool, 2> hasTarget{targets[0] != nullptr, targets[1] != nullptr};
  record.Boolean("(WithTargetBody[0]", hasTarget[0], 2);
  record.Boolean("(WithTargetBody[1]", hasTarget[1], 2);
  // Without an override, SetTargetSides accepts only a record that has no target on either side.
  if (record.IsReading()) record.Require(SetTargetSides(hasTarget));
}

void Ext::DumpExt(ZEOKVXOutput& out) {
  ZEOQDPolyOperTopExt::DumpExt(out);
  ZEOQDPolyDumpHeading(out, 34, "#     ZEOQDPolyLinearExtrusion      ", GetSoftwareConfiguration());
  short dimension = 4;
  unsigned char isHomogeneous = 0, isManifold = 0;
  _InputBody.GetHighestDimension(dimension, isHomogeneous, &isManifold);
  out << "  * Body To Extrude  = " << ZEOQDPolyNameAndTag{&_InputBody} << "\n  CellsMaxDim " << dimension
      << " HomogeneousBody " << ZEOQDPolyTrueFalse(isHomogeneous) << " IsLocallyManifold "
      << ZEOQDPolyTrueFalse(isManifold) << "\n";
  if (_Options.plane) out << "  Input Body Plane  = " << *_Options.plane << "\n";
  // Shows the requested offsets, which can differ from the working ones after a run.
  out << "  Extrusion Direction = " << _Options.direction << "\n  Offset value min = " << kvxsetw(12)
      << _Options.offsets[0] << "  Offset value max = " << kvxsetw(12) << _Options.offsets[1] << "\n\n";
  const std::array<ZEOBody*, 2> targets = GetTargetBodies();
  if (targets[0]) out << "  * Target Body min  = " << ZEOQDPolyNameAndTag{targets[0]} << "\n";
  if (targets[1]) out << "  * Target Body max  = " << ZEOQDPolyNameAndTag{targets[1]} << "\n";
}

// ---------------------------------------------------------------------------------------------------------------------
// The operator

ZEO_POLY_OPERATOR_SOURCE(ZEOQDPolyLinearExtrusionTopOper)

ZEOQDPolyLinearExtrusionTopOper* ZEOCreatePolyLinearExtrusionTopOper(ZEOGeoFactory* factory, ZEOTopData* topData,
                                                                     ZEOBody* body, const ZEOMathDirection& direction,
                                                                     const double offsets[2]) {
  // Gives null instead of an operator for a body that isn't polyhedral, so callers must test the
  // result.
  if (!ZEOQDPolyArePolyhedral(body)) return nullptr;
  return ZEOQDPolyCreateTopOperator<ZEOQDPolyLinearExtrusionTopOper>(factory, topData, *body, direction, offsets);
}

ZEOQDPolyLinearExtrusionTopOper* ZEOCreatePolyLinearExtrusionTopOper(ZEOGeoFactory* factory, ZEOTopData* topData,
                                                                     ZEOBody* body, const ZEOMathPlane& plane,
                                                                     const double offsets[2]) {
  if (!ZEOQDPolyArePolyhedral(body)) return nullptr;
  return ZEOQDPolyCreateTopOperator<ZEOQDPolyLinearExtrusionTopOper>(factory, topData, *body, plane, offsets);
}

extern "C" ZEO_OPERATORS_API ZEOKVXOperator* ZEOLoadPolyLinearExtrusion(ZEOKVXStream& stream, short level,
                                                                        short version) {
  ZEOQDPolyTopLoader loader(stream, level, version);
  // The null offsets and the default direction are only placeholders: CheckOffsetValues would
  // refuse such offsets, so the record has to replace them before a run.
  const double offsets[2] = {};
  // Input 1 is the body to extrude; the targets follow in the order in which
  // RequireDefinitionOfInputAndOutputObjects adds them.
  ZEOBody* const targets[2] = {loader.GetReadInput<ZEOBody>(2), loader.GetReadInput<ZEOBody>(3)};
  return loader.Finish(ZEOCreatePolyLinearExtrusionUpToTopOper(loader.GetFactory(), &loader.GetTopData(),
                                                               loader.GetReadInput<ZEOBody>(1), ZEOMathDirection(),
                                                               offsets, targets));
}
