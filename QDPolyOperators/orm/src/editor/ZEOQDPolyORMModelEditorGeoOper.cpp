#include "public/ZEOQDPolyORMModelEditorGeoOper.h"

#include "ZEOAdvancedMathematics/ZEOMathSparseMxNMatrix.h"
#include "ZEOQDPolyORMModelEditorGeoExt.h"
#include "framework/ZEOQDPolyCreateOperator.h"
#include "framework/ZEOQDPolyLoader.h"
#include "framework/ZEOQDPolyVariables.h"
#include "orm/src/OrmTraces.h"

// How the editor is made and loaded. Its calls stand in …Nodes, …Elements, …Selections and …Measures.

using Input = ZEOQDPolyORMModelEditorInput;

ZEO_POLY_GEO_OPERATOR_SOURCE(ZEOQDPolyORMModelEditorGeoOper)

int ZEOQDPolyORMModelEditorGeoOper::GetModelDimension() { return GetExtension().GetModel().GetDimension(); }
unsigned char ZEOQDPolyORMModelEditorGeoOper::DoElementsHaveDensities() {
  return GetExtension().GetModel().HasElementDensities();
}
ZEOKVXOrmModel* ZEOQDPolyORMModelEditorGeoOper::GetOrmModelResult() {
  return ZEORef<ZEOKVXOrmModel>::Share(GetExtension().GetResultModel()).Detach();
}

ZEOQDPolyORMModelEditorGeoOper* ZEOCreatePolyORMModelEditorGeoOper(ZEOGeoFactory* factory,
                                                                   ZEOSoftwareConfiguration* configuration,
                                                                   ZEOKVXOrmModel* model, unsigned char duplicate) {
  if (!model) return nullptr;
  return ZEOQDPolyCreateGeoOperator<ZEOQDPolyORMModelEditorGeoOper>(factory, configuration, *model, duplicate != 0);
}

ZEOPolyhedralORMModelEditor* ZEOCreatePolyhedralORMModelEditor(ZEOGeoFactory* factory,
                                                               ZEOSoftwareConfiguration* configuration,
                                                               ZEOKVXOrmModel* model, unsigned char duplicate) {
  return ZEOCreatePolyORMModelEditorGeoOper(factory, configuration, model, duplicate);
}

namespace {

// Repeats a recorded call. What it answers is of no interest.
void Replay(const Input& input, ZEOPolyhedralORMModelEditor& editor) {
  const int* numbers = input.numbers;
  const bool* flags = input.flags;
  double a = 0.0, b = 0.0;
  float density = 0.0f;
  ZEORawCollint ids;
  switch (input.type) {
    case Input::ComputeNodesDensity:
      editor.ComputeNodesDensity(flags[0], flags[1], flags[2]);
      break;
    case Input::SetNodeDensity:
      editor.SetNodeDensity(numbers[0], input.single);
      break;
    case Input::GetNodeDensity:
      editor.GetNodeDensity(numbers[0], density, flags[0], flags[1]);
      break;
    case Input::SetNodeTags:
      editor.SetNodeTags(numbers[0], input.list);
      break;
    case Input::GetNeighborsOfNode:
      editor.GetNeighborsOfNode(numbers[0], ids);
      break;
    case Input::SetElementDensity:
      editor.SetElementDensity(numbers[0], input.single);
      break;
    case Input::GetElementNeighbors:
      editor.GetElementNeighbors(numbers[0], ids);
      break;
    case Input::SetElementFrozen:
      editor.SetElementFrozen(numbers[0], flags[0]);
      break;
    case Input::GetIdxOfHybridElements:
      editor.GetIdxOfHybridElements(ids);
      break;
    case Input::ConvertHybridElements:
      editor.ConvertHybridElements();
      break;
    case Input::InitializeOrmMesh:
      editor.GetNodeTags(1, ids);  // Any call that needs the mesh.
      break;
    case Input::GetElementsAroundIsoValue:
      editor.GetElementsAroundIsoValue(input.single, numbers[0], ids);
      break;
    case Input::KeepOnlyElements:
      editor.KeepOnlyElements(input.list, flags[0]);
      break;
    case Input::GetInternalElements:
      editor.GetInternalElements(input.single, flags[0], ids);
      break;
    case Input::SubdivideListOfTetra:
      break;
    case Input::SetElementFacetTag:
      editor.SetElementFacetTag(numbers[0], numbers[1], numbers[2]);
      break;
    case Input::SetElementBarTags:
      editor.SetElementBarTags(numbers[0], numbers[1], input.list);
      break;
    case Input::ComputeSumVolumePonderatedByDensity:
      editor.ComputeSumVolumePonderatedByDensity(a, flags[0] ? &b : nullptr);
      break;
    case Input::ComputeVolumeAtIsoValue:
      flags[0] ? editor.ComputeVolumeAtIsoValue(input.real, a, input.list)
               : editor.ComputeVolumeAtIsoValue(input.real, a);
      break;
    case Input::ComputeIsoValueForAimedVolume:
      flags[0] ? editor.ComputeIsoValueForAimedVolume(input.real, a, b, input.list)
               : editor.ComputeIsoValueForAimedVolume(input.real, a, b);
      break;
    case Input::GetSparseMatrixForNodesDen: {
      ZEOMathSparseMxNMatrix* matrix = nullptr;
      editor.GetSparseMatrixForNodesDen(matrix, ids, flags[0]);
      delete matrix;
      break;
    }
    case Input::GetLowerAndUpperBoundOfVolume:
      flags[0] ? editor.GetLowerAndUpperBoundOfVolume(a, b, input.list) : editor.GetLowerAndUpperBoundOfVolume(a, b);
      break;
    case Input::ComputeAreaAtIsoValue:
      editor.ComputeAreaAtIsoValue(input.real, flags[0], a);
      break;
    case Input::ComputeIsoValueForAimedArea:
      editor.ComputeIsoValueForAimedArea(input.real, flags[0], a, b);
      break;
    case Input::SetNodePosition:
      editor.SetNodePosition(numbers[0], input.point);
      break;
    default:
      Trace() << "WARNING : INPUT NOT MANAGED in ZEOLoad, type : " << input.type << "\n";
  }
}

}  // namespace

// Replays are never scaled: outputs must be the same to the last bit.
extern "C" ZEO_OPERATORS_API ZEOKVXOperator* ZEOLoadPolyORMModelEditor(ZEOKVXStream& stream, short, short version) {
  const ZEOKVXTQBScaleManager unscaled(1.0);
  ZEOQDPolyRecord record(stream, version, unscaled);
  ZEOQDPolyORMModelEditorGeoExt::Options options;
  record.Require(version == 1 || version == 2);
  options.DescribeRecord(record);
  if (!record.Close()) return nullptr;
  ZEOQDPolyORMModelEditorGeoOper* loaded = ZEOCreatePolyORMModelEditorGeoOper(
      options.factory, options.topData.GetSoftwareConfiguration(), options.model.Get(), options.isDuplicating);
  for (const Input& input : options.inputs) {
    if (!loaded) break;
    Replay(input, *loaded);
    if (ZEOQDPolyVariables::OrmModelEditor_DisplayInputs) input.Dump(Trace());
  }
  return loaded;
}
