/*
 * Turns the polyhedral body of a run into the final body and records where its cells come from.
 * `BuildResult` drives this: it generates the body, tags its volumes, applies the origin surfaces,
 * simplifies the partition if there is one, hands the body over, and then fills the maps and the
 * journal. The simplifying steps may replace the body, so they take the pointer by reference and
 * leave ownership to the working objects. They share `_TagOfVolume` and `_Run.keyOfFace`, which
 * must fit the current body after each step, since the reports at the end read them.
 */
#include <algorithm>

#include "QDPolyBodyServices/ZEOQDPolyBodyDebugUtilities.h"
#include "ZEOGeometricObjects/ZEOGeoFactory.h"
#include "ZEOGeometricObjects/ZEOKVXJournal.h"
#include "ZEOPolyhedralObjects/ZEOPolyBody.h"
#include "ZEOQDModelInterfaces/ZEOTopology.h"
#include "ZEOQDPolyORMIsoSurfaceTopExt.h"
#include "ZEOQDPolyUtilities/ZEOVolumePartitionBodyToolKit.h"
#include "framework/ZEOQDPolyVariables.h"
#include "framework/ZEOQDPolyWorkingObjects.h"
#include "orm/src/OrmTraces.h"
#include "public/ZEOQDPolyMassProperties3DGeoOper.h"
#include "simplification/ZEOQDPolySimplifyTools.h"

// Makes the body for the caller, with its journal, from the polyhedral body of the iso-surface.

HRESULT ZEOQDPolyORMIsoSurfaceTopExt::BuildResult() {
  ZEOQDPolyWorkingObjects working;
  ZEOBody* result = nullptr;
  ZEOMapOfPtrToPtr polyVolumeOf;
  // Without partitions no volume map is requested, so `polyVolumeOf` stays empty and the loop
  // below does nothing.
  HRESULT code = GenerateBodyPH(_Run.polyBody.Get(), _Run.keyOfPolyFace, result, _Run.keyOfFace, nullptr,
                                options.partitions ? &polyVolumeOf : nullptr);
  // Added before `code` is tested, so that `working` also holds the body on the early returns.
  working.Add(result);
  for (ZEOMapOfPtrToPtr::Iterator it(polyVolumeOf); !it.End(); ++it) {
    // A zero tag isn't stored, because `FillVolumeMaps` takes 0 to mean that there is no entry.
    if (const int tag = _Run.tagOfPolyVolume.Get(it.GetData())) _TagOfVolume.Set(it.GetKey(), tag);
    if (_Run.smallCavities.Locate(static_cast<ZEOPolyVolume*>(it.GetData())) > 0) {
      _Run.cavitiesOfResult.Append(static_cast<ZEOCell*>(it.GetKey()));
    }
  }
  if (code >= 0) code = SetCanonicalSurfaces(*result);
  // The progress call stands first, so it is made even if `code` is already negative. A negative
  // return from it ends the run like a failure.
  if (SetProgressionValue(98) < 0 || code < 0) {
    Trace() << "FAILED to generate the intermediate BodyPH with all the areas\n";
    return E_FAIL;
  }
  if (options.partitions && SimplifyPartition(result, working) < 0) {
    Trace() << "ERROR while simplifying the volumes of the result.\n";
    return E_FAIL;
  }
  const char* folder = ZEOQDPolyVariables::OrmModel_FolderToCaptureIsoSurface;
  if (IsDebugging() && folder) {
    ZEOQDPolyBodyDebugUtilities::SaveBodyPHIntoPolyFile(folder, "visu_FinalResult.poly", result,
                                                        GetSoftwareConfiguration());
  }
  // `working` gives up the final body here and keeps the bodies that were replaced. The maps and
  // reports follow, because they must describe the cells of the final body.
  SetResult(working.Release(result));
  if (options.partitions) FillVolumeMaps(*result);
  code = ReportFaces(*result);
  if (options.partitions && code >= 0 && IsDebugging()) DisplayVolumes(*result);
  if (ZEOQDPolyVariables::ZEOOrmSaveModel != 0) PrintReferences(*result);
  return code;
}

// Gives each face the geometry of the origin faces of its group. Group 0 means that the face has
// no origin, and it is left as it is. A face without a key stops the run, since neither its
// origins nor its type could be found.
HRESULT ZEOQDPolyORMIsoSurfaceTopExt::SetCanonicalSurfaces(ZEOBody& result) {
  for (ZEOCell* face : result.GetCells(2)) {
    int key = 0;
    if (!_Run.keyOfFace.Locate(face, key)) {
      Trace() << "ERROR : a face of the resulting bodyPH is not in the map ZEOFace->Partition\n        Tag = "
              << face->GetTag() << "\n";
      return E_FAIL;
    }
    ZEOListPtrZEOGeometry origins;
    const int group = _Run.keys.Get(key).group;
    if (group != 0 &&
        (_Mesh->GetFacesOfGroup(group, origins) < 0 || AddCanonicityToFace(static_cast<ZEOFace*>(face), origins) < 0)) {
      return E_FAIL;
    }
  }
  return S_OK;
}

// Reports one item for each face: its origins, and the number of its type. If a face touches itself, there is an edge
// inside it, which has no origin.
HRESULT ZEOQDPolyORMIsoSurfaceTopExt::ReportFaces(const ZEOBody& result) {
  // Indexed by the face type of the key: type 0 gives -1, type 5 gives 4 and type 6 gives 1. A new
  // face type needs an entry here.
  static constexpr int numbers[] = {-1, 0, 1, 2, 3, 4, 1, 0, 0};
  ZEOKVXJournalList* journal = GetWorkingJournal();
  for (ZEOCell* cell : result.GetCells(2)) {
    auto* face = static_cast<ZEOFace*>(cell);
    const ZEOQDPolyORMFaceKey& key = _Run.keys.Get(_Run.keyOfFace.Get(face));
    // Kept even without a journal, because `GetZEOFacesOfType` answers from this list.
    _TypeOfFace.push_back({face, key.type});
    if (!journal) continue;
    const bool isFrozen = key.type == ZEOORMFrozenAndBorder && _Common.ignoresFrozenElements;
    auto* info = new ZEOKVXJournalInfo(isFrozen ? 0 : numbers[key.type]);
    ZEOListPtrZEOGeometry origins;
    if (key.group == 0) {
      journal->ReportCreation(origins, face, info);
    } else {
      _Mesh->GetFacesOfGroup(key.group, origins);
      journal->Report(ZEOKVXJournal::Modification, origins, {face}, info);
    }
  }
  if (!journal) return S_OK;
  for (ZEOCell* edge : result.GetCells(1)) {
    if (edge->IsOnBorder(result)) journal->ReportCreation({}, edge);
  }
  return S_OK;
}

void ZEOQDPolyORMIsoSurfaceTopExt::FillVolumeMaps(const ZEOBody& result) {
  for (ZEOCell* volume : result.GetCells(3)) {
    // A volume tag is 6 * group + type, so tag 14 means group 2 and type 2. Groups count from 1,
    // which makes group 2 `_VolumeGroups[1]`. Tags 1 to 5 have no group and give no image.
    const int tag = _TagOfVolume.Get(volume), group = tag / 6;
    if (tag == 0) {
      Trace() << "ERROR : a ZEOPolyVolume is not in the map ZEOPolyVolume -> OriginTag\n";
      continue;
    }
    if (!GetOriginBody() || group < 1) continue;
    if (group > std::ssize(_VolumeGroups)) {
      Trace() << "ERROR : a polyVOlume is linked to an id out of bound of the lsit of gropup of volumes\n";
      continue;
    }
    for (const ZEOCell* origin : _VolumeGroups[group - 1]) {
      // Each origin of the group gets the volume. The two lists grow together, so a volume and its
      // type have the same position.
      Images& images = _ImagesOfOrigin[static_cast<const ZEOVolume*>(origin)];
      images.volumes.Append(volume);
      images.types.Append(tag % 6);
    }
  }
}

// ---------------------------------------------------------------------------------------------------------------------
// The partition

HRESULT ZEOQDPolyORMIsoSurfaceTopExt::SimplifyPartition(ZEOBody*& result, ZEOQDPolyWorkingObjects& working) {
  // Cavities go first, because `cavitiesOfResult` refers to cells of the body as it was generated,
  // before another step replaces it.
  if (_Run.smallCavities.Size() > 0 && !ZEOQDPolyVariables::OrmModel_DeactivateSmallCavitiesRemoval &&
      RemoveSmallCavities(result, working) < 0) {
    return E_FAIL;
  }
  // Collected from the current `result`, which the removal of cavities may have replaced.
  ZEOListPtrZEOCell outside;
  for (ZEOCell* volume : result->GetCells(3)) {
    if (_TagOfVolume.Get(volume) % 6 == ZEOORMOutsideDesignSpace) outside.Append(volume);
  }
  if (outside.Size() > 0 && RemoveVolumes(result, outside, working) < 0) return E_FAIL;
  return SimplifyVolumes(result, working);
}

// Replaces the body by one without these volumes. `_TagOfVolume` isn't changed here, so the later
// steps rely on finding the remaining volumes in it under the same pointers.
HRESULT ZEOQDPolyORMIsoSurfaceTopExt::RemoveVolumes(ZEOBody*& result, const ZEOListPtrZEOCell& volumes,
                                                    ZEOQDPolyWorkingObjects& working) {
  const std::unique_ptr<ZEOVolumePartitionBodyToolKit> kit(
      ZEOCreateVolumePartitionBodyToolKit(result, GetSoftwareConfiguration()));
  ZEOBody* left = kit ? kit->CreateBodyFromVolumes(volumes, 1) : nullptr;
  if (!left) return E_FAIL;
  result = working.Add(left);
  return S_OK;
}

// Merges the volumes of each list into one, which gets the tag of the last volume.
HRESULT ZEOQDPolyORMIsoSurfaceTopExt::MergeVolumes(ZEOBody*& result, const std::vector<ZEOListPtrZEOCell>& lists,
                                                   ZEOQDPolyWorkingObjects& working) {
  ZEOQDPolySimplifyTools tools(*result, GetSoftwareConfiguration());
  for (const ZEOListPtrZEOCell& volumes : lists) tools.AddListOfVolumesToMerge(volumes);
  ZEOListPtrZEOFace removedFaces;
  ZEOMapOfPtrToPtr replacedBy;
  ZEOBody* merged = tools.BuildSimplifiedVolumicBody(&removedFaces, &replacedBy);
  if (!merged) return E_FAIL;
  // Lists with a common volume write to the same image, so the last of them decides. With {A, B}
  // and then {B, C}, the image first gets the tag of B and finally that of C. A list mustn't be
  // empty, since its last volume is read.
  for (const ZEOListPtrZEOCell& volumes : lists) {
    const int tag = _TagOfVolume.Get(volumes[volumes.Size()]);
    for (const ZEOCell* volume : volumes) {
      if (const void* image = replacedBy.Get(volume)) _TagOfVolume.Set(image, tag);
    }
  }
  result = working.Add(merged);
  return S_OK;
}

// Merges touching volumes that have the same origin and type.
HRESULT ZEOQDPolyORMIsoSurfaceTopExt::SimplifyVolumes(ZEOBody*& result, ZEOQDPolyWorkingObjects& working) {
  const std::unique_ptr<ZEOVolumePartitionBodyToolKit> kit(
      ZEOCreateVolumePartitionBodyToolKit(result, GetSoftwareConfiguration()));
  if (!kit) return E_FAIL;
  std::vector<ZEOListPtrZEOCell> pairs;
  for (ZEOCell* cell : result->GetCells(3)) {
    auto* volume = static_cast<ZEOVolume*>(cell);
    ZEOListPtrZEOVolume neighbours;
    ZEOListPtrZEOFace faces;
    kit->GetNeighbours(*volume, neighbours, faces);
    // A neighbour is listed once for each common face; without this, the same pair would be added
    // several times.
    neighbours.RemoveDuplicates();
    const int tag = _TagOfVolume.Get(volume);
    for (ZEOVolume* neighbour : neighbours) {
      // Comparing the cells' own tags lets only one of two volumes add the pair: of cells 7 and 9,
      // only 7 does. Volumes with tag 0 are of unknown origin and aren't matched with each other.
      if (tag != 0 && _TagOfVolume.Get(neighbour) == tag && volume->GetTag() < neighbour->GetTag()) {
        pairs.push_back({volume, neighbour});
      }
    }
  }
  // Having no pairs is a success that leaves the body as it is. Both volumes of a pair have the
  // same tag, so it doesn't matter here which one `MergeVolumes` copies.
  if (pairs.empty() || MergeVolumes(result, pairs, working) >= 0) return S_OK;
  Trace() << "ERROR : impossible to simplify a body.\n";
  return E_FAIL;
}

// Merges each cavity with the neighbour with which it has the largest common area. A cavity without neighbour is
// removed.
HRESULT ZEOQDPolyORMIsoSurfaceTopExt::RemoveSmallCavities(ZEOBody*& result, ZEOQDPolyWorkingObjects& working) {
  const std::unique_ptr<ZEOVolumePartitionBodyToolKit> kit(
      ZEOCreateVolumePartitionBodyToolKit(result, GetSoftwareConfiguration()));
  if (!kit) return E_FAIL;
  ZEOListPtrZEOCell isolated;
  ZEOListPtrZEOFace facesOfCavities;
  std::vector<ZEOListPtrZEOCell> pairs;
  for (ZEOCell* cavity : _Run.cavitiesOfResult) {
    auto* volume = static_cast<ZEOVolume*>(cavity);
    ZEOListPtrZEOFace facesOfVolume, faces;
    kit->GetFacesOfVolume(*volume, facesOfVolume);
    // Collected while the cavities still exist, for the update of the face keys at the end.
    facesOfCavities.Append(facesOfVolume);
    ZEOListPtrZEOVolume neighbours;
    kit->GetNeighbours(*volume, neighbours, faces);
    std::map<int, double> areaOf;  // by position of the neighbour in the list
    for (int k = 1; k <= neighbours.Size(); ++k) {
      const std::unique_ptr<ZEOQDPolyMassProperties3DGeoOper> measure(
          ZEOCreatePolyMassProperties3DGeoOper(_PolyFactory.GetGeoFactory(), GetSoftwareConfiguration(), faces[k]));
      // Adds up the faces shared with the same neighbour. For neighbours V, W, V with areas 1, 3
      // and 2.5, V gets 3.5 at position 1 and wins over W with 3, although W has the largest
      // single face.
      if (measure) areaOf[neighbours.Locate(neighbours[k])] += measure->GetWetArea();
    }
    // If areas are equal, the neighbour that comes first in the list is taken. Without a positive
    // area the cavity counts as isolated.
    const auto largest = std::ranges::max_element(areaOf, {}, [](const auto& entry) { return entry.second; });
    if (largest != areaOf.end() && largest->second > 0.0) {
      pairs.push_back({volume, neighbours[largest->first]});
    } else {
      isolated.Append(volume);
    }
  }
  const bool isDebugging = IsDebugging();
  if (isolated.Size() > 0 && RemoveVolumes(result, isolated, working) < 0) {
    if (isDebugging) Trace() << "FAILED to remove the small cavities near the void.\n";
    return E_FAIL;
  }
  // The last pair determines the tag of the common volume. It mustn't be that of a cavity.
  std::ranges::stable_partition(pairs, [&](const auto& pair) { return _Run.cavitiesOfResult.Locate(pair[2]) > 0; });
  if (!pairs.empty() && MergeVolumes(result, pairs, working) < 0) return E_FAIL;
  if (isDebugging) Trace() << "WARNING: body modified because of small cavities removed\n";
  // The volumes beside these faces have changed, and `ReportFaces` takes the face types from the
  // keys, so the keys must follow.
  UpdateFacesOf(*result, facesOfCavities);
  return S_OK;
}

// Updates the types of these faces from the volumes on both sides.
void ZEOQDPolyORMIsoSurfaceTopExt::UpdateFacesOf(const ZEOBody& result, const ZEOListPtrZEOFace& faces) {
  const std::unique_ptr<ZEOVolumePartitionBodyToolKit> kit(
      ZEOCreateVolumePartitionBodyToolKit(const_cast<ZEOBody*>(&result), GetSoftwareConfiguration()));
  // No volume, a volume without tag and an ignored non-optimizable one all count as outside. The
  // face type is therefore the same whether an outside volume is still present or already removed,
  // which `SimplifyPartition` does only later.
  const auto getTag = [this](const ZEOVolume* volume) {
    const int tag = volume ? _TagOfVolume.Get(volume) : 0;
    const bool isIgnored = _Common.ignoresNonOptimizableElements && tag % 6 == ZEOORMNotOptimizable;
    return tag == 0 || isIgnored ? int(ZEOORMOutsideDesignSpace) : tag;
  };
  for (const ZEOFace* face : faces) {
    // Faces between merged volumes may no longer be in the body.
    if (!result.IsHolding(*face)) continue;
    ZEOVolume *first = nullptr, *second = nullptr;
    kit->GetVolumesOfFace(*face, first, second);
    // Only the group comes from the old key, so the face keeps its origins while its type and both
    // volume tags are worked out anew. A face that is listed twice just gets the same key again.
    const int group = _Run.keys.Get(_Run.keyOfFace.Get(face)).group, behind = getTag(second), front = getTag(first);
    _Run.keyOfFace.Set(face,
                       _Run.keys.GetNumber({group, ZEOQDPolyORMGetFaceType(behind % 6, front % 6), behind, front}));
  }
}
