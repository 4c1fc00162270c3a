/*
 * Wraps the skin extrapolation engine as an operator that can be created, run, recorded and loaded
 * again. The border comes either as a wire body or as a list of edges, and a null wire pointer
 * selects the edges throughout. The public operator forwards its calls to the extension object,
 * which holds the inputs and settings. A run hands them to an engine, passes through its stages in
 * a fixed order and stores the body that the engine gives up. The load function creates the
 * operator from the recorded inputs first, and its fields are filled in afterwards.
 */
#include "public/ZEOQDPolySkinExtrapolationTopOper.h"

#include "QDPolyBasicOper/ZEOQDPolyOperTopExt.h"
#include "SKXUtilities.h"
#include "ZEOGeometricObjects/ZEOKVXDebug.h"
#include "ZEOMathStream/ZEOKVXOutput.h"
#include "ZEOQDModelInterfaces/ZEOTopology.h"
#include "framework/ZEOQDPolyCreateOperator.h"
#include "framework/ZEOQDPolyDump.h"
#include "framework/ZEOQDPolyLoader.h"
#include "framework/ZEOQDPolyVariables.h"
#include "skin_extrapolation/SKXEngine.h"

// The implementation object. Each run has its own engine, unless the caller has set one.
class ZEOQDPolySkinExtrapolationTopExt : public ZEOQDPolyOperTopExt {
  ZEO_POLY_EXTENSION(ZEOQDPolySkinExtrapolationTopExt, "PolySkinExtrapolation")

  ZEOQDPolySkinExtrapolationTopExt(ZEOGeoPolyFactory& factory, const ZEOTopData& topData, ZEOBody& shell, double length,
                                   ZEOBody* wire, const ZEOListPtrZEOEdge& edges)
      : ZEOQDPolyOperTopExt(factory, topData),
        _ShellBody(shell),
        _OPE_WireBody_INP(wire),
        _OPE_EdgeList_INP(edges),
        _ExtrapolLength(ForceLength(length)) {}

  void SetLength(double length) { _ExtrapolLength = ForceLength(length); }
  // Accepts only the two real modes. With another value it fails and the earlier mode stays.
  HRESULT SetBorderMode(int mode);
  int GetBorderMode() const { return _BorderModeType; }
  // Only the pointer is kept and it isn't deleted here, so the engine must live until the run is
  // over. Null restores the operator's own engine.
  void SetExternalEngine(SKXEngine* engine) { _ExternalEngine = engine; }

  int RunOperator() override;

  void RequireDefinitionOfInputAndOutputObjects() override;
  void DescribeRecord(ZEOQDPolyRecord& record) override;
  void DumpExt(ZEOKVXOutput& out) override;
  void DumpOutputExt(ZEOKVXOutput& out) override;

 private:
  // A positive global SKXlen overrides the length from the caller: with SKXlen at 2, a request for
  // 5 gives 2. It is applied wherever the length is set, including after reading a record.
  static double ForceLength(double length) {
    return ZEOQDPolyVariables::SKXlen > 0 ? ZEOQDPolyVariables::SKXlen : length;
  }
  static bool IsMode(int mode) { return mode == BorderModeType_TANGEN || mode == BorderModeType_NORMAL; }
  // An unset mode runs as tangential. The field itself stays unset, so GetBorderMode and the dump
  // still show that nobody chose a mode.
  int GetModeOfRun() const { return _BorderModeType == BorderModeType_UNK ? BorderModeType_TANGEN : _BorderModeType; }
  const char* GetTypeOfInput() const { return _OPE_WireBody_INP ? "TypeInput_WIRE" : "TypeInput_EDGES"; }
  bool Prepare(SKXEngine& engine) const;
  void TraceSettings(const SKXEngine& engine) const;
  int RunEngine(SKXEngine& engine, bool isPrepared);
  // Reports the failed step and returns the error code for the run.
  int Stop(const char* step, const SKXEngine& engine);
  void Save(const char* name, const ZEOListPtrZEOIKVXObject& objects, const ZEOUnicodeString& suffix = {}) const;

  ZEOBody& _ShellBody;
  ZEOBody* const _OPE_WireBody_INP;           // null if there are edges instead
  // A copy of the list, but the edges themselves are only pointed to.
  const ZEOListPtrZEOEdge _OPE_EdgeList_INP;  // only without a wire
  double _ExtrapolLength;
  int _BorderModeType = BorderModeType_UNK;
  SKXEngine* _ExternalEngine = nullptr;
};

HRESULT ZEOQDPolySkinExtrapolationTopExt::SetBorderMode(int mode) {
  if (!IsMode(mode)) return E_FAIL;
  _BorderModeType = mode;
  ZEOKVXOutput::GetOut() << "=== ZEOQDPolySkinExtrapolationTopExt::SetBorderMode : _BorderModeType : "
                         << SKXUtilities::StrBorderModeType_sc(mode) << "\n";
  return S_OK;
}

// ---------------------------------------------------------------------------------------------------------------------
// The run

int ZEOQDPolySkinExtrapolationTopExt::RunOperator() {
  Clear();
  // An engine from outside counts as prepared: the length, mode and inputs of this operator aren't
  // passed to it, and neither the settings check nor the progress bar is set up here.
  if (_ExternalEngine) return RunEngine(*_ExternalEngine, true);
  SKXEngine engine(_PolyFactory, GetSoftwareConfiguration());
  if (engine.ENG_CheckSettings() < 0) return Stop("SKXEngine.ENG_CheckSettings", engine);
  // The engine gets the range up to 95, which leaves the rest for the work after it.
  engine.RecordKVXProgressBar(CreateChildProgressBar(0, 95));
  const int code = RunEngine(engine, Prepare(engine));
  // The engine is local, so its interruption must be passed on before it goes away. This happens
  // whether or not the run succeeded.
  if (engine.HasBeenInterrupted()) Interrupt();
  return code;
}

bool ZEOQDPolySkinExtrapolationTopExt::Prepare(SKXEngine& engine) const {
  const bool isTangential = GetModeOfRun() == BorderModeType_TANGEN;
  // The mode decides how the engine finds its directions, so this is set before PreEXTRAPOL.
  engine.Set_ENG_CompDirextType(isTangential ? CompDirextType_LINEPLUSEDGINC1 : CompDirextType_AVERAGELPERPEND);
  // If the shell or the length is refused, the border isn't set and no settings are traced.
  if (engine.ENG_SetShellBody(&_ShellBody) < 0 || engine.ENG_SetLength(_ExtrapolLength) < 0) return false;
  const HRESULT hasBorder = _OPE_WireBody_INP ? engine.ENG_Set_ENG_WireBodyINP_and_TypeSKXInput(_OPE_WireBody_INP)
                                              : engine.ENG_Set_ENG_EdgeListINP_and_TypeSKXInput(_OPE_EdgeList_INP);
  // Traced before the border is checked, so that the output shows the settings even if the border
  // was refused.
  TraceSettings(engine);
  return hasBorder >= 0 && engine.PreEXTRAPOL();
}

void ZEOQDPolySkinExtrapolationTopExt::TraceSettings(const SKXEngine& engine) const {
  const char* const method = "=== ZEOQDPolySkinExtrapolationTopExt::RunOperator";
  ZEOKVXOutput& out = ZEOKVXOutput::GetOut();
  out.Print("\n%s : _ExtrapolLength %+13.6f\n", method, _ExtrapolLength);
  out << method << "_BorderModeType" << SKXUtilities::StrBorderModeType_sc(GetModeOfRun()) << "\n";
  out << method << "_ENG_CompDirextType" << SKXUtilities::StrCompDirextType_sc(engine.Get_ENG_CompDirextType()) << "\n";
  out << method << "_ENG_FoldEdgesType" << SKXUtilities::StrFoldEdgesType_sc(engine.Get_ENG_FoldEdgesType()) << "\n";
  out << method << "_ENG_OffsetDispersionType"
      << SKXUtilities::StrOffsetDispersionType_sc(engine.Get_ENG_OffsetDispersionType()) << "\n";
  out.Print("%s : _ShellBody %6u\n", method, _ShellBody.GetTag());
  out << method << "_OPE_TypeSKXInput" << GetTypeOfInput() << "\n";
  if (_OPE_WireBody_INP) {
    out.Print("%s : _OPE_WireBody_INP %6u\n", method, _OPE_WireBody_INP->GetTag());
    return;
  }
  // Of a long list, only write the first and the last four.
  const int count = _OPE_EdgeList_INP.Size();
  out.Print("%s : _OPE_EdgeList_INP : %d : ", method, count);
  for (int k = 1; k <= count; ++k) {
    // With 13 edges, k jumps from 5 to 10, so 1 to 4 and 10 to 13 are written, with " .. " before
    // the tenth. Lists of up to 12 are written in full.
    if (count > 12 && k == 5) k = count - 3;
    out << (k == 1 ? "" : count > 12 && k == count - 3 ? " .. " : " ") << _OPE_EdgeList_INP[k]->GetTag();
  }
  out << "\n";
}

// Runs the stages after the preparation. Each needs the one before, so the first failure ends the
// run and no result is set.
int ZEOQDPolySkinExtrapolationTopExt::RunEngine(SKXEngine& engine, bool isPrepared) {
  if (!isPrepared) return Stop("SKXEngine.PreEXTRAPOL", engine);
  if (!engine.AnaEXTRAPOL()) return Stop("SKXEngine.AnaEXTRAPOL", engine);
  if (!engine.RunEXTRAPOL()) return Stop("SKXEngine.RunEXTRAPOL", engine);
  // Taken from the engine because a local engine ends with the run, while the result has to
  // outlast it.
  ZEOBody* result = engine.TakeResultBody();
  Save("Result", {result}, ZEOUnicodeString::Format("_B_%u", result->GetTag()));
  Save("AllBodies", _OPE_WireBody_INP ? ZEOListPtrZEOIKVXObject{&_ShellBody, result, _OPE_WireBody_INP}
                                      : ZEOListPtrZEOIKVXObject{&_ShellBody, result});
  SetResult(result);
  return S_OK;
}

// Writes files for developers.
void ZEOQDPolySkinExtrapolationTopExt::Save(const char* name, const ZEOListPtrZEOIKVXObject& objects,
                                            const ZEOUnicodeString& suffix) const {
  ZEOUnicodeString fullName = ZEOUnicodeString::Format("%s_SkinExtrapol_Len_%g", name, _ExtrapolLength);
  // A length of 2.5 gives "Result_SkinExtrapol_Len_2-5", so the name has no dot that could pass
  // for a file extension. The suffix is added afterwards and stays as it is.
  fullName.ReplaceAll(".", "-");
  // Without a debug object, nothing is written.
  if (ZEOCX_NKVX* debug = ZEOCX_NKVX::GetDebug(fullName + suffix, {}, 0)) debug->SaveObjects(objects, {}, nullptr, 0);
}

int ZEOQDPolySkinExtrapolationTopExt::Stop(const char* step, const SKXEngine& engine) {
  ZEOKVXOutput::GetOut() << "=== ZEOQDPolySkinExtrapolationTopExt::RunOperator : ERROR : " << step << "\n";
  // The engine's own reason is more precise, so E_FAIL is only used if there is none.
  return engine.GetReason() ? Fail(engine.GetReason()) : E_FAIL;
}

// ---------------------------------------------------------------------------------------------------------------------
// Record and dump

void ZEOQDPolySkinExtrapolationTopExt::RequireDefinitionOfInputAndOutputObjects() {
  // The order matters: the load function expects the shell as the first input and the wire as the
  // second. Edges are recorded as further inputs, which is how loading tells the two cases apart.
  AddInputBody(&_ShellBody, ZEOReadInput);
  if (_OPE_WireBody_INP) {
    AddInputBody(_OPE_WireBody_INP, ZEOReadInput);
  } else {
    AddInputObjects(ZEOListPtrZEOIKVXObject(_OPE_EdgeList_INP), ZEOFurtherInput);
  }
}

// Serves both writing and reading. The mode goes through a local variable, so that writing stores
// the mode that a run would use, tangential if unset, without changing the field. In reading, the
// variable receives the recorded value, which is checked before it is taken over.
void ZEOQDPolySkinExtrapolationTopExt::DescribeRecord(ZEOQDPolyRecord& record) {
  DescribePolyInputs(record);
  record.Length("_ExtrapolLength", _ExtrapolLength);
  int mode = GetModeOfRun();
  record.Long("_BorderModeType", mode);
  record.Require(IsMode(mode));
  if (!record.IsReading()) return;
  // The record has overwritten the field, so the global override must be applied again.
  _ExtrapolLength = ForceLength(_ExtrapolLength);
  _BorderModeType = mode;
}

void ZEOQDPolySkinExtrapolationTopExt::DumpExt(ZEOKVXOutput& out) {
  ZEOQDPolyOperTopExt::DumpExt(out);
  ZEOQDPolyDumpHeading(out, 34, "# ZEOQDPolySkinExtrapolationTopExt::DumpExt", GetSoftwareConfiguration());
  out << "PolySkinExtrapolation _OPE_TypeSKXInput = " << GetTypeOfInput() << "\n";
  out << "PolySkinExtrapolation _ShellBody = #" << _ShellBody.GetTag() << "\n";
  out << "PolySkinExtrapolation _ExtrapolLength = " << _ExtrapolLength << "\n";
  // Shows the field as it is, so an unset mode appears as BorderModeType_UNK, unlike in the trace
  // of a run.
  out << "PolySkinExtrapolation _BorderModeType = " << SKXUtilities::StrBorderModeType_sc(_BorderModeType) << "\n";
  if (_OPE_WireBody_INP) {
    out << "PolySkinExtrapolation _OPE_WireBody_INP = #" << _OPE_WireBody_INP->GetTag() << "\n";
    return;
  }
  out << "PolySkinExtrapolation InputEdges = " << _OPE_EdgeList_INP.Size();
  for (int k = 1; k <= _OPE_EdgeList_INP.Size(); ++k) out << " : [" << k << "] = #" << _OPE_EdgeList_INP[k]->GetTag();
  out << "\n";
}

void ZEOQDPolySkinExtrapolationTopExt::DumpOutputExt(ZEOKVXOutput& out) {
  ZEOQDPolyOperTopExt::DumpOutputExt(out);
  out << "\n";
  ZEOQDPolyDumpTitle(out, 40, "# ZEOQDPolySkinExtrapolationTopExt::DumpOutputExt");
  out << "\n";
}

// ---------------------------------------------------------------------------------------------------------------------
// The operator

ZEO_POLY_OPERATOR_SOURCE(ZEOQDPolySkinExtrapolationTopOper)

void ZEOQDPolySkinExtrapolationTopOper::SetLength(double length) { GetExtension().SetLength(length); }
HRESULT ZEOQDPolySkinExtrapolationTopOper::SetBorderMode(int mode) { return GetExtension().SetBorderMode(mode); }
int ZEOQDPolySkinExtrapolationTopOper::GetBorderMode() const { return GetExtension().GetBorderMode(); }
void ZEOQDPolySkinExtrapolationTopOper::Set_External_SKXEngine(SKXEngine* engine) {
  GetExtension().SetExternalEngine(engine);
}

namespace {

// Accepts a polyhedral body with exactly one domain, which must be of the requested type. Domains
// are numbered from 1.
template <class Domain>
bool IsBodyOfOne(const ZEOBody* body) {
  return ZEOQDPolyArePolyhedral(body) && body->GetNbDomains() == 1 && ZEOKVXCast<Domain>(body->GetDomain(1));
}

}  // namespace

// Returns null if the shell or the wire body has the wrong form. The edge list stays empty, since
// the wire takes its place.
ZEOQDPolySkinExtrapolationTopOper* ZEOCreatePolySkinExtrapolationTopOper(ZEOGeoFactory* factory, ZEOTopData* topData,
                                                                         ZEOBody* shell, double length, ZEOBody* wire) {
  if (!IsBodyOfOne<ZEOShell>(shell) || !IsBodyOfOne<ZEOWire>(wire)) return nullptr;
  return ZEOQDPolyCreateTopOperator<ZEOQDPolySkinExtrapolationTopOper>(factory, topData, *shell, length, wire,
                                                                       ZEOListPtrZEOEdge());
}

ZEOQDPolySkinExtrapolationTopOper* ZEOCreatePolySkinExtrapolationTopOper(ZEOGeoFactory* factory, ZEOTopData* topData,
                                                                         ZEOBody* shell, double length,
                                                                         const ZEOListPtrZEOEdge& edges) {
  if (!IsBodyOfOne<ZEOShell>(shell)) return nullptr;
  ZEOListPtrZEOEdge border = edges;
  // Works on a copy because the caller's list is const. Null entries must go, since the trace and
  // the dump dereference each edge.
  border.RemoveNulls();
  return ZEOQDPolyCreateTopOperator<ZEOQDPolySkinExtrapolationTopOper>(factory, topData, *shell, length,
                                                                       static_cast<ZEOBody*>(nullptr), border);
}

// The second input is a wire, unless there are edges.
extern "C" ZEO_OPERATORS_API ZEOKVXOperator* ZEOLoadPolySkinExtrapolation(ZEOKVXStream& stream, short level,
                                                                          short version) {
  ZEOQDPolyTopLoader loader(stream, level, version);
  auto* shell = loader.GetReadInput<ZEOBody>(1);
  // Only a placeholder for the constructor. DescribeRecord replaces it when it reads the recorded
  // length.
  const double length = 0;  // until the fields are read
  const ZEOListPtrZEOEdge edges = loader.Select<ZEOEdge>(loader.GetFurtherInputs());
  // Without edges, the second input is taken as the wire, and the create function checks its form.
  if (edges.Size() == 0) {
    return loader.Finish(ZEOCreatePolySkinExtrapolationTopOper(loader.GetFactory(), &loader.GetTopData(), shell, length,
                                                               loader.GetReadInput<ZEOBody>(2)));
  }
  return loader.Finish(
      ZEOCreatePolySkinExtrapolationTopOper(loader.GetFactory(), &loader.GetTopData(), shell, length, edges));
}
