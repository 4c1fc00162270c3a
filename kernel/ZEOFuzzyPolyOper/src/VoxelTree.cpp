#include "VoxelTree.h"

#include <bit>
#include <cmath>
#include <utility>

#include "SkinBorder.h"
#include "ZEOPolyhedralMathematics/ZEOPolyParallel.h"

VoxelTree::VoxelTree(const DistanceField& field, const SkinBorder* border, double offset, OffsetSide side,
                     double voxelSize, int depth)
    : _field(field),
      _border(border),
      _offset(offset),
      _side(side),
      _voxelSize(voxelSize),
      _depth(depth),
      _divided(depth + 1) {
  // Shifted slightly, so that the faces of ordinary parts don't coincide with planes of the lattice.
  const ZEOMathBox box = field.GetBox();
  const double half = std::ldexp(voxelSize, depth - 1);
  _origin = 0.5 * box.GetLow() + 0.5 * box.GetHigh() + ZEOMathVector(-half, -half, -half) +
            voxelSize * ZEOMathVector(0.137, 0.251, 0.313);
}

bool VoxelTree::Build(const std::function<bool(double share)>& continues) {
  _nodes.assign(1, Node());
  std::vector<Place> places{{{}, 0}};
  for (int level = _depth; !places.empty(); --level) {
    const int size = 1 << level;
    Parallel::ForEach(places.size(), DistanceField::BlockSize, [&](int k) { Classify(places[k], size); });
    std::vector<Place> children;
    for (const Place& place : places) {
      if (_nodes[place.node].state != State::Open) continue;
      Divide(place, size);
      for (int k = 0; k < 8; ++k) {
        children.push_back({place.low + LatticePoint::Corner(k) * (size / 2), _nodes[place.node].child + k});
      }
    }
    places = std::move(children);
    if (!continues(1.0 - double(level) / (_depth + 1))) return false;
  }
  Balance();
  return true;
}

// Classifies a cell. Leaves it open if it has to be divided.
void VoxelTree::Classify(const Place& place, int size) {
  constexpr double Bend = 1, Error = 1.2, Margin = 0.1;
  Node& node = _nodes[place.node];
  DistanceField::Corners corners;
  for (int k = 0; k < 8; ++k) corners[k] = GetPosition(place.low + LatticePoint::Corner(k) * size);
  const ZEOMathPoint middle = 0.5 * corners[0] + 0.5 * corners[7];
  const double radius = middle.DistanceTo(corners[0]);

  // Another part of the mesh may be nearer than this triangle, provided that its offset lies elsewhere, by a clear
  // margin, since points of the surface are only searched with limited accuracy. But the offset of an open skin is cut
  // along curves, which need small cells there, too.
  const bool isOpen = _border && !_border->IsEmpty();
  const double farthest = isOpen ? HUGE_VAL : _offset + Margin * _voxelSize;
  const auto isDistanceGiven = [&] {
    return _field.IsDistanceGivenBy(node.triangle, middle, corners, Bend * _voxelSize, Error * _voxelSize, farthest);
  };
  // Usually the triangle of the parent cell is enough, and no search for the nearest one is needed.
  const double about = middle.DistanceTo(_field.GetPlace(middle, node.triangle));
  if (about + radius < _offset) {
    node.state = State::Empty;
    return;
  }
  const bool isOnSide = !_border && (_side == OffsetSide::Both || node.side == Side::Requested);
  const bool isOffMesh = about - Error * _voxelSize > radius;
  if (isOnSide && isOffMesh && about - radius <= _offset && (size == 1 || isDistanceGiven())) {
    node.state = State::Final;
    return;
  }

  const double distance = _field.GetDistance(middle, node.triangle);
  if (distance + radius < _offset || distance - radius > _offset) {
    node.state = State::Empty;
    return;
  }
  if (distance <= radius) {
    if (size == 1 || !_field.IsFlat(node.triangle, middle, radius, _voxelSize)) return;
    node.flat = FindFlatSides(middle, node.triangle);
    node.state = node.flat.IsAny() ? State::Final : State::Empty;
    return;
  }
  // Around the border of a skin, its two sides merge into each other.
  const bool hasSides = !_border || !_border->IsNear(middle, distance + 2 * radius);
  if (hasSides && _side != OffsetSide::Both && node.side == Side::Unknown) {
    if (IsInside(middle, node.triangle) != (_side == OffsetSide::Inside)) {
      node.state = State::Empty;
      return;
    }
    node.side = Side::Requested;
  }
  // Small triangles make the offset of a skin end in a smooth line.
  const bool mayEndHere = !hasSides && _border->IsWithin(middle, 2 * radius) && !_border->IsWithin(middle, -2 * radius);
  if (size == 1 || (!mayEndHere && isDistanceGiven())) node.state = State::Final;
}

ZEOMathPoint VoxelTree::GetPosition(const LatticePoint& point) const {
  return _origin + _voxelSize * ZEOMathVector(point.x, point.y, point.z);
}

// What is flat may be several coinciding faces, or a face inside other matter. So both sides are checked.
VoxelTree::FlatSides VoxelTree::FindFlatSides(const ZEOMathPoint& middle, int triangle) const {
  if (_side == OffsetSide::Both) return {true, true};
  if (_border) return {_side == OffsetSide::Outside, _side == OffsetSide::Inside};
  const double clear = DistanceField::FlatHeight * _voxelSize;
  const auto isOnSide = [&](double height) {
    const ZEOMathPoint point = _field.GetPlaceOver(triangle, middle, height);
    return (_field.GetWindingNumber(point) > 0) == (_side == OffsetSide::Inside);
  };
  return {isOnSide(clear), isOnSide(-clear)};
}

bool VoxelTree::IsInside(const ZEOMathPoint& point, int triangle) const {
  return _border ? !_field.IsBeforeSkin(triangle, point) : _field.GetWindingNumber(point) > 0;
}

void VoxelTree::Divide(const Place& place, int size) {
  const Node child = _nodes[place.node];
  const int first = static_cast<int>(_nodes.size());
  _nodes.insert(_nodes.end(), 8, child);
  _nodes[place.node].child = first;
  _nodes[place.node].state = State::Divided;
  _divided[std::countr_zero(static_cast<unsigned>(size))].push_back(place);
}

// From small cells to large ones: cells that are divided in the process are larger, so they are processed later.
void VoxelTree::Balance() {
  for (int level = 1; level < _depth; ++level) {
    const int size = 1 << level;
    for (std::size_t i = 0; i < _divided[level].size(); ++i) {
      const LatticePoint low = _divided[level][i].low;
      // Of the cells of double size around this one, it touches those on its own side of its parent.
      const auto getStep = [&](int coordinate) { return coordinate & size ? size : -size; };
      const LatticePoint step{getStep(low.x), getStep(low.y), getStep(low.z)};
      for (int k = 1; k < 8; ++k) {
        const LatticePoint side = LatticePoint::Corner(k);
        Refine(low + LatticePoint{side.x * step.x, side.y * step.y, side.z * step.z}, size);
      }
    }
  }
}

// Divides the cell at the point until it has this size, unless the offset doesn't pass through it.
void VoxelTree::Refine(const LatticePoint& point, int size) {
  if (!IsInGrid(point)) return;
  int node = 0;
  for (int at = 1 << _depth; at > size; at /= 2) {
    if (_nodes[node].state == State::Empty) return;
    if (_nodes[node].state == State::Final) {
      const int mask = ~(at - 1);
      Divide({{point.x & mask, point.y & mask, point.z & mask}, node}, at);
    }
    const int half = at / 2;
    node = _nodes[node].child + ((point.x & half) != 0) + 2 * ((point.y & half) != 0) + 4 * ((point.z & half) != 0);
  }
}

bool VoxelTree::IsInGrid(const LatticePoint& p) const { return ((p.x | p.y | p.z) & ~((1 << _depth) - 1)) == 0; }

std::vector<VoxelTree::Cell> VoxelTree::GetCells() const {
  std::vector<Cell> cells;
  if (_nodes[0].state == State::Final) cells.push_back({{}, 1 << _depth, _nodes[0].triangle, _nodes[0].flat});
  for (int level = _depth; level > 0; --level) {
    const int size = 1 << (level - 1);
    for (const Place& place : _divided[level]) {
      for (int k = 0; k < 8; ++k) {
        const Node& node = _nodes[_nodes[place.node].child + k];
        if (node.state == State::Final) {
          cells.push_back({place.low + LatticePoint::Corner(k) * size, size, node.triangle, node.flat});
        }
      }
    }
  }
  return cells;
}

bool VoxelTree::IsDivided(const LatticePoint& low, int size) const {
  if (!IsInGrid(low)) return false;
  int node = 0;
  for (int at = 1 << _depth; at > size; at /= 2) {
    if (_nodes[node].state != State::Divided) return false;
    const int half = at / 2;
    node = _nodes[node].child + ((low.x & half) != 0) + 2 * ((low.y & half) != 0) + 4 * ((low.z & half) != 0);
  }
  return _nodes[node].state == State::Divided;
}

namespace {

LatticePoint Along(int axis, int length) {
  return {axis == 0 ? length : 0, axis == 1 ? length : 0, axis == 2 ? length : 0};
}

// Visits the vectors from the middle of a cell to its corners (rank 3), to the middles of its bars (2) and sides (1),
// and to itself (0).
template <class Visit>
void ForEachVector(const Visit& visit) {
  for (int k = 0; k < 27; ++k) visit(LatticePoint{k % 3 - 1, k / 3 % 3 - 1, k / 9 - 1});
}
int GetRank(const LatticePoint& vector) { return std::abs(vector.x) + std::abs(vector.y) + std::abs(vector.z); }

// Triangulates a side of a cell, which begins at `base`, with the orientation from `u` to `v`. All lengths are in
// halves of the cell.
template <class Middles, class Visit>
void ForEachTriangle(const Middles& isSplit, const LatticePoint& base, const LatticePoint& u, const LatticePoint& v,
                     const Visit& visit) {
  const auto isSplitAt = [&](const LatticePoint& p) { return isSplit[p.x][p.y][p.z]; };
  const auto visitSquare = [&](const LatticePoint& low, int length) {
    const LatticePoint high = low + u * length + v * length;
    visit(low, low + u * length, high);
    visit(low, high, low + v * length);
  };
  if (isSplitAt(base + u + v)) {
    for (int k = 0; k < 4; ++k) visitSquare(base + u * (k & 1) + v * (k >> 1), 1);
    return;
  }
  const LatticePoint outline[8] = {
      base, base + u, base + u * 2, base + u * 2 + v, base + u * 2 + v * 2, base + u + v * 2, base + v * 2, base + v};
  int start = 1;
  while (start < 8 && !isSplitAt(outline[start])) start += 2;
  if (start > 8) {
    visitSquare(base, 2);
    return;
  }
  // A fan from the middle of a split bar.
  const LatticePoint* last = nullptr;
  for (int k = start + 1; k < start + 8; ++k) {
    const LatticePoint& next = outline[k % 8];
    if (k % 2 == 1 && !isSplitAt(next)) continue;
    if (last) visit(outline[start], *last, next);
    last = &next;
  }
}

}  // namespace

void VoxelTree::GetTetrahedra(const Cell& cell, std::vector<Tetrahedron>& tetrahedra) const {
  tetrahedra.clear();
  // In halves of the cell from its low corner. The middle of a side or bar is only used if the cell has smaller
  // neighbours there.
  const auto getPoint = [&](const LatticePoint& halves) {
    return LatticePoint{cell.low.x + halves.x * cell.size / 2, cell.low.y + halves.y * cell.size / 2,
                        cell.low.z + halves.z * cell.size / 2};
  };
  const auto add = [&](const LatticePoint& a, const LatticePoint& b, const LatticePoint& c, const LatticePoint& d) {
    tetrahedra.push_back({getPoint(a), getPoint(b), getPoint(c), getPoint(d)});
  };
  Middles isSplit = {};
  if (!FindSplitBorder(cell, isSplit)) {
    // Six tetrahedra around the diagonal.
    const LatticePoint low{0, 0, 0}, high{2, 2, 2};
    for (int axis = 0; axis < 3; ++axis) {
      const LatticePoint first = Along(axis, 2);
      add(low, first, first + Along((axis + 1) % 3, 2), high);
      add(low, first + Along((axis + 2) % 3, 2), first, high);
    }
    return;
  }

  const LatticePoint middle{1, 1, 1};
  for (int axis = 0; axis < 3; ++axis) {
    const LatticePoint u = Along((axis + 1) % 3, 1), v = Along((axis + 2) % 3, 1);
    ForEachTriangle(isSplit, {0, 0, 0}, u, v,
                    [&](const auto& a, const auto& b, const auto& c) { add(middle, a, c, b); });
    ForEachTriangle(isSplit, Along(axis, 2), u, v,
                    [&](const auto& a, const auto& b, const auto& c) { add(middle, a, b, c); });
  }
}

// Finds the sides and bars, given by their middles, at which the cell has smaller neighbours. Returns false if there
// are none.
bool VoxelTree::FindSplitBorder(const Cell& cell, Middles& isSplit) const {
  if (cell.size == 1) return false;
  const auto at = [&](const LatticePoint& vector) -> bool& {
    return isSplit[vector.x + 1][vector.y + 1][vector.z + 1];
  };
  bool isAnySplit = false;
  ForEachVector([&](const LatticePoint& vector) {
    if (GetRank(vector) != 1 && GetRank(vector) != 2) return;
    if (!IsDivided(cell.low + vector * cell.size, cell.size)) return;
    isAnySplit = true;
    at(vector) = true;
    if (GetRank(vector) == 2) return;
    // The four bars of a divided side are divided, too.
    ForEachVector([&](const LatticePoint& bar) {
      if (GetRank(bar) == 2 && bar.x * vector.x + bar.y * vector.y + bar.z * vector.z == 1) at(bar) = true;
    });
  });
  return isAnySplit;
}
