/*
 * Carries the movement of the operands' borders over to nearby vertices that lie on no border, so
 * that these follow. Each border line is cut into stretches that hold where they were and how far
 * their ends went, and a box tree finds the stretches near a vertex. The vertex takes the move of
 * the nearest one on its own operand, fading linearly to nothing at a common reach.
 */
#include <algorithm>

#include "Borders.h"
#include "BoxTree.h"

namespace Arrangement {

namespace {

// A piece of a border as it was, and how its ends were moved.
struct MovedStretch {
  int operand;
  std::array<ZEOMathPoint, 2> origin;
  std::array<ZEOMathVector, 2> move;
};

// Spreads the line's vertices over the straight segment between its ends' origins, in proportion
// to the length along the moved line: with pieces of length 1 and 3, the middle vertex comes from
// a quarter of the way.
void AppendStretches(const Borders& borders, const Borders::Line& line, int operand,
                     std::vector<MovedStretch>& stretches) {
  const std::vector<Borders::Vertex>& vertices = borders.GetVertices();
  const ZEOMathPoint &start = vertices[line.ends[0]].origin, &end = vertices[line.ends[1]].origin;
  const auto getPlace = [&](std::size_t i) -> const ZEOMathPoint& { return vertices[line.vertex[i]].place; };
  double whole = 0, distance = 0;
  for (std::size_t i = 1; i < line.vertex.size(); ++i) whole += (getPlace(i) - getPlace(i - 1)).Norm();
  ZEOMathPoint last = start;
  for (std::size_t i = 1; i < line.vertex.size(); ++i) {
    distance += (getPlace(i) - getPlace(i - 1)).Norm();
    // The last vertex gets `end` itself, which also avoids a division by zero if the line has no
    // length.
    const ZEOMathPoint next = distance < whole ? start + distance / whole * (end - start) : end;
    stretches.push_back({operand, {last, next}, {getPlace(i - 1) - last, getPlace(i) - next}});
    last = next;
  }
}

class Attraction {
 public:
  Attraction(std::span<const Operand> operands, const Borders& borders) {
    std::vector<int> end;  // by operand: the end of its vertices among all
    for (const Operand& operand : operands) end.push_back((end.empty() ? 0 : end.back()) + operand.nbVertices);
    for (const Borders::Line& line : borders.GetLines()) {
      const int number = borders.GetVertices()[line.ends[0]].number;
      // With 5 and 3 vertices, `end` is {5, 8}, and number 5 belongs to operand 1.
      const auto operand = std::upper_bound(end.begin(), end.end(), number) - end.begin();
      AppendStretches(borders, line, static_cast<int>(operand), _stretch);
    }
    for (const MovedStretch& stretch : _stretch)
      for (const ZEOMathVector& move : stretch.move) _reach = std::max(_reach, 3 * move.Norm());
    // Needs the final reach: boxes grown by it let a search at a single point find the stretches
    // within reach.
    _tree.Build(_stretch.size(), [&](int i) {
      BoxTree::Item item;
      for (const ZEOMathPoint& point : _stretch[i].origin)
        for (int axis = 0; axis < 3; ++axis)
          item.box.Add(axis, point.GetCoord(axis) - _reach, point.GetCoord(axis) + _reach);
      return item;
    });
  }

  bool IsNull() const { return _reach == 0; }

  // Returns how the nearest place on the operand's borders was moved, reduced with the distance to it.
  ZEOMathVector GetMove(int operand, const ZEOMathPoint& point) const {
    Box box;
    for (int axis = 0; axis < 3; ++axis) box.Add(axis, point.GetCoord(axis), point.GetCoord(axis));
    double nearest = _reach;
    ZEOMathVector move(0, 0, 0);
    _tree.Find(box, [&](int i) {
      const MovedStretch& stretch = _stretch[i];
      if (stretch.operand != operand) return false;
      const ZEOMathVector along = stretch.origin[1] - stretch.origin[0], toPoint = point - stretch.origin[0];
      // A stretch without length gives share 0 instead of a division by zero.
      const double share = std::clamp(along * toPoint / std::max(along.SquareNorm(), 1e-300), 0.0, 1.0);
      const double distance = (toPoint - share * along).Norm();
      if (distance < nearest) {
        nearest = distance;
        move = (1 - share) * stretch.move[0] + share * stretch.move[1];
      }
      return false;
    });
    // With a reach of 6, a vertex 3 away gets half the move. IsNull() has to be ruled out first,
    // since a zero reach would be the divisor here.
    return (1 - nearest / _reach) * move;
  }

 private:
  std::vector<MovedStretch> _stretch;
  double _reach = 0;
  BoxTree _tree;
};

}  // namespace

std::vector<Follower> GetFollowers(std::span<const Operand> operands, const Borders& borders) {
  const Attraction attraction(operands, borders);
  std::vector<Follower> followers;
  if (attraction.IsNull()) return followers;
  auto known = borders.GetVertices().begin();
  int offset = 0;
  for (int k = 0; k < static_cast<int>(operands.size()); ++k) {
    const Operand& operand = operands[k];
    std::vector<unsigned char> isOnBorder(operand.nbVertices);
    // Relies on border vertices sorted by number, as `known` runs through them just once for all
    // operands.
    for (; known != borders.GetVertices().end() && known->number < offset + operand.nbVertices; ++known)
      isOnBorder[known->number - offset] = 1;
    const auto found = Collect<Follower>(operand.nbVertices, LongBlock, [&](int i, std::vector<Follower>& list) {
      if (i < operand.firstVertex || isOnBorder[i]) return;
      const ZEOMathVector move = attraction.GetMove(k, operand.position[i]);
      if (move.SquareNorm() > 0) list.push_back({offset + i, operand.position[i] + move});
    });
    followers.insert(followers.end(), found.begin(), found.end());
    offset += operand.nbVertices;
  }
  return followers;
}

}  // namespace Arrangement
