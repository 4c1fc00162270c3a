#pragma once

#include "ZEOMathematics/ZEOMathTransformation.h"

namespace support {

// Different descriptions of the same bodies. In tiles, the bodies have other cells. With other diagonals, the elements
// of density fields have other numbers, too.
struct Description {
  ZEOMathTransformation place{};  // moves everything by whole numbers, quarter turns and mirrorings
  bool isFine = false, isTiled = false, hasOtherDiagonals = false;
};

}  // namespace support
