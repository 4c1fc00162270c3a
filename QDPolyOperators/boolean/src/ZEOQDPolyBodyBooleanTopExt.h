#pragma once

#include "QDPolyBodyServices/ZEOQDPolyFullCellInBodyTools.h"
#include "ZEOQDModelInterfaces/ZEOOperatorOptions.h"
#include "boolean/ZEOQDPolyBasicBooleanTopExt.h"

// The work of ZEOQDPolyBodyBooleanTopOper. Clipping is an intersection or a removal that reports one operand only.
class ZEOQDPolyBodyBooleanTopExt : public ZEOQDPolyBasicBooleanTopExt {
  ZEO_POLY_EXTENSION(ZEOQDPolyBodyBooleanTopExt, "PolyBodyBoolean")

  ZEOQDPolyBodyBooleanTopExt(ZEOGeoPolyFactory& factory, const ZEOTopData& topData, ZEODynBooleanType type,
                             ZEOBody& first, ZEOBody& second, unsigned char volumicMode, unsigned char clippingContext);

  void ForcePartitioningMode() { _ForcePartitioning = 1; }
  unsigned char GetVolumeJournalMode() const { return _VolumeJournalMode; }

  int RunOperator() override;
  void RequireDefinitionOfInputAndOutputObjects() override;
  void DumpExt(ZEOKVXOutput& out) override;
  void DescribeRecord(ZEOQDPolyRecord& record) override;

  // The fields of the record. Some of them choose the factory, so a loader reads them first.
  struct Options {
    ZEODynBooleanType type = ZEOBoolNone;
    bool isClipping = false;
    bool simplifies = true;
    bool hasPersistentOperands = true;
    bool partitions = false;
    bool reportsVolumes = false;

    void DescribeRecord(ZEOQDPolyRecord& record);
  };

 private:
  using Faces = ZEOQDPolyFullCellInBodyTools::Faces;

  HRESULT RunPolyhedralBoolean(ZEOPolyBody* first, ZEOPolyBody* second, ZEORef<ZEOPolyBody>& result);
  HRESULT ReportEmptyResult();
  HRESULT CleanUnion();
  ZEOBody* MakeVolumes(const Faces& faces, const ZEOSetOfPtr& innerFaces);
  void ReportModifications(ZEOBody& divided, ZEOBody& result, const ZEOListPtrZEOCell& deletedFaces,
                           const ZEOMapOfPtrToPtr& originals);
  void ReportDeletion(const ZEOListPtrZEOCell& cells);

  const ZEODynBooleanType _BooleanType;
  // The second operand only cuts: nothing of it is reported.
  const unsigned char _ClippingContext;
  // Faces between two pieces of the result stay.
  unsigned char _ForcePartitioning;
};
