/*
 * Copies a list of objects into a target factory under one transformation, as a run that either
 * succeeds or removes its new images. Objects are queued first, then the operator run hands the
 * queue to the Cloner, and images can be looked up or reported to a journal afterwards. The Cloner
 * joins a topology copier, which handles bodies, domains and cells, with a geometry cloner, whose
 * map from originals to images serves both. That map outlives a run, so a body or geometry copied
 * earlier is reused until its image is removed.
 */
#include "ZEOTopologicalObjects/ZEOCloneManager.h"

#include <utility>
#include <vector>

#include "ZEOGeometricObjects/ZEOExtGeoOperator.h"
#include "ZEOGeometricObjects/ZEOKVXJournal.h"
#include "ZEOQDModelInterfaces/ZEOTopology.h"
#include "ZEOTopologicalObjects/src/ZEOGeometryCloner.h"
#include "ZEOTopologicalObjects/src/ZEOTopologyCopier.h"

// Copies everything. The geometry cloner also stores all images.
class ZEOCloneManager::Cloner final : public ZEOTopologyCopier {
 public:
  Cloner(ZEOGeoFactory& target, const ZEOMathTransformation& transformation)
      : ZEOTopologyCopier(target), _Geometry(target, transformation) {}

  HRESULT Run(const ZEOListPtrZEOIKVXObject& objects);
  ZEOIKVXObject* FindImageOf(const ZEOIKVXObject* original) const { return _Geometry.FindImage(original); }

 private:
  ZEOTopology* FindImage(ZEOTopology& original) override {
    return static_cast<ZEOTopology*>(_Geometry.FindImage(&original));
  }
  // Besides storing the image, this sorts the original for the later steps of Run: cells wait for
  // their links, and other topology waits for its labels if its measure is kept.
  void SetImage(ZEOTopology& original, ZEOTopology& image) override {
    _Geometry.SetImage(&original, &image);
    if (ZEOCell* cell = ZEOKVXCast<ZEOCell>(&original)) {
      _NewCells.Append(cell);
    } else if (_Geometry.KeepsMeasure(original)) {
      _Labelled.emplace_back(&original, &image);
    }
  }
  ZEOGeometry* CopyGeometry(ZEOGeometry* geometry) override { return _Geometry.Clone(geometry); }

  void Clone(ZEOIKVXObject& object);
  void CloneLinks(const ZEOCell& cell, ZEOCell& image);

  ZEOGeometryCloner _Geometry;
  // Data of the present run.
  ZEOListPtrZEOCell _NewCells;                                   // the originals
  std::vector<std::pair<ZEOTopology*, ZEOTopology*>> _Labelled;  // bodies and domains whose images keep their labels
};

HRESULT ZEOCloneManager::Cloner::Run(const ZEOListPtrZEOIKVXObject& objects) {
  // Checked before Start, so a refused transformation creates nothing and leaves the images of
  // earlier runs alone.
  if (!_Geometry.IsSimilarity()) return E_FAIL;
  _Geometry.Start();
  _NewCells.RemoveAll();
  _Labelled.clear();
  for (ZEOIKVXObject* object : objects) Clone(*object);
  // Links come after all objects, once all supports have their images.
  for (ZEOCell* cell : _NewCells) CloneLinks(*cell, static_cast<ZEOCell&>(*FindImage(*cell)));
  // Any change removes labels, so they are copied last.
  for (const auto& [original, image] : _Labelled) ZEOCopyLabels(*original, *image);
  // Tested after the links, because copying the geometry of a link can fail as well.
  if (!_Geometry.HasFailed()) return S_OK;
  _Geometry.TakeBack();
  return E_FAIL;
}

void ZEOCloneManager::Cloner::Clone(ZEOIKVXObject& object) {
  if (object.IsRemoved()) {
    // One removed object makes the whole run fail, but the loop in Run still goes through the
    // remaining objects.
    _Geometry.Fail();
  } else if (ZEOBody* body = ZEOKVXCast<ZEOBody>(&object)) {
    // A body that is given twice, or was copied in an earlier run, keeps its first image.
    if (FindImage(*body)) return;
    ZEOBody* image = static_cast<ZEOBody*>(ZEOCreateLike(*body, _Target));
    CopyDomains(*body, *image);
    // Stored after the domains are copied, so TakeBack, which goes backwards, removes the body
    // before any images that CopyDomains stored.
    SetImage(*body, *image);
  } else if (ZEOCell* cell = ZEOKVXCast<ZEOCell>(&object)) {
    CopyCell(*cell);
  } else if (ZEODomain* domain = ZEOKVXCast<ZEODomain>(&object)) {
    CopyDomain(*domain);
  } else {
    CopyGeometry(ZEOKVXCast<ZEOGeometry>(&object));
  }
}

void ZEOCloneManager::Cloner::CloneLinks(const ZEOCell& cell, ZEOCell& image) {
  ZEOListPtrZEOCell supports;
  ZEOListPtrZEOGeometry places;
  cell.GetSupports(supports, places);
  // Both lists run in parallel and count from 1: places[k] is the geometry that belongs to
  // supports[k].
  for (int k = 1; k <= supports.Size(); ++k) {
    if (ZEOTopology* support = FindImage(*supports[k])) {
      image.SetLyingOn(static_cast<ZEOCell&>(*support), CopyGeometry(places[k]));
    } else if (_Geometry.IsIdentity() && image.GetContainer() == supports[k]->GetContainer()) {
      image.SetLyingOn(*supports[k], places[k]);
    }
  }
}

ZEOCloneManager::ZEOCloneManager(ZEOGeoFactory* target, int, ZEOSoftwareConfiguration* configuration)
    : ZEOCloneManager(ZEOMathTransformation(), target, configuration) {}

ZEOCloneManager::ZEOCloneManager(const ZEOMathTransformation& transformation, ZEOGeoFactory* target,
                                 ZEOSoftwareConfiguration* configuration)
    : ZEOKVXOperator(*target, nullptr), _Cloner(std::make_unique<Cloner>(*target, transformation)) {
  ZEOExtGeoOperator::SetConfig(this, configuration, 1);
}

// Defined here, where Cloner is a complete type, as deleting it requires.
ZEOCloneManager::~ZEOCloneManager() = default;

void ZEOCloneManager::Add(ZEOIKVXObject* object, int) {
  // Null is dropped here, since Run dereferences each object of the list.
  if (object) _Added.Append(object);
}

int ZEOCloneManager::RunOperator() {
  // Emptying the queue before the run means that the next run starts afresh, even if this one
  // fails.
  const ZEOListPtrZEOIKVXObject added = std::move(_Added);
  _Added.RemoveAll();
  return _Cloner->Run(added);
}

ZEOIKVXObject* ZEOCloneManager::ReadImage(const ZEOIKVXObject* original) const {
  return _Cloner->FindImageOf(original);
}

HRESULT ZEOCloneManager::WriteReport(ZEOGeometry* source, ZEOKVXJournalList* journal, int type, int) {
  ZEOGeometry* image = static_cast<ZEOGeometry*>(ReadImage(source));
  return image && journal ? journal->Report(type, {source}, {image}) : E_FAIL;
}

ZEOTransfoManager::ZEOTransfoManager(const ZEOMathTransformation& transformation, ZEOGeoFactory* target, int,
                                     ZEOSoftwareConfiguration* configuration)
    : ZEOCloneManager(transformation, target, configuration) {}

ZEOTransfoManager::ZEOTransfoManager(const ZEOMathVector& translation, ZEOGeoFactory* target, int,
                                     ZEOSoftwareConfiguration* configuration)
    : ZEOCloneManager(ZEOMathTransformation(translation), target, configuration) {}

ZEOTransfoManager::~ZEOTransfoManager() = default;
