#pragma once

#include <memory>
#include <vector>

#include "ZEOMathematics/ZEOMathPoint.h"
#include "ZEOMathematics/ZEOMathPoint2D.h"

class ZEOFace;
class ZEOKVXTessellateParam;

// A point of a face: its place in the plane in which the face is cut into triangles, and the surface's normal there.
struct ZEOTessSpot {
  ZEOMathPoint point;
  ZEOMathPoint2D place;
  ZEOMathDirection normal;
};

// Spreads the surface of a face out in a plane, so that counter-clockwise means "about the surface's normal".
class ZEOTessChart {
 public:
  // Null for a face that is neither planar nor a rectangle on a cylinder, cone or sphere.
  static std::unique_ptr<ZEOTessChart> New(const ZEOFace& face, const ZEOKVXTessellateParam& parameters);
  virtual ~ZEOTessChart() = default;

  // The spots along an edge of the face. On a pole of the surface the place follows the edge, so a vertex there has
  // several. No when the edge does not fit the face.
  virtual bool GetSpots(const std::vector<ZEOMathPoint>& edge, std::vector<ZEOTessSpot>& spots) const = 0;
  // Spots inside the face that its curvature asks for.
  virtual bool AppendInnerSpots(std::vector<ZEOTessSpot>& spots) const = 0;
};
