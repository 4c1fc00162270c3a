#pragma once

#include "QDPolyBasicOper/ZEOQDPolyGeoOperator.h"
#include "WQ2CLAMP/ZEOColl.h"

class ZEOKVXOrmModel;
class ZEOQDPolyORMAnalyzerExt;

// Measures a density-field model without making a body: how long its bars are, and how thin the thinnest arm of matter
// is that an iso-surface would enclose. Each run does what was asked for since the one before. The model stays locked
// from the first run until the analyzer is deleted.
class ZEO_OPERATORS_API ZEOPolyhedralORMAnalyzer : public ZEOQDPolyGeoOperator {
  ZEO_META_CLASS(ZEOPolyhedralORMAnalyzer, ZEOKVXOperator)

 public:
  using ExtensionClass = ZEOQDPolyORMAnalyzerExt;
  static ZEOPolyhedralORMAnalyzer* New(ZEOGeoFactory& factory, ZEOQDPolyORMAnalyzerExt& extension);

  // With the flag, of the tetrahedra or triangles into which other elements are divided.
  void ActivateEdgeLengthComputation(unsigned char afterConversion);
  // Volume models alone, and only with the options below.
  void ActivateMinArmWidthAnalyze();
  // Lists may be null. Later calls change the iso-value alone.
  void SetIsoSurfaceOptions(const double& iso, ZEOBody* originBody, unsigned char reversed,
                            const ZEOListPtrZEOCell* frozenCells, const ZEOListPtrZEOCell* volumesToOptimize);

  // No when the last run did not measure it. Any of the first three may be null.
  bool GetElementEdgeLengthData(double* smallest, double* largest, double* mean) const;
  // 0 when there is no arm.
  bool GetMinArmWidth(double& width) const;

 private:
  ZEOPolyhedralORMAnalyzer(ZEOGeoFactory& factory, ZEOQDPolyORMAnalyzerExt& extension);
  ZEOQDPolyORMAnalyzerExt& GetExtension() const;
};

// Null without factory or model.
ZEO_OPERATORS_API ZEOPolyhedralORMAnalyzer* ZEOCreatePolyhedralORMAnalyzer(ZEOGeoFactory* factory,
                                                                           ZEOSoftwareConfiguration* configuration,
                                                                           ZEOKVXOrmModel* model);
