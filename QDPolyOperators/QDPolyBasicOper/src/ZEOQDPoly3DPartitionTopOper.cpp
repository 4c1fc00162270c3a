#include "public/ZEOQDPoly3DPartitionTopOper.h"

#include "QDPolyBasicOper/ZEOQDPoly3DPartitionTopExt.h"
#include "ZEOQDModelInterfaces/ZEOTopology.h"
#include "framework/ZEOQDPolyCreateOperator.h"
#include "framework/ZEOQDPolyLoader.h"

ZEO_POLY_OPERATOR_SOURCE(ZEOQDPoly3DPartitionTopOper)

void ZEOQDPoly3DPartitionTopOper::SetListOfFullDomains(const ZEOListPtrZEODomain& domains) {
  GetExtension().SetListOfFullDomains(domains);
}
void ZEOQDPoly3DPartitionTopOper::SetSmartVolumeBodies(const ZEOListPtrZEOBody& bodies) {
  GetExtension().SetSmartVolumeBodies(bodies);
}
void ZEOQDPoly3DPartitionTopOper::SetVolumeFilterMode(int mode) { GetExtension().SetVolumeFilterMode(mode); }

ZEOQDPoly3DPartitionTopOper* ZEOCreatePoly3DPartitionTopOper(ZEOGeoFactory* factory, ZEOTopData* topData,
                                                             ZEOBody* body) {
  if (!ZEOQDPolyArePolyhedral(body)) return nullptr;
  return ZEOQDPolyCreateTopOperator<ZEOQDPoly3DPartitionTopOper>(factory, topData, *body);
}

extern "C" ZEO_OPERATORS_API ZEOKVXOperator* ZEOLoadPoly3DPartition(ZEOKVXStream& stream, short level, short version) {
  ZEOQDPolyTopLoader loader(stream, level, version);
  auto* body = loader.GetChangedInput<ZEOBody>(1);
  ZEOQDPoly3DPartitionTopOper* oper = ZEOCreatePoly3DPartitionTopOper(loader.GetFactory(), &loader.GetTopData(), body);
  if (oper) oper->SetListOfFullDomains(loader.Select<ZEODomain>(loader.GetReadInputs()));
  if (oper) oper->SetSmartVolumeBodies(loader.Select<ZEOBody>(loader.GetFurtherInputs()));
  return loader.Finish(oper);
}
