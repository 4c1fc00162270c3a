#pragma once

#include <array>

#include "ZEOPolyhedralInterfaces/ZEOPolyRawVector.h"

class ZEOPolyBody;
class ZEOPolyFace;
class ZEOPolyVolume;

namespace Checks {

// Which skins the faces of a body make: that of each volume, and that of the one-sided faces outside volumes. Faces are
// known by their tags.
class FaceSides {
 public:
  struct Side {
    const ZEOPolyVolume* volume = nullptr;
    int orientation = 0;  // 1: the triangles point out of the volume or shell, -1 into it, 0: no side
  };

  explicit FaceSides(const ZEOPolyBody& body);

  // None when the same lies on both sides of the face.
  const std::array<Side, 2>& Get(int face) const { return _sides[face]; }
  // A solid without volumes is bounded by all its one-sided faces.
  bool IsMatter(const Side& side) const { return side.volume || !_hasVolumes; }
  // How the triangles face the matter of a solid; 0 with matter on both sides.
  int GetOrientation(int face) const;

 private:
  void Add(const ZEOPolyFace& face, const Side& side);

  const bool _hasVolumes;
  ZEOPolyRawVector<std::array<Side, 2>> _sides;
};

}  // namespace Checks
