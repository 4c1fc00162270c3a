#pragma once

#include "QDPolyBodyServices/ZEOQDPolyBodyDebugUtilities.h"
#include "ZEOMathStream/ZEOKVXOutput.h"
#include "ZEOSysTS/ZEOUnicodeString.h"
#include "framework/ZEOQDPolyVariables.h"

// Trace output of the density-field operators.

inline ZEOKVXOutput& Trace() { return ZEOKVXOutput::GetOut(); }
// While debugging, the operators also trace details.
inline bool IsDebugging() { return ZEOQDPolyVariables::PolyORMModel_ActivateDbg != nullptr; }
inline void TraceDetail(const char* text) {
  if (IsDebugging()) Trace() << text << "\n";
}
// While debugging, saves the body of a step in the folder for captures, if there is one.
inline void SaveCapture(const char* name, ZEOPolyBody* body) {
  const char* folder = ZEOQDPolyVariables::OrmModel_FolderToCaptureIsoSurface;
  if (IsDebugging() && folder) ZEOQDPolyBodyDebugUtilities::SavePolyBodyIntoPolyFile(folder, name, body);
}
