/*
 * Combines polyhedral bodies and infinite planes into one body in a single n-ary pass. The
 * creation function checks the operands and derives the surfacic mode, and the setters fill the
 * options before the run. A run turns each operand into a poly body with a journal, combines them,
 * builds the result body and takes away plane pieces that stick out of the context. The operand
 * journals are the shared state: they tell which faces come from planes, and they have to match
 * the final body before journaling is managed. Loading goes through the same creation function, so
 * a reloaded operator meets the same checks.
 */
#include "public/ZEOQDPolyCompatibleTopOper.h"

#include <algorithm>
#include <memory>
#include <vector>

#include "QDPolyBodyServices/ZEOQDPolyOperBodyJournal.h"
#include "ZEOGeometricObjects/ZEOKVXJournal.h"
#include "ZEOMathStream/ZEOKVXOutput.h"
#include "ZEOMathematics/ZEOMathOBB.h"
#include "ZEOPolyhedralBodyOperators/ZEOPolyBodyNaryCombine.h"
#include "ZEOPolyhedralBodyOperators/ZEOPolyIsZEOBodyReady.h"
#include "ZEOQDModelInterfaces/ZEOTopology.h"
#include "framework/ZEOQDPolyCreateOperator.h"
#include "framework/ZEOQDPolyDump.h"
#include "framework/ZEOQDPolyLoader.h"
#include "framework/ZEOQDPolyRecord.h"
#include "framework/ZEOQDPolyWorkingObjects.h"
#include "framework/ZEOQDPolyWrappingOperTopExt.h"

class ZEOQDPolyCompatibleTopExt : public ZEOQDPolyWrappingOperTopExt {
  ZEO_POLY_EXTENSION(ZEOQDPolyCompatibleTopExt, "PolyCompatible")

  struct Options {
    // Gap up to which Combine lets operands overlay, and the margin around the context box in
    // RemoveOuterPieces. Starts as the resolution of the model.
    double joinTolerance;
    bool simplifiesVolumes = false;
    // Takes precedence over the surfacic mode, see Combine.
    bool fillsSpace = false;
  };

  // The base class is constructed first, so `_Tolerance` can already give the default for the join
  // tolerance. The bodies aren't copied, only the list of pointers to them.
  ZEOQDPolyCompatibleTopExt(ZEOGeoPolyFactory& factory, const ZEOTopData& topData, const ZEOListPtrZEOBody& bodies,
                            ZEOBody* context, bool isSurfacic)
      : ZEOQDPolyWrappingOperTopExt(factory, topData),
        options{_Tolerance.GetResolution()},
        _Operands(bodies),
        _ContextBody(context),
        _SurfacicMode(isSurfacic) {}

  int RunOperator() override;
  void RequireDefinitionOfInputAndOutputObjects() override;
  short GetRecordVersion() const override { return 4; }
  void DescribeRecord(ZEOQDPolyRecord& record) override;
  void DumpExt(ZEOKVXOutput& out) override;

  unsigned char GetVolumeJournalMode() const { return _VolumeJournalMode; }

  Options options;

 private:
  HRESULT PrepareOperands(std::vector<ZEOPolyBody*>& polyBodies);
  HRESULT Combine(const std::vector<ZEOPolyBody*>& polyBodies, ZEORef<ZEOPolyBody>& polyResult);
  ZEOListPtrZEOCell GetPieces(bool ofPlanes) const;
  void RemoveOuterPieces(ZEOBody& result);

  const ZEOListPtrZEOBody _Operands;
  // May be null, but only if no operand is an infinite plane. The creation function sees to that,
  // and the code below dereferences it for planes without a test.
  ZEOBody* const _ContextBody;
  // True if no operand that is polyhedral has a dimension above 2.
  const bool _SurfacicMode;
};

// ---------------------------------------------------------------------------------------------------------------------
// The run

int ZEOQDPolyCompatibleTopExt::RunOperator() {
  Clear();
  std::vector<ZEOPolyBody*> polyBodies;
  ZEORef<ZEOPolyBody> polyResult;
  // The first step with a negative code ends the run, and the later ones aren't called. That goes
  // for the progression calls, too. The combination has the span from 5 to 95.
  if (PrepareOperands(polyBodies) < 0 || SetProgressionValue(5.0) < 0 || Combine(polyBodies, polyResult) < 0 ||
      SetProgressionValue(95.0) < 0) {
    return E_FAIL;
  }
  ZEOBody* result = nullptr;
  const HRESULT code = BuildResultBody(*polyResult, result, nullptr);
  // Success without a body counts as a failure as well. The trace tells the two cases apart.
  if (code < 0 || !result) {
    ZEOKVXOutput::GetOut() << (code < 0 ? "ZEOQDPolyCompatibleTopExt_BuildResultBody_KO\n"
                                        : "ZEOQDPolyCompatibleTopExt_BuildResultBody_returns_NULL_ZEOBody\n");
    return E_FAIL;
  }
  ZEOQDPolyWorkingObjects working;
  // The body stays a working object while it is still being changed, and Release takes it out as
  // the result at the end.
  working.Add(result);
  // Has to come before ManageJournaling, because it updates the operand journals to the body
  // without the removed pieces.
  RemoveOuterPieces(*result);
  ManageJournaling(*result);
  SetResult(working.Release(result));
  return S_OK;
}

// Fills `polyBodies` in the order of the operands. It can end up shorter than the list of
// operands, so positions in the two don't correspond.
HRESULT ZEOQDPolyCompatibleTopExt::PrepareOperands(std::vector<ZEOPolyBody*>& polyBodies) {
  for (ZEOBody* body : _Operands) {
    ZEOPolyBody* polyBody = nullptr;
    ZEOQDPolyOperBodyJournal* journal = nullptr;
    if (ZEOQDPolyArePolyhedral(body)) {
      PreparePolyBodyOperand(*body, ReportsDeletions, ReportsModifications, polyBody, journal);
    } else if (body->IsHomogeneous(2)) {
      PrepareInfinitePolyBodyOperand(*body, *_ContextBody, ReportsDeletions, ReportsModifications, polyBody, journal);
      if (!polyBody) {  // the plane misses the context
        // Such a plane contributes nothing, which isn't an error: its faces are reported as
        // deleted if a journal is kept, and the run goes on with the other operands.
        if (ZEOKVXJournalList* working = GetWorkingJournal())
          working->ReportDeletion(ZEOListPtrZEOGeometry(body->GetCells(2)));
        continue;
      }
    } else {
      continue;
    }
    // Only a polyhedral operand can fail here, since a plane without a poly body was left out
    // above.
    if (!polyBody) return Fail("QDPolyInPolyBody_InvalidInput_ERR_9230");
    polyBodies.push_back(polyBody);
  }
  return S_OK;
}

// Sets up the n-ary operator from the options, runs it and hands out its result. Every failure
// writes its own trace, as they all return the same code.
HRESULT ZEOQDPolyCompatibleTopExt::Combine(const std::vector<ZEOPolyBody*>& polyBodies,
                                           ZEORef<ZEOPolyBody>& polyResult) {
  ZEOPolyBodyNaryCombine::Options combineOptions;
  combineOptions.SetSoftwareConfiguration(GetSoftwareConfiguration());
  combineOptions.SetQDTolerance(_Tolerance);
  // Separate from the general tolerance, so that SetTolerance widens only the overlay of operands.
  combineOptions.SetOverlayTolerance(options.joinTolerance);
  combineOptions.SetAllSpacePartitionAsVolume(options.fillsSpace);
  if (!options.simplifiesVolumes) {
    combineOptions.SetKeepDividing(2, true);
    combineOptions.SetKeepFull(2, 3, true);
  }
  ZEOPolyBodyNaryCombine combine;
  combine.SetOptions(combineOptions);
  // Filling space asks for volumes, so the surfacic mode is given up then, even if all polyhedral
  // operands are surfaces.
  combine.SetSurfacicMode(_SurfacicMode && !options.fillsSpace);
  combine.SetObserver(&_Observer);
  for (ZEOPolyBody* polyBody : polyBodies) combine.AddOperand(polyBody);
  const auto fail = [](const char* trace) {
    ZEOKVXOutput::GetOut() << trace << "\n";
    return E_FAIL;
  };
  if (RunAlgorithm(combine) < 0) return fail("ZEOPolyBodyNaryCombine_Run_KO");
  if (combine.GetResult(polyResult.Out()) < 0) return fail("ZEOPolyBodyNaryCombine_GetResult_KO");
  if (!polyResult) return fail("ZEOPolyBodyNaryCombine_GetResult_returns_NULL_ZEOPolyBody");
  // Stricter than the tests above: a positive code is a failure here, too, because BuildResultBody
  // needs a poly body that is ready for conversion.
  if (ZEOPolyIsZEOBodyReady(polyResult.Get(), _Tolerance, 0, GetSoftwareConfiguration(), nullptr) != S_OK) {
    return fail("ZEOPolyBodyNaryCombine_GetResult_returns_ZEOPolyBody_KO_in_ZEOPolyIsZEOBodyReady");
  }
  return S_OK;
}

// Returns the faces of the result that come from infinite planes, or those that come from the other operands.
ZEOListPtrZEOCell ZEOQDPolyCompatibleTopExt::GetPieces(bool ofPlanes) const {
  ZEOListPtrZEOCell pieces;
  for (ZEOQDPolyWrappingOperandJournalIterator operand(*this); !operand.IsEnd(); operand.Next()) {
    const ZEOQDPolyOperBodyJournal& journal = *operand.GetJournal();
    // Skips the operands of the other kind. With `ofPlanes` true, a polyhedral operand gives true
    // == true and is left out; with false, a plane gives false == false.
    if (ZEOQDPolyArePolyhedral(&journal.GetInitialBody()) == ofPlanes) continue;
    for (ZEOQDPolyOperCellJournalIterator it(journal); !it.IsEnd(); it.Next()) {
      if (it.GetCellJournal().GetInitialCell().GetDimension() != 2) continue;
      ZEOListPtrZEOCell images;
      it.GetCellJournal().GetImageCells(images, 1, 0);
      // Where operands overlap, one face can be an image of both. The two lists of pieces may
      // therefore have faces in common.
      pieces.Append(images);
    }
  }
  return pieces;
}

// Removes pieces at which an infinite plane was cut off. That happened at a box along the axes, which may be larger
// than the context. So a piece that comes only from planes is removed if it extends beyond the context, or has a free
// edge. Then others may have free edges, and are removed, too.
void ZEOQDPolyCompatibleTopExt::RemoveOuterPieces(ZEOBody& result) {
  ZEOSetOfPtr ofOthers, outer;
  for (const ZEOCell* piece : GetPieces(false)) ofOthers.Insert(piece);
  ZEOListPtrZEOCell inner;
  for (ZEOCell* piece : GetPieces(true)) {
    // A piece that also comes from a polyhedral operand is kept in any case, even outside the
    // context.
    if (!ofOthers.Contains(piece)) inner.Append(piece);
  }
  // Without planes the run ends here, before the context is used, which may be null in that case.
  if (inner.Size() == 0) return;

  ZEOMathOBB context;
  _ContextBody->GetOrientedBox(context);
  // Compares with the oriented box of the context, not with its exact shape. A vertex without a
  // point counts as inside.
  const auto isOutside = [&](const ZEOCell* vertex) {
    ZEOMathPoint point;
    return vertex->GetInnerPoint(point) >= 0 && !context.IsContaining(point, options.joinTolerance);
  };
  for (const ZEOCell* piece : inner) {
    if (std::ranges::any_of(piece->GetCells(0), isOutside)) outer.Insert(piece);
  }
  // True if just one face that isn't removed is left at the edge. If pieces A and B share an edge
  // and A is already in `outer`, only B is counted, so B goes next. An edge where B meets two
  // faces of a solid still counts three and holds B.
  const auto leadsOut = [&](const ZEOCell* edge) {
    ZEOListPtrZEOCell faces;
    edge->GetBoundedCells(result, faces, 2);
    return std::ranges::count_if(faces, [&](const ZEOCell* face) { return !outer.Contains(face); }) == 1;
  };
  // Repeats until a pass finds nothing new. The start at -1 forces a first pass even if no piece
  // is outside, as there may be free edges within the context. It ends because `outer` only grows
  // and holds no more than the pieces in `inner`.
  for (int nbBefore = -1; nbBefore < outer.Size();) {
    nbBefore = outer.Size();
    for (const ZEOCell* piece : inner) {
      if (std::ranges::any_of(piece->GetCells(1), leadsOut)) outer.Insert(piece);
    }
  }
  if (outer.Size() == 0) return;
  for (ZEODomain* shell : result.GetDomains()) {
    ZEOQDPolyOrientedCells others;
    for (const auto& [cell, orientation] : shell->GetOrientedCells()) {
      if (!outer.Contains(cell)) others.Append(*cell, orientation);
    }
    // No face of this shell was removed, so it stays as it is.
    if (others.Size() == shell->GetNbCells()) continue;
    if (others.Size() > 0) {
      ZEOQDPolyWorkingObjects working;
      ZEOListPtrZEODomain parts;
      // Removing pieces can split a shell, so the remaining faces are sorted into connected parts
      // again. The body made for this is temporary; only its domains go into the result.
      working.Add(CreateBodyFromListOfCells(others, &parts));
      for (ZEODomain* part : parts) result.AddDomain(*part);
    }
    // Comes after the new parts were added, so that the kept faces are never without a domain of
    // the result. A shell with no face left just disappears.
    result.RemoveDomain(*shell, 1);
  }
  // Built after the last change to the body, and shared by all journals to avoid a table for each.
  const std::unique_ptr<ZEOCellHashTable> cells(result.CreateCellTable());
  for (ZEOQDPolyWrappingOperandJournalIterator it(*this); !it.IsEnd(); it.Next()) {
    it.GetJournal()->UpdateImageBody(&result, cells.get());
    it.GetJournal()->GetMapOfTransientOutputPolyCellsToCells().RemoveAll();  // their border was removed, too
  }
}

// ---------------------------------------------------------------------------------------------------------------------
// Record and dump

void ZEOQDPolyCompatibleTopExt::RequireDefinitionOfInputAndOutputObjects() {
  // ZEOLoadPolyCompatible reads the operands and the context back from these two groups, so both
  // places must agree.
  for (ZEOBody* body : _Operands) AddInputBody(body, ZEOChangedInput);
  if (_ContextBody) AddInputBody(_ContextBody, ZEOFurtherInput);
}

void ZEOQDPolyCompatibleTopExt::DescribeRecord(ZEOQDPolyRecord& record) {
  // The names in quotes belong to the record and differ from those of the members.
  record.Length("JoinTolerance", options.joinTolerance);
  record.Boolean("_VolumeSimplifMode", options.simplifiesVolumes, 3);
  record.Boolean("_VolumeJournalMode", _VolumeJournalMode, 3);
  record.Boolean("_EdgeInJournalExpected", _EdgeInJournalExpected, 3);
  record.Boolean("_VtxInJournalExpected", _VtxInJournalExpected, 3);
  record.Boolean("_FillSpaceWithVolumes", options.fillsSpace, 4);
}

void ZEOQDPolyCompatibleTopExt::DumpExt(ZEOKVXOutput& out) {
  const auto state = [](bool isOn) { return isOn ? "is ENABLED" : "is disabled (default)"; };
  ZEOQDPolyDumpHeading(out, 29, "#     ZEOQDPolyCompatible      ", GetSoftwareConfiguration());
  for (int rank = 1; rank <= _Operands.Size(); ++rank) {
    out << "  * Operand " << kvxsetw(2) << rank << " = " << ZEOQDPolyNameAndTag{_Operands[rank]} << "\n";
  }
  if (_ContextBody) {
    out << "\n  ContextBody for relimite infinite geometry " << ZEOQDPolyNameAndTag{_ContextBody} << "\n";
  }
  out << "\n _SurfacicMode " << state(_SurfacicMode) << "\n\n _VolumeSimplifMode " << state(options.simplifiesVolumes)
      << "\n\n _FillSpaceWithVolumes " << state(options.fillsSpace) << "\n\n _JoinTolerance = " << options.joinTolerance
      << "\n";
  ZEOQDPolyWrappingOperTopExt::DumpExt(out);
}

// ---------------------------------------------------------------------------------------------------------------------
// The operator

ZEO_POLY_OPERATOR_SOURCE(ZEOQDPolyCompatibleTopOper)

using Oper = ZEOQDPolyCompatibleTopOper;

// Takes effect at the next run, and replaces the default from the constructor.
void Oper::SetTolerance(double tolerance) { GetExtension().options.joinTolerance = tolerance; }
// There is no way back: once enabled, this holds for all later runs of the operator. The same goes
// for space filling.
void Oper::EnableVolumicSimplifMode() { GetExtension().options.simplifiesVolumes = true; }
void Oper::RequestSpaceFillingWithVolumes() { GetExtension().options.fillsSpace = true; }
void Oper::SetCellsJournalExpected(unsigned char volumes, unsigned char edges, unsigned char vertices) {
  // A volume journal that was requested before stays on, even if `volumes` is zero.
  GetExtension().SetCellsJournalExpected(volumes || GetVolumeJournalMode(), edges, vertices);
}
void Oper::SetVolumeJournalMode(unsigned char on) {
  // Zero is ignored and doesn't switch the mode off.
  if (on) GetExtension().EnableVolumeJournalMode();
}
unsigned char Oper::GetVolumeJournalMode() const { return GetExtension().GetVolumeJournalMode(); }

// Returns null if an operand doesn't fit. A surface with a plane gives 2 and so the surfacic mode;
// with a solid added, it is 3 and the mode is off.
ZEOQDPolyCompatibleTopOper* ZEOCreatePolyCompatibleTopOper(ZEOGeoFactory* factory, ZEOTopData* topData,
                                                           const ZEOListPtrZEOBody& bodies, ZEOBody* context) {
  short highest = 0;  // highest dimension of the operands that aren't infinite planes
  for (const ZEOBody* body : bodies) {
    if (ZEOQDPolyArePolyhedral(body)) {
      // Wires and points can't be combined here. Operands that aren't polyhedral must be infinite,
      // of dimension 2, and have a context that bounds them.
      if (body->GetDimension() < 2) return nullptr;
      highest = std::max(highest, body->GetDimension());
    } else if (!body || !context || !body->IsInfinite() || body->GetDimension() != 2) {
      return nullptr;
    }
  }
  // The list is empty or has only planes, so there is nothing for the planes to cut.
  if (highest == 0) return nullptr;
  return ZEOQDPolyCreateTopOperator<ZEOQDPolyCompatibleTopOper>(factory, topData, bodies, context, highest == 2);
}

extern "C" ZEO_OPERATORS_API ZEOKVXOperator* ZEOLoadPolyCompatible(ZEOKVXStream& stream, short level, short version) {
  ZEOQDPolyTopLoader loader(stream, level, version);
  const ZEOListPtrZEOBody bodies = loader.Select<ZEOBody>(loader.GetChangedInputs());
  // Exactly one context is accepted. With none or several, null is passed on, and creation then
  // fails if there are planes among the operands. Lists count from 1.
  const ZEOListPtrZEOBody context = loader.Select<ZEOBody>(loader.GetFurtherInputs());
  return loader.Finish(ZEOCreatePolyCompatibleTopOper(loader.GetFactory(), &loader.GetTopData(), bodies,
                                                      context.Size() == 1 ? context[1] : nullptr));
}
