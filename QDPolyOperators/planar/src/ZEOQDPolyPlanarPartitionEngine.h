#pragma once

#include <vector>

#include "WQ2CLAMP/ZEOColl.h"
#include "ZEOPolyhedralMathematics/ZEOHTable.h"
#include "planar/ZEOQDPolyPlanarBasicEngine.h"

class ZEOQDPolyBentSheet;

struct ZEOQDPolyPlanarPartitionOptions {
  short orientation = 1;  // of all faces against the plane; -1 exchanges the sides of the wires, too
  short wireSide = 2;     // 1: only faces that have all their wires on their border on the left side; -1: on the right
  int faceSelection =
      0;  // 0: all faces; 1: those that touch the outside; 2: these, those in the holes of their holes …
  bool keepsEdges = false;                    // The faces get the edges of the wires, else copies.
  bool keepsFullEdges = false;                // Wires that end in a face, or lie loose in it, stay as inner edges.
  const ZEOQDPolyBentSheet* sheet = nullptr;  // on which the wires lie, not in the plane
};

// Cuts a plane along wires into faces. The wires lie in the plane and meet in common vertices only, or the run fails.
class ZEOQDPolyPlanarPartitionEngine : public ZEOQDPolyPlanarBasicEngine {
 public:
  ZEOQDPolyPlanarPartitionEngine(ZEOGeoPolyFactory& factory, ZEOBody& wires, ZEOSoftwareConfiguration* configuration,
                                 const ZEOMathPlane& plane, const ZEOQDPolyPlanarPartitionOptions& options)
      : ZEOQDPolyPlanarBasicEngine(factory, wires, configuration, plane), _Options(options) {}

  HRESULT Run() override;

  // After the run: each wire of the body with the faces on both sides of it, null where none was kept.
  struct Sides {
    ZEODomain* wire;
    ZEOFace* left = nullptr;
    ZEOFace* right = nullptr;
  };
  const std::vector<Sides>& GetSides() const { return _Sides; }
  // After a failure: the edges of the body that meet others outside common vertices, else the vertices that do.
  const ZEOListPtrZEOCell& GetCellsThatMeet() const { return _CellsThatMeet; }

 private:
  // A face of the polygon.
  struct Region {
    ZEOPolyFace2D* face2D;
    int depth = 0;  // 1 when it touches the outside, 2 when it touches such a region …
    bool isSelected = true;
    ZEOFace* face = nullptr;
  };
  // An edge as its wire runs, with the regions beside it; null for the outside.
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

  std::vector<ZEOWire*> _Wires;  // as they are, or their copies
  std::vector<WireEdge> _Edges;
  ZEOMapOfPtrToInt _RankOfEdge;  // from 1
  std::vector<Region> _Regions;
  bool _AreOnSurface = true;  // all points of the wires lie on the plane
};
