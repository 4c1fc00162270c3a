/*
 * Provides operators on wires with the test of their operand, the plane they refer to and the
 * common part of their dump.
 */
#include "ZEOQDPolyPlanarWiresTopExt.h"

#include "QDPolyBodyServices/ZEOQDPolyPlanarToolKit.h"
#include "ZEOMathStream/ZEOKVXOutput.h"
#include "ZEOMathStream/ZEOSoftwareConfiguration.h"
#include "ZEOQDModelInterfaces/ZEOTopology.h"
#include "framework/ZEOQDPolyCreateOperator.h"
#include "framework/ZEOQDPolyDump.h"

// The polyhedral check comes first and protects the call on the body.
bool ZEOQDPolyPlanarWiresTopExt::IsOperand(const ZEOBody* body) {
  return ZEOQDPolyArePolyhedral(body) && body->IsHomogeneous(1);
}

std::optional<ZEOMathPlane> ZEOQDPolyPlanarWiresTopExt::FindPlane() const {
  // A given plane wins, even if the wires weren't declared planar. Without either, there is no
  // plane.
  if (_GivenPlane || !_IsDeclaredPlanar) return _GivenPlane;
  ZEOMathPlane plane;
  unsigned char isInPlane = 0;
  const ZEOQDPolyPlanarToolKit kit(_PolyFactory, GetSoftwareConfiguration());
  // A plane may be found although the wires don't lie in it, so both answers count.
  const bool isFound = kit.RetrieveMathPlaneFromTopo(_Body, plane, isInPlane) && isInPlane;
  return isFound ? std::optional(plane) : std::nullopt;
}

// The given plane is printed, not one that FindPlane would compute.
void ZEOQDPolyPlanarWiresTopExt::DumpWires(ZEOKVXOutput& out, const char* title) const {
  ZEOQDPolyDumpTitle(out, 29, title);
  out << "#  Contextual SoftwareConfig - KVXLevel = " << kvxsetw(6) << GetKVXLevel(GetSoftwareConfiguration(), "Dump")
      << "\n# -----------\n  * WireBody = " << ZEOQDPolyNameAndTag{&_Body}
      << (_IsDeclaredPlanar ? " declared as PLANAR \n" : " not declared as planar \n");
  if (_GivenPlane) out << "  Input reference mathematical Plane = " << *_GivenPlane << "\n";
}
