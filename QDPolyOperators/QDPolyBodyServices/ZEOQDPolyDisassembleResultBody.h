#pragma once

#include <memory>
#include <unordered_map>
#include <vector>

#include "WQ2CLAMP/ZEOColl.h"
#include "WQ2CLAMP/ZEOKVXUnknown.h"
#include "ZEOGeometricObjects/ZEOKVXJournal.h"
#include "ZEOMathStream/ZEOSoftwareConfiguration.h"
#include "ZEOPolyhedralMathematics/ZEOHTable.h"

class ZEOQDPolyCellsUVPartition;

// Takes the result of an operation on several operands apart: for each operand a body of what it left in the result,
// its footprint, with a journal of its own.
//
//   ZEOQDPolyDisassembleResultBody separator(*result, *journal, tools, 0, configuration);
//   separator.AddOtherOperands({body}, 0);
//   separator.EnableJournalMode(ZEOKVXJournal::Creation);
//   if (separator.Compute() < 0) return E_FAIL;
//   separator.GetSeparatedResultBodies(bodies, &journals);
class ZEO_OPERATORS_API ZEOQDPolyDisassembleResultBody {
 public:
  // The journal leads from the operands to the result. With shared cells, cells of the operands may stand in the result
  // themselves.
  ZEOQDPolyDisassembleResultBody(ZEOBody& result, const ZEOKVXJournalList& journal, const ZEOListPtrZEOBody& operands,
                                 unsigned char hasSharedCells, ZEOSoftwareConfiguration* configuration);
  ZEOQDPolyDisassembleResultBody(const ZEOQDPolyDisassembleResultBody&) = delete;
  ZEOQDPolyDisassembleResultBody& operator=(const ZEOQDPolyDisassembleResultBody&) = delete;
  ~ZEOQDPolyDisassembleResultBody();

  // Bodies that get no result, but whose cells may be sources.
  void AddOtherOperands(const ZEOListPtrZEOBody& operands, unsigned char = 0) { _OtherOperands = operands; }
  // Modification tells what was kept, modified and merged; with every other type all cells are creations.
  void EnableJournalMode(int type);

  // Once. E_FAIL for a result without domains, or with some of different dimensions; beside others only vertices may
  // lie.
  HRESULT Compute();

  // One entry an operand, null for those that left nothing. They belong to the caller, the journals with one reference;
  // what nobody takes goes with this object.
  HRESULT GetSeparatedResultBodies(ZEOListPtrZEOBody& bodies, ZEOListPtrZEOKVXJournalList* journals = nullptr);

 private:
  // A cell of the result that comes from an operand.
  struct Image {
    ZEOCell* cell;
    ZEOListPtrZEOCell sources, otherSources;  // Of the operand, and of those without a result; some may repeat.
  };
  struct Footprint {
    ZEOBody* operand;
    std::vector<Image> images;
    ZEOMapOfPtrToInt positionOfCell;  // From 1.
  };

  HRESULT PrepareImageBody();
  void PrepareOperandFootprints();
  void PrepareOtherOperands();
  void UpdateFootprintsFromJournal();
  void BuildResultBodies();
  ZEOBody* BuildResultBody(Footprint& footprint);
  void AddOrphans(Footprint& footprint, const ZEOListPtrZEODomain& domains);
  void FillJournal(const Footprint& footprint, ZEOKVXJournalList& journal) const;

  static Image& AddImageCell(Footprint& footprint, ZEOCell& cell);
  ZEOCell* RetrieveParentOfOrphanImageCell(ZEOCell& orphan, const ZEOCell& bounded, ZEOCell& source,
                                           const ZEOBody& operand);

  ZEOBody& _Result;
  const ZEOKVXJournalList& _Journal;
  const ZEOListPtrZEOBody _Operands;
  ZEOListPtrZEOBody _OtherOperands;
  ZEORef<ZEOSoftwareConfiguration> _Configuration;
  const bool _HasSharedCells;
  bool _JournalMode = false;
  int _JournalType = ZEOKVXJournal::Modification;

  int _Dimension = -1;                                   // Of the result.
  ZEOMapOfPtrToInt _ImageCells;                          // With their orientations.
  ZEOSetOfPtr _LoneVertices;                             // Domains of the result.
  ZEOMapOfPtrToInt _OperandOfCell, _OtherOperandOfCell;  // Count from 1.
  std::vector<Footprint> _Footprints;
  std::unordered_map<const ZEOCell*, std::unique_ptr<ZEOQDPolyCellsUVPartition>> _Borders;  // Of sources.

  HRESULT _Status = S_FALSE;  // Until computed.
  bool _AreBodiesTaken = false, _AreJournalsTaken = false;
  ZEOListPtrZEOBody _Bodies;
  ZEOListPtrZEOKVXJournalList _Journals;
};
