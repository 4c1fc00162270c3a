/*
 * Searches two elements of the band for vertices, bars and triangles within a reach of each other,
 * and appends what it finds to a list. The call operator drops most neighbours and picks the reach
 * for the pair. FindAll then narrows the search to the corners and bars in the common box, and
 * tests vertices against the other element before bars against bars. Contacts at the end of a bar
 * are left to the vertex tests, so that one contact isn't also reported as passing bars.
 */
#include "NearFinder.h"

#include <algorithm>
#include <cmath>

namespace Arrangement {

namespace {

// Shares are rounded to whole multiples of this unit, so 0 and Whole are exactly the two ends of a
// bar and comparisons with them need no tolerance.
constexpr double Whole = SharePlane::Whole;

// The share isn't clamped: it is negative before the start of the bar and above Whole past its
// end. The distance is to the endless line, so callers have to check the ends themselves.
struct Foot {
  double share, squareDistance;
};

// Returns the foot of a vertex on the line of a bar. It depends only on the three points, so it is the same for all
// triangles at a bar.
Foot GetFoot(const Band& band, int vertex, Bar bar) {
  const Real3 along = ToReal(band.place[bar.b] - band.place[bar.a]),
              to = ToReal(band.place[vertex] - band.place[bar.a]);
  const double square = Dot(along, along);
  // A bar without length gets share 0, which makes the gap below the distance to its first end.
  // The gap is measured from the rounded foot, so it fits the share that gets stored.
  const double share = square > 0 ? std::rint(Dot(along, to) / square * Whole) : 0;
  const Real3 gap = to - share / Whole * along;
  return {share, Dot(gap, gap)};
}

}  // namespace

// The intersection of the boxes of two elements: only what lies in it can be near the other element. This spares most
// tests where a wall passes through a large face: the wall has no corner there, and few bars of the face pass through.
class NearFinder::Room {
 public:
  Room(const Band& band, const Element& one, const Element& two, double reach) : _band(band) {
    const Box a = band.GetBox(one, reach + Limits::InDoubt), b = band.GetBox(two, reach + Limits::InDoubt);
    for (int axis = 0; axis < 3; ++axis) {
      const double low = std::max(a.low[axis], b.low[axis]), high = std::min(a.high[axis], b.high[axis]);
      _middle[axis] = 0.5 * (low + high);
      // Negative if the boxes are apart on this axis. Has then rejects every vertex.
      _half[axis] = 0.5 * (high - low);
    }
  }

  bool Has(int vertex) const {
    const Real3 offset = ToReal(_band.place[vertex]) - _middle;
    return std::fabs(offset[0]) <= _half[0] && std::fabs(offset[1]) <= _half[1] && std::fabs(offset[2]) <= _half[2];
  }
  // Returns whether a bar passes through. Tries the coordinate axes as separating axes, then the directions
  // perpendicular to one of them and to the bar.
  bool IsPassed(int from, int to) const {
    const Real3 start = ToReal(_band.place[from]), end = ToReal(_band.place[to]);
    const Real3 offset = 0.5 * (start + end) - _middle, along = 0.5 * (end - start);
    for (int i = 0; i < 3; ++i)
      if (std::fabs(offset[i]) > _half[i] + std::fabs(along[i])) return false;
    for (int i = 0; i < 3; ++i) {
      const int j = (i + 1) % 3, k = (i + 2) % 3;
      // The bar itself has no extent along a direction perpendicular to it, so only the offset of
      // its middle is compared with the projected half size of the box.
      if (std::fabs(along[j] * offset[k] - along[k] * offset[j]) >
          _half[j] * std::fabs(along[k]) + _half[k] * std::fabs(along[j]))
        return false;
    }
    return true;
  }

  // Return as bits which corners lie inside, and which bars pass through.
  unsigned int GetCorners(const Element& element) const {
    unsigned int bits = 0;
    for (int k = 0; k < element.GetNbCorners(); ++k) bits |= Has(element.vertex[k]) << k;
    return bits;
  }
  unsigned int GetBars(const Element& element) const {
    // Bit k stands for the bar from corner k to the next one. An element with the corners 7, 9, -1
    // can only get bit 0, since its other two pairs contain the missing corner.
    unsigned int bits = 0;
    for (int k = 0; k < 3; ++k)
      if (const int a = element.vertex[k], b = element.vertex[(k + 1) % 3]; a >= 0 && b >= 0)
        bits |= IsPassed(a, b) << k;
    return bits;
  }

 private:
  const Band& _band;
  Real3 _middle, _half;
};

void NearFinder::operator()(int i, int j, std::vector<Near>& list) const {
  const Element &one = _band.element[i], &two = _band.element[j];
  const int operand = GetOperand(one);
  const bool areNeighbours = AreNeighbours(one, two);
  if (areNeighbours && !(_operands[operand].mayMeetItself && MayRunOverEachOther(one, two))) return;
  const bool isOneOperand = operand == GetOperand(two);
  // Neighbours get the smallest claim to being near, other elements of one operand use that
  // operand's own reach, and elements of different operands use the full tolerance.
  const double share = areNeighbours ? Limits::SamePlace : isOneOperand ? _operands[operand].GetOwnReach() : 1;
  const double reach = share * _band.tolerance;
  // The reach can only shrink here. A finder that was made with a smaller one keeps it.
  _reach > reach ? NearFinder(_band, _operands, reach).FindAll(i, j, list) : FindAll(i, j, list);
}

void NearFinder::FindAll(int i, int j, std::vector<Near>& list) const {
  const Element &one = _band.element[i], &two = _band.element[j];
  const Room room(_band, one, two, _reach);
  const unsigned int corners[2] = {room.GetCorners(one), room.GetCorners(two)},
                     bars[2] = {room.GetBars(one), room.GetBars(two)};
  // Without a corner in the room, only two passing bars can be near each other, and that takes one
  // from each element.
  if (!(corners[0] | corners[1]) && !(bars[0] && bars[1])) return;
  if (DoShareVertex(one.vertex, two.vertex) ? _band.AreApartBesideCommon(one, two, _reach)
                                            : _band.AreApart(one, two, _reach))
    return;
  // The list may hold results of earlier pairs, so only growth during this call makes the two
  // elements partners.
  const std::size_t before = list.size();
  FindVertices(j, corners[1], i, list);
  FindVertices(i, corners[0], j, list);
  FindBars(i, bars[0], j, bars[1], list);
  if (list.size() > before) list.push_back({.kind = Near::Partners, .element = i, .partner = j});
}

void NearFinder::FindNewVertex(int vertex, int to, std::vector<Near>& list) const {
  const Element& element = _band.element[to];
  const std::size_t count = list.size();
  if (element.GetNbCorners() == 3) FindInside(vertex, to, list);
  // FindInside adds at most one entry, so this takes back exactly that one. The bars are tested
  // only after the inside has matched.
  if (list.size() > count && IsNearAnyBar(vertex, element)) list.pop_back();
}

bool NearFinder::IsNear(int vertex, int to) const {
  if (IsNearAnyBar(vertex, _band.element[to])) return true;
  std::vector<Near> inside;
  if (_band.element[to].GetNbCorners() == 3) FindInside(vertex, to, inside);
  return !inside.empty();
}

// Parts of an operand that touch may have common vertices only since these were merged, and solids also on a common
// edge. Such elements aren't neighbours.
bool NearFinder::AreNeighbours(const Element& one, const Element& two) const {
  // A common vertex in the band is necessary but not enough: it may come from merging. The loops
  // therefore look for a pair of sources that already had a common corner in the operand's own
  // numbering.
  if (GetOperand(one) != GetOperand(two) || !DoShareVertex(one.vertex, two.vertex)) return false;
  for (const SourceTriangle& first : _band.sources[one.sources])
    for (const SourceTriangle& second : _band.sources[two.sources])
      if (const Operand& operand = _operands[first.operand];
          first.operand == second.operand &&
          DoShareVertex(operand.corner[first.triangle], operand.corner[second.triangle]) &&
          (operand.isSurface || _band.GetGroup(first, _operands) == _band.GetGroup(second, _operands)))
        return true;
  return false;
}

// Returns whether the elements are bars of a wire that leave their common vertex to the same side.
bool NearFinder::MayRunOverEachOther(const Element& one, const Element& two) const {
  if (one.GetNbCorners() != 2 || two.GetNbCorners() != 2) return false;
  // Relies on the two bars having a common vertex, which holds because only neighbours get here.
  // If it isn't the first end of one, it must be the second.
  const bool beginsOne = IsCorner(one.vertex[0], two.vertex);
  const int common = one.vertex[beginsOne ? 0 : 1], other = two.vertex[two.vertex[0] == common ? 1 : 0];
  const auto getWay = [&](int vertex) { return ToReal(_band.place[vertex] - _band.place[common]); };
  // Positive if the angle between the bars is below 90 degrees. Ways (1, 0, 0) and (1, 1, 0) give
  // 1, so the bars are searched; (1, 0, 0) and (-1, 1, 0) give -1, so they are skipped.
  return Dot(getWay(one.vertex[beginsOne ? 1 : 0]), getWay(other)) > 0;
}

void NearFinder::FindVertices(int from, unsigned int corners, int to, std::vector<Near>& list) const {
  const Element &element = _band.element[to], &other = _band.element[from];
  for (int k = 0; k < other.GetNbCorners(); ++k)
    if ((corners >> k & 1) && !IsCorner(other.vertex[k], element.vertex)) FindVertex(other.vertex[k], to, list);
}

// A vertex near a bar will divide it. One that is only near the inside will become a vertex of the triangle.
void NearFinder::FindVertex(int vertex, int to, std::vector<Near>& list) const {
  const Element& element = _band.element[to];
  bool isNearBar = false;
  // Goes through all bars even after a hit, since a vertex near a corner of a triangle may divide
  // two of them.
  for (int k = 0; k < 3; ++k) {
    const int next = element.vertex[(k + 1) % 3];
    if (element.vertex[k] < 0 || next < 0) continue;
    const Bar bar(element.vertex[k], next);
    const Foot foot = GetFoot(_band, vertex, bar);
    if (foot.squareDistance > _square) continue;
    const double length = std::sqrt(GetSquareLength(bar));
    if (foot.share > 0 && foot.share < Whole) {
      list.push_back({.kind = Near::VertexOnBar,
                      .vertex = vertex,
                      .bar = bar,
                      .share = foot.share,
                      .squareDistance = foot.squareDistance});
      isNearBar = true;
    } else if (std::max(-foot.share, foot.share - Whole) / Whole * length <= _reach) {
      // The foot lies at or beyond an end, but no further than the reach. That adds no entry, yet
      // it keeps the vertex from counting as inside. With length 10 and reach 1, a foot 5% before
      // the start is 0.5 away and counts; one 20% before it is 2 away and doesn't.
      isNearBar = true;
    }
  }
  if (!isNearBar && element.GetNbCorners() == 3) FindInside(vertex, to, list);
}

void NearFinder::FindInside(int vertex, int to, std::vector<Near>& list) const {
  const Element& element = _band.element[to];
  const GridPoint& origin = _band.place[element.vertex[0]];
  const Real3 u = ToReal(_band.place[element.vertex[1]] - origin), v = ToReal(_band.place[element.vertex[2]] - origin);
  const Real3 toVertex = ToReal(_band.place[vertex] - origin), normal = Cross(u, v);
  const double square = Dot(normal, normal), height = Dot(normal, toVertex);
  // The height is still multiplied by the length of the normal, so both sides are compared in
  // squares without dividing. A triangle without area has to leave here, before the divisions
  // below.
  if (square == 0 || height * height > _square * square) return;
  // For the corners (0, 0), (4, 0), (0, 4) and the vertex (1, 2), the normal is 16 long. The
  // second share is 4 * 16 / 256 = 0.25 and the third 8 * 16 / 256 = 0.5, which leaves 0.25 for
  // the first corner.
  const double second = std::rint(Dot(Cross(toVertex, v), normal) / square * Whole);
  const double third = std::rint(Dot(Cross(u, toVertex), normal) / square * Whole);
  // All three shares must be at least one unit, so a vertex on the border never counts as inside.
  if (second < 1 || third < 1 || second + third > Whole - 1) return;
  list.push_back({.kind = Near::VertexInTriangle,
                  .vertex = vertex,
                  .element = to,
                  .share = second,
                  .otherShare = third,
                  .squareDistance = height * height / square});
}

void NearFinder::FindBars(int numberOne, unsigned int barsOne, int numberTwo, unsigned int barsTwo,
                          std::vector<Near>& list) const {
  const Element &one = _band.element[numberOne], &two = _band.element[numberTwo];
  const std::size_t before = list.size();
  for (int i = 0; i < 3; ++i)
    for (int j = 0; j < 3; ++j) {
      // A set bit also guarantees that both ends of the bar exist, so no missing corner is used
      // below.
      if (!(barsOne >> i & barsTwo >> j & 1)) continue;
      const int a = one.vertex[i], b = one.vertex[(i + 1) % 3], c = two.vertex[j], d = two.vertex[(j + 1) % 3];
      if (a == c || a == d || b == c || b == d) continue;
      const Bar first(a, b), second(c, d);
      // The order makes a pair of bars give the same result from whichever elements it is reached.
      // So the first bar of an entry may belong to the partner.
      FindPassing(std::min(first, second), std::max(first, second), list);
    }
  for (std::size_t i = before; i < list.size(); ++i) {
    list[i].element = numberOne;
    list[i].partner = numberTwo;
  }
}

// Finds bars that pass each other, unless an end of one is near the other: that is found as a vertex on a bar.
void NearFinder::FindPassing(Bar bar, Bar other, std::vector<Near>& list) const {
  const Real3 u = ToReal(_band.place[bar.b] - _band.place[bar.a]),
              v = ToReal(_band.place[other.b] - _band.place[other.a]);
  const Real3 w = ToReal(_band.place[bar.a] - _band.place[other.a]);
  const double uu = Dot(u, u), vv = Dot(v, v), uv = Dot(u, v), uw = Dot(u, w), vw = Dot(v, w);
  // This is the product of the square lengths times the squared sine of the angle between the
  // bars. The limit below drops bars that are almost parallel, and bars without length, before the
  // division.
  const double area = uu * vv - uv * uv;
  if (area <= 1e-14 * uu * vv) return;
  // Nearest points of the two lines. For a bar from (0, 0, 0) to (2, 0, 0) and another from (1,
  // -1, 1) to (1, 3, 1), the shares are 32 / 64 = 0.5 and 16 / 64 = 0.25, and the gap is (0, 0,
  // -1).
  const double share = std::rint((uv * vw - uw * vv) / area * Whole),
               otherShare = std::rint((uu * vw - uv * uw) / area * Whole);
  if (share < 1 || share > Whole - 1 || otherShare < 1 || otherShare > Whole - 1) return;
  const Real3 gap = w + (share / Whole) * u - (otherShare / Whole) * v;
  if (Dot(gap, gap) > _square) return;
  if (IsNearBar(bar.a, other) || IsNearBar(bar.b, other) || IsNearBar(other.a, bar) || IsNearBar(other.b, bar)) return;
  list.push_back({.kind = Near::BarsPass,
                  .bar = bar,
                  .other = other,
                  .share = share,
                  .otherShare = otherShare,
                  .squareDistance = Dot(gap, gap)});
}

bool NearFinder::IsNearBar(int vertex, Bar bar) const {
  const Foot foot = GetFoot(_band, vertex, bar);
  if (foot.share > 0 && foot.share < Whole) return foot.squareDistance <= _square;
  // Past an end, the distance to that end point counts. This is stricter than FindVertex, which
  // checks the distances along and across the bar separately: with reach 1, a vertex 0.8 past the
  // end and 0.8 aside passes there, but not here, as 0.64 + 0.64 exceeds 1.
  const Real3 gap = ToReal(_band.place[vertex] - _band.place[foot.share > 0 ? bar.b : bar.a]);
  return Dot(gap, gap) <= _square;
}

bool NearFinder::IsNearAnyBar(int vertex, const Element& element) const {
  for (int k = 0; k < 3; ++k) {
    const int from = element.vertex[k], to = element.vertex[(k + 1) % 3];
    if (from >= 0 && to >= 0 && IsNearBar(vertex, Bar(from, to))) return true;
  }
  return false;
}

double NearFinder::GetSquareLength(Bar bar) const {
  const Real3 along = ToReal(_band.place[bar.b] - _band.place[bar.a]);
  return Dot(along, along);
}

}  // namespace Arrangement
