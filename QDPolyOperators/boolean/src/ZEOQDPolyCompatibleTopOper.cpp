#include "public/ZEOQDPolyCompatibleTopOper.h"

#include <algorithm>
#include <memory>
#include <vector>

#include "QDPolyBodyServices/ZEOQDPolyOperBodyJournal.h"
#include "ZEOMathStream/ZEOKVXOutput.h"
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
    double joinTolerance;
    bool simplifiesVolumes = false;
    bool fillsSpace = false;
  };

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
  void RemoveOuterPieces(ZEOBody& result);

  const ZEOListPtrZEOBody _Operands;
  ZEOBody* const _ContextBody;
  const bool _SurfacicMode;
  ZEORawCollPV _InfiniteOperandJournals;
};

// ---------------------------------------------------------------------------------------------------------------------
// The run

int ZEOQDPolyCompatibleTopExt::RunOperator() {
  Clear();
  std::vector<ZEOPolyBody*> polyBodies;
  ZEORef<ZEOPolyBody> polyResult;
  if (PrepareOperands(polyBodies) < 0 || SetProgressionValue(5.0) < 0 || Combine(polyBodies, polyResult) < 0 ||
      SetProgressionValue(95.0) < 0) {
    return E_FAIL;
  }
  ZEOBody* result = nullptr;
  const HRESULT code = BuildResultBody(*polyResult, result, nullptr);
  if (code < 0 || !result) {
    ZEOKVXOutput::GetOut() << (code < 0 ? "ZEOQDPolyCompatibleTopExt_BuildResultBody_KO\n"
                                        : "ZEOQDPolyCompatibleTopExt_BuildResultBody_returns_NULL_ZEOBody\n");
    return E_FAIL;
  }
  ZEOQDPolyWorkingObjects working;
  working.Add(result);
  RemoveOuterPieces(*result);
  if (ManageJournaling(*result) < 0) return E_FAIL;
  SetResult(working.Release(result));
  return S_OK;
}

HRESULT ZEOQDPolyCompatibleTopExt::PrepareOperands(std::vector<ZEOPolyBody*>& polyBodies) {
  _InfiniteOperandJournals.RemoveAll();
  for (ZEOBody* body : _Operands) {
    ZEOPolyBody* polyBody = nullptr;
    ZEOQDPolyOperBodyJournal* journal = nullptr;
    if (ZEOQDPolyArePolyhedral(body)) {
      PreparePolyBodyOperand(*body, ReportsDeletions, ReportsModifications, polyBody, journal);
    } else if (body->IsHomogeneous(2)) {
      PrepareInfinitePolyBodyOperand(*body, *_ContextBody, ReportsDeletions, ReportsModifications, polyBody, journal);
      if (!polyBody) continue;  // It misses the context.
      _InfiniteOperandJournals.Append(journal);
    } else {
      continue;
    }
    if (!polyBody) return Fail("QDPolyInPolyBody_InvalidInput_ERR_9230");
    polyBodies.push_back(polyBody);
  }
  return S_OK;
}

HRESULT ZEOQDPolyCompatibleTopExt::Combine(const std::vector<ZEOPolyBody*>& polyBodies,
                                           ZEORef<ZEOPolyBody>& polyResult) {
  ZEOPolyBodyNaryCombine::Options combineOptions;
  combineOptions.SetSoftwareConfiguration(GetSoftwareConfiguration());
  combineOptions.SetQDTolerance(_Tolerance);
  combineOptions.SetOverlayTolerance(options.joinTolerance);
  combineOptions.SetAllSpacePartitionAsVolume(options.fillsSpace);
  if (!options.simplifiesVolumes) {
    combineOptions.SetKeepDividing(2, true);
    combineOptions.SetKeepFull(2, 3, true);
  }
  ZEOPolyBodyNaryCombine combine;
  combine.SetOptions(combineOptions);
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
  if (ZEOPolyIsZEOBodyReady(polyResult.Get(), _Tolerance, 0, GetSoftwareConfiguration(), nullptr) != S_OK) {
    return fail("ZEOPolyBodyNaryCombine_GetResult_returns_ZEOPolyBody_KO_in_ZEOPolyIsZEOBodyReady");
  }
  return S_OK;
}

// A piece of an infinite plane with a free edge reaches the place where it was cut off: it would go on for ever.
void ZEOQDPolyCompatibleTopExt::RemoveOuterPieces(ZEOBody& result) {
  ZEOSetOfPtr outer;
  for (void* entry : _InfiniteOperandJournals) {
    auto& journal = *static_cast<ZEOQDPolyOperBodyJournal*>(entry);
    for (ZEOQDPolyOperCellJournalIterator it(journal); !it.IsEnd(); it.Next()) {
      ZEOListPtrZEOCell pieces;
      it.GetCellJournal().GetImageCells(pieces, 1, 1);
      for (ZEOCell* piece : pieces) {
        if (piece->GetDimension() != 2) continue;
        ZEOListPtrZEOCell border;
        piece->GetCells(border, 1);
        for (const ZEOCell* edge : border) {
          ZEOListPtrZEOCell faces;
          edge->GetBoundedCells(result, faces, 2);
          if (faces.Size() == 1) outer.Insert(piece);
        }
      }
    }
    journal.GetMapOfTransientOutputPolyCellsToCells().RemoveAll();
  }
  bool isChanged = false;
  for (ZEODomain* shell : result.GetDomains(2)) {
    ZEOListPtrZEOCell kept;
    ZEORawCollint orientations;
    for (int i = 1; i <= shell->GetNbCells(); ++i) {
      short orientation = 1;
      ZEOCell* face = shell->GetCell(i, &orientation);
      if (outer.Contains(face)) continue;
      kept.Append(face);
      orientations.Append(orientation);
    }
    if (kept.Size() == shell->GetNbCells()) continue;
    isChanged = true;
    if (kept.Size() > 0) {
      ZEOListPtrZEODomain domains;
      ZEOBody* rest = CreateBodyFromListOfCells(kept, &orientations, &domains);
      if (!rest) continue;
      for (ZEODomain* domain : domains) result.AddDomain(*domain);
      _PolyFactory.Remove(rest, 0);
    }
    result.RemoveDomain(*shell, 1);
  }
  if (!isChanged) return;
  const std::unique_ptr<ZEOCellHashTable> cells(result.CreateCellTable());
  for (ZEOQDPolyWrappingOperandJournalIterator it(*this); !it.IsEnd(); it.Next()) {
    it.GetJournal()->UpdateImageBody(&result, cells.get());
  }
}

// ---------------------------------------------------------------------------------------------------------------------
// Record and dump

void ZEOQDPolyCompatibleTopExt::RequireDefinitionOfInputAndOutputObjects() {
  for (ZEOBody* body : _Operands) AddInputBody(body, ZEOChangedInput);
  if (_ContextBody) AddInputBody(_ContextBody, ZEOFurtherInput);
}

void ZEOQDPolyCompatibleTopExt::DescribeRecord(ZEOQDPolyRecord& record) {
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

void Oper::SetTolerance(double tolerance) { GetExtension().options.joinTolerance = tolerance; }
void Oper::EnableVolumicSimplifMode() { GetExtension().options.simplifiesVolumes = true; }
void Oper::RequestSpaceFillingWithVolumes() { GetExtension().options.fillsSpace = true; }
void Oper::SetCellsJournalExpected(unsigned char volumes, unsigned char edges, unsigned char vertices) {
  GetExtension().SetCellsJournalExpected(volumes || GetVolumeJournalMode(), edges, vertices);
}
void Oper::SetVolumeJournalMode(unsigned char on) {
  if (on) GetExtension().EnableVolumeJournalMode();
}
unsigned char Oper::GetVolumeJournalMode() const { return GetExtension().GetVolumeJournalMode(); }

ZEOQDPolyCompatibleTopOper* ZEOCreatePolyCompatibleTopOper(ZEOGeoFactory* factory, ZEOTopData* topData,
                                                           const ZEOListPtrZEOBody& bodies, ZEOBody* context) {
  // Planes cut whatever the others are: shells, or volumes when there are no shells.
  short lowest = 4, highest = 0;
  for (const ZEOBody* body : bodies) {
    if (ZEOQDPolyArePolyhedral(body)) {
      lowest = std::min(lowest, body->GetDimension());
      highest = std::max(highest, body->GetDimension());
    } else if (!body || !context || !body->IsInfinite() || body->GetDimension() != 2) {
      return nullptr;
    }
  }
  if (lowest != 2 && lowest != 3) return nullptr;
  return ZEOQDPolyCreateTopOperator<ZEOQDPolyCompatibleTopOper>(factory, topData, bodies, context, highest == 2);
}

extern "C" ZEO_OPERATORS_API ZEOKVXOperator* ZEOLoadPolyCompatible(ZEOKVXStream& stream, short level, short version) {
  ZEOQDPolyTopLoader loader(stream, level, version);
  const ZEOListPtrZEOBody bodies = loader.Select<ZEOBody>(loader.GetChangedInputs());
  const ZEOListPtrZEOBody context = loader.Select<ZEOBody>(loader.GetFurtherInputs());
  return loader.Finish(ZEOCreatePolyCompatibleTopOper(loader.GetFactory(), &loader.GetTopData(), bodies,
                                                      context.Size() == 1 ? context[1] : nullptr));
}
