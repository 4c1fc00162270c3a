#pragma once

#include <array>
#include <unordered_map>
#include <vector>

#include "ZEOMathematics/ZEOMathPlane.h"
#include "ZEOMathematics/ZEOTolerance.h"
#include "ZEOPolyhedralMathematics/ZEOBoxTree.h"
#include "ZEOQDModelInterfaces/ZEOTopology.h"

// How long a strip must be that leaves a wire at a draft angle, so that the sweep gets past a target.
class ZEO_OPERATORS_API ZEOQDPolySweepLengthComputer {
 public:
  // The plane's normal is the draft direction.
  ZEOQDPolySweepLengthComputer(const ZEOBody& wire, const ZEOBody& target, const ZEOMathPlane& plane);

  struct Options {
    double draftAngle = 0;
    short side = 2;                     // -1: the strip leans to the right of the wire, else to the left.
    double stopLength = 0;              // No vertex gets less.
    bool perVertexMode = false;         // Each part of the wire goes only as far as the target above it asks for.
    bool allowUpToPlane = false;        // The answer may be a plane where the whole wire lies before the target's end.
    bool offsetByPlane = false;         // It must be one.
    ZEOListPtrZEOVertex angleVertices;  // With draft angles of their own.
    std::vector<double> angles;
  };
  // 1 when there is nothing to get past, E_FAIL when the strip would never get there.
  [[nodiscard]] HRESULT Run(const Options& options);

  // For the whole wire: a length, or the height of a plane.
  double GetGlobalLength() const { return _GlobalLength; }
  bool IsUpToPlane() const { return _IsUpToPlane; }
  // In per-vertex mode.
  struct Result {
    ZEOVertex* vertex;
    double length, angle;
  };
  const std::vector<Result>& GetResults() const { return _Results; }

 private:
  // In the plane's frame. Levels count in the sense in which the strip leaves the plane.
  using Triangle = std::array<ZEOMathPoint, 3>;
  // A strip rises by f and leans by s over each unit of its length.
  struct Slope {
    double f, s;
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
