/*
 * Runs the extraction of an iso-surface from a volume model and answers questions about the
 * result. `RunOperator` clears the former state, reconciles the options, groups the origin
 * volumes, prepares the mesh, places the iso-nodes, and builds the surface, the volumes and the
 * body; a negative result skips the building steps that remain. The steps pass their data on in
 * `_Run` and the mesh, which are both dropped at the end. Volume groups, tags, face types and
 * images outlive the run for the queries, which fail until `_HasRun` is set.
 */
#include "ZEOQDPolyORMIsoSurfaceTopExt.h"

#include <algorithm>
#include <limits>

#include "QDPolyBodyServices/ZEOQDPolyBodyDebugUtilities.h"
#include "WQ2CLAMP/ZEODisjointSets.h"
#include "ZEOGeometricObjects/ZEOGeoFactory.h"
#include "ZEOMathStream/ZEOKVXOutput.h"
#include "ZEOPolyhedralMathematics/ZEOPolyParallel.h"
#include "ZEOPolyhedralObjects/ZEOPolyBody.h"
#include "ZEOPolyhedralObjects/ZEOPolyTrianglePartitionDefiner.h"
#include "ZEOQDModelInterfaces/ZEOTopology.h"
#include "ZEOQDPolyORMIsoMesher.h"
#include "ZEOQDPolyORMIsoNodeMerger.h"
#include "framework/ZEOQDPolyDump.h"
#include "framework/ZEOQDPolyRecord.h"
#include "framework/ZEOQDPolyVariables.h"
#include "orm/ZEOQDPolyORMDetailFinder.h"
#include "orm/ZEOQDPolyORMUtilities.h"
#include "orm/src/OrmTraces.h"
#include "public/ZEOPolyhedralORMAnalyzer.h"

void ZEOQDPolyORMIsoSurfaceTopExt::Options::Describe(ZEOQDPolyRecord& record, ZEOQDPolyORMOptions& block,
                                                     ZEORef<ZEOKVXOrmModel>& ofModel) {
  if (record.IsReading()) Trace() << "XScaleFactor=" << record.GetScaleRatio() << "\n";
  block.DescribeBlock(record, ofModel);
  record.Double("IsoValue", iso);
  record.UnsignedLong("ExtractBoundaryMode", boundaryMode);
  record.Boolean("ModeListVolToOptimize", hasVolumesToOptimize);
  // The volumes themselves are declared as inputs.
  nbVolumesToOptimize = volumesToOptimize.Size();
  // Only the number of volumes goes through the record here; this method doesn't fill
  // `volumesToOptimize`.
  record.UnsignedLong("NbVolumesToOptimize", nbVolumesToOptimize);
  record.Boolean("ReverseIsoSurface", reverses);
  record.Boolean("IgnoreNonOptimizableElements", block.ignoresNonOptimizableElements, 2);
  record.Boolean("VolumePartition", partitions, 3);
}

void ZEOQDPolyORMIsoSurfaceTopExt::RequireDefinitionOfInputAndOutputObjects() {
  ZEOQDPolyORMOperatorsTopExt::RequireDefinitionOfInputAndOutputObjects();
  // The list counts only together with its flag, which `PrepareMesh` tests in the same way.
  if (options.hasVolumesToOptimize) {
    AddInputObjects(ZEOListPtrZEOIKVXObject(options.volumesToOptimize), ZEOFurtherInput);
  }
}

void ZEOQDPolyORMIsoSurfaceTopExt::DumpExt(ZEOKVXOutput& out) {
  ZEOQDPolyDumpHeading(out, 29, "#     ZEOQDPolyORMIsoSurface      ", GetSoftwareConfiguration());
  out << "#  IsoValue : " << options.iso << "\n";
  if (options.boundaryMode != 0) {
    out << "#  ExtractBoundaryMode activated. Type : " << options.boundaryMode << "\n";
  }
  if (options.hasVolumesToOptimize) {
    out << "#  List of Volumes to optimize (activated). NbVolumes : " << options.volumesToOptimize.Size() << "\n";
  }
  if (options.reverses) out << "#  Reverse mode is activated\n";
  if (options.partitions) out << "#  Volume Partition Mode is activated\n";
  DumpORMExt(out);
}

// Drops the data of the steps as well as the answers for later queries, but leaves `options`
// alone. `RunOperator` starts with it, so a second run doesn't add to the lists of the first.
void ZEOQDPolyORMIsoSurfaceTopExt::Clear() {
  ZEOQDPolyORMOperatorsTopExt::Clear();
  _Run = Run();
  _HasRun = false;
  _VolumeGroups.clear();
  _TagOfVolume.RemoveAll();
  _TypeOfFace.clear();
  _ImagesOfOrigin.clear();
}

// ---------------------------------------------------------------------------------------------------------------------
// Queries

HRESULT ZEOQDPolyORMIsoSurfaceTopExt::GetVolumeFiliation(const ZEOVolume* volume, int& type,
                                                         ZEOListPtrZEOCell& origins) const {
  type = 0;
  origins.RemoveAll();
  int tag = 0;
  // Volumes are tagged only in partition mode, so without it there is nothing to look up.
  if (!options.partitions || !_HasRun || !_TagOfVolume.Locate(volume, tag)) return E_FAIL;
  type = tag % 6;
  const int group = tag / 6;
  // A volume without an origin group is still a success: its type is valid and `origins` is empty.
  // With tag 14, the type is 2 and the origins are those of group 2.
  if (!GetOriginBody() || group < 1) return S_OK;
  if (group > std::ssize(_VolumeGroups)) return E_FAIL;
  origins = _VolumeGroups[group - 1];
  return S_OK;
}

HRESULT ZEOQDPolyORMIsoSurfaceTopExt::GetOriginVolumeImages(const ZEOVolume* origin, ZEOListPtrZEOCell& images,
                                                            ZEORawCollint& types) const {
  images.RemoveAll();
  types.RemoveAll();
  if (!options.partitions || !_HasRun || !origin) return E_FAIL;
  const auto found = _ImagesOfOrigin.find(origin);
  // S_FALSE tells an origin without any image in the result apart from a failure. Both lists are
  // empty then.
  if (found == _ImagesOfOrigin.end()) return S_FALSE;
  images = found->second.volumes;
  types = found->second.types;
  return S_OK;
}

HRESULT ZEOQDPolyORMIsoSurfaceTopExt::GetZEOFacesOfType(int type, ZEOListPtrZEOFace& faces) const {
  if (!_HasRun) return E_FAIL;
  for (const auto& [face, typeOfFace] : _TypeOfFace) {
    // `type` is the face type of the key, not the number that the journal gets. Faces are
    // appended, so what the caller already has in the list stays.
    if (typeOfFace == type) faces.Append(face);
  }
  return S_OK;
}

// Rarely called, so the mesh isn't kept for it but made again.
HRESULT ZEOQDPolyORMIsoSurfaceTopExt::ApproximateSizeOfSmallestTopologyDetail(double& size) {
  size = 0.0;
  // Repeats the first steps of a run, but without stated needs, because the detail finder isn't
  // one of the steps that `GetNeeds` describes.
  if (!_HasRun || PrepareMesh(nullptr) < 0 || PlaceIsoNodes() < 0) return E_FAIL;
  if (_Mesh->ComputeIsoNodes(options.iso) < 0) return E_FAIL;  // also those that no step needed
  ZEOQDPolyORMDetailFinder::Rules rules;
  rules.forcesThirdRing = ZEOQDPolyVariables::OrmModel_ReconstructionSurfaceProto_ForceRing3 != 0;
  rules.capturedDetail = ZEOQDPolyVariables::OrmModel_ReconstructionSurfaceProto_DbgId;
  const HRESULT result = ZEOQDPolyORMDetailFinder(*_Mesh, _Tolerance, options.iso, Reverses(), rules).Run(size);
  DropMesh();
  // `PlaceIsoNodes` has filled `_Run` again, among other things with nodes of the mesh that was
  // just dropped. The answers of the last run are stored elsewhere and remain.
  _Run = Run();
  return result;
}

// ---------------------------------------------------------------------------------------------------------------------
// The run

int ZEOQDPolyORMIsoSurfaceTopExt::RunOperator() {
  Clear();
  // Must follow `Clear`, which resets it.
  _HasRun = true;
  CaptureFactory();
  Trace() << "\nBeginning of ZEOQDPolyORMIsoSurfaceTopExt\n\n";
  if (OldTagUsed()) {
    Trace() << "ERROR : old tags used in the OrmModel. Should not happen with the current code.\n";
    return E_FAIL;
  }
  if (ReconcileOptions() < 0) return E_FAIL;

  if (options.partitions) GroupOriginVolumes();
  // Tag 0 gets the number after the last group, so it can't be confused with a real one: 4 if
  // there are three groups, 1 without partitions. This has to come after the grouping, which sets
  // the size.
  _Run.groupOfTag.Set(0, static_cast<int>(_VolumeGroups.size()) + 1);
  const ZEOQDPolyORMSurfaceNeeds needs = GetNeeds();
  HRESULT result = PrepareMesh(&needs);
  if (result >= 0) result = PlaceIsoNodes();
  if (result >= 0) result = BuildSurface();
  if (result >= 0) result = BuildVolumes();
  if (result >= 0) result = BuildResult();
  // An interruption makes the run fail even if all steps succeeded, but it isn't traced as a
  // failure.
  const bool isInterrupted = HasBeenInterrupted() || SetProgressionValue(99) < 0;
  Trace() << "\nEND of ZEOQDPolyORMIsoSurfaceTopExt\n\n";
  if (result < 0 && !isInterrupted) Trace() << "ZEOQDPolyORMIsoSurfaceTopExt FAILED\n";
  if (ZEOQDPolyVariables::OrmModel_ReconstructionSurfaceProto) ProbeReconstruction();
  DropMesh();
  // Comes last, because `_Run` keeps the body replaced by a healing, whose cells are in use until
  // here.
  _Run = Run();
  return result < 0 || isInterrupted ? E_FAIL : S_OK;
}

// Of two options that contradict each other, one has no effect, or E_FAIL is returned.
HRESULT ZEOQDPolyORMIsoSurfaceTopExt::ReconcileOptions() {
  const int forced = ZEOQDPolyVariables::OrmModel_ForceVolumePartition;
  // A positive value forces the partition, a negative one prevents it and 0 leaves the option
  // alone. The option itself is changed, so the queries after the run see the same mode as the
  // steps.
  if (forced > 0 && !options.partitions) {
    options.partitions = true;
    Trace() << "WARNING : the volume Partition Mode is forced\n";
  } else if (forced < 0 && options.partitions) {
    options.partitions = false;
    Trace() << "WARNING : the volume Partition Mode is DEACTIVATED\n";
  }
  if (_Common.convergesToOrigin && !IsOriginContextSet()) {
    Trace() << "WARNING : convergence to origin impossible without an origin context.\n";
  }
  // The option isn't changed here. The steps ask `Reverses()`, which is false in any boundary
  // mode.
  if (options.reverses && options.boundaryMode != 0) {
    Trace() << "WARNING : ReverseMode is impossible with the ExtractBoundary mode.\n    We deactivate it\n";
  }
  if (options.boundaryMode == 3 && _Common.ignoresFrozenElements) {
    Trace() << "ERROR : it is impossible to extract the boundary of the frozen areas while ignoring the frozen "
               "elements.\nERROR : operation impossible with those inputs.\n";
    return E_FAIL;
  }
  return S_OK;
}

// These needs follow from what `PlaceIsoNodes` does.
ZEOQDPolyORMSurfaceNeeds ZEOQDPolyORMIsoSurfaceTopExt::GetNeeds() const {
  ZEOQDPolyORMSurfaceNeeds needs;
  // With a boundary mode the iso-value plays no part, and no finite density reaches infinity.
  needs.iso = options.boundaryMode == 0 ? options.iso : std::numeric_limits<double>::infinity();
  needs.reverses = Reverses();
  needs.mayBePlain = options.boundaryMode == 0 && !IsConvergenceToOriginActivated();
  needs.areTagsPlain = !options.hasVolumesToOptimize && !_Common.ignoresInvalidTags;
  double tolerance = 0.0;
  if (!IsIsoNodesMergingActivated(tolerance)) return needs;
  // Set even for a zero tolerance, because `PlaceIsoNodes` moves nodes off the iso-value in that
  // case too.
  needs.densityMargin = _Tolerance.EpsgForRelativeTest();
  // The tolerance is at least the resolution: 0.0001 becomes 0.001 if that is the resolution. A
  // zero tolerance means no merging, so the default stays.
  if (tolerance > 0.0) needs.mergeTolerance = std::max(tolerance, _Tolerance.GetResolution());
  return needs;
}

// Creates the mesh, computes the densities of its nodes and then converts hybrid elements, if
// there are any. `needs` may be null, as in `ApproximateSizeOfSmallestTopologyDetail`. A negative
// progress value ends it between the steps.
HRESULT ZEOQDPolyORMIsoSurfaceTopExt::PrepareMesh(const ZEOQDPolyORMSurfaceNeeds* needs) {
  const ZEOListPtrZEOCell* volumes = options.hasVolumesToOptimize ? &options.volumesToOptimize : nullptr;
  if (CreateAndInitializePolyOrmMesh(volumes, needs) < 0) {
    Trace() << "FAILED to create or initialize the PolyORMMesh\n";
    return E_FAIL;
  }
  if (SetProgressionValue(3) < 0) return E_FAIL;
  _Mesh->ComputeNodesDensity(true, true);
  if (SetProgressionValue(5) < 0) return E_FAIL;
  if (!_Mesh->HasHybridElements()) return S_OK;
  if (_Mesh->ConvertHybridElements() < 0) {
    Trace() << "FAILED to convert the hybrid elements.\n";
    return E_FAIL;
  }
  return SetProgressionValue(18) < 0 ? E_FAIL : S_OK;
}

// Origin volumes with faces of the same merged group count as one: the surface can't distinguish them.
void ZEOQDPolyORMIsoSurfaceTopExt::GroupOriginVolumes() {
  if (!GetOriginBody()) return;
  const ZEOListPtrZEOCell volumes = GetOriginBody()->GetCells(3);
  ZEOMapOfPtrToInt volumeOfFace;
  // Volumes are numbered from 1, so that 0 can mean a face that isn't in the origin body.
  for (int k = 1; k <= volumes.Size(); ++k) {
    for (const ZEOCell* face : volumes[k]->GetCells(2)) volumeOfFace.Set(face, k);
  }
  // One more than the number of volumes, as they are numbered from 1.
  ZEODisjointSets groups(volumes.Size() + 1);
  ZEORawCollint order;  // volumes at merged faces come first, in the order of these faces
  for (const ZEOListPtrZEOFace& faces : _Common.mergedFaces) {
    ZEORawCollint around;
    for (const ZEOFace* face : faces) {
      if (const int volume = volumeOfFace.Get(face)) around.AppendOnce(volume);
    }
    if (around.Size() < 2) continue;
    TraceDetail("WARNING : need to merge volumes around merged faces");
    // Joining each volume with the first is enough to connect them all. Groups also grow across
    // lists: if one joins 1 and 2 and another 2 and 3, all three are one group.
    for (const int volume : around) groups.Join(around[1], volume);
    order.Append(around);
  }
  for (int k = 1; k <= volumes.Size(); ++k) order.Append(k);
  order.RemoveDuplicates();
  ZEOMapOfIntToInt numberOf;
  for (const int k : order) {
    // The first volume of a set opens a new group, and the others find its number. With four
    // volumes and a merged face list around 3 and 4, the order is 3, 4, 1, 2, which gives the
    // groups {3, 4}, {1} and {2}, numbered 1 to 3.
    if (numberOf.Insert(groups.Find(k), static_cast<int>(_VolumeGroups.size()) + 1) == S_OK) {
      _VolumeGroups.emplace_back();
    }
    const int group = numberOf.Get(groups.Find(k));
    _VolumeGroups[group - 1].Append(volumes[k]);
    // From here on, the tag of an origin volume leads to its group, which is how the mesher gets
    // it.
    _Run.groupOfTag.Set(volumes[k]->GetTag(), group);
  }
  if (IsDebugging()) DisplayVolumeGroups();
}

// Convergence comes first, as it only moves iso-nodes that weren't computed before.
HRESULT ZEOQDPolyORMIsoSurfaceTopExt::PlaceIsoNodes() {
  if (IsDebugging()) {
    CheckBorderNodesOnOrigin();
    CheckElementsValidities();
  }
  const auto project = [this](const auto& isoNodes, const auto& cells, const auto& nodes, double length) {
    return ProjectIsoNodesOnOriginElement(isoNodes, cells, nodes, length);
  };
  ZEOQDPolyORMIsoNodeMerger merger(*_Mesh, _Tolerance, options.iso, Reverses(), project);
  double tolerance = 0.0;
  const bool merges = IsIsoNodesMergingActivated(tolerance);
  // Happens before any iso-node is placed, since it concerns the nodes whose density is at the
  // iso-value.
  if (merges) merger.MoveNodesOffIsoValue();
  if (SetProgressionValue(20) < 0) return E_FAIL;
  if (IsConvergenceToOriginActivated()) {
    if (options.boundaryMode == 0 && ConvergeIsoNodes() < 0) return E_FAIL;
    if (SetProgressionValue(7) < 0) return E_FAIL;
  }
  // Boundary modes don't use the iso-value, so there are no iso-nodes to merge. The replaced nodes
  // go into `mergedNodes`, which the mesher needs to find their iso-nodes.
  if (merges && tolerance > 0.0 && options.boundaryMode == 0) {
    if (merger.MergeIsoNodesTooClose(tolerance, _Run.mergedNodes) < 0 || SetProgressionValue(10) < 0) return E_FAIL;
  }
  const bool converges = IsConvergenceToOriginActivated() && IsOriginContextSet();
  // Convergence can move iso-nodes out of their elements without listing them in `movedPlaces`, so
  // the claim isn't made then.
  _Run.isSurfaceInPlace = merges && !converges;
  // The merger ends with this method, so the positions of what it moved are copied into `_Run`.
  for (const ZEOQDPolyORMIsoNode* isoNode : merger.GetMoved()) _Run.movedPlaces.push_back(isoNode->GetPosition());
  return SetProgressionValue(25) < 0 ? E_FAIL : S_OK;
}

// Makes one mesh of all triangles, and divides it into faces by their keys.
HRESULT ZEOQDPolyORMIsoSurfaceTopExt::BuildSurface() {
  const int forced = ZEOQDPolyVariables::OrmModel_NewGenerateTriangle;
  ZEOQDPolyORMIsoMesher::Settings settings;
  settings.iso = options.iso;
  settings.boundaryMode = options.boundaryMode;
  settings.ignoresFrozen = _Common.ignoresFrozenElements;
  settings.ignoresNonOptimizable = _Common.ignoresNonOptimizableElements;
  settings.reverses = Reverses();
  settings.partitions = options.partitions;
  settings.hasInternalFaces = _Mesh->AreAllElementsTagged();
  // A nonzero variable decides: -1 fixes the diagonals and 1 doesn't. With 0 they are fixed only
  // for version levels before the improved diagonals.
  settings.hasFixedDiagonals =
      forced != 0 ? forced < 0 : !CheckVersioningLevel(ZEOKVXVersionLevel_ORMIsoSurface_ImprovedQuadDiag);
  if (options.partitions && !settings.hasInternalFaces) {
    Trace() << "WARNING : at least one element does not have an origin tag.\n"
               "Impossible to generate the internal faces of the originBody.\n";
  }
  // The mesher works with the groups and merged nodes of the earlier steps and with `_Run.keys`,
  // in which the key numbers of the triangles are looked up later.
  ZEOQDPolyORMIsoMesher mesher(settings, *_Mesh, _Run.mergedNodes, _Run.groupOfTag, _Run.keys);
  if (mesher.Run() < 0 || SetProgressionValue(37) < 0) return E_FAIL;
  // Can only withdraw the claim made by `PlaceIsoNodes`, not make it.
  _Run.isSurfaceInPlace = _Run.isSurfaceInPlace && !mesher.HasDoubles();
  if (options.partitions) NumberVolumes(mesher.GetOpenPairs());
  const ZEORef<ZEOPolyCompactMeshConst> mesh = mesher.MakeMesh();
  if (!mesh) {
    Trace() << "ERROR : empty result.\n";
    return Fail("QDPolyInIsoValueWithoutResult");
  }
  if (const char* folder = ZEOQDPolyVariables::OrmModel_FolderToCaptureIsoSurface) {
    ZEOQDPolyBodyDebugUtilities::SavePolyMeshIntoObjFile(folder, "visu_PolyMesh_Vol.obj", mesh.Get());
  }

  HRESULT result = S_OK;
  const int nbTriangles = mesh->GetNbTriangles();
  // The tasks write to different places: the first to `result`, `polyBody` and `keyOfPolyFace`,
  // the second only to `isSurfaceInElements`. Keep them apart when adding to either. `result` is
  // read right afterwards, so both must have ended by then.
  Parallel::RunBoth(
      nbTriangles, [&] { result = MakePolyBody(mesher, *mesh); },
      [&] { _Run.isSurfaceInElements = IsSurfaceInElements(nbTriangles); });
  return result;
}

// If OrmModel_ActivateNewVtxManagement is set, nodes that are linked to vertices of the origin body become vertices.
HRESULT ZEOQDPolyORMIsoSurfaceTopExt::MakePolyBody(const ZEOQDPolyORMIsoMesher& mesher, ZEOIPolyMesh& mesh) {
  // Gives the subdivision the key of each triangle, so that triangles with different keys end up
  // in different faces. It only refers to the mesher, which must outlive it.
  struct Partition : ZEOPolyTrianglePartitionDefiner {
    explicit Partition(const ZEOQDPolyORMIsoMesher& mesher) : _mesher(mesher) {}
    int GetValue(int triangle) const override { return _mesher.GetKey(triangle); }
    const ZEOQDPolyORMIsoMesher& _mesher;
  } partition(mesher);
  ZEORawCollint linkedVertices;
  if (ZEOQDPolyVariables::OrmModel_ActivateNewVtxManagement) {
    for (const int id : _Mesh->GetTaggedNodeIds()) {
      ZEOQDPolyORMNode* node;
      _Mesh->GetNode(id, node);
      // 0 means that the node isn't a vertex of the iso-mesh.
      if (const int vertex = mesher.GetMeshVertex(node)) linkedVertices.Append(vertex);
    }
  }
  if (ZEOQDPolyORMSubdivideSurface(mesh, partition, _Run.polyBody.Out(), &_Run.keyOfPolyFace, &linkedVertices) < 0 ||
      SetProgressionValue(42) < 0) {
    Trace() << "FAILED to generate a polyBody from the iso-mesh, Volumic Case.\n";
    return E_FAIL;
  }
  if (Poly::SetSolidType(_Run.polyBody.Get()) < 0) {
    Trace() << "ERROR : impossible to set the PolyBody as a volume\n";
    return E_FAIL;
  }
  return S_OK;
}

// For developers: writes the analyzer's results for the same model.
void ZEOQDPolyORMIsoSurfaceTopExt::ProbeReconstruction() {
  // The analyzer starts from `_Model`, not from this mesh. Nothing may use `_Mesh` after this
  // call, which is why `RunOperator` makes it when the steps are over. The outcome is only traced
  // and doesn't change the result of the run.
  _Mesh.reset();
  const std::unique_ptr<ZEOPolyhedralORMAnalyzer> analyzer(
      ZEOCreatePolyhedralORMAnalyzer(_PolyFactory.GetGeoFactory(), GetSoftwareConfiguration(), _Model.Get()));
  if (!analyzer) {
    Trace() << "ERROR: analyzer is NULL\n";
    return;
  }
  analyzer->ActivateEdgeLengthComputation(1);
  analyzer->ActivateMinArmWidthAnalyze();
  const bool hasVolumes = options.volumesToOptimize.Size() > 0;
  analyzer->SetIsoSurfaceOptions(options.iso, GetOriginBody(), Reverses(), &_Common.originCells,
                                 hasVolumes ? &options.volumesToOptimize : nullptr);
  if (analyzer->Run() != 0) Trace() << "ANALYZE FAILED\n";
  double smallest = 0.0, largest = 0.0, mean = 0.0, width = 0.0;
  // The product is zero as soon as one of the lengths is, so a single zero already counts as
  // missing data.
  if (analyzer->GetElementEdgeLengthData(&smallest, &largest, &mean) && smallest * largest * mean != 0.0) {
    Trace() << "Edge length data: min=" << smallest << " | max=" << largest << " | mean=" << mean << "\n";
  } else {
    Trace() << "FAILED while getting the edgeLength data\n";
  }
  if (analyzer->GetMinArmWidth(width) && width != 0.0) {
    Trace() << "Min arm width = " << width << "\n";
  } else {
    Trace() << "FAILED while getting the minArmWidth\n";
  }
}
