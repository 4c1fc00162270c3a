#include <algorithm>
#include <cmath>
#include <numbers>
#include <numeric>

#include "Borders.h"
#include "UnionFind.h"

namespace Arrangement {

namespace {

// Of a bar by a part of a surface.
struct Use {
  Bar bar;
  int part;
  int line;      // that runs there
  bool isAlong;  // from the lower vertex of the bar to the higher one
  friend auto operator<=>(const Use&, const Use&) = default;
};
using BarUses = std::span<const Use>;

UnionFind JoinTouching(const std::vector<Use>& uses, int nbParts, std::size_t nbVertices) {
  UnionFind touching(nbParts);
  std::vector<int> partAt(nbVertices, -1);
  for (const Use& use : uses) {
    for (const int vertex : {use.bar.a, use.bar.b}) {
      if (partAt[vertex] < 0) partAt[vertex] = use.part;
      touching.Join(use.part, partAt[vertex]);
    }
  }
  return touching;
}

// Lists of parts with the same border.
std::vector<std::vector<int>> FindEqualBorders(std::span<const BarUses> bars, int nbParts) {
  std::vector<std::vector<int>> barsOf(nbParts), equal;
  for (int i = 0; i < static_cast<int>(bars.size()); ++i)
    for (const Use& use : bars[i]) barsOf[use.part].push_back(i);
  std::vector<int> order(nbParts);
  std::iota(order.begin(), order.end(), 0);
  std::ranges::stable_sort(order, {}, [&](int part) -> const std::vector<int>& { return barsOf[part]; });
  for (auto first = order.begin(), next = first; first != order.end(); first = next) {
    while (next != order.end() && barsOf[*next] == barsOf[*first]) ++next;
    if (next - first > 1) equal.emplace_back(first, next);
  }
  return equal;
}

// Where two closed surfaces have a whole wall in common and it was given twice, as two parts, each takes one of them:
// that on its own side. The angles between the parts around the wall tell the sides.
class WallDivider {
 public:
  WallDivider(const Borders& borders, std::span<const Operand> operands, std::span<const BarUses> bars, int nbParts,
              double tolerance)
      : _borders(borders), _tolerance(tolerance), _twin(nbParts, -1), _preference(nbParts) {
    const std::vector<std::vector<int>> equal = FindEqualBorders(bars, nbParts);
    if (equal.empty()) return;
    FindWings(operands);
    FindTwins(equal, bars);
    std::vector<std::vector<Leaf>> fans;
    for (const BarUses uses : bars)
      if (std::ranges::any_of(uses, [&](const Use& use) { return _twin[use.part] >= 0; }))
        fans.push_back(GetLeavesAndWalls(uses));
    for (const std::vector<Leaf>& fan : fans) AddPreferences(fan);
    for (const std::vector<Leaf>& fan : fans) AddPairs(fan);
  }

  // Parts that belong together.
  const std::vector<std::pair<int, int>>& GetPairs() const { return _pairs; }

 private:
  // How a surface goes on at its border.
  struct Wing {
    ZEOMathVector way{0, 0, 0};  // to a place in it
    bool isWoundAlong = false;   // its triangle there, with the line
  };
  // One part at a bar, or a wall.
  struct Leaf {
    double angle, slack;  // around the bar
    int part;             // the first one of a wall
    bool isFrontNext;     // looks to the next leaf
    bool isWall = false;
  };

  void FindWings(std::span<const Operand> operands) {
    const std::vector<Borders::Line>& lines = _borders.GetLines();
    const auto getNumber = [&](int end) { return _borders.GetVertices()[end].number; };
    BarMap<int> lineAt(lines.size());
    for (int i = 0; i < static_cast<int>(lines.size()); ++i)
      lineAt[Bar(getNumber(lines[i].ends[0]), getNumber(lines[i].ends[1]))] = i;
    _wing.resize(lines.size());
    int offset = 0;
    for (const Operand& operand : operands) {
      for (int i = 0; i < operand.nbTriangles; ++i) {
        const std::array<int, 3>& corner = operand.corner[i];
        for (int k = 0; k < 3 && corner[2] >= 0; ++k) {
          const int from = corner[k], to = corner[(k + 1) % 3], other = corner[(k + 2) % 3];
          if (const int* line = lineAt.Find(Bar(offset + from, offset + to)))
            _wing[*line] = {operand.position[other] - operand.position[from],
                            getNumber(lines[*line].ends[0]) == offset + from};
        }
      }
      offset += operand.nbVertices;
    }
  }

  // Of the parts with the same border two that lie on each other there.
  void FindTwins(const std::vector<std::vector<int>>& equal, std::span<const BarUses> bars) {
    std::vector<BarUses> barOf(_twin.size());
    for (const BarUses uses : bars)
      for (const Use& use : uses) barOf[use.part] = uses;
    for (const std::vector<int>& parts : equal) {
      std::vector<Leaf> leaves = GetLeaves(barOf[parts[0]]);
      std::erase_if(leaves, [&](const Leaf& leaf) { return std::ranges::find(parts, leaf.part) == parts.end(); });
      for (std::size_t i = 0; i < leaves.size(); ++i) {
        const int one = leaves[i].part, two = leaves[(i + 1) % leaves.size()].part;
        if (one == two || _twin[one] >= 0 || _twin[two] >= 0) continue;
        if (!AreTogether(leaves[i], leaves[(i + 1) % leaves.size()])) continue;
        _twin[one] = two;
        _twin[two] = one;
      }
    }
  }

  // Counter-clockwise seen from the end of the bar.
  std::vector<Leaf> GetLeaves(BarUses uses) const {
    const std::vector<Borders::Vertex>& vertices = _borders.GetVertices();
    ZEOMathVector axis = vertices[uses[0].bar.b].place - vertices[uses[0].bar.a].place;
    axis.Normalize();
    const ZEOMathVector across = axis ^ _wing[uses[0].line].way, first = across ^ axis;
    std::vector<Leaf> leaves;
    for (const Use& use : uses) {
      const Wing& wing = _wing[use.line];
      leaves.push_back({std::atan2(wing.way * across, wing.way * first), 2 * _tolerance / (axis ^ wing.way).Norm(),
                        use.part, use.isAlong == wing.isWoundAlong});
    }
    std::ranges::sort(leaves, {}, &Leaf::angle);
    return leaves;
  }
  static bool AreTogether(const Leaf& one, const Leaf& two) {
    return std::fabs(std::remainder(one.angle - two.angle, 2 * std::numbers::pi)) <= one.slack + two.slack;
  }

  // The same with walls in place of twins. Empty when others lie on each other.
  std::vector<Leaf> GetLeavesAndWalls(BarUses uses) const {
    std::vector<Leaf> merged;
    for (const Leaf& leaf : GetLeaves(uses)) {
      const auto twin = std::ranges::find(merged, _twin[leaf.part], &Leaf::part);
      if (twin == merged.end()) {
        merged.push_back(leaf);
        continue;
      }
      if (!AreTogether(*twin, leaf)) return {};
      if (leaf.part < twin->part) *twin = leaf;
      twin->isWall = true;
    }
    for (std::size_t i = 0; i < merged.size(); ++i)
      if (merged.size() < 2 || AreTogether(merged[i], merged[(i + 1) % merged.size()])) return {};
    return merged;
  }

  // Calls visit(leaf, next) for neighbours of which one is a wall: what lies between them is matter.
  template <class Visit>
  static void VisitMatter(const std::vector<Leaf>& leaves, Visit&& visit) {
    for (std::size_t i = 0; i < leaves.size(); ++i) {
      const Leaf &leaf = leaves[i], &next = leaves[(i + 1) % leaves.size()];
      if (leaf.isWall || next.isWall) visit(leaf, next);
    }
  }

  // Mostly the parts of one surface were given one after the other.
  void AddPreferences(const std::vector<Leaf>& leaves) {
    const auto add = [&](const Leaf& wall, bool isInFront, const Leaf& other) {
      if (!wall.isWall) return;
      const int preference = std::abs(_twin[wall.part] - other.part) - std::abs(wall.part - other.part);
      _preference[wall.part] += isInFront ? preference : -preference;
    };
    VisitMatter(leaves, [&](const Leaf& leaf, const Leaf& next) {
      add(leaf, leaf.isFrontNext, next);
      add(next, !next.isFrontNext, leaf);
    });
  }

  void AddPairs(const std::vector<Leaf>& leaves) {
    const auto getPart = [&](const Leaf& leaf, bool isInFront) {
      return leaf.isWall && isInFront != (_preference[leaf.part] >= 0) ? _twin[leaf.part] : leaf.part;
    };
    VisitMatter(leaves, [&](const Leaf& leaf, const Leaf& next) {
      _pairs.emplace_back(getPart(leaf, leaf.isFrontNext), getPart(next, !next.isFrontNext));
    });
  }

  const Borders& _borders;
  const double _tolerance;
  std::vector<int> _twin;                 // by part: the other one of the same wall, or -1
  std::vector<Wing> _wing;                // by line
  std::vector<std::int64_t> _preference;  // of the first part of a wall, to take its front
  std::vector<std::pair<int, int>> _pairs;
};

// Two parts belong together at a bar when all others around it close each other there. Where that decides nothing,
// walls are divided first; then the first two do: mostly the parts of one surface were given one after the other.
template <class DivideWalls>
void JoinParts(std::vector<BarUses> open, UnionFind& surfaces, DivideWalls&& divideWalls) {
  std::vector<int> odd;
  bool isStuck = false, areWallsDivided = false;
  const auto isClosed = [&](BarUses uses) {
    odd.clear();
    for (const Use& use : uses) {
      const int surface = surfaces.Find(use.part);
      if (std::erase(odd, surface) == 0) odd.push_back(surface);
    }
    const bool isDecided = odd.size() <= 2;
    if (odd.size() == 2 || (isStuck && !isDecided)) surfaces.Join(odd[0], odd[1]);
    isStuck &= isDecided;  // This may decide all others.
    return isDecided;
  };
  while (!open.empty()) {
    isStuck = std::erase_if(open, isClosed) == 0;
    if (!isStuck || std::exchange(areWallsDivided, true)) continue;
    divideWalls();
    isStuck = false;
  }
}

}  // namespace

std::vector<int> Borders::FindClosedSurfaces(std::span<const Operand> operands) const {
  std::vector<int> groups;  // by number from 0
  for (const Line& line : _line) groups.push_back(line.group);
  std::sort(groups.begin(), groups.end());
  groups.erase(std::unique(groups.begin(), groups.end()), groups.end());
  const auto getNumber = [&](int group) {
    return static_cast<int>(std::lower_bound(groups.begin(), groups.end(), group) - groups.begin());
  };
  std::vector<Use> uses;
  for (const Stretch& piece : GetPieces()) {
    const int start = GetEnd(piece, 0), end = GetEnd(piece, 1);
    uses.push_back({Bar(start, end), getNumber(GetGroup(piece)), piece.line, start < end});
  }
  std::sort(uses.begin(), uses.end());
  std::vector<BarUses> bars;
  for (auto use = uses.begin(), next = use; use != uses.end(); use = next) {
    while (next != uses.end() && next->bar == use->bar) ++next;
    bars.emplace_back(use, next);
  }

  const int nbParts = static_cast<int>(groups.size());
  UnionFind touching = JoinTouching(uses, nbParts, _vertex.size()), surfaces(nbParts);
  std::vector<unsigned char> isOpen(nbParts);
  for (const BarUses bar : bars) isOpen[touching.Find(bar[0].part)] |= bar.size() % 2;
  for (int part = 0; part < nbParts; ++part) {
    if (const int first = touching.Find(part); isOpen[first]) surfaces.Join(part, first);
  }
  JoinParts(bars, surfaces, [&] {
    const WallDivider walls(*this, operands, bars, nbParts, _tolerance);
    for (const auto& [one, two] : walls.GetPairs()) surfaces.Join(one, two);
  });

  bool doTouch = false;
  for (int part = 0; part < nbParts; ++part) {
    doTouch |= surfaces.Find(part) != surfaces.Find(touching.Find(part));
  }
  std::vector<int> surfaceOf;
  for (std::size_t i = 0; doTouch && i < _line.size(); ++i) {
    surfaceOf.push_back(surfaces.Find(getNumber(_line[i].group)));
  }
  return surfaceOf;
}

}  // namespace Arrangement
