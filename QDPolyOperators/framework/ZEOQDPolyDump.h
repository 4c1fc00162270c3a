#pragma once

#include <optional>

#include "WQ2CLAMP/ZEOSystem.h"
#include "WQ2CLAMP/ZEOTypes.h"
#include "ZEOSysTS/ZEOExport.h"

class ZEOBody;
class ZEOIKVXObject;
class ZEOKVXOutput;
class ZEOSoftwareConfiguration;

// What the dumps of all operators have in common.
//
//   ZEOQDPolyOperTopExt::DumpExt(out);
//   ZEOQDPolyDumpHeading(out, 29, "#     ZEOQDPolyCut     ", GetSoftwareConfiguration());
//   out << "  Body = " << ZEOQDPolyNameAndTag{_Body} << "\n";
//   out << "  Both Sides = " << ZEOQDPolyTrueFalse(_BothSides) << "\n";

// Writes the title between two lines of so many dashes.
ZEO_OPERATORS_API void ZEOQDPolyDumpTitle(ZEOKVXOutput& out, int nbDashes, const char* title);
// Writes the level of the configuration between two empty lines.
ZEO_OPERATORS_API void ZEOQDPolyDumpLevel(ZEOKVXOutput& out, const ZEOSoftwareConfiguration* configuration);
// Writes both, as most dumps begin.
ZEO_OPERATORS_API void ZEOQDPolyDumpHeading(ZEOKVXOutput& out, int nbDashes, const char* title,
                                            const ZEOSoftwareConfiguration* configuration);

// Writes who dumps its output, and the tag and the number of domains of the result.
ZEO_OPERATORS_API void ZEOQDPolyDumpResult(ZEOKVXOutput& out, const char* operatorName, const ZEOBody& result);

// Writes the side of a cut that stays, as " LEFT" or " RIGHT". With any other one the selected cells decide.
ZEO_OPERATORS_API void ZEOQDPolyDumpSideToKeep(ZEOKVXOutput& out, short side);
// Writes the threshold that the caller set, or else the default.
ZEO_OPERATORS_API void ZEOQDPolyDumpContactThreshold(ZEOKVXOutput& out, const std::optional<double>& threshold,
                                                     double byDefault);

inline const char* ZEOQDPolyTrueFalse(bool value) { return value ? "TRUE" : "FALSE"; }

inline const char* ZEOQDPolyCodeName(HRESULT code) {
  return code == S_OK ? "S_OK" : code == S_FALSE ? "S_FALSE" : code == E_FAIL ? "E_FAIL" : "UNKNOWN";
}

// An object as "ZEOBody#12"; nothing for null.
struct ZEOQDPolyNameAndTag {
  const ZEOIKVXObject* object;
};
ZEO_OPERATORS_API ZEOKVXOutput& operator<<(ZEOKVXOutput& out, ZEOQDPolyNameAndTag name);
// The same as "ZEOBody(T12)".
struct ZEOQDPolyNameAndTagInBrackets {
  const ZEOIKVXObject* object;
};
ZEO_OPERATORS_API ZEOKVXOutput& operator<<(ZEOKVXOutput& out, ZEOQDPolyNameAndTagInBrackets name);

// For a scope: writes to the trace output how long the computation takes, between two lines with its name.
class ZEO_OPERATORS_API ZEOQDPolyTimedComputation {
 public:
  explicit ZEOQDPolyTimedComputation(const char* name);
  ZEOQDPolyTimedComputation(const ZEOQDPolyTimedComputation&) = delete;
  ZEOQDPolyTimedComputation& operator=(const ZEOQDPolyTimedComputation&) = delete;
  ~ZEOQDPolyTimedComputation();

 private:
  const char* const _Name;
  ZEOCGATimer _Timer;
};
// The same in one line at the end, with the CPU time alone.
class ZEO_OPERATORS_API ZEOQDPolyTimedStep {
 public:
  explicit ZEOQDPolyTimedStep(const char* name);
  ZEOQDPolyTimedStep(const ZEOQDPolyTimedStep&) = delete;
  ZEOQDPolyTimedStep& operator=(const ZEOQDPolyTimedStep&) = delete;
  ~ZEOQDPolyTimedStep();

 private:
  const char* const _Name;
  ZEOCGATimer _Timer;
};
