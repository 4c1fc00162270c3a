#include <algorithm>
#include <cmath>
#include <map>
#include <tuple>

#include "WQ2CLAMP/ZEODisjointSets.h"
#include "ZEOPolyhedralBodyOperators/ZEOPolyBodyArea.h"
#include "ZEOPolyhedralBodyOperators/ZEOPolyBodyHealingWithOverlay.h"
#include "ZEOPolyhedralBodyOperators/ZEOPolyBodyIsClosed.h"
#include "ZEOPolyhedralBodyOperators/ZEOPolyBodyWithVolumesConvertor.h"
#include "ZEOPolyhedralBodyOperators/ZEOPolyIsZEOBodyReady.h"
#include "ZEOPolyhedralObjects/ZEOPolyBodyCopier.h"
#include "ZEOPolyhedralObjects/ZEOPolyBodyIterators.h"
#include "ZEOPolyhedralObjects/ZEOPolyMeshImpl.h"
#include "ZEOPolyhedralObjects/ZEOPolyTrianglePartitionDefiner.h"
#include "ZEOPolyhedralOperators/ZEOPolySkinNesting.h"
#include "ZEOQDPolyORMIsoSurfaceTopExt.h"
#include "ZEOQDPolyORMVolumeTyper.h"
#include "orm/ZEOQDPolyORMUtilities.h"
#include "orm/src/OrmTraces.h"

// Builds the polyhedral body of the iso-surface: closed, and in a partition with its volumes. It usually is valid at
// once, and only has to be healed where iso-nodes were moved onto the origin body.

namespace {

constexpr double HealingStart = 48, HealingEnd = 87;  // percent of the progress
constexpr int LocationOfWalls = 3;                    // of faces with the same volume on both sides

bool HasTetrahedraAlone(const ZEOKVXOrmModel& model) {
  for (int rank = 1; rank <= model.GetNbElements(); ++rank) {
    if (model.GetElementData(rank).nodeIds.size() != 4) return false;
  }
  return true;
}

}  // namespace

HRESULT ZEOQDPolyORMIsoSurfaceTopExt::BuildVolumes() {
  const HRESULT result = options.partitions ? BuildPartition() : BuildSolid();
  return result >= 0 && IsDebugging() ? CheckMaps() : result;
}

// Returns whether each triangle lies in an element, and the elements lie side by side. Then no triangle crosses another
// one.
//
// Elements lie side by side if none is folded and the border of the model is a valid solid. That is much faster to
// check than the surface. As hosts run the same model with one iso-value after the other, the model stores the result,
// except for hexahedra: their division depends on the densities. This check runs while the surface, with `nbTriangles`,
// is divided into faces. It gives up if the border has more triangles.
bool ZEOQDPolyORMIsoSurfaceTopExt::IsSurfaceInElements(int nbTriangles) const {
  if (!_Run.isSurfaceInPlace || !_Mesh->IsNumberedAlike()) return false;
  const double resolution = _Tolerance.GetResolution();
  if (_Model->AreKnownSideBySide(resolution)) return true;
  struct OneFace : ZEOPolyTrianglePartitionDefiner {
    int GetValue(int) const override { return 1; }
  } oneFace;
  const ZEORef<ZEOPolyMeshImpl> mesh = _Mesh->MakeBorder();
  if (mesh->GetNbTriangles() > nbTriangles) return false;
  ZEORef<ZEOPolyBody> border;
  if (ZEOQDPolyORMSubdivideSurface(*mesh, oneFace, border.Out(), nullptr) < 0 || Poly::SetSolidType(border.Get()) < 0 ||
      ZEOPolyIsZEOBodyReady(border.Get(), _Tolerance, 0, GetSoftwareConfiguration(), nullptr) != S_OK) {
    return false;
  }
  if (HasTetrahedraAlone(*_Model)) _Model->SetSideBySide(resolution);
  return true;
}

HRESULT ZEOQDPolyORMIsoSurfaceTopExt::CheckIfReady() const {
  const HRESULT ready =
      _Run.isSurfaceInElements
          ? ZEOPolyIsZEOBodyReady(*_Run.polyBody, _Tolerance, _Run.movedPlaces, GetSoftwareConfiguration())
          : ZEOPolyIsZEOBodyReady(_Run.polyBody.Get(), _Tolerance, 0, GetSoftwareConfiguration(), nullptr);
  if (ready < 0) Trace() << "FAILED to check the polyBody FullResult\n";
  return ready;
}

HRESULT ZEOQDPolyORMIsoSurfaceTopExt::BuildSolid() {
  SaveCapture("visu_PolyBody_Vol.poly", _Run.polyBody.Get());
  const HRESULT ready = CheckIfReady();
  if (ready < 0) return ready;
  if (ready > 0) {
    if (IsDebugging()) {
      Trace() << "WARNING : PolyBody manifold after the subdividor, but still not BodyReady. Heal is used.\n";
    }
    ZEOQDPolyORMHealingObserver origins;
    if (SetProgressionValue(HealingStart) < 0 || HealWithOverlay(origins) < 0) {
      Trace() << "FAILED to heal the polyBody\n";
      return E_FAIL;
    }
  }
  if (SetProgressionValue(HealingEnd) < 0) return E_FAIL;
  if (ready > 0 && ZEOPolyBodyIsClosed::IsBodyClosed(_Run.polyBody.Get()) != 0) {
    Trace() << "FAILED : the isosurface PolyBody is not closed. Should never happen.\n";
    return E_FAIL;
  }
  return SetProgressionValue(89) < 0 ? E_FAIL : S_OK;
}

// If only the border of the frozen parts is wanted, the normal parts are no volumes.
bool ZEOQDPolyORMIsoSurfaceTopExt::IsVolumeOfResult(int tag) const {
  const int type = tag % 6;
  if (type == ZEOORMUnknownVolume || type == ZEOORMOutsideDesignSpace) return false;
  return options.boundaryMode != 3 || (type != ZEOORMInside && type != ZEOORMOutside);
}

HRESULT ZEOQDPolyORMIsoSurfaceTopExt::BuildPartition() {
  for (int i = 1; i <= _Run.polyBody->GetNbFaces(); ++i) {
    ZEOPolyFace* face = _Run.polyBody->GetFace(i);
    if (!_Run.keyOfPolyFace.Get(face)) {
      Trace() << "ERROR : Face not in map between polyFace and type. Face : " << face->GetCellTag() << "\n";
      return E_FAIL;
    }
    const ZEOQDPolyORMFaceKey& key = _Run.keys.Get(_Run.keyOfPolyFace.Get(face));
    if (IsVolumeOfResult(key.behind) && IsVolumeOfResult(key.front)) face->SetRelativeOrientation(0);
  }
  SaveCapture("visu_BeforePolyVolume.poly", _Run.polyBody.Get());
  // Volumes and faces are checked together. If they aren't valid, the healing begins with the faces alone.
  const ZEORef<ZEOPolyBody> faces = _Run.polyBody;
  const ValueOfCell keyOfPolyFace = _Run.keyOfPolyFace;
  HRESULT ready = S_FALSE;
  if (ConvertIntoVolumes() >= 0) {
    ready = CheckIfReady();
    if (ready < 0) return ready;
    if (ready > 0 && IsDebugging()) {
      Trace() << "WARNING : PolyBody not BodyReady. Heal is used to generate the polyVolumes. [Case 2]\n";
    }
  }
  if (SetProgressionValue(HealingStart) < 0) return E_FAIL;
  if (ready > 0) {
    _Run.polyBody = faces;
    _Run.keyOfPolyFace = keyOfPolyFace;
    _Run.tagOfPolyVolume.RemoveAll();
    _Run.smallCavities.RemoveAll();
    if (HealPartition() < 0) {
      Trace() << "FAILED to heal the polyBody\n";
      return E_FAIL;
    }
  }
  return SetProgressionValue(HealingEnd) < 0 ? E_FAIL : S_OK;
}

// Numbers the volumes. Groups of origin volumes are connected if the model has no face between them, and all kinds of
// elements are if the border of the whole model is wanted.
void ZEOQDPolyORMIsoSurfaceTopExt::NumberVolumes(const std::set<std::pair<int, int>>& openPairs) {
  const int count = 6 * _Run.groupOfTag.Get(0);
  ZEODisjointSets together(count);
  for (const auto& [tag, other] : openPairs) together.Join(tag, other);
  for (int tag = 0; tag < count && options.boundaryMode == 1; ++tag) together.Join(tag, tag / 6 * 6);
  for (int tag = 0; tag < count; ++tag)
    _Run.numberOfVolume.push_back(IsVolumeOfResult(tag) ? together.Find(tag) + 1 : 0);
}

HRESULT ZEOQDPolyORMIsoSurfaceTopExt::ConvertIntoVolumes() {
  ZEOMapOfPtrToInt behind, front;
  for (ZEOMapOfPtrToInt::Iterator it(_Run.keyOfPolyFace); !it.End(); ++it) {
    const ZEOQDPolyORMFaceKey& key = _Run.keys.Get(it.GetData());
    behind.Set(it.GetKey(), _Run.numberOfVolume[key.behind]);
    front.Set(it.GetKey(), _Run.numberOfVolume[key.front]);
  }
  ZEOPolyBodyWithVolumesConvertor convertor;
  convertor.SetSoftwareConfiguration(GetSoftwareConfiguration());
  convertor.SetSides(behind, front);
  ZEOQDPolyORMHealingObserver origins;
  ZEORef<ZEOPolyBody> converted;
  if (convertor.Run(_Run.polyBody.Get(), nullptr, converted.Out(), &origins) < 0) {
    if (IsDebugging()) Trace() << "FAILED while creating the polyVolumes\nThe healing is used as a by-pass\n";
    return E_FAIL;
  }
  _Run.formerPolyBody = _Run.polyBody;
  _Run.polyBody = converted;
  if (UpdateMapsAfterHealing(origins) < 0) Trace() << "FAILED to update the maps after the VolumesConvertor.\n";
  SaveCapture("visu_AfterPolyVolume.poly", _Run.polyBody.Get());
  return UpdateMapPolyVolToOriginTagAndType(origins, nullptr);
}

HRESULT ZEOQDPolyORMIsoSurfaceTopExt::HealPartition() {
  ValueOfCell tagOfVolume;
  ZEOListPtrZEOPolyVolume mixed;
  if (AddVolumesByNumber(tagOfVolume, mixed) < 0) return E_FAIL;
  const std::map<int, double> before = MeasureVolumes(tagOfVolume);
  ZEOQDPolyORMHealingObserver origins;
  if (HealWithOverlay(origins) < 0) return E_FAIL;
  for (const ZEOPolyVolume* volume : mixed) tagOfVolume.Set(volume, 0);  // their faces have to decide
  if (UpdateMapPolyVolToOriginTagAndType(origins, &tagOfVolume) < 0) return E_FAIL;
  if (AreVolumesKept(before, MeasureVolumes(_Run.tagOfPolyVolume))) return S_OK;
  Trace() << "FAILED : the healing changed the volumes of the polyBody\n";
  return E_FAIL;
}

// Adds volumes to a copy of the body: one for each number, whether it is connected or not. Without volumes, all matter
// would count as one, and the healing would leave no wall where layers of different volumes coincide. `mixed` receives
// the volumes whose faces have several tags.
HRESULT ZEOQDPolyORMIsoSurfaceTopExt::AddVolumesByNumber(ValueOfCell& tagOfVolume, ZEOListPtrZEOPolyVolume& mixed) {
  if (_Run.polyBody->GetNbVolumes() > 0) {
    tagOfVolume = _Run.tagOfPolyVolume;
    return S_OK;
  }
  ZEORef<ZEOPolyBody> copy;
  if (ZEOPolyBodyCopier(4).DoCopy(_Run.polyBody.Get(), copy.Out(), nullptr, nullptr, nullptr, nullptr, nullptr, 1) <
      0) {
    return E_FAIL;
  }
  ValueOfCell keyOfFace;
  std::map<int, ZEOPolyVolume*> volumeOf;
  for (int i = 1; i <= copy->GetNbFaces(); ++i) {
    ZEOPolyFace* face = copy->GetFace(i);
    const int number = _Run.keyOfPolyFace.Get(_Run.polyBody->GetFace(i));
    keyOfFace.Set(face, number);
    const ZEOQDPolyORMFaceKey& key = _Run.keys.Get(number);
    const int behind = _Run.numberOfVolume[key.behind], front = _Run.numberOfVolume[key.front];
    for (const auto& [volume, tag, orientation] : {std::tuple(behind, key.behind, 1), {front, key.front, -1}}) {
      if (volume == 0) continue;
      ZEOPolyVolume*& polyVolume = volumeOf[volume];
      if (!polyVolume) tagOfVolume.Set(polyVolume = copy->MakeVolume(), tag);
      if (tagOfVolume.Get(polyVolume) != tag) mixed.AppendOnce(polyVolume);
      if (behind != front) {
        copy->VolumeAddFace(polyVolume, face, orientation, 1);
      } else if (orientation == 1) {
        copy->VolumeAddFace(polyVolume, face, 0, LocationOfWalls);
      }
    }
  }
  _Run.keyOfPolyFace = keyOfFace;
  _Run.polyBody = copy;
  return S_OK;
}

// Returns how much the volumes of each number enclose.
std::map<int, double> ZEOQDPolyORMIsoSurfaceTopExt::MeasureVolumes(const ValueOfCell& tagOfVolume) const {
  ZEOPolySkinNesting skins(_Tolerance.GetResolution());
  std::map<int, double> sums;
  for (int i = 1; i <= _Run.polyBody->GetNbVolumes(); ++i) {
    const ZEOPolyVolume* volume = _Run.polyBody->GetVolume(i);
    const int skin = skins.AddSkin();
    for (ZEOPolyCellOrbit* shell = volume->GetFirstOrbit(); shell; shell = shell->GetNextOrbit()) {
      if (shell->GetLocation() == LocationOfWalls) continue;
      for (ZEOPolyCellOrbitFaceIterator it(shell); !it.End(); ++it) {
        skins.AddMesh(*it.GetFace()->GetSurface()->GetMesh(), it.GetFaceOrientation());
      }
    }
    sums[_Run.numberOfVolume[tagOfVolume.Get(volume)]] += skins.GetVolume({{skin, 1}});
  }
  return sums;
}

// The healing moves few points, by no more than the resolution, and assigns what folded elements cover several times to
// one volume. A larger change means that a wall was lost.
bool ZEOQDPolyORMIsoSurfaceTopExt::AreVolumesKept(const std::map<int, double>& before,
                                                  const std::map<int, double>& after) const {
  double area = 0.0, folded = 0.0;
  for (int i = 1; i <= _Run.polyBody->GetNbFaces(); ++i)
    area += ZEOPolyBodyArea::ComputeFaceArea(_Run.polyBody->GetFace(i));
  for (const ZEOQDPolyORMElement* element : _Mesh->GetElements()) {
    folded += std::max(0.0, -element->GetSense() * element->GetSignedVolume());
  }
  const double allowed = 0.1 * _Tolerance.GetResolution() * area + 0.5 * folded;
  return std::ranges::all_of(before, [&](const auto& entry) {
    const auto found = after.find(entry.first);
    return std::abs(entry.second - (found != after.end() ? found->second : 0.0)) <= allowed;
  });
}

HRESULT ZEOQDPolyORMIsoSurfaceTopExt::HealWithOverlay(ZEOQDPolyORMHealingObserver& origins) {
  ZEOPolyBodyHealingWithOverlayVolumicOptions healingOptions;
  healingOptions.SetSoftwareConfiguration(GetSoftwareConfiguration());
  healingOptions.SetQDTolerance(_Tolerance);
  healingOptions.SetOverlayTolerance(_Tolerance.GetResolution());
  if (options.partitions) {
    healingOptions.SetVolumePartition(1);
    healingOptions.SetKeepDividing(2, true);
    healingOptions.SetMinSpacePartitionValue(0.0);
    healingOptions.SetMinSpacePartitionThickness(0.0);
  }
  ZEOPolyBodyHealingWithOverlay healing(healingOptions);
  ZEORef<ZEOProgressCallbackAdapter> progress =
      StartChildProgressCallback(HealingStart, HealingEnd - (HealingEnd - HealingStart) / 10.0);
  healing.SetProgressCallback(progress.Get());
  const HRESULT result = healing.Run(_Run.polyBody.Get(), nullptr, 0);
  if (EndChildProgressCallBack(progress) < 0) return E_FAIL;
  if (result < 0) {
    Trace() << "PolyBodyHealingWithOverlay FAILED\n";
    SaveCapture("visu_FAILED_PolyBody.poly", _Run.polyBody.Get());
    return result;
  }
  ZEORef<ZEOPolyBody> healed;
  if (healing.GetResult(healed.Out(), &origins) != S_OK) {
    Trace() << "FAILED to get the result of PolyBodyHealingWithOverlay\n";
    return E_FAIL;
  }
  _Run.formerPolyBody = _Run.polyBody;
  _Run.polyBody = healed;
  if (UpdateMapsAfterHealing(origins) < 0) {
    Trace() << "FAILED to update the maps after the healingWithOverlay.\n";
    return E_FAIL;
  }
  SaveCapture("visu_HEALED_PolyBody.poly", _Run.polyBody.Get());
  return S_OK;
}

// Transfers the keys from the old faces to the new ones.
HRESULT ZEOQDPolyORMIsoSurfaceTopExt::UpdateMapsAfterHealing(const ZEOQDPolyORMHealingObserver& origins) {
  const ZEOMapOfPtrToInt former = _Run.keyOfPolyFace;
  _Run.keyOfPolyFace.RemoveAll();
  for (int i = 1; i <= _Run.polyBody->GetNbFaces(); ++i) {
    const ZEOPolyFace* face = _Run.polyBody->GetFace(i);
    const ZEOQDPolyORMHealingObserver::Sources* sources = origins.GetSources(face);
    if (!sources) continue;
    int key = 0;
    if (!sources->empty()) {
      key = ChooseKey(*face, *sources, former);
    } else {
      key = _Run.keys.GetNumber({0, ZEOORMOptimized, 0, 0});
      if (IsDebugging()) {
        Trace() << "WARNING: a face has been generated from nothing during the healing.\n   PolyFace tag = "
                << face->GetCellTag() << "\n";
      }
    }
    if (key == 0 && sources->size() == 1) {
      Trace() << "ERROR : a polyFace is not in the map polyFace<->TypeOfFace.\n";
      return E_FAIL;
    }
    _Run.keyOfPolyFace.Set(face, key);
  }
  return S_OK;
}

// Returns the key of the strongest type among the sources. If the face was reversed, its sides are swapped.
int ZEOQDPolyORMIsoSurfaceTopExt::ChooseKey(const ZEOPolyFace& face,
                                            const ZEOQDPolyORMHealingObserver::Sources& sources,
                                            const ZEOMapOfPtrToInt& former) {
  int best = 0, orientation = 1;
  const bool isTold = IsDebugging() && sources.size() > 1;
  if (isTold) {
    Trace() << "WARNING: the healing merged at least two faces into a new one.\n   Cell Tag new face : "
            << face.GetCellTag() << "\n   Cell Tag old faces : ";
  }
  for (const auto& source : sources) {
    const int number = former.Get(source.cell);
    if (number == 0) continue;
    const ZEOQDPolyORMFaceKey &key = _Run.keys.Get(number), &bestKey = _Run.keys.Get(best);
    const int rank = ZEOQDPolyORMGetPriorityOfType(key.type), bestRank = ZEOQDPolyORMGetPriorityOfType(bestKey.type);
    // Faces on no origin face come last.
    const auto getGroup = [](const ZEOQDPolyORMFaceKey& of) { return of.group == 0 ? INT_MAX : of.group; };
    const bool isBetter = key.type == bestKey.type ? getGroup(key) < getGroup(bestKey) : rank < bestRank;
    if (isTold) Trace() << source.cell->GetCellTag() << "(type=" << key.type << "), ";
    if (best != 0 && !isBetter) continue;
    best = number;
    orientation = source.orientation;
  }
  if (isTold) Trace() << "\n";
  return orientation < 0 && best != 0 ? _Run.keys.GetNumber(_Run.keys.Get(best).GetTurned()) : best;
}

HRESULT ZEOQDPolyORMIsoSurfaceTopExt::UpdateMapPolyVolToOriginTagAndType(const ZEOQDPolyORMHealingObserver& origins,
                                                                         const ValueOfCell* tagOfFormerVolume) {
  ZEOQDPolyORMVolumeTyper typer(*_Run.polyBody, origins, tagOfFormerVolume, _Run.keys, _Run.keyOfPolyFace);
  const HRESULT result =
      typer.Run(_Run.tagOfPolyVolume, 0.5 * _Mesh->ComputeEdgeLengthStatistics(false), _Run.smallCavities);
  if (result < 0) Trace() << "FAILED to uptade the map PolyVol->OriginTagAndType after the healing\n";
  return result;
}
