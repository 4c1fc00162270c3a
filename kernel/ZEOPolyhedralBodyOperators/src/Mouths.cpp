#include "Mouths.h"

#include <algorithm>
#include <cmath>
#include <map>
#include <set>
#include <tuple>
#include <utility>

#include "WQ2CLAMP/ZEODisjointSets.h"
#include "ZEOMathStream/ZEOBarOfRun.h"
#include "ZEOMathematics/ZEOMathBox.h"
#include "ZEOMathematics/ZEOMathPlane.h"
#include "ZEOPolygonalTools/ZEOPolyArrangement2D.h"
#include "ZEOPolygonalTools/ZEOPolyPolygon2D.h"
#include "ZEOPolygonalTools/ZEOPolyPolygonTools2D.h"
#include "ZEOPolygonalTools/ZEOPolyTriangulateOper2D.h"
#include "ZEOPolyhedralMathematics/ZEOBoxTree.h"
#include "ZEOPolyhedralMathematics/ZEOHTable.h"
#include "ZEOPolyhedralMathematics/ZEOPolyExactArithmetic.h"
#include "ZEOPolyhedralMathematics/ZEOPolyMathGeoDistanceUtil.h"

namespace {

using Triangle = std::array<ZEOMathPoint, 3>;

ZEOMathVector GetNormal(const Triangle& corners) {
  return ZEOMathDirection((corners[1] - corners[0]) ^ (corners[2] - corners[0]));
}

// Where a plane cuts the surfaces, and what is between these lines.
class PlaneCut {
 public:
  PlaneCut(const ZEOMathPlane& plane, double resolution) : _plane(plane), _resolution(resolution) {}

  void Add(const Triangle& corners) {
    double height[3];
    for (int k = 0; k < 3; ++k) {
      height[k] = _plane.GetSignedDistance(corners[k]);
      if (std::abs(height[k]) <= _resolution) height[k] = 0.0;
    }
    std::vector<const ZEOMathPoint*> inPlane;
    std::vector<ZEOMathPoint> crossings;
    for (int k = 0; k < 3; ++k) {
      const int next = (k + 1) % 3;
      if (height[k] == 0.0 && height[next] == 0.0) AddBar(corners[k], corners[next]);
      if (height[k] == 0.0) inPlane.push_back(&corners[k]);
      if (height[k] * height[next] >= 0.0) continue;
      const int low = height[k] < 0 ? k : next, high = height[k] < 0 ? next : k;  // the same for both at the bar
      crossings.push_back(corners[low] + height[low] / (height[low] - height[high]) * (corners[high] - corners[low]));
    }
    if (crossings.size() == 2) AddBar(crossings[0], crossings[1]);
    if (crossings.size() == 1 && inPlane.size() == 1) AddBar(crossings[0], *inPlane[0]);
  }

  struct Place {
    ZEOMathPoint point;
    bool isBesideSheet, isWide;
  };
  // What is around the places, each region once. Without those that are open.
  std::vector<Mouth> FillAround(const std::vector<Place>& places) {
    ZEOPolyPolygonOverlayOptions2D options;
    options.SetOverlayingTolerance(_resolution);
    const ZEOPolyArrangement2D arrangement(options);
    std::vector<Mouth> regions;
    if (arrangement.Run(_polygon) < 0 || arrangement.BuildFaces(_polygon) < 0) return regions;

    std::vector<ZEOPolyFace2D*> faces;
    std::vector<std::pair<ZEOPolyFace2D*, const Place*>> found;
    std::vector<ZEOMathBox> boxes;
    for (ZEOPolyFace2D& face : _polygon.GetFaces()) {
      if (face.isHole) continue;
      ZEOMathBox box;
      VisitBars(face, [&](const ZEOMathPoint2D& from, const ZEOMathPoint2D&) {
        box.Add({from.GetX(), from.GetY(), 0});
      });
      faces.push_back(&face);
      boxes.push_back(box);
    }
    ZEOBoxTree tree;
    const std::vector<int> order = tree.Build(boxes);
    std::vector<char> isFound(faces.size());
    for (const Place& place : places) {
      const ZEOMathPoint2D inPlane = _plane.Project(place.point);
      tree.ForEach(
          [&](const ZEOMathBox& box) {
            return box.IsContaining({inPlane.GetX(), inPlane.GetY(), 0}) != 0;
          },
          [&](int rank) {
            const int face = order[rank];
            if (isFound[face] || !IsInside(*faces[face], inPlane)) return;
            isFound[face] = true;
            found.emplace_back(faces[face], &place);
          });
    }
    for (const auto& [face, place] : found) regions.push_back({Fill(*face), place->isBesideSheet, place->isWide});
    return regions;
  }

 private:
  void AddBar(const ZEOMathPoint& from, const ZEOMathPoint& to) {
    ZEOPolyVertex2D *start = nullptr, *end = nullptr;
    ZEOPolyBar2D* bar = nullptr;
    _polygon.AddVertex(_plane.Project(from), start);
    _polygon.AddVertex(_plane.Project(to), end);
    _polygon.AddBar(start, end, bar);
  }

  template <class Visit>
  static void VisitBars(const ZEOPolyFace2D& face, Visit&& visit) {
    for (const ZEOPolyLoop2D* loop = face.first; loop; loop = loop->next) {
      const ZEOPolyHalfBar2D* bar = loop->first;
      do {
        visit(bar->start->position, bar->GetEnd()->position);
        bar = bar->next;
      } while (bar && bar != loop->first);
    }
  }

  static bool IsInside(const ZEOPolyFace2D& face, const ZEOMathPoint2D& place) {
    const ZEOPolyExactArithmetic arithmetic(2);
    bool isInside = false;
    VisitBars(face, [&](const ZEOMathPoint2D& from, const ZEOMathPoint2D& to) {
      if ((from.GetY() > place.GetY()) == (to.GetY() > place.GetY())) return;
      const bool isLeft = arithmetic.Orient2D(from, to, place) > 0;
      if (isLeft == (to.GetY() > from.GetY())) isInside = !isInside;
    });
    return isInside;
  }

  std::vector<Triangle> Fill(ZEOPolyFace2D& face) {
    std::vector<Triangle> triangles;
    ZEORawCollPV parts;
    if (_triangulate.Run(_polygon, &parts, &face) < 0) return triangles;
    if (parts.Size() == 0) parts.Append(&face);
    for (void* part : parts) {
      ZEOPolyVertex2D* corners[3];
      if (ZEOPolyPolygonTools2D::GetTriangularFace(static_cast<ZEOPolyFace2D*>(part), corners[0], corners[1],
                                                   corners[2]) < 0) {
        continue;
      }
      Triangle triangle;
      for (int k = 0; k < 3; ++k) {
        _plane.EvalPoint(corners[k]->position.GetX(), corners[k]->position.GetY(), triangle[k]);
      }
      triangles.push_back(triangle);
    }
    return triangles;
  }

  const ZEOMathPlane _plane;
  const double _resolution;
  ZEOPolyPolygon2D _polygon;
  ZEOPolyTriangulateOper2D _triangulate{ZEOPolyExactArithmetic(2), nullptr};
};

class MouthFinder {
 public:
  MouthFinder(std::span<const Triangle> surfaces, const ZEOBoxTree& tree, double radius, double resolution)
      : _radius(radius),
        _resolution(resolution),
        _tree(tree),
        _surfaces(surfaces),
        _flats(static_cast<int>(surfaces.size())),
        _boxOfFlat(surfaces.size()) {
    ListUses();
    ForEachBar([&](std::span<const Use> uses) { JoinFlats(uses); });
    for (int surface = 0; surface < std::ssize(_surfaces); ++surface) {
      for (const ZEOMathPoint& corner : _surfaces[surface]) _boxOfFlat[_flats.Find(surface)].Add(corner);
    }
    ForEachBar([&](std::span<const Use> uses) { FindOpenings(uses); });
  }

  std::vector<Mouth> Run() {
    std::vector<Mouth> mouths;
    for (auto& [key, openings] : _openings) {
      ZEOBarOfRun::Ask();
      // An opening is as wide as where it is narrowest.
      std::ranges::stable_partition(openings.places, [](const PlaneCut::Place& place) { return !place.isWide; });
      ZEOMathBox room = openings.box;
      room.Inflate(WidestOpening * _radius);
      const ZEOMathPlane plane(openings.surface[0], GetNormal(openings.surface));
      PlaneCut cut(plane, _resolution);
      _tree.ForEach([&](const ZEOMathBox& box) { return box.IsIntersecting(room) && IsCrossing(plane, box); },
                    [&](int surface) { cut.Add(_surfaces[surface]); });
      for (Mouth& mouth : cut.FillAround(openings.places)) mouths.push_back(std::move(mouth));
    }
    return mouths;
  }

 private:
  static constexpr int Many = 16384;
  static constexpr double WidestMouth = 1.98, WidestOpening = 2.5;  // in radii

  // A side of a triangle, from the vertex `from` to the vertex `to`; the tip is the third corner.
  struct Use {
    int from, to;
    int triangle;
    int corner;  // of the triangle, where it starts

    std::pair<int, int> GetBar() const { return std::minmax(from, to); }
  };
  // All in one plane, by places a little beside the surfaces.
  struct Openings {
    Triangle surface;
    std::vector<PlaneCut::Place> places;
    ZEOMathBox box;  // of the ends of surfaces beside them
  };
  using PlaneKey = std::array<long long, 4>;

  void ListUses() {
    ZEOMapOf3DoublesToInt vertices;
    int nbVertices = 0;
    const auto getVertex = [&](const ZEOMathPoint& point) {
      int vertex = 0;
      if (vertices.Locate(point.GetX(), point.GetY(), point.GetZ(), vertex)) return vertex;
      vertices.Insert(point.GetX(), point.GetY(), point.GetZ(), ++nbVertices);
      return nbVertices;
    };
    for (int triangle = 0; triangle < std::ssize(_surfaces); ++triangle) {
      if (triangle % Many == 0) ZEOBarOfRun::Ask();
      const Triangle& corners = _surfaces[triangle];
      const int vertex[] = {getVertex(corners[0]), getVertex(corners[1]), getVertex(corners[2])};
      for (int k = 0; k < 3; ++k) _uses.push_back({vertex[k], vertex[(k + 1) % 3], triangle, k});
    }
    ZEOBarOfRun::Ask();
    std::ranges::sort(_uses, {}, [](const Use& use) { return std::tuple(use.GetBar(), use.triangle); });
  }

  template <class Visit>
  void ForEachBar(Visit&& visit) {
    int nbDone = 0;
    for (auto first = _uses.begin(); first != _uses.end();) {
      if (nbDone++ % Many == 0) ZEOBarOfRun::Ask();
      const auto next =
          std::find_if(first, _uses.end(), [&](const Use& use) { return use.GetBar() != first->GetBar(); });
      visit(std::span<const Use>(first, next));
      first = next;
    }
  }

  const ZEOMathPoint& GetCorner(const Use& use, int step) const {
    return _surfaces[use.triangle][(use.corner + step) % 3];
  }
  double GetHeight(const ZEOMathPoint& point, const Triangle& surface) const {
    return (point - surface[0]) * GetNormal(surface);
  }

  void JoinFlats(std::span<const Use> uses) {
    constexpr double Parallel = 1 - 1e-10;
    for (std::size_t i = 0; i < uses.size(); ++i) {
      for (std::size_t j = i + 1; j < uses.size(); ++j) {
        if (uses[i].from == uses[j].from) continue;  // They face different ways, or lie on each other.
        const Triangle &one = _surfaces[uses[i].triangle], &other = _surfaces[uses[j].triangle];
        if (GetNormal(one) * GetNormal(other) > Parallel) _flats.Join(uses[i].triangle, uses[j].triangle);
      }
    }
  }

  // Where a flat surface ends, and what goes on from there, if anything, leads away from its front. Round surfaces have
  // many small triangles: these count for nothing.
  void FindOpenings(std::span<const Use> uses) {
    for (const Use& use : uses) {
      const Triangle& surface = _surfaces[use.triangle];
      const ZEOMathBox& box = _boxOfFlat[_flats.Find(use.triangle)];
      if (box.GetLow().DistanceTo(box.GetHigh()) < _radius) continue;
      const bool isEnd = std::ranges::all_of(uses, [&](const Use& other) {
        return &other == &use || (_flats.Find(other.triangle) != _flats.Find(use.triangle) &&
                                  GetHeight(GetCorner(other, 2), surface) < -_resolution);
      });
      if (isEnd) AddOpening(GetCorner(use, 0), GetCorner(use, 1), surface, uses.size() == 1);
    }
  }

  void AddOpening(const ZEOMathPoint& from, const ZEOMathPoint& to, const Triangle& surface, bool isSheet) {
    const ZEOMathVector normal = GetNormal(surface);
    const ZEOMathDirection outwards((to - from) ^ normal);
    const ZEOMathPoint middle = from + 0.5 * (to - from), place = middle + 3 * _resolution * outwards;
    if (!IsMeeting(place, middle + WidestOpening * _radius * outwards) || IsBlocked(middle, place, surface)) return;
    const bool isWide = !IsMeeting(place, middle + WidestMouth * _radius * outwards);
    const double offset = (from - ZEOMathPoint(0, 0, 0)) * normal;
    const auto round = [](double value, double step) { return std::llround(value / step); };
    const PlaneKey key = {round(normal.GetX(), 1e-6), round(normal.GetY(), 1e-6), round(normal.GetZ(), 1e-6),
                          round(offset, 10 * _resolution)};
    Openings& openings = _openings.try_emplace(key, Openings{surface, {}, {}}).first->second;
    openings.places.push_back({place, isSheet, isWide});
    openings.box.Add(ZEOMathBox(from, to));
  }

  bool IsMeeting(const ZEOMathPoint& start, const ZEOMathPoint& end) const {
    bool isMeeting = false;
    const ZEOMathBox way(start, end);
    _tree.ForEach([&](const ZEOMathBox& box) { return !isMeeting && box.IsIntersecting(way, _resolution); },
                  [&](int surface) {
                    const auto& [a, b, c] = _surfaces[surface];
                    isMeeting = isMeeting || ZEOPolyMathGeoDistanceUtil::SqDistanceMin_SegmentTriangle(
                                                 start, end, a, b, c, 0, 0) <= _resolution * _resolution;
                  });
    return isMeeting;
  }

  // By something that stands on the end of the surface, or goes on in its plane.
  bool IsBlocked(const ZEOMathPoint& end, const ZEOMathPoint& place, const Triangle& surface) const {
    bool isBlocked = false;
    const double limit = _resolution * _resolution;
    _tree.ForEach([&](const ZEOMathBox& box) { return !isBlocked && box.IsContaining(end, 4 * _resolution); },
                  [&](int other) {
                    const Triangle& corners = _surfaces[other];
                    const auto isOn = [&](const ZEOMathPoint& point) {
                      double weights[3];
                      return ZEOPolyMathGeoDistanceUtil::SqDistanceMin_PointTriangle(point, corners.data(), weights) <=
                             limit;
                    };
                    const bool standsUp = std::ranges::any_of(
                        corners, [&](const ZEOMathPoint& corner) { return GetHeight(corner, surface) > _resolution; });
                    isBlocked = isBlocked || isOn(place) || (standsUp && isOn(end));
                  });
    return isBlocked;
  }

  bool IsCrossing(const ZEOMathPlane& plane, const ZEOMathBox& box) const {
    const ZEOMathPoint middle = box.GetLow() + 0.5 * (box.GetHigh() - box.GetLow());
    double reach = _resolution;
    for (int i = 0; i < 3; ++i) reach += std::abs(plane.GetNormal().GetCoord(i)) * box.GetSize(i) / 2;
    return std::abs(plane.GetSignedDistance(middle)) <= reach;
  }

  const double _radius, _resolution;
  const ZEOBoxTree& _tree;
  const std::span<const Triangle> _surfaces;  // in the order of the tree
  std::vector<Use> _uses;                     // by bar
  ZEODisjointSets _flats;                     // of triangles
  std::vector<ZEOMathBox> _boxOfFlat;
  std::map<PlaneKey, Openings> _openings;
};

}  // namespace

std::vector<Mouth> FindMouths(std::span<const Triangle> surfaces, const ZEOBoxTree& tree, double radius,
                              double resolution) {
  return MouthFinder(surfaces, tree, radius, resolution).Run();
}
