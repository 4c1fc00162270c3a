#pragma once

#include <memory>

#include "WQ2CLAMP/ZEOColl.h"
#include "ZEOGeometricObjects/ZEOKVXOperator.h"
#include "ZEOMathematics/ZEOMathTransformation.h"

class ZEOIKVXObject;
class ZEOKVXJournalList;

// Copies objects with their geometry and everything below them into a factory, which may be another one. Each object
// has only one image, so copies share cells if the originals do. Images are kept for later runs; one that was removed
// in the meantime is created again. A link to a support leads to the image of the support if there is one. Otherwise it
// is kept, provided that the copy is in the same factory and at the same position.
class ZEO_KERNEL_API ZEOCloneManager : public ZEOKVXOperator {
  ZEO_META_CLASS(ZEOCloneManager, ZEOKVXOperator)

 public:
  // The type (1 or 100) has no effect.
  ZEOCloneManager(ZEOGeoFactory* target, int type, ZEOSoftwareConfiguration* configuration);
  ~ZEOCloneManager() override;

  // Adds a body, domain, cell, curve or surface to the next run.
  void Add(ZEOIKVXObject* object, int mode = 0);

  // Returns the image of an added object, or of any cell, domain or geometry below it; null if there is none.
  ZEOIKVXObject* ReadImage(const ZEOIKVXObject* original) const;

  // Appends an item of the given type to the journal, from the source to its image.
  HRESULT WriteReport(ZEOGeometry* source, ZEOKVXJournalList* journal, int type, int mode = 1);

 protected:
  ZEOCloneManager(const ZEOMathTransformation& transformation, ZEOGeoFactory* target,
                  ZEOSoftwareConfiguration* configuration);

  int RunOperator() override;

 private:
  class Cloner;

  ZEOListPtrZEOIKVXObject _Added;
  std::unique_ptr<Cloner> _Cloner;
};

// A clone manager that also transforms the images. Only similarities are allowed: a reflection or a shear makes the run
// fail.
class ZEO_KERNEL_API ZEOTransfoManager : public ZEOCloneManager {
  ZEO_META_CLASS(ZEOTransfoManager, ZEOCloneManager)

 public:
  // The type is always 10.
  ZEOTransfoManager(const ZEOMathTransformation& transformation, ZEOGeoFactory* target, int type,
                    ZEOSoftwareConfiguration* configuration);
  ZEOTransfoManager(const ZEOMathVector& translation, ZEOGeoFactory* target, int type,
                    ZEOSoftwareConfiguration* configuration);
  ~ZEOTransfoManager() override;
};
