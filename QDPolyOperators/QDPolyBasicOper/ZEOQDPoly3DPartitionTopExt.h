#pragma once

#include "QDPolyBasicOper/ZEOQDPolyOperTopExt.h"

class ZEOQDPoly3DPartitionEngine;

class ZEOQDPoly3DPartitionTopExt : public ZEOQDPolyOperTopExt {
  ZEO_POLY_EXTENSION(ZEOQDPoly3DPartitionTopExt, "Poly3DPartition")

  ZEOQDPoly3DPartitionTopExt(ZEOGeoPolyFactory& factory, const ZEOTopData& topData, ZEOBody& body)
      : ZEOQDPolyOperTopExt(factory, topData), _Body(body) {}
  void SetListOfFullDomains(const ZEOListPtrZEODomain& domains) { _FullDomains = domains; }
  void SetSmartVolumeBodies(const ZEOListPtrZEOBody& bodies) { _SmartVolumeBodies = bodies; }
  void SetVolumeFilterMode(int mode) { _VolumeFilterMode = mode; }

  int RunOperator() override;
  void RequireDefinitionOfInputAndOutputObjects() override;
  void DumpExt(ZEOKVXOutput& out) override;
  void DescribeRecord(ZEOQDPolyRecord& record) override;

 private:
  void AddEdgeConnections(ZEOQDPoly3DPartitionEngine& engine) const;

  ZEOBody& _Body;
  ZEOListPtrZEODomain _FullDomains;
  ZEOListPtrZEOBody _SmartVolumeBodies;
  int _VolumeFilterMode = 0;
};
