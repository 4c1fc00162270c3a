#pragma once

#include "support/Bodies.h"

class ZEOFace;
class ZEOVolume;

namespace support {

// The boxes [0, 1], [1, 2] and [2, 3] along x, as three volumes of one lump with common faces.
struct Row {
  using Make = ZEOBody* (*)(ZEOGeoFactory&, const Triangles&, Kind);
  // The row is polyhedral, unless it is made with MakeExactBody.
  explicit Row(ZEOGeoFactory& factory, Make makeBody = MakeBody);

  ZEOBody* body;
  std::vector<ZEOVolume*> volumes;
  std::vector<ZEOFace*> faces;  // perpendicular to x, from x = 0 on; their normals point along x
  std::vector<ZEOFace*> sides;
};

}  // namespace support
