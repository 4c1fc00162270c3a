/*
 * Measures a density model: the lengths of its edges, and the width of the thinnest arm of the
 * body that an iso-surface would cut out of it. The operator only forwards to its extension, which
 * holds the inputs, the working mesh and the results. A run builds the mesh unless one is kept,
 * measures before or after its hybrid elements are divided, makes the iso-nodes and leaves the
 * search for arms to the detail finder. Requests must be activated before each run. One
 * description of the fields both writes and reads a record, from which the loader builds the
 * operator again.
 */
#include "public/ZEOPolyhedralORMAnalyzer.h"

#include <cmath>

#include "ZEOGeometricObjects/ZEOGeoFactory.h"
#include "ZEOGeometricObjects/ZEOGeometryObjects.h"
#include "ZEOQDModelInterfaces/ZEOTopData.h"
#include "ZEOQDModelInterfaces/ZEOTopology.h"
#include "framework/ZEOQDPolyCreateOperator.h"
#include "framework/ZEOQDPolyLoader.h"
#include "framework/ZEOQDPolyVariables.h"
#include "orm/ZEOQDPolyORMDetailFinder.h"
#include "orm/ZEOQDPolyORMUtilities.h"
#include "orm/src/OrmTraces.h"
#include "public/ZEOQDPolyORMIsoSurfaceTopOper.h"

class ZEOQDPolyORMAnalyzerExt : public ZEOQDPolyOperGeoExt {
 public:
  static constexpr short DefaultLevel = 11754;

  struct IsoSurface {
    double iso;
    ZEOBody* originBody;
    bool isReversed;
    // For the volumes, a missing list differs from an empty one: only an existing list is passed
    // to the mesh. Missing frozen cells count as an empty list. The record keeps the difference
    // for both.
    std::optional<ZEOListPtrZEOCell> frozenCells, volumesToOptimize;
  };
  struct Inputs {
    ZEORef<ZEOKVXOrmModel> model;
    ZEOPoint* anchorPoint = nullptr;  // puts the factory into the record
    std::optional<IsoSurface> surface;
    bool wantsArmWidth = false, wantsEdgeLengths = false, afterConversion = false;
    bool hasOwnConfiguration = false;
    ZEOTopData topData;

    void DescribeRecord(ZEOQDPolyRecord& record);
  };

  ZEO_POLY_EXTENSION(ZEOQDPolyORMAnalyzerExt, "PolyORMAnalyzer")
  ZEOQDPolyORMAnalyzerExt(ZEOGeoPolyFactory& factory, ZEOSoftwareConfiguration& configuration, ZEOKVXOrmModel& model)
      : ZEOQDPolyOperGeoExt(factory, configuration) {
    _Inputs.model = ZEORef<ZEOKVXOrmModel>::Share(&model);
    _Inputs.anchorPoint = factory.GetGeoFactory()->CreateCartesianPoint(ZEOMathPoint());
    _Inputs.topData = ZEOTopData(&configuration);
  }

  Inputs& GetInputs() { return _Inputs; }
  void SetIsoSurfaceOptions(const IsoSurface& surface);
  bool GetElementEdgeLengthData(double* smallest, double* largest, double* mean) const;
  bool GetMinArmWidth(double& width) const;

  int RunOperator() override;
  bool IsAnswer(int) const override { return true; }
  // `_IsConverted` and `_IsoOfNodes` may stay as they are, since BuildOrmMesh resets both when it
  // makes the next mesh.
  void Clear() override { _Mesh.reset(); }
  void DescribeRecord(ZEOQDPolyRecord& record) override { _Inputs.DescribeRecord(record); }
  void WriteOutputExt(ZEOKVXStream& stream) override;
  unsigned char ValidateOutputExt(ZEOKVXStream& reference, ZEOKVXOutput& report, int version) override;

 private:
  struct Lengths {
    double smallest, largest, mean;
  };

  // The constructor made this point in the factory for the record, so it must leave the factory
  // together with the extension.
  ~ZEOQDPolyORMAnalyzerExt() override { _PolyFactory.Remove(_Inputs.anchorPoint); }

  HRESULT Analyze();
  HRESULT BuildOrmMesh();
  void MeasureEdges();
  HRESULT Measure();
  HRESULT ComputeIsoNodes();
  HRESULT ComputeArmWidth();
  void RunIsoSurfaceForCapture();
  void DescribeOutput(ZEOQDPolyRecord& record, int& status, std::optional<double>& armWidth) const;

  Inputs _Inputs;
  std::unique_ptr<ZEOQDPolyORMMesh> _Mesh;  // kept for further runs
  bool _IsConverted = false;                // its hybrid elements are divided
  std::optional<double> _IsoOfNodes;        // iso-value for which its iso-nodes were made
  // S_FALSE until the first run. Then S_OK, S_FALSE if an estimation found no arm, or E_FAIL.
  int _Status = S_FALSE;
  std::optional<Lengths> _Lengths;
  std::optional<double> _ArmWidth;
};

// ---------------------------------------------------------------------------------------------------------------------
// Inputs

void ZEOQDPolyORMAnalyzerExt::Inputs::DescribeRecord(ZEOQDPolyRecord& record) {
  record.Header();
  ZEOQDPolyORMRecordModel(record, model);
  // A local flag goes through the record, because the same call writes it or overwrites it. When
  // reading, `anchorPoint` is still null and `hasPoint` starts as false; the record may set it to
  // true, and the next line then fetches the point. The order of the fields is the format, so it
  // must stay the same for reading and writing.
  bool hasPoint = anchorPoint != nullptr;
  record.Boolean("WithFakePoint", hasPoint);
  if (hasPoint) record.Object("FakeCartesianPoint", anchorPoint);
  if (record.Optional("isoSurfaceOptionSet", surface)) {
    record.Double("IsoValue", surface->iso);
    bool hasBody = surface->originBody != nullptr;
    record.Boolean("WithOriginBody", hasBody);
    if (hasBody) record.Object("OriginBody", surface->originBody);
    record.Boolean("ReversedIsoSurf", surface->isReversed);
    const auto describeCells = [&](const char* label, const char* countLabel, std::optional<ZEOListPtrZEOCell>& cells) {
      if (!record.Optional(label, cells)) return;
      int count = cells->Size();
      record.UnsignedLong(countLabel, count);
      // When reading, the count comes from the stream, so it is checked before the list grows to
      // it. When writing, SetSize gets the size that the list already has.
      record.Require(record.GetStream().IsSoundCount(count));
      if (!record.IsSound()) return;
      cells->SetSize(count);
      for (ZEOCell*& cell : *cells) record.Object("", cell);
    };
    describeCells("WithFrozenCells", "NbFrozenCells", surface->frozenCells);
    describeCells("WithVolumesToOptimize", "NbVolumesToOptimize", surface->volumesToOptimize);
  }
  record.Boolean("ArmWidthEstimationActivated", wantsArmWidth);
  record.Boolean("EdgeLengthComputationActivated", wantsEdgeLengths);
  if (wantsEdgeLengths) record.Boolean("EdgeLengthAfterConversion", afterConversion);
  record.Boolean("IsConfigExternal", hasOwnConfiguration);
  if (hasOwnConfiguration) record.TopData(topData);
}

void ZEOQDPolyORMAnalyzerExt::SetIsoSurfaceOptions(const IsoSurface& surface) {
  // Once a surface is set, further calls change only the iso-value; body, direction and cells stay
  // those of the first call. So the mesh can be kept, and a series such as 0.3, 0.4, 0.5 needs
  // just new iso-nodes, which ComputeIsoNodes makes when it sees another value.
  if (_Inputs.surface) {
    _Inputs.surface->iso = surface.iso;
  } else {
    _Inputs.surface = surface;
    _Mesh.reset();  // it was made without these cells
  }
}

bool ZEOQDPolyORMAnalyzerExt::GetElementEdgeLengthData(double* smallest, double* largest, double* mean) const {
  if (!_Lengths) return false;
  if (smallest) *smallest = _Lengths->smallest;
  if (largest) *largest = _Lengths->largest;
  if (mean) *mean = _Lengths->mean;
  return true;
}

// True tells only that an estimation began; the width is still 0 if it found no arm.
bool ZEOQDPolyORMAnalyzerExt::GetMinArmWidth(double& width) const {
  width = _ArmWidth.value_or(0.0);
  return _ArmWidth.has_value();
}

// ---------------------------------------------------------------------------------------------------------------------
// The run

int ZEOQDPolyORMAnalyzerExt::RunOperator() {
  // Old results go first, so a run that fails early can't leave those of the run before to the
  // getters.
  _Lengths.reset();
  _ArmWidth.reset();
  _Status = Analyze();
  _Inputs.wantsArmWidth = _Inputs.wantsEdgeLengths = false;
  // S_FALSE isn't negative, so a model without an arm still counts as a successful run: E_FAIL
  // gives 1, S_OK and S_FALSE give 0.
  return _Status < 0 ? 1 : 0;
}

HRESULT ZEOQDPolyORMAnalyzerExt::Analyze() {
  ZEOKVXOutput& out = Trace();
  // Both conditions matter only for the arm width. Edge lengths alone are measured without a
  // surface too, and in a 2D model.
  const char* missing = !_Inputs.surface                     ? "without an the isoSurface option set.\n"
                        : _Inputs.model->GetDimension() != 3 ? "with a 2D model.\n"
                                                             : nullptr;
  if (_Inputs.wantsArmWidth && missing) {
    out << "FAILED: Impossible to estimate the width of the arms of the isoSurface " << missing;
    return E_FAIL;
  }
  HRESULT result = BuildOrmMesh();
  if (result < 0) {
    out << "FAILED while building the internal OrmMesh from the OrmModel, in the analyzer.\n";
  } else {
    result = Measure();
  }
  // Comes last because it drops the mesh. The results are stored in members by then, and a failed
  // measurement doesn't prevent the captures.
  if (ZEOQDPolyVariables::OrmModel_Analyzer_CallIsoSurface != 0) RunIsoSurfaceForCapture();
  return result;
}

HRESULT ZEOQDPolyORMAnalyzerExt::Measure() {
  // Has to precede the conversion, which divides elements in the mesh itself and so changes its
  // edges.
  if (_Inputs.wantsEdgeLengths && !_Inputs.afterConversion) MeasureEdges();
  if (_Inputs.wantsArmWidth) _Mesh->ComputeNodesDensity(true, true);
  if (_Inputs.wantsArmWidth || (_Inputs.wantsEdgeLengths && _Inputs.afterConversion)) {
    const HRESULT converted = _Mesh->ConvertHybridElements();
    if (converted < 0) _Mesh.reset();  // only a part of it was converted
    if (converted < 0) return E_FAIL;
    // A mesh that was divided in an earlier run stays divided, even if this call returns another
    // code than S_OK, so the flag is never cleared here. BuildOrmMesh relies on it.
    _IsConverted = _IsConverted || converted == S_OK;
  }
  if (_Inputs.wantsEdgeLengths && _Inputs.afterConversion) MeasureEdges();
  return _Inputs.wantsArmWidth ? ComputeArmWidth() : S_OK;
}

HRESULT ZEOQDPolyORMAnalyzerExt::ComputeIsoNodes() {
  const double iso = _Inputs.surface->iso;
  // The comparison is exact: the least change of the value makes new iso-nodes. An empty optional
  // equals no number, so a new mesh gets its iso-nodes in any case.
  if (_IsoOfNodes == iso) return S_OK;
  _Mesh->GetMemory().ResetIsoNodes();
  // Forgotten before the computation, so that after a failure no later run takes unfinished
  // iso-nodes for those of the old value.
  _IsoOfNodes.reset();
  if (_Mesh->ComputeIsoNodes(iso) < 0) return E_FAIL;
  _IsoOfNodes = iso;
  return S_OK;
}

// Returns 1 if there is no arm.
HRESULT ZEOQDPolyORMAnalyzerExt::ComputeArmWidth() {
  // The finder writes through this reference straight into the result. Analyze has made sure that
  // `_Inputs.surface` exists, which ComputeIsoNodes and the lines below take for granted.
  double& width = _ArmWidth.emplace(0.0);
  if (ComputeIsoNodes() < 0) return E_FAIL;
  _Mesh->ComputeEdgeLengthStatistics(true);
  ZEOQDPolyORMDetailFinder::Rules rules;
  // With the first rule, a third node may touch just the second one instead of the seed. With the
  // second, a lone node at the border is judged by its cut bars, not by those that stay in the
  // matter.
  rules.growsCandidates = rules.comparesCuts = true;
  rules.forcesThirdRing = ZEOQDPolyVariables::OrmModel_Analyzero_ForceRing3 != 0;
  rules.capturedDetail = ZEOQDPolyVariables::OrmModel_Analyzer_DbgId;
  const IsoSurface& surface = *_Inputs.surface;
  return ZEOQDPolyORMDetailFinder(*_Mesh, _PolyFactory.GetTolerance(), surface.iso, surface.isReversed, rules)
      .Run(width);
}

// Returns E_FAIL for a model that makes no mesh, or on which somebody else works.
HRESULT ZEOQDPolyORMAnalyzerExt::BuildOrmMesh() {
  // Lengths from before the conversion can't be had from a divided mesh, so it is built anew. For
  // other requests the divided one will do.
  if (_IsConverted && _Inputs.wantsEdgeLengths && !_Inputs.afterConversion) _Mesh.reset();
  if (_Mesh) return S_OK;
  _IsConverted = false;
  _IsoOfNodes.reset();
  _Mesh = ZEOQDPolyORMMesh::Create(_Inputs.model->GetDimension());
  HRESULT result = S_OK;
  if (const auto& surface = _Inputs.surface) {
    // These settings must be in place before InitializeFromOrmModel fills the mesh. Frozen cells
    // count only together with an origin body.
    if (surface->volumesToOptimize) {
      ZEORawCollint tags;
      for (const ZEOCell* volume : *surface->volumesToOptimize) tags.Append(volume ? volume->GetTag() : 0);
      _Mesh->SetTagsToOptimize(tags);
    }
    if (surface->originBody) {
      result = _Mesh->SetOriginContext({surface->originBody}, surface->frozenCells.value_or(ZEOListPtrZEOCell()));
    }
  }
  if (result >= 0) result = _Mesh->InitializeFromOrmModel(*_Inputs.model, true, false);
  if (result >= 0) return S_OK;
  Trace() << "FAILED to build a PolyOrmMesh in the ORM analyzer.\n";
  // An unfinished mesh must not stay, as the next run takes any existing mesh for a complete one.
  _Mesh.reset();
  return E_FAIL;
}

void ZEOQDPolyORMAnalyzerExt::MeasureEdges() {
  Lengths& lengths = _Lengths.emplace();
  lengths.mean = _Mesh->ComputeEdgeLengthStatistics(true, &lengths.smallest, &lengths.largest);
}

// Runs the iso-surface to get its captures. It needs the model for itself.
void ZEOQDPolyORMAnalyzerExt::RunIsoSurfaceForCapture() {
  _Mesh.reset();
  if (!_Inputs.surface) return;
  const IsoSurface& surface = *_Inputs.surface;
  ZEOTopData topData(_Configuration.Get());
  const std::unique_ptr<ZEOQDPolyORMIsoSurfaceTopOper> oper(
      ZEOCreatePolyORMIsoSurfaceTopOper(_PolyFactory.GetGeoFactory(), &topData, _Inputs.model.Get()));
  if (!oper) return;
  if (surface.originBody) {
    oper->SetOriginContext({surface.originBody}, surface.frozenCells.value_or(ZEOListPtrZEOCell()));
  }
  oper->SetIgnoreInvalidTags(1);
  oper->SetIsoValue(surface.iso);
  if (surface.volumesToOptimize) oper->SetVolumesToOptimize(*surface.volumesToOptimize);
  oper->SetReverseIsoSurface(surface.isReversed);
  ZEOBody* result = nullptr;
  ZEORef<ZEOError> error;
  if (oper->RunAndGetResult(result, error.Out()) < 0) {
    Trace() << "IsoSurface isoSurfaceOper failed while called by the analyzer\n";
  }
  // The body is a by-product of the captures, so it is taken out of the factory again.
  if (result) _PolyFactory.Remove(result);
}

// ---------------------------------------------------------------------------------------------------------------------
// Outputs

void ZEOQDPolyORMAnalyzerExt::DescribeOutput(ZEOQDPolyRecord& record, int& status,
                                             std::optional<double>& armWidth) const {
  record.Header();
  record.Long("RunDiagnostic", status);
  // Status and width come as references because WriteOutputExt passes the members, whereas
  // ValidateOutputExt passes locals that the reference fills.
  if (record.Optional("WithArmWidthResult", armWidth)) record.Length("ArmWidthEstimation", *armWidth);
}

void ZEOQDPolyORMAnalyzerExt::WriteOutputExt(ZEOKVXStream& stream) {
  ZEOQDPolyRecord record(stream, GetRecordVersion());
  DescribeOutput(record, _Status, _ArmWidth);
}

unsigned char ZEOQDPolyORMAnalyzerExt::ValidateOutputExt(ZEOKVXStream& reference, ZEOKVXOutput& report, int version) {
  if (version != GetRecordVersion()) {
    report << "FAILED: the version number is not valid while unstreaming the reference output\n";
    return 0;
  }
  const ZEOKVXTQBScaleManager unscaled(1.0);
  const ZEOKVXTQBScaleManager* scaling = GetKVXTQBScaleManager();
  ZEOQDPolyRecord record(reference, static_cast<short>(version), scaling ? *scaling : unscaled);
  int status = E_FAIL;
  std::optional<double> armWidth;
  DescribeOutput(record, status, armWidth);
  if (!record.Close()) return 0;
  const auto getName = [](int code) {
    return code == S_OK      ? ZEOUnicodeString(" <    S_OK    > ")
           : code == S_FALSE ? ZEOUnicodeString(" !    S_FALSE    ? ")
           : code == E_FAIL  ? ZEOUnicodeString(" >    E_FAIL    < ")
                             : ZEOUnicodeString::Format(" Unexpected value = %d", code);
  };
  if (status != _Status) {
    report << " computed _RunDiag = " << getName(_Status) << " different from reference RunDiag = " << getName(status)
           << "\n";
  }
  // A missing width counts as 0 and so equals that of an estimation without an arm. The status
  // tells them apart: S_OK without an estimation, S_FALSE without an arm.
  const double width = _ArmWidth.value_or(0.0), expected = armWidth.value_or(0.0);
  if (std::abs(width - expected) > _PolyFactory.GetTolerance().ResolutionForLengthTest()) {
    report << "FAILED: the estimation of the arm width is different from the reference:  ref=" << expected
           << " while result=" << width << "\n";
  }
  return status == _Status;
}

// ---------------------------------------------------------------------------------------------------------------------
// The operator

ZEOPolyhedralORMAnalyzer::ZEOPolyhedralORMAnalyzer(ZEOGeoFactory& factory, ZEOQDPolyORMAnalyzerExt& extension)
    : ZEOQDPolyGeoOperator(factory, extension) {}
ZEOPolyhedralORMAnalyzer* ZEOPolyhedralORMAnalyzer::New(ZEOGeoFactory& factory, ZEOQDPolyORMAnalyzerExt& extension) {
  return new ZEOPolyhedralORMAnalyzer(factory, extension);
}
ZEOQDPolyORMAnalyzerExt& ZEOPolyhedralORMAnalyzer::GetExtension() const {
  return static_cast<ZEOQDPolyORMAnalyzerExt&>(GetPolyOperExtension());
}

void ZEOPolyhedralORMAnalyzer::ActivateEdgeLengthComputation(unsigned char afterConversion) {
  GetExtension().GetInputs().wantsEdgeLengths = true;
  GetExtension().GetInputs().afterConversion = afterConversion != 0;
}
void ZEOPolyhedralORMAnalyzer::ActivateMinArmWidthAnalyze() { GetExtension().GetInputs().wantsArmWidth = true; }
void ZEOPolyhedralORMAnalyzer::SetIsoSurfaceOptions(const double& iso, ZEOBody* originBody, unsigned char reversed,
                                                    const ZEOListPtrZEOCell* frozenCells,
                                                    const ZEOListPtrZEOCell* volumesToOptimize) {
  ZEOQDPolyORMAnalyzerExt::IsoSurface surface = {iso, originBody, reversed != 0, {}, {}};
  if (frozenCells) surface.frozenCells = *frozenCells;
  if (volumesToOptimize) surface.volumesToOptimize = *volumesToOptimize;
  GetExtension().SetIsoSurfaceOptions(surface);
}
bool ZEOPolyhedralORMAnalyzer::GetElementEdgeLengthData(double* smallest, double* largest, double* mean) const {
  return GetExtension().GetElementEdgeLengthData(smallest, largest, mean);
}
bool ZEOPolyhedralORMAnalyzer::GetMinArmWidth(double& width) const { return GetExtension().GetMinArmWidth(width); }

ZEOPolyhedralORMAnalyzer* ZEOCreatePolyhedralORMAnalyzer(ZEOGeoFactory* factory,
                                                         ZEOSoftwareConfiguration* configuration,
                                                         ZEOKVXOrmModel* model) {
  if (!model) return nullptr;
  auto* created = ZEOQDPolyCreateGeoOperator<ZEOPolyhedralORMAnalyzer>(factory, configuration, *model);
  // Only a configuration that the caller gave is written into records. For the others, the loader
  // passes null again.
  if (created && configuration) {
    static_cast<ZEOQDPolyORMAnalyzerExt&>(created->GetPolyOperExtension()).GetInputs().hasOwnConfiguration = true;
  }
  return created;
}

// Builds the operator by the same calls as a client: create, set options, activate. So the rules
// of those calls hold for a loaded operator too, such as the null that a missing model gives.
extern "C" ZEO_OPERATORS_API ZEOKVXOperator* ZEOLoadPolyORMAnalyzer(ZEOKVXStream& stream, short level, short version) {
  ZEOQDPolyGeoLoader loader(stream, level, version, 1);
  ZEOQDPolyORMAnalyzerExt::Inputs inputs;
  if (!loader.ReadFields(inputs) || !loader.GetScaled(inputs.anchorPoint)) return nullptr;
  ZEOSoftwareConfiguration* configuration =
      inputs.hasOwnConfiguration ? inputs.topData.GetSoftwareConfiguration() : nullptr;
  ZEOPolyhedralORMAnalyzer* loaded =
      ZEOCreatePolyhedralORMAnalyzer(loader.GetFactory(), configuration, inputs.model.Get());
  if (!loaded) return nullptr;
  if (auto& surface = inputs.surface) {
    for (auto* cells : {&surface->frozenCells, &surface->volumesToOptimize}) {
      if (!*cells) continue;
      // Each cell is replaced in place by its scaled counterpart, before the lists are copied into
      // the operator.
      for (ZEOCell*& cell : **cells) cell = loader.GetScaled(cell);
    }
    loaded->SetIsoSurfaceOptions(surface->iso, loader.GetScaled(surface->originBody), surface->isReversed,
                                 surface->frozenCells ? &*surface->frozenCells : nullptr,
                                 surface->volumesToOptimize ? &*surface->volumesToOptimize : nullptr);
  }
  if (inputs.wantsArmWidth) loaded->ActivateMinArmWidthAnalyze();
  if (inputs.wantsEdgeLengths) loaded->ActivateEdgeLengthComputation(inputs.afterConversion);
  return loader.Finish(loaded);
}
