#pragma once

#include <algorithm>
#include <array>
#include <span>
#include <utility>
#include <vector>

#include "ZEOMathStream/ZEOBarOfRun.h"
#include "ZEOMathematics/ZEOMathPoint.h"

class PlaneCut;
class ZEOBoxTree;
class ZEOMathBox;
class ZEOMathPlane;

// The surfaces around openings, triangle by triangle: how they are connected, and what is near a point.
class Surroundings {
 public:
  using Triangle = std::array<ZEOMathPoint, 3>;

  // A side of a triangle, from the vertex `from` to the vertex `to`.
  struct Use {
    int from, to;
    int triangle;
    int corner;  // the corner of the triangle at which the side starts

    std::pair<int, int> GetBar() const { return std::minmax(from, to); }
  };

  // The surfaces have to be in the order of their tree.
  Surroundings(std::span<const Triangle> surfaces, const ZEOBoxTree& tree, double resolution);

  // Calls visit(uses) for each bar, with the sides of triangles there.
  template <class Visit>
  void ForEachBar(Visit&& visit) const {
    int nbDone = 0;
    for (auto first = _uses.begin(); first != _uses.end();) {
      if (nbDone++ % Many == 0) ZEOBarOfRun::CheckForCancel();
      const auto next =
          std::find_if(first, _uses.end(), [&](const Use& use) { return use.GetBar() != first->GetBar(); });
      visit(std::span<const Use>(first, next));
      first = next;
    }
  }

  int GetCount() const { return static_cast<int>(_surfaces.size()); }
  const Triangle& GetTriangle(int triangle) const { return _surfaces[triangle]; }
  const ZEOMathVector& GetNormal(int triangle) const { return _normals[triangle]; }
  double GetSize(int triangle) const;
  double GetHeight(const ZEOMathPoint& point, int triangle) const {
    return (point - _surfaces[triangle][0]) * _normals[triangle];
  }

  // Return numbers below the count that are equal for triangles of the same flat surface; of the same surface that is
  // flat to the resolution; of the same smooth surface, which may be round.
  int GetFlat(int triangle) const { return _flatOf[triangle]; }
  int GetFacet(int triangle) const { return _facetOf[triangle]; }
  int GetSmooth(int triangle) const { return _smoothOf[triangle]; }
  // Returns whether a smooth surface continues over the bar.
  bool IsSmooth(std::span<const Use> uses) const;
  // Returns whether a smooth surface ends at the vertex.
  bool IsAtEnd(int vertex) const { return _isAtEnd[vertex] != 0; }

  const ZEOMathPoint& GetCorner(const Use& use, int step) const {
    return _surfaces[use.triangle][(use.corner + step) % 3];
  }
  ZEOMathPoint GetMiddle(const Use& use) const {
    return GetCorner(use, 0) + 0.5 * (GetCorner(use, 1) - GetCorner(use, 0));
  }
  // Returns both ends of the side, and between them the corners of other surfaces that lie on it, in this order.
  std::vector<ZEOMathPoint> GetCornersOn(const Use& use) const;
  // Returns a point slightly outside the border of the surface.
  ZEOMathPoint GetPlaceBeside(const Use& use) const;

  // Returns whether a surface meets the straight path between two points.
  bool IsMeeting(const ZEOMathPoint& start, const ZEOMathPoint& end) const;
  // Returns the distance to the next surface in a direction. 0 if the start is on one, or if there is none within
  // `farthest`.
  double GetReach(const ZEOMathPoint& start, const ZEOMathVector& way, double farthest) const;
  // Returns whether something stands on the end of the surface, or continues it in its plane at `place`.
  bool IsBlocked(const ZEOMathPoint& end, const ZEOMathPoint& place, int triangle) const;
  bool IsBlocked(const Use& use) const { return IsBlocked(GetMiddle(use), GetPlaceBeside(use), use.triangle); }
  // Returns whether a ball at the point would meet one of the smooth surfaces to which the two triangles belong.
  bool IsBallMeeting(const ZEOMathPoint& place, double radius, int one, int other) const;
  void Cut(const ZEOMathPlane& plane, const ZEOMathBox& room, PlaneCut& cut) const;

 private:
  static constexpr int Many = 16384;

  void ListUses();

  const double _resolution;
  const ZEOBoxTree& _tree;
  const std::span<const Triangle> _surfaces;
  std::vector<ZEOMathVector> _normals;
  std::vector<Use> _uses;  // sorted by bar
  std::vector<int> _flatOf, _facetOf, _smoothOf;
  std::vector<char> _isAtEnd;  // by vertex
};
