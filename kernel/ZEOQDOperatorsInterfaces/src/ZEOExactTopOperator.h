#pragma once

#include "ZEOQDOperatorsInterfaces/ZEOIPQDTopOperator.h"

// Base of all exact operators whose result is a body: their context, and the result of the last run.
template <class Interface = ZEOIPQDTopOperator>
class ZEOExactTopOperator : public Interface {
 public:
  int Run() override {
    _Result = nullptr;
    return MakeResult(_Result);
  }

  ZEOGeoFactory* GetFactory() const override { return &_Factory; }
  const ZEOTopData& GetTopData() const override { return _TopData; }
  ZEOSoftwareConfiguration* GetSoftwareConfiguration() const override { return _TopData.GetSoftwareConfiguration(); }
  void SetSoftwareConfiguration(ZEOSoftwareConfiguration* configuration) override {
    _TopData.SetSoftwareConfiguration(configuration);
  }
  using Interface::GetResult;
  ZEOBody* GetResult() override { return _Result; }
  void SetFreezeMode(ZEOBodyFreezeMode mode) override { _FreezeMode = mode; }
  ZEOBodyFreezeMode GetFreezeMode() const override { return _FreezeMode; }

 protected:
  ZEOExactTopOperator(ZEOGeoFactory& factory, const ZEOTopData* topData)
      : _Factory(factory), _TopData(topData ? *topData : ZEOTopData()) {}

  // Returns 0 on success. `result` may then still be null if no body is a valid result.
  virtual int MakeResult(ZEOBody*& result) = 0;

  ZEOGeoFactory& _Factory;

 private:
  ZEOTopData _TopData;
  ZEOBodyFreezeMode _FreezeMode = 0;
  ZEOBody* _Result = nullptr;
};
