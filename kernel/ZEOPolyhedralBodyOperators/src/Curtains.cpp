#include "Curtains.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <map>
#include <unordered_set>

#include "Shells.h"
#include "ZEOPolyhedralInterfaces/ZEOIPolyMesh.h"
#include "ZEOPolyhedralMathematics/ZEOBoxTree.h"
#include "ZEOPolyhedralMathematics/ZEOPolyMathGeoDistanceUtil.h"
#include "ZEOPolyhedralObjects/ZEOPolyBody.h"
#include "ZEOPolyhedralObjects/ZEOPolyBodyIterators.h"
#include "ZEOPolyhedralObjects/ZEOPolySurfaceVertexLine.h"

namespace {

using Triangle = std::array<ZEOMathPoint, 3>;

constexpr double Cosine45 = 0.7;  // a little less, so that octagons count as round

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

// Which ways the bars of a part leave their ends.
class BarEnds {
 public:
  void Add(const ZEOMathPoint& from, const ZEOMathPoint& to) {
    _ways[Key(from)].push_back(to - from);
    _ways[Key(to)].push_back(from - to);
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

// The curtains between bars of other parts and one part.
class Hanging {
 public:
  Hanging(const std::vector<ZEOPolyFace*>& faces, double gapSize, double precision, std::vector<Triangle>& curtains)
      : _gapSize(gapSize), _precision(precision), _curtains(curtains) {
    std::vector<Triangle> triangles;
    std::vector<ZEOMathBox> boxes;
    for (const ZEOPolyFace* face : faces) {
      const ZEOPolyMeshView view = face->GetSurface()->GetMesh()->GetView();
      for (int k = 0; k < view.count; ++k) {
        const auto& [a, b, c] = view.GetVertices(view.GetTriangleId(k));
        triangles.push_back({view.position[a], view.position[b], view.position[c]});
        ZEOMathBox& box = boxes.emplace_back();
        for (const ZEOMathPoint& corner : triangles.back()) box.Add(corner);
      }
    }
    for (const int triangle : _tree.Build(boxes)) _triangles.push_back(triangles[triangle]);
  }

  void Run(const ZEOMathPoint& start, const ZEOMathPoint& end, const BarEnds& ends) {
    _start = start;
    _length = start.DistanceTo(end);
    if (_length <= _precision) return;
    _way = 1 / _length * (end - start);
    FindStrips();
    for (const Strip& strip : _strips) {
      if (strip.GetDepth(strip.from) <= _precision && strip.GetDepth(strip.to) <= _precision) continue;
      Hang(strip, strip.from, strip.to);
      if (strip.from > _precision) {
        GoOn(strip, -1);
      } else if (!ends.GoesOn(start, -_way)) {
        Hang(strip, strip.from - _gapSize, strip.from);
      }
      if (strip.to < _length - _precision) {
        GoOn(strip, 1);
      } else if (!ends.GoesOn(end, _way)) {
        Hang(strip, strip.to, strip.to + _gapSize);
      }
    }
  }

 private:
  // The perpendiculars from a piece of the bar onto a plane of the part.
  struct Strip {
    double from, to;      // along the bar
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
                  [&](int place) { AddStrip(_triangles[place], strips); });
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

  void AddStrip(const Triangle& triangle, std::vector<Strip>& strips) const {
    const ZEOMathVector normal = (triangle[1] - triangle[0]) ^ (triangle[2] - triangle[0]);
    const double size = normal.Norm();
    if (size == 0.0) return;
    Strip strip = {0.0, _length, {}, 0.0, 0.0};
    // Keeps the places with at least 0 of what changes steadily along the bar. The bar may run along a border.
    const auto clip = [&](double atStart, double change) {
      const double atFrom = atStart + change * strip.from, atTo = atStart + change * strip.to;
      if (atFrom >= -_precision && atTo >= -_precision) return;
      if (atFrom <= 0 && atTo <= 0)
        strip.to = strip.from;
      else if (atFrom < 0)
        strip.from = -atStart / change;
      else if (atTo < 0)
        strip.to = -atStart / change;
    };
    for (int k = 0; k < 3; ++k) {
      const ZEOMathVector side = triangle[(k + 1) % 3] - triangle[k];
      const ZEOMathVector inwards = 1 / (size * side.Norm()) * (normal ^ side);
      clip((_start - triangle[k]) * inwards, _way * inwards);
    }
    // The plane may cross the bar elsewhere.
    const double height = (GetHigh((strip.from + strip.to) / 2) - triangle[0]) * normal;
    strip.down = (height > 0 ? -1 : 1) / size * normal;
    strip.depth = (triangle[0] - _start) * strip.down;
    strip.slope = -(_way * strip.down);
    if (std::abs(strip.slope) > Cosine45) return;  // The bar runs into the plane more than along it.
    clip(strip.depth, strip.slope);
    clip(_gapSize - strip.depth, -strip.slope);
    if (strip.to - strip.from > _precision) strips.push_back(strip);
  }

  // What closes the gap where a strip ends amid the bar.
  void GoOn(const Strip& strip, int side) {
    const double place = strip.GetEnd(side);
    const ZEOMathPoint high = GetHigh(place), low = GetLow(strip, place);
    const bool isRound = IsRoundAt(low, strip.down);
    if (const Strip* next = isRound ? FindNext(strip, side) : nullptr) {
      if (side < 0) return;  // The other one has closed it.
      const ZEOMathPoint nextLow = GetLow(*next, next->from);
      Fan(high, low, nextLow);
      if (next->from > place) Add({high, nextLow, GetHigh(next->from)});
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
    Add({high, lastLow, last});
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
    if (nbHalvings == 0 || distance <= _precision || distance > from.DistanceTo(to) / 4) return Add({high, from, to});
    Fan(high, from, low, nbHalvings - 1);
    Fan(high, low, to, nbHalvings - 1);
  }

  ZEOMathPoint FindNearest(const ZEOMathPoint& point) const {
    ZEOMathPoint nearest = point;
    double square = std::numeric_limits<double>::max();
    _tree.FindSmallest(
        square, [&](const ZEOMathBox& box) { return box.SquareDistanceTo(point); },
        [&](int place) {
          const auto& [a, b, c] = _triangles[place];
          double weights[3];
          const double own =
              ZEOPolyMathGeoDistanceUtil::SqDistanceMin_PointTriangle(point, _triangles[place].data(), weights);
          if (own >= square) return;
          square = own;
          nearest = a + (weights[1] * (b - a) + weights[2] * (c - a));
        });
    return nearest;
  }

  // Whether the part has another plane there that hardly turns away from the first.
  bool IsRoundAt(const ZEOMathPoint& low, const ZEOMathVector& down) const {
    bool isRound = false;
    const double limit = _precision * _precision;
    _tree.ForEach([&](const ZEOMathBox& box) { return !isRound && box.SquareDistanceTo(low) <= limit; },
                  [&](int place) {
                    const auto& [a, b, c] = _triangles[place];
                    const ZEOMathVector normal = (b - a) ^ (c - a);
                    const double cosine = std::abs(normal * down) / normal.Norm();
                    double weights[3];
                    isRound |= cosine > Cosine45 && cosine < 1 - 1e-12 &&
                               ZEOPolyMathGeoDistanceUtil::SqDistanceMin_PointTriangle(low, _triangles[place].data(),
                                                                                       weights) <= limit;
                  });
    return isRound;
  }

  void Hang(const Strip& strip, double from, double to) {
    Add({GetHigh(from), GetHigh(to), GetLow(strip, to)});
    Add({GetHigh(from), GetLow(strip, to), GetLow(strip, from)});
  }

  // Curtains that lie on each other face the same way, whatever edges they hang from.
  void Add(const Triangle& triangle) {
    const auto& [a, b, c] = triangle;
    const double longest = std::max({a.DistanceTo(b), b.DistanceTo(c), c.DistanceTo(a)});
    const ZEOMathVector normal = (b - a) ^ (c - a);
    if (normal.Norm() <= _precision * longest) return;
    const double size[] = {normal.GetX(), normal.GetY(), normal.GetZ()};
    const bool isForwards = *std::ranges::max_element(size, {}, [](double x) { return std::abs(x); }) > 0;
    _curtains.push_back(isForwards ? triangle : Triangle{a, c, b});
  }

  const double _gapSize;
  const double _precision;  // with which the ends of curtains are found
  std::vector<Triangle>& _curtains;
  ZEOBoxTree _tree;
  std::vector<Triangle> _triangles;  // of the part, in the order of the tree
  // The bar, and what hangs from it.
  ZEOMathPoint _start;
  ZEOMathVector _way;  // of length 1
  double _length = 0.0;
  std::vector<Strip> _strips;
};

}  // namespace

std::vector<Triangle> HangCurtains(std::span<const ZEOPolyBody* const> bodies, double gapSize, double resolution) {
  const Arrangement::NearEdgeFinder finder(bodies);
  std::map<int, BarEnds> ends;  // by part
  std::unordered_set<const void*> inPlane;
  for (const auto& edge : finder.GetEdges()) {
    if (IsInPlane(*edge.cell)) {
      inPlane.insert(&edge);
      continue;
    }
    for (std::size_t k = 1; k < edge.points.size(); ++k) ends[edge.shell].Add(edge.points[k - 1], edge.points[k]);
  }

  std::vector<Triangle> curtains;
  for (const auto& [number, faces] : finder.GetShells()) {
    const auto near = finder.FindNear(number, gapSize);
    if (near.empty()) continue;
    Hanging hanging(faces, gapSize, 0.001 * resolution, curtains);
    for (const auto* edge : near) {
      if (inPlane.contains(edge)) continue;
      const std::vector<ZEOMathPoint>& points = edge->points;
      for (std::size_t k = 1; k < points.size(); ++k) hanging.Run(points[k - 1], points[k], ends.at(edge->shell));
    }
  }
  return curtains;
}
