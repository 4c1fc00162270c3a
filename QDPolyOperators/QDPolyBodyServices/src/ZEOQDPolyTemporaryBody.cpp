/*
 * Wraps cells or a domain in a body and removes that body from its factory when the object is
 * destroyed, along with the domains made for it.
 */
#include "QDPolyBodyServices/ZEOQDPolyTemporaryBody.h"

#include "QDPolyBodyServices/ZEOQDPolyBasicToolKit.h"
#include "ZEOGeometricObjects/ZEOGeoFactory.h"
#include "ZEOQDModelInterfaces/ZEOTopology.h"
#include "ZEOTopologicalObjects/ZEOTopTools.h"

ZEOQDPolyTemporaryBody::ZEOQDPolyTemporaryBody(const ZEOListPtrZEOCell& cells, const ZEORawCollint* orientations,
                                               ZEOSoftwareConfiguration* configuration) {
  // Without a first cell there is no factory to use, so `_Body` stays null and the destructor does
  // nothing.
  if (!cells.Get(1)) return;
  const ZEOQDPolyBasicToolKit kit(*ZEOGeoPolyFactory::GetPolyFactory(cells[1]->GetContainer()), configuration);
  _Body = kit.CreateBodyFromListOfCells(cells, orientations, &_Domains);
}

ZEOQDPolyTemporaryBody::ZEOQDPolyTemporaryBody(ZEODomain& domain)
    : _Body(ZEOTopTools::CreateBodyWithTheSameTypeOf(domain)) {
  // The domain is the caller's, so it isn't added to `_Domains`, and the destructor doesn't remove
  // it itself.
  _Body->AddDomain(domain);
}

ZEOQDPolyTemporaryBody::~ZEOQDPolyTemporaryBody() {
  if (!_Body) return;
  ZEOGeoFactory& factory = *_Body->GetContainer();
  factory.Remove(_Body, 0);
  for (ZEODomain* domain : _Domains) factory.Remove(domain, 0);
}
