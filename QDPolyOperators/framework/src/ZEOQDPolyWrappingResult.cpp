// Turns the result of a wrapping operator's algorithm into a body or an error.

#include <algorithm>
#include <atomic>
#include <memory>
#include <utility>
#include <vector>

#include "QDPolyBodyServices/ZEOQDPolyIsZEOBodyReady.h"
#include "QDPolyBodyServices/ZEOQDPolyOperBodyJournal.h"
#include "WQ2CLAMP/ZEOMsgCatalog.h"
#include "ZEOGeometricObjects/ZEOGeoFactory.h"
#include "ZEOPolyhedralObjects/ZEOPolyBodyAttributes.h"
#include "ZEOQDModelInterfaces/ZEOTopOpInError.h"
#include "ZEOQDModelInterfaces/ZEOTopology.h"
#include "ZEOQDPolyObjects/ZEOQDPolyAnomaly.h"
#include "ZEOQDPolyObjects/ZEOQDPolyTrace.h"
#include "ZEOQDPolyUtilities/ZEOQDPolyDebugTools.h"
#include "conversion/ZEOQDPolyBodyPrivateImporter.h"
#include "conversion/ZEOQDPolyImportSmartBehavior.h"
#include "framework/ZEOQDPolyVariables.h"
#include "framework/ZEOQDPolyWrappingOperTopExt.h"

// ---------------------------------------------------------------------------------------------------------------------
// The body

HRESULT ZEOQDPolyWrappingOperTopExt::BuildResultBody(ZEOPolyBody& polyResult, ZEOBody*& result,
                                                     ZEOListPtrZEOQDPolyAnomaly* anomalies) {
  // Passes the polyhedral cells that the observer lists as orphans as the created cells of the
  // other overload, which does all the work.
  return BuildResultBody(polyResult, _Observer.GetListOfOrphanPolyCells(), result, anomalies);
}

// Checks the polyhedral result, imports it as a ZEOBody, then translates the operand journals and
// the created cells from polyhedral cells to cells. An unready result gives E_FAIL, and no body
// gives the importer's own code, so test `result` as well as the code. A body kept from a failed
// import gives S_FALSE.
HRESULT ZEOQDPolyWrappingOperTopExt::BuildResultBody(ZEOPolyBody& polyResult, const ZEORawCollPV& createdPolyCells,
                                                     ZEOBody*& result, ZEOListPtrZEOQDPolyAnomaly* anomalies) {
  // Cleared first, so that the early return below leaves the caller a null pointer and not an old
  // one.
  result = nullptr;
  // When unready bodies are authorized, the check isn't even run, so `anomalies` receives nothing
  // from here.
  if (!_AuthorizeNotReadyBody && !IsReady(polyResult, anomalies)) return E_FAIL;
  for (ZEOQDPolyWrappingOperandJournalIterator it(*this); !it.IsEnd(); it.Next()) {
    it.GetJournal()->SetImagePolyBody(&polyResult);
  }

  // Declared before the importer, which receives its address, so that it is destroyed after it.
  ZEOQDPolyImportSmartBehavior behavior(_Observer.GetListOfOperandJournal());
  PrepareImport(polyResult, behavior);
  ZEOQDPolyBodyPrivateImporter importer(polyResult, _PolyFactory, GetSoftwareConfiguration(), &behavior, 0);
  importer.SetCanonicalGeoCreationMode(0);
  const HRESULT imported = importer.Run(result);
  // The exchange nulls the caller's pointer in the same step that removes the body, so `result`
  // never refers to a removed object. For example, a failed import that still made a body gives
  // null and the failure code here, but the body and S_FALSE when unready bodies are authorized.
  if (result && imported < 0 && !_AuthorizeNotReadyBody) _PolyFactory.Remove(std::exchange(result, nullptr));
  if (!result) return imported;

  // This needs a second loop over the journals, because the body and the importer's images exist
  // only after the run.
  for (ZEOQDPolyWrappingOperandJournalIterator it(*this); !it.IsEnd(); it.Next()) {
    it.GetJournal()->SetImageBody(result);
    CollectImageCells(importer, *it.GetJournal());
  }
  // A cell without an image is left out of both lists, so equal positions in them keep naming the
  // same cell. If the second of three created cells has no image, each list grows by two.
  for (void* polyCell : createdPolyCells) {
    ZEOCell* cell = importer.GetImage(static_cast<ZEOPolyCell*>(polyCell));
    if (!cell) continue;
    _CreatedCells.Append(cell);
    _CreatedPolyCells.Append(polyCell);
  }
  return imported < 0 ? S_FALSE : imported;
}

// If the body isn't ready, its errors are appended to `anomalies`.
bool ZEOQDPolyWrappingOperTopExt::IsReady(ZEOPolyBody& polyBody, ZEOListPtrZEOQDPolyAnomaly* anomalies) {
  ZEOQDPolyIsZEOBodyReady check(&polyBody, _Tolerance, 0, GetSoftwareConfiguration());
  // Every outcome other than Ready counts as a refusal.
  if (check.Run() == ZEOQDPolyIsZEOBodyReady::Ready) return true;
  // The caller may pass null when it only wants the answer.
  if (anomalies) check.GetErrors(*anomalies);
  ZEOQDPolyDebugTools::CapturePolyBody(&polyBody, &_PolyFactory, nullptr, *GetOperatorId(), "NotZEOBodyReady");
  return false;
}

// The test for 3 comes first, so it wins when both versioning levels are on. With neither, the
// level is 1.
int ZEOQDPolyWrappingOperTopExt::GetSmartLevel() const {
  if (CheckVersioningLevel(ZEOKVXVersionLevel_QDPolyOper_CloneUntouchedCellsWithMultiParents)) return 3;
  return CheckVersioningLevel(ZEOKVXVersionLevel_QDPolyOper_MultiParentsSmartManagement) ? 2 : 1;
}

// Transfers the operator's settings to the import behavior, and must be called before the importer
// runs with it.
void ZEOQDPolyWrappingOperTopExt::PrepareImport(const ZEOPolyBody& polyResult, ZEOQDPolyImportSmartBehavior& behavior) {
  behavior.SetSmartLevel(GetSmartLevel());
  behavior.SetWireOrientationVsPolyEdge(GetSpecWireOriVsPolyEdge());
  behavior.SetSurfacicShellOrientationVsMesh(_MeshOriVsSurfacicShell);

  // Indexed by dimension, 0 to 3. In volumic mode this default stands and only dimension 3 is
  // wanted, otherwise all four entries are overwritten.
  unsigned char isWanted[4] = {0, 0, 0, 1};
  if (!GetVolumicMode()) {
    ZEORef<ZEOPolyBodyAttributes> attributes;
    polyResult.GetAttributes(attributes.Out());
    for (int dimension = 0; dimension < 4; ++dimension) {
      // Only the value 1 selects a dimension. Attributes 0, 0, 1, 0 select dimension 2 alone, and
      // the volume step below is then skipped.
      isWanted[dimension] = attributes->GetDomainAttribute(dimension) == 1;
    }
  }
  behavior.SetDomainDimSpecification(isWanted);
  if (isWanted[3]) {
    ZEOListPtrZEOBody bodies;
    GetSmartInputVolumicBodies(bodies);
    for (const auto& part : _Parts) bodies.Remove(&part->GetBody());  // some of its faces are always new
    behavior.SetBodiesForSmartVolumeManagement(bodies);
  }
  if (_AuthorizeNotReadyBody) behavior.EnableWithoutFailureMode();
}

// Gives the journal the cells that the importer made from its polyhedral cells, first through the
// cell journals, then through the map of transient outputs. A polyhedral cell without an image
// leaves its entry as it was.
void ZEOQDPolyWrappingOperTopExt::CollectImageCells(const ZEOQDPolyBodyPrivateImporter& importer,
                                                    ZEOQDPolyOperBodyJournal& journal) const {
  ZEORawCollPV images;
  for (ZEOQDPolyOperCellJournalIterator it(journal); !it.IsEnd(); it.Next()) {
    it.GetCellJournal().GetImagePolyCells(images, 0, 0);
    for (void* image : images) {
      auto* polyCell = static_cast<ZEOPolyCell*>(image);
      ZEOCell* cell = importer.GetImage(polyCell);
      if (cell) journal.UpdateCellJournalImage(it.GetCellJournal(), *cell, *polyCell, _AttributeKey);
    }
  }
  // Taken by reference, so that the updates land in the journal's own map.
  ZEOMapOfPtrToPtr& transientCells = journal.GetMapOfTransientOutputPolyCellsToCells();
  for (ZEOMapOfPtrToPtr::Iterator it(transientCells); !it.End(); ++it) {
    auto* polyCell = static_cast<ZEOPolyCell*>(it.GetKey());
    ZEOCell* cell = importer.GetImage(polyCell);
    if (cell) ZEOQDPolyOperBodyJournal::UpdateTransientMapWithZEOCell(transientCells, *polyCell, cell);
  }
}

// ---------------------------------------------------------------------------------------------------------------------
// Errors

HRESULT ZEOQDPolyWrappingOperTopExt::FailOnOperands() {
  // The error would be dropped, and finding it requires a check of the operands.
  if (IsOnFastPath()) return E_FAIL;
  constexpr const char* failure = "QDPolyInPolyBooleanOp_ERR_9291";
  // The error can be null, either because the check of the operands is off or because no operand
  // gave a diagnosis.
  SetPendingError(BuildErrorFromInvalidOpd(failure));
  return Fail(failure);
}

// Checks the operands again and merges the diagnoses of the unready ones into one new error, which
// is handed to the caller as a raw pointer. Returns null if there is no diagnosis to report.
ZEOError* ZEOQDPolyWrappingOperTopExt::BuildErrorFromInvalidOpd(const ZEOString& messageId) {
  if (!ZEOQDPolyVariables::ZEOQDPolyWrapping_PolyCheckInputsError || _AuthorizeNotReadyBody) return nullptr;

  std::vector<ZEORef<ZEOError>> errors;  // they own the diagnoses
  ZEOListPtrZEOKVXDiagnosis diagnoses;
  for (ZEOQDPolyWrappingOperandJournalIterator it(*this); !it.IsEnd(); it.Next()) {
    ZEOPolyBody* polyBody = it.GetJournal()->GetInputPolyBody();
    ZEOListPtrZEOQDPolyAnomaly anomalies;
    // Operands without a polyhedral body are passed over. A ready one adds no anomalies, so
    // skipping the release below loses nothing.
    if (!polyBody || IsReady(*polyBody, &anomalies)) continue;
    const auto& error = errors.emplace_back(BuildErrorFromPolyBody(*polyBody, anomalies, messageId, 0));
    // The builder returns null when there are no anomalies, and the cast of a null pointer is null
    // too, so this one test covers both cases.
    if (const auto* inputError = dynamic_cast<ZEOTopOpInError*>(error.Get())) {
      diagnoses.Append(inputError->GetDiagnosisList());
    }
    // Released only after the error has been built from them.
    ZEOQDPolyAnomaly::ReleaseList(anomalies);
  }
  if (diagnoses.Size() == 0) return nullptr;
  auto* error = new ZEOTopOpInError("QDPolyInPolyBody_InvalidInput_ERR_9230", "QDPolyOperators");
  error->SetNLSRequestParams(ZEOMsgCatalog::BuildMessage("QDPolyOperators", messageId));
  error->SetDiagnosisList(diagnoses);
  return error;
}

namespace {

// For each polyhedral cell at fault, the objects that show where it is: one list for each operand that has it.
class ObjectsToShow {
 public:
  // Files the list under its cell, creating the cell's set on first use. Two operands that share a
  // cell give one set with two lists.
  void Add(const ZEOPolyCell& polyCell, ZEOListPtrZEOTopology objects) {
    ZEOSetOfPtr* ofCell = nullptr;
    if (!_OfPolyCell.Locate(&polyCell, ofCell)) {
      ofCell = _Sets.emplace_back(std::make_unique<ZEOSetOfPtr>()).get();
      _OfPolyCell.Insert(&polyCell, ofCell);
    }
    // The sets and the map hold raw addresses. Each list and set has its own allocation, so those
    // addresses stay valid when the vectors grow.
    _Lists.push_back(std::make_unique<ZEOListPtrZEOTopology>(std::move(objects)));
    ofCell->Insert(_Lists.back().get());
  }
  // The map owns nothing and must not outlive this object.
  const ZEOMapOfPtrToPtr& GetMap() const { return _OfPolyCell; }

 private:
  std::vector<std::unique_ptr<ZEOListPtrZEOTopology>> _Lists;
  std::vector<std::unique_ptr<ZEOSetOfPtr>> _Sets;
  ZEOMapOfPtrToPtr _OfPolyCell;
};

constexpr char BuildingError[] = "ZEOQDPolyWrappingOperTopExt::BuildErrorFromPolyBody";

// The cells at fault, each once, in the order of the anomalies.
struct CellsAtFault {
  ZEOListPtrZEOPolyCell cells;
  // Ranks start at 1, so that 0 can mean that a cell isn't at fault.
  ZEOMapOfPtrToInt rankOf;

  explicit CellsAtFault(const ZEOListPtrZEOQDPolyAnomaly& anomalies) {
    for (const ZEOQDPolyAnomaly* anomaly : anomalies) {
      ZEOListPtrZEOPolyCell ofAnomaly;
      anomaly->GetGeometriesICBR(ofAnomaly);
      QDPOLYTRA("%s %d polycells\n", BuildingError, ofAnomaly.Size());
      for (ZEOPolyCell* cell : ofAnomaly) {
        // The size is read before the append, so the rank is the position the cell is about to
        // take. Anomalies with cells A, B and then B, C give A rank 1, B rank 2 and C rank 3.
        if (rankOf.Insert(cell, cells.Size() + 1) == S_OK) cells.Append(cell);
      }
    }
  }

  // Goes through the images of the operand: if there are many operands, each has only few of these cells.
  std::vector<int> GetRanksOfImages(const ZEOQDPolyOperBodyJournal& journal) const {
    std::vector<int> ranks;
    ZEORawCollPV images;
    for (ZEOQDPolyOperCellJournalIterator it(journal); !it.IsEnd(); it.Next()) {
      it.GetCellJournal().GetImagePolyCells(images, 0, 0);
      for (const void* image : images) {
        if (const int rank = rankOf.Get(image)) ranks.push_back(rank);
      }
    }
    // Sorting restores the order of the anomalies and brings equal ranks together, which the
    // removal of duplicates needs. Ranks 3, 1, 3 become 1, 3.
    std::ranges::sort(ranks);
    ranks.erase(std::ranges::unique(ranks).begin(), ranks.end());
    return ranks;
  }
};

// Records the operand's initial body, then the sources, then the images. Two sources and one image
// make a list of four objects.
void AddObjectsToShow(ZEOPolyCell& polyCell, const ZEOQDPolyOperBodyJournal& journal, const ZEOListPtrZEOCell& sources,
                      const ZEOListPtrZEOCell& images, ObjectsToShow& toShow) {
  QDPOLYTRA("%s PCell %d SourceCells %d ImageCells %d\n", BuildingError, polyCell.GetCellTag(), sources.Size(),
            images.Size());
  // Without a cell to point at, the initial body alone isn't recorded.
  if (sources.Size() + images.Size() == 0) return;
  ZEOListPtrZEOTopology objects = {&journal.GetInitialBody()};
  objects.Append(sources);
  objects.Append(images);
  QDPOLYTRA("%s ListOf_InpZEOTopos %d topos\n", BuildingError, objects.Size());
  toShow.Add(polyCell, std::move(objects));
}

}  // namespace

// Finds the objects behind the cells at fault, attaches them to the anomalies and builds one error
// from these. For a result, the cells are traced through the images of each operand. For an
// operand, they are looked up in the journal whose input is this very body. Returns null when
// there are no anomalies.
ZEOError* ZEOQDPolyWrappingOperTopExt::BuildErrorFromPolyBody(ZEOPolyBody& polyBody,
                                                              const ZEOListPtrZEOQDPolyAnomaly& anomalies,
                                                              const ZEOString& messageId, unsigned char isResult) {
  if (anomalies.Size() == 0) return nullptr;
  const CellsAtFault atFault(anomalies);
  // Lives until the function returns, since the map given to the anomalies points into it.
  ObjectsToShow toShow;
  for (ZEOQDPolyWrappingOperandJournalIterator it(*this); !it.IsEnd(); it.Next()) {
    ZEOQDPolyOperBodyJournal& journal = *it.GetJournal();
    ZEOListPtrZEOCell sources, images;
    if (isResult) {
      journal.SetImagePolyBody(&polyBody);
      for (const int rank : atFault.GetRanksOfImages(journal)) {
        journal.RetrieveSourceAndImageCellsFromOutputPolyCells({atFault.cells[rank]}, sources, images);
        AddObjectsToShow(*atFault.cells[rank], journal, sources, images, toShow);
      }
    } else if (journal.GetInputPolyBody() == &polyBody) {
      for (ZEOPolyCell* polyCell : atFault.cells) {
        // Emptied for each cell, so that one without an initial cell doesn't take over the source
        // of the cell before it. `images` stays empty in this branch.
        sources.RemoveAll();
        if (ZEOCell* source = journal.GetInitCellFromPolyCell(*polyCell)) sources.Append(source);
        AddObjectsToShow(*polyCell, journal, sources, images, toShow);
      }
    }
  }

  // Shared by all operators and atomic, so concurrent calls get different dump numbers. The first
  // is 1.
  static std::atomic<int> nbDumps = 0;
  ZEOQDPolyAnomaly::UpdateList(anomalies, toShow.GetMap(), 0);
  ZEOQDPolyAnomaly::DumpList(anomalies, ++nbDumps);
  // Where faces of a result cross, each operand can be valid by itself.
  std::vector<std::pair<ZEOFace*, ZEOFace*>> crossing;
  std::vector<int> statuses;
  ZEOQDPolyAnomaly::GetIntersectingPairs(anomalies, crossing, statuses);
  // Crossing faces change the reason only for a result. An operand that crosses itself is at fault
  // by its own geometry.
  const bool doCross = isResult && !crossing.empty();
  const char* reason = doCross ? "QDPolyInPolySculptingOpInconsistentOperand_ERR_9213" : "";
  ZEOError* error = nullptr;
  ZEOQDPolyAnomaly::BuildError(anomalies, GetSoftwareConfiguration(), messageId, reason, error);
  return error;
}
