#include "ZEOQDPolyTessImages.h"

#include <utility>

#include "ZEOGeometricObjects/ZEOKVXJournal.h"
#include "ZEOQDModelInterfaces/ZEOTopology.h"
#include "ZEOQDPolyObjects/ZEOQDPolyDomainTools.h"
#include "ZEOQDPolyObjects/ZEOQDPolyTrace.h"
#include "conversion/ZEOQDPolyTessBodyDriver.h"
#include "framework/ZEOQDPolyVariables.h"

ZEOQDPolyTessImages::ZEOQDPolyTessImages(ZEOQDPolyTessBodyDriver* driver)
    : _Driver(driver), _AdvancedMaps(!ZEOQDPolyVariables::ZEOQDPolyTessBody_DisableAdvancedMaps) {}

const ZEOQDPolyTessCellsMap& ZEOQDPolyTessImages::GetCellsMap(int dimension) const {
  const ZEOQDPolyTessCellsMap* maps[] = {&_VertexCellsMap, &_EdgeCellsMap, &_FaceCellsMap, &_VolumeCellsMap};
  return *maps[dimension];
}
const ZEOQDPolyTessCellsMap& ZEOQDPolyTessImages::CellsLike(const ZEOCell& cell) const {
  return GetCellsMap(cell.GetDimension());
}
ZEOQDPolyTessCellsMap& ZEOQDPolyTessImages::CellsLike(const ZEOCell& cell) {
  return const_cast<ZEOQDPolyTessCellsMap&>(std::as_const(*this).CellsLike(cell));
}

ZEOCell* ZEOQDPolyTessImages::TakeImage(ZEOCell& source) {
  if (ZEOCell* known = CellsLike(source).GetImage(source)) return known;
  auto* shared = _Driver ? ZEOKVXCast<ZEOCell>(_Driver->ReadImage(&source)) : nullptr;
  if (!shared) return nullptr;
  CellsLike(source).Insert(source, *shared);
  _ImageToSource.Set(shared, &source);
  if (const auto* edge = ZEOKVXCast<ZEOEdge>(&source)) {
    for (ZEOVertex* end : {edge->GetStartVertex(), edge->GetEndVertex()}) {
      if (end) TakeImage(*end);
    }
  }
  for (ZEODomain* domain : source.GetDomains()) TakeImages(*domain);
  return shared;
}

ZEODomain* ZEOQDPolyTessImages::TakeImage(const ZEODomain& source) {
  auto* shared = _Driver ? ZEOKVXCast<ZEODomain>(_Driver->ReadImage(&source)) : nullptr;
  if (shared) TakeImages(source);
  return shared;
}

void ZEOQDPolyTessImages::TakeImages(const ZEODomain& domain) {
  for (ZEOCell* bound : domain.GetOrientedCells()) TakeImage(*bound);
}

void ZEOQDPolyTessImages::SetImage(ZEOTopology& source, ZEOTopology& image) {
  auto* cell = ZEOKVXCast<ZEOCell>(&source);
  if (cell) CellsLike(*cell).Insert(*cell, static_cast<ZEOCell&>(image));
  _ImageToSource.Set(&image, &source);
  if (_Driver) _Driver->WriteImage(&source, &image);
  if (!cell) return;
  constexpr const char* Labels[] = {"InstanciatePolyVertex", "InstanciatePolyEdge"};
  if (cell->GetDimension() < 2) {
    QDPOLYTRA("ZEOQDPolyTessBodyTopExt::%s T%u => T%u\n", Labels[cell->GetDimension()], source.GetTag(),
              image.GetTag());
  } else if (cell->GetDimension() == 3) {
    QDPOLYTRA("%s OutputToInput map %s(T%u) => %s(T%u)\n", "ZEOQDPolyTessBodyTopExt::ImportKVXTessBodyIntoZEOBody",
              image.GetTypeName(), image.GetTag(), source.GetTypeName(), source.GetTag());
  }
}

void ZEOQDPolyTessImages::SetDuplicate(ZEOCell& image, ZEOCell& duplicate) {
  _ImageToSource.Set(&duplicate, _ImageToSource.Get(&image));
  CellsLike(image).DuplicateCell(image, duplicate);
}

void ZEOQDPolyTessImages::ClearDuplicates() {
  for (ZEOQDPolyTessCellsMap* cells : {&_VertexCellsMap, &_EdgeCellsMap, &_FaceCellsMap, &_VolumeCellsMap}) {
    cells->ClearDuplicates();
  }
}

void ZEOQDPolyTessImages::RemoveAll() {
  for (ZEOQDPolyTessCellsMap* cells : {&_VertexCellsMap, &_EdgeCellsMap, &_FaceCellsMap, &_VolumeCellsMap}) {
    cells->RemoveAll();
  }
  _ImageToSource.RemoveAll();
}

// ---------------------------------------------------------------------------------------------------------------------
// Journals

void ZEOQDPolyTessImages::Report(ZEOKVXJournalList& journal, int type, const ZEOBody& source,
                                 unsigned char volumes) const {
  if (volumes) _VolumeCellsMap.InsertCellsFiliationInJournal(journal, type, 0);
  _FaceCellsMap.InsertCellsFiliationInJournal(journal, type, 0);
  if (!_AdvancedMaps) return ReportFreeCells(journal, type, source);
  _EdgeCellsMap.InsertCellsFiliationInJournal(journal, type, 1);
  _VertexCellsMap.InsertCellsFiliationInJournal(journal, type, 1);
}

// The former selection: edges of wires, free borders of shells that bound no volume, ends of wires, and vertices
// without edges.
void ZEOQDPolyTessImages::ReportFreeCells(ZEOKVXJournalList& journal, int type, const ZEOBody& source) const {
  ZEOListPtrZEODomain wires, domains;
  source.GetDomains(wires, 1);
  source.GetDomains(domains);
  ZEOSetOfPtr freeEdges, endsOfOthers;
  ZEOListPtrZEOCell edges;
  for (const ZEODomain* wire : wires) {
    for (ZEOCell* cell : wire->GetOrientedCells()) freeEdges.Insert(cell);
  }
  for (ZEODomain* domain : domains) {
    if (domain->GetDimension() != 2 || ZEOQDPolyDomainTools::GetBoundingCells(*domain, edges) != S_OK) continue;
    for (const ZEOCell* edge : edges) freeEdges.Insert(edge);
  }
  for (const ZEOQDPolyTessCellsMap::Pair& pair : _EdgeCellsMap.GetPairs()) {
    const auto& edge = static_cast<const ZEOEdge&>(*pair.source);
    if (freeEdges.Contains(&edge)) {
      journal.Report(type, {pair.source}, {pair.GetPresentImage()});
    } else {
      for (const ZEOVertex* end : {edge.GetStartVertex(), edge.GetEndVertex()}) endsOfOthers.Insert(end);
    }
  }
  for (const ZEOQDPolyTessCellsMap::Pair& pair : _VertexCellsMap.GetPairs()) {
    if (pair.useCount == 1 && !endsOfOthers.Contains(pair.source)) {
      journal.Report(type, {pair.source}, {pair.GetPresentImage()});
    }
  }
}

void ZEOQDPolyTessImages::ReportAll(ZEOKVXJournalList& journal, int type) const {
  for (const int dimension : {0, 1, 2, 3}) GetCellsMap(dimension).InsertCellsFiliationInJournal(journal, type, 0);
}

// Checks and repairs may have replaced the first body.
void ZEOQDPolyTessImages::Publish(ZEOBody& source, ZEOBody& result) {
  if (!_Driver) return;
  _Driver->KeepImagesIn(result);
  _Driver->WriteImage(&source, &result);
  bool isRefined = false;
  for (const int dimension : {0, 1, 2, 3}) {
    for (const ZEOQDPolyTessCellsMap::Pair& pair : GetCellsMap(dimension).GetPairs()) {
      if (!pair.duplicate || !result.IsHolding(*pair.duplicate)) continue;
      _Driver->WriteImage(pair.source, pair.duplicate);
      isRefined = true;
    }
  }
  _Driver->Finalize(isRefined);
}
