#pragma once

#include <array>
#include <optional>

#include "ZEOMathematics/ZEOMathConstants.h"
#include "ZEOMathematics/ZEOMathOBB.h"
#include "ZEOQDModelInterfaces/ZEOOperatorOptions.h"

class ZEOTolerance;

// The axes of an enclosure.
struct ZEOQDPolyEnclosureAxes {
  bool isFree = false;  // whether it may have any orientation; the directions are then those of the model
  int nbGiven = 3;      // with one, the other two are any directions perpendicular to it
  std::array<ZEOMathDirection, 3> directions{ZEOMathI, ZEOMathJ, ZEOMathK};

  // Computes the missing directions of a right-handed system. Without vectors, the axes are free.
  static ZEOQDPolyEnclosureAxes Complete(const ZEOListValZEOMathVector& given);
};

// A box, cylinder or sphere.
struct ZEOQDPolyEnclosure {
  ZEOPrimitiveType type = ZEOPrimitiveUnknown;
  // For a box, a corner and its three neighbours. For a cylinder, the ends of its axis and a point on the circle around
  // the first one. For a sphere, the centre.
  std::array<ZEOMathPoint, 4> points;
  int nbAxes = 0;
  std::array<ZEOMathDirection, 3> axes{};
  ZEOMathPoint centre;
  double radius = 0, volume = 0;

  // Returns whether the solid lies between minus and plus `modelSize` along all axes of the model.
  bool IsInside(double modelSize, double tolerance) const;
};

// Fits simple solids around points.
class ZEOQDPolyEnclosureFit {
 public:
  struct Options {
    ZEOQDPolyEnclosureAxes axes;
    int cylinderAxis = 0;  // number of the axis that a cylinder follows, from 1; 0 for the best one
    std::optional<ZEOMathPoint> centre = {};
    // Whether a cylinder fits the smallest circle around the points, as projected along its axis, instead of a circle
    // around the centre.
    bool usesSmallestCircle = false;
    double margin = 0;
  };
  ZEOQDPolyEnclosureFit(const ZEOListValZEOMathPoint& points, const Options& options, const ZEOTolerance& tolerance)
      : _Points(points), _Options(options), _Tolerance(tolerance) {}

  // There has to be at least one point.
  ZEOQDPolyEnclosure Fit(ZEOPrimitiveType type) const;

 private:
  using Frame = std::array<ZEOMathDirection, 3>;
  struct Range {
    double low, high;
    double GetLength() const { return high - low; }
  };

  ZEOQDPolyEnclosure FitBox() const;
  ZEOQDPolyEnclosure FitCylinder() const;
  ZEOQDPolyEnclosure FitSphere() const;

  Range GetRange(const ZEOMathDirection& direction) const;
  Frame FindFrameAcross(const ZEOMathDirection& height) const;
  ZEOQDPolyEnclosure MakeBox(const Frame& frame) const;
  ZEOQDPolyEnclosure MakeCylinder(ZEOMathPoint centre, const Frame& frame) const;
  const ZEOMathOBB& GetSmallestBox() const;
  double GetLeastGain(double volume) const;

  const ZEOListValZEOMathPoint& _Points;
  const Options& _Options;
  const ZEOTolerance& _Tolerance;
  mutable ZEOMathOBB _SmallestBox;
};
