#pragma once

#include "ZEOMathematics/ZEOTolerance.h"
#include "framework/ZEOQDPolyWrappingOperTopExt.h"

class ZEOPolyBodyNaryCombine;

// The implementation of ZEOQDPolyBodyJoinTopOper. ZEOQDPolyBodyJoinDBTopExt shares its operands, options and record,
// and the end of the run.
class ZEOQDPolyBodyJoinTopExt : public ZEOQDPolyWrappingOperTopExt {
  ZEO_POLY_EXTENSION(ZEOQDPolyBodyJoinTopExt, "PolyBodyJoin")

  struct Options {
    double joinTolerance;
    bool isClientTolerance = false;
    bool createsVolumes = false;
    bool isVolumeMandatory = false;
    bool joinsInternalEdges = false;
    bool checksConnectivity = false;
    ZEORawCollint operandsToCheck = {};  // ranks from 1
  };

  ZEOQDPolyBodyJoinTopExt(ZEOGeoPolyFactory& factory, const ZEOTopData& topData, const ZEOListPtrZEOBody& bodies)
      : ZEOQDPolyWrappingOperTopExt(factory, topData), options{_Tolerance.GetResolution()}, _Operands(bodies) {}

  // Returns E_FAIL if the join can't determine it.
  virtual HRESULT CheckConnectivityBetweenOpds(const ZEORawCollint& ranks);
  HRESULT GetListOfConnexionCells(ZEOListPtrZEOCell& images, ZEOListPtrZEOCell& sources) const;

  int RunOperator() override;
  void DeclareInputBodiesWithPersistentMeshes(ZEOListPtrZEOBody& bodies) override;
  unsigned char GetVolumicMode() override { return options.createsVolumes && _IsResultClosed; }
  void RequireDefinitionOfInputAndOutputObjects() override;
  short GetRecordVersion() const override { return 3; }
  void DescribeRecord(ZEOQDPolyRecord& record) override;
  void DumpExt(ZEOKVXOutput& out) override;

  Options options;

 protected:
  // Finds whether the result is closed. Returns E_FAIL for an open result that has to be a solid.
  HRESULT CheckClosedness(const ZEOPolyBody& polyResult);
  HRESULT FailOnOverlap();
  HRESULT FailAsOpen();
  bool HasMatter(ZEOBody& solid) const;
  bool HasThickness(const ZEOPolyBody& polyResult) const;
  // `createdPolyCells` are the cells of the result that come from no operand.
  HRESULT BuildJoinedBody(ZEOPolyBody& polyResult, const ZEORawCollPV& createdPolyCells);

  const ZEOListPtrZEOBody _Operands;

 private:
  void ForgetLastRun();
  HRESULT JoinOperands();
  HRESULT CutAlongBorders(ZEOPolyBodyNaryCombine& combine, ZEORef<ZEOPolyBody>& polyResult);
  bool DoFacesCrossDeeply() const;
  bool IsReady(ZEOPolyBody& polyBody);
  bool MayStayAsItIs(const ZEOBody& operand) const;
  HRESULT TakeSingleOperand(ZEOBody& operand);
  HRESULT FillRemainingShells(ZEOBody& result);

  bool _IsResultClosed = false;
  ZEOListPtrZEOCell _ConnexionCells, _ConnexionSources;
};
