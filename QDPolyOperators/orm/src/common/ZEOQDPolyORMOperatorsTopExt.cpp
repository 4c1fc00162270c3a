/*
 * Holds the options and inputs of the operators on an ORM model, builds their working mesh and
 * turns the polyhedral result into a body. The options pass through records in two steps:
 * DescribeBlock reads or writes flags and counts, and TakeInputs then uses these counts to pick
 * the objects from the loaded inputs. That works only because
 * RequireDefinitionOfInputAndOutputObjects declares the objects in the same order. The mesh is
 * created on demand from the model and the options, and is kept until Clear or DropMesh releases
 * it. GenerateBodyPH imports the result and carries the values and links of its cells over to the
 * new body.
 */
#include "orm/ZEOQDPolyORMOperatorsTopExt.h"

#include "ZEOGeometricObjects/ZEOGeoFactory.h"
#include "ZEOGeometricObjects/ZEOGeometryObjects.h"
#include "ZEOGeometricObjects/ZEOKVXDebug.h"
#include "ZEOMathStream/ZEOKVXOutput.h"
#include "ZEOPolyhedralObjects/ZEOPolyBody.h"
#include "ZEOQDModelInterfaces/ZEOTopology.h"
#include "ZEOQDOperatorsInterfaces/ZEOExactDistances.h"
#include "conversion/ZEOQDPolyBodyImporter.h"
#include "framework/ZEOQDPolyDump.h"
#include "framework/ZEOQDPolyLoader.h"
#include "framework/ZEOQDPolyVariables.h"
#include "orm/ZEOQDPolyORMUtilities.h"
#include "orm/src/OrmTraces.h"

namespace {

template <class List>
ZEOListPtrZEOIKVXObject ToObjects(const List& list) {
  return ZEOListPtrZEOIKVXObject(list);
}

}  // namespace

// ---------------------------------------------------------------------------------------------------------------------
// Options in records

void ZEOQDPolyORMOptions::DescribeBlock(ZEOQDPolyRecord& record, ZEORef<ZEOKVXOrmModel>& model) {
  // This version is that of the block only. The version of the record applies to the fields around it.
  _version = record.IsReading() ? 0 : 6;
  // The same calls read and write, so the order of the fields is the format. When reading, the 0
  // set above is replaced by the stored version, which decides on the optional fields below.
  record.Short("iORMVersion", _version);
  record.Require(_version >= 1 && _version <= 6);
  // With an unknown version the layout of what follows is unknown as well, so nothing more is
  // read.
  if (!record.IsSound()) return;

  ZEOQDPolyORMRecordModel(record, model);
  if (_version >= 2) record.Boolean("EnableConvergenceOnOrigin", convergesToOrigin);
  if (record.IsReading() && ZEOQDPolyVariables::PolyORMModel_CancelConvOnOriginInReplay != 0) convergesToOrigin = false;

  // When reading, these values are only starting values that the record replaces. Only counts are
  // stored here; the bodies and cells themselves arrive through TakeInputs.
  bool hasContext = originBodies.Size() > 0;
  _nbBodies = originBodies.Size();
  _nbCells = originCells.Size();
  record.Boolean("OriginContextSet", hasContext);
  if (hasContext) {
    record.UnsignedLong("NbOriginBodies", _nbBodies);
    record.UnsignedLong("NbFrozenCells", _nbCells);
  }
  int nbGroups = static_cast<int>(mergedFaces.size());
  record.UnsignedLong("NbGroupMergedFaces", nbGroups);
  record.Require(record.GetStream().IsSoundCount(nbGroups));
  _groupSizes.RemoveAll();
  for (int group = 0; group < nbGroups && record.IsSound(); ++group) {
    // When reading, mergedFaces has no groups yet, so only the sizes are collected for TakeInputs.
    int nbFaces = record.IsReading() ? 0 : mergedFaces[group].Size();
    record.UnsignedLong("", nbFaces);
    _groupSizes.Append(nbFaces);
  }
  // The densities of nodes are stored in the model.
  int nbNodesWithDensity = 0;
  record.UnsignedLong("NbNodesWithDensitySet", nbNodesWithDensity);
  // Writing always gives 0. A record with another count has its nodes and densities read into
  // locals and dropped, which brings the stream to the next field.
  if (nbNodesWithDensity != 0) {
    ZEORawCollint nodes;
    ZEOColl<float> densities;
    record.Longs("NodesWithDensitySet", nbNodesWithDensity, nodes);
    record.Require(record.GetStream().ReadFloats("DensitiesSet", nbNodesWithDensity, densities) == S_OK);
  }
  if (_version >= 3) {
    record.Boolean("IgnoreFrozenElements", ignoresFrozenElements);
    record.Boolean("IgnoreInvalidTags", ignoresInvalidTags);
  }
  // Records before version 5 have no such field, so merging is off for them whatever the options
  // held before.
  if (record.IsReading()) mergesIsoNodes = false;
  if (_version >= 5) {
    record.Boolean("MergeOfIsoNodes", mergesIsoNodes);
    if (mergesIsoNodes) record.Length("", mergeTolerance);
  }
}

// Takes the objects in the order anchor point, origin cells, groups of merged faces. With version
// 6, two cells and groups of 3 and 2 faces, input 1 is the anchor, 2 and 3 are the cells, 4 to 6
// the first group, 7 and 8 the second. Whatever follows goes to `left`.
HRESULT ZEOQDPolyORMOptions::TakeInputs(const ZEOQDPolyTopLoader& loader, ZEOListPtrZEOIKVXObject& left) {
  const ZEOListPtrZEOIKVXObject& further = loader.GetFurtherInputs();
  int position = _version >= 4 ? 1 : 0;  // skips the anchor point
  // At most one origin body is accepted, and from version 4 on the anchor point must be present.
  if (_nbBodies < 0 || _nbBodies > 1 || position > further.Size()) return E_FAIL;
  if (_nbBodies == 1) originBodies.Append(loader.GetReadInput<ZEOBody>(1));
  if (originBodies.Locate(nullptr)) return E_FAIL;
  const auto take = [&]<class T>(int count, ZEOColl<T*>& objects) {
    // The count comes from the record, so it is compared with the number of inputs left before any
    // is taken.
    if (count < 0 || count > further.Size() - position) return false;
    for (; count > 0; --count) objects.Append(ZEOKVXCast<T>(further[++position]));
    return true;
  };
  if (!take(_nbCells, originCells)) return E_FAIL;
  for (const int size : _groupSizes) {
    // A group is opened for each stored size, so the groups keep their numbering.
    if (!take(size, mergedFaces.emplace_back())) return E_FAIL;
  }
  left.RemoveAll();
  while (position < further.Size()) left.Append(further[++position]);
  return S_OK;
}

// ---------------------------------------------------------------------------------------------------------------------
// Construction and options

ZEOQDPolyORMOperatorsTopExt::ZEOQDPolyORMOperatorsTopExt(ZEOGeoPolyFactory& factory, const ZEOTopData& topData,
                                                         ZEOKVXOrmModel& model)
    : ZEOQDPolyOperTopExt(factory, topData),
      _Model(ZEORef<ZEOKVXOrmModel>::Share(&model)),
      _AnchorPoint(factory.GetGeoFactory()->CreateCartesianPoint(ZEOMathPoint())) {
  // Until SetMergeOfIsoNodes is called, the merge tolerance is the resolution of the operator's
  // tolerance.
  _Common.mergeTolerance = _Tolerance.GetResolution();
  if (_Tolerance.GetErrorCount() > 0) ZEOToleranceError(_Tolerance);
}

// The anchor point was created by the constructor and is removed with the operator.
ZEOQDPolyORMOperatorsTopExt::~ZEOQDPolyORMOperatorsTopExt() { _PolyFactory.Remove(_AnchorPoint); }

void ZEOQDPolyORMOperatorsTopExt::Clear() {
  ZEOQDPolyOperTopExt::Clear();
  _Mesh.reset();
  _Lock.Open();
}

// Unlike Clear, this closes the lock on the model, and it does so only if there was a mesh to
// drop.
void ZEOQDPolyORMOperatorsTopExt::DropMesh() {
  if (!_Mesh) return;
  _Mesh.reset();
  _Lock.Close(*_Model);
}

void ZEOQDPolyORMOperatorsTopExt::SetMergeOfIsoNodes(unsigned char on, const double* tolerance) {
  _Common.mergesIsoNodes = on != 0;
  // Switching off sets the tolerance to 0. Switching on with a null pointer takes the resolution,
  // otherwise the given value.
  _Common.mergeTolerance = !on ? 0.0 : tolerance ? *tolerance : _Tolerance.GetResolution();
}

bool ZEOQDPolyORMOperatorsTopExt::IsIsoNodesMergingActivated(double& tolerance) const {
  tolerance = _Common.mergeTolerance;
  return _Common.mergesIsoNodes;
}

HRESULT ZEOQDPolyORMOperatorsTopExt::SetOriginContext(const ZEOListPtrZEOBody& bodies, const ZEOListPtrZEOCell& cells) {
  // Exactly one body is required, and lists count from 1. On failure the former context stays in
  // place.
  if (bodies.Size() != 1 || !bodies[1]) return E_FAIL;
  _Common.originBodies = bodies;
  _Common.originCells = cells;
  return S_OK;
}

void ZEOQDPolyORMOperatorsTopExt::AddMergedFaces(const ZEOListPtrZEOFace& faces) {
  // An empty list makes no group.
  if (faces.Size() > 0) _Common.mergedFaces.push_back(faces);
}

int ZEOQDPolyORMOperatorsTopExt::CheckInputExt(ZEOKVXOutput& out) {
  // Without an origin context the check of the base class is skipped and 0 is returned.
  return IsOriginContextSet() ? ZEOQDPolyOperTopExt::CheckInputExt(out) : 0;
}

// The order of the further inputs is a contract with TakeInputs: anchor point, origin cells, then
// the faces group by group. Changing it here alone would assign the objects of stored records to
// the wrong lists.
void ZEOQDPolyORMOperatorsTopExt::RequireDefinitionOfInputAndOutputObjects() {
  AddInputObject(_AnchorPoint, ZEOFurtherInput);
  if (IsOriginContextSet()) {
    AddInputBody(GetOriginBody(), ZEOReadInput);
    AddInputObjects(ToObjects(_Common.originCells), ZEOFurtherInput);
  }
  for (const ZEOListPtrZEOFace& faces : _Common.mergedFaces) AddInputObjects(ToObjects(faces), ZEOFurtherInput);
}

void ZEOQDPolyORMOperatorsTopExt::DumpORMExt(ZEOKVXOutput& out) const {
  if (IsOriginContextSet()) {
    out << "  * An OriginContext is Set : \n      * Body origin  : " << ZEOQDPolyNameAndTag{GetOriginBody()} << "\n";
    if (_Common.originCells.Size() > 0) {
      out << "      * Number of origin frozen cells : " << _Common.originCells.Size() << "\n";
    }
  } else {
    out << "  * NO OriginContext\n";
  }
  out << "  * Number of groups of merged faces : " << static_cast<int>(_Common.mergedFaces.size()) << "\n";
  if (_Common.ignoresFrozenElements) out << "  * IgnoreFrozenElements is activated.\n";
  if (_Common.ignoresNonOptimizableElements) out << "  * IgnoreNonOptimizableElements is activated.\n";
  if (_Common.ignoresInvalidTags) out << "  * IgnoreInvalidTags is activated.\n";
  if (_Common.mergesIsoNodes) {
    out << "  * Merging of isoNodes too close to each other is activated. Tolerance = " << _Common.mergeTolerance
        << "\n";
  }
  if (_Common.convergesToOrigin) out << "  * Convergence onto the OriginBody is activated. \n";
}

void ZEOQDPolyORMOperatorsTopExt::CaptureFactory() const {
  ZEOUnicodeString path;
  // The debug path is only requested if saving is switched on.
  if (ZEOQDPolyVariables::ZEOOrmSaveModel == 0 || !ZEOQDPolyORMGetDebugFilePath("ExportedOriginBody.NKVX", path)) {
    return;
  }
  ZEOKVXDebug::Save(_PolyFactory.GetGeoFactory(), path, 0, 999);
}

// ---------------------------------------------------------------------------------------------------------------------
// The working mesh

HRESULT ZEOQDPolyORMOperatorsTopExt::CreateAndInitializePolyOrmMesh(const ZEOListPtrZEOCell* volumesToOptimize,
                                                                    const ZEOQDPolyORMSurfaceNeeds* needs) {
  // An existing mesh is reused and the arguments are then ignored. To apply other volumes, needs
  // or options, the mesh must be released first.
  if (_Mesh) return S_OK;
  // The faces of a frozen volume are frozen, too.
  ZEOListPtrZEOCell frozen = _Common.originCells;
  for (const ZEOCell* cell : _Common.originCells) {
    if (cell && cell->GetDimension() == 3) frozen.Append(cell->GetCells(2));
  }
  // A face between two frozen volumes is appended by both, and it may also have been given as a
  // frozen cell itself.
  frozen.RemoveDuplicates();
  if (ZEOQDPolyVariables::ZEOOrmSaveModel != 0 && IsDebugging()) DisplayOrigins();

  // DropMesh may have left the lock closed on the model. It is opened before IsLocked is asked
  // below.
  _Lock.Open();
  // The mesh is built in a local pointer and only handed to the member at the end. After a failure
  // _Mesh is still null, so the next call starts again.
  std::unique_ptr<ZEOQDPolyORMMesh> mesh = ZEOQDPolyORMMesh::Create(_Model->GetDimension());
  if (mesh->SetGroupsOfMergedFaces(_Common.mergedFaces) < 0) return E_FAIL;
  // A null pointer sets no tags at all, which differs from an empty list, for which an empty set
  // of tags is passed.
  if (volumesToOptimize) {
    ZEORawCollint tags;
    for (const ZEOCell* volume : *volumesToOptimize) {
      if (volume) tags.Append(volume->GetTag());
    }
    mesh->SetTagsToOptimize(tags);
  }
  // Read before the initialization, and used only to choose the message if the build fails.
  const bool isFree = !_Model->IsLocked();
  // The origin context has to be in the mesh before it is initialized from the model. If setting
  // it fails, the initialization is not tried.
  if ((IsOriginContextSet() && mesh->SetOriginContext(_Common.originBodies, frozen) != S_OK) ||
      mesh->InitializeFromOrmModel(*_Model, _Common.ignoresInvalidTags, _Common.convergesToOrigin, needs) < 0) {
    Trace() << "FAILED to build a PolyOrmMesh in an ORMOperator.\n";
    return Fail(isFree ? "QDPolyInPolyBody_InvalidInput_ERR_9230" : "QDPolyInModelInUse");
  }
  _Mesh = std::move(mesh);
  return S_OK;
}

void ZEOQDPolyORMOperatorsTopExt::DisplayOrigins() const {
  Trace() << "DISPLAY origin frozen cells : ";
  for (const ZEOCell* cell : _Common.originCells) Trace() << (cell ? cell->GetTag() : 0u) << " ";
  Trace() << "\nDISPLAY list faces of groups : ";
  for (const ZEOListPtrZEOFace& faces : _Common.mergedFaces) {
    for (const ZEOFace* face : faces) Trace() << (face ? face->GetTag() : 0u) << " ";
  }
  Trace() << "\nDISPLAY size of groups : ";
  // Prints where each group starts in the list of faces above, counted from 1. Groups of 3, 2 and
  // 4 faces give 1 4 6.
  int start = 1;
  for (const ZEOListPtrZEOFace& faces : _Common.mergedFaces) {
    Trace() << start << " ";
    start += faces.Size();
  }
  Trace() << "\n";
}

// ---------------------------------------------------------------------------------------------------------------------
// The result

HRESULT ZEOQDPolyORMOperatorsTopExt::GenerateBodyPH(ZEOPolyBody* polyBody, const ZEOMapOfPtrToInt& valueOfPolyCell,
                                                    ZEOBody*& result, ZEOMapOfPtrToInt& valueOfCell,
                                                    ZEOMapOfPtrToPtr* imageOfPolyCell,
                                                    ZEOMapOfPtrToPtr* polyVolumeOfVolume) const {
  // Cleared first, so that an import that yields no body can be recognized below.
  result = nullptr;
  const std::unique_ptr<ZEOQDPolyBodyImporter> importer(
      ZEOCreateQDPolyBodyImporter(_PolyFactory.GetGeoFactory(), GetSoftwareConfiguration(), polyBody));
  if (!importer) return E_FAIL;
  importer->SetFreezeMode(0);
  if (_Model->GetDimension() == 2) importer->SetSurfacicBodyOrientationVsMesh(1);
  const HRESULT code = importer->Run(result);
  if (code < 0 || !result) {
    Trace() << "DEBUG : FAILED TO IMPORT THE PolyBody into a BodyPH\n";
    // A success code without a body is turned into a failure.
    return code < 0 ? code : E_FAIL;
  }
  // Carries each value from a polyhedral cell to its image. Cells without image are left out
  // without an error.
  for (ZEOMapOfPtrToInt::Iterator it(valueOfPolyCell); !it.End(); ++it) {
    if (ZEOCell* image = importer->GetImage(static_cast<ZEOPolyCell*>(it.GetKey()))) {
      valueOfCell.Set(image, it.GetData());
    }
  }
  // This optional map covers vertices and edges only. Volumes have their own map below, which runs
  // the other way, from the new volume to the polyhedral one.
  if (imageOfPolyCell) {
    const auto addImage = [&](ZEOPolyCell* cell) {
      if (ZEOCell* image = importer->GetImage(cell)) imageOfPolyCell->Insert(cell, image);
    };
    for (int i = 1; i <= polyBody->GetNbVertices(); ++i) addImage(polyBody->GetVertex(i));
    for (int i = 1; i <= polyBody->GetNbEdges(); ++i) addImage(polyBody->GetEdge(i));
  }
  if (!polyVolumeOfVolume) return S_OK;
  HRESULT result3 = S_OK;
  for (int i = 1; i <= polyBody->GetNbVolumes(); ++i) {
    ZEOPolyCell* volume = polyBody->GetVolume(i);
    ZEOCell* image = importer->GetImage(volume);
    if (image) {
      polyVolumeOfVolume->Set(image, volume);
    } else {
      Trace() << "ERROR : GetImage is not working for a ZEOPolyVolume...\n";
      // A missing volume does not end the loop, so the other links are still set. The caller then
      // gets E_FAIL together with the imported body.
      result3 = E_FAIL;
    }
  }
  // The check in the other direction only writes traces and does not change the returned code.
  if (IsDebugging()) {
    for (const ZEOCell* volume : result->GetCells(3)) {
      if (polyVolumeOfVolume->Get(volume)) continue;
      Trace() << "ERROR : a ZEOVolume is not linked to any polyVolume at the end of GenerateBody\n";
    }
  }
  return result3;
}
