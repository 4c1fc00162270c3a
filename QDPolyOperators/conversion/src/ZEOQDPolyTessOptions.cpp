#include "conversion/ZEOQDPolyTessOptions.h"

#include <iterator>

#include "ZEOMathStream/ZEOKVXOutput.h"

namespace {

template <int N>
void DumpLevel(ZEOKVXOutput& out, const char* kind, int level, const char* const (&meanings)[N]) {
  const bool isKnown = level >= 0 && level < N;
  out << "  Level of reference to the exact " << kind << " = " << level
      << (isKnown ? meanings[level] : " => unexpected value") << "\n";
}

}  // namespace

void ZEOQDPolyTessOptions::Dump(ZEOKVXOutput& out) const {
  constexpr const char* InputValue = "   => Specified as input value\n";
  if (maxStep.isGiven) out << "  Max Step = " << maxStep.value << InputValue;
  if (maxAngle.isGiven) out << "  Max Angle = " << maxAngle.value << InputValue;
  DumpLevel(out, "surfaces", surfaceReferences,
            {" => no one", " => planar only", " => canonical only", " => all surfaces as 'GeometricRep'",
             " => all procedural surfaces"});
  DumpLevel(out, "curves", curveReferences,
            {" => no one", " => all cuves", " => canonical curves only", " => canonical curves except lines"});
  out << " The layer of Vertex NORMALS has been " << (vertexNormals ? "ENABLED" : "DISABLED") << "\n";
  out << " The layer of Vertex TANGENTS has been " << (vertexTangents ? "ENABLED" : "DISABLED") << "\n";
}
