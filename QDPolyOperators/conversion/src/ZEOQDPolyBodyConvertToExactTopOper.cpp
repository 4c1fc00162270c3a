#include "public/ZEOQDPolyBodyConvertToExactTopOper.h"

#include "ZEOQDModelInterfaces/ZEOTopology.h"
#include "conversion/ZEOQDPolyBodyConvertToExactTopExt.h"
#include "framework/ZEOQDPolyCreateOperator.h"
#include "framework/ZEOQDPolyLoader.h"

ZEO_POLY_OPERATOR_SOURCE(ZEOQDPolyBodyConvertToExactTopOper)

void ZEOQDPolyBodyConvertToExactTopOper::SetJournalType(int type) { GetExtension().SetJournalType(type); }
ZEODomain* ZEOQDPolyBodyConvertToExactTopOper::GetDomainImage(ZEODomain* source) {
  return GetExtension().GetDomainImage(source);
}
ZEOCell* ZEOQDPolyBodyConvertToExactTopOper::GetCellImage(ZEOCell* source) {
  const ZEOListPtrZEOCell& images = GetExtension().GetCellImages(source);
  return images.Size() == 1 ? images[1] : nullptr;
}
void ZEOQDPolyBodyConvertToExactTopOper::GetCellImages(ZEOCell* source, ZEOListPtrZEOCell& images) {
  images = GetExtension().GetCellImages(source);
}
void ZEOQDPolyBodyConvertToExactTopOper::GetCreatedGeometries(ZEOListPtrZEOGeometry& geometries) {
  geometries = GetExtension().GetCreatedGeometries();
}

ZEOConverterPolyToExactBody* ZEOCreateConverterPolyToExactBody(ZEOGeoFactory* factory, ZEOTopData* topData,
                                                               ZEOBody* body) {
  if (!ZEOQDPolyArePolyhedral(body)) return nullptr;
  return ZEOQDPolyCreateTopOperator<ZEOQDPolyBodyConvertToExactTopOper>(factory, topData, *body);
}

extern "C" ZEO_OPERATORS_API ZEOKVXOperator* ZEOLoadPolyBodyConvertToExact(ZEOKVXStream& stream, short level,
                                                                           short version) {
  ZEOQDPolyTopLoader loader(stream, level, version);
  auto* body = loader.GetChangedInputs().Size() == 1 ? loader.GetChangedInput<ZEOBody>(1) : nullptr;
  return loader.Finish(ZEOCreateConverterPolyToExactBody(loader.GetFactory(), &loader.GetTopData(), body));
}
