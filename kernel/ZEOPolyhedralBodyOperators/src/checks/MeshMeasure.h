#pragma once

#include "ZEOMathematics/ZEOMathPoint.h"

class ZEOIPolyMesh;

namespace Checks {

struct MeshMeasure {
  double volume = 0;  // of the pyramids from the origin to the triangles, positive if these face away from it
  double area = 0;

  MeshMeasure& operator+=(const MeshMeasure& other) {
    volume += other.volume;
    area += other.area;
    return *this;
  }
};
MeshMeasure MeasureMesh(const ZEOIPolyMesh& mesh, const ZEOMathPoint& origin);

// Returns whether a triangle has no area. Exact.
bool AreInLine(const ZEOMathPoint& a, const ZEOMathPoint& b, const ZEOMathPoint& c);

}  // namespace Checks
