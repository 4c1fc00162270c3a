/*
 * Hands out one constant tolerance object with default values.
 */
#include "ZEOMathematics/ZEOTolerance.h"

const ZEOTolerance& ZEOGetDefaultTolerance() {
  static constexpr ZEOTolerance tolerance;
  return tolerance;
}
