#pragma once

#include "WQ2CLAMP/ZEOColl.h"
#include "ZEOGeometricObjects/ZEOIKVXObject.h"

class ZEOGeoFactory;
class ZEOTopObject;

// A new empty object of that kind, from the polyhedral or the plain view of the factory. Null for other kinds than
// those of topology.
ZEOTopology* ZEOCreateTopology(ZEOKVXKind kind, bool isPolyhedral, ZEOGeoFactory& factory);
// The same for the kind of the model.
ZEOTopology* ZEOCreateLike(const ZEOTopology& model, ZEOGeoFactory& factory);

// A complete copy is as good as its original: it gets the answers of the checks.
void ZEOCopyLabels(const ZEOTopology& from, ZEOTopology& to);

// Copies cells and domains with all that bounds them. What is copied and what is shared, and what becomes of the
// geometry, is up to the deriving class.
class ZEOTopologyCopier {
 public:
  // The copy, or the object itself when it is shared.
  ZEOCell* CopyCell(ZEOCell& cell);
  ZEODomain* CopyDomain(ZEODomain& domain);
  void CopyDomains(const ZEOTopObject& from, ZEOTopObject& to);

 protected:
  explicit ZEOTopologyCopier(ZEOGeoFactory& target) : _Target(target) {}
  ~ZEOTopologyCopier() = default;

  // What stands for it already, or null when it has to be copied.
  virtual ZEOTopology* FindImage(ZEOTopology& original) = 0;
  // Called when the copy is complete.
  virtual void SetImage(ZEOTopology& original, ZEOTopology& image) = 0;
  // Null for null.
  virtual ZEOGeometry* CopyGeometry(ZEOGeometry* geometry) = 0;

  ZEOGeoFactory& _Target;
};
