#pragma once

#include <memory>
#include <vector>

#include "WQ2CLAMP/ZEOColl.h"
#include "WQ2CLAMP/ZEOTypes.h"
#include "ZEOPolyhedralObjects/ZEOPolyBodyGeoCheckerObserver.h"

class ZEOPolyBodyCheckedEditor;

// Removes crossings that come from thin triangles, by collapsing these. The borders of faces stay as they are. The body
// that the editor holds afterwards has only faces, no edges and vertices.
class ZEO_KERNEL_API ZEOPolyBodyRemoveIntersectingSlivers {
 public:
  // Two triangles that cross.
  struct Anomaly {
    ZEOPolyFace* face[2];
    int triangle[2];
  };
  // Collects the anomalies that the check of a body reports.
  class ZEO_KERNEL_API GeoCheckObserver : public ZEOPolyBodyGeoCheckerObserver {
   public:
    GeoCheckObserver();
    void AddIntersection(ZEOPolyFace* face1, int triangle1, ZEOPolyFace* face2, int triangle2) override;
    // Returns pointers to the anomalies, which live as long as the observer.
    const ZEORawCollPV& GetAnomalies() const { return _anomalies; }

   protected:
    ~GeoCheckObserver() override;

   private:
    std::vector<std::unique_ptr<Anomaly>> _owned;
    ZEORawCollPV _anomalies;
  };

  ZEOPolyBodyRemoveIntersectingSlivers(ZEOPolyBodyCheckedEditor& editor, const ZEORawCollPV& anomalies)
      : _editor(editor), _anomalies(anomalies) {}

  // Returns 0 if the editor then holds a body without crossings, otherwise a negative value.
  [[nodiscard]] HRESULT Run();

 private:
  ZEOPolyBodyCheckedEditor& _editor;
  const ZEORawCollPV& _anomalies;
};
