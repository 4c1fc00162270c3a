#pragma once

#include <array>

#include "ZEOPolyhedralInterfaces/ZEOPolyRawVector.h"

class ZEOPolyBody;
class ZEOPolyFace;
class ZEOPolyVolume;

namespace Checks {

// Finds the skins that the faces of a body form: one for each volume, and one for the one-sided faces outside volumes.
// Faces are identified by their tags.
class FaceSides {
 public:
  struct Side {
    const ZEOPolyVolume* volume = nullptr;
    int orientation = 0;  // 1: the triangles point out of the volume or shell, -1: into it, 0: no side
  };

  explicit FaceSides(const ZEOPolyBody& body);

  // Both sides are unset if the same lies on both sides of the face.
  const std::array<Side, 2>& Get(int face) const { return _sides[face]; }
  // Returns whether the side bounds matter. A solid without volumes is bounded by all its one-sided faces.
  bool IsMatter(const Side& side) const { return side.volume || !_hasVolumes; }
  // Returns 1 if the triangles face away from the matter of a solid, -1 if they face into it, 0 if there is matter on
  // both sides.
  int GetOrientation(int face) const;

 private:
  void Add(const ZEOPolyFace& face, const Side& side);

  const bool _hasVolumes;
  ZEOPolyRawVector<std::array<Side, 2>> _sides;
};

}  // namespace Checks
