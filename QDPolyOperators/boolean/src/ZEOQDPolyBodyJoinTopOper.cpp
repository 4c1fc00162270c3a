/*
 * Joins polyhedral bodies along their borders into one body and, on request, turns closed shells
 * into volumes. The run prepares a mesh for each operand and joins these; if the outcome isn't
 * ready to become a body, it tries a combination that also cuts faces where borders of others meet
 * them. The closedness is then checked, the body built, the shells that are left filled and
 * overlapping solids refused. A single operand without loose parts skips the join.
 * `_IsResultClosed` links the steps: it is reset at the start, set by the check of closedness and
 * read through `GetVolumicMode`, so the check has to precede the building.
 */
#include "public/ZEOQDPolyBodyJoinTopOper.h"

#include <algorithm>
#include <cmath>
#include <set>
#include <tuple>
#include <vector>

#include "QDPolyBodyServices/ZEOQDPolyDomainNesting.h"
#include "QDPolyBodyServices/ZEOQDPolyShellsOfVolumes.h"
#include "ZEOGeometricObjects/ZEOGeoFactory.h"
#include "ZEOGeometricObjects/ZEOGeoPolySurface.h"
#include "ZEOGeometricObjects/ZEOObjectNumbers.h"
#include "ZEOMathStream/ZEOKVXOutput.h"
#include "ZEOPolyhedralBodyOperators/ZEOPolyBodyArea.h"
#include "ZEOPolyhedralBodyOperators/ZEOPolyBodyNaryCombine.h"
#include "ZEOPolyhedralBodyOperators/ZEOPolyBodyNaryJoin.h"
#include "ZEOPolyhedralBodyOperators/ZEOPolyBodyVolume.h"
#include "ZEOPolyhedralBodyOperators/ZEOPolyIsZEOBodyReady.h"
#include "ZEOPolyhedralBodyOperators/ZEOPolyMeetingFinder.h"
#include "ZEOPolyhedralInterfaces/ZEOIPolyMesh.h"
#include "ZEOPolyhedralMathematics/ZEOBoxTree.h"
#include "ZEOPolyhedralObjects/ZEOPolyBody.h"
#include "ZEOPolyhedralObjects/ZEOPolyBodyAttributes.h"
#include "ZEOPolyhedralObjects/ZEOPolyBodyIterators.h"
#include "ZEOPolyhedralObjects/ZEOPolyBodyOperandCellIterator.h"
#include "ZEOQDModelInterfaces/ZEOTopology.h"
#include "ZEOQDPolyBodyJoinDBTopExt.h"
#include "ZEOQDPolyObjects/ZEOQDPolyAnomaly.h"
#include "ZEOTopologicalObjects/ZEOLowerUses.h"
#include "framework/ZEOQDPolyCreateOperator.h"
#include "framework/ZEOQDPolyDump.h"
#include "framework/ZEOQDPolyLoader.h"
#include "framework/ZEOQDPolyRecord.h"
#include "framework/ZEOQDPolySubOperator.h"
#include "framework/ZEOQDPolyVariables.h"
#include "framework/ZEOQDPolyWorkingObjects.h"
#include "public/ZEOQDPoly3DPartitionTopOper.h"
#include "public/ZEOQDPolyBodyCloseTopOper.h"
#include "public/ZEOQDPolyMassProperties3DGeoOper.h"

using Ext = ZEOQDPolyBodyJoinTopExt;

namespace {

constexpr const char* JoinFailed = "QDPolyInPolyBodyJoin_ERR_9203";

bool IsShell(const ZEODomain* domain) { return domain->GetDimension() == 2; }

// Only shells count. The domains of volumes are passed over, so a body of solids alone gives 0.
int CountOpenShells(const ZEOBody& body) {
  return static_cast<int>(std::ranges::count_if(body.GetDomains(), [](const ZEODomain* domain) {
    return IsShell(domain) && !static_cast<const ZEOShell*>(domain)->IsClosed();
  }));
}

// Returns whether an edge has more than two faces, as where solids touch along an edge. If these faces come in several
// open shells, the edge lies inside some of them.
bool DoShellsBranch(const ZEOListPtrZEOBody& bodies) {
  // Shared by the bodies, so faces of different operands add up if they use the same edge. The
  // third use of an edge makes the count 3 and the answer true.
  ZEOObjectNumbers nbFaces;
  bool doBranch = false;
  for (const ZEOBody* body : bodies) {
    // Bodies without open shells add nothing to the counts, even if their solids touch along an
    // edge.
    if (CountOpenShells(*body) == 0) continue;
    for (const ZEODomain* shell : body->GetDomains(2)) {
      ZEOForEachLowerUse(*shell, [&](const ZEOCell& edge, int, const ZEOCell&) { doBranch |= ++nbFaces[edge] > 2; });
    }
  }
  return doBranch;
}

// Returns whether the body has parts that have to be joined like separate operands.
bool HasLooseParts(const ZEOBody& body) {
  // Two open shells are loose parts, and so is a shell beside a volume. Several closed shells
  // without a volume aren't.
  return CountOpenShells(body) > 1 || (body.GetDimension() == 3 && std::ranges::any_of(body.GetDomains(), IsShell));
}

// Returns whether solids occupy the same space: solids that share triangles should lie on different sides of them.
bool AreSolidsInEachOther(const ZEOBody& body) {
  // Holds the sides of triangles that a solid already fills. The key names the mesh data, the
  // first triangle and the number of triangles, so that two faces on the same triangles give the
  // same key.
  std::set<std::tuple<const void*, const void*, int, int, int>> taken;
  return std::ranges::any_of(body.GetCells(2), [&](const ZEOCell* face) {
    short sides[2] = {}, onSurface = 1;
    const int number = face->GetBoundedTopObjects(&body, nullptr, sides, 2);
    const ZEOPolyMeshView mesh = static_cast<const ZEOFace*>(face)->GetPolySurface(&onSurface)->GetMesh()->GetView();
    // Makes sides comparable between faces that use the same triangles in opposite directions.
    // With `onSurface` 1, side 1 of a flipped mesh becomes -1, the same as side -1 of an unflipped
    // one.
    const int sense = mesh.flipped ? -onSurface : onSurface;
    const auto isTaken = [&](short side) {
      // Inserting fails if the key is there already, which means that another solid lies on this
      // side. Two solids with a common wall give the sides 1 and -1, thus two keys and no overlap.
      return !taken.emplace(mesh.position, mesh.corner, mesh.GetTriangleId(0), mesh.count, side * sense).second;
    };
    // More than two solids can't share a face without two of them lying on the same side. `sides`
    // has room for two, so the number is tested first.
    return number > 2 || (number > 0 && isTaken(sides[0])) || (number > 1 && isTaken(sides[1]));
  });
}

// Finds solids that overlap. If their sides run at a small distance from each other, no common face shows it.
bool DoSolidsOverlap(const ZEOBody& body, double tolerance) {
  constexpr double Beside = 3;  // in tolerances
  ZEOQDPolyDomainNesting nesting(Beside * tolerance);
  std::vector<ZEOMathBox> boxes;
  for (const ZEOCell* volume : body.GetCells(3)) {
    // The positions in `boxes` are later used as volume numbers for `nesting`, so each volume must
    // add its box in the order in which it was added there.
    boxes.push_back(nesting.GetBox(nesting.AddVolume(*volume)));
  }
  bool isFound = false;
  ZEOBoxTree tree;
  // Translates positions in the tree to positions in `boxes`.
  const std::vector<int> order = tree.Build(boxes);
  const auto doMeet = [&](const ZEOMathBox& one, const ZEOMathBox& other) {
    // Used for the boxes of the tree as well as for those of two volumes. It turns false once an
    // overlap is found, which ends the search early.
    return !isFound && one.IsIntersecting(other, -Beside * tolerance);
  };
  tree.ForEachOwnPair(doMeet, [&](int one, int other) {
    // The boxes are compared first, as comparing the volumes themselves costs far more.
    if (doMeet(boxes[order[one]], boxes[order[other]])) isFound = nesting.AreOverlapping(order[one], order[other]);
  });
  return isFound;
}

// Finds whether faces pass through each other, or coincide.
struct CrossingFinder : ZEOPolyBodyNaryObserver {
  bool isAny = false;

  void EndEdge(ZEOPolyEdge*, ZEOPolyBodyOperandCellIterator* sources) override {
    int nbPassing = 0;  // the faces of all others end there
    // Of the edges that meet here, borders have one face and may end at any other. Sources with 1,
    // 1 and 2 faces give `nbPassing` 1, which can be joined; two sources with 2 faces each give 2,
    // a crossing.
    for (; !sources->End(); ++*sources) nbPassing += !IsBorder(sources->GetCell()->CastToEdge());
    isAny = isAny || nbPassing > 1;
  }
  void EndFace(ZEOPolyFace*, ZEOPolyBodyOperandCellIterator* sources) override {
    // A face of the result with at least two sources means that faces of the operands coincide.
    isAny = isAny || (!sources->End() && !(++*sources).End());
  }
  static bool IsBorder(const ZEOPolyEdge* edge) {
    int nbFaces = 0;
    for (ZEOPolyEdgeCurveIterator use(edge); !use.End(); ++use) nbFaces += use.GetFace() != nullptr;
    // Uses without a face don't count, so a free edge is no border, and neither is an edge between
    // two faces.
    return nbFaces == 1;
  }
};

}  // namespace

// ---------------------------------------------------------------------------------------------------------------------
// The run

int Ext::RunOperator() {
  ForgetLastRun();
  // The variable sends even a single operand through the join.
  if (_Operands.Size() > 1 || ZEOQDPolyVariables::ZEOQDPolyBodyNaryJoin_ComputeEvenIfSingleOperand) {
    return JoinOperands();
  }
  // These lists count from 1.
  ZEOBody& operand = *_Operands[1];
  if (!HasLooseParts(operand)) return TakeSingleOperand(operand);
  const HRESULT code = JoinOperands();
  // An interruption must reach the caller, so it doesn't lead to the second attempt. Neither does
  // an operand that can't be the result as it is.
  if (code >= 0 || HasBeenInterrupted() || !MayStayAsItIs(operand)) return code;
  // The parts of the operand cross, or don't fit together.
  ForgetLastRun();
  // The failed join left an error, which mustn't be reported if the operand itself can be taken.
  SetPendingError(nullptr);
  return TakeSingleOperand(operand);
}

// An operator may run again, so nothing found by an earlier run may stay. The options aren't
// touched.
void Ext::ForgetLastRun() {
  Clear();
  _IsResultClosed = false;
  _ConnexionCells.RemoveAll();
  _ConnexionSources.RemoveAll();
}

// Returns whether the operand itself can be the result: no solid is requested, or the operand is open and an open
// result is allowed.
bool Ext::MayStayAsItIs(const ZEOBody& operand) const {
  return !options.createsVolumes || (!options.isVolumeMandatory && CountOpenShells(operand) > 0);
}

HRESULT Ext::JoinOperands() {
  ZEOPolyBodyJoinOptions joinOptions;
  joinOptions.SetSoftwareConfiguration(GetSoftwareConfiguration());
  joinOptions.SetQDTolerance(_Tolerance);
  joinOptions.SetOverlayTolerance(options.joinTolerance);
  // Where more than two faces share an edge, this edge may lie inside open shells. It then has to
  // be joined too, or the shells wouldn't close to volumes there.
  if (options.joinsInternalEdges || (options.createsVolumes && DoShellsBranch(_Operands))) {
    joinOptions.SetJoinInternalEdges(1);
  }
  ZEOPolyBodyNaryJoin join;
  join.SetOptions(joinOptions);
  // Gets the same operands and options as the join, but is only run if the outcome of the join
  // isn't ready.
  ZEOPolyBodyNaryCombine combine;
  combine.SetOptions(joinOptions);
  combine.SetSurfacicMode(1);
  for (int rank = 1; rank <= _Operands.Size(); ++rank) {
    ZEOPolyBody* polyBody = nullptr;
    ZEOQDPolyOperBodyJournal* journal = nullptr;
    // The observer knows an operand by this number, whereas the caller's list holds ranks. Both
    // are at hand only here.
    const unsigned int number =
        PreparePolyBodyOperand(*_Operands[rank], ReportsDeletions, ReportsModifications, polyBody, journal);
    if (!polyBody) return Fail("QDPolyInPolyBody_InvalidInput_ERR_9230");
    if (options.checksConnectivity && options.operandsToCheck.Locate(rank)) _Observer.AppendOperandToCheck(number);
    join.AddOperand(polyBody);
    combine.AddOperand(polyBody);
  }
  _Observer.SetCheckConnectivity(options.checksConnectivity);
  join.SetObserver(&_Observer);
  ZEORef<ZEOProgressCallbackAdapter> progress = StartChildProgressCallback(5.0, 40.0);
  join.SetProgressCallback(progress.Get());
  const HRESULT code = join.Run();
  EndChildProgressCallBack(progress);
  // Tested before the code, so that an interruption isn't reported as operands that can't be
  // joined.
  if (HasBeenInterrupted()) return E_FAIL;
  if (code < 0) {
    SetPendingError(BuildErrorFromInvalidOpd(JoinFailed));
    return Fail(JoinFailed);
  }
  ZEORef<ZEOPolyBody> polyResult;
  if (join.GetResult(polyResult.Out()) < 0 || !polyResult) return E_FAIL;
  const bool isReady = IsReady(*polyResult);
  // `CutAlongBorders` gives S_FALSE, which is no failure, if it can't help. The outcome of the
  // join is then kept, and building the body decides.
  if (HasBeenInterrupted() || (!isReady && CutAlongBorders(combine, polyResult) < 0)) return E_FAIL;
  const HRESULT built =
      CheckClosedness(*polyResult) < 0 ? E_FAIL : BuildJoinedBody(*polyResult, _Observer.GetListOfOrphanPolyCells());
  if (options.checksConnectivity) _Observer.GetListOfConnectedCells(_ConnexionCells, _ConnexionSources);
  return built;
}

// Walls above and below a floor that stand on the same line would pass through the floor once they are joined. So the
// floor also gets an edge there. Returns 1 and does nothing if faces cross elsewhere.
HRESULT Ext::CutAlongBorders(ZEOPolyBodyNaryCombine& combine, ZEORef<ZEOPolyBody>& polyResult) {
  // Only operands that consist of faces alone can be cut this way.
  if (std::ranges::any_of(_Operands, [](const ZEOBody* body) { return !body->IsHomogeneous(2); })) return S_FALSE;
  // Without an open shell there is no border along which to cut.
  if (std::ranges::all_of(_Operands, [](const ZEOBody* body) { return CountOpenShells(*body) == 0; })) return S_FALSE;
  // This quick test comes before the combination, which is much slower and would be of no use.
  if (DoFacesCrossDeeply()) return S_FALSE;
  CrossingFinder crossings;
  // The first observer only looks for crossings. Until these are ruled out, `_Observer` and
  // `polyResult` keep what the join gave, so that returning S_FALSE changes nothing.
  combine.SetObserver(&crossings);
  ZEORef<ZEOPolyBody> combined;
  if (combine.Run() < 0 || combine.GetResult(combined.Out()) < 0 || crossings.isAny) return S_FALSE;
  // Drops the records of the join, whose outcome is about to be replaced. They would otherwise mix
  // with those of the combination.
  _Observer.Reset();
  combine.SetObserver(&_Observer);
  // The combination isn't run again: fetching its result a second time passes the cells to
  // `_Observer`, which needs them for the journals.
  return combine.GetResult(polyResult.Out());
}

// Returns whether faces cross too deeply for any join to close. Much faster than finding all crossings.
bool Ext::DoFacesCrossDeeply() const {
  // With a join tolerance of 0.01 and a resolution of 0.001, crossings deeper than 0.03 count.
  const double farthest = 3 * std::max(options.joinTolerance, _Tolerance.GetResolution());
  // Collects the faces of the operands in one body, so that crossings within an operand are found
  // as well as those between two.
  const ZEORef<ZEOPolyBody> faces(ZEOPolyBody::NewNative(0));
  for (const ZEOBody* operand : _Operands) {
    for (const ZEOCell* face : operand->GetCells(2)) {
      faces->MakeFace(static_cast<const ZEOFace*>(face)->GetPolySurface()->GetMesh());
    }
  }
  ZEOPolyMeetingFinder finder(_Tolerance);
  finder.Run(*faces);
  return std::ranges::any_of(finder.GetMeetings(), [&](const ZEOPolyMeeting& meeting) {
    return meeting.kind == ZEOPolyMeeting::Crossing && meeting.depth > farthest;
  });
}

bool Ext::IsReady(ZEOPolyBody& polyBody) {
  ZEORef<ZEOProgressCallbackAdapter> progress = StartChildProgressCallback(40.0, 90.0);
  const HRESULT code = ZEOPolyIsZEOBodyReady(&polyBody, _Tolerance, 0, GetSoftwareConfiguration(), progress.Get());
  EndChildProgressCallBack(progress);
  // Only S_OK means ready. Other codes of success don't, so `code >= 0` would be wrong here.
  return code == S_OK;
}

// Returns false for closed shells that enclose nothing, like two copies of an open shell that are joined along their
// border.
bool Ext::HasThickness(const ZEOPolyBody& polyResult) const {
  ZEOMathPoint centre;
  double area = 0;
  ZEOPolyBodyArea().ComputeBodyArea(polyResult, centre, area);
  // Compares the mean thickness with a tolerance. A plate of 10 by 10 by 0.1 has an area of 204
  // and a volume of 10, so the tolerance is multiplied by 102 and the plate passes while it is
  // below about 0.098.
  return ZEOPolyBodyVolume::ComputeVolumeOfShells(polyResult) > 0.5 * area * _Tolerance.LargeEpsgForLengthTest();
}

// Returns false if the solid is empty: of two closed shells that coincide, one may become the cavity of the other.
bool Ext::HasMatter(ZEOBody& solid) const {
  const std::unique_ptr<ZEOQDPolyMassProperties3DGeoOper> measure(
      ZEOCreatePolyMassProperties3DGeoOper(&_PolyFactory, GetSoftwareConfiguration(), &solid));
  // The same comparison as in `HasThickness`, but made on the finished solid, where cavities
  // reduce the volume.
  return measure->GetVolume() > 0.5 * measure->GetWetArea() * _Tolerance.LargeEpsgForLengthTest();
}

HRESULT Ext::CheckClosedness(const ZEOPolyBody& polyResult) {
  // Without volumes nobody asks whether the result is closed, and the costly measures are saved.
  if (!options.createsVolumes) return S_OK;
  ZEORef<ZEOPolyBodyAttributes> attributes;
  if (polyResult.GetAttributes(attributes.Out()) < 0) return E_FAIL;
  // Missing attributes count as open. A closed result without thickness does too, so it stays a
  // shell or fails if a solid is mandatory.
  _IsResultClosed = attributes && attributes->GetOpenness() == 0 && HasThickness(polyResult);
  return _IsResultClosed || !options.isVolumeMandatory ? S_OK : FailAsOpen();
}

// Fails because solids overlap, or shells that were to become solids.
HRESULT Ext::FailOnOverlap() {
  SetPendingError(ZEOQDPolyMakeOverlapError(JoinFailed, _Operands));
  return E_FAIL;
}

// Fails because a solid is requested, but the shells aren't closed.
HRESULT Ext::FailAsOpen() {
  Fail("TopOpInCloseInvalidOpening", "ZEOTopologicalOperators");
  return ExplainError(JoinFailed);
}

// Turns the joined mesh into the result. Until the last step the body belongs to `working`, so
// that the returns before it don't leave it behind.
HRESULT Ext::BuildJoinedBody(ZEOPolyBody& polyResult, const ZEORawCollPV& createdPolyCells) {
  ZEOListPtrZEOQDPolyAnomaly anomalies;
  ZEOBody* result = nullptr;
  const HRESULT code = BuildResultBody(polyResult, createdPolyCells, result, &anomalies);
  // The error is made from the anomalies, so this must happen before they are released.
  if (code < 0 && anomalies.Size() > 0) SetPendingError(BuildErrorFromPolyBody(polyResult, anomalies, JoinFailed, 1));
  ZEOQDPolyAnomaly::ReleaseList(anomalies);
  ZEOQDPolyWorkingObjects working;
  working.Add(result);
  // If volumes are wanted and no error explains the failure, it is put down to an overlap.
  if (code < 0 || !result || FillRemainingShells(*result) < 0) {
    // A sound and closed result can be filled, unless shells coincide.
    return GetVolumicMode() && !GetPendingError() ? FailOnOverlap() : Fail(JoinFailed);
  }
  // The tests run from quick to slow: `ZEOQDPolyDoShellsOverlap` is only reached if shells may
  // overlap and the solid isn't empty.
  if (GetVolumicMode() && ZEOQDPolyMayShellsOverlap(*result, _Tolerance) &&
      (!HasMatter(*result) || ZEOQDPolyDoShellsOverlap(*result, _Tolerance, _ToolKit))) {
    return FailOnOverlap();
  }
  // Doesn't depend on the volume option, as operands can bring solids of their own. One volume
  // alone can't overlap another.
  if (result->GetCells(3).Size() > 1 &&
      (AreSolidsInEachOther(*result) ||
       DoSolidsOverlap(*result, std::max(options.joinTolerance, _Tolerance.GetResolution())))) {
    return FailOnOverlap();
  }
  // Comes after the filling, which still exchanges domains of the result, so that the journals
  // describe the final body.
  ManageJournaling(*result);
  SetResult(working.Release(result));
  return S_OK;
}

// The import makes volumes of closed shells only if the result has no other volumes.
HRESULT Ext::FillRemainingShells(ZEOBody& result) {
  if (!GetVolumicMode() || std::ranges::none_of(result.GetDomains(), IsShell)) return S_OK;
  ZEOQDPolyWorkingObjects working;
  ZEOBody* shells = working.Add(_PolyFactory.CreateBody());
  for (ZEODomain* domain : result.GetDomains()) {
    if (IsShell(domain)) shells->AddDomain(*domain);
  }
  ZEOQDPolySubOperator partition(ZEOTopData(GetSoftwareConfiguration()), [&](ZEOTopData* topData) {
    return ZEOCreatePoly3DPartitionTopOper(&_PolyFactory, topData, shells);
  });
  if (partition) partition->SetVolumeFilterMode(1);
  if (RunSubOperator(partition, 90.0, 95.0) != S_OK) return E_FAIL;
  // Goes through the separate body, as removing domains from `result` while going through it would
  // disturb the loop.
  for (ZEODomain* shell : shells->GetDomains()) result.RemoveDomain(*shell);
  for (ZEODomain* volumes : partition.GetResult()->GetDomains()) result.AddDomain(*volumes);
  return S_OK;
}

// Nothing has to be joined, but closed shells may have to become a solid.
HRESULT Ext::TakeSingleOperand(ZEOBody& operand) {
  const ZEOListPtrZEODomain domains = operand.GetDomains();
  if (operand.GetDimension() < 2) return Fail("QDPolyInPolyOperatorCurrentRestriction_ERR_9210");
  // The result is a new body with the domains of the operand, so nothing is copied below the level
  // of domains.
  if (MayStayAsItIs(operand)) {
    ZEOBody* result = _PolyFactory.CreateBody();
    for (ZEODomain* domain : domains) result->AddDomain(*domain);
    SetResult(result);
    return S_OK;
  }
  // Getting here with open shells means that volumes are mandatory, as `MayStayAsItIs` would have
  // accepted the operand otherwise.
  if (CountOpenShells(operand) > 0) return FailAsOpen();
  // The operand consists of volumes already, so it is the result itself.
  if (std::ranges::none_of(domains, IsShell)) {
    SetResult(&operand);
    return S_OK;
  }
  ZEOQDPolySubOperator close(MakeChildTopData(), [&](ZEOTopData* topData) {
    return ZEOCreatePolyBodyCloseTopOper(&_PolyFactory, topData, &operand);
  });
  if (RunSubOperator(close, 5.0, 95.0, JoinFailed) != S_OK) return E_FAIL;
  InsertJournalOf(close);
  // Set only after closing has succeeded. From here on `GetVolumicMode` returns true.
  _IsResultClosed = true;
  SetResult(close.TakeResult());
  return S_OK;
}

// Has to be called before the run, which reads the list. A new call replaces the earlier ranks:
// with three operands, 2, 2 and 7 leave just 2.
HRESULT Ext::CheckConnectivityBetweenOpds(const ZEORawCollint& ranks) {
  options.checksConnectivity = true;
  options.operandsToCheck.RemoveAll();
  for (const int rank : ranks) {
    // Other ranks don't belong to an operand.
    if (rank >= 1 && rank <= _Operands.Size()) options.operandsToCheck.AppendOnce(rank);
  }
  return S_OK;
}

HRESULT Ext::GetListOfConnexionCells(ZEOListPtrZEOCell& images, ZEOListPtrZEOCell& sources) const {
  // Fails if no check was requested, which the caller can thus tell from a check that found no
  // connection. Before a run the lists are empty.
  if (!options.checksConnectivity) return E_FAIL;
  images = _ConnexionCells;
  sources = _ConnexionSources;
  return S_OK;
}

void Ext::DeclareInputBodiesWithPersistentMeshes(ZEOListPtrZEOBody& bodies) {
  ZEOQDPolyWrappingOperTopExt::DeclareInputBodiesWithPersistentMeshes(bodies);
  bodies.Append(_Operands);
}

// ---------------------------------------------------------------------------------------------------------------------
// Record and dump

void Ext::RequireDefinitionOfInputAndOutputObjects() {
  // The loader takes the changed inputs as the operands, so these must be declared in the order of
  // their ranks.
  for (ZEOBody* operand : _Operands) AddInputBody(operand, ZEOChangedInput);
}

// `joinsInternalEdges` isn't recorded.
void Ext::DescribeRecord(ZEOQDPolyRecord& record) {
  short version = 1;
  record.Short("iVersion", version);
  record.Require(version == 1);
  record.Short("VolumeCreationMode", options.createsVolumes);
  record.Boolean("_MandatoryDimMode", options.isVolumeMandatory, 3);
  record.Short("ClientSpecTol", options.isClientTolerance);
  // Goes through a local variable, because a recorded default mustn't replace the resolution of
  // the current factory. Only a tolerance set by the caller is taken back.
  double tolerance = options.joinTolerance;
  record.Length("JoinTolerance", tolerance);
  if (options.isClientTolerance) options.joinTolerance = tolerance;
  record.Short("CheckConnectivity", options.checksConnectivity, 2);

  // These integers are written as doubles.
  ZEORawCollint& ranks = options.operandsToCheck;
  double count = ranks.Size();
  record.Double("NbOpdToCheck", count, 2);
  // The count must be a whole number and can't exceed the number of operands. It sizes the list
  // below, so an unsound record has to stop before that.
  record.Require(count >= 0 && count <= _Operands.Size() && count == std::floor(count));
  if (!record.IsSound()) return;
  ranks.SetSize(static_cast<int>(count));
  for (int& rank : ranks) {
    // With three operands, 3 stays 3, while 4 or 0.5 becomes 0. As ranks start from 1, `Locate`
    // then finds no operand for it.
    double value = rank;
    record.Double("OpdToCheck", value, 2);
    // Other values don't belong to an operand.
    rank = value >= 1 && value < _Operands.Size() + 1 ? static_cast<int>(value) : 0;
  }
}

void Ext::DumpExt(ZEOKVXOutput& out) {
  ZEOQDPolyWrappingOperTopExt::DumpExt(out);
  ZEOQDPolyDumpHeading(out, 29, "#     ZEOQDPolyBodyJoin     ", GetSoftwareConfiguration());
  for (int rank = 1; rank <= _Operands.Size(); ++rank) {
    out << "  * Operand " << kvxsetw(2) << rank << " = " << ZEOQDPolyNameAndTag{_Operands[rank]} << "\n";
  }
  out << "\n  Join Tolerance = " << kvxsetw(6) << options.joinTolerance
      << (options.isClientTolerance ? " specified by the caller of ZEOQDPolyBodyJoinTopOper.\n"
                                    : " default value equals to the resolution of the input ZEOGeoFactory\n");
  // The mandatory mode has no effect without volumes, so it isn't dumped in this case.
  if (!options.createsVolumes) {
    out << " No Volume Creation (disabled as default).\n";
    return;
  }
  out << " Volume Creation enabled by the caller : impacts only closed results"
      << (options.isVolumeMandatory ? " with ENABLED MandatoryMode : FAILURE in case of open result.\n"
                                    : " with DISABLED MandatoryMode : no failure in case of open result.\n");
}

// ---------------------------------------------------------------------------------------------------------------------
// The operator

ZEO_POLY_OPERATOR_SOURCE(ZEOQDPolyBodyJoinTopOper)

using Oper = ZEOQDPolyBodyJoinTopOper;

void Oper::SetTolerance(double tolerance) {
  GetExtension().options.joinTolerance = tolerance;
  // Also decides whether a tolerance read from a record is used.
  GetExtension().options.isClientTolerance = true;
}
void Oper::SetVolumeCreationMode(unsigned char create, unsigned char mandatory) {
  GetExtension().options.createsVolumes = create;
  // Only matters together with `create`: an open result then makes the run fail.
  GetExtension().options.isVolumeMandatory = mandatory;
}
void Oper::EnableJoinInternalEdgesMode() { GetExtension().options.joinsInternalEdges = true; }
void Oper::CheckConnectivityBetweenOpds(const ZEORawCollint& ranks) {
  // The code isn't passed on. If the extension can't check connectivity, the caller learns it from
  // `GetListOfConnexionCells`, which then fails.
  GetExtension().CheckConnectivityBetweenOpds(ranks);
}
HRESULT Oper::GetListOfConnexionCells(ZEOListPtrZEOCell& images, ZEOListPtrZEOCell& sources) const {
  return GetExtension().GetListOfConnexionCells(images, sources);
}

ZEOQDPolyBodyJoinTopOper* ZEOCreatePolyBodyJoinTopOper(ZEOGeoFactory* factory, ZEOTopData* topData,
                                                       const ZEOListPtrZEOBody& bodies) {
  // At least one operand is needed, as the run reads the first without asking.
  if (bodies.Size() == 0 || !ZEOQDPolyArePolyhedral(bodies)) return nullptr;
  // Both extensions serve the same operator, so callers don't notice which join is used.
  return ZEOQDPolyVariables::ZEOQDPoly_ForceJoinDecimateBuilder
             ? ZEOQDPolyCreateTopOperator<ZEOQDPolyBodyJoinTopOper, ZEOQDPolyBodyJoinDBTopExt>(factory, topData, bodies)
             : ZEOQDPolyCreateTopOperator<ZEOQDPolyBodyJoinTopOper>(factory, topData, bodies);
}

extern "C" ZEO_OPERATORS_API ZEOKVXOperator* ZEOLoadPolyBodyJoin(ZEOKVXStream& stream, short level, short version) {
  ZEOQDPolyTopLoader loader(stream, level, version);
  return loader.Finish(ZEOCreatePolyBodyJoinTopOper(loader.GetFactory(), &loader.GetTopData(),
                                                    loader.Select<ZEOBody>(loader.GetChangedInputs())));
}
