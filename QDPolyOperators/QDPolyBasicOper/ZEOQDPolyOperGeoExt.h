#pragma once

#include <memory>

#include "QDPolyBasicOper/ZEOQDPolyExtension.h"
#include "QDPolyBodyServices/ZEOQDPolyExpertToolKit.h"
#include "WQ2CLAMP/ZEOColl.h"
#include "ZEOGeometricObjects/ZEOExtGeoOperator.h"
#include "ZEOTopologicalObjects/ZEOKVXTQBScaleManager.h"

class ZEOQDPolyRecord;

// Base of the implementation objects of geometric operators. `RunOperator` returns 0, or throws its error with
// ZEOError::Throw.
class ZEO_OPERATORS_API ZEOQDPolyOperGeoExt : public ZEOExtGeoOperator {
 public:
  // The level of the configuration that a factory uses if its caller gives none.
  static constexpr short DefaultLevel = 8711;

  // Returns the shared configuration of this level, or a new default one if the level is below 1. The caller owns a
  // reference.
  static ZEOSoftwareConfiguration* CreateConfigForPolyExtensible(short level);

  ZEOSoftwareConfiguration& GetSoftwareConfiguration() const { return *_Configuration; }
  ZEOKVXTQBScaleManager* GetKVXTQBScaleManager() const { return _ScaleManager.get(); }
  void SetKVXTQBScaleManager(ZEOKVXTQBScaleManager* manager) { _ScaleManager.reset(manager); }

  unsigned char IsPolyOperator() override;
  ZEOExtKVXReplay* IsRecordableExt(short& level, short& version) override;
  void WriteInputExt(ZEOKVXStream& stream) override;

  // Return objects that the trace of the run shows; none by default.
  virtual void OptionalDefinitionOfInputs(ZEOListPtrZEOIKVXObject& objects);
  virtual void OptionalDefinitionOfOutputs(ZEOListPtrZEOIKVXObject& objects);
  // Removes the results of the last run.
  virtual void Clear() = 0;
  // Writes the beginning of every operator's dump.
  using ZEOExtGeoOperator::DumpExt;
  virtual void DumpExt(ZEOKVXOutput& out, unsigned char header);

  // The version of the operator's record, and its fields in order, both for writing and for loading.
  virtual short GetRecordVersion() const { return 1; }
  virtual void DescribeRecord(ZEOQDPolyRecord& record) = 0;

 protected:
  ZEOQDPolyOperGeoExt(ZEOGeoPolyFactory& factory, ZEOSoftwareConfiguration& configuration);
  ~ZEOQDPolyOperGeoExt() override;

  ZEOGeoPolyFactory& _PolyFactory;
  ZEORef<ZEOSoftwareConfiguration> _Configuration;
  ZEOQDPolyExpertToolKit _ToolKit;

 private:
  std::unique_ptr<ZEOKVXTQBScaleManager> _ScaleManager;  // of a replayed operator
};
