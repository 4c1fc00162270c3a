/*
 * Gives the notifications about changes of a polygon their default answers. Each one ignores its
 * arguments, changes nothing and returns S_OK, so an observer that relies on them neither reacts
 * to a change nor reports a failure.
 */
#include "ZEOPolygonalTools/ZEOPolyPolygonObserver2D.h"

ZEOPolyPolygonObserver2D::~ZEOPolyPolygonObserver2D() = default;
HRESULT ZEOPolyPolygonObserver2D::PrepareToRemoveVertex(ZEOPolyVertex2D*) { return S_OK; }
HRESULT ZEOPolyPolygonObserver2D::PrepareToRemoveBar(ZEOPolyBar2D*) { return S_OK; }
HRESULT ZEOPolyPolygonObserver2D::PrepareToRemoveFace(ZEOPolyFace2D*) { return S_OK; }
HRESULT ZEOPolyPolygonObserver2D::PrepareToMergeVertices(ZEOPolyVertex2D*, ZEOPolyVertex2D*) { return S_OK; }
HRESULT ZEOPolyPolygonObserver2D::ReactToSplitBar(ZEOPolyBar2D*, ZEOPolyVertex2D*, ZEOPolyBar2D*) { return S_OK; }
HRESULT ZEOPolyPolygonObserver2D::PrepareToMergeBars(ZEOPolyBar2D*, ZEOPolyBar2D*) { return S_OK; }
HRESULT ZEOPolyPolygonObserver2D::ReactToAddFace(ZEOPolyFace2D*) { return S_OK; }
