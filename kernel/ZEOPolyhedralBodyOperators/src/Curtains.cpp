#include "Curtains.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <map>
#include <set>
#include <unordered_set>

#include "Shells.h"
#include "ZEOPolyhedralInterfaces/ZEOIPolyMesh.h"
#include "ZEOPolyhedralMathematics/ZEOBoxTree.h"
#include "ZEOPolyhedralMathematics/ZEOPolyMathGeoDistanceUtil.h"
#include "ZEOPolyhedralObjects/ZEOPolyBody.h"
#include "ZEOPolyhedralObjects/ZEOPolyBodyIterators.h"
#include "ZEOPolyhedralObjects/ZEOPolySurfaceVertexLine.h"
#include "checks/FaceSides.h"

namespace {

using Triangle = std::array<ZEOMathPoint, 3>;

constexpr double Cosine45 = 0.7;  // a little less, so that octagons count as round

ZEOMathBox GetBox(const Triangle& triangle) {
  ZEOMathBox box;
  for (const ZEOMathPoint& corner : triangle) box.Add(corner);
  return box;
}

// Whether two faces go on in each other all along the edge. No gap ends there.
bool IsInPlane(const ZEOPolyEdge& edge) {
  std::vector<std::vector<ZEOMathVector>> ways;  // by bar, across the triangles beside it
  for (ZEOPolyCellOrbit* orbit = edge.GetFirstOrbit(); orbit; orbit = orbit->GetNextOrbit()) {
    for (ZEOPolyEdgeOrbitCurveIterator use(orbit); !use.End(); ++use) {
      const ZEOPolySurfaceVertexLine* line = use.GetCurve()->CastToSurfaceVertexLine();
      if (!line) continue;
      const ZEOPolyMeshView view = line->GetMesh()->GetView();
      ZEORawCollint sides[2];
      line->GetTriangles(&sides[0], &sides[1]);
      ways.resize(line->GetNbVertices() - 1);
      for (int bar = 1; bar < line->GetNbVertices(); ++bar) {
        const int start = line->GetVertexId(bar), end = line->GetVertexId(bar + 1);
        const ZEOMathVector along = view.position[end] - view.position[start];
        for (const ZEORawCollint& side : sides) {
          if (side[bar] <= 0) continue;
          for (const int corner : view.GetVertices(side[bar])) {
            if (corner != start && corner != end) {
              ways[bar - 1].push_back(along ^ (view.position[corner] - view.position[start]));
            }
          }
        }
      }
    }
  }
  return !ways.empty() && std::ranges::all_of(ways, [](const std::vector<ZEOMathVector>& way) {
    return way.size() == 2 && way[0] * way[1] < (1e-12 - 1) * way[0].Norm() * way[1].Norm();
  });
}

struct Surface {
  Triangle corners;
  ZEOMathVector up;  // of length 1, away from matter
  bool isOneSided;   // else both sides are alike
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

// The bars of a part, by the ways they leave their ends.
class Bars {
 public:
  void Add(const ZEOMathPoint& from, const ZEOMathPoint& to) {
    _ways[Key(from)].push_back(to - from);
    _ways[Key(to)].push_back(from - to);
  }

  bool Contains(const ZEOMathPoint& from, const ZEOMathPoint& to) const {
    const auto found = _ways.find(Key(from));
    return found != _ways.end() && std::ranges::any_of(found->second, [&](const ZEOMathVector& way) {
             return (way - (to - from)).Norm() == 0.0;
           });
  }

  // Whether another bar goes on from the end without a sharp turn.
  bool GoesOn(const ZEOMathPoint& end, const ZEOMathVector& way) const {
    const auto found = _ways.find(Key(end));
    return found != _ways.end() && std::ranges::any_of(found->second, [&](const ZEOMathVector& other) {
             return way * other > Cosine45 * way.Norm() * other.Norm();
           });
  }

 private:
  static std::array<double, 3> Key(const ZEOMathPoint& point) { return {point.GetX(), point.GetY(), point.GetZ()}; }

  std::map<std::array<double, 3>, std::vector<ZEOMathVector>> _ways;
};

// A stretch of a straight line.
struct Stretch {
  double from, to;

  // Keeps the places with at least 0 of what changes steadily along the line. The line may run along a border.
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

// A part, and the curtains between it and others.
class Part {
 public:
  Part(const std::vector<Surface>& surfaces, double gapSize, double precision, Curtains& curtains)
      : _gapSize(gapSize), _precision(precision), _curtains(curtains) {
    std::vector<ZEOMathBox> boxes;
    for (const Surface& surface : surfaces) boxes.push_back(GetBox(surface.corners));
    for (const int surface : _tree.Build(boxes)) _surfaces.push_back(surfaces[surface]);
  }

  std::size_t GetSize() const { return _surfaces.size(); }

  // Where gaps end: on the perpendiculars from a bar onto this part. The bar is one of those given.
  void HangEnds(const ZEOMathPoint& start, const ZEOMathPoint& end, const Bars& bars) {
    _start = start;
    _length = start.DistanceTo(end);
    if (_length <= _precision) return;
    _way = 1 / _length * (end - start);
    FindStrips();
    if (_strips.empty()) HangBesideCorner();
    for (const Strip& strip : _strips) {
      if (strip.GetDepth(strip.from) <= _precision && strip.GetDepth(strip.to) <= _precision) continue;
      Hang(strip, strip.from, strip.to);
      if (strip.from > _precision) {
        GoOn(strip, -1);
      } else if (!bars.GoesOn(start, -_way)) {
        Hang(strip, strip.from - _gapSize, strip.from);
      }
      if (strip.to < _length - _precision) {
        GoOn(strip, 1);
      } else if (!bars.GoesOn(end, _way)) {
        Hang(strip, strip.to, strip.to + _gapSize);
      }
    }
  }

  // Where gaps get too wide: on the perpendiculars from this part onto another one, whose bars are given.
  void HangWidenings(const Part& other, const Bars& bars) {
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
  // The perpendiculars from a piece of the bar onto a plane of the part.
  struct Strip : Stretch {
    ZEOMathVector down;   // of length 1
    double depth, slope;  // at the start of the bar, and its change along it

    double GetDepth(double place) const { return depth + slope * place; }
    double GetEnd(int side) const { return side > 0 ? to : from; }
  };

  ZEOMathPoint GetHigh(double place) const { return _start + place * _way; }
  ZEOMathPoint GetLow(const Strip& strip, double place) const {
    return GetHigh(place) + std::max(strip.GetDepth(place), 0.0) * strip.down;
  }

  void FindStrips() {
    std::vector<Strip> strips;
    const ZEOMathBox box(_start, GetHigh(_length));
    _tree.ForEach([&](const ZEOMathBox& other) { return box.SquareDistanceTo(other) <= _gapSize * _gapSize; },
                  [&](int place) { AddStrip(_surfaces[place], strips); });
    std::ranges::sort(strips, {}, &Strip::from);
    _strips.clear();
    std::vector<std::size_t> open;  // those that may go on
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
  }

  void AddStrip(const Surface& surface, std::vector<Strip>& strips) const {
    const auto& [corners, up, isOneSided] = surface;
    Strip strip = {{0.0, _length}, {}, 0.0, 0.0};
    for (int k = 0; k < 3; ++k) {
      const ZEOMathVector side = corners[(k + 1) % 3] - corners[k];
      const ZEOMathVector inwards = 1 / side.Norm() * (up ^ side);
      strip.Clip((_start - corners[k]) * inwards, _way * inwards, _precision);
    }
    // The plane may cross the bar elsewhere.
    const double height = (GetHigh((strip.from + strip.to) / 2) - corners[0]) * up;
    if (isOneSided && height < -_precision) return;  // There is matter between.
    strip.down = height > 0 ? -up : up;
    strip.depth = (corners[0] - _start) * strip.down;
    strip.slope = -(_way * strip.down);
    if (std::abs(strip.slope) > Cosine45) return;  // The bar runs into the plane more than along it.
    strip.Clip(strip.depth, strip.slope, _precision);
    // Where the part turns, the next strip may reach farther.
    strip.Clip(1.5 * _gapSize - strip.depth, -strip.slope, _precision);
    const double least = std::min(strip.GetDepth(strip.from), strip.GetDepth(strip.to));
    if (strip.to - strip.from > _precision && least <= _gapSize) strips.push_back(strip);
  }

  // From a short bar beside a corner of a round part no perpendicular may meet the planes on its sides.
  void HangBesideCorner() {
    const ZEOMathPoint end = GetHigh(_length), low = FindNearest(_start), endLow = FindNearest(end);
    const double depth = _start.DistanceTo(low);
    if (depth <= _precision || depth > _gapSize || end.DistanceTo(endLow) > _gapSize) return;
    const ZEOMathVector down = 1 / depth * (low - _start);
    if (std::abs(_way * down) > Cosine45) return;
    const std::vector<ZEOMathVector> normals = FindNormals(low);
    const auto isBelow = [&](const ZEOMathVector& up) {
      return std::abs(up * down) > Cosine45 && IsRound(normals, up);
    };
    if (std::ranges::none_of(normals, isBelow)) return;
    Fan(_start, low, endLow);
    Add({_start, endLow, end}, _curtains.ends);
  }

  // What closes the gap where a strip ends amid the bar.
  void GoOn(const Strip& strip, int side) {
    const double place = strip.GetEnd(side);
    const ZEOMathPoint high = GetHigh(place), low = GetLow(strip, place);
    const bool isRound = IsRound(FindNormals(low), strip.down);
    if (const Strip* next = isRound ? FindNext(strip, side) : nullptr) {
      if (side < 0) return;  // The other one has closed it.
      const ZEOMathPoint nextLow = GetLow(*next, next->from);
      Fan(high, low, nextLow);
      if (next->from > place) Add({high, nextLow, GetHigh(next->from)}, _curtains.ends);
      return;
    }
    const auto isBeside = [&](const Strip& other) {
      return &other != &strip && other.from <= place + _precision && other.to >= place - _precision &&
             other.down * strip.down > Cosine45;
    };
    if (std::ranges::any_of(_strips, isBeside)) return;
    const ZEOMathPoint last = GetHigh(side > 0 ? _length : 0.0), lastLow = FindNearest(last);
    if (!isRound || last.DistanceTo(lastLow) > _gapSize) {
      return side > 0 ? Hang(strip, place, place + _gapSize) : Hang(strip, place - _gapSize, place);
    }
    Fan(high, low, lastLow);
    Add({high, lastLow, last}, _curtains.ends);
  }

  // The strip that goes on where the part turns a little.
  const Strip* FindNext(const Strip& strip, int side) const {
    const ZEOMathPoint low = GetLow(strip, strip.GetEnd(side));
    const Strip* next = nullptr;
    double nearest = std::max(strip.GetDepth(strip.GetEnd(side)), _precision);
    for (const Strip& other : _strips) {
      const double cosine = other.down * strip.down;
      if (cosine < Cosine45 || cosine > 1 - 1e-12 || side * (other.GetEnd(side) - strip.GetEnd(side)) <= 0) continue;
      const double distance = GetLow(other, other.GetEnd(-side)).DistanceTo(low);
      if (distance > nearest) continue;
      nearest = distance;
      next = &other;
    }
    return next;
  }

  // Closes what lies between a point of the bar and the way over the part from one point to another. Where the part is
  // far from the straight line there is none.
  void Fan(const ZEOMathPoint& high, const ZEOMathPoint& from, const ZEOMathPoint& to, int nbHalvings = 12) {
    const ZEOMathPoint middle = from + 0.5 * (to - from), low = FindNearest(middle);
    const double distance = low.DistanceTo(middle);
    if (nbHalvings == 0 || distance <= _precision || distance > from.DistanceTo(to) / 4)
      return Add({high, from, to}, _curtains.ends);
    Fan(high, from, low, nbHalvings - 1);
    Fan(high, low, to, nbHalvings - 1);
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

  // Whether another of the planes that meet at a point hardly turns away from this one.
  static bool IsRound(const std::vector<ZEOMathVector>& normals, const ZEOMathVector& normal) {
    return std::ranges::any_of(normals, [&](const ZEOMathVector& other) {
      const double cosine = std::abs(other * normal);
      return cosine > Cosine45 && cosine < 1 - 1e-12;
    });
  }

  // Of the part at a point on it.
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

  void Hang(const Strip& strip, double from, double to) {
    Add({GetHigh(from), GetHigh(to), GetLow(strip, to)}, _curtains.ends);
    Add({GetHigh(from), GetLow(strip, to), GetLow(strip, from)}, _curtains.ends);
  }

  // Hangs along the line on one surface that is as high over the other as gaps are wide. At the bars of the other it
  // goes on as far, since what ends the gap there may hang aslant.
  void HangWidening(const Surface& high, const Surface& low, const ZEOMathVector& up, const Bars& bars) {
    const double cosine = high.up * up;
    if (high.isOneSided ? cosine > -Cosine45 : std::abs(cosine) < Cosine45) return;
    const auto getHeight = [&](const ZEOMathPoint& point) { return (point - low.corners[0]) * up - _gapSize; };
    std::vector<ZEOMathPoint> ends;
    for (int k = 0; k < 3; ++k) {
      const ZEOMathPoint *above = &high.corners[k], *below = &high.corners[(k + 1) % 3];
      if (getHeight(*above) <= 0) std::swap(above, below);  // Both triangles at the bar find the same place.
      const double height = getHeight(*above), depth = -getHeight(*below);
      if (height > 0 && depth >= 0) ends.push_back(*above + height / (height + depth) * (*below - *above));
    }
    if (ends.size() != 2) return;
    Stretch stretch = {0.0, ends[0].DistanceTo(ends[1])};
    if (stretch.to <= _precision) return;
    const ZEOMathVector way = 1 / stretch.to * (ends[1] - ends[0]);
    for (int k = 0; k < 3; ++k) {
      const ZEOMathPoint &start = low.corners[k], &end = low.corners[(k + 1) % 3];
      const ZEOMathVector inwards = 1 / start.DistanceTo(end) * (low.up ^ (end - start));
      const double margin = bars.Contains(start, end) ? _gapSize : 0.0;
      stretch.Clip((ends[0] - start) * inwards + margin, way * inwards, _precision);
    }
    const ZEOMathPoint start = ends[0] + stretch.from * way, end = ends[0] + stretch.to * way;
    Add({start, end, end - _gapSize * up}, _curtains.widenings);
    Add({start, end - _gapSize * up, start - _gapSize * up}, _curtains.widenings);
  }

  // Curtains that lie on each other face the same way, whatever edges they hang from.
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
  const double _precision;  // with which curtains are found
  Curtains& _curtains;
  ZEOBoxTree _tree;
  std::vector<Surface> _surfaces;  // of the part, in the order of the tree
  // The bar, and what hangs from it.
  ZEOMathPoint _start;
  ZEOMathVector _way;  // of length 1
  double _length = 0.0;
  std::vector<Strip> _strips;
};

}  // namespace

Curtains HangCurtains(std::span<const ZEOPolyBody* const> bodies, double gapSize, double resolution) {
  const Arrangement::NearEdgeFinder finder(bodies);
  std::map<int, Bars> bars;  // by part
  std::unordered_set<const void*> inPlane;
  for (const auto& edge : finder.GetEdges()) {
    if (IsInPlane(*edge.cell)) {
      inPlane.insert(&edge);
      continue;
    }
    for (std::size_t k = 1; k < edge.points.size(); ++k) bars[edge.shell].Add(edge.points[k - 1], edge.points[k]);
  }
  ZEOMapOfPtrToInt orientations;  // of faces
  for (const ZEOPolyBody* body : bodies) {
    const Checks::FaceSides sides(*body);
    for (int i = 1; i <= body->GetNbFaces(); ++i) {
      orientations.Insert(body->GetFace(i), sides.GetOrientation(body->GetFace(i)->GetCellTag()));
    }
  }

  Curtains curtains;
  std::map<int, Part> parts;
  for (const auto& [number, faces] : finder.GetShells()) {
    parts.try_emplace(number, GetSurfaces(faces, orientations), gapSize, 0.001 * resolution, curtains);
  }
  std::set<std::pair<int, int>> gaps;  // between two parts
  for (auto& [number, part] : parts) {
    for (const auto* edge : finder.FindNear(number, gapSize)) {
      if (inPlane.contains(edge)) continue;
      const std::size_t before = curtains.ends.size();
      const std::vector<ZEOMathPoint>& points = edge->points;
      for (std::size_t k = 1; k < points.size(); ++k) part.HangEnds(points[k - 1], points[k], bars.at(edge->shell));
      if (curtains.ends.size() > before && edge->shell != 0) gaps.insert(std::minmax(number, edge->shell));
    }
  }
  for (const auto& [one, other] : gaps) {
    // Perpendiculars onto large triangles leave no cracks.
    const bool isFiner = parts.at(one).GetSize() > parts.at(other).GetSize();
    const int high = isFiner ? one : other, low = isFiner ? other : one;
    parts.at(high).HangWidenings(parts.at(low), bars[low]);
  }
  return curtains;
}
