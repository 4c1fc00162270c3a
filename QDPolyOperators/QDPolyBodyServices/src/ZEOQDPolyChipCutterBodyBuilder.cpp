/*
 * Builds a body of flat quad faces that divide a box into a grid of cells. Run lets PrepareData
 * check the input, set the grid steps and size the caches; only then can BuildBody go through the
 * inner layers of each axis. Every face gets a shell of its own, yet neighbouring faces share
 * edges and vertices, because these are created on demand and cached by grid node. Faces go
 * through the cached edges, and those through the cached vertices.
 */
#include "QDPolyBodyServices/ZEOQDPolyChipCutterBodyBuilder.h"

#include <cstdint>

#include "ZEOGeometricObjects/ZEOGeoFactory.h"
#include "ZEOGeometricObjects/ZEOGeometryObjects.h"
#include "ZEOMathematics/ZEOMathBox.h"
#include "ZEOMathematics/ZEOMathPlane.h"
#include "ZEOMathematics/ZEOMathTransformation.h"
#include "ZEOPolyhedralObjects/ZEOPolyCompactMeshConst.h"
#include "ZEOQDModelInterfaces/ZEOTopology.h"
#include "ZEOQDPolyFlatFace.h"

ZEOQDPolyChipCutterBodyBuilder::ZEOQDPolyChipCutterBodyBuilder(ZEOGeoPolyFactory& factory, const ZEOMathBox& box,
                                                               const ZEOMathTransformation* transformation,
                                                               ZEOSoftwareConfiguration* configuration)
    : _Factory(factory), _ToolKit(factory, configuration), _Box(box), _Transformation(transformation) {}

HRESULT ZEOQDPolyChipCutterBodyBuilder::Run(ZEOBody*& body) {
  body = nullptr;
  const HRESULT result = PrepareData();
  // S_FALSE also ends here with a null body: there is nothing to cut.
  if (result != S_OK) return result;
  body = _Factory.CreateBody();
  BuildBody(*body);
  return S_OK;
}

HRESULT ZEOQDPolyChipCutterBodyBuilder::PrepareData() {
  constexpr std::int64_t MostNodes = 10'000'000;  // more would need too much memory
  if (_Box.IsEmpty()) return E_FAIL;
  std::int64_t nbNodes = 1;
  for (const int count : _NbCells) {
    if (count < 1) return E_FAIL;
    nbNodes *= std::int64_t{count} + 1;
    // Testing after each factor keeps the product far from overflow, as it is at most 10'000'000
    // before the next 32-bit count comes in.
    if (nbNodes > MostNodes) return E_FAIL;
  }
  if (_NbCells == std::array{1, 1, 1}) return S_FALSE;

  _Origin = _Box.GetLow();
  const double thinnest = _Factory.GetTolerance().LargeResolutionForLengthTest();
  for (int axis = 0; axis < 3; ++axis) {
    const double length = _Box.GetSize(axis);
    // A cell may not be thinner than this. With a limit of 0.1 and a length of 1, 5 cells get
    // steps of 0.2, while 20 cells would need 2 and fail.
    if (_NbCells[axis] * thinnest <= length) {
      _Steps[axis] = length / _NbCells[axis];
    } else if (_NbCells[axis] == 1) {
      // A box that is too thin along an undivided axis is thickened evenly. A length of 0 at 5
      // with a limit of 0.1 becomes 4.95 to 5.05.
      _Origin.SetCoord(axis, _Origin.GetCoord(axis) - thinnest / 2);
      _Steps[axis] = length + thinnest;
    } else {
      return E_FAIL;
    }
  }
  _Vertices.assign(nbNodes, nullptr);
  // Each axis has a slot for every node, though the last node along it starts no edge. This way
  // GetSlot serves vertices and edges alike.
  for (std::vector<ZEOEdge*>& edges : _Edges) edges.assign(nbNodes, nullptr);
  return S_OK;
}

void ZEOQDPolyChipCutterBodyBuilder::BuildBody(ZEOBody& body) {
  ZEOMathDirection directions[3] = {ZEOMathI, ZEOMathJ, ZEOMathK};
  if (_Transformation) {
    // Only the directions are transformed here, since GetPoint already transforms the points.
    for (ZEOMathDirection& direction : directions) direction = ZEOMathDirection(*_Transformation * direction);
  }
  for (int across = 0; across < 3; ++across) {
    const int first = (across + 1) % 3, second = (across + 2) % 3;
    Node node{};
    // The outermost layers are sides of the box and get no faces. With 3 cells, the layers are 1
    // and 2.
    for (node[across] = 1; node[across] < _NbCells[across]; ++node[across]) {
      // The loop over the second axis has no start value of its own, so it relies on this reset
      // for each layer.
      node[first] = node[second] = 0;
      const ZEOMathPlane plane(GetPoint(node), directions[first], directions[second]);
      ZEOPlane* surface = _Factory.CreatePlane(plane);
      for (; node[second] < _NbCells[second]; ++node[second]) {
        for (node[first] = 0; node[first] < _NbCells[first]; ++node[first]) {
          ZEOFace* face = CreateQuadFace(node, first, second, plane.GetNormal(), *surface);
          // A face that can't be made is left out, and the others are still built.
          if (!face) continue;
          ZEOShell* shell = _Factory.CreateShell();
          shell->AddCell(*face, 1);
          body.AddDomain(*shell);
        }
      }
    }
  }
}

ZEOFace* ZEOQDPolyChipCutterBodyBuilder::CreateQuadFace(const Node& corner, int firstAxis, int secondAxis,
                                                        const ZEOMathVector& normal, ZEOPlane& plane) {
  Node besideFirst = corner, besideSecond = corner, opposite = corner;
  ++besideFirst[firstAxis], ++opposite[firstAxis];
  ++besideSecond[secondAxis], ++opposite[secondAxis];
  const ZEOMathPoint corners[4] = {GetPoint(corner), GetPoint(besideFirst), GetPoint(opposite), GetPoint(besideSecond)};
  ZEOEdge* const edges[4] = {GetOrCreateEdge(corner, firstAxis), GetOrCreateEdge(besideFirst, secondAxis),
                             GetOrCreateEdge(besideSecond, firstAxis), GetOrCreateEdge(corner, secondAxis)};
  for (const ZEOEdge* edge : edges) {
    if (!edge) return nullptr;
  }
  // The cached edges run towards the higher node. On the way round the quad, the third and fourth
  // are therefore passed backwards.
  constexpr short orientations[4] = {1, 1, -1, -1};
  const auto mesh = ZEOQDPolyCreateFlatMesh(corners, 4, normal);
  return ZEOQDPolyCreateFlatFace(_Factory, *mesh, edges, orientations, 4, &plane, 1);
}

ZEOEdge* ZEOQDPolyChipCutterBodyBuilder::GetOrCreateEdge(const Node& start, int axis) {
  // The reference writes straight into the cache. It stays valid because the arrays aren't resized
  // during the build.
  ZEOEdge*& edge = _Edges[axis][GetSlot(start)];
  if (!edge) {
    Node end = start;
    ++end[axis];
    ZEOVertex* const vertices[2] = {GetOrCreateVertex(start), GetOrCreateVertex(end)};
    edge = _ToolKit.BuildLinearEdgeBetweenPolyVertices(vertices);
  }
  return edge;
}

ZEOVertex* ZEOQDPolyChipCutterBodyBuilder::GetOrCreateVertex(const Node& node) {
  ZEOVertex*& vertex = _Vertices[GetSlot(node)];
  if (!vertex) vertex = _ToolKit.BuildPolyVertexInSpace(GetPoint(node));
  return vertex;
}

ZEOMathPoint ZEOQDPolyChipCutterBodyBuilder::GetPoint(const Node& node) const {
  double offset[3];
  for (int axis = 0; axis < 3; ++axis) {
    // The outer nodes move outwards, so the faces stick out of the box. With 2 cells, a step of 5
    // and an overhang of 1, the offsets are -1, 5 and 11.
    const double beyond = node[axis] == 0 ? -_Overhang : node[axis] == _NbCells[axis] ? _Overhang : 0;
    offset[axis] = node[axis] * _Steps[axis] + beyond;
  }
  const ZEOMathPoint point = _Origin + ZEOMathVector(offset[0], offset[1], offset[2]);
  return _Transformation ? *_Transformation * point : point;
}

std::size_t ZEOQDPolyChipCutterBodyBuilder::GetSlot(const Node& node) const {
  // With 2, 3 and 4 cells, node (1, 2, 3) gets slot (3 * 4 + 2) * 3 + 1 = 43 of 60.
  return (node[2] * (_NbCells[1] + std::size_t{1}) + node[1]) * (_NbCells[0] + std::size_t{1}) + node[0];
}
