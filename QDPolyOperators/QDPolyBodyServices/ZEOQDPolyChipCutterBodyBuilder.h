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

// Makes the grid that cuts a box into equal cells: the planes between them, each as one face a cell and each face in a
// shell of its own. Faces share edges and vertices, also across planes.
class ZEO_OPERATORS_API ZEOQDPolyChipCutterBodyBuilder {
 public:
  // The transformation, if any, moves the grid to its place.
  ZEOQDPolyChipCutterBodyBuilder(ZEOGeoPolyFactory& factory, const ZEOMathBox& box,
                                 const ZEOMathTransformation* transformation, ZEOSoftwareConfiguration* configuration);

  // 1 by default.
  void SetNbCellsAlongXAxis(int count) { _NbCells[0] = count; }
  void SetNbCellsAlongYAxis(int count) { _NbCells[1] = count; }
  void SetNbCellsAlongZAxis(int count) { _NbCells[2] = count; }
  // How far all planes reach out of the box; 0 by default.
  void SetOverhang(double length) { _Overhang = length; }

  // 1 when there is nothing to cut; E_FAIL for an empty box and for cells that would be too thin or too many.
  [[nodiscard]] HRESULT Run(ZEOBody*& body);

 private:
  // A point of the grid by its indexes along x, y and z, each from 0 to the number of cells.
  using Node = std::array<int, 3>;

  HRESULT PrepareData();
  void BuildBody(ZEOBody& body);
  // Null when the transformation leaves too little of it.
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
  // By the slots of the nodes; null until a face needs them. An edge stands at its start in the list of its axis.
  std::vector<ZEOVertex*> _Vertices;
  std::vector<ZEOEdge*> _Edges[3];
};
