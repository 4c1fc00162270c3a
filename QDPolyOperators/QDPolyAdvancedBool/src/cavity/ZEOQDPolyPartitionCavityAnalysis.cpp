// Finds out what the cells of the partition are: matter, cavities, or lids.

#include <memory>

#include "QDPolyBodyServices/ZEOQDPolyOperBodyJournal.h"
#include "ZEOGeometricObjects/ZEOGeoFactory.h"
#include "ZEOQDModelInterfaces/ZEOTopology.h"
#include "ZEOQDPolyCavityExtractTopExt.h"
#include "ZEOQDPolyPartitionCavityEngine.h"
#include "public/ZEOQDPolyMassProperties3DGeoOper.h"

// Follows the cells of the operands into the partition: faces yield the lids, volumes the matter.
// Cells of healed cavities are passed over in both loops, so a cavity filled by healing isn't
// taken for matter.
void ZEOQDPolyPartitionCavityEngine::AnalyzeOperandBodies() {
  ZEOListPtrZEOFace orphanLids;
  for (ZEOQDPolyWrappingOperandJournalIterator it(_Owner); !it.IsEnd(); it.Next()) {
    const ZEOQDPolyOperBodyJournal& journal = *it.GetJournal();
    ZEOBody& operand = journal.GetInitialBody();
    PutNameAndColor(&operand, &operand == _HealedOperandBody ? "PH_HealedOperandBody" : "PH_OperandBody", {15, 15, 13});
    Capture(&operand);
    const auto isHealedCavity = [&](const ZEOCell* cell) { return _HealedCavities && _HealedCavities->Contains(cell); };
    for (ZEOCell* face : operand.GetCells(2)) {
      const ZEOQDPolyOperCellJournal* cellJournal = journal.GetPolyOperCellJournal(*face);
      if (isHealedCavity(face) || !cellJournal) continue;
      ZEOListPtrZEOCell images;
      cellJournal->GetImageCells(images, 1, 0);
      // The face has an entry but nothing of it is left in the partition. Such faces are only
      // traced, whereas those without an entry were skipped above.
      if (images.Size() == 0) orphanLids.Append(static_cast<ZEOFace*>(face));
      for (ZEOCell* image : images) _LidFaces.Append(static_cast<ZEOFace*>(image));
    }
    for (ZEOCell* volume : operand.GetCells(3)) {
      if (!isHealedCavity(volume)) AddMatter(*volume, journal);
    }
  }
  TraceCells("PH_OrphanLidsBody", orphanLids, {0, 0, 0});
  CollectInputDefects();
}

// Adds a volume of an operand, and the volumes of the partition that come from it.
void ZEOQDPolyPartitionCavityEngine::AddMatter(ZEOCell& volume, const ZEOQDPolyOperBodyJournal& journal) {
  _SolidMatter.Append(&volume);
  ZEOListPtrZEOCell images;
  // Without an entry the image list stays empty. The volume still counts as solid matter and is
  // still made known to the containers.
  if (const ZEOQDPolyOperCellJournal* ofVolume = journal.GetPolyOperCellJournal(volume)) {
    ofVolume->GetImageCells(images, 1, 0);
  }
  for (ZEOCell* image : images) _SetOfMatterVolumes.Insert(image);
  _Containers.AddImages(volume, images);
}

// Relies on AnalyzeOperandBodies having entered the images of the operands as matter and with the
// containers.
void ZEOQDPolyPartitionCavityEngine::ClassifyPartitionVolumes() {
  _Containers.ShareOut(
      *_Kit, _GapFillingVolumes, [this](ZEOFace* face) { return GetFaceArea(face); },
      _Tolerance.SquareLargeResolutionForLengthTest());
  CaptureCells(_GapFillingVolumes, "PW_GapFillingVolBody", {3, 12, 7});
  // Must precede the loop below, or ClassifyVolume would take a filled gap for a cavity or a
  // splinter.
  for (const ZEOCell* volume : _GapFillingVolumes) _SetOfMatterVolumes.Insert(volume);
  for (ZEODomain* domain : GetInputBody().GetDomains()) {
    if (domain->GetDimension() == 2) _DanglingLids.Append(domain);
    if (domain->GetDimension() != 3) continue;
    for (const auto& [volume, orientation] : domain->GetOrientedCells<ZEOVolume>()) ClassifyVolume(*volume);
  }
}

// The order of the tests matters: matter is never a cavity, and a volume with a sheet inside is
// set apart whatever its size. Of the rest, only volumes larger than the least volume become
// candidates; one of exactly that size is dropped.
void ZEOQDPolyPartitionCavityEngine::ClassifyVolume(ZEOVolume& volume) {
  if (_SetOfMatterVolumes.Contains(&volume)) {
    _MatterVolumes.Append(&volume);
    return;
  }
  bool hasDanglingLid = false;
  for (const auto& [domain, location] : volume.GetLocatedDomains()) {
    if (location != ZEOLocationInside) continue;
    _DanglingLids.Append(domain);
    hasDanglingLid = true;
  }
  if (hasDanglingLid) {
    _CavitiesWithDanglingLids.Append(&volume);
    TraceDropped(volume, "a sheet stands in it");
  } else if (GetVolumeOf({&volume}) > GetLeastVolume()) {
    _CavityCandidates.Append(&volume);
  } else {
    TraceDropped(volume, "it is a splinter beside a cavity");
  }
}

double ZEOQDPolyPartitionCavityEngine::GetFaceArea(ZEOFace* face) {
  if (!face) return 0.0;
  // Measures a face once. The map holds the index of its area, and Insert succeeds only for a new
  // face, so the third distinct face gets index 2 and its area must be appended right here. A face
  // that can't be measured keeps 0.
  if (_AreaOfFace.Insert(face, static_cast<int>(_FaceAreas.size())) == S_OK) {
    const std::unique_ptr<ZEOQDPolyMassProperties3DGeoOper> measure(
        ZEOCreatePolyMassProperties3DGeoOper(&_PolyFactory, _Configuration.Get(), face));
    _FaceAreas.push_back(measure ? measure->GetWetArea() : 0.0);
  }
  return _FaceAreas[_AreaOfFace.Get(face)];
}
