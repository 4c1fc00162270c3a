#pragma once

#include "ZEOMathematics/ZEOMathTransformation.h"

namespace support {

// How the same things are described. In tiles their cells are others; with other diagonals the elements of density
// fields are numbered otherwise.
struct Description {
  ZEOMathTransformation place{};  // of everything: whole numbers, quarter turns, mirrors
  bool isFine = false, isTiled = false, hasOtherDiagonals = false;
};

}  // namespace support
