#pragma once

#include "ZEOPolygonalTools/ZEOPolyPolygon2D.h"
#include "ZEOPolyhedralMathematics/ZEOPointGrid.h"

namespace Planar {

using VertexGrid = ZEOPointGrid<ZEOMathPoint2D, ZEOPolyVertex2D*>;

// Of vertices within the reach of the grid the first stays, and goes into it. Bars between them go.
HRESULT JoinNearVertices(ZEOPolyPolygon2D& polygon, VertexGrid& grid);

}  // namespace Planar
