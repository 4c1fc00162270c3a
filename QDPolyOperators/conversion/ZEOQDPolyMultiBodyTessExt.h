#pragma once

#include <memory>
#include <vector>

#include "QDPolyBasicOper/ZEOQDPolyOperGeoExt.h"
#include "ZEOPolyhedralMathematics/ZEOHTable.h"
#include "ZEOQDModelInterfaces/ZEOTopData.h"
#include "conversion/ZEOQDPolyTessOptions.h"
#include "framework/ZEOQDPolyCrossFactory.h"

class ZEOCloneManager;
class ZEOTopology;

// Tessellates several topologies, one after the other. Each can use the images that were made for the previous ones.
class ZEO_OPERATORS_API ZEOQDPolyMultiBodyTessExt : public ZEOQDPolyOperGeoExt {
  ZEO_POLY_EXTENSION(ZEOQDPolyMultiBodyTessExt, "PolyMultiBodyTessOper")

  struct Inputs {
    ZEOListPtrZEOIKVXObject topologies;
    bool _IsCrossFactory = false;  // the topologies come from another factory than the operator's
    bool _AllowInvalidResults = false;
    ZEOQDPolyTessOptions options;
    ZEOTopData topData;

    Inputs() { ClearSag(); }
    void ClearSag() { options._InputSAG = {-1.0, 0}; }
    void DescribeRecord(ZEOQDPolyRecord& record);
  };

  ZEOQDPolyMultiBodyTessExt(ZEOGeoPolyFactory& factory, ZEOSoftwareConfiguration& configuration);

  Inputs& GetInputs() { return _Inputs; }
  const Inputs& GetInputs() const { return _Inputs; }
  void AddTopology(ZEOIKVXObject& topology);
  void ClearTopologyList();
  // Single cells and domains are tessellated in temporary bodies. With `keep`, these aren't removed, and neither are
  // their images.
  void KeepTemporaryTopology(unsigned char keep) { _KeepsTemporaryTopology = keep; }
  ZEOQDPolyCrossFactory& GetCrossFactory() { return _CrossFactory; }

  // Returns the map from each source to its image, for all bodies of the run.
  ZEOMapOfPtrToPtr& GetImages() { return _Images; }
  // Returns the sources whose images fit no other body.
  ZEOSetOfPtr& GetRefinedSources() { return _RefinedSources; }
  ZEOIKVXObject* ReadImage(const ZEOIKVXObject* source) const;

  int RunOperator() override;
  void Clear() override;

  short GetRecordVersion() const override { return 2; }
  void DescribeRecord(ZEOQDPolyRecord& record) override;
  void WriteOutputExt(ZEOKVXStream& stream) override;
  using ZEOQDPolyOperGeoExt::DumpExt;
  void DumpExt(ZEOKVXOutput& out) override;
  using ZEOQDPolyOperGeoExt::DumpOutputExt;
  void DumpOutputExt(ZEOKVXOutput& out) override;
  int CheckInputExt(ZEOKVXOutput& out) override;
  int CheckOutputExt(ZEOKVXOutput& out) override;
  unsigned char ValidateOutputExt(ZEOKVXStream& reference, ZEOKVXOutput& report, int version) override;

 protected:
  ~ZEOQDPolyMultiBodyTessExt() override;

 private:
  // A body that only contains a domain, or a cell in a domain of its own.
  struct TemporaryBody {
    ZEOBody* body;
    bool hasOwnDomains;
  };

  void ConvertTopology(ZEOTopology& topology, std::vector<TemporaryBody>& temporaryBodies);
  void ConvertBodyToPoly(ZEOBody& body);
  static ZEOBody* CreateBodyFromTopo(ZEOTopology& topology);
  void RemoveTemporaryBody(const TemporaryBody& temporary);
  void RemoveHolder(ZEOBody& holder, bool withDomains);

  ZEOQDPolyCrossFactory _CrossFactory;  // destroyed last, since it may own the images
  Inputs _Inputs;
  unsigned char _KeepsTemporaryTopology = 0;
  ZEOMapOfPtrToPtr _Images;
  ZEOSetOfPtr _RefinedSources;
  std::unique_ptr<ZEOCloneManager> _CloneManager;
};
