#pragma once

#include <functional>
#include <ostream>
#include <string>
#include <vector>

#include "Hand.h"

class ZEOKVXOperator;
class ZEOTopData;

namespace support {

// One operator, for the tests of all.
struct OperatorCase {
  // Answers the operator with random options, on bodies at hand.
  std::function<ZEOKVXOperator*(ZEOGeoFactory*, ZEOTopData*, Hand&)> create;
  // The volume of the result where it's known: from those of the first two operands, and of what they have in common.
  double (*getVolume)(double first, double second, double common) = nullptr;
  bool keepsArea = false;  // of the first operand
  bool keepsJournal = true;
  bool isRough = false;  // Its results are only near to what they should be.
};

extern const std::vector<OperatorCase> Operators;

// Those that make bodies, with names for tests.
struct Maker {
  const OperatorCase* tried;
  std::string name;
};
inline void PrintTo(const Maker& maker, std::ostream* out) { *out << maker.name; }
std::vector<Maker> FindMakers();

}  // namespace support
