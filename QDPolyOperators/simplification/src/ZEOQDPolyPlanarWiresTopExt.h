#pragma once

#include <optional>

#include "QDPolyBasicOper/ZEOQDPolyOperTopExt.h"
#include "ZEOMathematics/ZEOMathPlane.h"

// The base of operators on wires that may lie on a plane. Results are checked on this plane.
class ZEOQDPolyPlanarWiresTopExt : public ZEOQDPolyOperTopExt {
 public:
  // Returns whether the body consists of polyhedral wires only.
  static bool IsOperand(const ZEOBody* body);

  void SetRefMathPlane(const ZEOMathPlane& plane) { _GivenPlane = plane; }
  void RequireDefinitionOfInputAndOutputObjects() override { AddInputBody(&_Body, ZEOChangedInput); }

 protected:
  ZEOQDPolyPlanarWiresTopExt(ZEOGeoPolyFactory& factory, const ZEOTopData& topData, ZEOBody& body,
                             unsigned char declaredPlanar)
      : ZEOQDPolyOperTopExt(factory, topData), _Body(body), _IsDeclaredPlanar(declaredPlanar) {}

  // Returns the given plane or, without it, the plane of the wires if they were declared planar and really are.
  std::optional<ZEOMathPlane> FindPlane() const;
  void DumpWires(ZEOKVXOutput& out, const char* title) const;

  ZEOBody& _Body;
  unsigned char _IsDeclaredPlanar;
  std::optional<ZEOMathPlane> _GivenPlane;
};
