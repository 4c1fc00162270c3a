/*
 * Answers questions about bodies and domains: which check labels they carry, which points they
 * consist of, whether their boxes meet or leave the model. The label queries and DumpLabels share
 * one helper that keeps the existence of a label apart from its value. The geometric queries read
 * vertices, polyhedral curves and meshes, or bounding boxes, and leave the topology as it is.
 */
#include "ZEOQDPolyObjects/ZEOQDPolyTopoTools.h"

#include "ZEOGeometricObjects/ZEOGeoFactory.h"
#include "ZEOGeometricObjects/ZEOGeometryObjects.h"
#include "ZEOPolyhedralInterfaces/ZEOIPolyMesh.h"
#include "ZEOPolyhedralMathematics/ZEOBoxTree.h"
#include "ZEOQDModelInterfaces/ZEOTopology.h"
#include "ZEOQDPolyObjects/ZEOQDPolyTrace.h"
#include "ZEOTopologicalObjects/ZEOBodyDuplicator.h"

namespace {

// The result only tells whether there is a label; its value goes to the optional output. A stored
// label 0 gives the result 1 and the value 0, while a missing label gives the result 0 and leaves
// the output unchanged.
unsigned char GetLabel(const ZEOTopology& topology, int kind, unsigned char* value) {
  int label = 0;
  if (!topology.GetLabel(kind, label)) return 0;
  if (value) *value = static_cast<unsigned char>(label);
  return 1;
}

void AppendMeshVertices(const ZEOIPolyMesh& mesh, ZEOListValZEOMathPoint& points) {
  ZEOIPolyMeshVertexIterator vertex(&mesh);
  for (vertex.Begin(); !vertex.End(); ++vertex) {
    ZEOMathPoint position;
    mesh.GetVertexPosition(vertex.GetVertexId(), position);
    points.Append(position);
  }
}

}  // namespace

unsigned char ZEOQDPolyTopoTools::HasBodyGeoLabel(const ZEOBody& body, unsigned char* value) {
  return GetLabel(body, ZEOTopology::GeometricLabel, value);
}
unsigned char ZEOQDPolyTopoTools::HasDomainGeoLabel(const ZEODomain& domain, unsigned char* value) {
  return GetLabel(domain, ZEOTopology::GeometricLabel, value);
}
unsigned char ZEOQDPolyTopoTools::HasBodyTopoLabel(const ZEOBody& body, unsigned char* value) {
  return GetLabel(body, ZEOTopology::TopologicalLabel, value);
}
unsigned char ZEOQDPolyTopoTools::HasDomainTopoLabel(const ZEODomain& domain, unsigned char* value) {
  return GetLabel(domain, ZEOTopology::TopologicalLabel, value);
}

HRESULT ZEOQDPolyTopoTools::SetBodyGeoLabel(ZEOBody& body, unsigned char value) {
  body.SetLabel(ZEOTopology::GeometricLabel, value);
  return S_OK;
}

void ZEOQDPolyTopoTools::DumpLabels(const ZEOBody& body) {
  const auto textOf = [&body](int kind) {
    unsigned char value = 0;
    // The label must be looked up before its value is tested, or a missing label would read as
    // "errors".
    return !GetLabel(body, kind, &value) ? "none" : value ? "valid" : "errors";
  };
  QDPOLYTRA("%s#%u labels: geometry %s, topology %s\n", body.GetTypeName(), body.GetTag(),
            textOf(ZEOTopology::GeometricLabel), textOf(ZEOTopology::TopologicalLabel));
}

// Appends to the list without emptying it. Positions aren't compared, so one point can come from a
// vertex, a curve and a mesh. Edges and faces without polyhedral geometry add nothing.
void ZEOQDPolyTopoTools::GetListOfAll3DPoints(ZEOBody& body, ZEOListValZEOMathPoint& points) {
  for (ZEOCell* cell : body.GetCells()) {
    ZEOMathPoint position;
    if (ZEOVertex* vertex = ZEOKVXCast<ZEOVertex>(cell)) {
      if (vertex->GetPoint(position) == S_OK) points.Append(position);
    } else if (ZEOEdge* edge = ZEOKVXCast<ZEOEdge>(cell)) {
      const ZEOGeoPolyCurve* curve = edge->GetPolyCurve();
      ZEOListValZEOMathPoint curvePoints;
      if (curve) curve->GetPoints(&curvePoints);
      points.Append(curvePoints);
    } else if (ZEOFace* face = ZEOKVXCast<ZEOFace>(cell)) {
      if (const ZEOGeoPolySurface* surface = face->GetPolySurface()) AppendMeshVertices(*surface->GetMesh(), points);
    }
  }
}

unsigned char ZEOQDPolyTopoTools::DoBoxesMeet(const ZEOListPtrZEODomain& domains, double tolerance) {
  std::vector<ZEOMathBox> boxes;
  // Each domain gets a box, whatever GetBoundingBox returns, so that a box has the same index as
  // its domain.
  for (const ZEODomain* domain : domains) domain->GetBoundingBox(boxes.emplace_back());
  bool isFound = false;
  ZEOBoxTree tree;
  const std::vector<int> order = tree.Build(boxes);
  // Serves both to prune the tree and to test single pairs. After the first hit it refuses
  // everything, which cuts the rest of the walk short.
  const auto doMeet = [&](const ZEOMathBox& one, const ZEOMathBox& other) {
    return !isFound && one.IsIntersecting(other, tolerance);
  };
  // The tree reports places in its own order, and `order` leads from a place back to the index in
  // `boxes`. With fewer than two domains there is no pair, and the result is 0.
  tree.ForEachOwnPair(doMeet,
                      [&](int one, int other) { isFound = isFound || doMeet(boxes[order[one]], boxes[order[other]]); });
  return isFound;
}

unsigned char ZEOQDPolyTopoTools::LeavesModel(const ZEOBody& body) {
  ZEOMathBox box;
  // A body without a box counts as staying inside.
  if (body.GetBoundingBox(box) != S_OK) return 0;
  const double size = body.GetContainer()->GetTolerance().ModelSize();
  // The model is a cube around the origin. With a size of 1000, a box that reaches x = 1001 leaves
  // it.
  return !ZEOMathBox(-size, size, -size, size, -size, size).IsContaining(box);
}

ZEOBodyDuplicator* ZEOQDPolyTopoTools::CreateSmartBodyDuplicator(ZEOBody& source, ZEOBody& target,
                                                                 const ZEOTopData& topData, int) {
  return target.CreateDuplicator(source, topData);
}
