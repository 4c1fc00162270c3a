/*
 * Holds the working state of the model editor between two runs. The first call that needs a mesh
 * builds it from the model, and edits then go to that mesh while the calls are recorded for a
 * replay. A run writes the mesh into the output model, which is the edited model itself or, in
 * duplicate mode, a separate one, and then drops the mesh and the recorded calls. One table of
 * field letters and text patterns drives both the record and the dump of each call. Records are
 * read and written by the same functions, so the order of their statements is the format.
 */
#include "ZEOQDPolyORMModelEditorGeoExt.h"

#include "ZEOGeometricObjects/ZEOGeoFactory.h"
#include "ZEOGeometricObjects/ZEOKVXDebug.h"
#include "framework/ZEOQDPolyDump.h"
#include "framework/ZEOQDPolyRecord.h"
#include "framework/ZEOQDPolyVariables.h"
#include "orm/ZEOQDPolyORMUtilities.h"
#include "orm/src/OrmTraces.h"

ZEOQDPolyORMModelEditorGeoExt::ZEOQDPolyORMModelEditorGeoExt(ZEOGeoPolyFactory& factory,
                                                             ZEOSoftwareConfiguration& configuration,
                                                             ZEOKVXOrmModel& model, bool isDuplicating)
    : ZEOQDPolyOperGeoExt(factory, configuration) {
  _Options.factory = factory.GetGeoFactory();
  _Options.model = ZEORef<ZEOKVXOrmModel>::Share(&model);
  _Options.isDuplicating = isDuplicating;
  _Options.topData = ZEOTopData(&configuration);
  const int limit = ZEOQDPolyVariables::OrmModelEditor_SetMaxNbInputsToSave;
  // Switching off the saving of inputs wins over an explicit limit, and a limit of 0 selects one
  // that grows with the model. A model with 1000 nodes and 500 elements then gets 2 * 1500 = 3000.
  // The conversion comes before the sum so that it isn't computed in `int`.
  _NbInputsToSave = ZEOQDPolyVariables::OrmModelEditor_DoNotSaveInputs ? 0
                    : limit != 0                                       ? limit
                                 : 2 * (std::size_t(model.GetNbNodes()) + model.GetNbElements());
}

ZEOQDPolyORMMesh* ZEOQDPolyORMModelEditorGeoExt::GetMesh() {
  if (_Edition.isPrepared) return _Edition.mesh.get();
  ZEOKVXOrmModel& model = GetModel();
  // This failure isn't remembered: `isPrepared` stays false, so a later call tries again once the
  // model is unlocked.
  if (model.IsLocked()) {
    Trace() << "FAILED : trying to initialize a PolyOrmMesh but the OrmModel is locked\n";
    return nullptr;
  }
  // Only an empty list gets this entry, so it always precedes the call that caused the mesh to be
  // made. It is added without regard to the limit.
  if (_Options.inputs.empty()) _Options.inputs.push_back({.type = Input::InitializeOrmMesh});
  // Set before the initialization, so that a failed one isn't repeated by each later call. The
  // mesh then stays null until a run or `Clear` resets the edition.
  _Edition.isPrepared = true;
  _Edition.mesh = ZEOQDPolyORMMesh::Create(model.GetDimension());
  if (_Edition.mesh->InitializeFromOrmModel(model, false, false) < 0) _Edition.mesh.reset();
  return _Edition.mesh.get();
}

ZEOQDPolyORMMesh* ZEOQDPolyORMModelEditorGeoExt::Begin(const Input& input) {
  ZEOQDPolyORMMesh* mesh = GetMesh();
  // Comes after `GetMesh`, which may add the first entry. With a limit of 3, that entry and two
  // calls are kept; further calls are still carried out but not recorded.
  if (_Options.inputs.size() < _NbInputsToSave) _Options.inputs.push_back(input);
  return mesh;
}

// ---------------------------------------------------------------------------------------------------------------------
// The run

int ZEOQDPolyORMModelEditorGeoExt::RunOperator() {
  // The copy is wanted even if no call was made, so the mesh is made here if necessary. Each run
  // gets a new result model, which stays in place without contents from the mesh if there is none.
  if (_Options.isDuplicating) {
    if (!GetMesh()) {
      Trace() << "FAILED to initialize an OrmMesh in a multi-run case.\n";
    }
    _ResultModel.Reset(ZEOKVXOrmModel::Create(static_cast<short>(GetModel().GetDimension())));
  }
  // Without any call there is nothing to write into the model itself.
  HRESULT result = _Edition.isPrepared || _Options.isDuplicating ? E_FAIL : S_OK;
  // If the mesh couldn't be made, the E_FAIL from above remains and the run returns 1. Without any
  // call outside duplicate mode it returns 0 and leaves the model alone.
  if (_Edition.mesh) result = WriteModel(*GetOutputModel());
  if (ZEOQDPolyVariables::ZEOOrmSaveModel != 0) ZEOQDPolyORMSaveModel(*GetOutputModel(), "ResultModel.Model");
  // Must come after the writing, which uses the mesh, the elements to keep and the density setting
  // of this edition.
  _Edition = {};
  _Options.inputs.clear();
  return result < 0 ? 1 : 0;
}

HRESULT ZEOQDPolyORMModelEditorGeoExt::WriteModel(ZEOKVXOrmModel& target) {
  // Needs a mesh, which the caller checks. A null pointer says that no selection was requested; a
  // selection that was requested but is empty is still passed on as a list.
  const auto& kept = _Edition.elementsToKeep;
  return _Edition.mesh->WriteIntoOrmModel(&target, kept ? &*kept : nullptr, _Edition.dropsElementDensities);
}

void ZEOQDPolyORMModelEditorGeoExt::Clear() {
  // Also drops the result model, which a run leaves for the caller. The edited model and the
  // options stay.
  _Edition = {};
  _Options.inputs.clear();
  _ResultModel.Reset();
}

void ZEOQDPolyORMModelEditorGeoExt::DumpExt(ZEOKVXOutput& out) {
  ZEOQDPolyDumpHeading(out, 29, "#     ZEOQDPolyORMModelEditor      ", &GetSoftwareConfiguration());
  out << (_Options.isDuplicating ? "#  Duplicate Mode ACTIVATED.\n" : "#  Duplicate Mode NOT activated.\n");
}

// ---------------------------------------------------------------------------------------------------------------------
// Inputs

void ZEOQDPolyORMModelEditorGeoExt::DescribeRecord(ZEOQDPolyRecord& record) {
  _Options.DescribeRecord(record);
  if (_Options.inputs.size() != _NbInputsToSave) return;
  Trace() << "WARNING : there was too many inputs to save all of them in the replay.\n";
}

void ZEOQDPolyORMModelEditorGeoExt::Options::DescribeRecord(ZEOQDPolyRecord& record) {
  record.Header();
  // The geometry needs separate functions for loading and saving; the calls below serve both
  // directions.
  if (record.IsReading()) {
    factory = ZEOKVXDebug::KVXLoadRootContainer(record.GetStream(), nullptr, 0);
  } else {
    ZEOKVXDebug::ZEOSaveKVXContainer(factory, record.GetStream());
  }
  ZEOQDPolyORMRecordModel(record, model);
  record.Boolean("DuplicateMode", isDuplicating);
  int nbInputs = static_cast<int>(inputs.size());
  record.UnsignedLong("NbInputs", nbInputs);
  // When reading, the count comes from the stream, so it is checked before memory is reserved for
  // it. When writing, the resize below changes nothing.
  record.Require(record.GetStream().IsSoundCount(nbInputs));
  if (!record.IsSound()) return;
  inputs.resize(nbInputs);
  for (Input& input : inputs) input.DescribeRecord(record);
  record.TopData(topData);
}

namespace {

// The fields of each type of input, in the order of the record, and its line in a dump, which may end in two ways.
//   i integer, f float, r real, b flag, l list, o flag and, when it is set, list, p point
// In the line 1 to 3 stand for integers, a to c for flags, f, r and p for values, n for the length of the list.
struct InputType {
  const char *fields, *line;
  // The first flag of a call selects the end. If a row gives only one end, the second takes its
  // value and the flag makes no difference.
  const char *endWithFlag = "", *endWithoutFlag = endWithFlag;
};

constexpr const char* ListOfVolumes = "\n      With a list of $n optimizable volumes.";
// Rows are found by the number of the type, so they must stay in the order of the enum: type 15,
// `SetElementFacetTag`, is the row with "iii". Changing the letters of a row also changes how
// existing records are read.
constexpr InputType Types[] = {
    {"bbb", "ComputeNodesDensity(IgnoreFrozenElements : $a; WeightedMean : $b; KeepDensitiesOnElement : $c)"},
    {"if", "SetNodeDensity($1, $f)"},
    {"ibb", "GetNodeDensity($1, IgnoreFrozenElements : $a; WeightedMean : $b)"},
    {"il", "SetNodeTags($1, ...)"},
    {"i", "GetNeighborsOfNode($1)"},
    {"if", "SetElementDensity($1, $f)"},
    {"i", "GetElementNeighbors($1)"},
    {"ib", "SetElementFrozen($1, $a)"},
    {"", "GetIdxOfHybridElements()"},
    {"", "ConvertHybridElements()"},
    {"", "InitializeOrmMesh()"},
    {"if", "GetElementsAroundIsoValue($f, $1 rings)"},
    {"bl", "KeepOnlyElements($n elements, ", "keep also frozen)", ")"},
    {"bf", "GetInternalElements($f", ", ReverseMode)", ", NOT ReverseMode)"},
    {"l", nullptr},
    {"iii", "SetElementFacetTag($1, $2, $3)"},
    {"iil", "SetElementBarTags($1, $2, $n tags)"},
    {"b", "ComputeSumVolumePonderatedByDensity(oResult", ", ioSumVolumes)", ", NULL)"},
    {"ro", "ComputeVolumeAtIsoValue($r, oResult)", ListOfVolumes, ""},
    {"ro", "ComputeIsoValueForAimedVolume($r, oResult)", ListOfVolumes, ""},
    {"b", "GetSparse(\n", "WeightedMean = TRUE", "WeightedMean = FALSE"},
    {"o", "GetBoundsOfVolume()", ListOfVolumes, ""},
    {"rb", "ComputeAreaWithIsoVal($r", ", aboveIso, oResult)", ", belowIso, oResult)"},
    {"rb", "ComputeIsoValForArea($r", ", aboveIso, oIsoValRes, oAreaReached)", ", belowIso, oIsoValRes, oAreaReached)"},
    {"ip", "SetNodePos($1, $p"},
};

}  // namespace

void ZEOQDPolyORMModelEditorInput::DescribeRecord(ZEOQDPolyRecord& record) {
  record.UnsignedLong("", type);
  // The type is the index into the table, so a value outside it can't be interpreted. Only the
  // type itself has been processed then.
  if (type < 0 || type >= std::ssize(Types)) {
    Trace() << "WARNING : INPUT NOT MANAGED, type : " << type << "\n";
    return;
  }
  // These walk through the arrays as letters are met. "ibb" uses `numbers[0]`, `flags[0]` and
  // `flags[1]`. No row may have more than three integers or three flags.
  int *number = numbers, count = list.Size();
  bool* flag = flags;
  for (const char* field = Types[type].fields; *field; ++field) {
    if (*field == 'i') record.UnsignedLong("", *number++);
    if (*field == 'f') record.Float("", single);
    if (*field == 'r') record.Double("", real);
    if (*field == 'p') record.Point("", point);
    if (*field == 'b' || *field == 'o') {
      // Older records always keep the densities of elements.
      const bool isLater = type == ComputeNodesDensity && flag == flags + 2;
      // The preset comes before the call, so that it holds for records from before version 2,
      // which lack this flag.
      if (isLater && record.IsReading()) *flag = true;
      record.Boolean("", *flag++, isLater ? 2 : 1);
    }
    // `flag` has already moved on, so `flag[-1]` is the flag just recorded. An 'o' that is false
    // has no list after it, not even a length.
    if (*field == 'l' || (*field == 'o' && flag[-1])) {
      record.UnsignedLong("", count);
      record.Require(record.GetStream().IsSoundCount(count));
      if (!record.IsSound()) return;
      list.SetSize(count);
      for (int& value : list) record.UnsignedLong("", value);
    }
  }
}

void ZEOQDPolyORMModelEditorInput::Dump(ZEOKVXOutput& out) const {
  // Has to be handled before the loop below, because the row of this type has no text and its null
  // pointer would be read.
  if (type == SubdivideListOfTetra) {
    out << "WARNING : still a call to SubdivideListOfTetra. This code is deprecated, must be an old replay.\n";
    return;
  }
  if (type < 0 || type >= std::ssize(Types)) {
    out << "WARNING : input type not manage in the dump : " << type << "\n";
    return;
  }
  const InputType& inputType = Types[type];
  out << "   Input : ";
  // Prints the common text first, then the end chosen by the first flag.
  for (const char* part : {inputType.line, flags[0] ? inputType.endWithFlag : inputType.endWithoutFlag}) {
    for (const char* next = part; *next; ++next) {
      if (*next != '$') {
        out << *next;
        continue;
      }
      // Steps over the '$' to the letter or digit that names the value. With 12 and 0.5,
      // "SetNodeDensity($1, $f)" becomes "SetNodeDensity(12, 0.5)".
      ++next;
      if (*next >= '1' && *next <= '3') out << numbers[*next - '1'];
      if (*next >= 'a' && *next <= 'c') out << int(flags[*next - 'a']);
      if (*next == 'f') out << single;
      if (*next == 'r') out << real;
      if (*next == 'p') out << point;
      if (*next == 'n') out << list.Size();
    }
  }
  out << "\n";
}

// ---------------------------------------------------------------------------------------------------------------------
// Outputs

void ZEOQDPolyORMModelEditorGeoExt::WriteOutputExt(ZEOKVXStream& stream) {
  ZEOQDPolyRecord record(stream, GetRecordVersion());
  record.Header();
  // In duplicate mode there is no output model before the first run. The flag tells the reader
  // whether a model follows, so the validation must read in this same order.
  bool hasModel = GetOutputModel() != nullptr;
  record.Boolean("HasOutputModel", hasModel);
  if (hasModel) GetOutputModel()->Write(stream, 1);
}

unsigned char ZEOQDPolyORMModelEditorGeoExt::ValidateOutputExt(ZEOKVXStream& reference, ZEOKVXOutput& report,
                                                               int version) {
  report << "VALIDATING THE OUTPUT\n";
  const ZEOKVXTQBScaleManager unscaled(1.0);
  ZEOQDPolyRecord record(reference, static_cast<short>(version), unscaled);
  record.Header();
  bool hasModel = false, isValid = true;
  record.Boolean("HasOutputModel", hasModel);
  if (hasModel) {
    const ZEORef<ZEOKVXOrmModel> expected(ZEOKVXOrmModel::Create(3));
    // The stored model must be read successfully before it is compared. If the reference has a
    // model but the editor has no output, the result is invalid.
    isValid = expected->Read(reference) == S_OK && GetOutputModel() &&
              ZEOQDPolyORMCompareModels(*GetOutputModel(), *expected, report);
  }
  // `Close` stands first so that it is called even if the models already differ, and its own
  // failure makes the result invalid too.
  isValid = record.Close() && isValid;
  report << (isValid ? "RESULT VALID\n" : "RESULT INVALID\n");
  return isValid;
}
