/*
 * Tessellates a list of topologies by running one body tessellation for each body it finds there.
 * A domain or cell is first put into a temporary body, so that a single path through
 * ConvertBodyToPoly serves all kinds of input. Results are not handed back by the run but looked
 * up afterwards, object by object, in _Images. The temporary bodies and their images are removed
 * once the whole list has been processed, unless they are to be kept. The rest of the code records
 * the inputs in a stream and dumps them.
 */
#include "conversion/ZEOQDPolyMultiBodyTessExt.h"

#include "ZEOGeometricObjects/ZEOGeoFactory.h"
#include "ZEOMathStream/ZEOKVXOutput.h"
#include "ZEOQDModelInterfaces/ZEOTopology.h"
#include "ZEOQDPolyObjects/ZEOQDPolyTrace.h"
#include "ZEOQDPolyTessBodyTopExt.h"
#include "ZEOTopologicalObjects/ZEOTopTools.h"
#include "conversion/ZEOQDPolyTessBodyDriver.h"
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
  // The record ends with this topData, and the loader takes the software configuration of the new
  // operator from it.
  _Inputs.topData = ZEOTopData(&configuration);
}

ZEOQDPolyMultiBodyTessExt::~ZEOQDPolyMultiBodyTessExt() = default;

void ZEOQDPolyMultiBodyTessExt::AddTopology(ZEOIKVXObject& topology) {
  _Inputs.topologies.Append(&topology);
  // A single topology from another factory sets the flag for the whole list, and only emptying the
  // list resets it. The loader reads it to decide whether it needs a second factory.
  if (topology.GetContainer() != &_PolyFactory) _Inputs._IsCrossFactory = true;
}

void ZEOQDPolyMultiBodyTessExt::ClearTopologyList() {
  _Inputs.topologies.RemoveAll();
  _Inputs._IsCrossFactory = false;
}

// The image table is left alone here, since RunOperator empties it at its start. Without the clone
// manager, the next conversion creates a new one.
void ZEOQDPolyMultiBodyTessExt::Clear() {
  ClearTopologyList();
  _Inputs.ClearSag();
  _Inputs._AllowInvalidResults = false;
  _CloneManager.reset();
}

ZEOIKVXObject* ZEOQDPolyMultiBodyTessExt::ReadImage(const ZEOIKVXObject* source) const {
  return static_cast<ZEOIKVXObject*>(_Images.Get(source));
}

// ---------------------------------------------------------------------------------------------------------------------
// The run

// A topology that can't be tessellated gets no image. This doesn't affect the others.
int ZEOQDPolyMultiBodyTessExt::RunOperator() {
  const bool isTraced = ZEOQDPolyVariables::KVXDebugConvertToPoly;
  if (isTraced) QDPOLYSTA("ZEOQDPolyMultiBodyTessExt::RunOperator");
  _Images.RemoveAll();
  _RefinedSources.RemoveAll();
  // An object added twice would otherwise be tessellated twice, and a cell would get two temporary
  // bodies.
  _Inputs.topologies.RemoveDuplicates();
  std::vector<TemporaryBody> temporaryBodies;
  int nbConverted = 0, nbBodies = 0;
  for (ZEOIKVXObject* object : _Inputs.topologies) {
    auto* topology = ZEOKVXCast<ZEOTopology>(object);
    if (!topology) continue;
    // Counted before the outcome is known. With 3 bodies, 2 faces and an object that is no
    // topology, the trace reports 5 topos, 3 bodies and 2 without body.
    ++nbConverted;
    if (ZEOKVXCast<ZEOBody>(topology)) ++nbBodies;
    ConvertTopology(*topology, temporaryBodies);
  }
  // Until now, the images of these bodies have kept their contents from being removed with a later body that failed or
  // was repaired.
  if (!_KeepsTemporaryTopology) {
    for (const TemporaryBody& temporary : temporaryBodies) RemoveTemporaryBody(temporary);
  }
  if (isTraced) {
    QDPOLYEND("ZEOQDPolyMultiBodyTessExt::RunOperator %d topos converted, %d bodies, %d topos without body\n",
              nbConverted, nbBodies, nbConverted - nbBodies);
  }
  // The failure of a single body does not change this result; it shows only in the trace and in
  // the images.
  return 0;
}

void ZEOQDPolyMultiBodyTessExt::ConvertTopology(ZEOTopology& topology, std::vector<TemporaryBody>& temporaryBodies) {
  if (topology.IsRemoved()) return;
  if (auto* body = ZEOKVXCast<ZEOBody>(&topology)) return ConvertBodyToPoly(*body);
  ZEOBody* body = CreateBodyFromTopo(topology);
  if (!body) return;
  // Noted before the conversion, so that the body is also removed if its tessellation fails. The
  // flag is true for a cell, whose domains were created along with the body, and false for a
  // domain, which belongs to the input and must survive.
  temporaryBodies.push_back({body, ZEOKVXCast<ZEOCell>(&topology) != nullptr});
  ConvertBodyToPoly(*body);
}

void ZEOQDPolyMultiBodyTessExt::ConvertBodyToPoly(ZEOBody& body) {
  ZEOQDPolyTessBodyDriver driver(this);
  if (_Inputs._AllowInvalidResults) driver.DoAllowInvalidResult();
  // Created on first use and then shared by all bodies, including those of later runs, until Clear
  // drops it.
  if (!_CloneManager) _CloneManager = std::make_unique<ZEOCloneManager>(&_PolyFactory, 1, _Configuration.Get());
  driver.SetCloneManager(_CloneManager.get());

  ZEOQDPolySubOperator tessellation(ZEOTopData(_Configuration.Get()), [&](ZEOTopData* topData) {
    return ZEOCreatePolyTessBodyTopOper(&_PolyFactory, topData, &body, &driver);
  });
  if (!tessellation) return;
  // The options have to be copied between creation and Run. The unchecked cast relies on
  // ZEOCreatePolyTessBodyTopOper creating an operator with this type of extension.
  static_cast<ZEOQDPolyTessBodyTopExt&>(tessellation->GetPolyOperExtension()).options = _Inputs.options;
  if (tessellation.Run() < 0 && ZEOQDPolyVariables::KVXDebugConvertToPoly) {
    QDPOLYTRA("ZEOQDPolyMultiBodyTessExt::ConvertBodyToPoly ERROR Body could not be converted\n");
  }
  tessellation.TakeResult();  // the images lead to it
}

// ---------------------------------------------------------------------------------------------------------------------
// Bodies around single topologies

ZEOBody* ZEOQDPolyMultiBodyTessExt::CreateBodyFromTopo(ZEOTopology& topology) {
  if (ZEOQDPolyVariables::KVXDebugConvertToPoly) {
    QDPOLYTRA("ZEOQDPolyMultiBodyTessExt::CreateBodyFromTopo %s(T%u) has no federator\n", topology.GetTypeName(),
              topology.GetTag());
  }
  if (auto* domain = ZEOKVXCast<ZEODomain>(&topology)) {
    // The domain itself goes into the new body, not a copy, which is why no domains have to be
    // removed later.
    ZEOBody* body = ZEOTopTools::CreateBodyWithTheSameTypeOf(topology);
    body->AddDomain(*domain);
    return body;
  }
  ZEOTopData topData;
  // Only a cell may arrive here, because the cast is unchecked: ConvertTopology has dealt with
  // bodies, and domains have returned above. The new body is made in the container of the cell,
  // which can differ from _PolyFactory.
  const std::unique_ptr<ZEOTopToolsCreateDomains> creation(
      ZEOCreateNewTopCreateDomains(topology.GetContainer(), topData, {static_cast<ZEOCell*>(&topology)}, {1}));
  // On null, ConvertTopology gives up this topology and the run goes on with the next one.
  return creation && creation->Run() == 0 ? creation->GetResult() : nullptr;
}

// Removes what was only created to hold a cell or domain. The topology itself stays, and so does its image.
void ZEOQDPolyMultiBodyTessExt::RemoveTemporaryBody(const TemporaryBody& temporary) {
  // The image must be fetched first, as RemoveHolder erases the table entry that leads to it. It
  // is null if the tessellation left no body as image.
  auto* image = ZEOKVXCast<ZEOBody>(ReadImage(temporary.body));
  RemoveHolder(*temporary.body, temporary.hasOwnDomains);
  if (image) RemoveHolder(*image, temporary.hasOwnDomains);
}

void ZEOQDPolyMultiBodyTessExt::RemoveHolder(ZEOBody& holder, bool withDomains) {
  constexpr int Alone = 0;
  // The temporary body and its image may live in different factories, so each is removed from its
  // own.
  ZEOGeoFactory& factory = *holder.GetContainer();
  ZEOListPtrZEODomain domains;
  // The domains have to be listed while the body still exists. Without withDomains the list stays
  // empty and the loop below does nothing.
  if (withDomains) holder.GetDomains(domains);
  _Images.Remove(&holder);
  factory.Remove(&holder, Alone);
  for (ZEODomain* domain : domains) {
    _Images.Remove(domain);
    factory.Remove(domain, Alone);
  }
}

// ---------------------------------------------------------------------------------------------------------------------
// Records and dumps

void ZEOQDPolyMultiBodyTessExt::Inputs::DescribeRecord(ZEOQDPolyRecord& record) {
  // The same description serves writing and reading, so the order of the calls is the layout of
  // the stream and must not change. The count is a local variable because the list has its own
  // size.
  int nbTopologies = topologies.Size();
  record.Long("NbTopo", nbTopologies);
  record.Objects("AllObjects", nbTopologies, topologies);
  record.Boolean("_IsCrossFactory", _IsCrossFactory);
  record.Length("_Sag", options._InputSAG.value);
  record.Boolean("_AllowInvalidResults", _AllowInvalidResults);
  // Version 1 has no flag for a given sag, so it is derived from the value: 0.1 counts as given, 0
  // as not given. The reference levels are missing there too and become 0.
  if (record.GetVersion() == 1) {
    options._InputSAG.isGiven = options._InputSAG.value > 0.0;
    options._ExactSurfRefLevel = options._ExactCurveRefLevel = 0;
  }
  record.Length("Step", options._MaxStep.value, 2);
  record.Double("MaxAngle", options._MaxAngle.value, 2);
  record.Short("ExactSurfRefLevel", options._ExactSurfRefLevel, 2);
  record.Short("ExactCurveRefLevel", options._ExactCurveRefLevel, 2);
  record.Boolean("_SAGHasBeenSpecified", options._InputSAG.isGiven, 2);
  record.Boolean("_MaxStepHasBeenSpecified", options._MaxStep.isGiven, 2);
  record.Boolean("_MaxAngleHasBeenSpecified", options._MaxAngle.isGiven, 2);
  record.Boolean("_EnabledVertexNormals", options._EnabledVertexNormals, 2);
  record.Boolean("_EnabledVertexTangents", options._EnabledVertexTangents, 2);
  // The journal type travels as a boolean. When true is read, the type becomes Modification; when
  // false is read, it keeps the value it already had.
  bool isModification = options._JournalType == ZEOKVXJournal::Modification;
  record.Boolean("JournalModificationMode", isModification, 2);
  if (isModification) options._JournalType = ZEOKVXJournal::Modification;
  record.TopData(topData);
}

// The loader goes straight to Inputs::DescribeRecord and prints its own traces, so the ones here
// do not appear when loading.
void ZEOQDPolyMultiBodyTessExt::DescribeRecord(ZEOQDPolyRecord& record) {
  _Inputs.DescribeRecord(record);
  QDPOLYTRA("ZEOQDPolyMultiBodyTessExt::WriteInputExt NbTopo=%d\n", _Inputs.topologies.Size());
  QDPOLYTRA("ZEOQDPolyMultiBodyTessExt::WriteInputExt _IsCrossFactory=%d\n", _Inputs._IsCrossFactory);
  QDPOLYTRA("ZEOQDPolyMultiBodyTessExt::WriteInputExt _Sag=%g\n", _Inputs.options._InputSAG.value);
  QDPOLYTRA("ZEOQDPolyMultiBodyTessExt::WriteInputExt _AllowInvalidResults=%d\n", _Inputs._AllowInvalidResults);
}

void ZEOQDPolyMultiBodyTessExt::DumpExt(ZEOKVXOutput& out) {
  const ZEOQDPolyTessOptions& options = _Inputs.options;
  ZEOQDPolyDumpTitle(out, DumpWidth, "# ZEOQDPolyMultiBodyTessExt::DumpExt");
  // This is the overload with two arguments, not a recursive call.
  DumpExt(out, 0);
  out << "#  NbTopo = " << _Inputs.topologies.Size() << "\n";
  for (const ZEOIKVXObject* object : _Inputs.topologies) {
    out << "#  Input topo " << ZEOQDPolyNameAndTagInBrackets{object} << "\n";
  }
  out << "#  _IsCrossFactory=" << ZEOQDPolyTrueFalse(_Inputs._IsCrossFactory) << "\n";
  out << "#  _AllowInvalidResults=" << ZEOQDPolyTrueFalse(_Inputs._AllowInvalidResults) << "\n";
  out << (options._JournalType == ZEOKVXJournal::Modification
              ? " JournalType has been specified as ZEOKVXJournal::Modification\n"
              : " JournalType = ZEOKVXJournal::Creation (default value)\n");
  out << "  _Sag = " << options._InputSAG.value
      << (options._InputSAG.isGiven ? "   => Specified as input value\n"
                                    : "   => Default Value set by the operator from "
                                      "ZEOPQDTessParamAccess->GetOptimizedSagValue()\n");
  options.Dump(out);
}

void ZEOQDPolyMultiBodyTessExt::DumpOutputExt(ZEOKVXOutput& out) {
  ZEOQDPolyDumpTitle(out, DumpWidth, "# ZEOQDPolyMultiBodyTessExt::DumpOutputExt");
}

// There are no outputs to compare, since images are queried one by one.

void ZEOQDPolyMultiBodyTessExt::WriteOutputExt(ZEOKVXStream&) {
  QDPOLYTRA("ZEOQDPolyMultiBodyTessExt::WriteOutputExt : NE FAIT RIEN // ZEOKVXOperator::WriteOutput(oStream)\n");
}
// Accepts any input without looking at it. RunOperator itself skips objects that are no topologies
// or have been removed.
int ZEOQDPolyMultiBodyTessExt::CheckInputExt(ZEOKVXOutput& out) {
  out << "ZEOQDPolyMultiBodyTessExt::CheckInputExt : Check topo ?\n";
  return ZEOKVXOperator::CheckOK;
}
int ZEOQDPolyMultiBodyTessExt::CheckOutputExt(ZEOKVXOutput& out) {
  ZEOQDPolyDumpTitle(out, DumpWidth, "ZEOQDPolyMultiBodyTessExt::CheckOutputExt : Pas grand chose a verifier");
  return ZEOKVXOperator::CheckOK;
}
// Reports 1 in every case and leaves the stream unread.
unsigned char ZEOQDPolyMultiBodyTessExt::ValidateOutputExt(ZEOKVXStream&, ZEOKVXOutput& report, int) {
  ZEOQDPolyDumpTitle(report, DumpWidth, "# ZEOQDPolyMultiBodyTessExt::ValidateOutputExt");
  return 1;
}
