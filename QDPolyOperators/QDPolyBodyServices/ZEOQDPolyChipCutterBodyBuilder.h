#pragma once

#include <array>
#include <vector>

#include "QDPolyBodyServices/ZEOQDPolyBasicToolKit.h"
#include "ZEOMathematics/ZEOMathPoint.h"

class ZEOBody;
class ZEOEdge;
class ZEOFace;
class ZEOGeoPolyFactory;
class ZEOMathBox;
class ZEOMathTransformation;
class ZEOPlane;
class ZEOVertex;

// Creates the grid that cuts a box into equal cells: the planes between them, divided into one face for each cell, each
// face in a shell of its own. Faces share edges and vertices, also across planes.
class ZEO_OPERATORS_API ZEOQDPolyChipCutterBodyBuilder {
 public:
  // `transformation`, which may be null, moves the grid to its position.
  ZEOQDPolyChipCutterBodyBuilder(ZEOGeoPolyFactory& factory, const ZEOMathBox& box,
                                 const ZEOMathTransformation* transformation, ZEOSoftwareConfiguration* configuration);

  // 1 by default.
  void SetNbCellsAlongXAxis(int count) { _NbCells[0] = count; }
  void SetNbCellsAlongYAxis(int count) { _NbCells[1] = count; }
  void SetNbCellsAlongZAxis(int count) { _NbCells[2] = count; }
  // The length by which all planes extend beyond the box; 0 by default.
  void SetOverhang(double length) { _Overhang = length; }

  // Returns 1 if there is nothing to cut. Returns E_FAIL for an empty box, and if cells would be too thin or too many.
  [[nodiscard]] HRESULT Run(ZEOBody*& body);

 private:
  // A point of the grid: its indices along x, y and z, each from 0 to the number of cells.
  using Node = std::array<int, 3>;

  HRESULT PrepareData();
  void BuildBody(ZEOBody& body);
  // Returns null if the transformation makes the face too small.
  ZEOFace* CreateQuadFace(const Node& corner, int firstAxis, int secondAxis, const ZEOMathVector& normal,
                          ZEOPlane& plane);
  ZEOEdge* GetOrCreateEdge(const Node& start, int axis);
  ZEOVertex* GetOrCreateVertex(const Node& node);
  ZEOMathPoint GetPoint(const Node& node) const;
  std::size_t GetSlot(const Node& node) const;

  ZEOGeoPolyFactory& _Factory;
  ZEOQDPolyBasicToolKit _ToolKit;
  const ZEOMathBox& _Box;
  const ZEOMathTransformation* _Transformation;
  std::array<int, 3> _NbCells = {1, 1, 1};
  double _Overhang = 0;

  ZEOMathPoint _Origin;
  double _Steps[3];
  // By slot of the node; null until a face needs it. An edge is in the list of its axis, at the slot of its start.
  std::vector<ZEOVertex*> _Vertices;
  std::vector<ZEOEdge*> _Edges[3];
};
