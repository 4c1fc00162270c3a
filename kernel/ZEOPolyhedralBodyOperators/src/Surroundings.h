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

// The surfaces around openings, triangle by triangle: how they hang together, and what is near to a place.
class Surroundings {
 public:
  using Triangle = std::array<ZEOMathPoint, 3>;

  // A side of a triangle, from the vertex `from` to the vertex `to`; the tip is the third corner.
  struct Use {
    int from, to;
    int triangle;
    int corner;  // of the triangle, where it starts

    std::pair<int, int> GetBar() const { return std::minmax(from, to); }
  };

  // The surfaces stand in the order of their tree.
  Surroundings(std::span<const Triangle> surfaces, const ZEOBoxTree& tree, double resolution);

  // Calls visit(uses) with the sides of triangles at each bar.
  template <class Visit>
  void ForEachBar(Visit&& visit) const {
    int nbDone = 0;
    for (auto first = _uses.begin(); first != _uses.end();) {
      if (nbDone++ % Many == 0) ZEOBarOfRun::Ask();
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

  // Numbers below the count, the same for triangles of one flat surface; of one that may be folded by the resolution;
  // of one that may be round.
  int GetFlat(int triangle) const { return _flatOf[triangle]; }
  int GetFacet(int triangle) const { return _facetOf[triangle]; }
  int GetSmooth(int triangle) const { return _smoothOf[triangle]; }
  // Whether a round surface goes on over the bar.
  bool IsSmooth(std::span<const Use> uses) const;
  // Whether such a surface ends at the vertex.
  bool IsAtEnd(int vertex) const { return _isAtEnd[vertex] != 0; }

  const ZEOMathPoint& GetCorner(const Use& use, int step) const {
    return _surfaces[use.triangle][(use.corner + step) % 3];
  }
  ZEOMathPoint GetMiddle(const Use& use) const {
    return GetCorner(use, 0) + 0.5 * (GetCorner(use, 1) - GetCorner(use, 0));
  }
  // A little outside of the surface.
  ZEOMathPoint GetPlaceBeside(const Use& use) const;

  // Whether a surface meets the way from one place to the other.
  bool IsMeeting(const ZEOMathPoint& start, const ZEOMathPoint& end) const;
  // How far it is to the next surface; 0 on one, or when there is none so near.
  double GetReach(const ZEOMathPoint& start, const ZEOMathVector& way, double farthest) const;
  // Whether something stands on the end of the surface, or goes on in its plane at the place.
  bool IsBlocked(const ZEOMathPoint& end, const ZEOMathPoint& place, int triangle) const;
  bool IsBlocked(const Use& use) const { return IsBlocked(GetMiddle(use), GetPlaceBeside(use), use.triangle); }
  // Whether a ball at the place would meet one of the smooth surfaces with these triangles.
  bool IsBallMeeting(const ZEOMathPoint& place, double radius, int one, int other) const;
  void Cut(const ZEOMathPlane& plane, const ZEOMathBox& room, PlaneCut& cut) const;

 private:
  static constexpr int Many = 16384;

  void ListUses();

  const double _resolution;
  const ZEOBoxTree& _tree;
  const std::span<const Triangle> _surfaces;
  std::vector<ZEOMathVector> _normals;
  std::vector<Use> _uses;  // by bar
  std::vector<int> _flatOf, _facetOf, _smoothOf;
  std::vector<char> _isAtEnd;  // by vertex
};
