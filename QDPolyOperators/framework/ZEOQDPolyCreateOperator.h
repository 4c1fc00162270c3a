#pragma once

#include <type_traits>

#include "QDPolyBasicOper/ZEOQDPolyGeoOperator.h"
#include "QDPolyBasicOper/ZEOQDPolyOperGeoExt.h"
#include "QDPolyBasicOper/ZEOQDPolyOperTopExt.h"
#include "QDPolyBasicOper/ZEOQDPolyTopOperator.h"
#include "ZEOGeometricObjects/ZEOGeoFactory.h"
#include "ZEOQDModelInterfaces/ZEOTopology.h"
#include "ZEOTopologicalObjects/ZEOTopTools.h"

// What a public factory function does: it checks the operands, then creates the implementation object and the operator.
//
//   ZEOQDPolyCutTopOper* ZEOCreatePolyCutTopOper(ZEOGeoFactory* factory, ZEOTopData* topData, ZEOBody* body) {
//     if (!ZEOQDPolyArePolyhedral(body)) return nullptr;
//     return ZEOQDPolyCreateTopOperator<ZEOQDPolyCutTopOper>(factory, topData, *body);
//   }

// Returns whether all operands exist and are polyhedral. A list may be empty.
inline bool ZEOQDPolyArePolyhedral(const ZEOGeometry* operand) {
  return ZEOTopTools::IsAKVXPolyhedralTopology(operand);
}
template <class T>
bool ZEOQDPolyArePolyhedral(const ZEOColl<T*>& operands) {
  for (const T* operand : operands) {
    if (!ZEOQDPolyArePolyhedral(operand)) return false;
  }
  return true;
}
template <class First, class... Others>
bool ZEOQDPolyArePolyhedral(const First& first, const Others&... others) requires(sizeof...(Others) > 0) {
  return ZEOQDPolyArePolyhedral(first) && ZEOQDPolyArePolyhedral(others...);
}

// Creates an operator. The constructor of its implementation object takes the polyhedral factory, the top data and
// these arguments. The class of that object has to be named only if the operator has several. Returns null without a
// factory or memory.
template <class Operator, class Extension = typename Operator::ExtensionClass, class... Arguments>
Operator* ZEOQDPolyCreateTopOperator(ZEOGeoFactory* factory, const ZEOTopData* topData, Arguments&&... arguments) {
  ZEOGeoPolyFactory* polyFactory = ZEOGeoPolyFactory::GetPolyFactory(factory, 1);
  if (!polyFactory) return nullptr;
  ZEOTopData local;
  const ZEOTopData& conform =
      ZEOQDPolyOperTopExt::MakeTopDataConformToPolyExtensible(topData, local, Extension::DefaultLevel);
  ZEORef<Extension> extension(new Extension(*polyFactory, conform, std::forward<Arguments>(arguments)...));
  Operator* created = extension ? Operator::New(*factory, conform, *extension) : nullptr;
  if (created) extension.Detach();  // the operator has the reference now
  return created;
}

// Creates a geometric operator. Its implementation object takes a configuration instead of the top data.
template <class Operator, class... Arguments>
Operator* ZEOQDPolyCreateGeoOperator(ZEOGeoFactory* factory, ZEOSoftwareConfiguration* configuration,
                                     Arguments&&... arguments) {
  using Extension = typename Operator::ExtensionClass;
  ZEOGeoPolyFactory* polyFactory = ZEOGeoPolyFactory::GetPolyFactory(factory, 1);
  if (!polyFactory) return nullptr;
  const auto conform = configuration
                           ? ZEORef<ZEOSoftwareConfiguration>::Share(configuration)
                           : ZEORef(ZEOQDPolyOperGeoExt::CreateConfigForPolyExtensible(Extension::DefaultLevel));
  ZEORef<Extension> extension(new Extension(*polyFactory, *conform, std::forward<Arguments>(arguments)...));
  Operator* created = extension ? Operator::New(*factory, *extension) : nullptr;
  if (created) extension.Detach();
  return created;
}
