#include "Curtains.h"

#include <algorithm>
#include <array>
#include <cmath>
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

class Part {
 public:
  explicit Part(const std::vector<ZEOPolyFace*>& faces) {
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

  // The place nearest to the point, and how far it is. Nothing changes when nothing is nearer than the distance given.
  void FindNearest(const ZEOMathPoint& point, ZEOMathPoint& nearest, double& distance) const {
    double square = distance * distance;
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
    distance = std::sqrt(square);
  }

 private:
  ZEOBoxTree _tree;
  std::vector<Triangle> _triangles;  // in the order of the tree
};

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

// Which ways the edges of a part leave their ends.
class EdgeEnds {
 public:
  void Add(const std::vector<ZEOMathPoint>& edge) {
    const std::size_t count = edge.size();
    _ways[Key(edge[0])].push_back(edge[1] - edge[0]);
    _ways[Key(edge[count - 1])].push_back(edge[count - 2] - edge[count - 1]);
  }

  bool HasEdge(const ZEOMathPoint& end, const ZEOMathVector& way) const {
    const auto found = _ways.find(Key(end));
    return found != _ways.end() && std::ranges::any_of(found->second, [&](const ZEOMathVector& other) {
             return way * other > (1 - 1e-12) * way.Norm() * other.Norm();
           });
  }

  // Whether an edge leaves the end in the plane of the two ways, but along neither side of the first one.
  bool HasTurn(const ZEOMathPoint& end, const ZEOMathVector& way, const ZEOMathVector& inPlane) const {
    const ZEOMathVector normal = way ^ inPlane;
    const auto found = _ways.find(Key(end));
    return found != _ways.end() && std::ranges::any_of(found->second, [&](const ZEOMathVector& other) {
             return std::abs(normal * other) <= 1e-6 * normal.Norm() * other.Norm() &&
                    (way ^ other).Norm() > 1e-6 * way.Norm() * other.Norm();
           });
  }

 private:
  static std::array<double, 3> Key(const ZEOMathPoint& point) { return {point.GetX(), point.GetY(), point.GetZ()}; }

  std::map<std::array<double, 3>, std::vector<ZEOMathVector>> _ways;
};

// The curtains between one edge and one part.
class Hanging {
 public:
  Hanging(const Part& part, double gapSize, double resolution, std::vector<Triangle>& curtains)
      : _part(part), _gapSize(gapSize), _precision(0.01 * resolution), _curtains(curtains) {}

  void Run(const std::vector<ZEOMathPoint>& edge, const EdgeEnds& ends) {
    _edge = &edge;
    _ends = &ends;
    Hook from = Find(edge.front(), 0.0);
    Take(from);
    for (std::size_t rank = 1; rank < edge.size(); ++rank) {
      const Hook to = Find(edge[rank], edge[rank].DistanceTo(edge[rank - 1]));
      Follow(from, to);
      from = to;
    }
    Finish();
  }

 private:
  // A point of the edge with the one below it.
  struct Hook {
    ZEOMathPoint high, low;
    double distance;
    bool isNear;
  };

  // Looks a little farther than gaps are wide.
  Hook Find(const ZEOMathPoint& point, double farther) const {
    Hook hook = {point, point, _gapSize + farther, false};
    _part.FindNearest(point, hook.low, hook.distance);
    hook.isNear = hook.distance <= _gapSize;
    return hook;
  }

  // Takes what lies between two hooks, and the second one. Halves the way until the lower points lie on a line and no
  // groove can hide between them, or the part is too far away for anything in between to be near.
  void Follow(const Hook& from, const Hook& to) {
    const double length = from.high.DistanceTo(to.high);
    const Hook middle = Find(from.high + 0.5 * (to.high - from.high), length);
    const bool isStraight = length <= _gapSize / 2 && from.isNear && middle.isNear && to.isNear &&
                            (IsOnLine(from, middle, to) || IsAsNearOnLine(from, middle, to));
    const bool isFar = !from.isNear && !to.isNear && middle.distance > _gapSize + length / 2;
    if (isStraight || isFar || length <= _precision) return Take(to);
    Follow(from, middle);
    Follow(middle, to);
  }

  bool IsOnLine(const Hook& from, const Hook& middle, const Hook& to) const {
    const double share = (middle.high - from.high).Norm() / (to.high - from.high).Norm();
    return middle.low.DistanceTo(from.low + share * (to.low - from.low)) <= _precision;
  }

  // Where two places of the part are equally near all along the edge, as around a pin in a hole, rounding chooses one.
  // Then what lies between the lower points is as near as the one in the middle.
  bool IsAsNearOnLine(const Hook& from, const Hook& middle, const Hook& to) const {
    const ZEOMathPoint low = from.low + 0.5 * (to.low - from.low);
    if (std::abs(low.DistanceTo(middle.high) - middle.distance) > 1e-4 * _precision) return false;
    ZEOMathPoint onPart;
    double distance = _precision;
    _part.FindNearest(low, onPart, distance);
    return distance < _precision / 2;
  }

  void Take(const Hook& hook) {
    if (!hook.isNear) return Finish();
    if (!_hooks.empty()) {
      const Hook& last = _hooks.back();
      const double step = last.high.DistanceTo(hook.high);
      if (last.low.DistanceTo(hook.low) > 4 * step + _precision) {
        return Jump(hook.low);
      }
      if (step <= _precision) {  // A strip between them would be too thin, and without it there would be a gap.
        if (_hooks.size() > 1) _hooks.back() = hook;
        return;
      }
    }
    const std::size_t count = _hooks.size();
    const auto isBent = [&] {
      const ZEOMathVector one = _hooks[count - 1].high - _hooks[count - 2].high,
                          two = hook.high - _hooks[count - 1].high;
      return (one ^ two).Norm() > 1e-9 * one.Norm() * two.Norm();
    };
    if (count > 1 && !isBent() && IsOnLine(_hooks[count - 2], _hooks[count - 1], hook)) _hooks.pop_back();
    _hooks.push_back(hook);
  }

  // Another place of the part becomes the nearest one. Between the two the part has a groove or a corner, which the
  // curtain closes down to its ground.
  void Jump(const ZEOMathPoint& low) {
    const Hook last = _hooks.back();
    if (_hooks.size() == 1) _hooks.clear();
    _hooks.push_back({last.high, low, last.distance, true});
    if (_hooks.size() == 1) return;
    const ZEOMathVector down = (last.low - last.high) + (low - last.high);
    if (down.Norm() <= _precision) return;
    const ZEOMathVector deeper = _gapSize / down.Norm() * down;
    Add({last.low, low, low + deeper});
    Add({last.low, low + deeper, last.low + deeper});
  }

  void Finish() {
    while (_hooks.size() > 1 && _hooks.back().high == _hooks[_hooks.size() - 2].high) _hooks.pop_back();
    if (_hooks.size() > 1 && !IsBeside()) {
      const bool isClosed = _hooks.front().high.DistanceTo(_hooks.back().high) <= _precision;
      for (int end = 0; end < 2 && !isClosed; ++end) {
        GoOn();
        std::ranges::reverse(_hooks);
      }
      for (std::size_t k = 1; k < _hooks.size(); ++k) {
        const Hook &from = _hooks[k - 1], &to = _hooks[k];
        Add({from.high, to.high, to.low});
        Add({from.high, to.low, from.low});
      }
    }
    _hooks.clear();
  }

  // Whether the edge ends before it comes over the part, so that one corner of it is the nearest all along, and turns
  // off there in the same plane: then the curtains of the other edge close that.
  bool IsBeside() const {
    if (_hooks.size() != 2 || _hooks[0].low.DistanceTo(_hooks[1].low) > _precision) return false;
    const auto isBefore = [&](const Hook& end, const ZEOMathVector& ahead) {
      const ZEOMathVector down = end.low - end.high;
      return (end.high == _edge->front() || end.high == _edge->back()) && down * ahead > _precision * ahead.Norm() &&
             !_ends->HasEdge(end.high, ahead) && _ends->HasTurn(end.high, ahead, down);
    };
    const ZEOMathVector way = _hooks[1].high - _hooks[0].high;
    return isBefore(_hooks[1], way) || isBefore(_hooks[0], -way);
  }

  void GoOn() {
    const Hook from = _hooks[_hooks.size() - 2], to = _hooks.back();
    if (_ends->HasEdge(to.high, to.high - from.high)) return;  // Its curtain goes on from here.
    const ZEOMathVector way = to.high - from.high, step = _gapSize / way.Norm() * way;
    _hooks.push_back({to.high + step, to.low + step, to.distance, true});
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

  const Part& _part;
  const double _gapSize;
  const double _precision;  // with which the ends of curtains are found
  std::vector<Triangle>& _curtains;
  const std::vector<ZEOMathPoint>* _edge = nullptr;
  const EdgeEnds* _ends = nullptr;  // of the part that has the edge
  std::vector<Hook> _hooks;         // of the curtain that is being made
};

}  // namespace

std::vector<Triangle> HangCurtains(const ZEOPolyBody& body, double gapSize, double resolution) {
  const Arrangement::NearEdgeFinder finder(body);
  std::map<int, EdgeEnds> ends;  // by part
  std::unordered_set<const void*> inPlane;
  for (const auto& edge : finder.GetEdges()) {
    if (IsInPlane(*edge.cell)) {
      inPlane.insert(&edge);
    } else {
      ends[edge.shell].Add(edge.points);
    }
  }

  std::vector<Triangle> curtains;
  for (const auto& [number, faces] : finder.GetShells()) {
    const auto near = finder.FindNear(number, gapSize);
    if (near.empty()) continue;
    const Part part(faces);
    Hanging hanging(part, gapSize, resolution, curtains);
    for (const auto* edge : near) {
      if (!inPlane.contains(edge)) hanging.Run(edge->points, ends.at(edge->shell));
    }
  }
  return curtains;
}
