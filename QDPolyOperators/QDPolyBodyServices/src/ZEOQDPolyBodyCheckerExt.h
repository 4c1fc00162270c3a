#pragma once

#include "QDPolyBasicOper/ZEOQDPolyOperGeoExt.h"
#include "ZEOPolyhedralMathematics/ZEOHTable.h"
#include "ZEOPolyhedralObjects/ZEOPolyBody.h"
#include "ZEOQDModelInterfaces/ZEOTopData.h"
#include "public/ZEOQDPolyBodyChecker.h"

class ZEOQDPolyIsZEOBodyReady;

// Runs the checks of the body checker, the cheap ones first, and keeps their statuses and anomalies.
class ZEOQDPolyBodyCheckerExt : public ZEOQDPolyOperGeoExt {
  ZEO_POLY_EXTENSION(ZEOQDPolyBodyCheckerExt, "PolyBodyChecker")

  struct Inputs {
    ZEOBody* body = nullptr;
    unsigned char freezeMode = 0;
    int level = ZEOQDPolyBodyChecker::IsZEOBodyReady;
    // 1: checks the meshes, whatever was found before. 2: also looks for clashes.
    int compareMode = 0;
    bool hasGeoPolyBody = false;  // whether the caller set `geoPolyBody`, possibly to null
    ZEOGeoPolyBody* geoPolyBody = nullptr;
    ZEOTopData topData;

    void DescribeRecord(ZEOQDPolyRecord& record);
  };

  ZEOQDPolyBodyCheckerExt(ZEOGeoPolyFactory& factory, ZEOSoftwareConfiguration& configuration, ZEOBody& body);

  Inputs& GetInputs() { return _Inputs; }
  void SetPolyBody(ZEOPolyBody* polyBody, const ZEOMapOfPtrToPtr* map);
  void SetGeoPolyBody(ZEOGeoPolyBody* polyBody, const ZEOMapOfPtrToPtr* map);

  unsigned char IsBodyValid() const { return _IsValid; }
  ZEOPolyBody* GetPolyBody() const { return _PolyBody.Get(); }
  const ZEOListPtrZEOQDPolyAnomaly& GetErrors() const { return _Errors; }
  const ZEOListPtrZEOQDPolyAnomaly& GetWarnings() const { return _Warnings; }

  int RunOperator() override;
  bool IsAnswer(int code) const override { return code >= 0; }  // 1 is a result about the body, not a failure
  void Clear() override;
  void OptionalDefinitionOfInputs(ZEOListPtrZEOIKVXObject& objects) override;
  void OptionalDefinitionOfOutputs(ZEOListPtrZEOIKVXObject& objects) override;
  using ZEOQDPolyOperGeoExt::DumpExt;
  void DumpExt(ZEOKVXOutput& out) override;
  using ZEOQDPolyOperGeoExt::DumpOutputExt;
  void DumpOutputExt(ZEOKVXOutput& out) override;

  short GetRecordVersion() const override { return 8; }
  void DescribeRecord(ZEOQDPolyRecord& record) override { _Inputs.DescribeRecord(record); }
  void WriteOutputExt(ZEOKVXStream& stream) override;
  unsigned char ValidateOutputExt(ZEOKVXStream& reference, ZEOKVXOutput& report, int version) override;

 protected:
  ~ZEOQDPolyBodyCheckerExt() override;

 private:
  void CheckTopo();
  void CheckMeshes();
  void MyZEOBodyReadyInternalService();
  void FindCellsWithoutGeometry();
  void FindTornCells();
  void TakeAnomalies(const ZEOQDPolyIsZEOBodyReady& check, ZEOMapOfPtrToPtr& sources);
  int PreparePolyBody(ZEOMapOfPtrToPtr& sources);
  void CheckClashes();
  ZEOQDPolyAnomaly* MakeClash(ZEOFace& first, ZEOFace& second) const;

  Inputs _Inputs;
  ZEORef<ZEOPolyBody> _GivenPolyBody;
  const ZEOMapOfPtrToPtr* _Map = nullptr;  // from the cells of the given image to those of the body

  // Results. Statuses count from 0; -1 means a check that didn't run.
  int _RunNumber = 0;  // among all runs of the process
  unsigned char _IsValid = 1;
  int _StatusTopo = -1;
  int _StatusICBR = -1;  // status of the meshes
  int _StatusCBSI = -1;  // status of the clashes
  ZEOListPtrZEOQDPolyAnomaly _Errors;
  ZEOListPtrZEOQDPolyAnomaly _Warnings;
  ZEORef<ZEOPolyBody> _PolyBody;  // the image that was checked
};
