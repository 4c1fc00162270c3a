#pragma once

#include <memory>

#include "QDPolyBasicOper/ZEOQDPolyOperGeoExt.h"
#include "ZEOMathematics/ZEOMathOBB.h"
#include "ZEOQDModelInterfaces/ZEOTopData.h"

class ZEOQDPolyAdvancedBoxGeoExt : public ZEOQDPolyOperGeoExt {
  ZEO_POLY_EXTENSION(ZEOQDPolyAdvancedBoxGeoExt, "PolyAdvancedBox")

  struct Inputs {
    ZEOTopology* topology = nullptr;
    bool hasDirection = false;
    ZEOMathDirection direction = ZEOMathK;
    ZEOTopData topData;

    void DescribeRecord(ZEOQDPolyRecord& record);
  };

  ZEOQDPolyAdvancedBoxGeoExt(ZEOGeoPolyFactory& factory, ZEOSoftwareConfiguration& configuration,
                             ZEOTopology& topology);

  Inputs& GetInputs() { return _Inputs; }
  ZEOMathAdvancedBox* GetResult() { return _Result.release(); }

  // Computes once; further runs answer the same until Clear.
  int RunOperator() override;
  void Clear() override;

  void DescribeRecord(ZEOQDPolyRecord& record) override { _Inputs.DescribeRecord(record); }
  using ZEOQDPolyOperGeoExt::DumpExt;
  void DumpExt(ZEOKVXOutput& out) override;
  using ZEOQDPolyOperGeoExt::DumpOutputExt;
  void DumpOutputExt(ZEOKVXOutput& out) override;
  void WriteOutputExt(ZEOKVXStream& stream) override;
  unsigned char ValidateOutputExt(ZEOKVXStream& reference, ZEOKVXOutput& report, int version) override;

  // Is the current box of the same kind as the reference, and as large at its scale? The text, which may be null,
  // tells.
  static HRESULT Compare_AdvancedBox_Type_Volume(const ZEOMathAdvancedBox& reference, const ZEOMathAdvancedBox& current,
                                                 const ZEOTolerance& tolerance, double scale, ZEOUnicodeString* text);
  // Saves objects for developers, as "prefix_suffix".
  static void Save_LKVXObject_BOX(const ZEOListPtrZEOIKVXObject& objects, const char* suffix, const char* prefix);

 protected:
  ~ZEOQDPolyAdvancedBoxGeoExt() override;

  // For the report of a replay.
  virtual const char* GetExtClassName() const { return "ZEOQDPolyAdvancedBoxGeoExt"; }
  virtual HRESULT AdvancedRun();

 private:
  HRESULT ComputeAdvancedBox();
  void ShowCuboids();

  Inputs _Inputs;
  bool _IsRunDone = false;
  bool _HasFailed = false;
  std::unique_ptr<ZEOMathAdvancedBox> _Result;  // until it is handed over
};
