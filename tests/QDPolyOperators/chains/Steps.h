#pragma once

#include <functional>
#include <vector>

#include "Hand.h"

class ZEOKVXOperator;
class ZEOTopData;

namespace support {

// One operator in a chain.
struct Step {
  // Answers the operator with random options, on bodies at hand.
  std::function<ZEOKVXOperator*(ZEOGeoFactory*, ZEOTopData*, Hand&)> create;
  // The volume of the result where it's known: from those of the first two operands, and of what they have in common.
  double (*getVolume)(double first, double second, double common) = nullptr;
  bool keepsJournal = true;
};

extern const std::vector<Step> Steps;

}  // namespace support
