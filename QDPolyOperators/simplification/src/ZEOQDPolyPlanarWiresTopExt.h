#pragma once

#include <optional>

#include "QDPolyBasicOper/ZEOQDPolyOperTopExt.h"
#include "ZEOMathematics/ZEOMathPlane.h"

// Base of the operators on wires that may lie in a plane, in which their results are checked.
class ZEOQDPolyPlanarWiresTopExt : public ZEOQDPolyOperTopExt {
 public:
  // Only bodies of polyhedral wires.
  static bool IsOperand(const ZEOBody* body);

  void SetRefMathPlane(const ZEOMathPlane& plane) { _GivenPlane = plane; }
  void RequireDefinitionOfInputAndOutputObjects() override { AddInputBody(&_Body, ZEOChangedInput); }

 protected:
  ZEOQDPolyPlanarWiresTopExt(ZEOGeoPolyFactory& factory, const ZEOTopData& topData, ZEOBody& body,
                             unsigned char declaredPlanar)
      : ZEOQDPolyOperTopExt(factory, topData), _Body(body), _IsDeclaredPlanar(declaredPlanar) {}

  // The given one, or else that of wires that were declared planar and are.
  std::optional<ZEOMathPlane> FindPlane() const;
  // The title, the wires and their plane.
  void DumpWires(ZEOKVXOutput& out, const char* title) const;

  ZEOBody& _Body;
  unsigned char _IsDeclaredPlanar;
  std::optional<ZEOMathPlane> _GivenPlane;
};
