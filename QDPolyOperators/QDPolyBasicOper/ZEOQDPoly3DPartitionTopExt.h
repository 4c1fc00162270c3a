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
  struct Skins {
    ZEOListPtrZEODomain closedShells, openShells, wires, points;
  };
  HRESULT ClassifyDomains(Skins& skins) const;
  // The volumes of closed shells that lie in each other, matter and void in turn. Null when that cannot be told.
  ZEOBody* ComputeNestedShellVolumes(const ZEOListPtrZEODomain& shells) const;
  ZEOBody* RunPartitionEngine(const Skins& skins) const;
  void AddEdgeConnections(ZEOQDPoly3DPartitionEngine& engine) const;

  ZEOBody& _Body;
  ZEOListPtrZEODomain _FullDomains;
  ZEOListPtrZEOBody _SmartVolumeBodies;
  int _VolumeFilterMode = 0;
};
