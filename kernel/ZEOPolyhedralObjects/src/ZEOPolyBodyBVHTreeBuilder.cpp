/*
 * Collects the cells of a body and builds a bounding volume tree from them. Entity type 0 takes
 * vertices, edges and faces, type 1 only faces, and other types fail with a null tree.
 */
#include "ZEOPolyhedralObjects/ZEOPolyBodyBVHTreeBuilder.h"

#include "ZEOPolyhedralInterfaces/ZEOIPolyPoint.h"
#include "ZEOPolyhedralObjects/ZEOBVHElements.h"
#include "ZEOPolyhedralObjects/ZEOPolyEdgeUse.h"

ZEOPolyBodyBVHTreeBuilder::ZEOPolyBodyBVHTreeBuilder(int, int, int, double) {}

HRESULT ZEOPolyBodyBVHTreeBuilder::Run(ZEOPolyBody* body, const ZEOMathTransformation* transformation, int entityType,
                                       ZEOBVHTree*& tree, int) {
  tree = nullptr;
  if (!body || entityType < 0 || entityType > 1) return E_FAIL;
  ZEOBVHElements elements(transformation);
  elements.Keep(*body);
  if (entityType == 0) {
    for (int i = 1; i <= body->GetNbVertices(); ++i) {
      const ZEOPolyVertexPointIterator it(body->GetVertex(i));
      ZEOMathPoint point;
      // A vertex enters with its first point; one without points or without a position is left
      // out.
      if (!it.End() && it.GetPoint()->GetPosition(point) >= 0) elements.AddPoint(body->GetVertex(i), point);
    }
    for (int i = 1; i <= body->GetNbEdges(); ++i) {
      // An edge without any curve has no shape to add, so it is skipped.
      if (ZEOIPolyCurve* curve = ZEOPolyGetAnyCurve(*body->GetEdge(i))) elements.AddCurve(body->GetEdge(i), *curve);
    }
  }
  for (int i = 1; i <= body->GetNbFaces(); ++i) {
    elements.AddMesh(body->GetFace(i), *body->GetFace(i)->GetSurface()->GetMesh());
  }
  tree = elements.MakeTree();
  return S_OK;
}
