#pragma once

#include "ZEOSysTS/ZEOUnicodeString.h"

// Returns the variable's raw text, or null if it isn't set. The text is valid until the process ends.
ZEO_KERNEL_API const char* ZEOGetEnv(const char* name);

// Returns the total physical, virtual and paging memory, and then how much of each is available, in bytes. Unknown
// amounts are 0.
ZEO_KERNEL_API void ZEOSysGetMemoryInfo(unsigned long long amounts[6]);

class ZEO_KERNEL_API ZEOThreads {
 public:
  // Returns at least 1.
  static int GetProcessorsNumber();
  // Returns the CPU time of this thread, in seconds.
  static double GetCPUTime();
};

// A stopwatch. Its times are sums over all intervals since its construction or `Reset`, including a running one.
class ZEO_KERNEL_API ZEOCGATimer {
 public:
  void Start();
  void Stop();
  void Reset();

  // In seconds. The CPU time is that of the whole process.
  double GetCPUTime() const;
  double GetElapsedTime() const;

 private:
  bool _running = false;
  double _cpuSum = 0, _elapsedSum = 0;      // of finished intervals
  double _cpuStart = 0, _elapsedStart = 0;  // of the running interval
};

// Finds whether the process runs in the test harness.
class ZEO_KERNEL_API ZEOKVXIsUnderTQB {
 public:
  static unsigned char IsUnderTQB();
  static ZEOUnicodeString GetTQBName();
  static const char* DirectorySeparator();
};
