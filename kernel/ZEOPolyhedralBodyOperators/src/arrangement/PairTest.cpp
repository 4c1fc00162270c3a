/*
 * Finds what two elements, each a point, a bar or a triangle, have in common, and names each point
 * by the vertices, bars or plane that make it instead of by coordinates. The work runs in one
 * pass: corners are counted, pairs without a triangle go to a test on lines, and the others are
 * sorted by the side of the partner's plane on which their corners lie. These sides then decide
 * between a crossing and a coplanar overlap. Corners shared by number are recognised before
 * anything is computed, and contact only at such corners leaves the kind of the result at its
 * default.
 */
#include "PairTest.h"

#include <algorithm>
#include <cstdlib>

namespace Arrangement {

namespace {

constexpr int Next(int k) { return k == 2 ? 0 : k + 1; }

PointName NameVertex(int vertex) { return {PointName::Vertex, {vertex, -1, -1, -1}}; }
// The bars are put in order first, so that a crossing gets the same name whichever element is
// looked at first.
PointName NameCrossing(Bar one, Bar two) {
  if (two < one) std::swap(one, two);
  return {PointName::TwoBars, {one.a, one.b, two.a, two.b}};
}

// Serves a single pair. The order of steps matters: `FindSides` fills the sides that `RunCrossing`
// reads, and `RunCoplanar` sets the orientation before it clips bars.
class Pair {
 public:
  Pair(const std::vector<GridPoint>& place, const std::array<int, 3>& one, const std::array<int, 3>& two,
       std::array<int, 2> plane)
      : _place(place), _corner{one, two}, _plane(plane) {
    // Unused corners are negative: {5, -1, -1} is a point, {5, 8, -1} a bar and {5, 8, 9} a
    // triangle.
    for (int e = 0; e < 2; ++e) _count[e] = _corner[e][1] < 0 ? 1 : _corner[e][2] < 0 ? 2 : 3;
  }

  CommonPart Run() {
    if (_count[0] < 3 && _count[1] < 3) return RunOnLines();
    if (_count[0] == 3 && _count[1] == 3 && HaveCommonBarOnly()) return {};
    for (int e = 0; e < 2; ++e)
      if (_count[1 - e] == 3 && !FindSides(e)) return {};
    const int inPlane = _count[1] == 3 ? 0 : 1;  // an element whose partner is a triangle
    const auto& side = _side[inPlane];
    // A single point in the plane has no bar to clip, so it goes on to `RunCrossing`, which
    // locates it.
    if (_count[inPlane] > 1 && std::all_of(side, side + _count[inPlane], [](int s) { return s == 0; }))
      return RunCoplanar(1 - inPlane);
    return RunCrossing();
  }

 private:
  const GridPoint& Place(int e, int k) const { return _place[_corner[e][k]]; }
  int FindCorner(int e, int vertex) const {
    for (int k = 0; k < 3; ++k)
      if (_corner[e][k] == vertex) return k;
    return -1;
  }
  bool HasBar(int e, int k) const { return _count[e] == 3 || (_count[e] == 2 && k == 0); }
  Bar GetBar(int e, int k) const { return Bar(_corner[e][k], _corner[e][Next(k)]); }

  // Returns whether neighbours leave their common bar in different directions, or are the same triangle.
  bool HaveCommonBarOnly() {
    int common = 0, apex[2] = {0, 0};
    for (int k = 0; k < 3; ++k) {
      common += FindCorner(1, _corner[0][k]) >= 0;
      if (FindCorner(1, _corner[0][k]) < 0) apex[0] = k;
      if (FindCorner(0, _corner[1][k]) < 0) apex[1] = k;
    }
    if (common < 2) return false;
    // The same three corners, in whatever order. There is no apex to compare then.
    if (common == 3) return true;
    const GridPoint &a = Place(0, Next(apex[0])), &b = Place(0, Next(Next(apex[0]))), &p = Place(0, apex[0]),
                    &q = Place(1, apex[1]);
    // Out of one plane, two triangles with a common bar meet nowhere else.
    if (SideOf(a, b, p, q) != 0) return true;
    // Seen along this normal, a, b, p turn counter-clockwise. A negative turn puts q across the
    // common bar from p, so the triangles only touch there. Otherwise they overlap and must be
    // clipped.
    const Projection on(Cross(b - a, p - a));
    return Turn(on, a, b, q) < 0;
  }

  // Finds on which side of the other element's plane the corners lie. Returns false if all are on one side.
  bool FindSides(int e) {
    int sum = 0;
    for (int k = 0; k < _count[e]; ++k) {
      // A shared corner lies in the partner's plane by definition, so its side is 0 without a
      // computation.
      const bool isCommon = FindCorner(1 - e, _corner[e][k]) >= 0;
      _side[e][k] = isCommon ? 0 : SideOf(Place(1 - e, 0), Place(1 - e, 1), Place(1 - e, 2), Place(e, k));
      sum += _side[e][k];
    }
    // With sides of -1, 0 or 1, the sum reaches the count only if all corners are strictly on one
    // side. Sides 1, 1, 0 give 2 < 3, so a triangle that touches the plane with one corner is
    // kept.
    return std::abs(sum) < _count[e];
  }

  Projection GetProjection(int e) const {
    return Projection(Cross(Place(e, 1) - Place(e, 0), Place(e, 2) - Place(e, 0)));
  }

  // Returns where a vertex in the plane of triangle e lies on it, as `CommonPoint` says, or -1 if it is outside.
  int Locate(int e, const Projection& on, int vertex) const {
    if (const int corner = FindCorner(e, vertex); corner >= 0) return corner;
    int where = CommonPoint::Inside;
    for (int k = 0; k < 3; ++k) {
      // Needs a projection in which the triangle is counter-clockwise; in a mirrored one, inner
      // points would count as outside.
      const int turn = Turn(on, Place(e, k), Place(e, Next(k)), _place[vertex]);
      if (turn < 0) return -1;
      if (turn == 0) where = CommonPoint::OnBar + k;
    }
    return where;
  }

  // Puts the two places in the order of the elements, whichever of them is being examined.
  static std::array<int, 2> Where(int e, int onOwn, int onOther) {
    return e == 0 ? std::array<int, 2>{onOwn, onOther} : std::array<int, 2>{onOther, onOwn};
  }

  CommonPart RunCrossing() {
    CommonPart common;
    for (int e = 0; e < 2; ++e) {
      if (_count[1 - e] < 3) continue;
      for (int k = 0; k < _count[e]; ++k) {
        // A corner in the plane is handled here, and a bar is cut below only if its ends are
        // strictly on opposite sides. So a bar that merely ends in the plane isn't cut as well.
        if (_side[e][k] == 0) {
          const int where = Locate(1 - e, GetProjection(1 - e), _corner[e][k]);
          if (where >= 0) common.crossing.Add({NameVertex(_corner[e][k]), Where(e, k, where)});
        }
        if (HasBar(e, k) && _side[e][k] * _side[e][Next(k)] < 0) AddCrossing(e, k, common.crossing);
      }
    }
    const auto isCommon = [](const CommonPoint& point) {
      return point.where[0] < CommonPoint::OnBar && point.where[1] < CommonPoint::OnBar;
    };
    const CommonLine& line = common.crossing;
    // Also holds for a line without points, so elements that miss each other keep the default kind
    // too.
    if (!std::all_of(line.point, line.point + line.nbPoints, isCommon)) common.kind = CommonPart::Crossing;
    return common;
  }

  // Finds where bar k of element e passes through the plane of the other one: inside the triangle, through a bar,
  // through a corner, or outside.
  void AddCrossing(int e, int k, CommonLine& line) const {
    const int other = 1 - e;
    int sum = 0, zeros = 0, zero = -1;
    bool isFirstZero = false;
    for (int j = 0; j < 3; ++j) {
      const int side = SideOf(Place(e, k), Place(e, Next(k)), Place(other, j), Place(other, Next(j)));
      sum += side;
      if (side != 0) continue;
      ++zeros;
      // If it meets two bars, the later one, which starts at their common corner unless they are bars 0 and 2.
      zero = j;
      isFirstZero |= j == 0;
    }
    // The bar passes through the triangle if no two sides have opposite signs. Sides 1, 1, 0 give
    // 2 + 1 = 3, a hit on a bar; 1, 0, -1 give 0 + 1, a miss, although the bar meets the line of
    // one side.
    if (std::abs(sum) + zeros < 3) return;
    const Bar bar = GetBar(e, k);
    if (zeros == 2) {
      // Bars 0 and 1 meet at corner 1, bars 1 and 2 at corner 2, but bars 0 and 2 at corner 0.
      const int corner = zero == 2 && isFirstZero ? 0 : zero;
      line.Add({NameVertex(_corner[other][corner]), Where(e, CommonPoint::OnBar + k, corner)});
    } else if (zeros == 1)
      line.Add({NameCrossing(bar, GetBar(other, zero)), Where(e, CommonPoint::OnBar + k, CommonPoint::OnBar + zero)});
    else
      line.Add({{PointName::BarAndPlane, {bar.a, bar.b, _plane[other], -1}},
                Where(e, CommonPoint::OnBar + k, CommonPoint::Inside)});
  }

  // Projects along the normal of the given triangle, which is thereby counter-clockwise; the other
  // one may be clockwise.
  CommonPart RunCoplanar(int triangle) {
    CommonPart common;
    const Projection on = GetProjection(triangle);
    if (_count[0] == 3 && _count[1] == 3) {
      const int other = 1 - triangle;
      _isReversed = Turn(on, Place(other, 0), Place(other, 1), Place(other, 2)) < 0;
    }
    for (int e = 0; e < 2; ++e) {
      if (_count[1 - e] < 3) continue;
      Projection onOther = on;
      // Swapping the axes mirrors the view, so that the clipping triangle is counter-clockwise, as
      // `Locate` needs.
      if (_isReversed && 1 - e != triangle) std::swap(onOther.u, onOther.v);
      for (int k = 0; k < 3; ++k)
        if (HasBar(e, k)) ClipBar(e, k, onOther, common.bar[e][k]);
    }
    for (const auto& bars : common.bar)
      for (const CommonLine& line : bars)
        for (int i = 0; i < line.nbPoints; ++i)
          if (line.point[i].where[0] >= CommonPoint::OnBar || line.point[i].where[1] >= CommonPoint::OnBar)
            common.kind = CommonPart::Coplanar;
    return common;
  }

  // Finds the part of bar k of element e that lies on the other element, a triangle that is counter-clockwise in `on`.
  void ClipBar(int e, int k, const Projection& on, CommonLine& line) const {
    // The triangle is convex, so at most two different points result: ends of the bar on it, its
    // corners strictly inside the bar, and proper crossings.
    const int other = 1 - e;
    for (const int end : {k, Next(k)})
      if (const int where = Locate(other, on, _corner[e][end]); where >= 0)
        line.Add({NameVertex(_corner[e][end]), Where(e, end, where)});
    const GridPoint &p = Place(e, k), &q = Place(e, Next(k));
    int side[3];
    for (int j = 0; j < 3; ++j) {
      const bool isCommon = _corner[other][j] == _corner[e][k] || _corner[other][j] == _corner[e][Next(k)];
      side[j] = isCommon ? 0 : Turn(on, p, q, Place(other, j));
      if (side[j] == 0 && !isCommon && IsBetween(p, q, Place(other, j)))
        line.Add({NameVertex(_corner[other][j]), Where(e, CommonPoint::OnBar + k, j)});
    }
    for (int j = 0; j < 3; ++j) {
      // A zero means that a corner is on the bar's line. The steps above cover that contact, so
      // only strict changes of side count here.
      if (side[j] * side[Next(j)] >= 0) continue;
      const GridPoint &a = Place(other, j), &b = Place(other, Next(j));
      if (Turn(on, a, b, p) * Turn(on, a, b, q) < 0)
        line.Add(
            {NameCrossing(GetBar(e, k), GetBar(other, j)), Where(e, CommonPoint::OnBar + k, CommonPoint::OnBar + j)});
    }
  }

  // Returns whether a point on the line through p and q lies between them.
  static bool IsBetween(const GridPoint& p, const GridPoint& q, const GridPoint& x) {
    // One axis on which p and q differ is enough, as x is on their line. From 8 to 2, x = 5 gives
    // false == false, so it is between. x = 8 gives the same, hence the ends are excluded
    // explicitly. If p equals q, nothing is between.
    for (int axis = 0; axis < 3; ++axis)
      if (p[axis] != q[axis])
        return (p[axis] < x[axis]) == (x[axis] < q[axis]) && x[axis] != p[axis] && x[axis] != q[axis];
    return false;
  }

  // Handles pairs without a triangle.
  CommonPart RunOnLines() {
    CommonPart common;
    for (int e = 0; e < 2; ++e) {
      if (_count[1 - e] < 2) continue;
      const GridPoint &p = Place(1 - e, 0), &q = Place(1 - e, 1);
      for (int k = 0; k < _count[e]; ++k)
        if (FindCorner(1 - e, _corner[e][k]) < 0 && IsInRow(p, q, Place(e, k)) && IsBetween(p, q, Place(e, k)))
          common.crossing.Add({NameVertex(_corner[e][k]), Where(e, k, CommonPoint::OnBar)});
    }
    // Reached only if no end lies inside the other bar. Parallel bars have no normal to project
    // along and are left out, and bars that share an end fail the strict tests.
    if (_count[0] == 2 && _count[1] == 2 && common.crossing.nbPoints == 0) {
      const GridPoint &a = Place(0, 0), &b = Place(0, 1), &c = Place(1, 0), &d = Place(1, 1);
      const Normal normal = Cross(b - a, d - c);
      if (normal != Normal{} && SideOf(a, b, c, d) == 0) {
        const Projection on(normal);
        if (Turn(on, a, b, c) * Turn(on, a, b, d) < 0 && Turn(on, c, d, a) * Turn(on, c, d, b) < 0)
          common.crossing.Add({NameCrossing(GetBar(0, 0), GetBar(1, 0)), {CommonPoint::OnBar, CommonPoint::OnBar}});
      }
    }
    if (common.crossing.nbPoints > 0) common.kind = CommonPart::Crossing;
    return common;
  }

  static bool IsInRow(const GridPoint& a, const GridPoint& b, const GridPoint& c) {
    return Cross(b - a, c - a) == Normal{};
  }

  const std::vector<GridPoint>& _place;
  std::array<int, 3> _corner[2];
  // By element; read only for triangles. Triangles with the same plane number give the same name
  // to the point where a bar passes through.
  std::array<int, 2> _plane;
  int _count[2];
  // Filled only for elements whose partner is a triangle.
  int _side[2][3] = {};
  bool _isReversed = false;
};

}  // namespace

CommonPart FindCommonPart(const std::vector<GridPoint>& place, const std::array<int, 3>& one,
                          const std::array<int, 3>& two, std::array<int, 2> plane) {
  return Pair(place, one, two, plane).Run();
}

}  // namespace Arrangement
