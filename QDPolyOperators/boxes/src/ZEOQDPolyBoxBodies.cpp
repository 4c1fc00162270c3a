/*
 * Collects the bodies that stand for a topology and, if it is exact, replaces them by tessellated
 * images. The constructor does all the work: it selects the bodies by the type of topology, wraps
 * parts in temporary bodies through Hold, and then calls Tessellate if needed. A topology of
 * another type, or a body without domains, leaves the list empty.
 */
#include "ZEOQDPolyBoxBodies.h"

#include "ZEOGeometricObjects/ZEOGeoFactory.h"
#include "ZEOQDModelInterfaces/ZEOTopology.h"
#include "ZEOQDOperatorsInterfaces/ZEOExactOperators.h"
#include "ZEOTopologicalObjects/ZEOTopTools.h"
#include "public/ZEOQDPolyMultiBodyTessOper.h"

template <class... Arguments>
void ZEOQDPolyBoxBodies::Hold(Arguments&&... arguments) {
  // The holder stays in _Holders even if it has no body, while _Bodies lists only bodies that
  // exist. These are plain pointers, so the holders must live as long as the list is used.
  _Holders.push_back(std::make_unique<ZEOQDPolyTemporaryBody>(std::forward<Arguments>(arguments)...));
  if (ZEOBody* body = _Holders.back()->Get()) _Bodies.Append(body);
}

ZEOQDPolyBoxBodies::ZEOQDPolyBoxBodies(ZEOTopology& topology, ZEOSoftwareConfiguration* configuration) {
  if (auto* body = ZEOKVXCast<ZEOBody>(&topology)) {
    // A body with one domain can be used as it is. With several, each domain gets a temporary
    // body, so that each can have its own box.
    if (body->GetNbDomains() == 1) _Bodies.Append(body);
    if (body->GetNbDomains() > 1) {
      for (ZEODomain* held : body->GetDomains()) Hold(*held);
    }
  } else if (ZEOKVXCast<ZEOVertexInFace>(&topology) || ZEOKVXCast<ZEOLoop>(&topology)) {
    ZEOListPtrZEOCell cells;  // only faces have such domains
    topology.GetCells(cells, topology.GetDimension());
    Hold(cells, nullptr, configuration);
  } else if (auto* domain = ZEOKVXCast<ZEODomain>(&topology)) {
    Hold(*domain);
  } else if (auto* cell = ZEOKVXCast<ZEOCell>(&topology)) {
    Hold(ZEOListPtrZEOCell{cell}, nullptr, configuration);
  }
  // The test looks at the given topology, not at the temporary bodies made from it.
  if (!ZEOTopTools::IsAKVXPolyhedralTopology(&topology)) Tessellate(*topology.GetContainer(), configuration);
}

// Replaces exact bodies by polyhedral images.
void ZEOQDPolyBoxBodies::Tessellate(ZEOGeoFactory& factory, ZEOSoftwareConfiguration* configuration) {
  const std::unique_ptr<ZEOQDPolyMultiBodyTessOper> tessellation(
      ZEOCreatePolyMultiBodyTessOper(&factory, configuration));
  tessellation->AllowInvalidResults(1);
  const std::unique_ptr<ZEOPQDTessParamAccess> access(ZEOPQDCreateTessParamAccess(&factory, configuration));
  // Without a sag value the operator keeps its own setting.
  if (access && access->GetSagValue(CoarseTessAccuracy, _Sag) == S_OK) tessellation->SetSag(_Sag);
  for (ZEOBody* body : _Bodies) tessellation->AddTopology(*body);
  // The sources are set aside because _Bodies is refilled with images. If the run fails, the list
  // stays empty rather than holding exact bodies, and a source without an image is dropped.
  const ZEOListPtrZEOBody sources = std::move(_Bodies);
  _Bodies.RemoveAll();
  if (tessellation->Run() != 0) return;
  for (ZEOBody* body : sources) {
    if (auto* image = ZEOKVXCast<ZEOBody>(tessellation->ReadImage(body))) _Bodies.Append(_Images.Add(image));
  }
}
