#pragma once

#include "WQ2CLAMP/ZEOColl.h"
#include "ZEOGeometricObjects/ZEOIKVXObject.h"

class ZEOGeoFactory;
class ZEOTopObject;

// Creates an empty object of this kind, from the polyhedral or the plain view of the factory. Returns null if the kind
// isn't one of topology.
ZEOTopology* ZEOCreateTopology(ZEOKVXKind kind, bool isPolyhedral, ZEOGeoFactory& factory);
// Creates an empty object of the same kind as `model`.
ZEOTopology* ZEOCreateLike(const ZEOTopology& model, ZEOGeoFactory& factory);

// Copies the results of checks, which are also valid for a complete copy.
void ZEOCopyLabels(const ZEOTopology& from, ZEOTopology& to);

// Copies cells and domains with everything that bounds them. The derived class decides what is copied and what is
// shared, and what happens to the geometry.
class ZEOTopologyCopier {
 public:
  // Return the copy, or the object itself if it is shared.
  ZEOCell* CopyCell(ZEOCell& cell);
  ZEODomain* CopyDomain(ZEODomain& domain);
  void CopyDomains(const ZEOTopObject& from, ZEOTopObject& to);

 protected:
  explicit ZEOTopologyCopier(ZEOGeoFactory& target) : _Target(target) {}
  ~ZEOTopologyCopier() = default;

  // Returns the object that already represents the original, or null if it has to be copied.
  virtual ZEOTopology* FindImage(ZEOTopology& original) = 0;
  // Called once the copy is complete.
  virtual void SetImage(ZEOTopology& original, ZEOTopology& image) = 0;
  // Returns null for null.
  virtual ZEOGeometry* CopyGeometry(ZEOGeometry* geometry) = 0;

  ZEOGeoFactory& _Target;
};
