#pragma once

#include <vector>

#include "QDPolyBasicOper/ZEOQDPolyOperGeoExt.h"
#include "ZEOMathematics/ZEOMathTransformation.h"
#include "ZEOQDModelInterfaces/ZEOTopData.h"
#include "public/ZEOQDPolyMassProperties3DGeoOper.h"

class ZEOPolyBody;

class ZEOQDPolyMassProperties3DGeoExt : public ZEOQDPolyOperGeoExt {
  ZEO_POLY_EXTENSION(ZEOQDPolyMassProperties3DGeoExt, "PolyMassProperties3D")

  using Query = ZEOQDPolyMassProperties3DGeoOper::Query;

  // What a record holds; its loader reads the same.
  struct Inputs {
    ZEOTopology* object = nullptr;  // Body, face or edge.
    unsigned char query = Query::Compute_All;
    ZEOTopData topData;

    void DescribeRecord(ZEOQDPolyRecord& record);
  };
  struct Properties {
    double volume = 0;
    ZEOMathPoint centreOfInertia;
    ZEOMath3x3Matrix inertia;
    double area = 0;
    ZEOMathPoint centreOfGravity;  // Of area or length.
    double length = 0;
    ZEOMathPoint start, middle, end;
  };

  ZEOQDPolyMassProperties3DGeoExt(ZEOGeoPolyFactory& factory, ZEOSoftwareConfiguration& configuration,
                                  ZEOTopology& object);

  void SetQuery(unsigned char query) { _Inputs.query = query; }
  // Runs the operator unless that property is there already.
  const Properties& GetProperties(Query property);
  ZEOMathPoint GetCenterOfGravity();

  int RunOperator() override;
  void Clear() override;

  using ZEOQDPolyOperGeoExt::DumpExt;
  void DumpExt(ZEOKVXOutput& out) override;
  using ZEOQDPolyOperGeoExt::DumpOutputExt;
  void DumpOutputExt(ZEOKVXOutput& out) override;

  void DescribeRecord(ZEOQDPolyRecord& record) override { _Inputs.DescribeRecord(record); }
  void WriteOutputExt(ZEOKVXStream& stream) override;
  unsigned char ValidateOutputExt(ZEOKVXStream& reference, ZEOKVXOutput& report, int version) override;

 protected:
  ~ZEOQDPolyMassProperties3DGeoExt() override;

 private:
  HRESULT MakeImages();
  HRESULT MakeShellImages(const ZEOBody& body);
  void MeasureVolume();
  void MeasureArea();
  void MeasureLength();

  Inputs _Inputs;
  const int _Dimension;  // What is measured: 3 volume, 2 area, 1 length, 0 nothing.

  // Made by the first run.
  bool _HasImages = false;
  ZEORef<ZEOPolyBody> _Image;
  std::vector<ZEORef<ZEOPolyBody>> _ShellImages;

  unsigned char _Computed = 0;  // Sum of queries.
  Properties _Properties;
};
