#pragma once

#include <array>
#include <optional>
#include <vector>

#include "QDPolyBodyServices/ZEOQDPolyDomainNesting.h"
#include "WQ2CLAMP/ZEOColl.h"
#include "ZEOMathematics/ZEOMathPlane.h"
#include "ZEOMathematics/ZEOMathPoint.h"
#include "ZEOPolyhedralMathematics/ZEOBoxTree.h"

class ZEOBody;
class ZEOFace;

// Which side of a cutting object is 1, and which is -1, in all operators.
//
//   what cuts             side 1 for callers                              in ZEOPolyBodySplitter
//   shell, plane          where its oriented normals point                1, behind its triangles
//   volume                its inside                                      1, behind its triangles
//   wire on a shell       left of it, seen from the tips of the shell's   -1, right of it on the triangles
//                         oriented normals
//   vertices, and wires   the sides change at each cut, and the first     none
//   without a shell       piece has -1
//
// The last column follows from one fact: the triangles of shells are wound against the oriented normals. Traces of
// splits show the sides of that column.
//
// What determines on which side a piece lies:
//
//   piece of              cut by                      determined by
//   volume, shell         anything                    ZEOPolyBodySplitter, see the kernel's CutSides.h
//   wire                  shell, plane, volume        ZEOQDPolyCutterSide, from where the piece leaves the cutter
//   wire on a support     wire                        the same, as left or right on the support
//   wire                  wire, vertices              its rank, in ZEOQDPolyGetCutWires (ZEOQDPolyWireCut.h)
//   what nothing cuts     shell, plane, volume        KeepDomainsOnSide in ZEOQDPolyBasicBooleanTopExt.cpp, and for
//                                                     wires SelectWires in ZEOQDPolySplitWireTopOper.cpp
//
// Returns the side in the kernel for a side that a caller gives.
ZEO_OPERATORS_API short ZEOQDPolyGetKernelSide(const ZEOBody& cutter, short side);

// Finds on which side of shells or volumes points lie, or on which side of wires on a support.
//
//   const ZEOQDPolyCutterSide sides(shell, nullptr);
//   if (sides.GetSideOfPiece(points, 0) == 1) …
class ZEO_OPERATORS_API ZEOQDPolyCutterSide {
 public:
  // Sides of a plane. Points within `resolution` lie on it.
  ZEOQDPolyCutterSide(const ZEOMathPlane& plane, double resolution) : _Plane(plane), _Resolution(resolution) {}
  // Sides of a polyhedral body: of shells or volumes, or of wires on `support`, which is null otherwise. The bodies
  // must not change meanwhile. By default, the resolution of the factory is used.
  ZEOQDPolyCutterSide(ZEOBody& cutter, ZEOBody* support, double resolution = 0.0);
  // Sides of one polyhedral face, with its orientation in the body. Much faster than the whole body, for points whose
  // nearest point is inside the face.
  ZEOQDPolyCutterSide(const ZEOFace& face, short orientation);

  // Returns 1 where the oriented normals point, or left of the wires seen from the tips of the normals, -1 on the other
  // side, and 0 on the cutter.
  short GetSide(const ZEOMathPoint& point, double* distance = nullptr) const;
  // Returns the height over the nearest point of a shell or plane, negative behind it. Near 0 beside a border.
  double GetHeight(const ZEOMathPoint& point) const;
  // Returns the oriented normal at the nearest point of a shell or plane. Its length can be anything.
  ZEOMathVector GetNormal(const ZEOMathPoint& point) const;
  // Returns the side of a polyline that the cutter ends at its first point, or at its last one: the side on which it
  // leaves the cutter. Returns 1 if all of it lies on the cutter.
  short GetSideOfPiece(const ZEOListValZEOMathPoint& piece, unsigned char fromEnd) const;
  // Returns the side of a polyline that the cutter meets at most at its ends: the side of its point that is farthest
  // from the cutter. `distance` receives that distance. Returns 1 if all of it lies on the cutter.
  short GetSideOfFarthestPlace(const ZEOListValZEOMathPoint& piece, double& distance) const;

 private:
  // Triangles, or bars, whose end is given twice.
  class Elements {
   public:
    using Element = std::array<ZEOMathPoint, 3>;

    void Set(std::vector<Element> elements) { _Elements = std::move(elements); }
    // Finds the nearest point, and the direction there: the sum of the normals of all triangles around it, weighted by
    // their angles, or of the directions of all bars.
    double FindNearest(const ZEOMathPoint& point, ZEOMathPoint& place, ZEOMathVector& direction) const;

   private:
    void BuildTree() const;

    // Sorted into a tree only after some questions: for a few, looking at all elements is faster.
    mutable std::vector<Element> _Elements;
    mutable ZEOBoxTree _Tree;
    mutable int _NbQuestions = 0;
  };
  static std::vector<Elements::Element> GetTriangles(const ZEOListPtrZEODomain& skins);
  static void AddTriangles(const ZEOFace& face, int orientation, std::vector<Elements::Element>& triangles);
  static std::vector<Elements::Element> GetBars(const ZEOBody& body);
  double FindNearest(const ZEOMathPoint& point, ZEOMathPoint& place, ZEOMathVector& direction) const;
  // Returns the volume of the largest closed skin that touches the place; negative if its normals point outwards.
  double GetLargestVolumeAt(const ZEOMathPoint& place) const;

  std::optional<ZEOMathPlane> _Plane;
  Elements _Cutter, _Support;
  Elements _OpenShells;  // of the cutter, whose closed skins are in _Cutter
  bool _IsOnSupport = false;
  double _Resolution;
  mutable ZEOQDPolyDomainNesting _ClosedSkins{_Resolution};
};

// Returns the points along consecutive edges in these orientations, each once. Exact edges get enough points to show
// their shape.
ZEO_OPERATORS_API ZEOListValZEOMathPoint ZEOQDPolyGetPointsAlong(const ZEOListPtrZEOCell& edges,
                                                                 const ZEORawCollint& orientations);
