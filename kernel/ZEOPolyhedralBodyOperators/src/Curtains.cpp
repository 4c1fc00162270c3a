#include "Curtains.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <map>
#include <optional>
#include <set>
#include <unordered_set>
#include <utility>

#include "Shells.h"
#include "ZEOMathStream/ZEOBarOfRun.h"
#include "ZEOMathematics/ZEOMathPointMap.h"
#include "ZEOPolyhedralInterfaces/ZEOIPolyMesh.h"
#include "ZEOPolyhedralMathematics/ZEOBoxTree.h"
#include "ZEOPolyhedralMathematics/ZEOPolyMathGeoDistanceUtil.h"
#include "ZEOPolyhedralObjects/ZEOPolyBody.h"
#include "ZEOPolyhedralObjects/ZEOPolyBodyIterators.h"
#include "ZEOPolyhedralObjects/ZEOPolySurfaceVertexLine.h"
#include "checks/FaceSides.h"

namespace {

using Triangle = std::array<ZEOMathPoint, 3>;

constexpr double Cosine45 = 0.7;  // cosine of 45 degrees, slightly reduced so that octagons count as round

ZEOMathBox GetBox(const Triangle& triangle) {
  ZEOMathBox box;
  for (const ZEOMathPoint& corner : triangle) box.Add(corner);
  return box;
}

// By bar of an edge: the normals of the triangles beside it, whose signs show on which side of the bar each lies.
using NormalsAtBars = std::vector<std::vector<ZEOMathVector>>;

void AddNormalsAtBars(const ZEOPolySurfaceVertexLine& line, NormalsAtBars& normals) {
  const ZEOPolyMeshView view = line.GetMesh()->GetView();
  ZEORawCollint sides[2];
  line.GetTriangles(&sides[0], &sides[1]);
  normals.resize(line.GetNbVertices() - 1);
  for (int bar = 1; bar < line.GetNbVertices(); ++bar) {
    const int start = line.GetVertexId(bar), end = line.GetVertexId(bar + 1);
    const ZEOMathVector along = view.position[end] - view.position[start];
    for (const ZEORawCollint& side : sides) {
      if (side[bar] <= 0) continue;
      for (const int corner : view.GetVertices(side[bar])) {
        if (corner == start || corner == end) continue;
        normals[bar - 1].push_back(along ^ (view.position[corner] - view.position[start]));
      }
    }
  }
}

NormalsAtBars GetNormalsAtBars(const ZEOPolyEdge& edge) {
  NormalsAtBars normals;
  for (ZEOPolyCellOrbit* orbit = edge.GetFirstOrbit(); orbit; orbit = orbit->GetNextOrbit()) {
    for (ZEOPolyEdgeOrbitCurveIterator use(orbit); !use.End(); ++use) {
      if (const auto* line = use.GetCurve()->CastToSurfaceVertexLine()) AddNormalsAtBars(*line, normals);
    }
  }
  return normals;
}

// Returns whether a surface ends anywhere along the edge.
bool IsBorder(const NormalsAtBars& normals) {
  return std::ranges::any_of(normals, [](const std::vector<ZEOMathVector>& atBar) { return atBar.size() == 1; });
}

// Returns whether two faces continue each other in one plane all along the edge. No gap ends there.
bool IsInPlane(const NormalsAtBars& normals) {
  return !normals.empty() && std::ranges::all_of(normals, [](const std::vector<ZEOMathVector>& atBar) {
    return atBar.size() == 2 && atBar[0] * atBar[1] < (1e-12 - 1) * atBar[0].Norm() * atBar[1].Norm();
  });
}

struct Surface {
  Triangle corners;
  ZEOMathVector up;  // of length 1, away from matter
  bool isOneSided;   // otherwise both sides are alike

  // Returns the direction into the triangle from its bar that starts at a corner, of length 1.
  ZEOMathVector GetInwards(int corner) const {
    const ZEOMathVector bar = corners[(corner + 1) % 3] - corners[corner];
    return 1 / bar.Norm() * (up ^ bar);
  }
};

std::vector<Surface> GetSurfaces(const std::vector<ZEOPolyFace*>& faces, const ZEOMapOfPtrToInt& orientations) {
  std::vector<Surface> surfaces;
  for (const ZEOPolyFace* face : faces) {
    const int orientation = orientations.Get(face);
    const ZEOPolyMeshView view = face->GetSurface()->GetMesh()->GetView();
    for (int k = 0; k < view.count; ++k) {
      const auto& [first, b, c] = view.GetVertices(view.GetTriangleId(k));
      const int second = orientation < 0 ? c : b, third = orientation < 0 ? b : c;
      const Triangle corners = {view.position[first], view.position[second], view.position[third]};
      const ZEOMathVector normal = (corners[1] - corners[0]) ^ (corners[2] - corners[0]);
      const double size = normal.Norm();
      if (size > 0.0) surfaces.push_back({corners, 1 / size * normal, orientation != 0});
    }
  }
  return surfaces;
}

// The bars of a shell, by their end points and the directions in which they leave them.
class Bars {
 public:
  void Add(const ZEOMathPoint& from, const ZEOMathPoint& to) {
    _ways[from].push_back(to - from);
    _ways[to].push_back(from - to);
  }

  bool Contains(const ZEOMathPoint& from, const ZEOMathPoint& to) const {
    const auto found = _ways.find(from);
    return found != _ways.end() && std::ranges::any_of(found->second, [&](const ZEOMathVector& way) {
             return (way - (to - from)).Norm() == 0.0;
           });
  }

  // Returns whether another bar continues from the end without a sharp turn.
  bool GoesOn(const ZEOMathPoint& end, const ZEOMathVector& way) const {
    const auto found = _ways.find(end);
    return found != _ways.end() && std::ranges::any_of(found->second, [&](const ZEOMathVector& other) {
             return way * other > Cosine45 * way.Norm() * other.Norm();
           });
  }

 private:
  ZEOMathPointMap<std::vector<ZEOMathVector>> _ways;
};

// An interval on a straight line.
struct Stretch {
  double from, to;

  // Keeps the positions at which a linear function is at least 0, given its value at the start of the line and its
  // change along it. The line may run along a border.
  void Clip(double atStart, double change, double precision) {
    const double atFrom = atStart + change * from, atTo = atStart + change * to;
    if (atFrom >= -precision && atTo >= -precision) return;
    if (atFrom <= 0 && atTo <= 0)
      to = from;
    else if (atFrom < 0)
      from = -atStart / change;
    else if (atTo < 0)
      to = -atStart / change;
  }
};

// Remembers curtains by their corners. Where edges of two shells face each other, both would get the same curtain.
class HungCurtains {
 public:
  explicit HungCurtains(double precision) : _precision(precision) {}

  // Returns false if the curtain is already known.
  bool Add(std::span<const Triangle> curtain) {
    std::vector<Corner> corners;
    for (const Triangle& triangle : curtain) {
      for (const ZEOMathPoint& point : triangle)
        corners.push_back({Round(point.GetX()), Round(point.GetY()), Round(point.GetZ())});
    }
    std::ranges::sort(corners);
    corners.erase(std::ranges::unique(corners).begin(), corners.end());
    return _known.insert(std::move(corners)).second;
  }

 private:
  using Corner = std::array<long long, 3>;
  long long Round(double place) const { return std::llround(place / _precision); }

  const double _precision;
  std::set<std::vector<Corner>> _known;
};

// A shell, and the curtains between it and others.
//
// A curtain hangs from a bar of another shell: its high end runs along the bar, its low end over this shell. Each plane
// of this shell has a strip of the bar above it, from which perpendiculars meet the plane. Where the shell turns
// slightly, a curtain continues from one strip to the next; where it turns sharply, each side has its own curtain.
class Shell {
 public:
  Shell(const std::vector<Surface>& surfaces, double gapSize, double precision, Curtains& curtains, HungCurtains& hung)
      : _gapSize(gapSize), _precision(precision), _curtains(curtains), _hung(hung), _surfaces(surfaces) {
    _tree.BuildAndSort(_surfaces, [](const Surface& surface) { return GetBox(surface.corners); });
  }

  std::size_t GetSize() const { return _surfaces.size(); }

  // Adds the curtains where gaps end: on the perpendiculars from a bar to this shell. `bars` are those of the bar's own
  // shell. Returns whether there are any curtains, including those that another edge already has.
  bool HangEnds(const ZEOMathPoint& start, const ZEOMathPoint& end, const Bars& bars) {
    _start = start;
    _length = start.DistanceTo(end);
    if (_length <= _precision) return false;
    _way = 1 / _length * (end - start);
    _goesOn[0] = bars.GoesOn(start, -_way);
    _goesOn[1] = bars.GoesOn(end, _way);
    FindStrips();
    MarkGaps();
    _closed.clear();
    bool isAny = false;
    for (Strip& first : _strips) {
      if (!first.isInGap || IsDone(first) || IsClosed(first)) continue;
      const std::size_t before = _curtains.ends.size();
      HangFrom(first);
      if (_curtains.ends.size() == before) continue;
      isAny = true;
      if (!_hung.Add(std::span(_curtains.ends).subspan(before))) _curtains.ends.resize(before);
    }
    return isAny;
  }

  // Adds the curtains where gaps become too wide: on the perpendiculars from this shell to another one, whose bars are
  // given.
  void HangWidenings(const Shell& other, const Bars& bars) {
    for (const Surface& low : other._surfaces) {
      const ZEOMathBox box = GetBox(low.corners);
      _tree.ForEach([&](const ZEOMathBox& high) { return box.SquareDistanceTo(high) <= _gapSize * _gapSize; },
                    [&](int place) {
                      HangWidening(_surfaces[place], low, low.up, bars);
                      if (!low.isOneSided) HangWidening(_surfaces[place], low, -low.up, bars);
                    });
    }
  }

 private:
  // Both as multiples of the gap size.
  static constexpr double DeepestStrip = 1.5;
  static constexpr double LeastStep = 0.01;  // smallest distance between strips; slivers may tear when they are cut

  // The perpendiculars from a piece of the bar to a plane of the shell.
  struct Strip : Stretch {
    ZEOMathVector down;    // of length 1
    double depth, slope;   // length of the perpendicular at the start of the bar, and its change along the bar
    bool isInGap = false;  // the strip is in a gap, or needed to get there
    bool isHung = false;

    double GetDepth(double place) const { return depth + slope * place; }
    double GetEnd(int side) const { return side > 0 ? to : from; }
  };

  // A piece of the bar that already has a curtain.
  struct Closed : Stretch {
    ZEOMathVector down;
  };

  // Returns whether the strip has its curtain, or needs none because the bar lies on the shell.
  bool IsDone(const Strip& strip) const {
    return strip.isHung || std::max(strip.GetDepth(strip.from), strip.GetDepth(strip.to)) <= _precision;
  }

  ZEOMathPoint GetHigh(double place) const { return _start + place * _way; }
  ZEOMathPoint GetLow(const Strip& strip, double place) const {
    return GetHigh(place) + std::max(strip.GetDepth(place), 0.0) * strip.down;
  }

  void FindStrips() {
    std::vector<Strip> strips;
    const ZEOMathBox box(_start, GetHigh(_length));
    const double reach = DeepestStrip * _gapSize;
    _tree.ForEach([&](const ZEOMathBox& other) { return box.SquareDistanceTo(other) <= reach * reach; },
                  [&](int place) { AddStrip(_surfaces[place], strips); });
    std::ranges::sort(strips, {}, &Strip::from);
    _strips.clear();
    std::vector<std::size_t> open;  // strips that may continue
    for (const Strip& strip : strips) {
      std::erase_if(open, [&](std::size_t k) { return _strips[k].to < strip.from - _precision; });
      const auto isSamePlane = [&](std::size_t k) {
        const auto isAsDeep = [&](double place) {
          return std::abs(_strips[k].GetDepth(place) - strip.GetDepth(place)) <= _precision;
        };
        return _strips[k].down * strip.down > 1 - 1e-12 && isAsDeep(strip.from) && isAsDeep(strip.to);
      };
      if (const auto same = std::ranges::find_if(open, isSamePlane); same != open.end()) {
        _strips[*same].to = std::max(_strips[*same].to, strip.to);
      } else {
        open.push_back(_strips.size());
        _strips.push_back(strip);
      }
    }
    AddCorner(-1);
    AddCorner(1);
  }

  void AddStrip(const Surface& surface, std::vector<Strip>& strips) const {
    const auto& [corners, up, isOneSided] = surface;
    Strip strip = {{0.0, _length}, {}, 0.0, 0.0};
    for (int k = 0; k < 3; ++k) {
      const ZEOMathVector inwards = surface.GetInwards(k);
      strip.Clip((_start - corners[k]) * inwards, _way * inwards, _precision);
    }
    // The plane may meet the bar elsewhere.
    const double height = (GetHigh((strip.from + strip.to) / 2) - corners[0]) * up;
    if (isOneSided && height < -_precision) return;  // there is matter between them
    strip.down = height > 0 ? -up : up;
    strip.depth = (corners[0] - _start) * strip.down;
    strip.slope = -(_way * strip.down);
    if (std::abs(strip.slope) > Cosine45) return;  // the bar runs into the plane more than along it
    strip.Clip(strip.depth, strip.slope, _precision);
    strip.Clip(DeepestStrip * _gapSize - strip.depth, -strip.slope, _precision);
    if (strip.to - strip.from > _precision) strips.push_back(strip);
  }

  // Adds a strip without length at an end of the bar, if that is beside a corner of a round shell: there, perhaps no
  // perpendicular meets the planes.
  void AddCorner(int side) {
    const double place = side > 0 ? _length : 0.0;
    const ZEOMathPoint high = GetHigh(place), low = FindNearest(high);
    const double depth = high.DistanceTo(low);
    if (depth <= _precision || depth > _gapSize) return;
    const ZEOMathVector down = 1 / depth * (low - high);
    if (std::abs(_way * down) > Cosine45) return;
    const auto isThere = [&](const Strip& strip) {
      return std::abs(strip.GetEnd(side) - place) <= _precision && strip.down * down > Cosine45;
    };
    if (std::ranges::any_of(_strips, isThere)) return;
    const std::vector<ZEOMathVector> normals = FindNormals(low);
    const auto isBelow = [&](const ZEOMathVector& up) {
      return std::abs(up * down) > Cosine45 && IsRound(normals, up);
    };
    if (std::ranges::none_of(normals, isBelow)) return;
    _strips.insert(side > 0 ? _strips.end() : _strips.begin(), {{place, place}, down, depth, 0.0});
  }

  // Marks strips that are no deeper than the gap size, and the deeper ones that a curtain passes on its way there.
  void MarkGaps() {
    for (Strip& near : _strips) {
      if (std::min(near.GetDepth(near.from), near.GetDepth(near.to)) > _gapSize) continue;
      for (Strip* strip = &near; strip && !strip->isInGap; strip = FindNext(*strip, -1)) strip->isInGap = true;
    }
  }

  // Makes a curtain, from strip to strip.
  void HangFrom(Strip& first) {
    HangStart(first);
    double place = first.from;
    for (Strip* strip = &first; strip;) {
      strip->isHung = true;
      Strip* next = FindNext(*strip, 1);
      const double end = next ? HangOver(*strip, *next, place) : HangEnd(*strip);
      _closed.push_back({{place, end}, strip->down});
      place = end;
      strip = next && !IsDone(*next) ? next : nullptr;
    }
  }

  void HangStart(const Strip& first) {
    if (first.from <= _precision) HangToNearest(first, first.from);
    const double before = FindBorder(first, -1);
    _high = GetHigh(before);
    _low = GetLow(first, before);
    if (IsStraight(first, before)) return;
    HangLow(GetLow(first, first.from));
    HangHigh(GetHigh(first.from));
  }

  // Returns where on the bar the next strip takes over; not before `place`.
  double HangOver(const Strip& strip, const Strip& next, double place) {
    HangLow(GetLow(strip, strip.to));
    // Where the shell turns towards the bar, the strips overlap. Otherwise there may be space between them.
    double begin = std::max(next.from, place), end = std::min(begin, strip.to);
    // If the next strip already has a curtain, this one has to end exactly where that begins.
    if (begin - end < LeastStep * _gapSize && !IsDone(next)) begin = end = (begin + end) / 2;
    HangHigh(GetHigh(end));
    FollowShell(GetLow(next, next.from));
    HangHigh(GetHigh(begin));
    return begin;
  }

  // Returns where on the bar the last strip ends.
  double HangEnd(const Strip& last) {
    const double after = FindBorder(last, 1);
    if (!IsStraight(last, after)) {
      HangLow(GetLow(last, last.to));
      HangHigh(GetHigh(last.to));
    }
    HangLow(GetLow(last, after));
    HangHigh(GetHigh(after));
    if (last.to >= _length - _precision) HangToNearest(last, last.to);
    return last.to;
  }

  // Returns whether the low end runs straight on to a position beyond the strip.
  static bool IsStraight(const Strip& strip, double place) { return strip.GetDepth(place) >= 0; }

  // Returns whether the whole strip already has curtains in about the same direction. A second one would leave a sliver
  // between them.
  bool IsClosed(const Strip& strip) const {
    double place = strip.from;
    bool isClosed = false;
    for (const Closed& closed : _closed) {
      if (closed.from > place + _precision || closed.to < place - _precision) continue;
      if (closed.down * strip.down <= Cosine45) continue;
      isClosed = true;
      place = std::max(place, closed.to);
    }
    return isClosed && place >= strip.to - _precision;
  }

  // Returns where the curtain ends on this side. It is extended by the gap size if neither another strip nor another
  // bar continues it.
  double FindBorder(const Strip& strip, int side) {
    const double place = strip.GetEnd(side), last = side > 0 ? _length : 0.0;
    const auto isBeside = [&](const Strip& other) {
      return &other != &strip && other.isInGap && other.from <= place + _precision && other.to >= place - _precision &&
             other.down * strip.down > Cosine45;
    };
    const bool goesOn = side * (last - place) <= _precision
                            ? _goesOn[side > 0]
                            : FindNext(strip, side) || std::ranges::any_of(_strips, isBeside);
    return goesOn ? place : place + side * _gapSize;
  }

  // Returns the strip that continues this one where the shell turns slightly, or null.
  Strip* FindNext(const Strip& strip, int side) {
    const ZEOMathPoint low = GetLow(strip, strip.GetEnd(side));
    if (!IsRound(FindNormals(low), strip.down)) return nullptr;
    Strip* next = nullptr;
    double nearest = std::numeric_limits<double>::max();
    for (Strip& other : _strips) {
      if (other.down * strip.down < Cosine45) continue;
      if (side * (other.GetEnd(side) - strip.GetEnd(side)) <= _precision) continue;
      const double distance = GetLow(other, other.GetEnd(-side)).DistanceTo(low);
      if (distance >= nearest) continue;
      nearest = distance;
      next = &other;
    }
    if (!next || nearest <= strip.GetDepth(strip.GetEnd(side))) return next;
    // Along a ridge, perhaps no perpendicular meets the planes on its sides.
    const ZEOMathPoint between = GetHigh((strip.GetEnd(side) + next->GetEnd(-side)) / 2);
    return between.DistanceTo(FindNearest(between)) <= _gapSize ? next : nullptr;
  }

  // Add a triangle to the curtain. It has its high end on the line of the bar and its low end on the shell, and each
  // triangle moves one of them forward.
  void HangHigh(const ZEOMathPoint& next) {
    Add({_high, _low, next}, _curtains.ends);
    _high = next;
  }
  void HangLow(const ZEOMathPoint& next) {
    Add({_high, _low, next}, _curtains.ends);
    _low = next;
  }

  // Connects the curtain to the point of the shell that is nearest to the bar's end. Where bars meet above a fold,
  // their strips may lie on different sides of it, but the nearest point is the same for all.
  void HangToNearest(const Strip& strip, double place) {
    const ZEOMathPoint high = std::exchange(_high, GetHigh(place)), low = std::exchange(_low, GetLow(strip, place));
    const ZEOMathPoint nearest = FindNearest(_high);
    const ZEOMathVector one = _low - _high, other = nearest - _high;
    if (one * other > Cosine45 * one.Norm() * other.Norm()) FollowShell(nearest);
    _high = high;
    _low = low;
  }

  // Moves the low end over the shell, around its ridges.
  void FollowShell(const ZEOMathPoint& next) {
    const std::optional<ZEOMathPoint> turn = FindTurn(next);
    if (!turn) return HangLow(next);
    FollowShell(*turn);
    FollowShell(next);
  }

  // Returns where the shell is farthest from the straight path of the low end, in the plane of the next triangle. None
  // if it is near enough everywhere, or so far that no path leads over it.
  std::optional<ZEOMathPoint> FindTurn(const ZEOMathPoint& next) const {
    const ZEOMathVector one = _low - _high, other = next - _high, normal = one ^ other;
    const double length = _low.DistanceTo(next), size = normal.Norm(), reach = length / 4;
    std::optional<ZEOMathPoint> turn;
    if (size <= _precision * length) return turn;
    double farthest = _precision;
    const auto visit = [&](const ZEOMathPoint& point) {
      // Coordinates of the point, in units of `one` and `other`.
      const double toOne = ((point - _high) ^ other) * normal / (size * size);
      const double toOther = (one ^ (point - _high)) * normal / (size * size);
      const double distance = std::abs(toOne + toOther - 1) * size / length;
      if (std::min(toOne, toOther) * length <= _precision || distance <= farthest || distance > reach) return;
      farthest = distance;
      turn = point;
    };
    const ZEOMathBox box(_low, next);
    _tree.ForEach([&](const ZEOMathBox& near) { return box.SquareDistanceTo(near) <= reach * reach; },
                  [&](int place) {
                    const auto& [corners, up, isOneSided] = _surfaces[place];
                    if (!isOneSided || (_high - corners[0]) * up >= 0) VisitSection(corners, 1 / size * normal, visit);
                  });
    return turn;
  }

  // Calls `visit` for the points where the sides of a triangle meet the plane through the high end.
  template <class Visit>
  void VisitSection(const Triangle& corners, const ZEOMathVector& normal, Visit visit) const {
    for (int k = 0; k < 3; ++k) {
      const ZEOMathPoint &start = corners[k], &end = corners[(k + 1) % 3];
      const double atStart = (start - _high) * normal, atEnd = (end - _high) * normal;
      if (std::abs(atStart) <= _precision)
        visit(start);
      else if (std::abs(atEnd) > _precision && (atStart < 0) != (atEnd < 0))
        visit(start + atStart / (atStart - atEnd) * (end - start));
    }
  }

  ZEOMathPoint FindNearest(const ZEOMathPoint& point) const {
    ZEOMathPoint nearest = point;
    double square = std::numeric_limits<double>::max();
    _tree.FindSmallest(
        square, [&](const ZEOMathBox& box) { return box.SquareDistanceTo(point); },
        [&](int place) {
          const auto& [a, b, c] = _surfaces[place].corners;
          double weights[3];
          const double own =
              ZEOPolyMathGeoDistanceUtil::SqDistanceMin_PointTriangle(point, _surfaces[place].corners.data(), weights);
          if (own >= square) return;
          square = own;
          nearest = a + (weights[1] * (b - a) + weights[2] * (c - a));
        });
    return nearest;
  }

  // Returns whether another of the planes that meet at a point turns only slightly from this one.
  static bool IsRound(const std::vector<ZEOMathVector>& normals, const ZEOMathVector& normal) {
    return std::ranges::any_of(normals, [&](const ZEOMathVector& other) {
      const double cosine = std::abs(other * normal);
      return cosine > Cosine45 && cosine < 1 - 1e-12;
    });
  }

  // Returns the normals of the shell at a point on it.
  std::vector<ZEOMathVector> FindNormals(const ZEOMathPoint& low) const {
    std::vector<ZEOMathVector> normals;
    const double limit = _precision * _precision;
    _tree.ForEach([&](const ZEOMathBox& box) { return box.SquareDistanceTo(low) <= limit; },
                  [&](int place) {
                    const auto& [corners, up, isOneSided] = _surfaces[place];
                    double weights[3];
                    if (ZEOPolyMathGeoDistanceUtil::SqDistanceMin_PointTriangle(low, corners.data(), weights) <= limit)
                      normals.push_back(up);
                  });
    return normals;
  }

  // Adds a curtain along the line on one surface that has the height of the gap size over the other one. At the bars of
  // the other surface it is extended by the gap size, because what ends the gap there may be oblique.
  void HangWidening(const Surface& high, const Surface& low, const ZEOMathVector& up, const Bars& bars) {
    const double cosine = high.up * up;
    if (high.isOneSided ? cosine > -Cosine45 : std::abs(cosine) < Cosine45) return;
    const auto getHeight = [&](const ZEOMathPoint& point) { return (point - low.corners[0]) * up - _gapSize; };
    std::vector<ZEOMathPoint> ends;
    for (int k = 0; k < 3; ++k) {
      const ZEOMathPoint *above = &high.corners[k], *below = &high.corners[(k + 1) % 3];
      if (getHeight(*above) <= 0) std::swap(above, below);  // both triangles at the bar find the same point
      const double height = getHeight(*above), depth = -getHeight(*below);
      if (height > 0 && depth >= 0) ends.push_back(*above + height / (height + depth) * (*below - *above));
    }
    if (ends.size() != 2) return;
    Stretch stretch = {0.0, ends[0].DistanceTo(ends[1])};
    if (stretch.to <= _precision) return;
    const ZEOMathVector way = 1 / stretch.to * (ends[1] - ends[0]);
    for (int k = 0; k < 3; ++k) {
      const ZEOMathVector inwards = low.GetInwards(k);
      const double margin = bars.Contains(low.corners[k], low.corners[(k + 1) % 3]) ? _gapSize : 0.0;
      stretch.Clip((ends[0] - low.corners[k]) * inwards + margin, way * inwards, _precision);
    }
    const ZEOMathPoint start = ends[0] + stretch.from * way, end = ends[0] + stretch.to * way;
    Add({start, end, end - _gapSize * up}, _curtains.widenings);
    Add({start, end - _gapSize * up, start - _gapSize * up}, _curtains.widenings);
  }

  // Gives the triangle a unique orientation, so that coinciding curtains face the same way, whatever edges they hang
  // from.
  void Add(const Triangle& triangle, std::vector<Triangle>& curtains) const {
    const auto& [a, b, c] = triangle;
    const double longest = std::max({a.DistanceTo(b), b.DistanceTo(c), c.DistanceTo(a)});
    const ZEOMathVector normal = (b - a) ^ (c - a);
    if (normal.Norm() <= _precision * longest) return;
    const double size[] = {normal.GetX(), normal.GetY(), normal.GetZ()};
    const bool isForwards = *std::ranges::max_element(size, {}, [](double x) { return std::abs(x); }) > 0;
    curtains.push_back(isForwards ? triangle : Triangle{a, c, b});
  }

  const double _gapSize;
  const double _precision;  // with which curtains are calculated
  Curtains& _curtains;
  HungCurtains& _hung;
  ZEOBoxTree _tree;
  std::vector<Surface> _surfaces;  // of the shell, in the order of the tree
  // The current bar, and what hangs from it.
  ZEOMathPoint _start;
  ZEOMathVector _way;  // of length 1
  double _length = 0.0;
  bool _goesOn[2];  // whether other bars continue it at its start and at its end
  std::vector<Strip> _strips;
  std::vector<Closed> _closed;
  ZEOMathPoint _high, _low;  // the current ends of the curtain
};

// Returns for each face 1 if its triangles face away from the matter, -1 if they face into it, 0 if there is matter on
// both sides.
ZEOMapOfPtrToInt GetOrientations(std::span<const ZEOPolyBody* const> bodies) {
  ZEOMapOfPtrToInt orientations;
  for (const ZEOPolyBody* body : bodies) {
    const Checks::FaceSides sides(*body);
    for (int i = 1; i <= body->GetNbFaces(); ++i) {
      orientations.Insert(body->GetFace(i), sides.GetOrientation(body->GetFace(i)->GetCellTag()));
    }
  }
  return orientations;
}

}  // namespace

Curtains HangCurtains(std::span<const ZEOPolyBody* const> bodies, double gapSize, double resolution) {
  const Arrangement::NearEdgeFinder finder(bodies);
  ZEOBarOfRun::CheckForCancel();
  std::map<int, Bars> bars;  // by shell
  std::set<int> open;        // shells
  std::unordered_set<const void*> inPlane;
  for (const auto& edge : finder.GetEdges()) {
    const NormalsAtBars normals = GetNormalsAtBars(*edge.cell);
    if (IsBorder(normals)) open.insert(edge.shell);
    if (IsInPlane(normals)) {
      inPlane.insert(&edge);
      continue;
    }
    for (std::size_t k = 1; k < edge.points.size(); ++k) bars[edge.shell].Add(edge.points[k - 1], edge.points[k]);
  }

  // Open shells have air on both sides, whichever way they face.
  const ZEOMapOfPtrToInt orientations = GetOrientations(bodies), none;
  const double precision = 0.001 * resolution;
  Curtains curtains;
  HungCurtains hung(precision);
  std::map<int, Shell> shells;
  for (const auto& [number, faces] : finder.GetShells()) {
    ZEOBarOfRun::CheckForCancel();
    const std::vector<Surface> surfaces = GetSurfaces(faces, open.contains(number) ? none : orientations);
    shells.try_emplace(number, surfaces, gapSize, precision, curtains, hung);
  }
  std::set<std::pair<int, int>> gaps;  // between two shells
  for (auto& [number, shell] : shells) {
    ZEOBarOfRun::CheckForCancel();
    for (const auto* edge : finder.FindNear(number, gapSize)) {
      if (inPlane.contains(edge)) continue;
      const std::vector<ZEOMathPoint>& points = edge->points;
      bool isAny = false;
      for (std::size_t k = 1; k < points.size(); ++k) {
        isAny |= shell.HangEnds(points[k - 1], points[k], bars.at(edge->shell));
      }
      if (isAny && edge->shell != 0) gaps.insert(std::minmax(number, edge->shell));
    }
  }
  for (const auto& [one, other] : gaps) {
    // Perpendiculars onto large triangles leave no cracks.
    const bool isFiner = shells.at(one).GetSize() > shells.at(other).GetSize();
    const int high = isFiner ? one : other, low = isFiner ? other : one;
    shells.at(high).HangWidenings(shells.at(low), bars[low]);
  }
  return curtains;
}
