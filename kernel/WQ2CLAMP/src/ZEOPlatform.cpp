// All functions that call the operating system directly.

#include <dlfcn.h>
#include <sys/sysinfo.h>
#include <unistd.h>

#include <ctime>

#include "WQ2CLAMP/ZEODictionary.h"
#include "WQ2CLAMP/ZEOFiles.h"
#include "WQ2CLAMP/ZEOSystem.h"

void* ZEOFindFunction(const char* library, const char* function) {
  // The library stays loaded, since its functions are used from now on.
  const ZEOUnicodeString file = ZEOUnicodeString::Format("lib%s.so", library);
  // RTLD_NOW resolves the library's symbols at once, so a missing one fails here and not in a
  // later call.
  if (void* loaded = dlopen(file.CStr(), RTLD_NOW)) {
    if (void* found = dlsym(loaded, function)) return found;
  }
  // Also reached if the library can't be loaded. Searches what the process has already loaded, and
  // may give null.
  return dlsym(RTLD_DEFAULT, function);
}

// Elements 0 to 2 receive physical memory, the sum and swap in bytes, and 3 to 5 the free parts
// likewise.
void ZEOSysGetMemoryInfo(unsigned long long amounts[6]) {
  struct sysinfo memory = {};
  sysinfo(&memory);
  const unsigned long long unit = memory.mem_unit;
  amounts[0] = memory.totalram * unit;
  amounts[2] = memory.totalswap * unit;
  amounts[1] = amounts[0] + amounts[2];
  amounts[3] = (memory.freeram + memory.bufferram) * unit;
  amounts[5] = memory.freeswap * unit;
  amounts[4] = amounts[3] + amounts[5];
}

// Counts only the calling thread, so both readings of a difference must come from the same thread.
double ZEOThreads::GetCPUTime() {
  timespec time = {};
  clock_gettime(CLOCK_THREAD_CPUTIME_ID, &time);
  return static_cast<double>(time.tv_sec) + 1e-9 * static_cast<double>(time.tv_nsec);
}

// Returns 0 if access is granted, otherwise -1.
int ZEOFileAccess(const ZEOUnicodeString& path, int mode) { return access(path.CStr(), mode == 2 ? W_OK : R_OK); }
