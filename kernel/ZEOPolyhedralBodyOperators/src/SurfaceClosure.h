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
// The ball rolls around the surfaces from outside, in a Delaunay triangulation of their vertices. Its centre moves from
// the circumcentre of one cell straight to that of the next, as long as neither vertices nor surfaces are in the way.
// If a surface is nearer than its vertices show, its triangle is halved, and the ball tries again. The ball stops at
// sides of cells; those that aren't part of a surface are caps, which close off what the ball can't reach. Openings
// beside flat surfaces are closed by mouths instead, flush with the surface. These are also made where the ball doesn't
// get to them.
class SurfaceClosure {
 public:
  using Triangle = std::array<ZEOMathPoint, 3>;
  // An interval on a straight line.
  struct Stretch {
    double from, to;

    // Keeps the positions at which a linear function is at least 0, given its value at the start of the line and its
    // change along it.
    void Clip(double atStart, double change) {
      if (atStart + change * from < 0) from = change > 0 ? -atStart / change : to;
      if (atStart + change * to < 0) to = change < 0 ? -atStart / change : from;
    }
  };

  // Points that are nearer to a surface than the resolution lie on it. Without `hasHoods`, openings around corners are
  // closed by caps.
  SurfaceClosure(const std::vector<Triangle>& surfaces, double diameter, double resolution, bool hasHoods);

  // Returns false if it would take too many points.
  bool Run();
  const std::vector<Triangle>& GetCaps() const { return _caps; }
  const std::vector<Mouth>& GetMouths() const { return _mouths; }  // with hoods
  // Everything that the ball can't reach: matter and cavities.
  struct Enclosed {
    double volume = 0.0, area = 0.0;
  };
  const Enclosed& GetEnclosed() const { return _enclosed; }

 private:
  // A surface, or a piece of one that was halved.
  struct SurfacePart {
    Triangle corners;
    int surface;
    int half = 0;  // the first of its two halves, which are stored one after the other; 0 if it has none
  };
  enum Way { Free, Closed, Unclear };
  // Whether the ball passes through a side of a cell. Valid as long as both cells beside it have these births.
  struct Answer {
    int births[2] = {-1, -1};
    bool passes = false;
  };
  // The centre of a cell's circumscribed sphere.
  struct Centre {
    int birth = -1;
    ZEOMathPoint place;
  };

  // How the ball fits into an opening.
  enum class Fit { Narrow, Tight, Wide };
  struct Opening {
    Mouth mouth;
    Fit fit;
  };

  static ZEOMathBox GetCommonBox(const std::vector<Triangle>& surfaces);

  bool Roll();
  void Flood();
  bool Passes(int cell, int side);
  Way TryWay(int cell, int side);
  Stretch GetStretchNearBox(const ZEOMathPoint& origin, const ZEOMathVector& axis, Stretch stretch) const;
  // Returns the vertices of a side of a cell. All sides of a cell are wound alike, seen from within.
  std::array<int, 3> GetCorners(int cell, int side) const;
  Triangle GetSide(int cell, int side) const;
  const ZEOMathPoint& GetCentre(int cell);

  int FindSurface(const ZEOMathPoint& point, double limit) const;
  bool IsOnSurface(const Triangle& side) const;
  void AddCap(const Triangle& side);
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

  const ZEOMathBox _box;
  const double _radius, _resolution;
  const bool _hasHoods;
  double _fineness = 1.0;  // largest length of the bars on which the ball rests, in radii
  const int _nbSurfaces;
  ZEOPolyDelaunay3D _cells;
  std::vector<std::pair<int, int>> _vertices;  // each with a surface on which it lies
  std::vector<SurfacePart> _pieces;            // the surfaces first, in the order of the tree
  ZEOBoxTree _tree;

  std::vector<std::array<Answer, 4>> _answers;  // by cell and side
  std::vector<Centre> _centres;                 // by cell
  std::vector<char> _isReached;                 // by cell
  std::vector<char> _isMarked;                  // by piece
  std::vector<int> _toHalve;
  std::vector<Opening> _openings;  // beside flat surfaces
  std::vector<Triangle> _caps;
  std::vector<Mouth> _mouths;
  ZEOBoxTree _treeOfMouths;
  // The triangles of all mouths, each with the number of its mouth, in the order of the tree.
  std::vector<std::pair<Triangle, int>> _mouthsInTree;
  Enclosed _enclosed;
};
