#pragma once

#include <array>
#include <vector>

#include "Mouths.h"
#include "ZEOMathematics/ZEOMathBox.h"
#include "ZEOMathematics/ZEOMathPoint.h"
#include "ZEOPolyhedralMathematics/ZEOBoxTree.h"
#include "ZEOPolyhedralMathematics/ZEOPolyDelaunay3D.h"

// Closes the openings of surfaces through which a ball can't pass.
//
// The ball rolls around the surfaces from outside, in a Delaunay triangulation of their vertices: its centre goes from
// the centre of one cell's sphere straight to that of the next, as long as neither vertices nor surfaces are in the
// way. Where a surface is nearer than the vertices tell, its triangle is halved, and the ball tries again. The sides of
// cells at which it stops, and which are no part of a surface, are caps: they close off what it can't reach. Openings
// beside flat surfaces have mouths in their place, flush with the surface, which also stand where the ball doesn't get
// to them.
class SurfaceClosure {
 public:
  using Triangle = std::array<ZEOMathPoint, 3>;
  // Of a straight line.
  struct Stretch {
    double from, to;

    // Keeps the places with at least 0 of what changes steadily along the line.
    void Clip(double atStart, double change) {
      if (atStart + change * from < 0) from = change > 0 ? -atStart / change : to;
      if (atStart + change * to < 0) to = change < 0 ? -atStart / change : from;
    }
  };

  // What lies nearer than the resolution to a surface is on it. Without hoods caps close what is open around corners.
  SurfaceClosure(const std::vector<Triangle>& surfaces, double diameter, double resolution, bool hasHoods);

  // No when it would take too many points.
  bool Run();
  const std::vector<Triangle>& GetCaps() const { return _caps; }
  const std::vector<Triangle>& GetMouths() const { return _mouths; }
  // Mouths around corners.
  const std::vector<Triangle>& GetHoods() const { return _hoods; }
  // The room that the ball can't reach, matter and cavities.
  struct Enclosed {
    double volume = 0.0, area = 0.0;
  };
  const Enclosed& GetEnclosed() const { return _enclosed; }

 private:
  // A surface, or a part of one.
  struct SurfacePart {
    Triangle corners;
    int surface;
    int half = 0;  // the first of its two halves, which stand side by side; 0 none
  };
  enum Way { Free, Closed, Unclear };
  // Whether the ball passes a side, as long as both cells are those that were born then.
  struct Answer {
    int births[2] = {-1, -1};
    bool passes = false;
  };
  // Of the sphere of a cell.
  struct Centre {
    int birth = -1;
    ZEOMathPoint place;
  };

  // Of the ball in an opening.
  enum class Fit { Narrow, Tight, Wide };
  struct Opening {
    Mouth mouth;
    Fit fit;
  };

  static ZEOMathBox GetRoom(const std::vector<Triangle>& surfaces);

  bool Roll();
  void Flood();
  bool Passes(int cell, int side);
  Way TryWay(int cell, int side);
  Stretch GetStretchInRoom(const ZEOMathPoint& origin, const ZEOMathVector& axis, Stretch stretch) const;
  // All sides of a cell are wound alike, seen from within.
  Triangle GetSide(int cell, int side) const;
  const ZEOMathPoint& GetCentre(int cell);

  int FindSurface(const ZEOMathPoint& point, double limit) const;
  bool IsOnSurface(const Triangle& side) const;
  bool IsCovered(const Triangle& side) const;
  bool MarkAtOpening(const ZEOMathPoint& start, const ZEOMathPoint& end);
  bool MarkToHalve(int surface, const ZEOMathPoint& point, double length);
  bool HalvePieces();

  void FindOpenings();
  std::vector<char> FindSurfacesOutside() const;
  void CollectCaps();
  void CollectMouths();
  Fit GetFit(const Mouth& opening) const;
  bool IsReached(const ZEOMathPoint& place);
  bool IsReachedBeside(const std::vector<Triangle>& mouth, double distance);
  double GetVolume(int cell) const;

  const ZEOMathBox _room;
  const double _radius, _resolution;
  const bool _hasHoods;
  double _fineness = 1.0;  // in radii, how long the bars may stay on which the ball rests
  const int _nbSurfaces;
  ZEOPolyDelaunay3D _cells;
  std::vector<std::pair<int, int>> _vertices;  // with the surface on which each lies
  std::vector<SurfacePart> _pieces;            // the surfaces first, in the order of the tree
  ZEOBoxTree _tree;

  std::vector<std::array<Answer, 4>> _answers;  // by cell and side
  std::vector<Centre> _centres;                 // by cell
  std::vector<char> _isReached;                 // by cell
  std::vector<char> _isMarked;                  // by piece
  std::vector<int> _toHalve;
  std::vector<Opening> _openings;  // beside flat surfaces
  std::vector<Triangle> _caps, _mouths, _hoods;
  ZEOBoxTree _treeOfMouths;
  std::vector<Triangle> _mouthsInTree;  // with hoods, in the order of the tree
  Enclosed _enclosed;
};
