#pragma once

#include <array>
#include <functional>
#include <vector>

#include "DistanceField.h"

class SkinBorder;

// A point of the voxels' lattice.
struct LatticePoint {
  int x = 0, y = 0, z = 0;

  LatticePoint operator+(const LatticePoint& p) const { return {x + p.x, y + p.y, z + p.z}; }
  LatticePoint operator*(int factor) const { return {factor * x, factor * y, factor * z}; }
  // Corner k of a cell of size 1: bit 0 stands for x, bit 1 for y, bit 2 for z.
  static LatticePoint Corner(int k) { return {k & 1, k >> 1 & 1, k >> 2 & 1}; }
};

// Of a solid. Of a skin, "outside" is where it faces.
enum class OffsetSide { Outside, Inside, Both };

// Cubic cells of one voxel and more, as small as the distance from a mesh asks for where it passes the offset.
//
// The mesh passes through a cell that is left at the end only where it is flat: the plane of the cell's triangle tells
// its sides apart. All other cells lie wholly on the side asked for, but for those near the border of a skin.
// Neighbours, also those over a bar or corner, differ by one level at most.
class VoxelTree {
 public:
  // The border is that of a skin; null for solids.
  VoxelTree(const DistanceField& field, const SkinBorder* border, double offset, OffsetSide side, double voxelSize,
            int depth);

  // Divides the cells that need it. False when the caller's question "go on?" was answered with no.
  bool Build(const std::function<bool(double share)>& continues);

  OffsetSide GetSide() const { return _side; }
  double GetVoxelSize() const { return _voxelSize; }
  ZEOMathPoint GetPosition(const LatticePoint& point) const;

  // Where the mesh passes through a cell: on which sides of its triangle's plane the offset lies.
  struct FlatSides {
    bool before = false, behind = false;
    bool IsAny() const { return before || behind; }
  };
  struct Cell {
    LatticePoint low;
    int size = 0;      // In voxels.
    int triangle = 0;  // Near it, if not the nearest.
    FlatSides flat;
  };
  // The cells that the offset may pass through.
  std::vector<Cell> GetCells() const;
  // Those of neighbouring cells fit together. Positive orientation.
  using Tetrahedron = std::array<LatticePoint, 4>;
  void GetTetrahedra(const Cell& cell, std::vector<Tetrahedron>& tetrahedra) const;

 private:
  enum class State : char { Open, Empty, Final, Divided };
  enum class Side : char { Unknown, Right };
  struct Node {
    int child = 0;  // The first of eight.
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
  void Judge(const Place& place, int size);
  void Divide(const Place& place, int size);
  void Balance();
  void Refine(const LatticePoint& point, int size);
  bool IsDivided(const LatticePoint& low, int size) const;
  bool IsInGrid(const LatticePoint& p) const;
  // By place in a cell, in halves of it from its low corner.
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
  std::vector<std::vector<Place>> _divided;  // Of each level; the cells of level k have size 2^k.
};
