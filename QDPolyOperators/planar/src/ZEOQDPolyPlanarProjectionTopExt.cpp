/*
 * Runs the projection of several bodies as one operation: the bodies are merged into one, and an
 * engine for points or for wires is chosen by their common dimension. RunEngine gives either
 * engine its journal, reference geometry and progress bar before it starts. Afterwards, the
 * events, distances, regions and images are copied or moved out of the engine into the members
 * that the dumps read. Clear has to precede this, because events are added up over several steps.
 */
#include "ZEOQDPolyPlanarProjectionTopExt.h"

#include "ZEOGeometricObjects/ZEOGeoFactory.h"
#include "ZEOGeometricObjects/ZEOSurface.h"
#include "ZEOMathStream/ZEOKVXOutput.h"
#include "ZEOQDModelInterfaces/ZEOTopology.h"
#include "ZEOQDPolyPlanarProjectLoopsEngine.h"
#include "framework/ZEOQDPolySubOperator.h"
#include "framework/ZEOQDPolyVariables.h"
#include "public/ZEOQDPolyPlanarPartitionTopOper.h"

ZEOQDPolyPlanarProjectionTopExt::ZEOQDPolyPlanarProjectionTopExt(ZEOGeoPolyFactory& factory, const ZEOTopData& topData,
                                                                 const ZEOListPtrZEOBody& bodies,
                                                                 const ZEOMathPlane& plane, ZEOPlane* surface,
                                                                 ZEOBody* screen)
    : ZEOQDPolyOperTopExt(factory, topData), bodies(bodies), _Plane(plane), _Screen(screen) {
  if (surface) SetReferencePlanarSurface(*surface);
  const double limit = ZEOQDPolyVariables::ZEOQDPolyPlanarProjectWiresEngine_MaxDistFilter;
  // A limit up to the large resolution, such as 0, counts as not set and leaves the options alone.
  // A larger one turns on the distance filter and announces that on the output.
  if (limit <= _Tolerance.LargeResolutionForLengthTest()) return;
  options.hasMaxDistance = true;
  options.maxDistance = limit;
  const char* name = "ZEOQDPolyPlanarProjectionTopExt::ZEOQDPolyPlanarProjectionTopExt";
  ZEOKVXOutput::GetOut() << name << " ZEOQDPolyPlanarProjectWiresEngine_MaxDistFilter defined = " << limit << "\n"
                         << name << " Forcing _MaxDistFilter      TRUE\n"
                         << name << " Forcing _MaxDistFilterValue " << limit << "\n";
}

int ZEOQDPolyPlanarProjectionTopExt::RunOperator() {
  Clear();
  const int dimension = GetCommonDimension();
  if (dimension < 0) return Fail("QDPolyInPolyBody_InvalidInput_ERR_9230");

  // Declared outside the branch, so that it lasts until the projection of the merged body has
  // ended.
  ZEOQDPolyWorkingObjects working;
  ZEOBody* body = bodies[1];
  if (bodies.Size() > 1) {
    _ToolKit.MergeBodiesSharingCells(bodies, body);
    if (!working.Add(body)) return E_FAIL;
    if (options.countsEvents) CountSharedCells();
  }
  return dimension == 0 ? ProjectPoints(*body) : ProjectWires(*body);
}

// Returns 0 if all bodies consist of lone vertices, 1 if all consist of wires, and otherwise -1.
int ZEOQDPolyPlanarProjectionTopExt::GetCommonDimension() const {
  for (const int dimension : {0, 1}) {
    // An empty list matches no dimension, so RunOperator fails before it accesses `bodies[1]`.
    bool isCommon = bodies.Size() > 0;
    for (const ZEOBody* body : bodies) isCommon = isCommon && body->IsHomogeneous(dimension);
    if (isCommon) return dimension;
  }
  return -1;
}

// Cells that several bodies share are merged before the overlay, which therefore can't count them.
void ZEOQDPolyPlanarProjectionTopExt::CountSharedCells() {
  ZEOSetOfPtr edges;
  ZEOMapOfPtrToInt lastBodyOf;  // only has vertices of the first body
  for (int rank = 1; rank <= bodies.Size(); ++rank) {
    // Insert returns something other than S_OK if the edge is already in the set, so an edge in
    // three bodies counts as two merges.
    for (const ZEOCell* edge : bodies[rank]->GetCells(1)) events.nbMergedBars += edges.Insert(edge) != S_OK;
    for (const ZEOCell* vertex : bodies[rank]->GetCells(0)) {
      if (rank > 1 && !lastBodyOf.Contains(vertex)) continue;
      events.nbMergedVertices += rank > 1;
      lastBodyOf.Set(vertex, rank);
    }
  }
}

ZEOQDPolyPlanarProjectOptions ZEOQDPolyPlanarProjectionTopExt::GetEngineOptions() const {
  // Works on a copy, so that `options` keeps what was requested. A maximum distance makes the
  // engine compute distances, but they are handed out only if `options` itself asks for them.
  ZEOQDPolyPlanarProjectOptions ofEngine = options;
  ofEngine.liesOnReferenceFace =
      options.liesOnReferenceFace && ZEOQDPolyVersioningHelp::IsKVXStreamVersionNewerThan(1712);
  ofEngine.computesDistances = options.computesDistances || options.hasMaxDistance;
  return ofEngine;
}

HRESULT ZEOQDPolyPlanarProjectionTopExt::RunEngine(ZEOQDPolyPlanarProjectEngine& engine) {
  engine.SetJournal(GetWorkingJournal());
  if (_Screen) engine.SetReferenceFace(ZEOKVXCast<ZEOFace>(_Screen->GetCells(2)[1]));
  if (_PlanarModelingRequest) engine.SetReferenceSurface(_ReferencePlanarSurface);
  engine.RecordKVXProgressBar(CreateChildProgressBar(0.0, 100.0));
  const HRESULT result = engine.Run();
  // Passes an interruption of the engine on to this operator, whatever the result was.
  if (engine.HasBeenInterrupted()) Interrupt();
  return result;
}

// If all vertices are too far away, there is no result, which isn't a failure.
HRESULT ZEOQDPolyPlanarProjectionTopExt::ProjectPoints(ZEOBody& body) {
  ZEOQDPolyPlanarProjectPointsEngine engine(_PolyFactory, body, GetSoftwareConfiguration(), _Plane, GetEngineOptions());
  if (RunEngine(engine) < 0) return E_FAIL;
  if (options.countsEvents) events += engine.GetEvents();
  if (options.computesDistances) distances = engine.GetDistances();
  // The domains are requested only together with the distances, which belong to them one by one.
  SetResult(engine.TakeResult(options.computesDistances ? &domains : nullptr));
  return S_OK;
}

std::unique_ptr<ZEOQDPolyPlanarProjectWiresEngine> ZEOQDPolyPlanarProjectionTopExt::CreateWiresEngine(
    ZEOBody& body) const {
  const ZEOQDPolyPlanarProjectOptions ofEngine = GetEngineOptions();
  ZEOSoftwareConfiguration* configuration = GetSoftwareConfiguration();
  if (faceLoops.empty()) {
    return std::make_unique<ZEOQDPolyPlanarProjectWiresEngine>(_PolyFactory, body, configuration, _Plane, ofEngine);
  }
  auto engine =
      std::make_unique<ZEOQDPolyPlanarProjectLoopsEngine>(_PolyFactory, body, configuration, _Plane, ofEngine);
  // The engine gets the edges and orientations of a face as one list each, without the starts of
  // the loops.
  for (const FaceLoops& face : faceLoops) {
    engine->AddOperandFace(face.edges, face.orientations, face.isCounterClockwise);
  }
  return engine;
}

HRESULT ZEOQDPolyPlanarProjectionTopExt::ProjectWires(ZEOBody& body) {
  const std::unique_ptr<ZEOQDPolyPlanarProjectWiresEngine> engine = CreateWiresEngine(body);
  if (RunEngine(*engine) < 0) return Fail("QDPolyInPolyProfileParallel_ERR_9224");

  // The regions are looked up in the polygon of the engine, so this has to happen while the engine
  // exists.
  if (makesPartition) regions = engine->GetRegions();
  if (options.countsEvents) events += engine->GetEvents();
  if (options.computesDistances) distances = engine->GetDistances();
  images = std::move(engine->images);
  ZEOBody* result = engine->TakeResult(options.computesDistances || makesPartition ? &domains : nullptr);
  SetResult(result);
  // Clear has reset the regions, so a number above 0 also implies that a partition was requested
  // in this run.
  return result && regions.nbFaces > 0 ? CheckPartition(*result) : S_OK;
}

// For debugging: computes a partition from the result. If the variable is 1, a failure of the partition makes the run
// fail. With any other value, the body of the partition remains in the factory.
HRESULT ZEOQDPolyPlanarProjectionTopExt::CheckPartition(ZEOBody& result) {
  const int mode = ZEOQDPolyVariables::ZEOQDPolyPlanarProjection_PartitionDebugBody;
  if (mode == 0) return S_OK;
  ZEOQDPolySubOperator check(MakeChildTopData(), [&](ZEOTopData* topData) {
    return _Screen ? ZEOCreatePolyPlanarPartitionTopOper(&_PolyFactory, topData, &result, _Screen)
                   : ZEOCreatePolyPlanarPartitionTopOper(&_PolyFactory, topData, &result, _Plane);
  });
  // If the operator can't be created, the check is skipped and the run still succeeds.
  if (!check) return S_OK;
  check->EnableKeepEdges();
  check->EnableFullEdges();
  check.Run();
  if (mode != 1) {
    check.TakeResult();
    return S_OK;
  }
  // The error is moved from the inner operator to this one, so that the caller finds it here
  // together with E_FAIL.
  ZEOError* error = check.TakeError();
  if (error) SetPendingError(error);
  return error ? E_FAIL : S_OK;
}

void ZEOQDPolyPlanarProjectionTopExt::Clear() {
  // Resets only what a run produces. Bodies, options and face loops stay, so the operator can run
  // again with them.
  events = {};
  domains.RemoveAll();
  distances.RemoveAll();
  regions = {};
  images = {};
  ZEOQDPolyOperTopExt::Clear();
}
