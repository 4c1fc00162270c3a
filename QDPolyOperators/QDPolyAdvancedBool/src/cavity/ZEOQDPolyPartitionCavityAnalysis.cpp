// What the cells of the partition are: matter, cavities, lids.

#include <memory>

#include "QDPolyBodyServices/ZEOQDPolyOperBodyJournal.h"
#include "ZEOGeometricObjects/ZEOGeoFactory.h"
#include "ZEOQDModelInterfaces/ZEOTopology.h"
#include "ZEOQDPolyCavityExtractTopExt.h"
#include "ZEOQDPolyPartitionCavityEngine.h"
#include "public/ZEOQDPolyMassProperties3DGeoOper.h"

void ZEOQDPolyPartitionCavityEngine::AnalyzeOperandBodies() {
  ZEOMapOfPtrToInt priorities;
  if (_Priorities.Size() == _ContainerVolumesToKeep.Size()) {
    for (int rank = 1; rank <= _Priorities.Size(); ++rank) {
      priorities.Set(_ContainerVolumesToKeep[rank], _Priorities[rank]);
    }
  }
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
      if (images.Size() == 0) orphanLids.Append(static_cast<ZEOFace*>(face));
      for (ZEOCell* image : images) _LidFaces.Append(static_cast<ZEOFace*>(image));
    }
    for (ZEOCell* volume : operand.GetCells(3)) {
      if (!isHealedCavity(volume)) AddMatter(*volume, journal, priorities);
    }
  }
  TraceCells("PH_OrphanLidsBody", orphanLids, {0, 0, 0});
  CollectInputDefects();
}

// The images of a volume of an operand are matter. One to keep is linked to them.
void ZEOQDPolyPartitionCavityEngine::AddMatter(ZEOCell& volume, const ZEOQDPolyOperBodyJournal& journal,
                                               const ZEOMapOfPtrToInt& priorities) {
  _SolidMatter.Append(&volume);
  int priority = 0;
  const bool isToKeep = priorities.Locate(&volume, priority);
  const int link = static_cast<int>(_OperandLinks.size());
  if (isToKeep) {
    _OperandLinkOfVolume.Insert(&volume, link);
    _OperandLinks.push_back({&volume, priority, {}, {}});
  }
  const ZEOQDPolyOperCellJournal* cellJournal = journal.GetPolyOperCellJournal(volume);
  if (!cellJournal) return;
  ZEOListPtrZEOCell images;
  cellJournal->GetImageCells(images, 1, 0);
  for (ZEOCell* image : images) {
    _SetOfMatterVolumes.Insert(image);
    if (isToKeep) LinkImage(link, *image);
  }
}

// An image belongs to its sources of the lowest priority; a negative one never takes anything away.
void ZEOQDPolyPartitionCavityEngine::LinkImage(int source, ZEOCell& image) {
  const int priority = _OperandLinks[source].priority;
  int number = static_cast<int>(_ImageLinks.size());
  if (_ImageLinkOfVolume.Insert(&image, number) == S_OK) {
    _ImageLinks.push_back({&image, priority, {}, {source}});
  } else {
    number = _ImageLinkOfVolume.Get(&image);
    CavityVolumeLink& link = _ImageLinks[number];
    const bool isBetter = priority >= 0 && (link.priority < 0 || priority < link.priority);
    if (isBetter) {
      link.priority = priority;
      link.claims.clear();
    }
    if (priority == link.priority) link.claims.push_back(source);
  }
  _OperandLinks[source].links.push_back(number);
  _ImageLinks[number].links.push_back(source);
}

void ZEOQDPolyPartitionCavityEngine::ClassifyPartitionVolumes() {
  if (!_ImageLinks.empty()) ResolveSharedImageVolumes();
  AssignGapFillingVolumes();
  for (ZEODomain* domain : GetInputBody().GetDomains()) {
    if (domain->GetDimension() == 2) _DanglingLids.Append(domain);
    if (domain->GetDimension() != 3) continue;
    for (const auto& [volume, orientation] : domain->GetOrientedCells<ZEOVolume>()) ClassifyVolume(*volume);
  }
}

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
  if (_AreaOfFace.Insert(face, static_cast<int>(_FaceAreas.size())) == S_OK) {
    const std::unique_ptr<ZEOQDPolyMassProperties3DGeoOper> measure(
        ZEOCreatePolyMassProperties3DGeoOper(&_PolyFactory, _Configuration.Get(), face));
    _FaceAreas.push_back(measure ? measure->GetWetArea() : 0.0);
  }
  return _FaceAreas[_AreaOfFace.Get(face)];
}
