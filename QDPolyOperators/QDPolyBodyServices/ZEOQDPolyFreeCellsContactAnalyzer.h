#pragma once

#include <memory>

#include "WQ2CLAMP/ZEOColl.h"
#include "WQ2CLAMP/ZEOKVXUnknown.h"
#include "ZEOMathStream/ZEOSoftwareConfiguration.h"

class ZEOSetOfPtr;

// Finds where the free cells of two topologies touch: the borders of faces and open shells, wires and single vertices.
// Every domain of a body is a component, and so is a single cell or domain. Closed shells and volumes have no free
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

  // Call this before `Compute`. 0 (the default) means both operands.
  void AnalyseOnlyFreeCellsFromOneOperand(int operand) { _AnalysedOperand = operand; }
  // The default is the resolution.
  void SetContactTolerance(double tolerance) { _Tolerance = tolerance; }

  // Until this has succeeded, the functions below return E_FAIL. They always do for an operand that wasn't analysed.
  HRESULT Compute();

  // Get the edges and vertices that touch the other operand, or only those of one dimension. Return 1 if there are
  // none.
  HRESULT GetOperandFreeCellsInContact(int operand, ZEOListPtrZEOCell& cells, short dimension = -1) const;
  HRESULT GetOperandFreeCellsInContact(int operand, ZEOSetOfPtr& cells, short dimension = -1) const;

  // Returns 1 if the operand doesn't touch the other one. `fully` receives whether all its free cells touch it.
  // `withoutContact` receives the components that don't touch it at all.
  HRESULT IsOperandInContact(int operand, unsigned char* fully = nullptr,
                             ZEOListPtrZEOTopology* withoutContact = nullptr) const;

  // Finds out how the analysed components run along those that they touch: in the same direction, in the opposite one,
  // or undetermined, and whether some touch nothing. Two surfaces agree if their borders run in opposite directions.
  HRESULT RetrieveRelativeOrientationsFromContacts(unsigned char& agreeing, unsigned char& opposing,
                                                   unsigned char& undetermined, unsigned char& withoutContact) const;

 private:
  class Operand;
  HRESULT PrepareOperandComponents();
  void ComputeContacts();
  bool IsAnalysed(int operand) const { return _AnalysedOperand == 0 || _AnalysedOperand == operand; }
  // Returns the operand if it was analysed successfully, otherwise null.
  const Operand* GetAnswers(int operand) const;

  ZEOTopology* const _Topologies[2];
  ZEORef<ZEOSoftwareConfiguration> _Configuration;
  int _AnalysedOperand = 0;
  double _Tolerance;
  std::unique_ptr<Operand> _Operands[2];
  HRESULT _Status = E_FAIL;
};
