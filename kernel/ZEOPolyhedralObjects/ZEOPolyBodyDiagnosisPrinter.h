#pragma once

#include "ZEOSysTS/ZEOExport.h"

class ZEOPolyBody;

class ZEO_KERNEL_API ZEOPolyBodyDiagnosisPrinter {
 public:
  // Return the name of the enumerator, or "unknown" for other values.
  static const char* GetStringFromError(unsigned int error);
  static const char* GetStringFromGeoError(unsigned int error);

  // Writes all errors of the body's diagnoses to the trace output.
  static void PrintAllErrors(const ZEOPolyBody* body);
};
