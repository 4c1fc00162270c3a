#pragma once

#include <array>
#include <map>
#include <unordered_map>
#include <vector>

#include "WQ2CLAMP/ZEOColl.h"
#include "WQ2CLAMP/ZEOKVXUnknown.h"
#include "ZEOPolyhedralObjects/ZEOPolyDeltaMeshRemove.h"

class ZEOGeoPolyFactory;
class ZEOGeoPolySurface;
class ZEOLoop;
class ZEOQDPolyBasicToolKit;

// Makes a face anew after edges of its border were cut: its mesh gets the places of the cuts as vertices.
class ZEOQDPolyDiscoFaceBoundary {
 public:
  ZEOQDPolyDiscoFaceBoundary(ZEOGeoPolyFactory& factory, const ZEOQDPolyBasicToolKit& toolKit, ZEOFace& face)
      : _Factory(factory), _ToolKit(toolKit), _Face(face) {}

  // The pieces are listed from the start of the edge to its end. E_FAIL when they don't run along it.
  HRESULT AddChain(ZEOEdge& edge, const ZEOListPtrZEOEdge& pieces);
  // The new face; null on failure. To be called once.
  ZEOFace* Run();

 private:
  // Mesh vertices along an edge of the face, from its start to its end, with those that were inserted.
  struct Chain {
    ZEOListPtrZEOEdge pieces;
    std::vector<int> vertices;
  };
  // A triangle with new vertices on its bars: on bar k from corner k to the next one.
  struct CutTriangle {
    std::array<int, 3> corners;
    std::array<std::vector<int>, 3> onBar;
  };

  // A new vertex on the bar between two old ones, with the mean of their normals and (u, v).
  int InsertVertexOnBar(const ZEOMathPoint& position, int a, int b);
  HRESULT AddPointsOnTriangleBar(const std::vector<int>& points, int triangle, int a, int b);
  HRESULT Retriangulate();
  HRESULT TriangulateOutline(const std::vector<int>& outline);
  HRESULT AddEdge(ZEOFace& face, ZEOLoop& loop, ZEOEdge& edge, short inLoop, const ZEOGeoPolySurface& former,
                  ZEOGeoPolySurface& surface) const;

  ZEOGeoPolyFactory& _Factory;
  const ZEOQDPolyBasicToolKit& _ToolKit;
  ZEOFace& _Face;
  ZEORef<ZEOPolyDeltaMeshRemove> _Mesh;  // Null as long as no vertex is new.
  std::unordered_map<const ZEOCell*, Chain> _Chains;
  std::map<int, CutTriangle> _CutTriangles;
};
