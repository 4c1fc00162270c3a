#pragma once

#include <array>
#include <unordered_map>
#include <vector>

#include "ZEOMathematics/ZEOMathPlane.h"
#include "ZEOMathematics/ZEOTolerance.h"
#include "ZEOPolyhedralMathematics/ZEOBoxTree.h"
#include "ZEOQDModelInterfaces/ZEOTopology.h"

// Computes how long a strip must be that leaves a wire at a draft angle, so that it passes a target.
class ZEO_OPERATORS_API ZEOQDPolySweepLengthComputer {
 public:
  // The normal of the plane is the draft direction.
  ZEOQDPolySweepLengthComputer(const ZEOBody& wire, const ZEOBody& target, const ZEOMathPlane& plane);

  struct Options {
    double draftAngle = 0;
    short side = 2;                     // -1 if the strip leans to the right of the wire, otherwise to the left
    double stopLength = 0;              // least length at every vertex
    bool perVertexMode = false;         // each part of the wire is only moved as far as the target above it requires
    bool allowUpToPlane = false;        // the result may be a plane if the whole wire lies before the target's end
    bool offsetByPlane = false;         // the result must be a plane
    ZEOListPtrZEOVertex angleVertices;  // vertices with their own draft angles
    std::vector<double> angles;
  };
  // Returns 1 if there is nothing to pass, and E_FAIL if the strip would never pass the target.
  [[nodiscard]] HRESULT Run(const Options& options);

  // Returns the length for the whole wire, or the height of the plane.
  double GetGlobalLength() const { return _GlobalLength; }
  bool IsUpToPlane() const { return _IsUpToPlane; }
  // The results at vertices, in per-vertex mode.
  struct Result {
    ZEOVertex* vertex;
    double length, angle;
  };
  const std::vector<Result>& GetResults() const { return _Results; }

 private:
  // In the frame of the plane. Heights are positive in the direction in which the strip leaves the plane.
  using Triangle = std::array<ZEOMathPoint, 3>;
  // How far a strip rises from the plane and shifts sideways for each unit of its length.
  struct Slope {
    double rise, shift;
  };

  ZEOMathPoint Transform(const ZEOMathPoint& point) const;
  void ReadTriangles();
  HRESULT ComputePerVertex();
  double ComputeNeededLength(const ZEOMathPoint& from, const ZEOMathPoint& to, const Slope& slope) const;
  Slope GetSlope(const ZEOVertex& start, const ZEOVertex& end) const;
  double GetAngle(const ZEOVertex& vertex) const;
  Result& GetResult(ZEOVertex& vertex);
  void SmoothResults();

  const ZEOBody &_Wire, &_Target;
  const ZEOMathPlane _Plane;
  const ZEOTolerance& _Tolerance;
  const double _Coarse;
  Options _Options;
  std::unordered_map<const ZEOVertex*, double> _AngleOf;
  int _Sign = 1;
  bool _IsPerpendicular = false;
  std::vector<Triangle> _Triangles;  // in the order of the tree
  ZEOBoxTree _Tree;

  double _GlobalLength = 0;
  bool _IsUpToPlane = false;
  std::vector<Result> _Results;
  std::unordered_map<const ZEOVertex*, std::size_t> _ResultOf;
};
