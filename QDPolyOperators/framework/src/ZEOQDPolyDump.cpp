/*
 * Writes the common parts of operator dumps, such as titles, results and parameters, and measures
 * the time of computations. The dump functions write to the output they are given. The two timing
 * classes use the global output instead, and work by scope: the constructor starts the timer, and
 * the destructor stops it and writes the times. If that output is closed, they do nothing.
 */
#include "framework/ZEOQDPolyDump.h"

#include <string>

#include "ZEOGeometricObjects/ZEOIKVXObject.h"
#include "ZEOMathStream/ZEOKVXOutput.h"
#include "ZEOMathStream/ZEOSoftwareConfiguration.h"
#include "ZEOQDModelInterfaces/ZEOBody.h"

void ZEOQDPolyDumpTitle(ZEOKVXOutput& out, int nbDashes, const char* title) {
  // The same line goes above and below the title: 3 dashes give "# ---". The number becomes a
  // string length, so it must not be negative.
  const std::string line = "# " + std::string(nbDashes, '-') + "\n";
  out << line.c_str() << title << "\n" << line.c_str();
}

void ZEOQDPolyDumpLevel(ZEOKVXOutput& out, const ZEOSoftwareConfiguration* configuration) {
  out << "\n#  Contextual SoftwareConfig - KVXLevel = " << kvxsetw(6) << GetKVXLevel(configuration, "Dump") << "\n\n";
}

void ZEOQDPolyDumpHeading(ZEOKVXOutput& out, int nbDashes, const char* title,
                          const ZEOSoftwareConfiguration* configuration) {
  ZEOQDPolyDumpTitle(out, nbDashes, title);
  ZEOQDPolyDumpLevel(out, configuration);
}

void ZEOQDPolyDumpResult(ZEOKVXOutput& out, const char* operatorName, const ZEOBody& result) {
  out << " " << operatorName << "::DumpOutput\n Tag(Result) = " << kvxsetw(8) << result.GetTag()
      << "\n Number of domains = " << kvxsetw(4) << result.GetNbDomains() << "\n";
}

void ZEOQDPolyDumpSideToKeep(ZEOKVXOutput& out, short side) {
  // Only 1 and -1 name a side. Any other value, such as 0, is written as a number, with the remark
  // that the selected cells decide.
  if (side == 1 || side == -1) {
    out << (side == 1 ? " LEFT\n" : " RIGHT\n");
  } else {
    out << kvxsetw(2) << side << " : ONLY DEFINED BY CELLS TO KEEP OR REMOVE\n";
  }
}

void ZEOQDPolyDumpContactThreshold(ZEOKVXOutput& out, const std::optional<double>& threshold, double byDefault) {
  // The remark depends on whether a threshold was given, not on its value: an input that equals
  // the default is still marked as input.
  out << " Contact Threshold = " << kvxsetw(6) << threshold.value_or(byDefault)
      << (threshold ? " (Specificied as Input) \n" : " (Default Value) \n");
}

ZEOKVXOutput& operator<<(ZEOKVXOutput& out, ZEOQDPolyNameAndTag name) {
  // A null object writes nothing, and the stream is returned all the same, so a chain of outputs
  // goes on. Tag 12 appears as "#12" here, and as "(T12)" in the bracket variant.
  return name.object ? out << name.object->GetTypeName() << "#" << name.object->GetTag() : out;
}

ZEOKVXOutput& operator<<(ZEOKVXOutput& out, ZEOQDPolyNameAndTagInBrackets name) {
  return name.object ? out << name.object->GetTypeName() << "(T" << name.object->GetTag() << ")" : out;
}

ZEOQDPolyTimedComputation::ZEOQDPolyTimedComputation(const char* name) : _Name(name) {
  if (!ZEOKVXOutput::GetOut().IsOpen()) return;
  ZEOKVXOutput::GetOut() << "\n  " << _Name << " Computation : \n";
  _Timer.Start();
}

ZEOQDPolyTimedComputation::~ZEOQDPolyTimedComputation() {
  if (!ZEOKVXOutput::GetOut().IsOpen()) return;
  // The timer stops before the output starts, so that writing the lines isn't measured.
  _Timer.Stop();
  ZEOKVXOutput::GetOut() << " Get CPU Time : " << _Timer.GetCPUTime()
                         << "\n Get ElapsedTime : " << _Timer.GetElapsedTime() << "\n  " << _Name
                         << " Computation END \n\n";
}

ZEOQDPolyTimedStep::ZEOQDPolyTimedStep(const char* name) : _Name(name) {
  // Writes nothing yet, unlike ZEOQDPolyTimedComputation: a step leaves a single line, at its end,
  // with the CPU time alone.
  if (ZEOKVXOutput::GetOut().IsOpen()) _Timer.Start();
}

ZEOQDPolyTimedStep::~ZEOQDPolyTimedStep() {
  if (!ZEOKVXOutput::GetOut().IsOpen()) return;
  _Timer.Stop();
  ZEOKVXOutput::GetOut() << " " << _Name << " CPUTime = " << _Timer.GetCPUTime() << "\n";
}
