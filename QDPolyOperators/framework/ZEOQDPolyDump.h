#pragma once

#include <optional>

#include "WQ2CLAMP/ZEOSystem.h"
#include "WQ2CLAMP/ZEOTypes.h"
#include "ZEOSysTS/ZEOExport.h"

class ZEOBody;
class ZEOIKVXObject;
class ZEOKVXOutput;
class ZEOSoftwareConfiguration;

// Functions for the dumps of all operators.
//
//   ZEOQDPolyOperTopExt::DumpExt(out);
//   ZEOQDPolyDumpHeading(out, 29, "#     ZEOQDPolyCut     ", GetSoftwareConfiguration());
//   out << "  Body = " << ZEOQDPolyNameAndTag{_Body} << "\n";
//   out << "  Both Sides = " << ZEOQDPolyTrueFalse(_BothSides) << "\n";

// Writes the title between two lines of `nbDashes` dashes.
ZEO_OPERATORS_API void ZEOQDPolyDumpTitle(ZEOKVXOutput& out, int nbDashes, const char* title);
// Writes the level of the configuration between two empty lines.
ZEO_OPERATORS_API void ZEOQDPolyDumpLevel(ZEOKVXOutput& out, const ZEOSoftwareConfiguration* configuration);
// Writes title and level, as at the beginning of most dumps.
ZEO_OPERATORS_API void ZEOQDPolyDumpHeading(ZEOKVXOutput& out, int nbDashes, const char* title,
                                            const ZEOSoftwareConfiguration* configuration);

// Writes the name of the operator, and the tag and the number of domains of the result.
ZEO_OPERATORS_API void ZEOQDPolyDumpResult(ZEOKVXOutput& out, const char* operatorName, const ZEOBody& result);

// Writes the side of a cut that is kept, as " LEFT" or " RIGHT". With any other value, the selected cells decide.
ZEO_OPERATORS_API void ZEOQDPolyDumpSideToKeep(ZEOKVXOutput& out, short side);
// Writes the threshold that the caller has set, or the default.
ZEO_OPERATORS_API void ZEOQDPolyDumpContactThreshold(ZEOKVXOutput& out, const std::optional<double>& threshold,
                                                     double byDefault);

inline const char* ZEOQDPolyTrueFalse(bool value) { return value ? "TRUE" : "FALSE"; }

inline const char* ZEOQDPolyCodeName(HRESULT code) {
  return code == S_OK ? "S_OK" : code == S_FALSE ? "S_FALSE" : code == E_FAIL ? "E_FAIL" : "UNKNOWN";
}

// Writes an object as "ZEOBody#12", and nothing for null.
struct ZEOQDPolyNameAndTag {
  const ZEOIKVXObject* object;
};
ZEO_OPERATORS_API ZEOKVXOutput& operator<<(ZEOKVXOutput& out, ZEOQDPolyNameAndTag name);
// Writes an object as "ZEOBody(T12)", and nothing for null.
struct ZEOQDPolyNameAndTagInBrackets {
  const ZEOIKVXObject* object;
};
ZEO_OPERATORS_API ZEOKVXOutput& operator<<(ZEOKVXOutput& out, ZEOQDPolyNameAndTagInBrackets name);

// Writes to the trace output how long the computation in its scope takes, between two lines with its name.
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
// Writes the CPU time of the step in its scope, in one line at the end.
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
