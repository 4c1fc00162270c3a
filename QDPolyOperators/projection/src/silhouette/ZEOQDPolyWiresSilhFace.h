#pragma once

#include <vector>

#include "WQ2CLAMP/ZEOTypes.h"
#include "ZEOMathematics/ZEOMathPoint.h"

class ZEODomain;
class ZEOMathPlane;

// A face of the partition that the projected wires make, known by the wires around it.
class ZEOQDPolyWiresSilhFace {
 public:
  // The face lies on that side of the wire, 0 on both; the shadow on the other given side, 0 on both, 2 not known.
  // Where they agree, the face is in the shadow.
  void AppendWireWithShadowSide(const ZEODomain& wire, short faceSide, short shadowSide, int wireIndex);
  // Positions in the partition.
  const std::vector<int>& GetWireIndices() const { return _wireIndices; }

  // A point on the screen, as far from the wires as a few trials get. 0 well inside, 1 nearer to a wire than the
  // resolution, E_FAIL without one.
  HRESULT EstimateCenterPoint(const ZEOMathPlane& screen, double resolution, ZEOMathPoint& point) const;

  // A face may be neither in the shadow nor lit: then it is a hole.
  bool isALogicalShadow = false;  // The parting edges tell it.
  bool isAShadow = false;
  bool isOutOfShadow = false;

  // From before all bodies through a point of the face, along the view.
  struct Ray {
    HRESULT status = E_FAIL;  // Of the point; below 0 there is no ray.
    ZEOMathPoint origin;
    ZEOMathVector direction;
  };
  Ray ray;

 private:
  struct Border {
    const ZEODomain* wire;
    short side;
  };
  std::vector<Border> _borders;
  std::vector<int> _wireIndices;
};
