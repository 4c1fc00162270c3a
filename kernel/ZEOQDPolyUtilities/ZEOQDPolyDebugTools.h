#pragma once

#include "WQ2CLAMP/ZEOTypes.h"
#include "ZEOSysTS/ZEOExport.h"

class ZEOBody;
class ZEOGeoFactory;
class ZEOPolyBody;
class ZEOUnicodeString;

// Captures for developers. They change no result, and write nothing unless a folder is named: by the caller, or else
// by the variable "ZEOCX_NKVX".
class ZEO_KERNEL_API ZEOQDPolyDebugTools {
 public:
  // Each into a file of its own, numbered in the process.
  static void CapturePolyBody(ZEOPolyBody* body, ZEOGeoFactory* factory, const char* folder,
                              const ZEOUnicodeString& operatorId, const ZEOUnicodeString& name);
  // The output folder of a test harness: there is none, E_FAIL.
  static HRESULT RetrieveOutputTQBPath(ZEOUnicodeString& path);
};

ZEO_KERNEL_API void ZEOQDPolySaveAsPOLY(ZEOPolyBody* body, const ZEOUnicodeString& name, int number);
ZEO_KERNEL_API void ZEOQDPolySaveAsNKVX(ZEOBody* body, const ZEOUnicodeString& name, int number);

class ZEO_KERNEL_API ZEOQDPolyLogger {
 public:
  // Traces the text.
  static void log(const char* function, const char* text);
};

// Yes when the topology of the body is valid.
ZEO_KERNEL_API unsigned char ZEOQDPolyTestVoB(ZEOBody* body);
ZEO_KERNEL_API unsigned char ZEOQDPolyTestBodyChecker(ZEOBody* body);
