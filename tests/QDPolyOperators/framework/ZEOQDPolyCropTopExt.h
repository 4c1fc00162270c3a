/*
 * Holds the options of the crop operator and does its work: the setters only store, and
 * RunOperator picks one of three private ways to crop.
 */
#pragma once

#include <limits>

#include "QDPolyBasicOper/ZEOQDPolyOperTopExt.h"

class ZEOQDPolyCropTopExt : public ZEOQDPolyOperTopExt {
  ZEO_POLY_EXTENSION(ZEOQDPolyCropTopExt, "PolyCrop")

  ZEOQDPolyCropTopExt(ZEOGeoPolyFactory& factory, const ZEOTopData& topData, ZEOBody& body, double lowest);

  void SetHighest(double height) { _Highest = height; }
  void SetPiecewise(unsigned char piecewise) { _Piecewise = piecewise; }

  int RunOperator() override;
  void RequireDefinitionOfInputAndOutputObjects() override;
  void DeclareInputBodiesWithPersistentMeshes(ZEOListPtrZEOBody& bodies) override;
  // Crop reports the kept faces to the journal of the cell tracker too, which is what this answer
  // promises.
  unsigned char IsOperatorCellTrackerCompliant() override { return 1; }
  void DumpExt(ZEOKVXOutput& out) override;
  // Must stay equal to the version that DescribeRecord states.
  short GetRecordVersion() const override { return 2; }
  void DescribeRecord(ZEOQDPolyRecord& record) override;

 private:
  HRESULT CropInTwoSteps();
  HRESULT CropUnlessAllGoes();
  HRESULT Crop();

  // Not owned: the body has to outlive the operator.
  ZEOBody& _Body;
  double _Lowest;
  // Without a call of SetHighest, no face is too high and only the lower limit counts.
  double _Highest = std::numeric_limits<double>::max();
  // 1: removes the lower faces first, then the upper ones, with one operator each. 2: keeps all faces if none would
  // remain.
  unsigned char _Piecewise = 0;
};
