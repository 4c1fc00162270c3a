#pragma once

#include <vector>

#include "WQ2CLAMP/ZEOColl.h"
#include "ZEOPolyhedralMathematics/ZEOHTable.h"
#include "planar/ZEOQDPolyPlanarBasicEngine.h"

class ZEOQDPolyBentSheet;

struct ZEOQDPolyPlanarPartitionOptions {
  short orientation = 1;  // of all faces relative to the plane; -1 also exchanges the sides of the wires
  // With 1, only faces on the left of all wires on their border, with -1 only those on the right.
  short wireSide = 2;
  // 0: all faces; 1: those that touch the outside; 2: also those in the holes of their holes, and so on.
  int faceSelection = 0;
  bool keepsEdges = false;  // whether the faces use the edges of the wires, not copies
  // Whether wires that end in a face, or lie loose in it, are kept as inner edges.
  bool keepsFullEdges = false;
  const ZEOQDPolyBentSheet* sheet = nullptr;  // the sheet on which the wires lie instead of the plane
};

// Divides a plane into faces along wires. The run fails unless the wires lie in the plane and only meet in common
// vertices.
class ZEOQDPolyPlanarPartitionEngine : public ZEOQDPolyPlanarBasicEngine {
 public:
  ZEOQDPolyPlanarPartitionEngine(ZEOGeoPolyFactory& factory, ZEOBody& wires, ZEOSoftwareConfiguration* configuration,
                                 const ZEOMathPlane& plane, const ZEOQDPolyPlanarPartitionOptions& options)
      : ZEOQDPolyPlanarBasicEngine(factory, wires, configuration, plane), _Options(options) {}

  HRESULT Run() override;

  // After the run: each wire of the body, with the faces on both sides of it. They are null where no face was kept.
  struct Sides {
    ZEODomain* wire;
    ZEOFace* left = nullptr;
    ZEOFace* right = nullptr;
  };
  const std::vector<Sides>& GetSides() const { return _Sides; }
  // After a failure, returns the edges of the body that meet others outside common vertices, or else the vertices that
  // do.
  const ZEOListPtrZEOCell& GetCellsThatMeet() const { return _CellsThatMeet; }

 private:
  // A face of the polygon.
  struct Region {
    ZEOPolyFace2D* face2D;
    int depth = 0;  // 1 if it touches the outside, 2 if it touches such a region, and so on
    bool isSelected = true;
    ZEOFace* face = nullptr;
  };
  // An edge in the direction of its wire, with the regions beside it; null is the outside.
  struct WireEdge {
    int wire;  // from 0
    Region* left = nullptr;
    Region* right = nullptr;
  };

  bool ProjectPoint2D(const ZEOMathPoint& point, ZEOMathPoint2D& image, double* depth = nullptr) const override;
  ZEOBody* CopyWires();
  HRESULT FillPolygon();
  HRESULT Overlay();
  void SetCellsThatMeet(const ZEOListPtrZEOCell& sources);
  void FindRegions();
  void ReadBorder(Region& region);
  void ComputeDepths();
  void SelectRegions();
  HRESULT BuildFaces();
  void ReportFace(ZEOCell& face) const;
  void SetSides();
  void ReportWires() const;

  const ZEOQDPolyPlanarPartitionOptions _Options;
  std::vector<Sides> _Sides;
  ZEOListPtrZEOCell _CellsThatMeet;

  std::vector<ZEOWire*> _Wires;  // the original wires or their copies
  std::vector<WireEdge> _Edges;
  ZEOMapOfPtrToInt _RankOfEdge;  // from 1
  std::vector<Region> _Regions;
  bool _AreOnSurface = true;  // whether all points of the wires lie on the plane
};
