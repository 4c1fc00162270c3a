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

// Takes the result of an operation on several operands apart. Each operand gets a body of what it left in the result,
// its footprint, with a journal of its own.
//
//   ZEOQDPolyDisassembleResultBody separator(*result, *journal, tools, 0, configuration);
//   separator.AddOtherOperands({body}, 0);
//   separator.EnableJournalMode(ZEOKVXJournal::Creation);
//   if (separator.Compute() < 0) return E_FAIL;
//   separator.GetSeparatedResultBodies(bodies, &journals);
class ZEO_OPERATORS_API ZEOQDPolyDisassembleResultBody {
 public:
  // `journal` leads from the operands to the result. With `hasSharedCells`, cells of the operands may be in the result
  // themselves.
  ZEOQDPolyDisassembleResultBody(ZEOBody& result, const ZEOKVXJournalList& journal, const ZEOListPtrZEOBody& operands,
                                 unsigned char hasSharedCells, ZEOSoftwareConfiguration* configuration);
  ZEOQDPolyDisassembleResultBody(const ZEOQDPolyDisassembleResultBody&) = delete;
  ZEOQDPolyDisassembleResultBody& operator=(const ZEOQDPolyDisassembleResultBody&) = delete;
  ~ZEOQDPolyDisassembleResultBody();

  // Sets the bodies that get no result, but whose cells may be sources.
  void AddOtherOperands(const ZEOListPtrZEOBody& operands, unsigned char = 0) { _OtherOperands = operands; }
  // With `Modification`, the journals record what was kept, modified and merged. With any other type, all cells are
  // creations.
  void EnableJournalMode(int type);

  // Computes only once. Returns E_FAIL for a result without domains, or with domains of different dimensions, other
  // than single vertices.
  HRESULT Compute();

  // Gets one body for each operand, null if it left nothing. The bodies belong to the caller, and so does one reference
  // to each journal. Bodies and journals that are never fetched are removed with this object.
  HRESULT GetSeparatedResultBodies(ZEOListPtrZEOBody& bodies, ZEOListPtrZEOKVXJournalList* journals = nullptr);

 private:
  // A cell of the result that comes from an operand.
  struct Image {
    ZEOCell* cell;
    ZEOListPtrZEOCell sources, otherSources;  // cells of the operand, and of those that get no result; may repeat
  };
  struct Footprint {
    ZEOBody* operand;
    std::vector<Image> images;
    ZEOMapOfPtrToInt positionOfCell;  // counts from 1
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

  int _Dimension = -1;                                   // of the result
  ZEOMapOfPtrToInt _ImageCells;                          // with their orientations
  ZEOSetOfPtr _LoneVertices;                             // domains of the result
  ZEOMapOfPtrToInt _OperandOfCell, _OtherOperandOfCell;  // count from 1
  std::vector<Footprint> _Footprints;
  std::unordered_map<const ZEOCell*, std::unique_ptr<ZEOQDPolyCellsUVPartition>> _Borders;  // by source

  HRESULT _Status = S_FALSE;  // S_FALSE until computed
  bool _AreBodiesTaken = false, _AreJournalsTaken = false;
  ZEOListPtrZEOBody _Bodies;
  ZEOListPtrZEOKVXJournalList _Journals;
};
