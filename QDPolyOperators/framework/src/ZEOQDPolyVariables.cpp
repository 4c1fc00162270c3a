/*
 * Defines the variables listed in ZEOQDPolyVariables.inl by expanding each entry with one of these
 * macros. A variable is looked up under its own name; all but the raw ones stay 0 or null unless
 * debugging is available.
 */
#include "framework/ZEOQDPolyVariables.h"

#include "WQ2CLAMP/ZEOSystem.h"
#include "ZEOMathematics/ZEOMathDebug.h"

#define ZEO_INTEGER(name) \
  int ZEOQDPolyVariables::name = ZEOKVXDebugAvailable() ? ZEOMathDebug::_integerGetEnv(#name) : 0;
#define ZEO_TEXT(name) \
  const char* ZEOQDPolyVariables::name = ZEOKVXDebugAvailable() ? ZEOMathDebug::_stringGetEnv(#name) : nullptr;
#define ZEO_REAL(name) \
  double ZEOQDPolyVariables::name = ZEOKVXDebugAvailable() ? ZEOMathDebug::_doubleGetEnv(#name) : 0.0;
// Read whether or not debugging is available.
#define ZEO_RAW(name) const char* ZEOQDPolyVariables::name = ZEOGetEnv(#name);
#include "framework/ZEOQDPolyVariables.inl"
