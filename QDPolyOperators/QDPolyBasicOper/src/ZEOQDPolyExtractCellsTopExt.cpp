/*
 * Builds a new body from cells of an input body, either by keeping just the listed cells or by
 * removing them, and reports to the journal what became of them. A run first checks that the cells
 * have a common dimension, then lets the body-level extractor do the work, stores its result and
 * fills the journal from it. The journal step compares the input body, which tells what a cell
 * bounded before, with the result, which tells what is left. The mode chosen at construction
 * decides which extractor is built, how the journal is filled and how the body is declared as an
 * input.
 */
#include "QDPolyBasicOper/ZEOQDPolyExtractCellsTopExt.h"

#include "QDPolyBasicOper/ZEOQDPolyExtractionTools.h"
#include "QDPolyBodyServices/ZEOQDPolyBodyExtractCells.h"
#include "ZEOGeometricObjects/ZEOKVXJournal.h"
#include "ZEOMathStream/ZEOKVXOutput.h"
#include "ZEOQDModelInterfaces/ZEOTopology.h"
#include "framework/ZEOQDPolyDump.h"
#include "framework/ZEOQDPolyRecord.h"

ZEOQDPolyExtractCellsTopExt::ZEOQDPolyExtractCellsTopExt(ZEOGeoPolyFactory& factory, const ZEOTopData& topData,
                                                         ZEOBody& body, const ZEOListPtrZEOCell& cells,
                                                         unsigned char keep, const ZEORawCollint& orientations)
    : ZEOQDPolyOperTopExt(factory, topData), _Body(body), _Cells(cells), _Keep(keep), _Orientations(orientations) {}

int ZEOQDPolyExtractCellsTopExt::RunOperator() {
  Clear();
  const int dimension = GetDimensionOfCells();
  if (dimension < 0) return E_FAIL;

  // Orientations count only if there is one per cell. With three cells and two orientations, the
  // list is ignored without an error and the orientations in the body are used.
  const bool areGiven = _Orientations.Size() == _Cells.Size();
  const ZEORawCollint orientations = areGiven ? _Orientations : ZEOQDPolyGetOrientationsInBody(_Cells, _Body);
  // Keeping builds from the cells and needs their orientations. Removing starts from the whole
  // body, so the orientations play no part there.
  ZEOQDPolyBodyExtractCells extract =
      _Keep ? ZEOQDPolyBodyExtractCells(_PolyFactory, _Cells, &orientations, GetSoftwareConfiguration())
            : ZEOQDPolyBodyExtractCells(_PolyFactory, _Body, _Cells, GetSoftwareConfiguration());
  extract.SetLowDimensionOfResultDomains(dimension);
  ZEOBody* result = nullptr;
  if (extract.Run(result) < 0) return E_FAIL;

  SetResult(result);
  ZEOKVXJournalList* journal = GetWorkingJournal();
  // A run may succeed without a body. The journal is then left alone, since filling it needs a
  // result to compare with.
  if (result && journal) FillJournal(*journal, dimension, *result);
  return S_OK;
}

int ZEOQDPolyExtractCellsTopExt::GetDimensionOfCells() const {
  // Lists count from 1. An empty list gives -1, and so does a mix such as a face and an edge,
  // which makes the run fail before anything is built.
  const int dimension = _Cells.Size() > 0 ? _Cells[1]->GetDimension() : -1;
  for (const ZEOCell* cell : _Cells) {
    if (cell->GetDimension() != dimension) return -1;
  }
  return dimension;
}

void ZEOQDPolyExtractCellsTopExt::FillJournal(ZEOKVXJournalList& journal, int dimension, const ZEOBody& result) const {
  if (dimension == 3) return ReportFacesOfVolumes(journal, result);
  if (!_Keep) return ZEOQDPolyReportRemovedCells(journal, _Cells, _Body, result);
  for (ZEOCell* cell : _Cells) journal.ReportKeeping(cell);
  for (const ZEOQDPolyBoundingCell& bounding : ZEOQDPolyGetBoundingCells(_Cells)) {
    // A cell used twice or more lies between kept cells, so it isn't on the border of the result.
    if (bounding.nbUses != 1) continue;
    const ZEOListPtrZEOGeometry sources = ZEOQDPolyGetBoundedCells(*bounding.cell, _Body);
    // With one neighbour in the input body it was already on the border and is kept. With several,
    // it separated cells and has now become border, so it is reported as created from all of them.
    if (sources.Size() == 1) journal.ReportKeeping(bounding.cell);
    if (sources.Size() > 1) journal.ReportCreation(sources, bounding.cell);
  }
}

// Journals tell of volumes by their faces. Those between a removed volume and one that stays are still there.
void ZEOQDPolyExtractCellsTopExt::ReportFacesOfVolumes(ZEOKVXJournalList& journal, const ZEOBody& result) const {
  ZEOListPtrZEOCell faces, removed;
  for (const ZEOCell* volume : _Cells) {
    ZEOListPtrZEOCell facesOfVolume;
    volume->GetCells(facesOfVolume, 2);
    faces.Append(facesOfVolume);
  }
  // Two listed volumes may share a face, which would otherwise be reported twice.
  faces.RemoveDuplicates();
  for (ZEOCell* face : faces) {
    if (_Keep) journal.ReportKeeping(face);
    if (!result.IsHolding(*face)) removed.Append(face);
  }
  if (removed.Size() > 0) journal.ReportDeletion(ZEOListPtrZEOGeometry(removed));
}

// The loader tells the two modes apart by the kind of the body.
void ZEOQDPolyExtractCellsTopExt::RequireDefinitionOfInputAndOutputObjects() {
  // The cells are declared with the same kind in both modes, so the body alone carries the
  // difference.
  AddInputBody(&_Body, _Keep ? 32 : 33);
  AddInputObjects(ZEOListPtrZEOIKVXObject(_Cells), 32);
}

void ZEOQDPolyExtractCellsTopExt::DumpExt(ZEOKVXOutput& out) {
  ZEOQDPolyOperTopExt::DumpExt(out);
  ZEOQDPolyDumpHeading(out, 29, "#     ZEOQDPolyExtractCells     ", GetSoftwareConfiguration());
  out << "  Extract Cells from an Input body = " << ZEOQDPolyNameAndTag{&_Body}
      << (_Keep ? " KEEP the following Cells :\n" : " REMOVE the following Cells :\n");
  for (int rank = 1; rank <= _Cells.Size(); ++rank) {
    out << "  * Spec Cell [" << kvxsetw(2) << rank << "] = " << ZEOQDPolyNameAndTag{_Cells[rank]};
    if (_Orientations.Size() > 0) out << " with Spec Ori = " << kvxsetw(2) << _Orientations.Get(rank);
    out << "\n";
  }
  out << "\n";
}

void ZEOQDPolyExtractCellsTopExt::DescribeRecord(ZEOQDPolyRecord& record) {
  record.Version("iVersion", 1);
  int nbOrientations = _Orientations.Size();
  bool withOrientations = nbOrientations > 0;
  // The flag comes first because the count and the values follow only if there are orientations.
  record.Boolean("WithSpecOri", withOrientations);
  if (!withOrientations) return;
  record.Long("", nbOrientations);
  record.Longs("", nbOrientations, _Orientations);
}
