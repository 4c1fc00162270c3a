#pragma once

#include <array>
#include <vector>

#include "ZEOMathematics/ZEOMathPoint.h"
#include "ZEOPolyhedralMathematics/ZEOBoxTree.h"

class ZEOIPolyMesh;

// The distance from a mesh, anywhere in space. Triangles are counted from 0, in the field's own order.
class DistanceField {
 public:
  // If the mesh has vertex normals, it is a skin, and the field can determine on which side of it a point lies.
  explicit DistanceField(const ZEOIPolyMesh& mesh);

  ZEOMathBox GetBox() const { return _tree.GetBox(); }

  // Number of queries per task.
  static constexpr int BlockSize = 64;

  // `triangle` is an initial guess, and receives the nearest triangle.
  double GetDistance(const ZEOMathPoint& point, int& triangle) const;
  // Returns whether the mesh comes closer to a triangle than `distance`.
  using Triangle = std::array<ZEOMathPoint, 3>;
  bool IsNearer(double distance, const Triangle& triangle) const;
  // Returns the position on a triangle that is nearest to a point.
  ZEOMathPoint GetPlace(const ZEOMathPoint& point, int triangle) const;
  // Returns the winding number of the mesh around a point. It is above 0 in the matter if the mesh faces out of it.
  int GetWindingNumber(const ZEOMathPoint& point) const;

  // Returns whether the nearest triangle alone gives the distance in a cell: nowhere in the cell is the mesh closer
  // than this triangle by more than `error`. Places farther away than `farthest` don't count. Also returns false if the
  // distance deviates from a linear function by more than `bend`. The cell has the given corners, and its middle must
  // not lie on the mesh.
  using Corners = std::array<ZEOMathPoint, 8>;
  bool IsDistanceGivenBy(int triangle, const ZEOMathPoint& middle, const Corners& corners, double bend, double error,
                         double farthest) const;
  // `IsFlat` returns whether the mesh around a cell is so flat that the plane of its nearest triangle separates its
  // sides and gives the distance: it stays within `FlatHeight` voxels of the plane, and doesn't end there.
  static constexpr double FlatHeight = 1.8;
  bool IsFlat(int triangle, const ZEOMathPoint& middle, double radius, double voxelSize) const;
  // Returns the point on the perpendicular from `point` to a triangle's plane that has this height above the plane.
  ZEOMathPoint GetPlaceOver(int triangle, const ZEOMathPoint& point, double height) const;
  // Returns whether the point is on the side that the triangle faces.
  bool IsBefore(int triangle, const ZEOMathPoint& point) const;
  // Returns whether the point is on the side that the mesh faces. `triangle` must be the one nearest to the point. Only
  // for skins.
  bool IsBeforeSkin(int triangle, const ZEOMathPoint& point) const;

 private:
  // Returns the vector to the point from the nearest position on a triangle.
  ZEOMathVector GetWay(const ZEOMathPoint& point, int triangle) const;

  std::vector<Triangle> _triangles;
  std::vector<ZEOMathVector> _normals;  // null for a triangle without area
  std::vector<char> _isNeedle;
  // The triangle across the bar from corner k to the next one, or -1.
  std::vector<std::array<int, 3>> _beside;
  std::vector<std::array<int, 3>> _vertices;
  std::vector<ZEOMathVector> _vertexNormals;  // by vertex number; empty if the mesh has no normals
  ZEOBoxTree _tree;
};
