#include "public/ZEOQDPolyExtractCellsTopOper.h"

#include <optional>

#include "QDPolyBasicOper/ZEOQDPolyOperTopExt.h"
#include "QDPolyBodyServices/ZEOQDPolyBodyExtractCells.h"
#include "ZEOGeometricObjects/ZEOKVXJournal.h"
#include "ZEOMathStream/ZEOKVXOutput.h"
#include "ZEOQDModelInterfaces/ZEOTopology.h"
#include "ZEOQDPolyExtractionTools.h"
#include "framework/ZEOQDPolyCreateOperator.h"
#include "framework/ZEOQDPolyDump.h"
#include "framework/ZEOQDPolyLoader.h"
#include "framework/ZEOQDPolyRecord.h"

// Uses ZEOQDPolyBodyExtractCells to make the body. Reports in the journal which cells are kept or deleted, and which
// ones became part of the border.
class ZEOQDPolyExtractCellsTopExt : public ZEOQDPolyOperTopExt {
  ZEO_POLY_EXTENSION(ZEOQDPolyExtractCellsTopExt, "PolyExtractCells")

  ZEOQDPolyExtractCellsTopExt(ZEOGeoPolyFactory& factory, const ZEOTopData& topData, ZEOBody& body,
                              const ZEOListPtrZEOCell& cells, unsigned char keep,
                              std::optional<ZEORawCollint> orientations = std::nullopt);

  int RunOperator() override;
  unsigned char AuthorizeConversionToExactResult() override { return 0; }

  void RequireDefinitionOfInputAndOutputObjects() override;
  void DescribeRecord(ZEOQDPolyRecord& record) override;
  void DumpExt(ZEOKVXOutput& out) override;

 private:
  // Returns 1 and no body if nothing is left.
  HRESULT Extract(int dimension, ZEOBody*& result) const;
  ZEORawCollint ChooseOrientations(int dimension) const;

  void FillJournal(ZEOKVXJournalList& journal, int dimension, const ZEOBody& result) const;
  void ReportKeptCells(ZEOKVXJournalList& journal) const;
  void ReportFacesOfVolumes(ZEOKVXJournalList& journal, const ZEOBody& result) const;

  ZEOBody& _Body;
  const ZEOListPtrZEOCell _Cells;
  const unsigned char _Keep;                   // otherwise the cells are removed, and all others are kept
  std::optional<ZEORawCollint> _Orientations;  // as the caller gave them, even if their number is wrong
};

namespace {

// Returns no dimension for an empty list, and for cells of different dimensions.
std::optional<int> GetCommonDimension(const ZEOListPtrZEOCell& cells) {
  std::optional<int> dimension;
  for (const ZEOCell* cell : cells) {
    if (dimension && dimension != cell->GetDimension()) return std::nullopt;
    dimension = cell->GetDimension();
  }
  return dimension;
}

// Lists a face between two of the volumes only once.
ZEOListPtrZEOCell GetFacesOfVolumes(const ZEOListPtrZEOCell& volumes) {
  ZEOListPtrZEOCell faces, ofVolume;
  for (const ZEOCell* volume : volumes) {
    volume->GetCells(ofVolume, 2);
    faces.Append(ofVolume);
  }
  faces.RemoveDuplicates();
  return faces;
}

}  // namespace

ZEOQDPolyExtractCellsTopExt::ZEOQDPolyExtractCellsTopExt(ZEOGeoPolyFactory& factory, const ZEOTopData& topData,
                                                         ZEOBody& body, const ZEOListPtrZEOCell& cells,
                                                         unsigned char keep, std::optional<ZEORawCollint> orientations)
    : ZEOQDPolyOperTopExt(factory, topData),
      _Body(body),
      _Cells(cells),
      _Keep(keep),
      _Orientations(std::move(orientations)) {}

// ---------------------------------------------------------------------------------------------------------------------
// The run

int ZEOQDPolyExtractCellsTopExt::RunOperator() {
  Clear();
  const std::optional<int> dimension = GetCommonDimension(_Cells);
  if (!dimension) {
    return _Cells.Size() == 0 ? Fail("KVXNullState", "ZEOMathematics")
                              : Fail("TopOpIntNotImplemented", "ZEOTopologicalOperators");
  }

  ZEOBody* result = nullptr;
  if (Extract(*dimension, result) < 0) return E_FAIL;
  if (!result) return S_OK;  // nothing is left, and that is no failure

  SetResult(result);
  if (ZEOKVXJournalList* journal = GetWorkingJournal()) FillJournal(*journal, *dimension, *result);
  return S_OK;
}

HRESULT ZEOQDPolyExtractCellsTopExt::Extract(int dimension, ZEOBody*& result) const {
  const auto run = [&](ZEOQDPolyBodyExtractCells extractor) {
    extractor.SetLowDimensionOfResultDomains(dimension);
    return extractor.Run(result);
  };
  if (!_Keep) return run(ZEOQDPolyBodyExtractCells(_PolyFactory, _Body, _Cells, GetSoftwareConfiguration()));
  const ZEORawCollint orientations = ChooseOrientations(dimension);
  return run(ZEOQDPolyBodyExtractCells(_PolyFactory, _Cells, &orientations, GetSoftwareConfiguration()));
}

// Uses the caller's orientations if there is one for each cell. Otherwise the cells keep their orientations in the
// body. Vertices need none.
ZEORawCollint ZEOQDPolyExtractCellsTopExt::ChooseOrientations(int dimension) const {
  if (_Orientations && _Orientations->Size() == _Cells.Size()) return *_Orientations;
  return dimension > 0 ? ZEOQDPolyGetOrientationsInBody(_Cells, _Body) : ZEORawCollint();
}

// ---------------------------------------------------------------------------------------------------------------------
// The journal

void ZEOQDPolyExtractCellsTopExt::FillJournal(ZEOKVXJournalList& journal, int dimension, const ZEOBody& result) const {
  if (dimension == 3) {
    ReportFacesOfVolumes(journal, result);
  } else if (_Keep) {
    ReportKeptCells(journal);
  } else {
    ZEOQDPolyReportRemovedCells(journal, _Cells, _Body, result);
  }
}

// Edges or vertices that bound only one kept cell are the border of the result. A cell that was on the border before is
// kept. Others are created from the cells that they used to separate.
void ZEOQDPolyExtractCellsTopExt::ReportKeptCells(ZEOKVXJournalList& journal) const {
  for (ZEOCell* cell : _Cells) journal.ReportKeeping(cell);
  for (const ZEOQDPolyBoundingCell& bounding : ZEOQDPolyGetBoundingCells(_Cells)) {
    if (bounding.nbUses != 1) continue;
    const ZEOListPtrZEOGeometry formerNeighbours = ZEOQDPolyGetBoundedCells(*bounding.cell, _Body);
    if (formerNeighbours.Size() == 1) journal.ReportKeeping(bounding.cell);
    if (formerNeighbours.Size() > 1) journal.ReportCreation(formerNeighbours, bounding.cell);
  }
}

// Journals report volumes by their faces. A face between a removed volume and one that stays isn't deleted.
void ZEOQDPolyExtractCellsTopExt::ReportFacesOfVolumes(ZEOKVXJournalList& journal, const ZEOBody& result) const {
  ZEOListPtrZEOGeometry deleted;
  for (ZEOCell* face : GetFacesOfVolumes(_Cells)) {
    if (_Keep) {
      journal.ReportKeeping(face);
    } else if (!result.IsHolding(*face)) {
      deleted.Append(face);
    }
  }
  if (deleted.Size() > 0) journal.ReportDeletion(deleted);
}

// ---------------------------------------------------------------------------------------------------------------------
// Record and dump

// The record has no field for the mode. The loader derives it from the kind of input as which the body is declared.
void ZEOQDPolyExtractCellsTopExt::RequireDefinitionOfInputAndOutputObjects() {
  AddInputBody(&_Body, _Keep ? ZEOReadInput : ZEOChangedInput);
  AddInputObjects(ZEOListPtrZEOIKVXObject(_Cells), ZEOReadInput);
}

// Each call writes the value or, when the operator is loaded, replaces it by the recorded one.
void ZEOQDPolyExtractCellsTopExt::DescribeRecord(ZEOQDPolyRecord& record) {
  record.Version("iVersion", 1);
  if (record.Optional("WithSpecOri", _Orientations)) record.CountedLongs("", "", *_Orientations);
}

void ZEOQDPolyExtractCellsTopExt::DumpExt(ZEOKVXOutput& out) {
  ZEOQDPolyOperTopExt::DumpExt(out);
  ZEOQDPolyDumpHeading(out, 29, "#     ZEOQDPolyExtractCells     ", GetSoftwareConfiguration());
  out << "  Extract Cells from an Input body = " << ZEOQDPolyNameAndTag{&_Body}
      << (_Keep ? " KEEP the following Cells :\n" : " REMOVE the following Cells :\n");
  for (int rank = 1; rank <= _Cells.Size(); ++rank) {
    out << "  * Spec Cell [" << kvxsetw(2) << rank << "] = " << ZEOQDPolyNameAndTag{_Cells[rank]};
    if (_Orientations) out << " with Spec Ori = " << kvxsetw(2) << _Orientations->Get(rank);
    out << "\n";
  }
  out << "\n";
}

// ---------------------------------------------------------------------------------------------------------------------
// The operator

ZEO_POLY_OPERATOR_SOURCE(ZEOQDPolyExtractCellsTopOper)

ZEOQDPolyExtractCellsTopOper* ZEOCreatePolyExtractCellsTopOper(ZEOGeoFactory* factory, ZEOTopData* topData,
                                                               ZEOBody* body, const ZEOListPtrZEOCell& cells,
                                                               unsigned char keep) {
  if (!ZEOQDPolyArePolyhedral(body, cells)) return nullptr;
  return ZEOQDPolyCreateTopOperator<ZEOQDPolyExtractCellsTopOper>(factory, topData, *body, cells, keep);
}

ZEOQDPolyExtractCellsTopOper* ZEOCreatePolyExtractCellsTopOper(ZEOGeoFactory* factory, ZEOTopData* topData,
                                                               ZEOBody* body, const ZEOListPtrZEOCell& cells,
                                                               const ZEORawCollint& orientations) {
  if (!ZEOQDPolyArePolyhedral(body, cells)) return nullptr;
  const unsigned char keep = 1;
  return ZEOQDPolyCreateTopOperator<ZEOQDPolyExtractCellsTopOper>(factory, topData, *body, cells, keep, orientations);
}

// The kind of input as which the body was recorded determines the mode. `Finish` reads the orientations into the new
// operator.
extern "C" ZEO_OPERATORS_API ZEOKVXOperator* ZEOLoadPolyExtractCells(ZEOKVXStream& stream, short level, short version) {
  ZEOQDPolyTopLoader loader(stream, level, version);
  const unsigned char keep = loader.GetChangedInputs().Size() != 1;
  const ZEOListPtrZEOIKVXObject& inputs = keep ? loader.GetReadInputs() : loader.GetChangedInputs();
  ZEOBody* body = loader.Select<ZEOBody>(inputs).Get(1);
  const ZEOListPtrZEOCell cells = loader.Select<ZEOCell>(loader.GetReadInputs());
  return loader.Finish(ZEOCreatePolyExtractCellsTopOper(loader.GetFactory(), &loader.GetTopData(), body, cells, keep));
}
