#pragma once

#include "ZEOGeometricObjects/ZEOKVXItf.h"
#include "ZEOSysTS/ZEOExport.h"
#include "ZEOSysTS/ZEOUnicodeString.h"

class ZEOExtGeoOperator;
class ZEOGeoFactory;
class ZEOIPQDTopOperator;
class ZEOKVXOutput;
class ZEOSoftwareConfiguration;

// An operator as its callers see it. Exact operators are of this kind themselves: they have no implementation object
// and write no record, and answer the neutral values below. Adapters forward everything to the operator they wrap.
//
// The caller releases it. `Run` may throw a ZEOError, so callers hold the operator in a ZEORef.
class ZEO_KERNEL_API ZEOIPQDOperator : public ZEOKVXVirtualItf {
 public:
  ZEOIPQDOperator() = default;
  ZEOIPQDOperator(const ZEOIPQDOperator&) = delete;
  ZEOIPQDOperator& operator=(const ZEOIPQDOperator&) = delete;

  // Starts at 1; at 0 the operator deletes itself.
  unsigned int AddRef() override;
  unsigned int Release() override;

  // 0 good; anything else: no result. A second run starts anew.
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
