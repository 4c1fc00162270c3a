/*
 * Hands out keys by counting up atomically from 1.
 */
#include "ZEOQDGeometricInterfaces/ZEOGiveUniqueAttributeKey.h"

#include <atomic>

unsigned int ZEOGiveUniqueAttributeKey() {
  static std::atomic<unsigned int> lastKey = 0;
  return ++lastKey;
}
