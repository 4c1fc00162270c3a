#pragma once

#include "ZEOSysTS/ZEOUnicodeString.h"

// The variable's raw text, null when it is not set. The text stays good for the life of the process.
ZEO_KERNEL_API const char* ZEOGetEnv(const char* name);

// In bytes: total physical, virtual and paging memory, then what is available of each. Unknown amounts are 0.
ZEO_KERNEL_API void ZEOSysGetMemoryInfo(unsigned long long amounts[6]);

class ZEO_KERNEL_API ZEOThreads {
 public:
  // At least 1.
  static int GetProcessorsNumber();
  // The seconds for which this thread has worked.
  static double GetCPUTime();
};

// A stopwatch. Its times are sums over all stretches since its construction or Reset, a running one included.
class ZEO_KERNEL_API ZEOCGATimer {
 public:
  void Start();
  void Stop();
  void Reset();

  // Seconds. The CPU time is that of the whole process.
  double GetCPUTime() const;
  double GetElapsedTime() const;

 private:
  bool _running = false;
  double _cpuSum = 0, _elapsedSum = 0;      // Of finished stretches.
  double _cpuStart = 0, _elapsedStart = 0;  // Of the running one.
};

// Tells whether the process runs in the test harness.
class ZEO_KERNEL_API ZEOKVXIsUnderTQB {
 public:
  static unsigned char IsUnderTQB();
  static ZEOUnicodeString GetTQBName();
  static const char* DirectorySeparator();
};
