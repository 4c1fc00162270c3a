#include "ZEOPolyhedralObjects/ZEOPolyBodyBVHTreeBuilder.h"

#include <tbb/parallel_for.h>

#include <utility>

#include "ZEOMathematics/ZEOMathTransformation.h"
#include "ZEOPolyhedralInterfaces/ZEOIPolyCurve.h"
#include "ZEOPolyhedralInterfaces/ZEOIPolyMesh.h"
#include "ZEOPolyhedralInterfaces/ZEOIPolyPoint.h"
#include "ZEOPolyhedralObjects/ZEOPolyEdgeUse.h"

namespace {

class Collector {
 public:
  Collector(const ZEOPolyBody& body, const ZEOMathTransformation* transformation) : _transformation(transformation) {
    Keep(body);
  }

  void AddVertex(ZEOPolyVertex* vertex) {
    const ZEOPolyVertexPointIterator point(vertex);
    ZEOMathPoint position;
    if (point.End() || point.GetPoint()->GetPosition(position) < 0) return;
    _elements.push_back({ZEOBVHTree::Point, 0, vertex, nullptr, {Move(position)}});
  }

  void AddEdge(ZEOPolyEdge* edge) {
    ZEOIPolyCurve* curve = ZEOPolyGetAnyCurve(*edge);
    if (!curve) return;
    Keep(*curve);
    ZEOMathPoint start, end;
    curve->GetVertexPosition(1, start);
    start = Move(start);
    for (int bar = 1; bar < curve->GetNbVertices(); ++bar, start = end) {
      curve->GetVertexPosition(bar + 1, end);
      end = Move(end);
      _elements.push_back({ZEOBVHTree::Bar, bar, edge, curve, {start, end}});
    }
  }

  void AddFace(ZEOPolyFace* face) {
    ZEOIPolyMesh* mesh = face->GetSurface()->GetMesh();
    Keep(*mesh);
    const ZEOPolyMeshView view = mesh->GetView();
    const std::size_t first = _elements.size();
    _elements.resize(first + view.count);
    tbb::parallel_for(0, view.count, [&](int k) {
      const int triangle = view.GetTriangleId(k);
      const auto [a, b, c] = view.GetVertices(triangle);
      _elements[first + k] = {ZEOBVHTree::Triangle,
                              triangle,
                              face,
                              mesh,
                              {Move(view.position[a]), Move(view.position[b]), Move(view.position[c])}};
    });
  }

  ZEOBVHTree* MakeTree() { return new ZEOBVHTree(std::move(_elements), std::move(_kept)); }

 private:
  void Keep(const ZEOPolyRefCounted& object) { _kept.push_back(ZEORef<const ZEOPolyRefCounted>::Share(&object)); }
  ZEOMathPoint Move(const ZEOMathPoint& point) const { return _transformation ? *_transformation * point : point; }

  const ZEOMathTransformation* _transformation;
  std::vector<ZEOBVHTree::Element> _elements;
  std::vector<ZEORef<const ZEOPolyRefCounted>> _kept;
};

}  // namespace

ZEOPolyBodyBVHTreeBuilder::ZEOPolyBodyBVHTreeBuilder(int, int, int, double) {}

HRESULT ZEOPolyBodyBVHTreeBuilder::Run(ZEOPolyBody* body, const ZEOMathTransformation* transformation, int entityType,
                                       ZEOBVHTree*& tree, int) {
  tree = nullptr;
  if (!body || entityType < 0 || entityType > 1) return E_FAIL;
  Collector collector(*body, transformation);
  if (entityType == 0) {
    for (int i = 1; i <= body->GetNbVertices(); ++i) collector.AddVertex(body->GetVertex(i));
    for (int i = 1; i <= body->GetNbEdges(); ++i) collector.AddEdge(body->GetEdge(i));
  }
  for (int i = 1; i <= body->GetNbFaces(); ++i) collector.AddFace(body->GetFace(i));
  tree = collector.MakeTree();
  return S_OK;
}
