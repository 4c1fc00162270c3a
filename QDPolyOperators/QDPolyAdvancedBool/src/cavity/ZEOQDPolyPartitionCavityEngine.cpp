/*
 * Leads one extraction from the partition to the result, and holds the helpers that name, trace
 * and save bodies for debugging. Run calls Compute, which makes the partition toolkit, analyses
 * the operands, classifies the partition's volumes and composes the result; the steps pass their
 * findings on in members, so their order matters. A result that came out without an error is then
 * cleaned and, on request, diagnosed. Bodies captured on the way gather in `_DebugObjects` and are
 * saved at the end of Run.
 */
#include "ZEOQDPolyPartitionCavityEngine.h"

#include "QDPolyBodyServices/ZEOQDPolyBodyDebugUtilities.h"
#include "ZEOGeometricObjects/ZEOKVXDebug.h"
#include "ZEOMathStream/ZEOKVXOutput.h"
#include "ZEOMathematics/ZEOMathBox.h"
#include "ZEOMathematics/ZEOMathDebug.h"
#include "ZEOQDModelInterfaces/ZEOTopology.h"
#include "ZEOQDPolyCavityExtractTopExt.h"
#include "ZEOTopologicalObjects/ZEOTopTools.h"

// The owner and the list of bodies are kept as references, so both must outlive the engine.
ZEOQDPolyPartitionCavityEngine::ZEOQDPolyPartitionCavityEngine(const ZEOQDPolyCavityExtractTopExt& owner,
                                                               const ZEOListPtrZEOBody& containersAndLids,
                                                               ZEOGeoPolyFactory& factory, ZEOBody& partition,
                                                               ZEOSoftwareConfiguration* configuration)
    : ZEOQDPolyBodyBasicEngine(factory, partition, configuration),
      _Owner(owner),
      _ContainersAndLids(containersAndLids) {}

ZEOQDPolyPartitionCavityEngine::~ZEOQDPolyPartitionCavityEngine() = default;

void ZEOQDPolyPartitionCavityEngine::SetContainerVolumesToKeep(const ZEOListPtrZEOVolume& volumes,
                                                               const ZEORawCollint& priorities,
                                                               unsigned char containersWithoutCavities) {
  _Containers.Set(volumes, priorities);
  _ContainersWithoutCavities = containersWithoutCavities != 0;
}

HRESULT ZEOQDPolyPartitionCavityEngine::Run(ZEOKVXJournalList* journal, ZEOBody*& result) {
  HRESULT code = Compute(journal, result);
  // S_FALSE is positive and passes, so the code of the cleaning replaces it. After E_FAIL the
  // result stays as composed, neither cleaned nor diagnosed, but still goes to the caller.
  if (code >= 0 && result) code = _Owner.CleanResult(*result);
  if (code >= 0 && result && _GeoDiagnosis) CheckGeometryQualityDeviation(*result);
  if (code >= 0 && result && _TopoDiagnosis) CheckFullAndNonManifoldEdges(*result);
  // Doesn't depend on the code, so that the bodies of failed runs can be looked at as well.
  if (_StreamDir && _DebugObjects.Size() > 0) StreamBodies(_DebugObjects, _StreamDir, _RunIndex);
  return code;
}

HRESULT ZEOQDPolyPartitionCavityEngine::Compute(ZEOKVXJournalList* journal, ZEOBody*& result) {
  // Set first, so that the early return below leaves no stale pointer with the caller.
  result = nullptr;
  _Kit.reset(ZEOCreateVolumePartitionBodyToolKit(&GetInputBody(), _Configuration.Get()));
  if (!_Kit) return S_FALSE;  // nothing is enclosed

  for (ZEOBody* body : _ContainersAndLids) {
    // The list may hold null entries, which Capture passes over too.
    if (body) ZEOBodyPutName(body, ZEOTopTools::IsAKVXExactTopology(body) ? "CX_InputBody" : "PH_InputBody");
    Capture(body);
  }
  PutNameAndColor(&GetInputBody(), IsOnHealingRoad() ? "PH_HealingVolumePartition" : "PH_PWFullVolumePartition",
                  {14, 13, 15});
  AnalyzeOperandBodies();
  Capture(&GetInputBody());
  ClassifyPartitionVolumes();
  // Dangling lids are only traced here and don't stop the composition.
  if (_DanglingLids.Size() + _CavitiesWithDanglingLids.Size() > 0) {
    ZEOKVXOutput::GetOut() << " PolyCavityExtract WARNING after PreciseWrap computation : Nb dangling lids = "
                           << _DanglingLids.Size()
                           << ", Nb cavities with dangling lids = " << _CavitiesWithDanglingLids.Size() << "\n";
  }
  return ComposeResultBody(journal, result);
}

// The lists are final only after Run, which drops faces that aren't in the result; the kind at a
// rank belongs to the face at that rank.
void ZEOQDPolyPartitionCavityEngine::GetOutputListOfAdditionalFaces(ZEOListPtrZEOFace& faces,
                                                                    ZEORawCollint& kinds) const {
  faces = _OutputAdditionalFaces;
  kinds = _OutputAdditionalKinds;
}

HRESULT ZEOQDPolyPartitionCavityEngine::GetImagesOfContainerVolumeToKeep(ZEOVolume* volume, ZEOListPtrZEOVolume& images,
                                                                         ZEOListValZEOBoolean& gapFilled,
                                                                         unsigned char& partial) const {
  return _Containers.GetResults(volume, images, gapFilled, partial);
}

// Bodies for debugging

void ZEOQDPolyPartitionCavityEngine::PutNameAndColor(ZEOBody* body, const char* name, Color color) {
  // Null is accepted, so that callers needn't test whether a body could be built.
  if (!body) return;
  ZEOBodyPutName(body, name);
  ZEOKVXDebug::PutColor(body, color.red, color.green, color.blue);
}

void ZEOQDPolyPartitionCavityEngine::Capture(ZEOBody* body) {
  if (body && _StreamDir) _DebugObjects.Append(body);
}

void ZEOQDPolyPartitionCavityEngine::TraceDropped(const ZEOCell& volume, const char* reason) {
  // Leaves before the box is computed, so that a run without debugging doesn't pay for the trace.
  if (!ZEOKVXDebugAvailable()) return;
  ZEOMathBox box;
  ZEOMathPoint centre;
  volume.GetBoundingBox(box);
  box.GetBoxCenter(centre);
  ZEOKVXOutput::GetOut() << "No cavity around " << centre << ": " << reason << "\n";
}

void ZEOQDPolyPartitionCavityEngine::TraceCells(const char* name, const ZEOListPtrZEOFace& faces, Color color) {
  // The number of faces is written even if no bodies are saved.
  ZEOKVXOutput::GetOut() << " PolyCavityExtract - " << name << " contains " << faces.Size() << " faces\n";
  CaptureCells(ZEOListPtrZEOCell(faces), name, color);
}

void ZEOQDPolyPartitionCavityEngine::CaptureCells(const ZEOListPtrZEOCell& cells, const char* name, Color color) {
  if (!_StreamDir || cells.Size() == 0) return;
  ZEOBody* body = _Created.Add(_ToolKit.CreateBodyFromListOfCells(cells));
  PutNameAndColor(body, name, color);
  Capture(body);
}

void ZEOQDPolyPartitionCavityEngine::StreamBodies(const ZEOListPtrZEOIKVXObject& objects, const char* folder,
                                                  int index) {
  constexpr ZEOQDPolyBodyDebugUtilities::Run run = {"ZEOQDPolyPartitionCavityEngine::StreamBodies", "iStreamDir",
                                                    "Save_PolyCavityExtract"};
  // A single captured body is saved under the name for results, several under the one for all
  // bodies.
  ZEOQDPolyBodyDebugUtilities::SaveRun(run, objects, folder, objects.Size() == 1 ? "_ResultBody_" : "_AllBodies_",
                                       index);
}
