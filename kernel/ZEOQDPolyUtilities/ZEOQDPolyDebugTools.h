#pragma once

#include "WQ2CLAMP/ZEOTypes.h"
#include "ZEOSysTS/ZEOExport.h"

class ZEOBody;
class ZEOGeoFactory;
class ZEOPolyBody;
class ZEOUnicodeString;

// Captures for developers. They don't change results, and write nothing unless there is a folder, either from the
// caller or from the variable "ZEOCX_NKVX".
class ZEO_KERNEL_API ZEOQDPolyDebugTools {
 public:
  // Writes each body to a separate file. The files are numbered in the process.
  static void CapturePolyBody(ZEOPolyBody* body, ZEOGeoFactory* factory, const char* folder,
                              const ZEOUnicodeString& operatorId, const ZEOUnicodeString& name);
  // Returns E_FAIL, since there is no output folder of a test harness.
  static HRESULT RetrieveOutputTQBPath(ZEOUnicodeString& path);
};

ZEO_KERNEL_API void ZEOQDPolySaveAsPOLY(ZEOPolyBody* body, const ZEOUnicodeString& name, int number);
ZEO_KERNEL_API void ZEOQDPolySaveAsNKVX(ZEOBody* body, const ZEOUnicodeString& name, int number);

class ZEO_KERNEL_API ZEOQDPolyLogger {
 public:
  // Traces the text.
  static void log(const char* function, const char* text);
};

// Both return whether the topology of the body is valid.
ZEO_KERNEL_API unsigned char ZEOQDPolyTestVoB(ZEOBody* body);
ZEO_KERNEL_API unsigned char ZEOQDPolyTestBodyChecker(ZEOBody* body);
