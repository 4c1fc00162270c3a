#include "conversion/ZEOQDPolyTessOptions.h"

#include <iterator>

#include "ZEOMathStream/ZEOKVXOutput.h"

namespace {

template <int N>
void DumpLevel(ZEOKVXOutput& out, const char* title, int level, const char* const (&meanings)[N]) {
  const bool isKnown = level >= 0 && level < N;
  out << title << level << (isKnown ? meanings[level] : " => unexpected value") << "\n";
}

}  // namespace

void ZEOQDPolyTessOptions::Dump(ZEOKVXOutput& out) const {
  constexpr const char* InputValue = "   => Specified as input value\n";
  if (_MaxStep.isGiven) out << "  Max Step = " << _MaxStep.value << InputValue;
  if (_MaxAngle.isGiven) out << "  Max Angle = " << _MaxAngle.value << InputValue;
  DumpLevel(out, "  Level of reference to the exact surfaces = ", _ExactSurfRefLevel,
            {" => no one", " => planar only", " => canonical only", " => all surfaces as 'GeometricRep'",
             " => all procedural surfaces"});
  DumpLevel(out, "  Level of reference to the exact curves = ", _ExactCurveRefLevel,
            {" => no one", " => all cuves", " => canonical curves only", " => canonical curves except lines"});
  out << " The layer of Vertex NORMALS has been " << (_EnabledVertexNormals ? "ENABLED" : "DISABLED") << "\n";
  out << " The layer of Vertex TANGENTS has been " << (_EnabledVertexTangents ? "ENABLED" : "DISABLED") << "\n";
}
