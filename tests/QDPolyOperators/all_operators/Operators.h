#pragma once

#include <functional>
#include <ostream>
#include <string>
#include <vector>

#include "Hand.h"

class ZEOKVXOperator;
class ZEOTopData;

namespace support {

// How one operator is made and checked in the tests of all operators.
struct OperatorCase {
  // Creates the operator with random options, on bodies of the hand.
  std::function<ZEOKVXOperator*(ZEOGeoFactory*, ZEOTopData*, Hand&)> create;
  // Returns the expected volume of the result, from the volumes of the first two operands and of what they have in
  // common. Null if it isn't known.
  double (*getVolume)(double first, double second, double common) = nullptr;
  bool keepsArea = false;  // of the first operand
  bool keepsJournal = true;
  bool isRough = false;  // its results are only approximate
};

extern const std::vector<OperatorCase> Operators;

// An operator that makes bodies, with its name for tests.
struct Maker {
  const OperatorCase* tried;
  std::string name;
};
inline void PrintTo(const Maker& maker, std::ostream* out) { *out << maker.name; }
std::vector<Maker> FindMakers();

}  // namespace support
