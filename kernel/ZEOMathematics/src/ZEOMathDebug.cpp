/*
 * Reads debug settings from environment variables. The facility switch is evaluated on its first
 * call and then kept, while the other getters query the environment each time.
 */
#include "ZEOMathematics/ZEOMathDebug.h"

#include <cstring>

#include "WQ2CLAMP/ZEOSystem.h"

unsigned char ZEOMathTQB::_ScenarioValid = 0;
const char* ZEOMathTQB::_ScenarioName = "";

unsigned char ZEOKVXDebugAvailable() {
  static const char* const facility = ZEOGetEnv("ZEOKVXDebugFacility");
  // Unset, empty and "0" mean off; other text, even "false", means on.
  static const bool available = facility && std::strcmp(facility, "") != 0 && std::strcmp(facility, "0") != 0;
  return available;
}

int ZEOMathDebug::_integerGetEnv(const char* name) { return ZEOUnicodeString(ZEOGetEnv(name)).ToInt(); }

double ZEOMathDebug::_doubleGetEnv(const char* name) { return ZEOUnicodeString(ZEOGetEnv(name)).ToDouble(); }

const char* ZEOMathDebug::_stringGetEnv(const char* name) { return ZEOGetEnv(name); }
