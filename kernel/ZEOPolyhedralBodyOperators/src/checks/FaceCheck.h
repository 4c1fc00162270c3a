#pragma once

#include "SkinCheck.h"

class ZEOPolyFace;

namespace Checks {

struct FaceReport {
  std::vector<Finding> findings;
  std::vector<BorderUse> uses;
  bool hasFreeBorder = false;
};

// Checks a face by itself: its mesh, and how edges and vertices lie on it.
FaceReport CheckFace(ZEOPolyFace& face);

}  // namespace Checks
