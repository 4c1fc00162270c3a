// The run of the cavity extraction.

#include "ZEOQDPolyCavityExtractTopExt.h"

#include <atomic>
#include <cstdlib>

#include "QDPolyBodyServices/ZEOQDPolyFullCellInBodyTools.h"
#include "QDPolyBodyServices/ZEOQDPolyOperBodyJournal.h"
#include "ZEOGeometricObjects/ZEOGeoFactory.h"
#include "ZEOGeometricObjects/ZEOKVXJournal.h"
#include "ZEOMathStream/ZEOKVXOutput.h"
#include "ZEOMathematics/ZEOTolerance.h"
#include "ZEOPolyhedralBodyOperators/ZEOMshRWTPolyPreciseWrap.h"
#include "ZEOQDModelInterfaces/ZEOTopology.h"
#include "ZEOQDPolyFlowCavityEngine.h"
#include "ZEOQDPolyObjects/ZEOQDPolyTrace.h"
#include "ZEOQDPolyUtilities/ZEOQDPolyDebugTools.h"
#include "ZEOTopologicalObjects/ZEOTopOperator.h"
#include "framework/ZEOQDPolySubOperator.h"
#include "framework/ZEOQDPolyVariables.h"
#include "public/ZEOQDPolyBodyEnclosureTopOper.h"

using Variables = ZEOQDPolyVariables;

namespace {

// Numbers start at 1 and differ even between operators that are constructed in different threads.
// An operator keeps its number for all its runs.
int GetNextRunIndex() {
  static std::atomic<int> count = 0;
  return ++count;
}

}  // namespace

ZEOQDPolyCavityExtractTopExt::ZEOQDPolyCavityExtractTopExt(ZEOGeoPolyFactory& factory, const ZEOTopData& topData,
                                                           const ZEOListPtrZEOBody& containersAndLids)
    : ZEOQDPolyWrappingOperTopExt(factory, topData),
      _ContainersAndLids(containersAndLids),
      _RunIndex(GetNextRunIndex()),
      _Sag(_Tolerance.LargeResolutionForLengthTest()) {
  // This reads `_ContainersAndLids`, so it has to stay in the body of the constructor, after the
  // members are initialised.
  if (const int value = Variables::ZEOQDPolyCavityExtract_ForceConformalVolumes) ForceConformalVolumes(value);
}

// The base class has to release the cells of the working bodies before these are deleted.
ZEOQDPolyCavityExtractTopExt::~ZEOQDPolyCavityExtractTopExt() { ZEOQDPolyCavityExtractTopExt::Clear(); }

// Keeps all volumes of the containers, with priorities in the order of the input: bodies with two
// volumes and one volume get 1, 2 and 3. The priority is the size of the list after the volume is
// added, so volumes that were already in the list shift the numbers. Only the value 1 sets
// `keepsOnlyContainers`; another value clears it.
void ZEOQDPolyCavityExtractTopExt::ForceConformalVolumes(int value) {
  for (const ZEOBody* body : _ContainersAndLids) {
    if (!body) continue;
    for (ZEOCell* volume : body->GetCells(3)) {
      options.volumesToKeep.Append(static_cast<ZEOVolume*>(volume));
      options.priorities.Append(options.volumesToKeep.Size());
    }
  }
  options.keepsOnlyContainers = value == 1;
  EnableVolumeJournalMode();
}

// Also called between two ways of the same run. What must outlast a way, such as the options and
// the choices made in ChooseWays, therefore can't be stored in `_Run` or `_Answers`.
void ZEOQDPolyCavityExtractTopExt::Clear() {
  ZEOQDPolyWrappingOperTopExt::Clear();
  _Run = State();
  _Answers = Answers();
  _Temporary.RemoveAll();
}

void ZEOQDPolyCavityExtractTopExt::ManageVersioning() {
  ZEOQDPolyWrappingOperTopExt::ManageVersioning();
  _OpenCavitiesWithNoLids = CheckVersioningLevel(ZEOKVXVersionLevel_PolyCavityExtract_EvenOpenWithoutLids,
                                                 Variables::ZEOQDPolyCavityExtract_OpenCavitiesWithNoLids);
  _HealingBooleanIfNoGap = CheckVersioningLevel(ZEOKVXVersionLevel_PolyCavityExtract_HealingBooleanIfNoGap,
                                                Variables::ZEOQDPolyCavityExtract_HealingBooleanIfNoGap);
  _HasThinFaceAnalysis = CheckVersioningLevel(ZEOKVXVersionLevel_PolyCavityExtract_InternalGapSizeReady_V1,
                                              Variables::ZEOQDPolyCavityExtract_ThinFaceAnalyzer);
  if (const char* sag = Variables::ZEOQDPolyCavityExtract_SAGValue) _Sag = std::atof(sag);
  _Step.reset();
  // Unset differs from 0 here: a negative value leaves the step unset, while 0 is a valid step.
  // Text that doesn't start with a number also gives 0, because atof does.
  if (const char* step = Variables::ZEOQDPolyCavityExtract_StepValue; step && std::atof(step) >= 0) {
    _Step = std::atof(step);
  }
}

// ---------------------------------------------------------------------------------------------------------------------

int ZEOQDPolyCavityExtractTopExt::RunOperator() {
  constexpr char function[] = "ZEOQDPolyCavityExtractTopExt::RunOperator";
  ZEOQDPolyLogger::log(function, "test");
  // Declared before the scope of the working bodies, so it is destroyed after it, and the time
  // includes the release of these bodies.
  const StepTimer timer(function);
  Clear();
  const auto hasNoFace = [](const ZEOBody* body) { return !body || body->GetDimension() < 2; };
  // An empty list also ends here, since all_of is true for it.
  if (std::ranges::all_of(_ContainersAndLids, hasNoFace)) return FailWithoutCavity();
  // From here on, each return and each exception releases the working bodies. The destructor looks
  // at GetResult, so SetResult must be called before this scope ends.
  const WorkingBodiesScope workingBodies{*this};
  // Besides the list, this call sets `_HasReverseFiliation` and `_HasThinFaceAnalysis`, so it has
  // to come before the first way is computed.
  const std::vector<Way> ways = ChooseWays();
  ZEOBody* result = nullptr;
  HRESULT code = S_OK;
  bool isTrial = false;
  for (const Way& way : ways) {
    if (&way != &ways.front()) Clear();  // discards the trial, which found no cavity
    // Must follow Clear, which resets the whole of `_Run`, including the way.
    _Run.way = way;
    code = ComputeOnWay(result);
    // Once the healing has been handed to the precise wrap, the way is no longer a trial. If that
    // finds no cavity either, the loop ends instead of wrapping again from the start.
    isTrial = way.isTrial && !_Run.healedOperand;
    if (isTrial) TraceResultOfTrial(result, &way == &ways.back());
    if (result || !isTrial || HasBeenInterrupted()) break;
  }
  // Only the code of the last way counts. A negative one is returned without the error about
  // missing cavities, which is for runs that worked but found none.
  if (!result) return code < 0 ? E_FAIL : FailWithoutCavity();
  if (ZEOKVXJournalList* journal = GetWorkingJournal()) journal->Tass();
  if (!isTrial) CollectUnusedLids(false);
  SetResult(result);
  if (const char* folder = Variables::ZEOQDPolyCavityExtract_StreamResultBody) {
    ZEOQDPolyPartitionCavityEngine::StreamBodies({result}, folder, _RunIndex);
  }
  return S_OK;
}

// The result stays null if there is no cavity.
HRESULT ZEOQDPolyCavityExtractTopExt::ComputeOnWay(ZEOBody*& result) {
  // A way that heals and wraps starts with the healing; CompleteHealing switches the flag later.
  // MakePartition, CreateEngine and the progress range all depend on its current value.
  _Run.isWrapping = !_Run.way.heals;
  if (PrepareWorkingOperand() < 0 || SetProgressionValue(6.0) < 0) return E_FAIL;
  ZEOBody* partition = nullptr;
  HRESULT code = MakePartition(partition);
  if (code == S_OK && _Run.way.heals && _Run.way.wraps) code = CompleteHealing(partition);
  // With any code other than S_OK the result stays null, and RunOperator decides by the sign of
  // the code which failure this is.
  if (code == S_OK) _Run.hasPartition ? ComputeCavities(*partition, result) : TakeCavities(*partition, result);
  return code;
}

ZEOQDPolyCavityExtractTopExt::WorkingBodiesScope::~WorkingBodiesScope() {
  if (!run.GetResult()) run._Answers.additionalFaces.RemoveAll();  // they are deleted with the partition
  // Queries for source cells go through the journals and `_Run.sources` after the run, so the
  // working bodies have to stay until the next Clear. Without a result there is nothing to ask
  // about, and they go at once.
  if (run._HasReverseFiliation && run.GetResult()) return;
  run._Observer.Clear();
  run._Temporary.RemoveAll();
}

// The variable only counts while wrapping, as in BuildFlowBoxOnTheFly. Otherwise a healing would
// get the flow engine without a box, partition or sides.
bool ZEOQDPolyCavityExtractTopExt::IsFlowRequested() const {
  return options.flowBox || options.flowPartition.Size() + options.flowSides.Size() > 0 ||
         (_Run.isWrapping && Variables::ZEOQDPolyCavityExtract_FlowBoxOnTheFly != 0);
}

bool ZEOQDPolyCavityExtractTopExt::IsExteriorWrapRequested() const {
  return options.exteriorWrap || Variables::ZEOQDPolyCavityExtract_FullPartitionMode == 2;
}

// Parts that touch within the resolution need no wrap. A way is only tried if the one before found no cavity.
std::vector<ZEOQDPolyCavityExtractTopExt::Way> ZEOQDPolyCavityExtractTopExt::ChooseWays() {
  // A size that is unset, or not above the resolution, asks for nothing.
  const auto counts = [&](const std::optional<double>& size) { return size && *size > _Tolerance.GetResolution(); };
  if (!counts(options.internalGapSize)) _HasThinFaceAnalysis = 0;
  QDPOLYTRA("%s TFA _EnableThinFaceAnalyzer %s\n", "ZEOQDPolyCavityExtractTopExt::RunOperator",
            _HasThinFaceAnalysis ? "TRUE" : "FALSE");
  _HasReverseFiliation = GetTopOperator() && GetTopOperator()->IsCellTrackerEnable();
  const int forced = Variables::ZEOQDPolyCavityExtract_ReverseFiliation;
  // A positive value forces the tracking on and a negative one forces it off; 0 leaves the choice
  // to the operator's cell tracker.
  if (forced != 0) _HasReverseFiliation = forced > 0;

  const bool isWrapAsked = !_HealingBooleanIfNoGap || counts(options.openingSize) || counts(options.internalGapSize);
  // This healing isn't marked as a trial, so a failure is final and no wrap follows.
  if (!isWrapAsked) return {{.heals = true}};

  // Developers can have a healing with larger gaps tried first.
  const int level = Variables::ZEOQDPolyCavityExtract_BooleanHealingLevel;
  const double largest = std::max(options.openingSize.value_or(0.0), options.internalGapSize.value_or(0.0));
  // Decides whether the healing needs a wrap to complete it. Suppose GetHealingGap returns 0.1 and
  // the level is 2. An opening size of 5 gives a healing completed by a wrap, then a wrap alone.
  // An opening size of 0.05 gives a plain healing, then a wrap alone. From level 3 on, the healing
  // is the only way, and this is false for any size.
  const bool leavesGaps = level <= 2 && largest > GetHealingGap();
  // If containers overlap, a single step must decide which of them keeps what.
  if (level <= 0 || (leavesGaps && options.volumesToKeep.Size() > 0)) return {{.wraps = true}};
  std::vector<Way> ways = {{.heals = true, .wraps = leavesGaps, .isTrial = true}};
  if (level <= 2) ways.push_back({.wraps = true});
  return ways;
}

// The healing has closed what it could, but there may be wider openings. Its result becomes the operand of the precise
// wrap.
HRESULT ZEOQDPolyCavityExtractTopExt::CompleteHealing(ZEOBody*& partition) {
  ZEOKVXOutput::GetOut() << " PolyCavityExtract BooleanHealing << OK >> "
                         << "to be completed by PreciseWrap (remaining holes to close)\n";
  // Both members must be set before the second call of MakePartition: the first makes it wrap, and
  // the second keeps it from imprinting contacts in the healed body.
  _Run.isWrapping = true;
  _Run.healedOperand = partition;
  // Records the volumes that the healing has created before the operand is replaced.
  // ComputeCavities passes them to the engine together with the healed body.
  for (const ZEOCell* cell : _CreatedCells) {
    if (cell->GetDimension() == 3) _Run.healedCavities.Insert(cell);
  }
  return ReplaceWorkingOperand(*partition) < 0 ? E_FAIL : MakePartition(partition);
}

void ZEOQDPolyCavityExtractTopExt::TraceResultOfTrial(const ZEOBody* result, bool isLast) {
  ZEOKVXOutput& out = ZEOKVXOutput::GetOut();
  if (result) {
    out << " PolyCavityExtract SUCCEEDED by tolerant PolyBoolean (no PreciseWrap inside) !\n"
        << " PolyCavityExtract BooleanHealing << OK >> returning the finalized result !\n";
  } else {
    out << " PolyCavityExtract BooleanHealing >>> KO <<< "
        << (isLast ? "throwing a final error !\n" : "to be rescued by PreciseWrap\n");
  }
}

HRESULT ZEOQDPolyCavityExtractTopExt::MakePartition(ZEOBody*& partition) {
  ZEOKVXOutput::GetOut() << "ZEOQDPolyCavityExtractTopExt::ComputeCavitiesBy"
                         << (_Run.isWrapping ? "PreciseWrap\n" : "HealingBool\n");
  if (!_Run.isWrapping) return HealAndFillWorkingOperand(partition);
  // Contacts are only imprinted in an operand that hasn't been healed, and only if an internal gap
  // size above the resolution is given. This has to happen before the wrap, which works on the
  // changed operand.
  const bool hasGaps = !_Run.healedOperand && options.internalGapSize.value_or(0.0) > _Tolerance.GetResolution();
  if (Variables::ZEOQDPolyCavityExtract_ImprintContactsForPW != 0 && hasGaps) ImprintContactZonesInOperand();
  return RunPreciseWrap(partition);
}

std::unique_ptr<ZEOQDPolyPartitionCavityEngine> ZEOQDPolyCavityExtractTopExt::CreateEngine(ZEOBody& partition) {
  ZEOSoftwareConfiguration* configuration = GetSoftwareConfiguration();
  if (!IsFlowRequested()) {
    return std::make_unique<ZEOQDPolyPartitionCavityEngine>(*this, _ContainersAndLids, _PolyFactory, partition,
                                                            configuration);
  }
  auto engine =
      std::make_unique<ZEOQDPolyFlowCavityEngine>(*this, _ContainersAndLids, _PolyFactory, partition, configuration);
  // A box from the caller takes precedence; the variable is only used without one. The result may
  // still be null, for example if only flow sides are given.
  engine->_FlowBox = options.flowBox ? options.flowBox : BuildFlowBoxOnTheFly();
  engine->SetFlowPartition(options.flowPartition);
  engine->SetFlowSides(options.flowSides, options.flowSideOrientations);
  return engine;
}

// For developers: the variable determines the shape and, by its sign, how much space there is.
ZEOBody* ZEOQDPolyCavityExtractTopExt::BuildFlowBoxOnTheFly() {
  const int shape = Variables::ZEOQDPolyCavityExtract_FlowBoxOnTheFly;
  if (shape == 0 || !_Run.isWrapping) return nullptr;
  ZEOQDPolySubOperator enclosure(ZEOTopData(GetSoftwareConfiguration()), [&](ZEOTopData* topData) {
    return ZEOCreatePolyBodyEnclosureTopOper(&_PolyFactory, topData, _ContainersAndLids);
  });
  if (!enclosure) return nullptr;
  // The number gives the primitive and the sign gives the thickness: 2 means primitive 2 at 10
  // times the hole size, and -2 the same primitive at -2 times the hole size. Numbers beyond 3 in
  // either direction fall back to primitive 0.
  enclosure->SetPrimitiveType(static_cast<ZEOPrimitiveType>(std::abs(shape) <= 3 ? std::abs(shape) : 0));
  enclosure->SetThicknessValue(GetHoleSize() * (shape > 0 ? 10.0 : -2.0));
  // If the enclosure fails, the run goes on without a box. `_Temporary` owns the box, because the
  // engine only gets a pointer to it.
  return TrySubOperator(enclosure, 95.0, 95.0) == S_OK ? _Temporary.Add(enclosure.TakeResult()) : nullptr;
}

// Overlapping bodies have more matter than the partition, which says nothing about the cavities. So a result is used
// whatever the engine returns.
void ZEOQDPolyCavityExtractTopExt::ComputeCavities(ZEOBody& partition, ZEOBody*& result) {
  const std::unique_ptr<ZEOQDPolyPartitionCavityEngine> created = CreateEngine(partition);
  ZEOQDPolyPartitionCavityEngine& engine = *created;
  engine._ExteriorWrap = IsExteriorWrapRequested();
  engine._HasMatter = IsMatterRequested();
  engine._KeepOnlyLidCavities = options.keepsOnlyLidCavities;
  engine._OpenCavitiesWithNoLids = _OpenCavitiesWithNoLids;
  engine._VolumeJournalMode = _VolumeJournalMode;
  engine._GeoDiagnosis = Variables::ZEOQDPolyCavityExtract_EnableGeoDiagnosis != 0;
  engine._TopoDiagnosis = Variables::ZEOQDPolyCavityExtract_EnableTopoDiagnosis != 0;
  engine._ChordalError = _Sag;
  engine._InternalGapSize = options.internalGapSize.value_or(0.0);
  // After a healing alone, the partition is itself the healed body. In a wrap it is the body
  // healed before, or null if the wrap came first.
  engine._HealedOperandBody = _Run.isWrapping ? _Run.healedOperand : &partition;
  engine._HealedCavities = &_Run.healedCavities;
  engine._RunIndex = _RunIndex;
  engine._StreamDir = Variables::ZEOQDPolyCavityExtract_StreamAllBodies;
  // The same list carries the faces into the engine and, after a run with a result, takes the
  // faces that the engine reports.
  engine.SetAdditionalFaces(_Answers.additionalFaces);
  engine.SetGapFillingVolumes(_Run.gapFillingVolumes);
  ZEOListPtrZEOVolume volumesToKeep;
  ZEORawCollint priorities;
  for (const ZEOQDPolyCavityVolumeFollowUp& followUp : _Answers.followUps) {
    for (ZEOVolume* volume : followUp.current) {
      volumesToKeep.Append(volume);
      // A volume to keep may consist of several current pieces, and each gets the priority of the
      // whole. Numbers in `followUpOfVolume` start at 0 and positions in `priorities` at 1: the
      // third volume has number 2 and reads position 3.
      priorities.Append(options.priorities.Get(_Answers.followUpOfVolume.Get(followUp.volume) + 1));
    }
  }
  engine.SetContainerVolumesToKeep(volumesToKeep, priorities, options.keepsOnlyContainers);
  // The engine takes the rest of the progress bar, which starts at 95 after a wrap but already at
  // 65 after a healing.
  engine.RecordKVXProgressBar(CreateChildProgressBar(_Run.isWrapping ? 95.0 : 65.0, 100.0));
  engine.Run(GetWorkingJournal(), result);
  // The error and the interruption are passed on before the result is tested, so they reach the
  // caller in either case.
  if (ZEOError* error = engine.TakeError()) SetPendingError(error);
  if (engine.HasBeenInterrupted()) Interrupt();
  if (!result) return;

  engine.GetOutputListOfAdditionalFaces(_Answers.additionalFaces, _Answers.additionalFaceTypes);
  for (ZEOQDPolyCavityVolumeFollowUp& followUp : _Answers.followUps) {
    for (ZEOVolume* volume : followUp.current) {
      ZEOListPtrZEOVolume images;
      ZEOListValZEOBoolean gapFilled;
      unsigned char trimmed = 0;
      engine.GetImagesOfContainerVolumeToKeep(volume, images, gapFilled, trimmed);
      // Gathers the answers for all pieces of a volume. Images and their flags are appended in the
      // same order of pieces, and one trimmed piece is enough to mark the whole volume as trimmed.
      followUp.images.Append(images);
      followUp.gapFilled.Append(gapFilled);
      followUp.trimmed |= trimmed;
    }
  }
}

HRESULT ZEOQDPolyCavityExtractTopExt::CleanResult(ZEOBody& result) const {
  ZEOQDPolyFullCellInBodyTools tools(result, GetSoftwareConfiguration());
  tools.AddSourceBodyOfBodyToCheck(options.flowBox);
  // Names the bodies that the caller has given. A box built on the fly belongs to `_Temporary` and
  // isn't among them.
  for (const ZEOListPtrZEOBody* inputs : {&_ContainersAndLids, &options.flowPartition, &options.flowSides}) {
    for (const ZEOBody* input : *inputs) tools.AddSourceBodyOfBodyToCheck(input);
  }
  return tools.CleanUselessFullCells(1);
}

HRESULT ZEOQDPolyCavityExtractTopExt::FailWithoutCavity() {
  CollectUnusedLids(true);
  Fail("TopOpInCavityExtract_ERR_7418", "ZEOTopologicalOperators");
  const double small = ZEOMshRWTPolyPreciseWrap::SmallSize * _Sag;
  // Adds advice if the size asked for is too small to have an effect. If `small` comes to 0.2,
  // sizes of 0.15 and 0.2 get the advice; 0.3 or an unset size doesn't. Fail has to come first, as
  // it creates the pending error that is extended here.
  if (options.openingSize && *options.openingSize <= small) {
    GetPendingError()->SetNLSAdviceParams(
        ZEOUnicodeString::Format("Openings in faces are only closed by sizes above %g.", small));
  }
  return E_FAIL;
}

// After a failure, all faces count as unused.
void ZEOQDPolyCavityExtractTopExt::CollectUnusedLids(bool failed) {
  const ZEOKVXJournalList* journal = GetWorkingJournal();
  // After a success, only the journal can tell which faces were left out, so without one nothing
  // is listed. A failure needs no journal.
  if (!failed && !journal) return;
  for (ZEOBody* body : _ContainersAndLids) {
    if (!body) continue;
    for (ZEODomain* shell : body->GetDomains(2)) {
      for (const auto& [face, orientation] : shell->GetOrientedCells<ZEOFace>()) {
        if (!failed && !journal->IsDeleted(face)) continue;
        // The three lists run in parallel: the same rank gives a face, its shell and its body. A
        // face that two shells share is listed for each of them.
        _Answers.unusedLids.faces.Append(face);
        _Answers.unusedLids.shells.Append(static_cast<ZEOShell*>(shell));
        _Answers.unusedLids.bodies.Append(body);
      }
    }
  }
  const int count = _Answers.unusedLids.faces.Size();
  if (count == 0) return;
  ZEOKVXOutput::GetOut() << " PolyCavityExtract WARNING : " << count
                         << " UNUSED faces as lids by PRECISE WRAP in the Polyhedral CavityExtract Operator\n";
  // Single faces are only traced after a success; after a failure the list would just repeat the
  // whole input.
  for (int rank = 1; rank <= count && !failed; ++rank) {
    const ZEOFace& face = *_Answers.unusedLids.faces[rank];
    const ZEOShell& shell = *_Answers.unusedLids.shells[rank];
    const ZEOBody& body = *_Answers.unusedLids.bodies[rank];
    QDPOLYTRA(" ## UNUSED lid %s(T%u) from %s(T%u) in %s(T%u)\n", face.GetTypeName(), face.GetTag(),
              shell.GetTypeName(), shell.GetTag(), body.GetTypeName(), body.GetTag());
  }
}

// ---------------------------------------------------------------------------------------------------------------------
// Queries about the last run

const ZEOQDPolyCavityVolumeFollowUp* ZEOQDPolyCavityExtractTopExt::GetFollowUp(const ZEOVolume* volume) const {
  // Returns null for a volume that wasn't followed. The pointer leads into `_Answers`, so it is
  // only valid until the next Clear.
  int number = 0;
  return _Answers.followUpOfVolume.Locate(volume, number) ? &_Answers.followUps[number] : nullptr;
}

HRESULT ZEOQDPolyCavityExtractTopExt::RetrieveSourceCellsFromImageCell(ZEOCell* cell, ZEOListPtrZEOCell& sources) {
  // E_FAIL means that the run hasn't tracked sources, and `sources` is left as it was. S_FALSE
  // means that the search ran and found none; the list is then empty.
  if (!_HasReverseFiliation || !cell) return E_FAIL;
  RetrieveSourceCells(*cell, sources);
  return sources.Size() > 0 ? S_OK : S_FALSE;
}

// An edge or vertex that the run has created comes from the sources of the cells around it.
void ZEOQDPolyCavityExtractTopExt::RetrieveSourceCells(const ZEOCell& cell, ZEOListPtrZEOCell& sources) {
  sources.RemoveAll();
  RetrieveDirectSourceCells(cell, sources);
  // For a vertex, this looks at edges, faces and volumes around it; for an edge, at faces and
  // volumes. It goes through all these dimensions even after a find. Faces and volumes have no
  // such fallback.
  if (sources.Size() == 0 && cell.GetDimension() < 2 && GetResult()) {
    for (int dimension = cell.GetDimension() + 1; dimension <= 3; ++dimension) {
      ZEOListPtrZEOCell around;
      cell.GetBoundedCells(*GetResult(), around, dimension);
      for (const ZEOCell* bounded : around) RetrieveDirectSourceCells(*bounded, sources);
    }
  }
  // Cells around an edge often come from the same source, which would otherwise be listed several
  // times.
  sources.RemoveDuplicates();
}

void ZEOQDPolyCavityExtractTopExt::RetrieveDirectSourceCells(const ZEOCell& cell, ZEOListPtrZEOCell& sources) const {
  for (ZEOQDPolyWrappingOperandJournalIterator it(*this); !it.IsEnd(); it.Next()) {
    ZEOListPtrZEOCell working;
    it.GetJournal()->RetrieveSourceCellsFromImageCell(cell, working);
    for (ZEOCell* source : working) {
      // The journals lead back to cells of the working operand. Those that stand for a cell of the
      // input are replaced by it through `_Run.sources`; the others are returned as they are.
      const auto found = _Run.sources.find(source);
      found == _Run.sources.end() ? sources.Append(source) : sources.Append(found->second);
    }
  }
}

// Reports when the scope ends, so early returns and exceptions are timed as well.
ZEOQDPolyCavityExtractTopExt::StepTimer::~StepTimer() {
  _Timer.Stop();
  ZEOKVXOutput::GetOut() << "PolyCavityTracker cputime " << _Timer.GetCPUTime() << " @ " << _Step << "\n";
}
