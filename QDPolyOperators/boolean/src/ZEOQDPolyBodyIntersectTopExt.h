#pragma once

#include <memory>

#include "boolean/ZEOQDPolyBasicBooleanTopExt.h"

// What the intersection of two bodies does. Other intersections ask it for more than its callers can.
class ZEOQDPolyBodyIntersectTopExt : public ZEOQDPolyBasicBooleanTopExt {
  ZEO_POLY_EXTENSION(ZEOQDPolyBodyIntersectTopExt, "PolyBodyIntersect")

  ZEOQDPolyBodyIntersectTopExt(ZEOGeoPolyFactory& factory, const ZEOTopData& topData, ZEOBody& first, ZEOBody& second)
      : ZEOQDPolyBasicBooleanTopExt(factory, topData, first, second, 0) {}

  void SetDirectAxisSystem(unsigned char on) { _IsADirectAxisSystem = on; }
  void SetLyingOnOperand(unsigned char on, int operand) {
    if (operand == 1 || operand == 2) _LyingOnOperand[operand - 1] = on;
  }
  void SetExtrapolOnOperand(unsigned char on, int operand) {
    if (operand == 1 || operand == 2) _ExtrapolOperand[operand - 1] = on;
  }
  void EnablePolyPlanarSection() { _PolyPlanarSection = 1; }
  // Fails where an infinite plane takes the arrangement after all. Sections of one body share the part.
  void RequireSection(const std::shared_ptr<ZEOQDPolyBodyPart>& part) {
    _IsSectionRequired = true;
    _PartForSections = part;
  }
  // The second body is all of these together, each of which meets the first one by itself.
  void SetParts(const ZEOListPtrZEOBody& parts) { _Parts = parts; }
  // Of the wires in the first body: the points in which they meet the other one, and those in which they begin or cease
  // to run along its faces, or also along its wires.
  void FindPoints(bool alsoAlongWires) {
    _HasPointsAlone = true;
    _HasEndsAlongWires = alsoAlongWires;
  }

  int RunOperator() override;
  void ManageVersioning() override;
  short GetSpecWireOriVsPolyEdge() override { return _IsADirectAxisSystem ? 1 : -1; }
  void RequireDefinitionOfInputAndOutputObjects() override;
  void DescribeRecord(ZEOQDPolyRecord& record) override;
  void DumpExt(ZEOKVXOutput& out) override;

 private:
  HRESULT IntersectPolyBodies();
  HRESULT Intersect();
  // The operand, from 0, is the plane, with the orientation of its body on it. 1 when it takes the arrangement.
  HRESULT CutByPlane(int operand, ZEOPlane& plane, short orientation);

  unsigned char _IsADirectAxisSystem = 0;
  unsigned char _PolyPlanarSection = 0;
  bool _IsSectionRequired = false;
  std::shared_ptr<ZEOQDPolyBodyPart> _PartForSections;
  ZEOListPtrZEOBody _Parts;
  bool _HasPointsAlone = false, _HasEndsAlongWires = false;
};
