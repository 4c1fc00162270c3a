/*
 * Declares the operator that checks one body and can also heal it. The setters only store options,
 * so they must be called before `RunOperator` to affect that run. Errors, warnings, the cell maps
 * and the two polyhedral bodies are read from the same object afterwards.
 */
#pragma once

#include "QDPolyBodyServices/ZEOQDPolyGeoPolyBodyHolder.h"
#include "framework/ZEOQDPolyWrappingOperTopExt.h"

class ZEOQDPolyBodyCheckerCleanerTopExt : public ZEOQDPolyWrappingOperTopExt {
  ZEO_POLY_EXTENSION(ZEOQDPolyBodyCheckerCleanerTopExt, "PolyBodyCheckerCleaner")

  ZEOQDPolyBodyCheckerCleanerTopExt(ZEOGeoPolyFactory& factory, const ZEOTopData& topData, ZEOBody& body)
      : ZEOQDPolyWrappingOperTopExt(factory, topData), _Body(body) {}

  void DoCleaner(unsigned char on) { _DoCleaner = on; }
  // The flag, not the number, marks the sag as given: even `SetConversionSAG(-1.0)`, which equals
  // the default, sets `_SAGdefined` to 1.
  void SetConversionSAG(double sag) {
    _SAGvalue = sag;
    _SAGdefined = 1;
  }
  // Can't be switched off again through a setter, unlike `DoCleaner`, which takes the value.
  void EnableSolidRemoval() { _EnableSolidRemoval = 1; }
  void EnableCanonicityOnPolyBody() { _CanonicityTransfer = 1; }
  void SetMeshOriVsSurfacicShell(short orientation) { _MeshOriVsSurfacicShell = orientation; }

  // Both lists are returned by reference to members, so copy them if they are needed longer than
  // the operator.
  const ZEOListPtrZEOQDPolyAnomaly& GetErrors() const { return _Errors; }
  const ZEOListPtrZEOQDPolyAnomaly& GetWarnings() const { return _Warnings; }
  ZEOGeoPolyBody* GetGeoPolyBodyOperand() { return _Operand.HandOver(); }
  ZEOGeoPolyBody* GetGeoPolyBodyOutput() { return _Output.HandOver(); }
  void GetMapsOfCellsToListOfCells(ZEOMapOfPtrToPtr& cells, ZEOMapOfPtrToPtr& polyCells) const;

  int RunOperator() override;
  void Clear() override;
  void RequireDefinitionOfInputAndOutputObjects() override { AddInputBody(&_Body, ZEOChangedInput); }
  short GetRecordVersion() const override { return 5; }
  void DescribeRecord(ZEOQDPolyRecord& record) override;
  void DumpExt(ZEOKVXOutput& out) override;

 protected:
  // Protected, so outside code can neither delete the operator through this type nor create it on
  // the stack.
  ~ZEOQDPolyBodyCheckerCleanerTopExt() override;

 private:
  // Each answers 0 when the body is valid now, 1 when not, E_FAIL when it could not find out.
  HRESULT CheckBody();
  HRESULT CreateDomains();
  HRESULT HealBody();
  HRESULT RepairPolyBody(ZEOPolyBody& polyBody);

  // Held by reference: the body must outlive the operator.
  ZEOBody& _Body;
  unsigned char _DoCleaner = 1;
  unsigned char _SAGdefined = 0;
  double _SAGvalue = -1.0;
  unsigned char _EnableSolidRemoval = 0;

  ZEOPolyBody* _PolyBody = nullptr;  // of the body; its operand journal holds it
  ZEOMapOfPtrToPtr _CellMap;         // from polyhedral cells to the body's
  ZEOQDPolyGeoPolyBodyHolder _Operand;
  ZEOQDPolyGeoPolyBodyHolder _Output;
  ZEOListPtrZEOQDPolyAnomaly _Errors;
  ZEOListPtrZEOQDPolyAnomaly _Warnings;
};
