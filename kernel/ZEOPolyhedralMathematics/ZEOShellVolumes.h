#pragma once

#include <optional>
#include <vector>

#include "ZEOMathematics/ZEOMathPoint.h"
#include "ZEOSysTS/ZEOExport.h"

// Measures the shells of a cutter, to find out what is beside walls where two of them touch. Their triangles face
// opposite ways there, but both sides of the wall are on the same side of the cutter: behind the triangles if the
// smaller shell has a positive volume, otherwise in front of them.
class ZEO_KERNEL_API ZEOShellVolumes {
 public:
  explicit ZEOShellVolumes(int nbShells) : _shells(nbShells) {}

  void AddTriangle(int shell, const ZEOMathPoint& a, const ZEOMathPoint& b, const ZEOMathPoint& c);
  // Returns six times the volume of each shell, negative if its triangles face inwards, and 0 if it is thinner than the
  // tolerance. Open shells only enclose something together, so each of them has the volume of all.
  std::vector<double> GetVolumes(double tolerance) const;

 private:
  struct Shell {
    double volume = 0, area = 0;
    ZEOMathVector normal;  // sum of all normals, weighted by area; null for closed shells
  };
  std::vector<Shell> _shells;
  std::optional<ZEOMathPoint> _origin;
};
