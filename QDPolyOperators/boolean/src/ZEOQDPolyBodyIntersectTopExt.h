#pragma once

#include <memory>

#include "boolean/ZEOQDPolyBasicBooleanTopExt.h"

// The implementation of ZEOQDPolyBodyIntersectTopOper. Other intersections use it directly, for options that its
// callers don't have.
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
  // Lets the run fail if an infinite plane would need the arrangement. Sections of the same body share `part`.
  void RequireSection(const std::shared_ptr<ZEOQDPolyBodyPart>& part) {
    _IsSectionRequired = true;
    _PartForSections = part;
  }
  // The second body consists of all these parts. Each of them is intersected with the first body separately.
  void SetParts(const ZEOListPtrZEOBody& parts) { _Parts = parts; }
  // Finds only points of the wires in the first body: those in which they meet the other body, and those in which they
  // start or stop running along its faces, or also along its wires.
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
  // Cuts the other body by `plane`. `operand` is the number of the plane's body, from 0, and `orientation` that of the
  // body relative to the plane. Returns 1 if the arrangement is needed.
  HRESULT CutByPlane(int operand, ZEOPlane& plane, short orientation);

  unsigned char _IsADirectAxisSystem = 0;
  unsigned char _PolyPlanarSection = 0;
  bool _IsSectionRequired = false;
  std::shared_ptr<ZEOQDPolyBodyPart> _PartForSections;
  ZEOListPtrZEOBody _Parts;
  bool _HasPointsAlone = false, _HasEndsAlongWires = false;
};
