#include "public/ZEOQDPolyBoundaryTopOper.h"

#include "QDPolyBasicOper/ZEOQDPolyBoundaryTopExt.h"
#include "ZEOQDModelInterfaces/ZEOTopology.h"
#include "framework/ZEOQDPolyCreateOperator.h"
#include "framework/ZEOQDPolyLoader.h"

ZEO_POLY_OPERATOR_SOURCE(ZEOQDPolyBoundaryTopOper)

ZEOQDPolyBoundaryTopOper* ZEOCreatePolyBoundaryTopOper(ZEOGeoFactory* factory, ZEOTopData* topData, ZEOBody* body,
                                                       ZEODomain* domain, ZEOCell* cell, ZEOHybPropagateMode mode) {
  if (!ZEOQDPolyArePolyhedral(body)) return nullptr;
  if (domain && !ZEOQDPolyArePolyhedral(domain)) return nullptr;
  if (cell && !ZEOQDPolyArePolyhedral(cell)) return nullptr;
  return ZEOQDPolyCreateTopOperator<ZEOQDPolyBoundaryTopOper>(factory, topData, *body, domain, cell, mode);
}

// Finish reads the propagation mode into the new operator.
extern "C" ZEO_OPERATORS_API ZEOKVXOperator* ZEOLoadPolyBoundary(ZEOKVXStream& stream, short level, short version) {
  ZEOQDPolyTopLoader loader(stream, level, version);
  auto* body = loader.GetReadInput<ZEOBody>(1);
  ZEODomain* domain = loader.Select<ZEODomain>(loader.GetReadInputs()).Get(1);
  ZEOCell* cell = loader.Select<ZEOCell>(loader.GetReadInputs()).Get(1);
  return loader.Finish(
      ZEOCreatePolyBoundaryTopOper(loader.GetFactory(), &loader.GetTopData(), body, domain, cell, ZEOPropagateNone));
}
