#pragma once

#include <array>
#include <functional>
#include <vector>

#include "DistanceField.h"

class SkinBorder;

// A point of the voxel lattice.
struct LatticePoint {
  int x = 0, y = 0, z = 0;

  LatticePoint operator+(const LatticePoint& p) const { return {x + p.x, y + p.y, z + p.z}; }
  LatticePoint operator*(int factor) const { return {factor * x, factor * y, factor * z}; }
  // Returns corner k of a cell of size 1: bit 0 stands for x, bit 1 for y, bit 2 for z.
  static LatticePoint Corner(int k) { return {k & 1, k >> 1 & 1, k >> 2 & 1}; }
};

// The side of a solid on which the offset lies. For a skin, `Outside` is the side that it faces.
enum class OffsetSide { Outside, Inside, Both };

// An octree of cubic cells of one voxel or more. Where the offset passes, they are as small as the distance from the
// mesh requires.
//
// The mesh only passes through a final cell if it is flat there: then the plane of the cell's triangle separates its
// sides. All other final cells lie completely on the requested side, except near the border of a skin. Neighbouring
// cells, including those that only share a bar or corner, differ by at most one level.
class VoxelTree {
 public:
  // `border` is that of a skin, or null for solids.
  VoxelTree(const DistanceField& field, const SkinBorder* border, double offset, OffsetSide side, double voxelSize,
            int depth);

  // Divides cells as necessary. Returns false if `continues` did.
  bool Build(const std::function<bool(double share)>& continues);

  OffsetSide GetSide() const { return _side; }
  double GetVoxelSize() const { return _voxelSize; }
  ZEOMathPoint GetPosition(const LatticePoint& point) const;

  // For a cell through which the mesh passes: on which sides of its triangle's plane the offset lies.
  struct FlatSides {
    bool before = false, behind = false;
    bool IsAny() const { return before || behind; }
  };
  struct Cell {
    LatticePoint low;
    int size = 0;      // in voxels
    int triangle = 0;  // the nearest triangle, or one near it
    FlatSides flat;
  };
  // Returns the cells through which the offset may pass.
  std::vector<Cell> GetCells() const;
  // Tetrahedra of positive orientation that fill a cell and fit those of neighbouring cells.
  using Tetrahedron = std::array<LatticePoint, 4>;
  void GetTetrahedra(const Cell& cell, std::vector<Tetrahedron>& tetrahedra) const;

 private:
  enum class State : char { Open, Empty, Final, Divided };
  enum class Side : char { Unknown, Requested };
  struct Node {
    int child = 0;  // the first of eight
    int triangle = 0;
    State state = State::Open;
    Side side = Side::Unknown;
    FlatSides flat;
  };
  struct Place {
    LatticePoint low;
    int node;
  };

  bool IsInside(const ZEOMathPoint& point, int triangle) const;
  FlatSides FindFlatSides(const ZEOMathPoint& middle, int triangle) const;
  void Classify(const Place& place, int size);
  void Divide(const Place& place, int size);
  void Balance();
  void Refine(const LatticePoint& point, int size);
  bool IsDivided(const LatticePoint& low, int size) const;
  bool IsInGrid(const LatticePoint& p) const;
  // By position in a cell, in halves of the cell from its low corner.
  using Middles = std::array<std::array<std::array<bool, 3>, 3>, 3>;
  bool FindSplitBorder(const Cell& cell, Middles& isSplit) const;

  const DistanceField& _field;
  const SkinBorder* _border;
  double _offset;
  OffsetSide _side;
  double _voxelSize;
  int _depth;
  ZEOMathPoint _origin;
  std::vector<Node> _nodes;
  std::vector<std::vector<Place>> _divided;  // by level; the cells of level k have size 2^k
};
