#include "ZEOQDPolyRoofSlopes.h"

#include <algorithm>
#include <cmath>

#include "ZEOMathStream/ZEOBarOfRun.h"
#include "ZEOMathematics/ZEOMathArea.h"
#include "ZEOMathematics/ZEOMathConstants.h"

using Slopes = ZEOQDPolyRoofSlopes;
using Slope = Slopes::Slope;
using Polygon = Slopes::Polygon;

namespace {

// Turn of a curve, in radians, up to which its slopes need no ridges between them.
constexpr double MostFlatTurn = 0.025;

// Clips a convex polygon to the part where a linear function isn't negative.
template <class Function>
void Clip(const Polygon& polygon, Function&& getValue, Polygon& clipped) {
  clipped.clear();
  for (std::size_t k = 0; k < polygon.size(); ++k) {
    const ZEOMathPoint2D &from = polygon[k], &to = polygon[(k + 1) % polygon.size()];
    const double start = getValue(from), end = getValue(to);
    if (start >= 0) clipped.push_back(from);
    if ((start < 0 && end > 0) || (start > 0 && end < 0)) clipped.push_back(from + start / (start - end) * (to - from));
  }
}

ZEOMathBox GetBox(const Polygon& polygon) {
  ZEOMathBox box;
  for (const ZEOMathPoint2D& place : polygon) box.Add({place.GetX(), place.GetY(), 0});
  return box;
}

// Returns the turn to the right, up to half a turn. A half turn always counts as one to the right.
double GetTurnToRight(const ZEOMathVector2D& from, const ZEOMathVector2D& to) {
  const double turn = from.GetAngleTo(to);
  return std::fabs(turn) > ZEOPI - 1e-6 ? ZEOPI : -turn;
}

// Returns a function that computes how far a point lies inside a side of a polygon.
auto GetInside(const Polygon& polygon, std::size_t side) {
  const ZEOMathPoint2D start = polygon[side];
  return [start, along = ZEOMathVector2D(ZEOMathDirection2D(polygon[(side + 1) % polygon.size()] - start))](
             const ZEOMathPoint2D& place) { return along ^ (place - start); };
}

// Returns the ranks of the points that are needed to draw a line well enough: vertices, and some points of curves.
std::vector<int> FindMainPlaces(const ZEOQDPolyRoofOutline& outline, const ZEOQDPolyRoofOutline::Line& line) {
  const double tolerance = 2 * outline.resolution;
  std::vector<int> ranks{0};
  ZEOMathVector2D first;       // direction from the last of these points to the next
  double least = 0, most = 0;  // range of turns against it that pass near all points since
  const auto add = [&](int rank) {
    ranks.push_back(rank);
    first = {};
  };
  for (int k = 1; k < std::ssize(line); ++k) {
    const auto getWay = [&] { return outline.places[line[k]] - outline.places[line[ranks.back()]]; };
    const double turn = first.GetAngleTo(getWay());
    if (first.SquareNorm() > 0 && (turn < least || turn > most)) add(k - 1);
    const ZEOMathVector2D way = getWay();
    const double reach = std::asin(std::min(tolerance / way.Norm(), 0.5));
    if (first.SquareNorm() == 0) {
      first = way;
      least = -reach;
      most = reach;
    } else {
      least = std::max(least, turn - reach);
      most = std::min(most, turn + reach);
    }
    if (outline.isVertex[line[k]] || k + 1 == std::ssize(line)) add(k);
  }
  return ranks;
}

bool Contains(const Polygon& polygon, const ZEOMathPoint2D& place) {
  for (std::size_t side = 0; side < polygon.size(); ++side) {
    if (((polygon[(side + 1) % polygon.size()] - polygon[side]) ^ (place - polygon[side])) < 0) return false;
  }
  return true;
}

// Returns whether a side of one of these convex polygons separates them.
bool AreApart(const Polygon& first, const Polygon& second) {
  const auto isBeyondSide = [](const Polygon& polygon, const Polygon& other) {
    for (std::size_t side = 0; side < polygon.size(); ++side) {
      const ZEOMathVector2D way = polygon[(side + 1) % polygon.size()] - polygon[side];
      const auto isOutside = [&](const ZEOMathPoint2D& place) { return (way ^ (place - polygon[side])) <= 0; };
      if (std::ranges::all_of(other, isOutside)) return true;
    }
    return false;
  };
  return isBeyondSide(first, second) || isBeyondSide(second, first);
}

}  // namespace

// ---------------------------------------------------------------------------------------------------------------------
// The slopes

Slopes::ZEOQDPolyRoofSlopes(const Outline& outline)
    : _Width(outline.width),
      _Margin(outline.GetMargin()),
      _Resolution(outline.resolution),
      _Reach(outline.width + 2 * outline.GetMargin()) {
  int nbPlaces = 0;
  for (const Outline::Line& wire : outline.wires) {
    AddLine(outline, wire, nbPlaces);
    nbPlaces += static_cast<int>(wire.size());
  }
  for (Slope& slope : _Slopes) {
    if (slope.number < 0) slope.number = nbPlaces - slope.number - 1;
  }
  FindNeighboursInLine(outline);
  std::vector<ZEOMathBox> boxes;
  for (const Slope& slope : _Slopes) boxes.push_back(GetBox(slope.area));
  _Order = _Boxes.Build(boxes);
}

// A main point of a line, where its bars turn. If the moved bars diverge, they are extended until they meet, or an arc
// lies between them.
struct Slopes::Bend {
  int number, rank;  // number of the point, and its position in the line
  ZEOMathPoint2D place;
  ZEOMathVector2D way{};  // to the next point
  double turn = 0;        // to the right
  bool isCorner = false;
  bool hasArc = false;
  double extension = 0;  // by how much the moved bars are extended
};

std::vector<Slopes::Bend> Slopes::FindBends(const Outline& outline, const Outline::Line& line) const {
  std::vector<Bend> bends;
  for (const int rank : FindMainPlaces(outline, line)) bends.push_back({line[rank], rank, outline.places[line[rank]]});
  const std::size_t count = bends.size();
  for (std::size_t k = 0; k < count - (line.isClosed ? 0 : 1); ++k) {
    bends[k].way = ZEOMathVector2D(ZEOMathDirection2D(bends[(k + 1) % count].place - bends[k].place));
  }
  for (std::size_t k = 0; k < count; ++k) {
    Bend& bend = bends[k];
    const bool isEnd = !line.isClosed && (k == 0 || k + 1 == count);
    if (!isEnd) bend.turn = GetTurnToRight(bends[(k + count - 1) % count].way, bend.way);
    bend.isCorner = outline.isVertex[bend.number] || std::fabs(bend.turn) > ZEOMathSharpAngleInEdge;
    if (bend.turn <= 0) continue;
    const bool isPointed = !outline.isRounded && bend.isCorner && bend.turn < ZEOPI - 1e-3;
    bend.hasArc = bend.turn * _Width >= _Resolution && !isPointed;
    if (!bend.hasArc) bend.extension = _Reach * std::tan(bend.turn / 2);
  }
  return bends;
}

void Slopes::AddLine(const Outline& outline, const Outline::Line& line, int firstNumber) {
  const std::vector<Bend> bends = FindBends(outline, line);
  const std::size_t count = bends.size();
  const Bend* curve = &bends.back();  // where the current curve begins
  while (curve != &bends.front() && !curve->isCorner) --curve;
  int stretch = GetNewStretch();
  double turned = 0;  // since the stretch began
  for (std::size_t k = 0; k < count - (line.isClosed ? 0 : 1); ++k) {
    const Bend &bend = bends[k], &next = bends[(k + 1) % count];
    if (bend.isCorner) curve = &bend;
    turned += std::fabs(bend.turn);
    if (bend.isCorner || turned > MostFlatTurn) {
      stretch = GetNewStretch();
      turned = 0;
    }
    const int ofCurve = firstNumber + curve->rank;
    const ZEOMathVector2D normal = bend.way.GetLeftNormal(), move = _Reach * normal;
    _Slopes.push_back({{bend.place, next.place, next.place + move + next.extension * bend.way,
                        bend.place + move - bend.extension * bend.way},
                       bend.place,
                       normal,
                       firstNumber + bend.rank,
                       ofCurve,
                       stretch,
                       !bend.isCorner || !next.isCorner});
    if (!bend.hasArc) continue;
    const int corner = -1 - bend.number;
    AddCorner(bend.place, bends[(k + count - 1) % count].way.GetLeftNormal(), bend.turn, corner,
              bend.isCorner ? corner : ofCurve);
  }
  if (line.isClosed) return;
  // Ridges between the sides of round corners could make strips cross that pass each other closely.
  if (std::ranges::any_of(line, [&](int place) { return !outline.isVertex[place]; })) {
    for (std::size_t k = 1; k < _Slopes.size(); ++k) {
      if (_Slopes[k].number == _Slopes[k - 1].number) _Slopes[k].stretch = _Slopes[k - 1].stretch;
    }
  }
  AddEnds(outline, line);
}

// Adds slopes around the ends of an open wire. If the wire runs into its own strip, the parallel doesn't end straight
// beside it. The strip then reaches around the end of the wire, and may also lie on the other side of its last bar.
void Slopes::AddEnds(const Outline& outline, const Outline::Line& line) {
  const Outline::Line& parallel = outline.parallel[0];
  for (const bool isStart : {true, false}) {
    const int number = isStart ? line.front() : line.back(), next = isStart ? line[1] : line[line.size() - 2];
    const ZEOMathPoint2D &end = outline.places[number], &inner = outline.places[next];
    const ZEOMathVector2D way = ZEOMathDirection2D(inner - end), normal = (isStart ? way : -way).GetLeftNormal();
    ZEOMathVector2D side =
        ZEOMathDirection2D(outline.places[isStart ? parallel.front() : parallel.back()] - end);  // of the strip's end
    const int ofEnd = -1 - number;
    if (side * way > 1e-6 && side * normal < 0) {
      side = -normal;
      const ZEOMathVector2D move = _Reach * side;
      const ZEOMathPoint2D &from = isStart ? inner : end, &to = isStart ? end : inner;
      _Slopes.push_back({{from, to, to + move, from + move}, end, side, ofEnd, ofEnd, GetNewStretch(), true});
    }
    const double turn = isStart ? GetTurnToRight(side, normal) : GetTurnToRight(normal, side);
    if (turn * _Width > _Resolution) AddCorner(end, isStart ? side : normal, turn, ofEnd, ofEnd);
  }
}

// Approximates the cone of an arc by flat sides.
void Slopes::AddCorner(const ZEOMathPoint2D& place, const ZEOMathVector2D& normal, double turn, int number, int curve) {
  const double gap = std::min(_Margin, _Width) / 2;
  const int nbSides = static_cast<int>(std::ceil(turn / (2 * std::acos(1 - gap / _Width))));
  const double half = turn / nbSides / 2, length = _Reach / std::cos(half);
  const auto turned = [&](int nbHalves) { return ZEOMath2x2Matrix(-nbHalves * half) * normal; };
  for (int side = 0; side < nbSides; ++side) {
    _Slopes.push_back({{place, place + length * turned(2 * side + 2), place + length * turned(2 * side)},
                       place,
                       turned(2 * side + 1) / std::cos(half),
                       number,
                       curve,
                       GetNewStretch(),
                       true});
  }
}

void Slopes::FindNeighboursInLine(const Outline& outline) {
  std::vector<ZEOMathPoint2D> ends;
  for (const Outline::Line& line : outline.parallel) {
    for (const int place : line) ends.push_back(outline.places[place]);
  }
  const auto isBefore = [](const ZEOMathPoint2D& a, const ZEOMathPoint2D& b) { return a.GetX() < b.GetX(); };
  std::ranges::sort(ends, isBefore);
  const ZEOMathVector2D margin(_Resolution, 0);
  int firstNumber = 0;
  for (const Outline::Line& wire : outline.wires) {
    const int count = static_cast<int>(wire.size());
    for (int k = wire.isClosed ? 0 : 1; k < outline.CountBars(wire); ++k) {
      const int before = (k + count - 1) % count;
      const ZEOMathPoint2D& place = outline.places[wire[k]];
      const ZEOMathDirection2D way(outline.places[outline.GetNext(wire, k)] - place),
          wayBefore(place - outline.places[wire[before]]);
      if (std::fabs(way ^ wayBefore) > 1e-3) continue;
      const ZEOMathPoint2D end = place + _Width * ZEOMathVector2D(way).GetLeftNormal();
      const auto first = std::ranges::lower_bound(ends, end - margin, isBefore),
                 last = std::ranges::upper_bound(ends, end + margin, isBefore);
      if (std::any_of(first, last, [&](const ZEOMathPoint2D& other) { return other.DistanceTo(end) < _Resolution; })) {
        _NeighboursInLine.insert(std::minmax(firstNumber + k, firstNumber + before));
      }
    }
    firstNumber += count;
  }
}

bool Slopes::AreOne(const Slope& first, const Slope& second) const {
  if (first.stretch == second.stretch) return true;
  return (first.rise - second.rise).Norm() < 1e-6 && std::fabs(first.GetHeight(second.foot)) < _Resolution &&
         !_NeighboursInLine.contains(std::minmax(first.number, second.number));
}

// ---------------------------------------------------------------------------------------------------------------------
// The roof

// Slopes may leave narrow gaps along curves: then a wider margin applies.
const Slope* Slopes::FindLowest(const ZEOMathPoint2D& place) const {
  const Slope* lowest = FindLowest(place, _Resolution / 10);
  return lowest ? lowest : FindLowest(place, _Margin);
}

const Slope* Slopes::FindLowest(const ZEOMathPoint2D& place, double margin) const {
  const Slope* lowest = nullptr;
  double least = HUGE_VAL;
  const ZEOMathPoint point(place.GetX(), place.GetY(), 0);
  _Boxes.ForEach([&](const ZEOMathBox& box) { return box.IsContaining(point, margin); },
                 [&](int position) {
                   const Slope& slope = _Slopes[_Order[position]];
                   const double height = slope.GetHeight(place);
                   if (height < -margin || height > least || (height == least && slope.number > lowest->number)) return;
                   for (std::size_t side = 0; side < slope.area.size(); ++side) {
                     if (GetInside(slope.area, side)(place) < -margin) return;
                   }
                   lowest = &slope;
                   least = height;
                 });
  return lowest;
}

// Returns how much lower the other slope is. If both are equally high, the one with the smaller number counts as lower.
double Slopes::GetDepth(const Slope& slope, const Slope& other, const ZEOMathPoint2D& place) const {
  const double least = (other.number < slope.number ? 1e-9 : -1e-9) * _Width;
  return slope.GetHeight(place) - other.GetHeight(place) + least;
}

// Finds the part of a slope where the other one is lower.
void Slopes::FindLowerPart(const Slope& slope, const Slope& other, Polygon& part, Polygon& clipped) const {
  Clip(
      slope.area, [&](const ZEOMathPoint2D& place) { return GetDepth(slope, other, place); }, part);
  for (std::size_t side = 0; side < other.area.size() && part.size() > 2; ++side) {
    Clip(part, GetInside(other.area, side), clipped);
    part.swap(clipped);
  }
  RemoveShortSides(part);
}

// Where three lines meet in a point, clipping may leave very short sides there, in any direction.
void Slopes::RemoveShortSides(Polygon& polygon) const {
  const double least = _Resolution / 1000;
  std::size_t count = 0;
  for (std::size_t k = 0; k < polygon.size(); ++k) {
    if (polygon[k].DistanceTo(polygon[(k + 1) % polygon.size()]) > least) polygon[count++] = polygon[k];
  }
  polygon.resize(count);
}

// The part of a slope that is left when lower ones are taken away, as convex pieces.
class Slopes::Remainder {
 public:
  explicit Remainder(const Slopes& slopes)
      : _Slopes(slopes), _LeastArea(slopes._Resolution * slopes._Resolution / 100) {}

  const std::vector<Polygon>& GetPieces() const { return _Pieces; }
  const ZEOMathBox& GetBounds() const { return _Bounds; }

  void Begin(const Slope& slope) {
    _Slope = &slope;
    _Pieces = {slope.area};
    _Bounds = GetBox(slope.area);
  }

  void TakeAway(const Slope& other) {
    const auto isFree = [&](const Polygon& piece) {
      return IsLowerEverywhere(piece, other) || AreApart(other.area, piece);
    };
    if (&other == _Slope || std::ranges::all_of(_Pieces, isFree)) return;
    _Slopes.FindLowerPart(*_Slope, other, _Part, _Clipped);
    if (_Part.size() < 3 || ZEOMathGetArea(_Part) < _LeastArea) return;
    _Left.clear();
    for (Polygon& piece : _Pieces) CutOutPart(piece);
    _Pieces.swap(_Left);
    _Bounds = ZEOMathBox();
    for (const Polygon& piece : _Pieces) _Bounds.Add(GetBox(piece));
  }

 private:
  bool IsLowerEverywhere(const Polygon& piece, const Slope& other) const {
    return std::ranges::all_of(
        piece, [&](const ZEOMathPoint2D& place) { return _Slopes.GetDepth(*_Slope, other, place) < 0; });
  }

  // Keeps what lies outside a side of the part, and continues with the rest at the next side.
  void CutOutPart(Polygon& piece) {
    if (AreApart(piece, _Part)) {
      _Left.push_back(std::move(piece));
      return;
    }
    for (std::size_t side = 0; side < _Part.size() && piece.size() > 2; ++side) {
      const auto getInside = GetInside(_Part, side);
      const auto getOutside = [&](const ZEOMathPoint2D& place) { return -getInside(place); };
      Clip(piece, getOutside, _Clipped);
      _Slopes.RemoveShortSides(_Clipped);
      if (_Clipped.size() > 2 && ZEOMathGetArea(_Clipped) > _LeastArea) _Left.push_back(_Clipped);
      Clip(piece, getInside, _Clipped);
      piece.swap(_Clipped);
    }
  }

  const Slopes& _Slopes;
  const double _LeastArea;
  const Slope* _Slope = nullptr;
  std::vector<Polygon> _Pieces, _Left;
  ZEOMathBox _Bounds;
  Polygon _Part, _Clipped;
};

// Returns the borders of what is left of each slope when all lower ones are taken away.
std::vector<Slopes::Line> Slopes::FindLines() const {
  constexpr int Many = 256;
  const int count = static_cast<int>(_Slopes.size());
  std::vector<Line> lines;
  Remainder remainder(*this);  // reused, as it keeps its memory
  for (int number = 0; number < count; ++number) {
    if (number % Many == Many - 1) ZEOBarOfRun::CheckForCancel();
    remainder.Begin(_Slopes[number]);
    // The neighbours first: they leave little for the others.
    for (int step = 1; step < std::min(count, 5); ++step) {
      remainder.TakeAway(_Slopes[(number + step) % count]);
      remainder.TakeAway(_Slopes[(number + count - step) % count]);
    }
    _Boxes.ForEach([&](const ZEOMathBox& box) { return remainder.GetBounds().IsIntersecting(box); },
                   [&](int position) {
                     const Slope& other = _Slopes[_Order[position]];
                     if (remainder.GetBounds().IsIntersecting(GetBox(other.area))) remainder.TakeAway(other);
                   });
    AddSides(_Slopes[number], remainder.GetPieces(), lines);
  }
  return lines;
}

// Adds the sides of the pieces, except the foot of the slope, what lies behind the parallel, and sides between two
// pieces. Each line is a side of two slopes, which run in opposite directions. Only one of them is added, chosen by a
// direction to which hardly any line is perpendicular.
void Slopes::AddSides(const Slope& slope, const std::vector<Polygon>& pieces, std::vector<Line>& lines) const {
  const double foot = 1e-6 * _Width, hair = _Resolution / 100;
  for (const Polygon& piece : pieces) {
    for (std::size_t k = 0; k < piece.size(); ++k) {
      const ZEOMathPoint2D &from = piece[k], &to = piece[(k + 1) % piece.size()];
      const ZEOMathVector2D way = to - from;
      if (way * ZEOMathVector2D(0.8391, 0.544) < 0) continue;
      const double start = slope.GetHeight(from), end = slope.GetHeight(to);
      if ((start <= foot && end <= foot) || std::min(start, end) >= _Width + _Margin) continue;
      const ZEOMathVector2D along = hair / way.Norm() * way;
      const ZEOMathPoint2D first = from + along - along.GetLeftNormal(), last = to - along - along.GetLeftNormal();
      const auto isBehind = [&](const Polygon& other) {
        return &other != &piece && Contains(other, first) && Contains(other, last);
      };
      if (std::ranges::none_of(pieces, isBehind)) lines.push_back({from, to});
    }
  }
}
