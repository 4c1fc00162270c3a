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

// Builds the strip between wires and their parallel as a roof. That serves where details of the wires end within the
// strip, or where it meets itself. The wires of each body lie in a plane across the normal. One of them may be open.
//
// All is drawn in the plane: the wires are an outline (ZEOQDPolyRoofOutline), over each of its bars a slope rises, of
// which the lowest counts everywhere (ZEOQDPolyRoofSlopes), and where two of them cross are the ridges, between which
// triangles fill the slopes (ZEOQDPolyRoofPlan). Each slope becomes a face.
class ZEOQDPolyRoofBuilder {
 public:
  ZEOQDPolyRoofBuilder(ZEOGeoPolyFactory& factory, const ZEOQDPolyBasicToolKit& toolKit, const ZEOMathPlane& plane)
      : _Factory(factory), _ToolKit(toolKit), _Plane(plane) {}

  // The first wires may be the parallel of the others. No where there is no such strip, and, unless it always draws,
  // where faces from each bar to its own parallel make the same.
  bool Draw(const ZEOBody& from, const ZEOBody& to, bool leadsBack, bool isRounded, bool alwaysDraws);

  // Whether a parallel of an open wire ends where no strip between both could: neither beside the first and the last
  // bar of the wire nor around its ends.
  bool EndsElsewhere(const ZEOBody& wire, const ZEOBody& parallel, double width);

  struct Face {
    ZEOFace* face;
    ZEOListPtrZEOCell origins;  // edges of both bodies
  };
  using Copies = std::unordered_map<const ZEOCell*, ZEOEdge*>;
  // With these copies in place of edges of the bodies. The normals are those of a ribbon from one to the other. What is
  // new is added to what was made.
  std::vector<Face> Build(const Copies& copies, ZEOQDPolyWorkingObjects& made);

  // After that: the edge between the starts, or between the ends, of open wires, and whether it runs from the first
  // wire. Null between closed ones.
  struct SideEdge {
    ZEOEdge* edge = nullptr;
    short orientation = 1;
  };
  const SideEdge& GetSideEdge(bool isAtEnd) const { return _SideEdges[isAtEnd]; }

 private:
  using Outline = ZEOQDPolyRoofOutline;
  using Side = std::array<int, 2>;  // of a triangle, from place to place: the triangle lies to the left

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

  // A place, and how the wire that leads through it goes on there. The further ones of the roof lie on no wire.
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
  ZEOMapOfIntIntToPtr _RidgeAt;     // by its last bar, as the face on the other side begins with it
  bool _IsUpsideDown = false;       // The strip lies to the right of the first wires.
  std::array<int, 2> _FirstEnds{};  // of the first wire
  SideEdge _SideEdges[2];
  const Copies* _Copies = nullptr;
  ZEOQDPolyWorkingObjects* _Made = nullptr;
};
