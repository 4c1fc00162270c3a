// Checks, dumps and records of the tessellation.

#include "PolyTessBodyBuilder.h"
#include "ZEOGeometricObjects/ZEOGeoFactory.h"
#include "ZEOMathStream/ZEOKVXOutput.h"
#include "ZEOQDModelInterfaces/ZEOTopology.h"
#include "ZEOQDOperatorsInterfaces/ZEOQDPolyGeoDiagnosisOper.h"
#include "ZEOQDPolyObjects/ZEOQDPolyTrace.h"
#include "ZEOQDPolyObjects/ZEOQDPolyVars.h"
#include "ZEOQDPolyTessBodyTopExt.h"
#include "ZEOQDPolyUtilities/ZEOQDPolyDebugTools.h"
#include "ZEOTopologicalObjects/ZEOKVXTQBScaleManager.h"
#include "ZEOTopologicalObjects/ZEOTopJournalTools.h"
#include "ZEOTopologicalObjects/ZEOTopOperator.h"
#include "conversion/ZEOQDPolyTessBodyDriver.h"
#include "framework/ZEOQDPolyDump.h"
#include "framework/ZEOQDPolyRecord.h"
#include "framework/ZEOQDPolyVariables.h"

namespace {

// The order must follow the enumerators RebuiltVolumes, Synchronised and Healed, because the loops
// below use one index for this table and for _chk_array. A new enumerator before NbChanges needs
// its name here at the same place, or those loops read past the end. The names also serve as field
// names in the output record.
constexpr const char* ChangeNames[] = {"_chk_volumes", "_chk_synchro", "_chk_healing"};

void TraceSpecFace(const char* label, const ZEOFace* face) {
  if (face) QDPOLYTRA("%s SpecFaces %s(T%u)\n", label, face->GetTypeName(), face->GetTag());
}

// Writes the highest dimension, and whether all domains have it.
ZEOUnicodeString GetDimHomHet(short dimension, bool isHomogeneous) {
  // Dimension 3 gives "3HOM" if all domains have it and "3HET" otherwise. CompareTopology compares
  // these strings, so a change of either the dimension or the homogeneity counts as a mismatch.
  return ZEOUnicodeString::Format("%d%s", dimension, isHomogeneous ? "HOM" : "HET");
}

// What a body is made of.
struct ShapeSummary {
  // The counts have no initialiser, so the two loops over the categories must together cover all
  // six indices.
  explicit ShapeSummary(const ZEOBody& body) {
    short dimension = -1;
    unsigned char isHomogeneous = 0;
    ZEOListPtrZEOCell nonManifold, cells;
    body.GetHighestDimension(dimension, isHomogeneous, nullptr, &nonManifold);
    kind = GetDimHomHet(dimension, isHomogeneous);
    // The dimension of the cell is the index, 0 for a vertex and 1 for an edge. The array has room
    // for these two dimensions only.
    for (const ZEOCell* cell : nonManifold) ++nbNonManifold[cell->GetDimension()];

    ZEOListPtrZEODomain domains;
    // Categories run from high to low dimension: index 0 asks for domains of dimension 3 and index
    // 1 for those of dimension 2.
    for (const int i : {0, 1}) {
      body.GetDomains(domains, 3 - i);
      Count(i, domains);
    }
    // Here 5 - i turns index 2 into dimension 3, the volumes, and index 5 into dimension 0, the
    // vertices.
    for (const int i : {2, 3, 4, 5}) {
      body.GetCells(cells, 5 - i);
      Count(i, cells);
    }
  }

  template <class List>
  void Count(int category, const List& list) {
    counts[category] = list.Size();
    // These lists count from 1, so this is the first element. An empty list must not be indexed,
    // and leaves the name null. One element stands for the whole category.
    if (list.Size() > 0) names[category] = list[1]->GetTypeName();
  }

  // Numbers and type names of lumps, shells, volumes, faces, edges and vertices. The name is null if there are none.
  int counts[6];
  const char* names[6] = {};
  int nbNonManifold[2] = {};  // vertices and edges
  ZEOUnicodeString kind;
};

}  // namespace

// ---------------------------------------------------------------------------------------------------------------------
// Inputs and outputs

void ZEOQDPolyTessBodyTopExt::RequireDefinitionOfInputAndOutputObjects() {
  constexpr const char* Label = "ZEOQDPolyTessBodyTopExt::RequireDefinitionOfInputAndOutputObjects";
  AddInputBody(&_InputBody, ZEOReadInput);
  // The record keeps just the number of faces of each group, while the faces go in as inputs,
  // group after group. DescribeSpecFaces relies on this order to cut the row into groups again.
  for (const SpecFaces& group : _SpecFaceGroups) {
    for (const ZEOFace* face : group.faces) TraceSpecFace(Label, face);
    AddInputObjects(ZEOListPtrZEOIKVXObject(group.faces), ZEOFurtherInput);
  }
}

void ZEOQDPolyTessBodyTopExt::OptionalDefinitionOfInputs(ZEOListPtrZEOIKVXObject& objects) {
  objects.Append(&_InputBody);
}
void ZEOQDPolyTessBodyTopExt::OptionalDefinitionOfOutputs(ZEOListPtrZEOIKVXObject& objects) {
  // Before a run, or after one that produced nothing, there is no result to list.
  if (GetResult()) objects.Append(GetResult());
}

// One description serves both directions: the record calls take the members by reference, and
// either write them or overwrite them with what they read.
void ZEOQDPolyTessBodyTopExt::DescribeRecord(ZEOQDPolyRecord& record) {
  if (!record.IsReading()) QDPOLYTRA("ZEOQDPolyTessBodyTopExt::WriteInputExt\n");
  // The copy has to be made before DescribeOptions, which overwrites the options while reading. It
  // is used only at the end, to undo what a geometric polyhedral body must not take from a record.
  ZEOQDPolyTessOptions defaults = options;
  DescribeOptions(record);
  DescribeSpecFaces(record);
  if (!record.IsReading() || !_GeoMode) return;
  // The operator that creates a geometric polyhedral body uses only what its callers can set, and always filters.
  defaults._InputSAG = options._InputSAG;
  defaults._MaxStep = options._MaxStep;
  defaults._MaxAngle = options._MaxAngle;
  // Everything but sag, step and angle, for instance the reference levels, the journal type and
  // the vertex normals, returns to its value from before the reading.
  options = defaults;
  _VolumeJournalMode = 0;
  _EnableHealVolumeFilter = 1;
}

void ZEOQDPolyTessBodyTopExt::DescribeOptions(ZEOQDPolyRecord& record) {
  // Only records of version 1 carry this number, so later ones are treated as 2. With a number of
  // 1, the curve level and the journal mode are not described and keep their present values.
  short version = 2;
  if (record.GetVersion() == 1) record.Short("iVersion", version);
  record.Require(version == 1 || version == 2);

  record.Length("SAG", options._InputSAG.value);
  record.Length("Step", options._MaxStep.value);
  record.Double("MaxAngle", options._MaxAngle.value);
  record.Short("ExactSurfRefLevel", options._ExactSurfRefLevel);
  if (version == 2) {
    // The record holds a flag instead of the journal type. Reading true selects Modification,
    // while false leaves the type as it is.
    bool isModification = options._JournalType == ZEOKVXJournal::Modification;
    record.Short("ExactCurveRefLevel", options._ExactCurveRefLevel);
    record.Boolean("JournalModificationMode", isModification);
    if (isModification) options._JournalType = ZEOKVXJournal::Modification;
  }
  record.Short("SAGHasBeenSpecified", options._InputSAG.isGiven);
  record.Short("StepGHasBeenSpecified", options._MaxStep.isGiven);
  record.Short("MaxAngleHasBeenSpecified", options._MaxAngle.isGiven);
  record.Short("VertexNormalsLayerIsEnabled", options._EnabledVertexNormals);
  record.Short("VertexTangentsLayerIsEnabled", options._EnabledVertexTangents);

  bool hasDriver = _Driver != nullptr;
  record.Boolean("DriverStreamed", hasDriver, 2);
  // This can only happen while reading, because a writer takes hasDriver from _Driver itself. The
  // new driver belongs to _OwnDriver, and _Driver merely points to it. A driver that was passed to
  // the constructor is kept and filled from the record.
  if (hasDriver && !_Driver) {
    _OwnDriver = std::make_unique<ZEOQDPolyTessBodyDriver>();
    _Driver = _OwnDriver.get();
  }
  if (hasDriver) _Driver->DescribeRecord(record);
  record.Boolean("_EnableCanonicityTransfer", _EnableCanonicityTransfer, 4);
  record.Boolean("_EnableHealVolumeFilter", _EnableHealVolumeFilter, 4);
  record.Long("_InputAccuracyLevel", _InputAccuracyLevel, 4);
  record.Boolean("_VolumeJournalMode", _VolumeJournalMode, 5);
}

// The faces themselves are inputs, those of all groups in a row. Only geometric polyhedral bodies use them.
void ZEOQDPolyTessBodyTopExt::DescribeSpecFaces(ZEOQDPolyRecord& record) {
  int nbGroups = static_cast<int>(_SpecFaceGroups.size());
  record.Count("_NbListsSpecFaces", nbGroups, ZEOQDPolyRecord::FieldsLeft, 6);
  // Counts across all groups, not within one. If the groups have 2 and 3 faces, it is 2 when the
  // second group begins, and that group takes the elements 3 to 5 of the list, which counts from
  // 1.
  int nbRead = 0;
  for (int i = 0; i < nbGroups; ++i) {
    SpecFaces group = record.IsReading() ? SpecFaces() : _SpecFaceGroups[i];
    int nbFaces = group.faces.Size();
    // The last argument is what remains of the recorded faces: with 5 of them and 2 already taken,
    // 3.
    record.Count("_NbFacesInList", nbFaces, _RecordedSpecFaces.Size() - nbRead);
    record.Length("_SagForList", group.sag);
    record.Double("_AngleForList", group.angle);
    record.Length("_StepForList", group.step);
    // A writer is done with the group here, since the faces themselves are not part of the record.
    if (!record.IsReading()) continue;
    for (; nbFaces > 0; --nbFaces) {
      auto* face = ZEOKVXCast<ZEOFace>(_RecordedSpecFaces[++nbRead]);
      TraceSpecFace("SharedLoadPolyTessBody", face);
      // An object that is no face is left out of the group, but nbRead has already moved past it.
      // The following groups therefore still start at the right place.
      if (face) group.faces.Append(face);
    }
    // Outside the geometric mode the groups are read all the same, so that the record advances
    // past them, and are then dropped.
    if (_GeoMode) _SpecFaceGroups.push_back(group);
  }
}

// ---------------------------------------------------------------------------------------------------------------------
// Dumps

void ZEOQDPolyTessBodyTopExt::DumpExt(ZEOKVXOutput& out) {
  ZEOQDPolyOperTopExt::DumpExt(out);
  ZEOQDPolyDumpHeading(out, 34, "# ZEOQDPolyTessBodyTopExt::DumpExt", GetSoftwareConfiguration());
  short dimension = -1;
  unsigned char isHomogeneous = 0;
  _InputBody.GetHighestDimension(dimension, isHomogeneous);
  out << "  Body = " << ZEOQDPolyNameAndTag{&_InputBody} << " CellsMaxDim " << dimension << " IsHomogeneous "
      << ZEOQDPolyTrueFalse(isHomogeneous) << "\n";
  out << (options._JournalType == ZEOKVXJournal::Modification
              ? " JournalType has been specified as ZEOKVXJournal::Modification - "
              : " JournalType = ZEOKVXJournal::Creation (default value) - ")
      << (_VolumeJournalMode ? "including Volumes in addition of" : "limited to") << " cells candidate for reporting\n";
  out << "  InputSAG = " << options._InputSAG.value << "\n  FinalSAG = " << _FinalSAG
      << (options._InputSAG.isGiven ? "   => Specified as input value\n"
                                    : "   => Default Value set by the operator from "
                                      "ZEOPQDTessParamAccess->GetOptimizedSagValue()\n");
  options.Dump(out);
  const ZEOTopOperator* owner = GetTopOperator();
  // Without an owning operator, the tracker is shown as disabled.
  out << " CellTracker is " << (owner && owner->IsCellTrackerEnable() ? "ENABLED" : "DISABLED") << "\n";
  if (_Driver) _Driver->DumpExt(out);
  // Compares addresses: the container of the input body against the factory that receives the
  // result.
  out << "\n The output factory is " << (_InputBody.GetContainer() != &_PolyFactory ? "DIFFERENT FROM" : "the same as")
      << " the input factory \n";
  out << " _EnableCanonicityTransfer " << ZEOQDPolyTrueFalse(_EnableCanonicityTransfer) << "\n";
  out << " _EnableHealVolumeFilter " << ZEOQDPolyTrueFalse(_EnableHealVolumeFilter) << "\n";
}

void ZEOQDPolyTessBodyTopExt::DumpOutputExt(ZEOKVXOutput& out) {
  ZEOQDPolyOperTopExt::DumpOutputExt(out);
  // There is a builder only if the last run tessellated the body itself. If the result came from
  // the driver's image, the number of triangles is 0.
  out << "_Stats_Tri = " << (_Builder ? _Builder->GetNbTriangles() : 0) << "\n";
  for (int i = 0; i < NbChanges; ++i) out << "_chk_array[" << ChangeNames[i] << "] = " << _chk_array[i] << "\n";
}

// ValidateOutputExt reads this back, so both must keep the same sequence: the part of the base
// class, the header, then one short for each change in the order of ChangeNames.
void ZEOQDPolyTessBodyTopExt::WriteOutputExt(ZEOKVXStream& stream) {
  ZEOQDPolyOperTopExt::WriteOutputExt(stream);
  ZEOQDPolyRecord record(stream, GetRecordVersion());
  record.Header();
  for (int i = 0; i < NbChanges; ++i) record.Short(ChangeNames[i], _chk_array[i]);
}

// A replay must produce the same body by the same steps.
unsigned char ZEOQDPolyTessBodyTopExt::ValidateOutputExt(ZEOKVXStream& reference, ZEOKVXOutput& report, int version) {
  const unsigned char isValid = ZEOQDPolyOperTopExt::ValidateOutputExt(reference, report, version);
  // For these older versions the changes are not read, and the verdict of the base class stands
  // alone.
  if (version < 3) return isValid;
  const ZEOKVXTQBScaleManager scaling;
  ZEOQDPolyRecord record(reference, static_cast<short>(version), scaling);
  record.Header();
  bool isSame = true;
  for (int i = 0; i < NbChanges; ++i) {
    // A change that did not happen is 0 after Clear, so starting from -1 keeps a value that was
    // not read from passing as a match.
    short recorded = -1;
    record.Short(ChangeNames[i], recorded);
    const bool matches = recorded == _chk_array[i];
    report << "ZEOQDPolyTessBodyTopExt::ValidateOutputExt " << ChangeNames[i] << " vs ref" << ChangeNames[i] << " "
           << _chk_array[i] << " vs " << recorded << (matches ? " OK\n" : " KO\n");
    // The loop goes on after a mismatch, so that the report shows all the changes.
    isSame = isSame && matches;
  }
  // A mismatch makes the output invalid whatever the base class found, but matching changes cannot
  // turn its negative verdict into a positive one.
  return isSame ? isValid : 0;
}

// ---------------------------------------------------------------------------------------------------------------------
// Checks

int ZEOQDPolyTessBodyTopExt::CheckInputExt(ZEOKVXOutput& out) {
  // The variable switches off the check of the base class too, not just the traces.
  if (ZEOQDPolyVariables::ZEOQDPolyTessBody_NoCheckInput) return ZEOKVXOperator::CheckOK;
  constexpr const char* Label = "ZEOQDPolyTessBodyTopExt::CheckInputExt";
  const int diagnostic = ZEOQDPolyOperTopExt::CheckInputExt(out);
  const ShapeSummary shape(_InputBody);
  QDPOLYTRA("%s _InputBody %s(T%u) : nbfac %d, nbedg %d, nbvtx %d\n", Label, _InputBody.GetTypeName(),
            _InputBody.GetTag(), shape.counts[3], shape.counts[4], shape.counts[5]);
  // Both tests only write traces. Their outcome does not enter the diagnostic, and the second one
  // runs only if the first one succeeds.
  if (ZEOQDPolyVars::qdpolytestbodychecker) {
    if (!ZEOQDPolyTestVoB(&_InputBody)) {
      QDPOLYTRA("%s VoB Invalid\n", Label);
    } else {
      QDPOLYTRA("%s VoB/Autocheck Valid/%s\n", Label, ZEOQDPolyTestBodyChecker(&_InputBody) ? "Valid" : "Invalid");
    }
  }
  return diagnostic;
}

int ZEOQDPolyTessBodyTopExt::CheckOutputExt(ZEOKVXOutput& out) {
  const int diagnostic = ZEOQDPolyOperTopExt::CheckOutputExt(out);
  // The comparisons below walk through both bodies for the sake of traces alone, so they are
  // skipped when nobody would see them. They never change the diagnostic.
  if (!GetResult() || ZEOQDPolyVars::qdpolytracesactive < 1) return diagnostic;
  CompareTopology(*GetResult());
  TraceVolumeImages(*GetResult());
  TraceFolds(*GetResult());
  return diagnostic;
}

// Traces the differences between the result and the input.
void ZEOQDPolyTessBodyTopExt::CompareTopology(const ZEOBody& result) const {
  constexpr const char* Label = "ZEOQDPolyTessBodyTopExt::CheckOutputExt";
  const ShapeSummary before(_InputBody), after(result);
  QDPOLYTRA("%s DIMHOM %s - INPUT %s - OUTPUT %s\n", Label, before.kind == after.kind ? "MATCH" : "MISMATCH",
            before.kind.CStr(), after.kind.CStr());
  QDPOLYTRA("%s NONMANIFOLD EDGES - INPUT %d - OUTPUT %d\n", Label, before.nbNonManifold[1], after.nbNonManifold[1]);
  QDPOLYTRA("%s NONMANIFOLD VERTS - INPUT %d - OUTPUT %d\n", Label, before.nbNonManifold[0], after.nbNonManifold[0]);
  for (std::size_t i = 0; i < std::size(before.counts); ++i) {
    const int nbBefore = before.counts[i], nbAfter = after.counts[i], delta = nbAfter - nbBefore;
    // The input names the category if it has such cells, otherwise the result does. This covers
    // cells that exist on one side only.
    const char* name = before.names[i] ? before.names[i] : after.names[i] ? after.names[i] : "unknown topo type";
    // The ratio is the change in percent of the input, not the quotient of the two numbers: 12
    // edges in and 300 out give delta 288 and ratio 2400.0. If the input has none, 0.0 is printed
    // instead of dividing by zero.
    QDPOLYTRA("%s %s in %d out %d delta %d ratio %.1f\n", Label, name, nbBefore, nbAfter, delta,
              nbBefore ? 100.0 * delta / nbBefore : 0.0);
  }
}

void ZEOQDPolyTessBodyTopExt::TraceVolumeImages(ZEOBody& result) const {
  const ZEORef tracker(GetTopOperator()->CreateCellTracker());
  // The images can only be queried through a tracker, so without one there is nothing to trace.
  if (!tracker) return;
  ZEOListPtrZEOCell volumes, images;
  _InputBody.GetCells(volumes, 3);
  for (ZEOCell* volume : volumes) {
    tracker->GetImages(volume, &_InputBody, &result, images);
    QDPOLYTRA("%s %s(T%u) %d images\n", "ZEOQDPolyTessBodyTopExt::CheckOutputExt", volume->GetTypeName(),
              volume->GetTag(), images.Size());
  }
}

void ZEOQDPolyTessBodyTopExt::TraceFolds(ZEOBody& result) const {
  const std::unique_ptr<ZEOQDPolyGeoDiagnosisOper> diagnosis(
      ZEOCreatePolyGeoDiagnosisOper(&_PolyFactory, GetSoftwareConfiguration(), &result));
  // The folded cells are asked for only after the diagnosis has run without failure.
  if (!diagnosis || diagnosis->Run() < 0) return;
  ZEOListPtrZEOCell cells;
  for (const bool ofFaces : {false, true}) {
    const HRESULT status =
        ofFaces ? diagnosis->GetFoldedFaces(cells, nullptr) : diagnosis->GetFoldedEdges(cells, nullptr);
    // The status is traced beside the number, since a count alone would not show that the query
    // failed.
    QDPOLYTRA("%s Folded%s %s %d\n", "ZEOQDPolyTessBodyTopExt::CheckOutputExt", ofFaces ? "Faces" : "Edges",
              ZEOQDPolyCodeName(status), cells.Size());
  }
}
