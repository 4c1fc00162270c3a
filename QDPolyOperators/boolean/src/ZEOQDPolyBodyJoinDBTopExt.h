#pragma once

#include "ZEOQDPolyBodyJoinTopExt.h"

// Joins with ZEOPolyBodyJoinDecimateBuilder, if a debug variable requests it. Can't determine which operands are
// connected.
class ZEOQDPolyBodyJoinDBTopExt : public ZEOQDPolyBodyJoinTopExt {
  ZEO_CLASS_POOL(ZEOQDPolyBodyJoinDBTopExt)

  using ZEOQDPolyBodyJoinTopExt::ZEOQDPolyBodyJoinTopExt;

  int RunOperator() override;
  HRESULT CheckConnectivityBetweenOpds(const ZEORawCollint&) override { return E_FAIL; }
  unsigned char IsOperatorCellTrackerCompliant() override { return 0; }
  void DeclareInputBodiesWithPersistentMeshes(ZEOListPtrZEOBody& bodies) override;
};
