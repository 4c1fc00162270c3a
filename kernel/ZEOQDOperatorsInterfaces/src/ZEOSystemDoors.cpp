/*
 * Lets callers create polyhedral operators without linking to the library that implements them.
 * Each function wraps one call in a lambda and hands it to WithBuilder, which asks the dictionary
 * for the builder object and runs the lambda on it. The functions keep no state, so each call
 * fetches the builder anew. A null result can mean that no builder was found, or that the builder
 * itself returned null.
 */
#include "ZEOQDOperatorsInterfaces/ZEOSystemDoors.h"

#include "ZEOQDOperatorsInterfaces/ZEOIPQDQDPolyOperItfBldr1.h"

namespace {

// Calls create(builder). Returns null if the operators' library isn't loaded.
template <class Create>
auto WithBuilder(Create&& create) -> decltype(create(std::declval<ZEOIPQDQDPolyOperItfBldr1&>())) {
  // Held by a reference until the function returns, so the builder outlives the call of create.
  const ZEORef<ZEOBaseUnknown> object(
      ZEOFillDictionary::CreateInterface("ZEOKVXObjectBuilder", "ZEOIPQDQDPolyOperItfBldr1"));
  // The cast gives null for a null object as well as for one of another type, so both end in the
  // same null result.
  auto* builder = dynamic_cast<ZEOIPQDQDPolyOperItfBldr1*>(object.Get());
  return builder ? create(*builder) : nullptr;
}

}  // namespace

ZEOPQDPolyBodyImporter* ZEOPQDCreatePolyBodyImporter(ZEOGeoFactory* factory, ZEOSoftwareConfiguration* configuration,
                                                     ZEOPolyBody* body) {
  return WithBuilder([&](ZEOIPQDQDPolyOperItfBldr1& builder) {
    return builder.CreateQDPolyBodyImporter(factory, configuration, body);
  });
}

ZEOPQDPolyBodyAdapter* ZEOPQDCreatePolyBodyAdapter(ZEOBody* body, ZEOSoftwareConfiguration* configuration) {
  return WithBuilder(
      [&](ZEOIPQDQDPolyOperItfBldr1& builder) { return builder.CreateQDPolyBodyAdapter(body, configuration); });
}

ZEOPQDPolyBodyAdapter* ZEOPQDCreatePolyBodyAdapter(ZEODomain* domain, ZEOSoftwareConfiguration* configuration) {
  return WithBuilder(
      [&](ZEOIPQDQDPolyOperItfBldr1& builder) { return builder.CreateQDPolyBodyAdapter(domain, configuration); });
}

ZEOPQDGeoPolyBodyBuilder* ZEOPQDCreateGeoPolyBodyBuilder(ZEOGeoFactory* factory,
                                                         ZEOSoftwareConfiguration* configuration) {
  return WithBuilder(
      [&](ZEOIPQDQDPolyOperItfBldr1& builder) { return builder.CreateGeoPolyBodyBuilder(factory, configuration); });
}

ZEOPQDConvertBodyToGeoPolyBody* ZEOPQDCreateConvertBodyToGeoPolyBody(ZEOGeoFactory* factory,
                                                                     ZEOSoftwareConfiguration* configuration) {
  return WithBuilder([&](ZEOIPQDQDPolyOperItfBldr1& builder) {
    return builder.CreateConvertBodyToGeoPolyBody(factory, configuration);
  });
}
