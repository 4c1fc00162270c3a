#pragma once

#include <memory>

#include "WQ2CLAMP/ZEOColl.h"
#include "WQ2CLAMP/ZEOKVXUnknown.h"
#include "ZEOMathStream/ZEOSoftwareConfiguration.h"

class ZEOSetOfPtr;

// Finds where the free cells of two topologies touch: the borders of faces and open shells, wires and lone vertices.
// Every domain of a body is a component, and so is a cell or domain given alone. Closed shells and volumes have no free
// cells and are refused.
//
//   ZEOQDPolyFreeCellsContactAnalyzer analyzer(*skin, *wire, configuration);
//   analyzer.AnalyseOnlyFreeCellsFromOneOperand(2);
//   if (analyzer.Compute() < 0) return E_FAIL;
//   const bool isOnBorder = analyzer.IsOperandInContact(2, &fully) == S_OK && fully;
//
// Operands count from 1.
class ZEO_OPERATORS_API ZEOQDPolyFreeCellsContactAnalyzer {
 public:
  ZEOQDPolyFreeCellsContactAnalyzer(ZEOTopology& first, ZEOTopology& second, ZEOSoftwareConfiguration* configuration);
  ZEOQDPolyFreeCellsContactAnalyzer(const ZEOQDPolyFreeCellsContactAnalyzer&) = delete;
  ZEOQDPolyFreeCellsContactAnalyzer& operator=(const ZEOQDPolyFreeCellsContactAnalyzer&) = delete;
  ~ZEOQDPolyFreeCellsContactAnalyzer();

  // To be set before Compute. 0 for both operands, which is the default.
  void AnalyseOnlyFreeCellsFromOneOperand(int operand) { _AnalysedOperand = operand; }
  // By default the resolution.
  void SetContactTolerance(double tolerance) { _Tolerance = tolerance; }

  // The questions below answer E_FAIL before this, after a failure, and for an operand that was not analysed.
  HRESULT Compute();

  // The edges and vertices that touch the other operand, or those of one dimension. 1 when there are none.
  HRESULT GetOperandFreeCellsInContact(int operand, ZEOListPtrZEOCell& cells, short dimension = -1) const;
  HRESULT GetOperandFreeCellsInContact(int operand, ZEOSetOfPtr& cells, short dimension = -1) const;

  // 1 when it touches the other one nowhere. `fully` tells that all its free cells touch; else the list receives the
  // components that touch nowhere.
  HRESULT IsOperandInContact(int operand, unsigned char* fully = nullptr,
                             ZEOListPtrZEOTopology* withoutContact = nullptr) const;

  // How the analysed components run along those that they touch: in the same sense, in the opposite one, or in none,
  // and whether there are some that touch nothing. Two surfaces agree when their borders run in opposite senses.
  HRESULT RetrieveRelativeOrientationsFromContacts(unsigned char& agreeing, unsigned char& opposing,
                                                   unsigned char& undetermined, unsigned char& withoutContact) const;

 private:
  class Operand;
  HRESULT PrepareOperandComponents();
  void ComputeContacts();
  bool IsAnalysed(int operand) const { return _AnalysedOperand == 0 || _AnalysedOperand == operand; }
  // The operand, when there are answers for it.
  const Operand* GetAnswers(int operand) const;

  ZEOTopology* const _Topologies[2];
  ZEORef<ZEOSoftwareConfiguration> _Configuration;
  int _AnalysedOperand = 0;
  double _Tolerance;
  std::unique_ptr<Operand> _Operands[2];
  HRESULT _Status = E_FAIL;
};
