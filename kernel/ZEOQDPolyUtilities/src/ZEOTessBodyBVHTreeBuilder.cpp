/*
 * Collects the points, curves and meshes of cells as elements, and builds a search tree from them.
 * Run lets AddElements go through the cells, Add picks the geometry for each one, and MakeTree
 * turns the elements into a ZEOTessBVHTree. Each element carries its cell, which MakeCellId hands
 * out again as a plain pointer, so the cells must outlive the use of these identifiers.
 */
#include "ZEOQDPolyUtilities/ZEOTessBodyBVHTreeBuilder.h"

#include "ZEOGeometricObjects/ZEOGeometryObjects.h"
#include "ZEOPolyhedralInterfaces/ZEOIPolyCurve.h"
#include "ZEOPolyhedralInterfaces/ZEOIPolyMesh.h"
#include "ZEOPolyhedralObjects/ZEOBVHElements.h"
#include "ZEOQDModelInterfaces/ZEOCell.h"
#include "ZEOQDPolyUtilities/ZEOExactCellId.h"
#include "ZEOTessellation/ZEOKVXTessBody.h"

namespace {

// Returns false for a cell that can't be tessellated. Volumes add nothing to their faces. Polyhedral cells are read
// directly: the tessellation would also find what they have in common, which takes longer than everything else here.
bool Add(ZEOCell& cell, ZEOKVXTessBody& tessellation, ZEOBVHElements& elements) {
  short orientation;
  if (auto* vertex = ZEOKVXCast<ZEOVertex>(&cell)) {
    ZEOMathPoint position;
    if (vertex->GetPoint(position) != S_OK) return false;
    elements.AddPoint(&cell, position);
  } else if (auto* edge = ZEOKVXCast<ZEOEdge>(&cell)) {
    const ZEOGeoPolyCurve* geoCurve = edge->GetPolyCurve();
    ZEORef<ZEOIPolyCurve> curve = ZEORef<ZEOIPolyCurve>::Share(geoCurve ? geoCurve->GetPolyCurve() : nullptr);
    // The tessellation is asked only if the edge has no polyhedral curve of its own. Negative
    // codes alone are failures.
    if (!curve && tessellation.GetPolyCurve(*edge, curve.Out(), orientation) < 0) return false;
    elements.AddCurve(&cell, *curve);
  } else if (auto* face = ZEOKVXCast<ZEOFace>(&cell)) {
    if (const ZEOGeoPolySurface* surface = face->GetPolySurface()) {
      elements.AddMesh(&cell, *surface->GetMesh());
      return true;
    }
    ZEORef<ZEOIPolySurface> surface;
    // The call demands both maps, but only the mesh is used.
    ZEOMapOfEdgeToPolySurfaceVertexLine lines;
    ZEOMapOfVertexToPolySurfaceVertex vertices;
    if (tessellation.GetPolySurface(*face, surface.Out(), orientation, lines, vertices) < 0) return false;
    elements.AddMesh(&cell, *surface->GetMesh());
  }
  return true;
}

}  // namespace

ZEOTessBVHTree::~ZEOTessBVHTree() = default;

ZEOCellId* ZEOTessBVHTree::MakeCellId(int place) const {
  // The cast relies on Add having stored a ZEOCell with every element, so elements from elsewhere
  // must do the same.
  return new ZEOExactCellId(static_cast<ZEOCell*>(GetElement(place).cell));
}

ZEOTessBodyBVHTreeBuilder::ZEOTessBodyBVHTreeBuilder(int, int) {}

HRESULT ZEOTessBodyBVHTreeBuilder::Run(ZEOKVXTessBody* tessBody, int, ZEOBVHTree*& tree, int,
                                       const ZEOListPtrZEOCell* cells) {
  // Set first, so that a failure can't leave an old pointer with the caller.
  tree = nullptr;
  ZEOBVHElements elements;
  if (!tessBody || AddElements(*tessBody, cells, elements) < 0) return E_FAIL;
  tree = elements.MakeTree<ZEOTessBVHTree>();
  return S_OK;
}

HRESULT ZEOTessBodyBVHTreeBuilder::AddElements(ZEOKVXTessBody& tessBody, const ZEOListPtrZEOCell* cells,
                                               ZEOBVHElements& elements) {
  ZEOListPtrZEOCell all;
  if (!cells) tessBody.GetCells(all);
  // One pass for each dimension sorts the elements whatever the order of the list: face, vertex,
  // edge is added as vertex, edge, face. Volumes match no pass. After a failure, the elements of
  // earlier cells remain in the output.
  for (int dimension = 0; dimension < 3; ++dimension) {
    for (ZEOCell* cell : cells ? *cells : all) {
      if (cell->GetDimension() == dimension && !Add(*cell, tessBody, elements)) return E_FAIL;
    }
  }
  // A list of volumes alone ends here with E_FAIL, since it adds no element.
  return elements.IsEmpty() ? E_FAIL : S_OK;
}
