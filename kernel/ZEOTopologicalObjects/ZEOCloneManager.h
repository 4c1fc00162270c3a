#pragma once

#include <memory>

#include "WQ2CLAMP/ZEOColl.h"
#include "ZEOGeometricObjects/ZEOKVXOperator.h"
#include "ZEOMathematics/ZEOMathTransformation.h"

class ZEOIKVXObject;
class ZEOKVXJournalList;

// Copies objects with their geometry and everything below them into a factory, which may be another one.
// A cell that is reached twice has one image, so objects that share cells still do. Images stay known over several
// runs; one that was removed meanwhile is made anew. A link to a support leads to the support's image when there is
// one; else it is kept as long as the clone stands at the same place in the same factory.
class ZEO_KERNEL_API ZEOCloneManager : public ZEOKVXOperator {
  ZEO_META_CLASS(ZEOCloneManager, ZEOKVXOperator)

 public:
  // The type (1 or 100) changes nothing.
  ZEOCloneManager(ZEOGeoFactory* target, int type, ZEOSoftwareConfiguration* configuration);
  ~ZEOCloneManager() override;

  // A body, domain, cell, curve or surface, for the next run.
  void Add(ZEOIKVXObject* object, int mode = 0);

  // The image of an added object, or of any cell, domain or geometry below it; null when there is none.
  ZEOIKVXObject* ReadImage(const ZEOIKVXObject* original) const;

  // Writes one item of the given type from the source to its image.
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

// A clone manager whose images are moved. Similarities only: a mirror or a shear makes the run fail.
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
