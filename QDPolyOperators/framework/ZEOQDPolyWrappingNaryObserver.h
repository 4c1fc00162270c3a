#pragma once

#include <memory>
#include <vector>

#include "WQ2CLAMP/ZEOColl.h"
#include "WQ2CLAMP/ZEOTypes.h"
#include "ZEOPolyhedralMathematics/ZEOHTable.h"
#include "ZEOPolyhedralObjects/ZEOPolyBodyNaryObserver.h"

class ZEOQDPolyOperBodyJournal;

// Observes the polyhedral algorithm of a wrapping operator. Records in the journal of each operand what became of its
// cells, and lists the result cells that operators need afterwards.
class ZEO_OPERATORS_API ZEOQDPolyWrappingNaryObserver : public ZEOPolyBodyNaryObserver {
 public:
  ZEOQDPolyWrappingNaryObserver();
  ~ZEOQDPolyWrappingNaryObserver() override;

  // Returns the number of the operand. Operands count from 1, in the order in which they are added.
  int AppendOperandData(std::unique_ptr<ZEOQDPolyOperBodyJournal> journal);
  int GetNbOperands() const { return _OperandJournals.Size(); }
  // Returns null if the body is no operand.
  ZEOQDPolyOperBodyJournal* GetOperandJournal(const ZEOPolyBody& polyBody) const;
  // By operand: ZEOQDPolyOperBodyJournal* and ZEOPolyBody*.
  const ZEORawCollPV& GetListOfOperandJournal() const { return _OperandJournals; }
  const ZEORawCollPV& GetListOfInputPolyBodies() const { return _InputPolyBodies; }
  // Returns whether the caller wants to keep or remove certain cells of the first operand (index 0) or the second one.
  unsigned char HasKeepRemoveCellsSpecification(unsigned int operandIndex) const;

  // Finds what connects the operands to check: result cells with at least two sources, all in these operands. Call this
  // before the algorithm runs.
  void SetCheckConnectivity(unsigned char check) { _CheckConnectivity = check; }
  void AppendOperandToCheck(int operandNumber);
  // Gets these cells of the result, and their sources, each once. Returns 1 if there are none.
  HRESULT GetListOfConnectedCells(ZEOListPtrZEOCell& images, ZEOListPtrZEOCell& sources) const;

  // Cells of the polyhedral result without a source, and those with several.
  const ZEORawCollPV& GetListOfOrphanPolyCells() const { return _OrphanPolyCells; }
  const ZEORawCollPV& GetBothOperandImageCells() const { return _BothOperandImageCells; }

  // Removes the result, so that the algorithm can run again.
  void Reset();
  // Removes the operands, too.
  void Clear();

  void EndCell(ZEOPolyCell* cell, ZEOPolyBodyOperandCellIterator* sources) override;
  void UneditedCell(ZEOPolyCell& image, ZEOPolyCell& source, ZEOPolyBody& operand, int operandNumber,
                    int orientation) override;
  void LeftOut(ZEOPolyFace& source, ZEOPolyBody& operand) override;

 private:
  void ForgetLists();
  void ReportImageCell(ZEOPolyCell& image, ZEOPolyBodyOperandCellIterator& sources);

  std::vector<std::unique_ptr<ZEOQDPolyOperBodyJournal>> _Operands;
  ZEORawCollPV _OperandJournals;
  ZEORawCollPV _InputPolyBodies;
  ZEOMapOfPtrToInt _OperandNumbers;  // by polyhedral body

  unsigned char _CheckConnectivity = 0;
  ZEOSetOfPtr _CheckedOperands;  // polyhedral bodies

  ZEORawCollPV _OrphanPolyCells;
  ZEORawCollPV _ConnectedPolyCells;
  ZEORawCollPV _BothOperandImageCells;
};
