#pragma once

#include <memory>
#include <vector>

#include "WQ2CLAMP/ZEOColl.h"
#include "WQ2CLAMP/ZEOTypes.h"
#include "ZEOPolyhedralObjects/ZEOPolyBodyGeoCheckerObserver.h"

class ZEOPolyBodyCheckedEditor;

// Removes crossings that come from thin triangles, by collapsing these. The borders of faces stay as they are. The body
// that the editor holds afterwards has the faces alone, without edges and vertices.
class ZEO_KERNEL_API ZEOPolyBodyRemoveIntersectingSlivers {
 public:
  // Two triangles that cross.
  struct Anomaly {
    ZEOPolyFace* face[2];
    int triangle[2];
  };
  // Collects them from the check of the body.
  class ZEO_KERNEL_API GeoCheckObserver : public ZEOPolyBodyGeoCheckerObserver {
   public:
    GeoCheckObserver();
    void AddIntersection(ZEOPolyFace* face1, int triangle1, ZEOPolyFace* face2, int triangle2) override;
    // Pointers to anomalies that live as long as the observer.
    const ZEORawCollPV& GetAnomalies() const { return _anomalies; }

   protected:
    ~GeoCheckObserver() override;

   private:
    std::vector<std::unique_ptr<Anomaly>> _owned;
    ZEORawCollPV _anomalies;
  };

  ZEOPolyBodyRemoveIntersectingSlivers(ZEOPolyBodyCheckedEditor& editor, const ZEORawCollPV& anomalies)
      : _editor(editor), _anomalies(anomalies) {}

  // 0 when the editor holds a body without crossings, else negative.
  [[nodiscard]] HRESULT Run();

 private:
  ZEOPolyBodyCheckedEditor& _editor;
  const ZEORawCollPV& _anomalies;
};
