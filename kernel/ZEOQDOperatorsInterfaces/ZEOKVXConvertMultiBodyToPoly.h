#pragma once

#include "WQ2CLAMP/ZEOColl.h"
#include "ZEOSysTS/ZEOExport.h"

// Tessellates several topologies at once, so that shared cells stay shared. Implemented in the operators' library.
class ZEO_KERNEL_API ZEOKVXConvertMultiBodyToPoly {
 public:
  ZEOKVXConvertMultiBodyToPoly() = default;
  ZEOKVXConvertMultiBodyToPoly(const ZEOKVXConvertMultiBodyToPoly&) = default;
  ZEOKVXConvertMultiBodyToPoly& operator=(const ZEOKVXConvertMultiBodyToPoly&) = default;
  virtual ~ZEOKVXConvertMultiBodyToPoly() = default;

  virtual int ConvertTopologies() = 0;
  virtual void AddTopology(ZEOIKVXObject& topology) = 0;
  virtual void AddTopologyList(ZEOListPtrZEOIKVXObject& topologies) = 0;
  virtual void ClearTopologyList() = 0;
  virtual void SetSag(double sag) = 0;
  virtual void AllowInvalidResults(unsigned char allow) = 0;
  virtual ZEOIKVXObject* ReadImage(ZEOIKVXObject* source) = 0;
};
