#pragma once

#include "QDPolyBasicOper/ZEOQDPolyOperTopExt.h"

class ZEOQDPoly3DPartitionEngine;

// Closed shells that only lie in and beside each other are filled here; everything else is left to the engine.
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
  // The domains of the body by kind.
  struct Skins {
    ZEOListPtrZEODomain closedShells, openShells, wires, points;
    bool haveConnections = false;  // There are edges where shells end or meet.
  };
  HRESULT SortDomains(Skins& skins) const;
  bool IsNestingEnough(const Skins& skins) const;
  // Both answer null without result.
  ZEOBody* ComputeNestedShellVolumes(const ZEOListPtrZEODomain& shells) const;
  ZEOBody* RunEngine(const Skins& skins) const;
  void AddEdgeConnections(ZEOQDPoly3DPartitionEngine& engine) const;

  ZEOBody& _Body;
  ZEOListPtrZEODomain _FullDomains;
  ZEOListPtrZEOBody _SmartVolumeBodies;
  int _VolumeFilterMode = 0;
};
