#pragma once

#include "ZEOSysTS/ZEOExport.h"

// Yes when the process was started with "ZEOKVXDebugFacility" set to anything but "" and "0". Off in normal use.
ZEO_KERNEL_API unsigned char ZEOKVXDebugAvailable();

// Numbers and texts of debug variables. The caller asks ZEOKVXDebugAvailable first.
class ZEO_KERNEL_API ZEOMathDebug {
 public:
  static int _integerGetEnv(const char* name);
  static double _doubleGetEnv(const char* name);
  // Null when the variable is not set.
  static const char* _stringGetEnv(const char* name);
};

// The scenario that a test harness is running; none in ordinary runs.
class ZEO_KERNEL_API ZEOMathTQB {
 public:
  static unsigned char _ScenarioValid;
  static const char* _ScenarioName;
};
