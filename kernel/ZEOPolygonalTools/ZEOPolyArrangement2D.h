#pragma once

#include <vector>

#include "WQ2CLAMP/ZEOTypes.h"
#include "ZEOPolygonalTools/ZEOPolyElements2D.h"
#include "ZEOPolygonalTools/ZEOPolyPolygonOverlayOptions2D.h"
#include "ZEOSysTS/ZEOExport.h"

class ZEOPolyPolygon2D;

// The planar arrangement under all operations on polygons: Run cuts and joins the bars until they meet only in common
// vertices, BuildFaces finds the regions between them.
class ZEO_KERNEL_API ZEOPolyArrangement2D {
 public:
  explicit ZEOPolyArrangement2D(const ZEOPolyPolygonOverlayOptions2D& options) : _options(options) {}

  // Afterwards vertices are farther apart than the tolerance, no bar passes another or a foreign vertex, and no two
  // have the same ends. Vertices never move; of near ones the first stays, and a crossing makes a new one only where
  // none is near. A polygon that is like this already stays as it is, without a call to its observers. Loops and faces
  // go.
  HRESULT Run(ZEOPolyPolygon2D& polygon) const;

  // What outlines cover together. Places around which they run as often both ways are never covered.
  enum class Cover {
    AnyWay,           // All others are. There are no bars without weight but those that count outside, too.
    Counterclockwise  // Only those are around which they run more often counter-clockwise.
  };
  // Where outlines overlap, most bars may lie inside what is covered, and cross each other there for nothing. This
  // takes away what shows nothing and is not within the reach of what does, before Run. Weights become those of the
  // area that is covered at all: 1 or -1 along its outline, 0 elsewhere.
  //
  // 1, and only near vertices are joined, where rounding leaves doubts, where weights do not balance, and where places
  // are covered clockwise: with others they might cancel.
  HRESULT RemoveCoveredBars(ZEOPolyPolygon2D& polygon, double reach, Cover cover = Cover::AnyWay) const;

  // Makes loops and faces of a planar graph, the unbounded one first, and gives them their winding numbers: 0 outside,
  // and more by the weight of a bar on its left than on its right. 1 when the weights do not balance at every vertex;
  // then there are no numbers.
  HRESULT BuildFaces(ZEOPolyPolygon2D& polygon) const;
  // The same after bars were removed from the graph, without looking where anything lies: a new face is what the former
  // ones around it became. For each former face the list has, by its rank, the first of those that are one now; from
  // that one the new face takes its winding number and its mark as a hole.
  void JoinFaces(ZEOPolyPolygon2D& polygon, const std::vector<int>& firstOf) const;
  // Before each sweep over a large polygon.
  static void AskWhetherToStop(ZEOPolyPolygon2D& polygon);

 private:
  // No when some coordinate is no number.
  bool FindTolerance(ZEOPolyPolygon2D& polygon, double& tolerance) const;

  ZEOPolyPolygonOverlayOptions2D _options;
};
