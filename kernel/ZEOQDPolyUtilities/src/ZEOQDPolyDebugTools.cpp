/*
 * Saves bodies to files, traces texts and checks topology, as an aid for developers. Both ways to
 * capture a polyhedral body end in SavePolyBody, while other bodies go through a ZEOCX_NKVX
 * object.
 */
#include "ZEOQDPolyUtilities/ZEOQDPolyDebugTools.h"

#include <atomic>

#include "WQ2CLAMP/ZEOFiles.h"
#include "WQ2CLAMP/ZEOSystem.h"
#include "ZEOGeometricObjects/ZEOKVXDebug.h"
#include "ZEOMathematics/ZEOMathDebug.h"
#include "ZEOPolyhedralObjects/ZEOPolyStreamPolyBody.h"
#include "ZEOQDModelInterfaces/ZEOBody.h"
#include "ZEOQDPolyObjects/ZEOQDPolyCheckUp.h"
#include "ZEOQDPolyObjects/ZEOQDPolyTrace.h"

namespace {

void SavePolyBody(ZEOPolyBody* body, const char* folder, const ZEOUnicodeString& name) {
  // Callers rely on this test: they pass on a folder that may be null or empty.
  if (!body || !folder || !*folder) return;
  ZEOPolyStreamPolyBody(ZEOMakePath(folder, {}, ZEOCleanFileName(name) + ".poly"), *body, 0, 0x2FFFFFFF, nullptr);
}

ZEOUnicodeString Number(const ZEOUnicodeString& name, int number) {
  return ZEOUnicodeString::Format("%s_%d", name.CStr(), number);
}

}  // namespace

void ZEOQDPolyDebugTools::CapturePolyBody(ZEOPolyBody* body, ZEOGeoFactory*, const char* folder,
                                          const ZEOUnicodeString& operatorId, const ZEOUnicodeString& name) {
  static std::atomic<int> nbCaptures = 0;
  // The number is taken before the folder is tested, so calls that write nothing count too.
  // Operator "Cut" and name "A" give "Cut_A_1" on the first call; without a name it is "Cut_1".
  SavePolyBody(body, folder, Number(name.IsEmpty() ? operatorId : operatorId + "_" + name, ++nbCaptures));
}

HRESULT ZEOQDPolyDebugTools::RetrieveOutputTQBPath(ZEOUnicodeString&) { return E_FAIL; }

void ZEOQDPolySaveAsPOLY(ZEOPolyBody* body, const ZEOUnicodeString& name, int number) {
  if (ZEOKVXDebugAvailable()) SavePolyBody(body, ZEOGetEnv("ZEOCX_NKVX"), Number(name, number));
}

void ZEOQDPolySaveAsNKVX(ZEOBody* body, const ZEOUnicodeString& name, int number) {
  if (!body) return;
  // Null means that no capture is wanted.
  if (ZEOCX_NKVX* debug = ZEOCX_NKVX::GetDebug(Number(name, number), {}, 0))
    debug->SaveObjects({body}, name, nullptr, 0);
}

void ZEOQDPolyLogger::log(const char* function, const char* text) { QDPOLYTRA("%s : %s\n", function, text); }

// Only S_OK counts as valid; other success codes give 0.
unsigned char ZEOQDPolyTestVoB(ZEOBody* body) { return ZEOQDPolyCheckUp::CheckTopo(body) == S_OK; }
unsigned char ZEOQDPolyTestBodyChecker(ZEOBody* body) { return ZEOQDPolyTestVoB(body); }
