/*
 * Creates the editor operator for a model and rebuilds one from a stream. Loading reads the record
 * into an options object, creates the operator with the same function that callers use, and then
 * sends the recorded inputs one by one through the editor's own methods. The order of the inputs
 * must stay as recorded, because the calls share one edited mesh and later ones work on what
 * earlier ones left. The values that replayed calls return are thrown away; only their effect on
 * the editor counts.
 */
#include "public/ZEOQDPolyORMModelEditorGeoOper.h"

#include "ZEOAdvancedMathematics/ZEOMathSparseMxNMatrix.h"
#include "ZEOQDPolyORMModelEditorGeoExt.h"
#include "framework/ZEOQDPolyCreateOperator.h"
#include "framework/ZEOQDPolyLoader.h"
#include "framework/ZEOQDPolyVariables.h"
#include "orm/src/OrmTraces.h"

// Creates and loads the editor. Its calls are in …Nodes, …Elements, …Selections and …Measures.

using Input = ZEOQDPolyORMModelEditorInput;

ZEO_POLY_GEO_OPERATOR_SOURCE(ZEOQDPolyORMModelEditorGeoOper)

int ZEOQDPolyORMModelEditorGeoOper::GetModelDimension() { return GetExtension().GetModel().GetDimension(); }
// Asks the model and not the edited mesh, which has a flag of its own for this.
unsigned char ZEOQDPolyORMModelEditorGeoOper::DoElementsHaveDensities() {
  return GetExtension().GetModel().HasElementDensities();
}
// Detach takes the pointer out of the temporary reference, so that the end of the statement
// doesn't drop the reference the caller receives.
ZEOKVXOrmModel* ZEOQDPolyORMModelEditorGeoOper::GetOrmModelResult() {
  return ZEORef<ZEOKVXOrmModel>::Share(GetExtension().GetResultModel()).Detach();
}

ZEOQDPolyORMModelEditorGeoOper* ZEOCreatePolyORMModelEditorGeoOper(ZEOGeoFactory* factory,
                                                                   ZEOSoftwareConfiguration* configuration,
                                                                   ZEOKVXOrmModel* model, unsigned char duplicate) {
  // The model is dereferenced in the next statement, so a missing one has to end here with a null
  // result.
  if (!model) return nullptr;
  return ZEOQDPolyCreateGeoOperator<ZEOQDPolyORMModelEditorGeoOper>(factory, configuration, *model, duplicate != 0);
}

ZEOPolyhedralORMModelEditor* ZEOCreatePolyhedralORMModelEditor(ZEOGeoFactory* factory,
                                                               ZEOSoftwareConfiguration* configuration,
                                                               ZEOKVXOrmModel* model, unsigned char duplicate) {
  return ZEOCreatePolyORMModelEditorGeoOper(factory, configuration, model, duplicate);
}

namespace {

// Repeats a recorded call.
HRESULT Replay(const Input& input, ZEOPolyhedralORMModelEditor& editor) {
  // Each case must read the slots in the order in which its call filled them. ComputeNodesDensity,
  // for example, records ignoreFrozen, weighted and keepElementDensities as flags 0, 1 and 2.
  const int* numbers = input.numbers;
  const bool* flags = input.flags;
  double a = 0.0, b = 0.0;
  float density = 0.0f;
  ZEORawCollint ids;
  switch (input.type) {
    case Input::ComputeNodesDensity:
      return editor.ComputeNodesDensity(flags[0], flags[1], flags[2]);
    case Input::SetNodeDensity:
      return editor.SetNodeDensity(numbers[0], input.single);
    case Input::GetNodeDensity:
      return editor.GetNodeDensity(numbers[0], density, flags[0], flags[1]);
    case Input::SetNodeTags:
      return editor.SetNodeTags(numbers[0], input.list);
    case Input::GetNeighborsOfNode:
      return editor.GetNeighborsOfNode(numbers[0], ids);
    case Input::SetElementDensity:
      return editor.SetElementDensity(numbers[0], input.single);
    case Input::GetElementNeighbors:
      return editor.GetElementNeighbors(numbers[0], ids);
    case Input::SetElementFrozen:
      return editor.SetElementFrozen(numbers[0], flags[0]);
    case Input::GetIdxOfHybridElements:
      return editor.GetIdxOfHybridElements(ids);
    case Input::ConvertHybridElements:
      return editor.ConvertHybridElements();
    case Input::InitializeOrmMesh:
      return editor.GetNodeTags(1, ids);  // stands for any call that needs the mesh
    case Input::GetElementsAroundIsoValue:
      return editor.GetElementsAroundIsoValue(input.single, numbers[0], ids);
    case Input::KeepOnlyElements:
      return editor.KeepOnlyElements(input.list, flags[0]);
    case Input::GetInternalElements:
      return editor.GetInternalElements(input.single, flags[0], ids);
    case Input::SubdivideListOfTetra:
      return S_OK;
    case Input::SetElementFacetTag:
      return editor.SetElementFacetTag(numbers[0], numbers[1], numbers[2]);
    case Input::SetElementBarTags:
      return editor.SetElementBarTags(numbers[0], numbers[1], input.list);
    case Input::ComputeSumVolumePonderatedByDensity:
      // The flag says whether the caller wanted the second sum, so the replay takes the same path.
      return editor.ComputeSumVolumePonderatedByDensity(a, flags[0] ? &b : nullptr);
    // Here and in the other volume cases, the flag tells a given list from none. The list alone
    // can't, since an empty list is a valid one and makes all elements with a tag other than 0
    // count as full.
    case Input::ComputeVolumeAtIsoValue:
      return flags[0] ? editor.ComputeVolumeAtIsoValue(input.real, a, input.list)
                      : editor.ComputeVolumeAtIsoValue(input.real, a);
    case Input::ComputeIsoValueForAimedVolume:
      return flags[0] ? editor.ComputeIsoValueForAimedVolume(input.real, a, b, input.list)
                      : editor.ComputeIsoValueForAimedVolume(input.real, a, b);
    case Input::GetSparseMatrixForNodesDen: {
      // The call hands the matrix over to its caller, so the replay has to delete it. After a
      // failure the pointer is null and the delete does nothing.
      ZEOMathSparseMxNMatrix* matrix = nullptr;
      const HRESULT code = editor.GetSparseMatrixForNodesDen(matrix, ids, flags[0]);
      delete matrix;
      return code;
    }
    case Input::GetLowerAndUpperBoundOfVolume:
      return flags[0] ? editor.GetLowerAndUpperBoundOfVolume(a, b, input.list)
                      : editor.GetLowerAndUpperBoundOfVolume(a, b);
    case Input::ComputeAreaAtIsoValue:
      return editor.ComputeAreaAtIsoValue(input.real, flags[0], a);
    case Input::ComputeIsoValueForAimedArea:
      return editor.ComputeIsoValueForAimedArea(input.real, flags[0], a, b);
    case Input::SetNodePosition:
      return editor.SetNodePosition(numbers[0], input.point);
    default:
      Trace() << "WARNING : INPUT NOT MANAGED in ZEOLoad, type : " << input.type << "\n";
      return E_FAIL;
  }
}

}  // namespace

// Replays are never scaled, as their output must be the same to the last bit.
extern "C" ZEO_OPERATORS_API ZEOKVXOperator* ZEOLoadPolyORMModelEditor(ZEOKVXStream& stream, short, short version) {
  const ZEOKVXTQBScaleManager unscaled(1.0);
  ZEOQDPolyRecord record(stream, version, unscaled);
  ZEOQDPolyORMModelEditorGeoExt::Options options;
  // Require's outcome isn't looked at here. Close gives the verdict on the whole record, and the
  // options are used only after it.
  record.Require(version == 1 || version == 2);
  options.DescribeRecord(record);
  // Nothing has been created yet, so there is nothing to clean up.
  if (!record.Close()) return nullptr;
  ZEOQDPolyORMModelEditorGeoOper* loaded = ZEOCreatePolyORMModelEditorGeoOper(
      options.factory, options.topData.GetSoftwareConfiguration(), options.model.Get(), options.isDuplicating);
  for (const Input& input : options.inputs) {
    // The operator is null if, for instance, the record held no model.
    if (!loaded) break;
    // The result is ignored on purpose of the loop: inputs are recorded before their arguments are
    // checked, so a call that failed then fails again now and mustn't stop those after it.
    Replay(input, *loaded);
    if (ZEOQDPolyVariables::OrmModelEditor_DisplayInputs) input.Dump(Trace());
  }
  return loaded;
}
