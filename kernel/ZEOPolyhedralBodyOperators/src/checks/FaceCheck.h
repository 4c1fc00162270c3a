#pragma once

#include "SkinCheck.h"

class ZEOPolyFace;

namespace Checks {

// An edge on a face, both known by their tags.
struct BorderUse {
  int edge, face;
  int side;  // 1: the face lies on the left of the edge, -1 on its right, 0 on both sides
};

struct FaceReport {
  std::vector<Finding> findings;
  std::vector<BorderUse> uses;
  bool hasFreeBorder = false;
};

// Checks a face by itself: its mesh, and how edges and vertices lie on it.
FaceReport CheckFace(ZEOPolyFace& face);

}  // namespace Checks
