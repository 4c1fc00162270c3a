/*
 * Declares the working part of the distance operator: its options, two operands, results and the
 * record of its inputs. The options are public and GetOperand gives direct access to the operands,
 * so callers change both between runs. RunOperator fills the distance and the two results; the
 * getters, checks, dumps and output records use them until Clear or the next run.
 */
#pragma once

#include "QDPolyBasicOper/ZEOQDPolyDistanceBBOperand.h"
#include "QDPolyBasicOper/ZEOQDPolyOperGeoExt.h"
#include "ZEOQDModelInterfaces/ZEOTopData.h"
#include "public/ZEOQDPolyDistanceBodyBody.h"

class ZEOPolyBVHMeasureBetween;
class ZEOQDPolyDistanceSide;

class ZEOQDPolyDistanceBodyBodyGeoExt : public ZEOQDPolyOperGeoExt {
  ZEO_POLY_EXTENSION(ZEOQDPolyDistanceBodyBodyGeoExt, "PolyDistanceBB")

  struct Options {
    ZEODistanceBodyBodyType _DistanceType = ZEODistanceMinimum;
    // The initial pair of minimum and perpendicular has no measure in CreateMeasure, so type or
    // mode must be changed before a run.
    ZEODistanceBodyBodyMode _DistanceMode = ZEODistancePerpendicular;
    unsigned char _ActivateSignedDistance = 0;
    unsigned char _ActivateVolumeContainmentCheck = 0;
    unsigned char _ActivateMultipleUse = 1;
    unsigned char _AccuracyMode = 1;
    ZEOMathPoint _RefPoint;
    ZEOMathVector _RefDirection = ZEOMathI;
  };
  // The contents of a record, for writing and for loading.
  struct Inputs {
    Options options;
    ZEOBody* body1 = nullptr;
    ZEOBody* body2 = nullptr;
    ZEOListPtrZEOCell cells1, cells2;
    ZEOTopData topData;

    // Serves both directions: writing takes the values from the fields and reading puts them
    // there, so one order of fields holds for both.
    void DescribeRecord(ZEOQDPolyRecord& record);

   private:
    void DescribeObjects(ZEOQDPolyRecord& record);
    void TakeBodies(ZEOQDPolyRecord& record, const ZEOListPtrZEOIKVXObject& objects, ZEOListPtrZEOIKVXObject& cells);
  };

  ZEOQDPolyDistanceBodyBodyGeoExt(ZEOGeoPolyFactory& factory, ZEOSoftwareConfiguration& configuration, ZEOBody* body1,
                                  ZEOBody* body2, const ZEOListPtrZEOCell& cells1, const ZEOListPtrZEOCell& cells2);

  Options options;
  ZEOQDPolyDistanceBBOperand& GetOperand(int i) { return i == 0 ? _Operand1 : _Operand2; }

  double GetDistance() const { return _Distance; }
  void GetPoints(ZEOMathPoint& point1, ZEOMathPoint& point2) const;
  void GetPoints(ZEOPoint*& point1, ZEOPoint*& point2);
  void GetSupportCells(ZEOCell*& cell1, ZEOCell*& cell2) const;

  int RunOperator() override;
  void Clear() override { ClearResults(); }

  using ZEOQDPolyOperGeoExt::DumpExt;
  // An override hides the inherited overloads. The using declaration keeps them visible, which the
  // call of DumpExt(out, 1) needs.
  void DumpExt(ZEOKVXOutput& out) override;
  using ZEOQDPolyOperGeoExt::DumpOutputExt;
  void DumpOutputExt(ZEOKVXOutput& out) override;
  int CheckInputExt(ZEOKVXOutput& out) override;
  int CheckOutputExt(ZEOKVXOutput& out) override;

  // Inputs::DescribeObjects tells the layouts apart by the version: from 4 on, bodies and cells
  // share one list.
  short GetRecordVersion() const override { return 4; }
  void DescribeRecord(ZEOQDPolyRecord& record) override;
  void WriteOutputExt(ZEOKVXStream& stream) override;
  unsigned char ValidateOutputExt(ZEOKVXStream& reference, ZEOKVXOutput& report, int version) override;

 protected:
  ~ZEOQDPolyDistanceBodyBodyGeoExt() override;

 private:
  // One of the two result points.
  struct Result {
    ZEOCell* cell = nullptr;  // the cell on which the point lies
    ZEOMathPoint point;
    ZEOPoint* geoPoint = nullptr;  // the point as an object of the factory; null outside the model
  };

  void ClearResults();
  void FindPlacesOfLeastDistance(ZEOMathBox (&places)[2]);
  // Returns null for a combination that isn't supported.
  std::unique_ptr<ZEOPolyBVHMeasureBetween> CreateMeasure() const;
  HRESULT TakeResult(const ZEOPolyBVHMeasureBetween& measure);
  HRESULT FinalizeResult(const ZEOPolyBVHMeasureBetween& measure, double squareDistance);
  void TakePoint(const ZEOQDPolyDistanceSide& side, bool isAccurate, Result& result);
  double GetSign(ZEOQDPolyDistanceSide (&sides)[2]) const;

  ZEOQDPolyDistanceBBOperand _Operand1, _Operand2;

  // ClearResults sets -1 as well, which can also be a signed distance. A test for a missing result
  // must therefore look at the cells.
  double _Distance = -1;  // also below 0 for a signed distance
  Result _Results[2];
  // Handing out the point objects sets it to false, and ClearResults sets it back to true.
  bool _OwnsResultPoints = true;  // until the caller takes them
};
