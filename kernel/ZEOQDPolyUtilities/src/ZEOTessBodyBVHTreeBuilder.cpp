#include "ZEOQDPolyUtilities/ZEOTessBodyBVHTreeBuilder.h"

#include <utility>

#include "ZEOPolyhedralInterfaces/ZEOIPolyCurve.h"
#include "ZEOPolyhedralInterfaces/ZEOIPolyMesh.h"
#include "ZEOPolyhedralObjects/ZEOPolyPoint.h"
#include "ZEOQDModelInterfaces/ZEOCell.h"
#include "ZEOQDPolyUtilities/ZEOExactCellId.h"
#include "ZEOTessellation/ZEOKVXTessBody.h"

namespace {

class Collector {
 public:
  explicit Collector(ZEOKVXTessBody& tessellation) : _Tessellation(tessellation) {}

  // No for a cell that cannot be tessellated. Volumes add nothing to their faces.
  bool Add(ZEOCell& cell) {
    if (auto* vertex = ZEOKVXCast<ZEOVertex>(&cell)) return AddVertex(*vertex);
    if (auto* edge = ZEOKVXCast<ZEOEdge>(&cell)) return AddEdge(*edge);
    if (auto* face = ZEOKVXCast<ZEOFace>(&cell)) return AddFace(*face);
    return true;
  }

  ZEOBVHTree* MakeTree() {
    return _Elements.empty() ? nullptr : new ZEOTessBVHTree(std::move(_Elements), std::move(_Kept));
  }

 private:
  bool AddVertex(ZEOVertex& vertex) {
    ZEORef<ZEOPolyPoint> point;
    ZEOMathPoint position;
    if (_Tessellation.GetPolyPoint(vertex, point.Out()) < 0 || point->GetPosition(position) < 0) return false;
    _Elements.push_back({ZEOBVHTree::Point, 0, static_cast<ZEOCell*>(&vertex), nullptr, {position}});
    return true;
  }

  bool AddEdge(ZEOEdge& edge) {
    ZEORef<ZEOIPolyCurve> curve;
    short orientation;
    if (_Tessellation.GetPolyCurve(edge, curve.Out(), orientation) < 0) return false;
    Keep(*curve);
    ZEOMathPoint start, end;
    curve->GetVertexPosition(1, start);
    for (int bar = 1; bar < curve->GetNbVertices(); ++bar, start = end) {
      curve->GetVertexPosition(bar + 1, end);
      _Elements.push_back({ZEOBVHTree::Bar, bar, static_cast<ZEOCell*>(&edge), curve.Get(), {start, end}});
    }
    return true;
  }

  bool AddFace(ZEOFace& face) {
    ZEORef<ZEOIPolySurface> surface;
    short orientation;
    ZEOMapOfEdgeToPolySurfaceVertexLine lines;
    ZEOMapOfVertexToPolySurfaceVertex vertices;
    if (_Tessellation.GetPolySurface(face, surface.Out(), orientation, lines, vertices) < 0) return false;
    ZEOIPolyMesh* mesh = surface->GetMesh();
    Keep(*mesh);
    const ZEOPolyMeshView view = mesh->GetView();
    for (int k = 0; k < view.count; ++k) {
      const int triangle = view.GetTriangleId(k);
      const auto [a, b, c] = view.GetVertices(triangle);
      _Elements.push_back({ZEOBVHTree::Triangle,
                           triangle,
                           static_cast<ZEOCell*>(&face),
                           mesh,
                           {view.position[a], view.position[b], view.position[c]}});
    }
    return true;
  }

  void Keep(const ZEOPolyRefCounted& object) { _Kept.push_back(ZEORef<const ZEOPolyRefCounted>::Share(&object)); }

  ZEOKVXTessBody& _Tessellation;
  std::vector<ZEOBVHTree::Element> _Elements;
  std::vector<ZEORef<const ZEOPolyRefCounted>> _Kept;
};

}  // namespace

ZEOTessBVHTree::~ZEOTessBVHTree() = default;

ZEOCellId* ZEOTessBVHTree::MakeCellId(int place) const {
  return new ZEOExactCellId(static_cast<ZEOCell*>(GetElement(place).cell));
}

ZEOTessBodyBVHTreeBuilder::ZEOTessBodyBVHTreeBuilder(int, int) {}

HRESULT ZEOTessBodyBVHTreeBuilder::Run(ZEOKVXTessBody* tessBody, int, ZEOBVHTree*& tree, int,
                                       const ZEOListPtrZEOCell* cells) {
  tree = nullptr;
  if (!tessBody) return E_FAIL;
  ZEOListPtrZEOCell all;
  if (!cells) tessBody->GetCells(all);
  Collector collector(*tessBody);
  for (int dimension = 0; dimension < 3; ++dimension) {
    for (ZEOCell* cell : cells ? *cells : all) {
      if (cell->GetDimension() == dimension && !collector.Add(*cell)) return E_FAIL;
    }
  }
  tree = collector.MakeTree();
  return tree ? S_OK : E_FAIL;
}
