#pragma once

#include "ZEOGeometricObjects/ZEOKVXItf.h"
#include "ZEOSysTS/ZEOExport.h"
#include "ZEOSysTS/ZEOUnicodeString.h"

class ZEOExtGeoOperator;
class ZEOGeoFactory;
class ZEOIPQDTopOperator;
class ZEOKVXOutput;
class ZEOSoftwareConfiguration;

// The interface of an operator for its callers. Exact operators are derived from it directly: they have no
// implementation object, write no records, and return the neutral values below. Adapters forward all calls to the
// operator that they wrap.
//
// The caller releases it. `Run` may throw a ZEOError, so callers hold the operator in a ZEORef.
class ZEO_KERNEL_API ZEOIPQDOperator : public ZEOKVXVirtualItf {
 public:
  ZEOIPQDOperator() = default;
  ZEOIPQDOperator(const ZEOIPQDOperator&) = delete;
  ZEOIPQDOperator& operator=(const ZEOIPQDOperator&) = delete;

  // The count starts at 1. At 0, the operator deletes itself.
  unsigned int AddRef() override;
  unsigned int Release() override;

  // Returns 0 on success. Anything else means that there is no result. A second run starts from the beginning.
  virtual int Run() = 0;
  virtual ZEOGeoFactory* GetFactory() const;
  virtual const ZEOString* GetOperatorId();
  virtual void SetOperatorId(const ZEOString& id);
  virtual void EnableInterrupt(unsigned char on);
  virtual ZEOSoftwareConfiguration* GetSoftwareConfiguration() const;
  virtual ZEOIPQDTopOperator* IsTopological();
  virtual void DefineFactory(ZEOGeoFactory* factory);
  virtual int GetSessionIdentifier() const;
  virtual void SetWarningMode(int mode);
  virtual int GetWarningMode() const;
  virtual int GetResultStatus() const;
  virtual void SetResultStatus(int status, int value);
  virtual int GetNumberOfReplay() const;
  virtual ZEOExtGeoOperator* GetExtensible(unsigned char create);
  virtual void DumpObjects(ZEOKVXOutput& out);

 protected:
  ~ZEOIPQDOperator() override;

 private:
  unsigned int _Count = 1;
};
