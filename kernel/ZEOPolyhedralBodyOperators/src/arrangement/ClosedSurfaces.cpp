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

// Where closed surfaces touch, those of their parts belong together that have matter between them. The angles between
// the parts around common bars tell which these are: each part has matter on one side, so that matter and void take
// turns. Where two parts lie on each other, as closed surfaces give a wall twice that they have in common, there is no
// matter between them, and each takes the side of its own surface.
class MatterFinder {
 public:
  MatterFinder(const Borders& borders, std::span<const Operand> operands, std::span<const BarUses> bars, int nbParts,
               double tolerance)
      : _borders(borders), _tolerance(tolerance), _placesOf(nbParts), _volume(nbParts), _side(nbParts) {
    FindWings(operands, bars);
    for (const BarUses uses : bars) AddFan(uses);
    for (int fan = 0; fan < std::ssize(_fan); ++fan)
      if (_fan[fan].matter >= 0) SetSides(fan);
    Spread();
    ChooseSidesOfWalls();
    ChooseOtherSides();
  }

  // Calls visit(part, other) for parts that belong together.
  template <class Visit>
  void VisitPairs(Visit&& visit) const {
    for (const Fan& fan : _fan) {
      const int count = static_cast<int>(fan.leaves.size());
      for (int i = 0; i < count && fan.matter >= 0; ++i) {
        if (!fan.HasMatterNext(i)) continue;
        const int one = FindPart(fan, i), two = FindPart(fan, (i + 1) % count);
        if (one >= 0 && two >= 0) visit(one, two);
      }
    }
  }

 private:
  enum Side { Unknown = 0, Front = 1, Behind = -1 };
  // How a surface goes on at its border.
  struct Wing {
    ZEOMathVector way{0, 0, 0};  // to a place in it
    bool isWoundAlong = false;   // its triangle there, with the line
  };
  // One part at a bar.
  struct Leaf {
    double angle, slack;  // around the bar
    int part;
    bool isFrontNext;  // looks to the next leaf
    int twin = -1;     // the leaf before or after it that lies on it; their order is open
  };
  // The leaves around a bar, counter-clockwise seen from its end. Their number is even.
  struct Fan {
    std::vector<Leaf> leaves;
    int matter = -1;  // follows the leaves with even numbers: 0, with odd ones: 1; -1 is unknown

    bool HasMatterNext(int leaf) const { return leaf % 2 == matter; }
    // On which side the leaf has matter if it has the given place.
    Side GetSide(const Leaf& leaf, int place) const {
      return leaf.isFrontNext == HasMatterNext(place) ? Front : Behind;
    }
    void SetMatter(int leaf, Side side) {
      matter = leaves[leaf].isFrontNext == (side == Front) ? leaf % 2 : 1 - leaf % 2;
    }
  };
  struct Place {
    int fan, leaf;
  };

  void FindWings(std::span<const Operand> operands, std::span<const BarUses> bars) {
    const std::vector<Borders::Line>& lines = _borders.GetLines();
    const auto getNumber = [&](int end) { return _borders.GetVertices()[end].number; };
    BarMap<int> lineAt(lines.size());
    for (int i = 0; i < std::ssize(lines); ++i)
      lineAt[Bar(getNumber(lines[i].ends[0]), getNumber(lines[i].ends[1]))] = i;
    std::vector<int> partOf(lines.size());
    for (const BarUses uses : bars)
      for (const Use& use : uses) partOf[use.line] = use.part;
    _wing.resize(lines.size());
    int offset = 0;
    for (const Operand& operand : operands) {
      std::vector<int> partOfLump(operand.nbLumps, -1);
      std::vector<double> volume(operand.nbLumps);
      for (int i = 0; i < operand.nbTriangles; ++i) {
        const std::array<int, 3>& corner = operand.corner[i];
        if (corner[2] < 0) continue;
        const int lump = operand.GetLump(i);
        const auto getWay = [&](int k) { return operand.position[corner[k]] - _borders.GetVertices()[0].origin; };
        volume[lump] += (getWay(0) ^ getWay(1)) * getWay(2);
        for (int k = 0; k < 3; ++k) {
          const int from = corner[k], to = corner[(k + 1) % 3], other = corner[(k + 2) % 3];
          if (const int* line = lineAt.Find(Bar(offset + from, offset + to))) {
            _wing[*line] = {operand.position[other] - operand.position[from],
                            getNumber(lines[*line].ends[0]) == offset + from};
            partOfLump[lump] = partOf[*line];
          }
        }
      }
      for (int lump = 0; lump < operand.nbLumps; ++lump)
        if (partOfLump[lump] >= 0) _volume[partOfLump[lump]] += volume[lump];
      offset += operand.nbVertices;
    }
  }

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

  // Nothing is known of a bar where a surface is open, or where more than two parts lie on each other.
  void AddFan(BarUses uses) {
    if (uses.size() % 2 != 0) return;
    Fan fan{GetLeaves(uses)};
    const int count = static_cast<int>(fan.leaves.size());
    for (int i = 0; i < count && count > 2; ++i) {
      const int next = (i + 1) % count;
      Leaf &leaf = fan.leaves[i], &other = fan.leaves[next];
      if (std::fabs(std::remainder(leaf.angle - other.angle, 2 * std::numbers::pi)) > leaf.slack + other.slack)
        continue;
      if (leaf.twin >= 0 || other.twin >= 0 || fan.matter == i % 2) return;
      leaf.twin = next;
      other.twin = i;
      fan.matter = next % 2;
    }
    for (int i = 0; i < count; ++i) _placesOf[fan.leaves[i].part].push_back({static_cast<int>(_fan.size()), i});
    _fan.push_back(std::move(fan));
  }

  void SetSide(int part, Side side) {
    if (_side[part] != Unknown) return;
    _side[part] = side;
    _reached.push_back(part);
  }
  void SetSides(int number) {
    const Fan& fan = _fan[number];
    for (int i = 0; i < std::ssize(fan.leaves); ++i)
      if (fan.leaves[i].twin < 0) SetSide(fan.leaves[i].part, fan.GetSide(fan.leaves[i], i));
  }
  // What is known of parts tells of others around their bars.
  void Spread() {
    for (; _nbSpread < _reached.size(); ++_nbSpread) {
      const int part = _reached[_nbSpread];
      for (const auto& [number, i] : _placesOf[part]) {
        Fan& fan = _fan[number];
        const Leaf& leaf = fan.leaves[i];
        if (leaf.twin >= 0) {
          const Leaf& twin = fan.leaves[leaf.twin];
          SetSide(twin.part, fan.GetSide(twin, fan.GetSide(leaf, i) == _side[part] ? leaf.twin : i));
        } else if (fan.matter < 0) {
          fan.SetMatter(i, _side[part]);
          SetSides(number);
        }
      }
    }
  }

  // Where both sides of a wall are alike. Mostly the parts of one surface were given one after the other.
  void ChooseSidesOfWalls() {
    for (int part = 0; part < std::ssize(_side); ++part) {
      if (_side[part] != Unknown) continue;
      std::int64_t preference = 0;  // for the front
      bool isWall = false;
      for (const auto& [number, i] : _placesOf[part]) {
        const Fan& fan = _fan[number];
        const Leaf& leaf = fan.leaves[i];
        if (leaf.twin < 0) continue;
        isWall = true;
        for (const int place : {i, leaf.twin}) {
          const int count = static_cast<int>(fan.leaves.size());
          const Leaf& next = fan.leaves[(place + (fan.HasMatterNext(place) ? 1 : count - 1)) % count];
          const int other = next.twin < 0 ? next.part : std::min(next.part, fan.leaves[next.twin].part);
          const int nearer = std::abs(fan.leaves[leaf.twin].part - other) - std::abs(part - other);
          preference += fan.GetSide(leaf, place) == Front ? nearer : -nearer;
        }
      }
      if (!isWall) continue;
      SetSide(part, preference >= 0 ? Front : Behind);
      Spread();
    }
  }

  // Surfaces that only touch along bars enclose matter, not void.
  void ChooseOtherSides() {
    for (int first = 0; first < std::ssize(_side); ++first) {
      if (_side[first] != Unknown || _placesOf[first].empty()) continue;
      const std::size_t start = _reached.size();
      SetSide(first, Behind);
      Spread();
      const std::span reached = std::span(_reached).subspan(start);
      double volume = 0;
      for (const int part : reached) volume += _side[part] == Behind ? _volume[part] : -_volume[part];
      if (volume >= 0) continue;
      for (const int part : reached) {
        _side[part] = _side[part] == Front ? Behind : Front;
        for (const auto& [number, i] : _placesOf[part]) _fan[number].SetMatter(i, _side[part]);
      }
    }
  }

  // The one that has matter where the place asks for it, or -1.
  int FindPart(const Fan& fan, int place) const {
    const Leaf& leaf = fan.leaves[place];
    if (_side[leaf.part] == fan.GetSide(leaf, place)) return leaf.part;
    if (leaf.twin < 0) return -1;
    const Leaf& twin = fan.leaves[leaf.twin];
    return _side[twin.part] == fan.GetSide(twin, place) ? twin.part : -1;
  }

  const Borders& _borders;
  const double _tolerance;
  std::vector<Wing> _wing;  // by line
  std::vector<Fan> _fan;
  std::vector<std::vector<Place>> _placesOf;  // by part
  std::vector<double> _volume;                // by part, six times that below it
  std::vector<Side> _side;                    // by part: where its matter is
  std::vector<int> _reached;                  // parts whose side is known
  std::size_t _nbSpread = 0;                  // of these, that told others
};

// Two parts belong together at a bar when all others around it close each other there. Where that decides nothing,
// the matter between them does first; then the first two do: mostly the parts of one surface were given one after the
// other.
template <class JoinByMatter>
void JoinParts(std::vector<BarUses> open, UnionFind& surfaces, JoinByMatter&& joinByMatter) {
  std::vector<int> odd;
  bool isStuck = false, isMatterFound = false;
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
    if (!isStuck || std::exchange(isMatterFound, true)) continue;
    joinByMatter();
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
    MatterFinder(*this, operands, bars, nbParts, _tolerance).VisitPairs([&](int one, int two) {
      surfaces.Join(one, two);
    });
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
