#pragma once

#include <array>
#include <unordered_map>
#include <vector>

#include "QDPolyBodyServices/ZEOQDPolyBasicToolKit.h"
#include "QDPolyBodyServices/ZEOQDPolyMeshFace.h"
#include "ZEOMathematics/ZEOMathPlane.h"
#include "ZEOPolyhedralMathematics/ZEOHTable.h"
#include "ZEOQDModelInterfaces/ZEOTopology.h"
#include "ZEOQDPolyRoofPlan.h"
#include "framework/ZEOQDPolyWorkingObjects.h"

// Builds the strip between wires and their parallel as a roof. This is needed if details of the wires end within the
// strip, or if it meets itself. The wires of each body lie in a plane perpendicular to the normal. One of them may be
// open.
//
// Everything is drawn in the plane. The wires form an outline (ZEOQDPolyRoofOutline). A slope rises over each of its
// bars, and everywhere the lowest slope counts (ZEOQDPolyRoofSlopes). The ridges lie where two slopes cross, and
// triangles fill the slopes between them (ZEOQDPolyRoofPlan). Each slope becomes a face.
class ZEOQDPolyRoofBuilder {
 public:
  ZEOQDPolyRoofBuilder(ZEOGeoPolyFactory& factory, const ZEOQDPolyBasicToolKit& toolKit, const ZEOMathPlane& plane)
      : _Factory(factory), _ToolKit(toolKit), _Plane(plane) {}

  // Draws the roof. With `leadsBack`, the first wires are the parallel of the others. Returns false if there is no such
  // strip. Unless `alwaysDraws` is set, also returns false if faces from each bar to its own parallel give the same
  // result.
  bool Draw(const ZEOBody& from, const ZEOBody& to, bool leadsBack, bool isRounded, bool alwaysDraws);

  // Returns whether the parallel of an open wire ends where no strip between both could: neither beside the first and
  // the last bar of the wire nor around its ends.
  bool EndsElsewhere(const ZEOBody& wire, const ZEOBody& parallel, double width);

  struct Face {
    ZEOFace* face;
    ZEOListPtrZEOCell origins;  // edges of both bodies
  };
  using Copies = std::unordered_map<const ZEOCell*, ZEOEdge*>;
  // Builds the faces, with these copies in place of edges of the bodies. The normals are those of a ribbon from the
  // first wires to the others. New objects are added to `made`.
  std::vector<Face> Build(const Copies& copies, ZEOQDPolyWorkingObjects& made);

  // After `Build`: the edge between the starts, or between the ends, of open wires, and whether it begins at the first
  // wire (1) or ends there (-1). Null for closed wires.
  struct SideEdge {
    ZEOEdge* edge = nullptr;
    short orientation = 1;
  };
  const SideEdge& GetSideEdge(bool isAtEnd) const { return _SideEdges[isAtEnd]; }

 private:
  using Outline = ZEOQDPolyRoofOutline;
  using Side = std::array<int, 2>;  // side of a triangle, from point to point; the triangle lies to the left

  struct Wires {
    std::vector<Outline::Line> lines;
    double area = 0, height = 0;
    bool isClosed = true;
  };
  double GetCross(int from, int to) const;
  double GetArea(const Wires& wires, const Wires& parallel) const;
  bool ReadWires(const ZEOBody& body, Wires& wires);
  void RunAroundCorners(Wires& wires, bool isRoofOnLeft);
  void SetOutline(const Wires& wires, const Wires& parallel, bool isRounded);
  bool DrawOutline(const Wires& wires, const Wires& parallel);

  void FindFaces();
  std::vector<const ZEOCell*> FindCellsOfSlopes() const;
  ZEOEdge* GetEdge(const Side& side, short& orientation) const;
  int GetFaceBeyond(const Side& side) const;
  Side GetNext(const Side& side) const;

  Face MakeFace(int face, const std::vector<int>& triangles);
  std::vector<std::vector<Side>> FindLoops(int face, const std::vector<int>& triangles) const;
  std::vector<ZEOQDPolyFaceSide> MakeLoop(const std::vector<Side>& loop, ZEOListPtrZEOCell& origins);
  ZEOEdge* MakeRidge(const std::vector<int>& places, short& orientation);

  ZEOGeoPolyFactory& _Factory;
  const ZEOQDPolyBasicToolKit& _ToolKit;
  const ZEOMathPlane _Plane;

  // A point, and how the wire through it continues there. Points that the roof adds lie on no wire.
  struct Place {
    ZEOMathPoint point;
    ZEOVertex* vertex = nullptr;  // null inside edges
    int next = -1;
    ZEOEdge* edge = nullptr;
    short orientation = 1;
  };
  std::vector<Place> _Places;
  Outline _Outline;
  ZEOQDPolyRoofPlan _Plan;
  std::vector<int> _FaceOf;         // for each triangle
  ZEOMapOfIntIntToPtr _RidgeAt;     // by the ridge's last bar, reversed, with which the face on the other side begins
  bool _IsUpsideDown = false;       // the strip lies to the right of the first wires
  std::array<int, 2> _FirstEnds{};  // both ends of the first wire
  SideEdge _SideEdges[2];
  const Copies* _Copies = nullptr;
  ZEOQDPolyWorkingObjects* _Made = nullptr;
};
