/*
 * Gives callers access to the multi-body tessellation in three ways. The operator passes its
 * settings and topologies on to its extension, which does the work. The bridge offers a smaller
 * set of the same calls through the kernel's interface. The load function rebuilds an operator
 * from a recorded stream. Topologies and settings must be in place before the run, and images are
 * read after it.
 */
#include "public/ZEOQDPolyMultiBodyTessOper.h"

#include "ZEOQDOperatorsInterfaces/ZEOKVXConvertMultiBodyToPoly.h"
#include "ZEOQDPolyObjects/ZEOQDPolyTrace.h"
#include "conversion/ZEOQDPolyMultiBodyTessExt.h"
#include "framework/ZEOQDPolyCreateOperator.h"
#include "framework/ZEOQDPolyLoader.h"

ZEO_POLY_GEO_OPERATOR_SOURCE(ZEOQDPolyMultiBodyTessOper)

void ZEOQDPolyMultiBodyTessOper::AddTopology(ZEOIKVXObject& topology) { GetExtension().AddTopology(topology); }
// Null entries are skipped, since AddTopology takes a reference. Going through AddTopology also
// keeps the cross-factory flag up to date.
void ZEOQDPolyMultiBodyTessOper::AddTopologyList(ZEOListPtrZEOIKVXObject& topologies) {
  for (ZEOIKVXObject* topology : topologies) {
    if (topology) AddTopology(*topology);
  }
}
void ZEOQDPolyMultiBodyTessOper::ClearTopologyList() { GetExtension().ClearTopologyList(); }
ZEOIKVXObject* ZEOQDPolyMultiBodyTessOper::ReadImage(ZEOIKVXObject* source) { return GetExtension().ReadImage(source); }

void ZEOQDPolyMultiBodyTessOper::AllowInvalidResults(unsigned char allow) {
  GetExtension().GetInputs()._AllowInvalidResults = allow;
}
// Sag, step and angle go through Set because each of them has an isGiven flag beside its value,
// and the record stores both.
void ZEOQDPolyMultiBodyTessOper::SetSag(double sag) { GetExtension().GetInputs().options._InputSAG.Set(sag); }
void ZEOQDPolyMultiBodyTessOper::SetMaxStep(double maxStep) {
  GetExtension().GetInputs().options._MaxStep.Set(maxStep);
}
void ZEOQDPolyMultiBodyTessOper::SetMaxAngle(double maxAngle) {
  GetExtension().GetInputs().options._MaxAngle.Set(maxAngle);
}
void ZEOQDPolyMultiBodyTessOper::SetJournalType(ZEOKVXJournal::Type type) {
  GetExtension().GetInputs().options._JournalType = type;
}
// Like the other options, this reaches the body tessellations when ConvertBodyToPoly copies the
// options, so a change after the run has no effect on existing images.
void ZEOQDPolyMultiBodyTessOper::SetLevelOfReferenceToExactSurfaces(int level) {
  GetExtension().GetInputs().options._ExactSurfRefLevel = level;
}
void ZEOQDPolyMultiBodyTessOper::SetLevelOfReferenceToExactCurves(int level) {
  GetExtension().GetInputs().options._ExactCurveRefLevel = level;
}
void ZEOQDPolyMultiBodyTessOper::EnableVertexNormalsLayer(unsigned char enable) {
  GetExtension().GetInputs().options._EnabledVertexNormals = enable;
}
void ZEOQDPolyMultiBodyTessOper::EnableVertexTangentsLayer(unsigned char enable) {
  GetExtension().GetInputs().options._EnabledVertexTangents = enable;
}

// With a nonzero value, the bodies created around cells and domains stay after the run, together
// with their images.
void ZEOQDPolyMultiBodyTessOper::KeepTemporaryTopology(unsigned char keep) {
  GetExtension().KeepTemporaryTopology(keep);
}
void ZEOQDPolyMultiBodyTessOper::SetOriginalBeforeCrossFactory(ZEOGeoFactory* factory) {
  GetExtension().GetCrossFactory().SetOriginalBeforeCrossFactory(factory);
}
void ZEOQDPolyMultiBodyTessOper::SetFactoryToClose(ZEOGeoFactory* factory) {
  GetExtension().GetCrossFactory().SetFactoryToClose(factory);
}

ZEOQDPolyMultiBodyTessOper* ZEOCreatePolyMultiBodyTessOper(ZEOGeoFactory* factory,
                                                           ZEOSoftwareConfiguration* configuration) {
  return ZEOQDPolyCreateGeoOperator<ZEOQDPolyMultiBodyTessOper>(factory, configuration);
}

namespace {

// The operator behind the kernel's interface. Copies share it.
class ZEOQDPolyMultiBodyTessBridge : public ZEOKVXConvertMultiBodyToPoly {
 public:
  // Takes ownership of the operator, which is deleted with the last copy of the bridge.
  explicit ZEOQDPolyMultiBodyTessBridge(ZEOQDPolyMultiBodyTessOper* created) : _Operator(created) {}

  int ConvertTopologies() override { return _Operator->Run(); }
  void AddTopology(ZEOIKVXObject& topology) override { _Operator->AddTopology(topology); }
  void AddTopologyList(ZEOListPtrZEOIKVXObject& topologies) override { _Operator->AddTopologyList(topologies); }
  void ClearTopologyList() override { _Operator->ClearTopologyList(); }
  void SetSag(double sag) override { _Operator->SetSag(sag); }
  void AllowInvalidResults(unsigned char allow) override { _Operator->AllowInvalidResults(allow); }
  ZEOIKVXObject* ReadImage(ZEOIKVXObject* source) override { return _Operator->ReadImage(source); }

 private:
  std::shared_ptr<ZEOQDPolyMultiBodyTessOper> _Operator;
};

}  // namespace

// The caller owns the returned bridge, and through it the operator. The result is null if no
// operator could be created.
ZEOKVXConvertMultiBodyToPoly* ZEOCreateConvertMultiBodyToPolyBridge(ZEOGeoFactory* factory,
                                                                    ZEOSoftwareConfiguration* configuration) {
  ZEOQDPolyMultiBodyTessOper* created = ZEOCreatePolyMultiBodyTessOper(factory, configuration);
  return created ? new ZEOQDPolyMultiBodyTessBridge(created) : nullptr;
}

extern "C" ZEO_OPERATORS_API ZEOKVXOperator* ZEOLoadPolyMultiBodyTessOper(ZEOKVXStream& stream, short level,
                                                                          short version) {
  ZEOQDPolyGeoLoader loader(stream, level, version, 2);
  // The inputs are read into a local object first, because the factory and configuration needed to
  // create the operator depend on them.
  ZEOQDPolyMultiBodyTessExt::Inputs inputs;
  if (!loader.ReadFields(inputs)) return nullptr;
  QDPOLYTRA("ZEOLoadPolyMultiBodyTessOper : TopoList unstreamed %d elements\n", inputs.topologies.Size());
  QDPOLYTRA("ZEOLoadPolyMultiBodyTessOper : IsCrossFactory %d\n", inputs._IsCrossFactory);
  QDPOLYTRA("ZEOLoadPolyMultiBodyTessOper : Sag %g\n", inputs.options._InputSAG.value);
  QDPOLYTRA("ZEOLoadPolyMultiBodyTessOper : AllowInvalidResults %d\n", inputs._AllowInvalidResults);
  // Replaces each entry of the list in place, hence the reference to the pointer. A single null
  // among the results abandons the whole load.
  for (ZEOIKVXObject*& topology : inputs.topologies) topology = loader.GetScaled(topology);
  if (inputs.topologies.Locate(nullptr)) return nullptr;
  ZEOGeoFactory* original = loader.GetFactory();
  if (!original) return nullptr;

  // For a cross-factory record, the operator gets a new factory modelled on the original one,
  // while the loaded topologies stay where they are. Input and result are then in different
  // factories again, as they were when recorded.
  ZEOGeoFactory* factory = inputs._IsCrossFactory ? ZEOQDPolyCrossFactory::CreateLike(*original) : original;
  ZEOQDPolyMultiBodyTessOper* loaded =
      ZEOCreatePolyMultiBodyTessOper(factory, inputs.topData.GetSoftwareConfiguration());
  if (inputs._IsCrossFactory) {
    loaded->SetOriginalBeforeCrossFactory(original);
    loaded->SetFactoryToClose(factory);
  }
  loaded->KeepTemporaryTopology(1);
  // Replaces all inputs at once, including the recorded cross-factory flag, which is therefore not
  // worked out again by AddTopology. The setting to keep temporary topology is held outside Inputs
  // and survives this assignment.
  static_cast<ZEOQDPolyMultiBodyTessExt&>(loaded->GetPolyOperExtension()).GetInputs() = inputs;
  return loader.Finish(loaded);
}
