#pragma once

#include <memory>
#include <vector>

#include "QDPolyBasicOper/ZEOQDPolyOperTopExt.h"
#include "ZEOQDPolyPlanarProjectWiresEngine.h"

class ZEOPlane;

// The implementation object of the planar projection: chooses the engine for its bodies, and stores its results.
class ZEOQDPolyPlanarProjectionTopExt : public ZEOQDPolyOperTopExt {
  ZEO_POLY_EXTENSION(ZEOQDPolyPlanarProjectionTopExt, "PolyPlanarProjection")

  // Surface and screen may be null.
  ZEOQDPolyPlanarProjectionTopExt(ZEOGeoPolyFactory& factory, const ZEOTopData& topData,
                                  const ZEOListPtrZEOBody& bodies, const ZEOMathPlane& plane, ZEOPlane* surface,
                                  ZEOBody* screen);

  ZEOListPtrZEOBody bodies;
  ZEOQDPolyPlanarProjectOptions options;
  bool makesPartition = false;
  struct FaceLoops {
    int body;  // number, from 1
    bool isCounterClockwise;
    ZEOListPtrZEOEdge edges;
    ZEORawCollint orientations;
    ZEORawCollint loopStarts;  // positions in the lists above, from 1
  };
  std::vector<FaceLoops> faceLoops;
  ZEOListPtrZEOEdge recordedEdges;  // while a record is loaded: the edges of all face loops

  // Results of the last run.
  ZEOQDPolyPlanarEvents events;
  ZEOListPtrZEODomain domains;  // only with distances or a partition
  ZEORawColldouble distances;
  ZEOQDPolyPlanarRegions regions;
  ZEOQDPolyPlanarImages images;

  int RunOperator() override;
  void Clear() override;

  void RequireDefinitionOfInputAndOutputObjects() override;
  void DescribeRecord(ZEOQDPolyRecord& record) override;
  void DumpExt(ZEOKVXOutput& out) override;
  void DumpOutputExt(ZEOKVXOutput& out) override;

 private:
  int GetCommonDimension() const;
  void CountSharedCells();
  HRESULT RunEngine(ZEOQDPolyPlanarProjectEngine& engine);
  ZEOQDPolyPlanarProjectOptions GetEngineOptions() const;
  HRESULT ProjectPoints(ZEOBody& body);
  HRESULT ProjectWires(ZEOBody& body);
  std::unique_ptr<ZEOQDPolyPlanarProjectWiresEngine> CreateWiresEngine(ZEOBody& body) const;
  HRESULT CheckPartition(ZEOBody& result);

  void DescribeFaceLoops(ZEOQDPolyRecord& record);
  void DumpFaceLoops(ZEOKVXOutput& out) const;
  void DumpRegions(ZEOKVXOutput& out) const;
  void DumpSources(ZEOKVXOutput& out);

  ZEOMathPlane _Plane;
  ZEOBody* const _Screen;
};
