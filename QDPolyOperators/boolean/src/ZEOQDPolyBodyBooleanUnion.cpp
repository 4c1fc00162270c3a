// Unions of operands that have faces inside their matter.

#include <vector>

#include "WQ2CLAMP/ZEODisjointSets.h"
#include "ZEOGeometricObjects/ZEOGeoFactory.h"
#include "ZEOGeometricObjects/ZEOKVXJournal.h"
#include "ZEOQDModelInterfaces/ZEOTopology.h"
#include "ZEOQDPolyBodyBooleanTopExt.h"
#include "ZEOQDPolyUtilities/ZEOVolumePartitionBodyToolKit.h"
#include "framework/ZEOQDPolySubOperator.h"
#include "public/ZEOQDPoly3DPartitionTopOper.h"

// The union was divided, so that the faces between the volumes of an operand stay. Those that it made itself go, and
// those that no longer divide anything.
HRESULT ZEOQDPolyBodyBooleanTopExt::CleanUnion() {
  Faces kept, inner, surface;
  ZEOQDPolyFullCellInBodyTools(*GetResult(), GetSoftwareConfiguration()).GetAllFaces(kept, inner, surface);
  // Without inner faces there is nothing to clean, and the result stays as it is.
  if (inner.cells.Size() == 0) return S_OK;
  ZEOQDPolyWorkingObjects working;
  ZEOBody& divided = *working.Add(GetResult());
  // `working` has taken over the divided union, which is still needed for the reports at the end.
  // If a later step fails, no half-cleaned result is left behind.
  SetResult(nullptr);

  ZEOSetOfPtr ofOperands;
  CollectImagesOfFullFaces(ofOperands);
  ZEOListPtrZEOCell deleted;
  for (ZEOCell* face : inner.cells) {
    if (ofOperands.Contains(face)) {
      // No orientation fits a face that has matter on both sides.
      kept.Append(face, ZEOOrientationUnknown);
    } else {
      deleted.Append(face);
    }
  }
  ZEOBody* result = MakeVolumes(kept, ofOperands);
  if (!result) return E_FAIL;

  ZEOBody* cleaned = nullptr;
  ZEOListPtrZEODomain removed;
  ZEOMapOfPtrToPtr originals;
  if (ZEOQDPolyFullCellInBodyTools(*result, GetSoftwareConfiguration())
          .CleanFullCellsInBody(cleaned, removed, originals)) {
    // Cleaning may return the same body or a new one. Only in the second case is the old one a
    // leftover.
    if (cleaned != result) working.Add(result);
    result = cleaned;
    for (const ZEODomain* domain : removed) {
      // These faces join the deleted ones, so that ReportModifications also merges the volumes
      // they separated.
      for (ZEOCell* cell : domain->GetOrientedCells()) deleted.Append(cell);
    }
  }
  ReportModifications(divided, *result, deleted, originals);
  ReportDeletion(deleted);
  SetResult(result);
  return S_OK;
}

// The inner faces have matter on both sides. Null on failure.
ZEOBody* ZEOQDPolyBodyBooleanTopExt::MakeVolumes(const Faces& faces, const ZEOSetOfPtr& innerFaces) {
  ZEOQDPolyWorkingObjects working;
  ZEOListPtrZEODomain skins, innerSkins;
  ZEOBody* skinBody = working.Add(CreateBodyFromListOfCells(faces.cells, &faces.orientations, &skins));
  for (ZEODomain* skin : skins) {
    // The first face stands for its whole skin, which relies on no skin mixing inner faces with
    // outer ones.
    if (innerFaces.Contains(skin->GetCell(1))) innerSkins.Append(skin);
  }
  ZEOQDPolySubOperator partition(ZEOTopData(GetSoftwareConfiguration()), [&](ZEOTopData* topData) {
    return ZEOCreatePoly3DPartitionTopOper(&_PolyFactory, topData, skinBody);
  });
  if (!partition) return nullptr;
  partition->SetVolumeFilterMode(1);
  partition->SetListOfFullDomains(innerSkins);
  partition->SetSmartVolumeBodies({_Operands[0], _Operands[1]});
  return RunSubOperator(partition, 90.0, 98.0) == S_OK ? partition.TakeResult() : nullptr;
}

// The journals know the cells of the divided union. Some faces were copied since then, and volumes between which a face
// went are one now.
void ZEOQDPolyBodyBooleanTopExt::ReportModifications(ZEOBody& divided, ZEOBody& result,
                                                     const ZEOListPtrZEOCell& deletedFaces,
                                                     const ZEOMapOfPtrToPtr& originals) {
  const auto report = [&](ZEOCell& from, ZEOCell& to) {
    // Changes of volumes reach the working journal only in volume journal mode, while the cell
    // tracker gets them in any case.
    ZEOKVXJournalList* journal = from.GetDimension() == 2 || _VolumeJournalMode ? GetWorkingJournal() : nullptr;
    if (journal) journal->Report(ZEOKVXJournal::Modification, {&from}, {&to});
    if ((journal = GetCellTrackerWorkingJournal())) journal->Report(ZEOKVXJournal::Modification, {&from}, {&to});
  };
  using Kit = ZEOVolumePartitionBodyToolKit;
  const std::unique_ptr<Kit> before(ZEOCreateVolumePartitionBodyToolKit(&divided, GetSoftwareConfiguration()));
  const std::unique_ptr<Kit> after(ZEOCreateVolumePartitionBodyToolKit(&result, GetSoftwareConfiguration()));
  ZEOListPtrZEOCell volumes, faces;
  divided.GetCells(volumes, 3);
  result.GetCells(faces, 2);
  ZEOMapOfPtrToInt numbers;
  for (int i = 1; i <= volumes.Size(); ++i) numbers.Set(volumes[i], i);

  // Volumes are numbered from 1, hence the extra element. If a face between volumes 1 and 2 is
  // deleted, both get the same representative and later the same image, while volume 3 keeps its
  // own.
  ZEODisjointSets merged(volumes.Size() + 1);
  ZEOVolume *sides[2], *newSides[2];
  for (ZEOCell* face : deletedFaces) {
    // An inner face has a volume on each side, and this step counts on that: neither pointer is
    // checked before the two are joined.
    before->GetVolumesOfFace(*static_cast<ZEOFace*>(face), sides[0], sides[1]);
    merged.Join(numbers.Get(sides[0]), numbers.Get(sides[1]));
  }
  std::vector<ZEOVolume*> images(volumes.Size() + 1);
  for (ZEOCell* cell : faces) {
    auto* face = static_cast<ZEOFace*>(cell);
    // Stays the face itself if the map has no entry, which means that it wasn't copied.
    ZEOFace* original = face;
    if (originals.Locate(face, original)) report(*original, *face);
    // The old volumes are looked up with the original, because the divided union doesn't know the
    // copy. The results are matched by index, so side 0 of a copy must be side 0 of its original.
    before->GetVolumesOfFace(*original, sides[0], sides[1]);
    after->GetVolumesOfFace(*face, newSides[0], newSides[1]);
    for (const int side : {0, 1}) {
      // Outer faces have no volume on one side, and that side is skipped. Several faces may set
      // the same image, which does no harm as they border the same new volume.
      if (sides[side]) images[merged.Find(numbers.Get(sides[side]))] = newSides[side];
    }
  }
  for (int i = 1; i <= volumes.Size(); ++i) {
    // A merged group yields one report for each old volume, all with the same target. Nothing is
    // reported if no remaining face borders the group or if the volume is unchanged.
    ZEOVolume* image = images[merged.Find(i)];
    if (image && image != volumes[i]) report(*volumes[i], *image);
  }
}
