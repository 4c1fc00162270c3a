/*
 * Tessellates the body of one cell and builds a bounding volume tree over the facets. New is the
 * way in: it constructs the object, runs Initialize and hands ownership to the caller only if that
 * returned S_OK. On any other result it returns null and the half-built object is deleted.
 */
#include "QDPolyBodyServices/ZEOQDPolyCellBVHTree.h"

#include "QDPolyBodyServices/ZEOQDPolyTemporaryBody.h"
#include "ZEOGeometricObjects/ZEOGeoFactory.h"
#include "ZEOQDModelInterfaces/ZEOTopology.h"
#include "ZEOQDPolyObjects/ZEOQDPolyVars.h"
#include "ZEOQDPolyUtilities/ZEOTessBodyBVHTreeBuilder.h"
#include "ZEOTessellation/ZEOKVXTessBody.h"

ZEOQDPolyCellBVHTree::ZEOQDPolyCellBVHTree(ZEOCell& cell, ZEOBody* monoCellBody)
    : _Cell(cell), _MonoCellBody(monoCellBody) {}

ZEOQDPolyCellBVHTree::~ZEOQDPolyCellBVHTree() = default;

ZEOQDPolyCellBVHTree* ZEOQDPolyCellBVHTree::New(ZEOSoftwareConfiguration* configuration, ZEOCell& cell,
                                                ZEOBody* monoCellBody, unsigned char useLargeResolution) {
  std::unique_ptr<ZEOQDPolyCellBVHTree> tree(new ZEOQDPolyCellBVHTree(cell, monoCellBody));
  return tree->Initialize(configuration, useLargeResolution) == S_OK ? tree.release() : nullptr;
}

HRESULT ZEOQDPolyCellBVHTree::Initialize(ZEOSoftwareConfiguration* configuration, unsigned char useLargeResolution) {
  if (!_MonoCellBody) {
    // Without a body from the caller a temporary one is made around the cell. A member holds it,
    // so that it lives on after this call and _MonoCellBody stays valid.
    _MadeHere = std::make_unique<ZEOQDPolyTemporaryBody>(ZEOListPtrZEOCell{&_Cell}, nullptr, configuration);
    _MonoCellBody = _MadeHere->Get();
  }
  const ZEOTolerance& tolerance = _Cell.GetContainer()->GetTolerance();
  const double sag = useLargeResolution ? tolerance.LargeResolutionForLengthTest() : tolerance.GetResolution();
  _TessBody.Reset(ZEOKVXCreateTessBody(_MonoCellBody, configuration, ZEOKVXTessellateParam(sag)));
  if (!_TessBody) return E_FAIL;
  ZEOTessBodyBVHTreeBuilder builder(1, ZEOQDPolyVars::qdpolyfacetpernode_cellbvh);
  return builder.Run(_TessBody.Get(), 0, _Tree.Out());
}
