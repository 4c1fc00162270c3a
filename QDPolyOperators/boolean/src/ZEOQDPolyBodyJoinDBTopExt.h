#pragma once

#include "ZEOQDPolyBodyJoinTopExt.h"

// The join by ZEOPolyBodyJoinDecimateBuilder, which a debug variable chooses. It cannot tell what connects.
class ZEOQDPolyBodyJoinDBTopExt : public ZEOQDPolyBodyJoinTopExt {
  ZEO_CLASS_POOL(ZEOQDPolyBodyJoinDBTopExt)

  using ZEOQDPolyBodyJoinTopExt::ZEOQDPolyBodyJoinTopExt;

  int RunOperator() override;
  HRESULT CheckConnectivityBetweenOpds(const ZEORawCollint&) override { return E_FAIL; }
  unsigned char IsOperatorCellTrackerCompliant() override { return 0; }
  void DeclareInputBodiesWithPersistentMeshes(ZEOListPtrZEOBody& bodies) override;
};
