#pragma once

#include <array>
#include <vector>

#include "ZEOMathematics/ZEOMathPoint.h"
#include "ZEOPolyhedralMathematics/ZEOBoxTree.h"

class ZEOIPolyMesh;

// The distance from a mesh, anywhere in space. Triangles count from 0, in the order of the field's own.
class DistanceField {
 public:
  // A mesh with vertex normals is a skin, whose sides the field can tell.
  explicit DistanceField(const ZEOIPolyMesh& mesh);

  ZEOMathBox GetBox() const { return _tree.GetBox(); }

  // So many of these questions are worth a task.
  static constexpr int BlockSize = 64;

  // `triangle` is a first guess, and then the nearest one.
  double GetDistance(const ZEOMathPoint& point, int& triangle) const;
  // Does the mesh come nearer to a triangle than that?
  using Triangle = std::array<ZEOMathPoint, 3>;
  bool IsNearer(double distance, const Triangle& triangle) const;
  // The place on a triangle that is nearest to a point.
  ZEOMathPoint GetPlace(const ZEOMathPoint& point, int triangle) const;
  // How often the mesh winds around a point: above 0 in the matter of a mesh that faces out of it.
  int GetWindingNumber(const ZEOMathPoint& point) const;

  // Is the distance from the mesh nowhere in a cell shorter than that from its nearest triangle by more than the error?
  // What stays farther off than `farthest` doesn't count. No also when that distance isn't linear but for the bend. The
  // cell has the corners, and the middle lies off the mesh.
  using Corners = std::array<ZEOMathPoint, 8>;
  bool IsRuledBy(int triangle, const ZEOMathPoint& middle, const Corners& corners, double bend, double error,
                 double farthest) const;
  // Is the mesh so flat around a cell that the plane of its nearest triangle tells the sides apart, and the distance?
  // Then it lies within this height of the plane, in voxels. Not so where it ends.
  static constexpr double FlatHeight = 1.8;
  bool IsFlat(int triangle, const ZEOMathPoint& middle, double radius, double voxelSize) const;
  // Where the line through a point at right angles to a triangle's plane has this height over the plane.
  ZEOMathPoint GetPlaceOver(int triangle, const ZEOMathPoint& point, double height) const;
  // On the side to which the triangle faces?
  bool IsBefore(int triangle, const ZEOMathPoint& point) const;
  // On the side to which the mesh faces? The triangle is the one nearest to the point. Only of skins.
  bool IsBeforeSkin(int triangle, const ZEOMathPoint& point) const;

 private:
  // To the point, from the place on a triangle that is nearest to it.
  ZEOMathVector GetWay(const ZEOMathPoint& point, int triangle) const;

  std::vector<Triangle> _triangles;
  std::vector<ZEOMathVector> _normals;  // Null for a triangle without area.
  std::vector<char> _isNeedle;
  std::vector<std::array<int, 3>> _beside;  // The triangle over the bar from corner k to the next one; -1 for none.
  std::vector<std::array<int, 3>> _vertices;
  std::vector<ZEOMathVector> _vertexNormals;  // By vertex number; empty without normals.
  ZEOBoxTree _tree;
};
