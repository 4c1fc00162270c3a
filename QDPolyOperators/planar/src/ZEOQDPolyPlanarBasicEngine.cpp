/*
 * Supplies the defaults for planar engines: an observer that counts events, projection onto a
 * plane, and the handover of the result. Each observer method answers S_OK, so counting alone
 * never stops an operation; a derived observer has to call it to keep the counts right.
 */
#include "planar/ZEOQDPolyPlanarBasicEngine.h"

#include <utility>

#include "ZEOQDModelInterfaces/ZEOTopology.h"

ZEOQDPolyPlanarEngineObserver2D::~ZEOQDPolyPlanarEngineObserver2D() = default;

HRESULT ZEOQDPolyPlanarEngineObserver2D::PrepareToMergeVertices(ZEOPolyVertex2D*, ZEOPolyVertex2D*) {
  ++_Events.nbMergedVertices;
  return S_OK;
}
HRESULT ZEOQDPolyPlanarEngineObserver2D::ReactToSplitBar(ZEOPolyBar2D*, ZEOPolyVertex2D*, ZEOPolyBar2D*) {
  ++_Events.nbSplitBars;
  return S_OK;
}
HRESULT ZEOQDPolyPlanarEngineObserver2D::PrepareToMergeBars(ZEOPolyBar2D*, ZEOPolyBar2D*) {
  ++_Events.nbMergedBars;
  return S_OK;
}

ZEOQDPolyPlanarBasicEngine::ZEOQDPolyPlanarBasicEngine(ZEOGeoPolyFactory& factory, ZEOBody& body,
                                                       ZEOSoftwareConfiguration* configuration,
                                                       const ZEOMathPlane& plane)
    : ZEOQDPolyBodyBasicEngine(factory, body, configuration), _Plane(plane) {}

ZEOQDPolyPlanarBasicEngine::~ZEOQDPolyPlanarBasicEngine() = default;

bool ZEOQDPolyPlanarBasicEngine::ProjectPoint2D(const ZEOMathPoint& point, ZEOMathPoint2D& image, double* depth) const {
  image = _Plane.Project(point);
  // The depth is signed, so points on opposite sides of the plane differ in sign.
  if (depth) *depth = _Plane.GetSignedDistance(point);
  return true;
}

void ZEOQDPolyPlanarBasicEngine::SetResult(ZEOBody* body) {
  _Working.RemoveAll();
  _Result = _Working.Add(body);
}

ZEOBody* ZEOQDPolyPlanarBasicEngine::TakeResult(ZEOListPtrZEODomain* domains) {
  // The domains have to be copied before the list is emptied. Afterwards, neither they nor the
  // body remain here.
  if (domains) *domains = _ResultDomains;
  _ResultDomains.RemoveAll();
  return _Working.Release(std::exchange(_Result, nullptr));
}
