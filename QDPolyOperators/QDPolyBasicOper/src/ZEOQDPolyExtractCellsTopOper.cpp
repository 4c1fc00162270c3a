#include "public/ZEOQDPolyExtractCellsTopOper.h"

#include "QDPolyBasicOper/ZEOQDPolyExtractCellsTopExt.h"
#include "ZEOQDModelInterfaces/ZEOTopology.h"
#include "framework/ZEOQDPolyCreateOperator.h"
#include "framework/ZEOQDPolyLoader.h"

ZEO_POLY_OPERATOR_SOURCE(ZEOQDPolyExtractCellsTopOper)

ZEOQDPolyExtractCellsTopOper* ZEOCreatePolyExtractCellsTopOper(ZEOGeoFactory* factory, ZEOTopData* topData,
                                                               ZEOBody* body, const ZEOListPtrZEOCell& cells,
                                                               unsigned char keep) {
  if (!ZEOQDPolyArePolyhedral(body, cells)) return nullptr;
  return ZEOQDPolyCreateTopOperator<ZEOQDPolyExtractCellsTopOper>(factory, topData, *body, cells, keep);
}

ZEOQDPolyExtractCellsTopOper* ZEOCreatePolyExtractCellsTopOper(ZEOGeoFactory* factory, ZEOTopData* topData,
                                                               ZEOBody* body, const ZEOListPtrZEOCell& cells,
                                                               const ZEORawCollint& orientations) {
  if (!ZEOQDPolyArePolyhedral(body, cells)) return nullptr;
  const unsigned char keep = 1;
  return ZEOQDPolyCreateTopOperator<ZEOQDPolyExtractCellsTopOper>(factory, topData, *body, cells, keep, orientations);
}

// The kind under which the body was recorded tells the mode. Finish reads the orientations into the new operator.
extern "C" ZEO_OPERATORS_API ZEOKVXOperator* ZEOLoadPolyExtractCells(ZEOKVXStream& stream, short level, short version) {
  ZEOQDPolyTopLoader loader(stream, level, version);
  const unsigned char keep = loader.GetChangedInputs().Size() != 1;
  const ZEOListPtrZEOIKVXObject& inputs = keep ? loader.GetReadInputs() : loader.GetChangedInputs();
  ZEOBody* body = loader.Select<ZEOBody>(inputs).Get(1);
  const ZEOListPtrZEOCell cells = loader.Select<ZEOCell>(loader.GetReadInputs());
  return loader.Finish(ZEOCreatePolyExtractCellsTopOper(loader.GetFactory(), &loader.GetTopData(), body, cells, keep));
}
