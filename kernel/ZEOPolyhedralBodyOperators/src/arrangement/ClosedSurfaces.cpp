#include <algorithm>
#include <cmath>
#include <numbers>
#include <numeric>

#include "Borders.h"
#include "UnionFind.h"

namespace Arrangement {

namespace {

// A half-edge: a bar along a part of a surface.
struct Use {
  Bar bar;
  int part;
  int line;      // the line that runs there
  bool isAlong;  // it runs from the lower vertex of the bar to the higher one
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

// Finds out which parts belong to the same closed surface, where several such surfaces touch: those with matter between
// them. Angles around common bars show where the matter is: each part has it on one side, so that matter and void
// alternate. Two parts may coincide, since closed surfaces with a common wall both have that wall. Then there is no
// matter between them, and each part takes the side of its own surface.
class MatterFinder {
 public:
  MatterFinder(const Borders& borders, std::span<const Operand> operands, std::span<const BarUses> bars, int nbParts,
               double tolerance)
      : _borders(borders), _tolerance(tolerance), _placesOf(nbParts), _volume(nbParts), _side(nbParts) {
    FindWings(operands, bars);
    for (const BarUses uses : bars) AddWheel(uses);
    for (int wheel = 0; wheel < std::ssize(_wheel); ++wheel)
      if (_wheel[wheel].matter >= 0) SetSides(wheel);
    Spread();
    ChooseSidesOfWalls();
    ChooseOtherSides();
  }

  // Calls visit(part, other) for parts that belong together.
  template <class Visit>
  void VisitPairs(Visit&& visit) const {
    for (const Wheel& wheel : _wheel) {
      const int count = static_cast<int>(wheel.spokes.size());
      for (int i = 0; i < count && wheel.matter >= 0; ++i) {
        if (!wheel.HasMatterNext(i)) continue;
        const int one = FindPart(wheel, i), two = FindPart(wheel, (i + 1) % count);
        if (one >= 0 && two >= 0) visit(one, two);
      }
    }
  }

 private:
  enum Side { Unknown = 0, Front = 1, Behind = -1 };
  // How a surface continues at its border.
  struct Wing {
    ZEOMathVector way{0, 0, 0};  // from the line into the surface
    bool isWoundAlong = false;   // its triangle there runs along the line, not against it
  };
  // A part of a surface that ends at a bar.
  struct Spoke {
    double angle, slack;  // around the bar; how wrong the angle may be
    int part;
    bool isFrontNext;  // its front faces the next spoke
    int twin = -1;     // the spoke before or after it, if both coincide: their order is open
  };
  // The spokes around a bar, counter-clockwise seen from its end. Their number is even.
  struct Wheel {
    std::vector<Spoke> spokes;
    int matter = -1;  // 0 if matter follows the spokes with even numbers, 1 if it follows the odd ones, -1 if unknown

    bool HasMatterNext(int spoke) const { return spoke % 2 == matter; }
    // Returns on which side the spoke has matter if it is at the given place of the wheel.
    Side GetSide(const Spoke& spoke, int place) const {
      return spoke.isFrontNext == HasMatterNext(place) ? Front : Behind;
    }
    void SetMatter(int spoke, Side side) {
      matter = spokes[spoke].isFrontNext == (side == Front) ? spoke % 2 : 1 - spoke % 2;
    }
  };
  struct Place {
    int wheel, spoke;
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

  std::vector<Spoke> GetSpokes(BarUses uses) const {
    const std::vector<Borders::Vertex>& vertices = _borders.GetVertices();
    ZEOMathVector axis = vertices[uses[0].bar.b].place - vertices[uses[0].bar.a].place;
    axis.Normalize();
    const ZEOMathVector across = axis ^ _wing[uses[0].line].way, first = across ^ axis;
    std::vector<Spoke> spokes;
    for (const Use& use : uses) {
      const Wing& wing = _wing[use.line];
      spokes.push_back({std::atan2(wing.way * across, wing.way * first), 2 * _tolerance / (axis ^ wing.way).Norm(),
                        use.part, use.isAlong == wing.isWoundAlong});
    }
    std::ranges::sort(spokes, {}, &Spoke::angle);
    return spokes;
  }

  // Adds the wheel of a bar. Leaves out bars that show nothing: a surface is open there, more than two parts coincide,
  // or two such pairs contradict each other.
  void AddWheel(BarUses uses) {
    if (uses.size() % 2 != 0) return;
    Wheel wheel{GetSpokes(uses)};
    const int count = static_cast<int>(wheel.spokes.size());
    for (int i = 0; i < count && count > 2; ++i) {
      const int next = (i + 1) % count;
      Spoke &spoke = wheel.spokes[i], &other = wheel.spokes[next];
      if (std::fabs(std::remainder(spoke.angle - other.angle, 2 * std::numbers::pi)) > spoke.slack + other.slack)
        continue;
      if (spoke.twin >= 0 || other.twin >= 0 || wheel.matter == i % 2) return;
      spoke.twin = next;
      other.twin = i;
      wheel.matter = next % 2;
    }
    for (int i = 0; i < count; ++i) _placesOf[wheel.spokes[i].part].push_back({static_cast<int>(_wheel.size()), i});
    _wheel.push_back(std::move(wheel));
  }

  void SetSide(int part, Side side) {
    if (_side[part] != Unknown) return;
    _side[part] = side;
    _reached.push_back(part);
  }
  void SetSides(int number) {
    const Wheel& wheel = _wheel[number];
    for (int i = 0; i < std::ssize(wheel.spokes); ++i)
      if (wheel.spokes[i].twin < 0) SetSide(wheel.spokes[i].part, wheel.GetSide(wheel.spokes[i], i));
  }
  // Derives the sides of other parts from those that are known, around their common bars.
  void Spread() {
    for (; _nbSpread < _reached.size(); ++_nbSpread) {
      const int part = _reached[_nbSpread];
      for (const auto& [number, i] : _placesOf[part]) {
        Wheel& wheel = _wheel[number];
        const Spoke& spoke = wheel.spokes[i];
        if (spoke.twin >= 0) {
          const Spoke& twin = wheel.spokes[spoke.twin];
          SetSide(twin.part, wheel.GetSide(twin, wheel.GetSide(spoke, i) == _side[part] ? spoke.twin : i));
        } else if (wheel.matter < 0) {
          wheel.SetMatter(i, _side[part]);
          SetSides(number);
        }
      }
    }
  }

  // Chooses between the two parts of a wall if the angles don't. Each part prefers neighbours with near numbers, since
  // the parts of one surface were mostly given one after the other.
  void ChooseSidesOfWalls() {
    for (int part = 0; part < std::ssize(_side); ++part) {
      if (_side[part] != Unknown) continue;
      std::int64_t preference = 0;  // positive for the front
      bool isWall = false;
      for (const auto& [number, i] : _placesOf[part]) {
        const Wheel& wheel = _wheel[number];
        const Spoke& spoke = wheel.spokes[i];
        if (spoke.twin < 0) continue;
        isWall = true;
        for (const int place : {i, spoke.twin}) {
          const int count = static_cast<int>(wheel.spokes.size());
          const Spoke& next = wheel.spokes[(place + (wheel.HasMatterNext(place) ? 1 : count - 1)) % count];
          const int other = next.twin < 0 ? next.part : std::min(next.part, wheel.spokes[next.twin].part);
          const int nearer = std::abs(wheel.spokes[spoke.twin].part - other) - std::abs(part - other);
          preference += wheel.GetSide(spoke, place) == Front ? nearer : -nearer;
        }
      }
      if (!isWall) continue;
      SetSide(part, preference >= 0 ? Front : Behind);
      Spread();
    }
  }

  // Chooses the sides that are left so that surfaces which only touch along bars enclose matter, not void.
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
        for (const auto& [number, i] : _placesOf[part]) _wheel[number].SetMatter(i, _side[part]);
      }
    }
  }

  // Returns the part at a place of the wheel, or -1. Two parts that coincide may have changed places: this is the one
  // whose matter lies on the right side here.
  int FindPart(const Wheel& wheel, int place) const {
    const Spoke& spoke = wheel.spokes[place];
    if (_side[spoke.part] == wheel.GetSide(spoke, place)) return spoke.part;
    if (spoke.twin < 0) return -1;
    const Spoke& twin = wheel.spokes[spoke.twin];
    return _side[twin.part] == wheel.GetSide(twin, place) ? twin.part : -1;
  }

  const Borders& _borders;
  const double _tolerance;
  std::vector<Wing> _wing;  // by line
  std::vector<Wheel> _wheel;
  std::vector<std::vector<Place>> _placesOf;  // by part
  std::vector<double> _volume;                // by part: six times the volume between it and a common point
  std::vector<Side> _side;                    // by part: the side on which it has matter
  std::vector<int> _reached;                  // parts whose side is known
  std::size_t _nbSpread = 0;                  // number of these from which others were derived
};

// Joins parts to closed surfaces. Two parts belong together at a bar if all others around it close each other there. If
// this decides nothing more, the matter between parts does. After that, the first two parts at a bar are joined, since
// the parts of one surface were mostly given one after the other.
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
    isStuck &= isDecided;  // this may decide the others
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
