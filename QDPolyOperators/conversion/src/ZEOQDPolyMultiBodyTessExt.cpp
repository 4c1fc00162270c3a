#include "conversion/ZEOQDPolyMultiBodyTessExt.h"

#include "WQ2CLAMP/ZEOError.h"
#include "ZEOGeometricObjects/ZEOGeoFactory.h"
#include "ZEOMathStream/ZEOKVXOutput.h"
#include "ZEOQDModelInterfaces/ZEOTopology.h"
#include "ZEOQDPolyObjects/ZEOQDPolyTrace.h"
#include "ZEOTopologicalObjects/ZEOTopTools.h"
#include "conversion/ZEOQDPolyTessBodyDriver.h"
#include "conversion/ZEOQDPolyTessBodyTopExt.h"
#include "framework/ZEOQDPolyDump.h"
#include "framework/ZEOQDPolyRecord.h"
#include "framework/ZEOQDPolySubOperator.h"
#include "framework/ZEOQDPolyVariables.h"
#include "public/ZEOQDPolyTessBodyTopOper.h"

namespace {

constexpr int DumpWidth = 34;

}  // namespace

ZEOQDPolyMultiBodyTessExt::ZEOQDPolyMultiBodyTessExt(ZEOGeoPolyFactory& factory,
                                                     ZEOSoftwareConfiguration& configuration)
    : ZEOQDPolyOperGeoExt(factory, configuration) {
  _Inputs.topData = ZEOTopData(&configuration);
}

ZEOQDPolyMultiBodyTessExt::~ZEOQDPolyMultiBodyTessExt() = default;

void ZEOQDPolyMultiBodyTessExt::AddTopology(ZEOIKVXObject& topology) {
  _Inputs.topologies.Append(&topology);
  if (topology.GetContainer() != &_PolyFactory) _Inputs.isCrossFactory = true;
}

void ZEOQDPolyMultiBodyTessExt::ClearTopologyList() {
  _Inputs.topologies.RemoveAll();
  _Inputs.isCrossFactory = false;
}

void ZEOQDPolyMultiBodyTessExt::Clear() {
  ClearTopologyList();
  _Inputs.options.sag = {};
  _Inputs.allowsInvalidResults = false;
  _CloneManager.reset();
}

ZEOIKVXObject* ZEOQDPolyMultiBodyTessExt::ReadImage(const ZEOIKVXObject* source) const {
  return static_cast<ZEOIKVXObject*>(_Images.Get(source));
}

// The run

// A topology that cannot be tessellated has no image; the others don't suffer from it.
int ZEOQDPolyMultiBodyTessExt::RunOperator() {
  _Images.RemoveAll();
  _RefinedSources.RemoveAll();
  _Inputs.topologies.RemoveDuplicates();
  for (ZEOIKVXObject* object : _Inputs.topologies) {
    if (auto* topology = ZEOKVXCast<ZEOTopology>(object)) ConvertTopology(*topology);
  }
  return 0;
}

void ZEOQDPolyMultiBodyTessExt::ConvertTopology(ZEOTopology& topology) {
  if (auto* body = ZEOKVXCast<ZEOBody>(&topology)) return ConvertBodyToPoly(*body);
  ZEOBody* body = CreateBodyFromTopo(topology);
  if (!body) return;
  ConvertBodyToPoly(*body);
  if (!_KeepsTemporaryTopology) RemoveTemporaryBody(*body, ZEOKVXCast<ZEOCell>(&topology) != nullptr);
}

void ZEOQDPolyMultiBodyTessExt::ConvertBodyToPoly(ZEOBody& body) {
  ZEOQDPolyTessBodyDriver driver(this);
  if (_Inputs.allowsInvalidResults) driver.DoAllowInvalidResult();
  if (!_CloneManager) _CloneManager = std::make_unique<ZEOCloneManager>(&_PolyFactory, 1, _Configuration.Get());
  driver.SetCloneManager(_CloneManager.get());

  ZEOQDPolySubOperator tessellation(ZEOTopData(_Configuration.Get()), [&](ZEOTopData* topData) {
    return ZEOCreatePolyTessBodyTopOper(&_PolyFactory, topData, &body, &driver);
  });
  if (!tessellation) return;
  static_cast<ZEOQDPolyTessBodyTopExt&>(tessellation->GetPolyOperExtension()).GetOptions() = _Inputs.options;
  if (tessellation.Run() < 0 && ZEOQDPolyVariables::KVXDebugConvertToPoly) {
    QDPOLYTRA("ZEOQDPolyMultiBodyTessExt::ConvertBodyToPoly ERROR Body could not be converted\n");
  }
  tessellation.TakeResult();  // The images lead to it.
}

// Bodies around single topologies

ZEOBody* ZEOQDPolyMultiBodyTessExt::CreateBodyFromTopo(ZEOTopology& topology) {
  if (auto* domain = ZEOKVXCast<ZEODomain>(&topology)) {
    ZEOBody* body = ZEOTopTools::CreateBodyWithTheSameTypeOf(topology);
    body->AddDomain(*domain, 3);
    return body;
  }
  ZEOTopData topData;
  const std::unique_ptr<ZEOTopToolsCreateDomains> creation(
      ZEOCreateNewTopCreateDomains(topology.GetContainer(), topData, {static_cast<ZEOCell*>(&topology)}, {1}));
  return creation && creation->Run() == 0 ? creation->GetResult() : nullptr;
}

// What was only made to hold a cell or domain goes; the topology itself stays, and so does its image.
void ZEOQDPolyMultiBodyTessExt::RemoveTemporaryBody(ZEOBody& body, bool withDomains) {
  auto* image = ZEOKVXCast<ZEOBody>(ReadImage(&body));
  RemoveHolder(body, withDomains);
  if (image) RemoveHolder(*image, withDomains);
}

void ZEOQDPolyMultiBodyTessExt::RemoveHolder(ZEOBody& holder, bool withDomains) {
  constexpr int Alone = 0;
  ZEOGeoFactory& factory = *holder.GetContainer();
  ZEOListPtrZEODomain domains;
  if (withDomains) holder.GetDomains(domains);
  _Images.Remove(&holder);
  factory.Remove(&holder, Alone);
  for (ZEODomain* domain : domains) {
    _Images.Remove(domain);
    factory.Remove(domain, Alone);
  }
}

// Records and dumps

void ZEOQDPolyMultiBodyTessExt::Inputs::DescribeRecord(ZEOQDPolyRecord& record) {
  int nbTopologies = topologies.Size();
  record.Long("NbTopo", nbTopologies);
  record.Objects("AllObjects", nbTopologies, topologies);
  record.Boolean("_IsCrossFactory", isCrossFactory);
  record.Length("_Sag", options.sag.value);
  record.Boolean("_AllowInvalidResults", allowsInvalidResults);
  if (record.GetVersion() == 1) {
    options.sag.isGiven = options.sag.value > 0.0;
    options.surfaceReferences = options.curveReferences = 0;
  }
  record.Length("Step", options.maxStep.value, 2);
  record.Double("MaxAngle", options.maxAngle.value, 2);
  record.Short("ExactSurfRefLevel", options.surfaceReferences, 2);
  record.Short("ExactCurveRefLevel", options.curveReferences, 2);
  record.Boolean("_SAGHasBeenSpecified", options.sag.isGiven, 2);
  record.Boolean("_MaxStepHasBeenSpecified", options.maxStep.isGiven, 2);
  record.Boolean("_MaxAngleHasBeenSpecified", options.maxAngle.isGiven, 2);
  record.Boolean("_EnabledVertexNormals", options.vertexNormals, 2);
  record.Boolean("_EnabledVertexTangents", options.vertexTangents, 2);
  bool isModification = options.journalType == ZEOKVXJournal::Modification;
  record.Boolean("JournalModificationMode", isModification, 2);
  if (isModification) options.journalType = ZEOKVXJournal::Modification;
  record.TopData(topData);
}

void ZEOQDPolyMultiBodyTessExt::DumpExt(ZEOKVXOutput& out) {
  const ZEOQDPolyTessOptions& options = _Inputs.options;
  ZEOQDPolyDumpTitle(out, DumpWidth, "# ZEOQDPolyMultiBodyTessExt::DumpExt");
  DumpExt(out, 0);
  out << "#  NbTopo = " << _Inputs.topologies.Size() << "\n";
  for (const ZEOIKVXObject* object : _Inputs.topologies) {
    out << "#  Input topo " << object->GetTypeName() << "(T" << object->GetTag() << ")\n";
  }
  out << "#  _IsCrossFactory=" << ZEOQDPolyTrueFalse(_Inputs.isCrossFactory) << "\n";
  out << "#  _AllowInvalidResults=" << ZEOQDPolyTrueFalse(_Inputs.allowsInvalidResults) << "\n";
  out << (options.journalType == ZEOKVXJournal::Modification
              ? " JournalType has been specified as ZEOKVXJournal::Modification\n"
              : " JournalType = ZEOKVXJournal::Creation (default value)\n");
  out << "  _Sag = " << options.sag.value
      << (options.sag.isGiven ? "   => Specified as input value\n"
                              : "   => Default Value set by the operator from "
                                "ZEOPQDTessParamAccess->GetOptimizedSagValue()\n");
  options.Dump(out);
}

void ZEOQDPolyMultiBodyTessExt::DumpOutputExt(ZEOKVXOutput& out) {
  ZEOQDPolyDumpTitle(out, DumpWidth, "# ZEOQDPolyMultiBodyTessExt::DumpOutputExt");
}

// There are no outputs to compare: images are asked for one by one.

int ZEOQDPolyMultiBodyTessExt::CheckInputExt(ZEOKVXOutput& out) {
  out << "ZEOQDPolyMultiBodyTessExt::CheckInputExt : Check topo ?\n";
  return ZEOKVXOperator::CheckOK;
}
int ZEOQDPolyMultiBodyTessExt::CheckOutputExt(ZEOKVXOutput& out) {
  ZEOQDPolyDumpTitle(out, DumpWidth, "ZEOQDPolyMultiBodyTessExt::CheckOutputExt : Pas grand chose a verifier");
  return ZEOKVXOperator::CheckOK;
}
unsigned char ZEOQDPolyMultiBodyTessExt::ValidateOutputExt(ZEOKVXStream&, ZEOKVXOutput& report, int) {
  ZEOQDPolyDumpTitle(report, DumpWidth, "# ZEOQDPolyMultiBodyTessExt::ValidateOutputExt");
  return 1;
}
