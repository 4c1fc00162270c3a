#pragma once

#include <vector>

#include "WQ2CLAMP/ZEOTypes.h"
#include "ZEOMathematics/ZEOMathPoint.h"

class ZEODomain;
class ZEOMathPlane;

// A face of the partition that the projected wires make, defined by the wires around it.
class ZEOQDPolyWiresSilhFace {
 public:
  // Adds a wire. `faceSide` is the side of the wire on which the face lies, and `shadowSide` the one on which the
  // shadow lies; 0 stands for both sides, 2 for unknown. If they agree, the face is in the shadow.
  void AppendWireWithShadowSide(const ZEODomain& wire, short faceSide, short shadowSide, int wireIndex);
  // Returns the positions of the wires in the partition.
  const std::vector<int>& GetWireIndices() const { return _wireIndices; }

  // Computes a point on the screen, as far from the wires as a few trials can find. Returns 0 if it is well inside, 1
  // if it is closer to a wire than the resolution, and E_FAIL if there is none.
  HRESULT EstimateCenterPoint(const ZEOMathPlane& screen, double resolution, ZEOMathPoint& point) const;

  // A face may be neither in the shadow nor lit. It is then a hole.
  bool isALogicalShadow = false;  // whether the parting edges say so
  bool isAShadow = false;
  bool isOutOfShadow = false;

  // A ray along the view through a point of the face. It starts in front of all bodies.
  struct Ray {
    HRESULT status = E_FAIL;  // status of the point; there is no ray if it is negative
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
