#pragma once

#include "QDPolyBasicOper/ZEOQDPolyGeoOperator.h"
#include "WQ2CLAMP/ZEOColl.h"

class ZEOKVXOrmModel;
class ZEOQDPolyORMAnalyzerExt;

// Measures a density-field model without building a body: the lengths of its bars, and the width of the thinnest arm of
// matter that an iso-surface would enclose. Each run computes what was requested since the last one. The model stays
// locked from the first run until the analyzer is deleted.
class ZEO_OPERATORS_API ZEOPolyhedralORMAnalyzer : public ZEOQDPolyGeoOperator {
  ZEO_META_CLASS(ZEOPolyhedralORMAnalyzer, ZEOKVXOperator)

 public:
  using ExtensionClass = ZEOQDPolyORMAnalyzerExt;
  static ZEOPolyhedralORMAnalyzer* New(ZEOGeoFactory& factory, ZEOQDPolyORMAnalyzerExt& extension);

  // Requests the lengths of bars. With `afterConversion`, other elements count as the tetrahedra or triangles into
  // which they are divided.
  void ActivateEdgeLengthComputation(unsigned char afterConversion);
  // Requests the width of the thinnest arm. Only for volume models, and only with iso-surface options.
  void ActivateMinArmWidthAnalyze();
  // Sets the iso-surface that would enclose the matter, with options as in ZEOPolyhedralORMIsoSurface. The body and the
  // lists may be null. After the first call, only the iso-value can be changed.
  void SetIsoSurfaceOptions(const double& iso, ZEOBody* originBody, unsigned char reversed,
                            const ZEOListPtrZEOCell* frozenCells, const ZEOListPtrZEOCell* volumesToOptimize);

  // Returns false if the last run didn't measure the lengths. Any of the pointers may be null.
  bool GetElementEdgeLengthData(double* smallest, double* largest, double* mean) const;
  // Returns false if the last run didn't measure the width. It is 0 if there is no arm.
  bool GetMinArmWidth(double& width) const;

 private:
  ZEOPolyhedralORMAnalyzer(ZEOGeoFactory& factory, ZEOQDPolyORMAnalyzerExt& extension);
  ZEOQDPolyORMAnalyzerExt& GetExtension() const;
};

// Returns null if the factory or the model is missing.
ZEO_OPERATORS_API ZEOPolyhedralORMAnalyzer* ZEOCreatePolyhedralORMAnalyzer(ZEOGeoFactory* factory,
                                                                           ZEOSoftwareConfiguration* configuration,
                                                                           ZEOKVXOrmModel* model);
