#pragma once

#include <vector>

#include "WQ2CLAMP/ZEOTypes.h"
#include "ZEOPolygonalTools/ZEOPolyElements2D.h"
#include "ZEOPolygonalTools/ZEOPolyPolygonOverlayOptions2D.h"
#include "ZEOSysTS/ZEOExport.h"

class ZEOPolyPolygon2D;

// The planar arrangement on which all polygon operations are based: `Run` splits and merges the bars until they only
// meet in common vertices, `BuildFaces` finds the regions between them.
class ZEO_KERNEL_API ZEOPolyArrangement2D {
 public:
  explicit ZEOPolyArrangement2D(const ZEOPolyPolygonOverlayOptions2D& options) : _options(options) {}

  // Afterwards, vertices are farther apart than the tolerance, no bar passes through another one or a vertex other than
  // its ends, and no two bars have the same ends. Vertices are never moved: of near ones the first is kept, and a
  // crossing only gets a new vertex if there is none nearby. A polygon that is like this already isn't changed, and its
  // observers aren't called. Loops and faces are removed.
  HRESULT Run(ZEOPolyPolygon2D& polygon) const;

  // Which area overlapping outlines cover together, by its winding number. Positions with winding number 0 are never
  // covered.
  enum class Cover {
    // All other positions are covered. Bars of weight 0 are only allowed if they also count outside the covered area.
    AnyWay,
    Counterclockwise  // only positions with a positive winding number are covered
  };
  // A fast preparation for `Run`: where outlines overlap, most bars may lie inside the covered area and cross each
  // other there in vain. Removes the bars that aren't visible from outside, unless they are within `reach` of a visible
  // one. Weights become those of the covered area as a whole: 1 or -1 along its outline, 0 elsewhere.
  //
  // Returns 1 and only merges near vertices if rounding errors leave doubts, if the weights don't balance, or, with
  // `AnyWay`, if positions are covered clockwise: they might cancel out others.
  HRESULT RemoveCoveredBars(ZEOPolyPolygon2D& polygon, double reach, Cover cover = Cover::AnyWay) const;

  // Creates the loops and faces of a planar graph, beginning with the unbounded face, and computes their winding
  // numbers: 0 outside, and on the left of a bar greater by its weight than on its right. Returns 1 if the weights
  // don't balance at every vertex; then there are no winding numbers.
  HRESULT BuildFaces(ZEOPolyPolygon2D& polygon) const;
  // Updates loops and faces after bars were removed from the graph, without geometric searches: each new face is the
  // union of former ones. `firstOf` contains for each former face, by its rank, the first of the faces that are united
  // with it. The new face gets the winding number and the hole mark of that one.
  void JoinFaces(ZEOPolyPolygon2D& polygon, const std::vector<int>& firstOf) const;
  // Called before each sweep, but only has an effect for large polygons.
  static void CheckForCancelIfLarge(ZEOPolyPolygon2D& polygon);

 private:
  // Returns false if a coordinate isn't finite.
  bool FindTolerance(ZEOPolyPolygon2D& polygon, double& tolerance) const;

  ZEOPolyPolygonOverlayOptions2D _options;
};
