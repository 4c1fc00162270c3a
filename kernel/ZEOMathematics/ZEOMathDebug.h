#pragma once

#include "ZEOSysTS/ZEOExport.h"

// Returns whether the process was started with "ZEOKVXDebugFacility" set to anything but "" and "0". It isn't in normal
// use.
ZEO_KERNEL_API unsigned char ZEOKVXDebugAvailable();

// Numbers and texts of debug variables. Callers have to test `ZEOKVXDebugAvailable` first.
class ZEO_KERNEL_API ZEOMathDebug {
 public:
  static int _integerGetEnv(const char* name);
  static double _doubleGetEnv(const char* name);
  // Returns null if the variable isn't set.
  static const char* _stringGetEnv(const char* name);
};

// The scenario that a test harness runs. Ordinary runs have none.
class ZEO_KERNEL_API ZEOMathTQB {
 public:
  static unsigned char _ScenarioValid;
  static const char* _ScenarioName;
};
