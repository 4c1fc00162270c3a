#pragma once

#include "ZEOMathStream/ZEOKVXOutput.h"
#include "framework/ZEOQDPolyVariables.h"

// How the density-field operators trace.

inline ZEOKVXOutput& Trace() { return ZEOKVXOutput::GetOut(); }
// Then they also tell details.
inline bool IsDebugging() { return ZEOQDPolyVariables::PolyORMModel_ActivateDbg != nullptr; }
inline void TraceDetail(const char* text) {
  if (IsDebugging()) Trace() << text << "\n";
}
