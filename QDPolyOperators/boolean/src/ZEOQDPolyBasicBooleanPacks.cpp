// Builds results that are described by cells of the operands to keep or to remove.

#include <algorithm>
#include <map>
#include <optional>
#include <vector>

#include "QDPolyBodyServices/ZEOQDPolyCellsPackManager.h"
#include "QDPolyBodyServices/ZEOQDPolyOperBodyJournal.h"
#include "WQ2CLAMP/ZEODisjointSets.h"
#include "ZEOQDModelInterfaces/ZEOTopology.h"
#include "boolean/ZEOQDPolyBasicBooleanTopExt.h"
#include "framework/ZEOQDPolyWorkingObjects.h"

namespace {

// Removes edges between two faces that also lie on the splitter. They divide only these faces: nothing is cut there.
void LeaveOutEdgesInCommonAreas(ZEOListPtrZEOCell& cutCells) {
  cutCells.RemoveDuplicates();  // a cell may lie on two solids of the splitter that touch
  std::map<const ZEOCell*, int> nbCommonFaces;
  for (const ZEOCell* cell : cutCells) {
    if (cell->GetDimension() != 2) continue;
    for (const ZEOCell* edge : cell->GetCells(1)) ++nbCommonFaces[edge];
  }
  if (nbCommonFaces.empty()) return;
  ZEOListPtrZEOCell cuts;
  for (ZEOCell* cell : cutCells) {
    const auto found = nbCommonFaces.find(cell);
    if (found == nbCommonFaces.end() || found->second < 2) cuts.Append(cell);
  }
  cutCells = cuts;
}

// Joins packs to parts that end only at cuts. Packs also end at edges where more than two faces meet.
ZEODisjointSets FindParts(const ZEOQDPolyCellsPackManager& packs, const ZEOBody* divided,
                          const ZEOListPtrZEOCell& cutCells) {
  ZEODisjointSets parts(packs.GetNbPacks() + 1);
  if (!divided || divided->GetDimension() != 2) return parts;
  ZEOSetOfPtr isCut;
  for (const ZEOCell* cell : cutCells) isCut.Insert(cell);
  for (const ZEOCell* edge : divided->GetCells(1)) {
    ZEORawCollint around;
    if (isCut.Contains(edge) || packs.GetPacksIDFromConnectorCell(*edge, around) < 0) continue;
    for (const int pack : around) parts.Join(around[1], pack);
  }
  return parts;
}

}  // namespace

HRESULT ZEOQDPolyBasicBooleanTopExt::BuildResultWithCellsPacks(const unsigned char (&useOperand)[2],
                                                               ZEOPolyBody* polyResult) {
  ZEOQDPolyWorkingObjects working;
  ZEOQDPolyCellsPackManager packs(GetSoftwareConfiguration());
  ZEOBody* divided = nullptr;
  ZEOListPtrZEOCell cutCells, sources;
  if (polyResult) {
    if (BuildResultBody(*polyResult, ZEORawCollPV(), divided, nullptr) < 0 || !divided) return E_FAIL;
    working.Add(divided);
    RetrieveCutCells(1, cutCells, sources);
    LeaveOutEdgesInCommonAreas(cutCells);
    packs.AppendBody(*divided, cutCells);
  }
  for (const int operand : {0, 1}) {
    ZEOQDPolyOperBodyJournal* journal = GetOperandJournal(operand);
    if (!useOperand[operand] || !journal) continue;
    ZEOListPtrZEODomain untouched;
    RetrieveUntouchedDomains(operand, untouched, nullptr, nullptr);
    if (ConvertExactDomains(operand, untouched, working) < 0) return E_FAIL;
    for (ZEODomain* domain : untouched) packs.AppendDomain(*domain, {});
    journal->AppendImageCellForIntactDomains(untouched);
  }
  if (packs.ComputePacks() < 0) return E_FAIL;
  ZEORawCollint selection;
  if (!SelectPacks(packs, FindParts(packs, divided, cutCells), useOperand, selection)) {
    return Fail("TopObInBoolIncompleteSplit_ERR_4500", "ZEOTopologicalObjects");
  }
  if (selection.Size() == 0) return S_OK;

  ZEOBody* result = packs.ComputeBodyFromPackSelection(selection);
  if (!result) return E_FAIL;
  const std::unique_ptr<ZEOCellHashTable> cells(result->CreateCellTable());
  for (const int operand : {0, 1}) {
    if (ZEOQDPolyOperBodyJournal* journal = GetOperandJournal(operand)) journal->UpdateImageBody(result, cells.get());
  }
  SetResult(result);
  ManageJournaling(*result);
  return S_OK;
}

namespace {

// Returns the part in which the result cells from `source` lie, or 0 if they lie in several parts. Returns nothing if
// the cell left no images: it lay on the side that the algorithm removed.
std::optional<int> GetPart(const ZEOQDPolyCellsPackManager& packs, ZEODisjointSets& parts,
                           const ZEOQDPolyOperBodyJournal& journal, const ZEOCell& source) {
  ZEOListPtrZEOCell images;
  journal.GetPolyOperCellJournal(source)->GetImageCells(images, 0, 0);
  if (images.Size() == 0) return std::nullopt;
  int single = 0;
  for (const ZEOCell* image : images) {
    const int part = parts.Find(packs.RetrieveSinglePackIDFromCell(*image));
    if (part == 0 || (single != 0 && part != single)) return 0;
    single = part;
  }
  return single;
}

}  // namespace

// Returns false unless the selected cells decide for every part whether it is kept. If only one operand is in use,
// parts without selected cells are removed if there are cells to keep, otherwise kept.
bool ZEOQDPolyBasicBooleanTopExt::SelectPacks(const ZEOQDPolyCellsPackManager& packs, ZEODisjointSets parts,
                                              const unsigned char (&useOperand)[2], ZEORawCollint& selection) const {
  enum Mark { None, Kept, Removed, Both };
  std::vector<int> marks(packs.GetNbPacks() + 1, None);
  for (const int operand : {0, 1}) {
    const ZEOQDPolyOperBodyJournal* journal = GetOperandJournal(operand);
    if (!useOperand[operand] || !journal) continue;
    ZEOListPtrZEOCell cells[2];
    journal->HasKeepRemoveCellsSpecification(&cells[0], &cells[1]);
    for (const Mark mark : {Kept, Removed}) {
      for (const ZEOCell* cell : cells[mark - Kept]) {
        if (const std::optional<int> part = GetPart(packs, parts, *journal, *cell)) marks[*part] |= mark;
      }
    }
    if (!useOperand[1 - operand]) {
      std::replace(marks.begin() + 1, marks.end(), int(None), int(cells[0].Size() > 0 ? Removed : Kept));
    }
  }
  for (int pack = 1; pack <= packs.GetNbPacks(); ++pack) {
    const int mark = marks[parts.Find(pack)];
    if (mark == None || mark == Both) return false;
    if (mark == Kept) selection.Append(pack);
  }
  return marks[0] == None;  // no selected cell was cut into several parts
}

HRESULT ZEOQDPolyBasicBooleanTopExt::RetrieveCutCells(int operand, ZEOListPtrZEOCell& images,
                                                      ZEOListPtrZEOCell& sources) const {
  images.RemoveAll();
  sources.RemoveAll();
  const ZEOQDPolyOperBodyJournal* journal = GetOperandJournal(operand);
  if (!journal) return E_FAIL;
  for (ZEOQDPolyOperCellJournalIterator it(*journal); _VolumicMode && !it.IsEnd(); it.Next()) {
    ZEOCell& source = it.GetCellJournal().GetInitialCell();
    if (source.GetDimension() != 2) continue;
    ZEOListPtrZEOCell ofFace;
    it.GetCellJournal().GetImageCells(ofFace, 0, 0);
    images.Append(ofFace);
    for (int i = 0; i < ofFace.Size(); ++i) sources.Append(&source);
  }
  if (images.Size() == 0) {
    journal->RetrieveSourceAndImageCellsFromOutputPolyCells(_Observer.GetBothOperandImageCells(), sources, images);
  }
  return S_OK;
}
