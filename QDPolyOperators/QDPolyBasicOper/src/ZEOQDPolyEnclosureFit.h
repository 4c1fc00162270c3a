#pragma once

#include <array>
#include <optional>

#include "ZEOMathematics/ZEOMathConstants.h"
#include "ZEOMathematics/ZEOMathOBB.h"
#include "ZEOQDModelInterfaces/ZEOOperatorOptions.h"

class ZEOTolerance;

// The directions that an enclosure keeps to.
struct ZEOQDPolyEnclosureAxes {
  bool isFree = false;  // None: the enclosure may lie in any way. The three directions are those of the model.
  int nbGiven = 3;      // With one, the two others are any across it.
  std::array<ZEOMathDirection, 3> directions{ZEOMathI, ZEOMathJ, ZEOMathK};

  // Without vectors free ones. Right-handed.
  static ZEOQDPolyEnclosureAxes Complete(const ZEOListValZEOMathVector& given);
};

// A box, cylinder or sphere.
struct ZEOQDPolyEnclosure {
  ZEOPrimitiveType type = ZEOPrimitiveUnknown;
  // Of a box a corner and its three neighbours, of a cylinder the ends of its axis and a point on the circle around the
  // first, of a sphere the centre.
  std::array<ZEOMathPoint, 4> points;
  int nbAxes = 0;
  std::array<ZEOMathDirection, 3> axes{};
  ZEOMathPoint centre;
  double radius = 0, volume = 0;

  // It lies between minus and plus the size along all axes of the model.
  bool IsInside(double modelSize, double tolerance) const;
};

// Fits the simple solids around points.
class ZEOQDPolyEnclosureFit {
 public:
  struct Options {
    ZEOQDPolyEnclosureAxes axes;
    int cylinderAxis = 0;  // which of them a cylinder follows, from 1; 0: the best
    std::optional<ZEOMathPoint> centre = {};
    bool usesSmallestCircle = false;  // around the points as a cylinder sees them, in place of one around the centre
    double margin = 0;
  };
  ZEOQDPolyEnclosureFit(const ZEOListValZEOMathPoint& points, const Options& options, const ZEOTolerance& tolerance)
      : _Points(points), _Options(options), _Tolerance(tolerance) {}

  // There must be points. The unknown type gives the smallest of the three.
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
