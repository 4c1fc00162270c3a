#pragma once

#include "ZEOSysTS/ZEOExport.h"

// The configuration variables of the operators: environment variables that are read once, while the library is loaded.
// To add one, add a line to ZEOQDPolyVariables.inl. It is then available under its own name:
//
//   if (ZEOQDPolyVariables::ZEOQDPolyBoolean_ForcePartitioning) …
//
// Integers, texts and reals are 0 or null unless the debug facility is available. Raw texts are always read.
class ZEO_OPERATORS_API ZEOQDPolyVariables {
 public:
#define ZEO_INTEGER(name) static int name;
#define ZEO_TEXT(name) static const char* name;
#define ZEO_REAL(name) static double name;
#define ZEO_RAW(name) static const char* name;
#include "framework/ZEOQDPolyVariables.inl"
#undef ZEO_INTEGER
#undef ZEO_TEXT
#undef ZEO_REAL
#undef ZEO_RAW
};
