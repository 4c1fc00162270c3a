#pragma once

#include "ZEOQDModelInterfaces/ZEOOperatorOptions.h"
#include "boolean/ZEOQDPolyBasicBooleanTopExt.h"

// The implementation of ZEOQDPolyBodyBooleanTopOper. Clipping is an intersection or a removal that reports only one
// operand.
class ZEOQDPolyBodyBooleanTopExt : public ZEOQDPolyBasicBooleanTopExt {
  ZEO_POLY_EXTENSION(ZEOQDPolyBodyBooleanTopExt, "PolyBodyBoolean")

  // Decides which factory creates the operator, so a loader reads these fields first.
  struct Kind {
    ZEODynBooleanType _BooleanType = ZEOBoolNone;
    // The second operand only cuts: nothing is reported about it.
    unsigned char _ClippingContext = 0;

    void DescribeRecord(ZEOQDPolyRecord& record);
  };

  ZEOQDPolyBodyBooleanTopExt(ZEOGeoPolyFactory& factory, const ZEOTopData& topData, ZEOBody& first, ZEOBody& second,
                             unsigned char volumicMode, const Kind& kind);

  void ForcePartitioningMode() { _ForcePartitioning = 1; }
  unsigned char GetVolumeJournalMode() const { return _VolumeJournalMode; }

  int RunOperator() override;
  void RequireDefinitionOfInputAndOutputObjects() override;
  void DumpExt(ZEOKVXOutput& out) override;
  void DescribeRecord(ZEOQDPolyRecord& record) override;
  void RetrieveUntouchedDomains(int operand, ZEOListPtrZEODomain& untouched, ZEOListPtrZEODomain* unchanged,
                                ZEOListPtrZEODomain* clones) override;

 private:
  bool MayLeaveOutFaces() const;
  int Combine();
  HRESULT RunPolyhedralBoolean(ZEOPolyBody* first, ZEOPolyBody* second, ZEORef<ZEOPolyBody>& result);
  HRESULT ReportEmptyResult();

  Kind _Kind;
  // Keeps faces between two pieces of the result.
  unsigned char _ForcePartitioning;
};
