#pragma once

#include <memory>
#include <vector>

#include "WQ2CLAMP/ZEOColl.h"
#include "WQ2CLAMP/ZEOTypes.h"
#include "ZEOPolyhedralMathematics/ZEOHTable.h"
#include "ZEOPolyhedralObjects/ZEOPolyBodyNaryObserver.h"

class ZEOQDPolyOperBodyJournal;

// Listens to the polyhedral algorithm of a wrapping operator: tells the journal of each operand what became of its
// cells, and keeps lists of the result cells that operators look at afterwards.
class ZEO_OPERATORS_API ZEOQDPolyWrappingNaryObserver : public ZEOPolyBodyNaryObserver {
 public:
  ZEOQDPolyWrappingNaryObserver();
  ~ZEOQDPolyWrappingNaryObserver() override;

  // Operands count from 1, in the order in which they are added.
  int AppendOperandData(std::unique_ptr<ZEOQDPolyOperBodyJournal> journal);
  int GetNbOperands() const { return _OperandJournals.Size(); }
  // Null when the body is no operand.
  ZEOQDPolyOperBodyJournal* GetOperandJournal(const ZEOPolyBody& polyBody) const;
  // By operand: ZEOQDPolyOperBodyJournal* and ZEOPolyBody*.
  const ZEORawCollPV& GetListOfOperandJournal() const { return _OperandJournals; }
  const ZEORawCollPV& GetListOfInputPolyBodies() const { return _InputPolyBodies; }
  // The first operand (index 0) or the second one has cells that the caller wants to keep or to remove.
  unsigned char HasKeepRemoveCellsSpecification(unsigned int operandIndex) const;

  // What connects the operands to check: result cells all of whose sources, two at least, belong to them. Ask for it
  // before the algorithm runs.
  void SetCheckConnectivity(unsigned char check) { _CheckConnectivity = check; }
  void AppendOperandToCheck(int operandNumber);
  // These cells of the result with their sources, each once. 1 when there are none.
  HRESULT GetListOfConnectedCells(ZEOListPtrZEOCell& images, ZEOListPtrZEOCell& sources) const;

  // Cells of the polyhedral result without any source, and those with several.
  const ZEORawCollPV& GetListOfOrphanPolyCells() const { return _OrphanPolyCells; }
  const ZEORawCollPV& GetBothOperandImageCells() const { return _BothOperandImageCells; }

  // Forgets the result, for another run of the algorithm.
  void Reset();
  // Forgets the operands too.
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
