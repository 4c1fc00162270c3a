#pragma once

#include "ZEOPolygonalTools/ZEOPolyPolygon2D.h"
#include "ZEOPolyhedralMathematics/ZEOPointGrid.h"

namespace Planar {

using VertexGrid = ZEOPointGrid<ZEOMathPoint2D, ZEOPolyVertex2D*>;

// Merges vertices within the reach of the grid. The first one is kept and added to the grid. Bars between merged
// vertices are removed.
HRESULT JoinNearVertices(ZEOPolyPolygon2D& polygon, VertexGrid& grid);

}  // namespace Planar
