#include "conversion/ZEOQDPolyTessImages.h"

#include "ZEOGeometricObjects/ZEOKVXJournal.h"
#include "ZEOQDModelInterfaces/ZEOTopology.h"
#include "ZEOQDPolyObjects/ZEOQDPolyDomainTools.h"
#include "ZEOQDPolyObjects/ZEOQDPolyTrace.h"
#include "conversion/ZEOQDPolyTessBodyDriver.h"
#include "framework/ZEOQDPolyVariables.h"

const ZEOQDPolyTessCellsMap& ZEOQDPolyTessImages::CellsLike(const ZEOCell& cell) const {
  return _Cells[cell.GetDimension()];
}
ZEOQDPolyTessCellsMap& ZEOQDPolyTessImages::CellsLike(const ZEOCell& cell) { return _Cells[cell.GetDimension()]; }

ZEOCell* ZEOQDPolyTessImages::GetImage(ZEOCell& source) {
  if (ZEOCell* known = CellsLike(source).GetImage(source)) return known;
  auto* shared = _Driver ? ZEOKVXCast<ZEOCell>(_Driver->ReadImage(&source)) : nullptr;
  if (!shared) return nullptr;
  CellsLike(source).Insert(source, *shared);
  _Sources.Set(shared, &source);
  if (const auto* edge = ZEOKVXCast<ZEOEdge>(&source)) {
    for (ZEOVertex* end : {edge->GetStartVertex(), edge->GetEndVertex()}) {
      if (end) GetImage(*end);
    }
  }
  for (int rank = 1; rank <= source.GetNbDomains(); ++rank) TakeImages(*source.GetDomain(rank));
  return shared;
}

ZEODomain* ZEOQDPolyTessImages::GetImage(const ZEODomain& source) {
  auto* shared = _Driver ? ZEOKVXCast<ZEODomain>(_Driver->ReadImage(&source)) : nullptr;
  if (shared) TakeImages(source);
  return shared;
}

void ZEOQDPolyTessImages::TakeImages(const ZEODomain& domain) {
  for (int rank = 1; rank <= domain.GetNbCells(); ++rank) GetImage(*domain.GetCell(rank));
}

void ZEOQDPolyTessImages::SetImage(ZEOTopology& source, ZEOTopology& image) {
  auto* cell = ZEOKVXCast<ZEOCell>(&source);
  if (cell) CellsLike(*cell).Insert(*cell, static_cast<ZEOCell&>(image));
  _Sources.Set(&image, &source);
  if (_Driver) _Driver->WriteImage(&source, &image);
  QDPOLYTRA("%s OutputToInput map %s(T%u) => %s(T%u)\n", "ZEOQDPolyTessImages::SetImage", image.GetTypeName(),
            image.GetTag(), source.GetTypeName(), source.GetTag());
}

void ZEOQDPolyTessImages::SetDuplicate(ZEOCell& image, ZEOCell& duplicate) {
  _Sources.Set(&duplicate, _Sources.Get(&image));
  CellsLike(image).DuplicateCell(image, duplicate);
}

void ZEOQDPolyTessImages::ClearDuplicates() {
  for (ZEOQDPolyTessCellsMap& cells : _Cells) cells.ClearDuplicates();
}

void ZEOQDPolyTessImages::RemoveAll() {
  for (ZEOQDPolyTessCellsMap& cells : _Cells) cells.RemoveAll();
  _Sources.RemoveAll();
}

// Journals

void ZEOQDPolyTessImages::Report(ZEOKVXJournalList& journal, int type, const ZEOBody& source,
                                 unsigned char volumes) const {
  if (volumes) _Cells[3].InsertCellsFiliationInJournal(journal, type, 0);
  _Cells[2].InsertCellsFiliationInJournal(journal, type, 0);
  if (ZEOQDPolyVariables::ZEOQDPolyTessBody_DisableAdvancedMaps) {
    ReportFreeEdges(journal, type, source);
  } else {
    _Cells[1].InsertCellsFiliationInJournal(journal, type, 1);
  }
  _Cells[0].InsertCellsFiliationInJournal(journal, type, 1);
}

// The former choice: edges of wires, and of shells that bound no volume the free borders.
void ZEOQDPolyTessImages::ReportFreeEdges(ZEOKVXJournalList& journal, int type, const ZEOBody& source) const {
  ZEOListPtrZEODomain wires, domains;
  source.GetDomains(wires, 1);
  source.GetDomains(domains);
  ZEOSetOfPtr free;
  const auto insert = [&free](const ZEOListPtrZEOCell& edges) {
    for (const ZEOCell* edge : edges) free.Insert(edge);
  };
  ZEOListPtrZEOCell edges;
  for (const ZEODomain* wire : wires) {
    wire->GetCells(edges, 1);
    insert(edges);
  }
  for (ZEODomain* domain : domains) {
    if (domain->GetDimension() == 2 && ZEOQDPolyDomainTools::GetBoundingCells(*domain, edges) == S_OK) insert(edges);
  }
  for (const ZEOQDPolyTessCellsMap::Pair& pair : _Cells[1].GetPairs()) {
    if (free.Contains(pair.source)) journal.Report(type, {pair.source}, {pair.GetPresentImage()});
  }
}

void ZEOQDPolyTessImages::ReportAll(ZEOKVXJournalList& journal, int type) const {
  for (const ZEOQDPolyTessCellsMap& cells : _Cells) cells.InsertCellsFiliationInJournal(journal, type, 0);
}

// Checks and repairs may have put another body in the place of the first one.
void ZEOQDPolyTessImages::Publish(ZEOBody& source, ZEOBody& result) {
  if (!_Driver) return;
  _Driver->KeepImagesIn(result);
  _Driver->WriteImage(&source, &result);
  bool isRefined = false;
  for (const ZEOQDPolyTessCellsMap& cells : _Cells) {
    for (const ZEOQDPolyTessCellsMap::Pair& pair : cells.GetPairs()) {
      if (!pair.duplicate || !result.IsHolding(*pair.duplicate)) continue;
      _Driver->WriteImage(pair.source, pair.duplicate);
      isRefined = true;
    }
  }
  _Driver->Finalize(isRefined);
}
