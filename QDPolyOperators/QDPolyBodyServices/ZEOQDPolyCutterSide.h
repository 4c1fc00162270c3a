#pragma once

#include <array>
#include <optional>
#include <vector>

#include "WQ2CLAMP/ZEOColl.h"
#include "ZEOMathematics/ZEOMathPlane.h"
#include "ZEOMathematics/ZEOMathPoint.h"
#include "ZEOPolyhedralMathematics/ZEOBoxTree.h"

class ZEOBody;
class ZEOFace;
class ZEOSoftwareConfiguration;
struct ZEOPolyMeshView;

// Side 1 and side -1 of whatever cuts, in all operators.
//
//   what cuts             side 1 for callers                              in ZEOPolyBodySplitter
//   shell, plane          where its oriented normals point                1, behind its triangles
//   volume                its inside                                      1, behind its triangles
//   wire on a shell       left of it, seen from the tips of the shell's   -1, right of it on the triangles
//                         oriented normals
//   vertices, and wires   the sides change at each cut, and the first     none
//   without a shell       piece has -1
//
// One fact explains the last column: the triangles of shells are wound against the oriented normals. Traces of splits
// tell the sides of that column.
//
// Who tells on which side a piece lies:
//
//   piece of              cut by                      told by
//   volume, shell         anything                    ZEOPolyBodySplitter: the kernel's CutSides.h tells how
//   wire                  shell, plane, volume        ZEOQDPolyCutterSide, from where the piece leaves the cutter
//   wire on a support     wire                        the same, as left or right on the support
//   wire                  wire, vertices              its rank, in ZEOQDPolyGetCutWires (ZEOQDPolyWireCut.h)
//   what nothing cuts     shell, plane, volume        KeepDomainsOnSide in ZEOQDPolyBasicBooleanTopExt.cpp, and for
//                                                     wires SelectWires in ZEOQDPolySplitWireTopOper.cpp
ZEO_OPERATORS_API short ZEOQDPolyGetKernelSide(const ZEOBody& cutter, short side);

// On which side of shells or volumes points lie, or on a support on which side of wires.
//
//   const ZEOQDPolyCutterSide sides(shell, nullptr, configuration);
//   if (sides.GetSideOfPiece(points, 0) == 1) …
class ZEO_OPERATORS_API ZEOQDPolyCutterSide {
 public:
  // Of a plane, and as near to it as that a point lies on it.
  ZEOQDPolyCutterSide(const ZEOMathPlane& plane, double resolution) : _Plane(plane), _Resolution(resolution) {}
  // Polyhedral bodies, the support with wires only. They must not change meanwhile. Without a resolution that of their
  // factory counts.
  ZEOQDPolyCutterSide(ZEOBody& cutter, ZEOBody* support, ZEOSoftwareConfiguration& configuration,
                      double resolution = 0.0);
  // Of one polyhedral face, with its orientation in the body. Much quicker than the whole body, for places inside it.
  ZEOQDPolyCutterSide(const ZEOFace& face, short orientation);

  // 1 where the oriented normals point, or left of the wires seen from their tips; -1 the other side; 0 on the cutter.
  short GetSide(const ZEOMathPoint& point, double* distance = nullptr) const;
  // Above 0 before the nearest place of a shell or plane, below 0 behind it. Beside a border that is little.
  double GetHeight(const ZEOMathPoint& point) const;
  // The oriented normal at the nearest place of a shell or plane, of any length.
  ZEOMathVector GetNormal(const ZEOMathPoint& point) const;
  // Of a polyline that the cutter ends at its first point, or at its last one: the side where it has left the cutter. 1
  // when all of it lies there.
  short GetSideOfPiece(const ZEOListValZEOMathPoint& piece, unsigned char fromEnd) const;
  // Of a polyline that the cutter cuts at most at its ends, by the place that lies farthest from the cutter, and how
  // far that is. 1 when all of it lies there.
  short GetSideOfFarthestPlace(const ZEOListValZEOMathPoint& piece, double& distance) const;

 private:
  // Triangles, or bars with their end twice.
  class Elements {
   public:
    using Element = std::array<ZEOMathPoint, 3>;

    void Set(std::vector<Element> elements);
    // The place nearest to the point; there the sum of the normals of all triangles around it, each by its angle, or of
    // the directions of all bars. Where closed shells touch, the normals cancel each other. Both sides are inside
    // there, so the direction is that to the point, or from it if the shells face outwards.
    double FindNearest(const ZEOMathPoint& point, ZEOMathPoint& place, ZEOMathVector& direction) const;

   private:
    void BuildTree() const;

    // For a few places it takes longer to sort them than to look at all.
    mutable std::vector<Element> _Elements;
    double _Volume = 0;  // six times what triangles enclose, below 0 if they face inwards
    mutable ZEOBoxTree _Tree;
    mutable int _NbQuestions = 0;
  };
  static std::vector<Elements::Element> GetTriangles(ZEOBody& body, ZEOSoftwareConfiguration& configuration);
  static std::vector<Elements::Element> GetTriangles(const ZEOPolyMeshView& mesh, int orientation);
  static std::vector<Elements::Element> GetBars(const ZEOBody& body);

  std::optional<ZEOMathPlane> _Plane;
  Elements _Cutter, _Support;
  bool _IsOnSupport = false;
  double _Resolution;
};

// The points along edges that follow each other in these orientations, each once; of exact edges so many that they show
// their shape.
ZEO_OPERATORS_API ZEOListValZEOMathPoint ZEOQDPolyGetPointsAlong(const ZEOListPtrZEOCell& edges,
                                                                 const ZEORawCollint& orientations);
