/*
 * Default reactions to the events of an offset operation. Each one returns S_OK without looking at
 * its arguments, so an observer that leaves an event to this class neither stops the operation nor
 * changes anything.
 */
#include "ZEOPolygonalTools/ZEOPolyOffsetObserver2D.h"

HRESULT ZEOPolyOffsetObserver2D::ReactToAddBarFromBar(ZEOPolyBar2D*, ZEOPolyBar2D*) { return S_OK; }
HRESULT ZEOPolyOffsetObserver2D::ReactToAddBarFromVertex(ZEOPolyVertex2D*, ZEOPolyBar2D*) { return S_OK; }
HRESULT ZEOPolyOffsetObserver2D::ReactToAddVertexFromVertex(ZEOPolyVertex2D*, ZEOPolyVertex2D*) { return S_OK; }
HRESULT ZEOPolyOffsetObserver2D::ReactToCornerOffset(ZEOPolyVertex2D*, ZEOPolyBar2D*, ZEOPolyBar2D*,
                                                     const ZEORawCollPV&, unsigned char*) {
  return S_OK;
}
HRESULT ZEOPolyOffsetObserver2D::ReactToRoundOffsetVertex(ZEOPolyVertex2D*) { return S_OK; }
