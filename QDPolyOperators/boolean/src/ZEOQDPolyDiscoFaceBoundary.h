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

// Rebuilds a face after edges of its border were cut: its mesh gets vertices at the cuts.
class ZEOQDPolyDiscoFaceBoundary {
 public:
  ZEOQDPolyDiscoFaceBoundary(ZEOGeoPolyFactory& factory, const ZEOQDPolyBasicToolKit& toolKit, ZEOFace& face)
      : _Factory(factory), _ToolKit(toolKit), _Face(face) {}

  // `pieces` are listed from the start of the edge to its end. Returns E_FAIL if they don't run along it.
  HRESULT AddChain(ZEOEdge& edge, const ZEOListPtrZEOEdge& pieces);
  // Returns the new face, or null on failure. Can only be called once.
  ZEOFace* Run();

 private:
  // Mesh vertices along an edge of the face, from its start to its end, including inserted ones.
  struct Chain {
    ZEOListPtrZEOEdge pieces;
    std::vector<int> vertices;
  };
  // A triangle with new vertices on its bars. `onBar[k]` leads from corner k to the next one.
  struct CutTriangle {
    std::array<int, 3> corners;
    std::array<std::vector<int>, 3> onBar;
  };

  // Inserts a vertex on the bar between a and b. Their normals and (u, v) are interpolated for it.
  int InsertVertexOnBar(const ZEOMathPoint& position, int a, int b);
  HRESULT AddPointsOnTriangleBar(const std::vector<int>& points, int triangle, int a, int b);
  HRESULT Retriangulate();
  HRESULT TriangulateOutline(const std::vector<int>& outline);
  HRESULT AddEdge(ZEOFace& face, ZEOLoop& loop, ZEOEdge& edge, short inLoop, const ZEOGeoPolySurface& former,
                  ZEOGeoPolySurface& surface) const;

  ZEOGeoPolyFactory& _Factory;
  const ZEOQDPolyBasicToolKit& _ToolKit;
  ZEOFace& _Face;
  ZEORef<ZEOPolyDeltaMeshRemove> _Mesh;  // null as long as there is no new vertex
  std::unordered_map<const ZEOCell*, Chain> _Chains;
  std::map<int, CutTriangle> _CutTriangles;
};
