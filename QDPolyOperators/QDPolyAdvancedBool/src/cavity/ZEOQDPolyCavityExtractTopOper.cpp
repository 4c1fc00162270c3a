// The operator, its record and its dumps.

#include "public/ZEOQDPolyCavityExtractTopOper.h"

#include <algorithm>

#include "ZEOMathStream/ZEOKVXOutput.h"
#include "ZEOQDModelInterfaces/ZEOTopology.h"
#include "ZEOQDPolyCavityExtractTopExt.h"
#include "framework/ZEOQDPolyCreateOperator.h"
#include "framework/ZEOQDPolyDump.h"
#include "framework/ZEOQDPolyLoader.h"
#include "framework/ZEOQDPolyRecord.h"

// Connects the public operator with its extension: setters store options there, getters hand out
// the answers that a run left there. The same options are written to the record, and the loader
// passes what it has read through the public setters, so a reloaded operator is configured like a
// live one. For this, the order in which the inputs are registered and the order in which the
// loader takes them apart have to agree. The dumps print the options before a run and the answers
// after it, with ranks that start at 1.
ZEO_POLY_OPERATOR_SOURCE(ZEOQDPolyCavityExtractTopOper)

using Oper = ZEOQDPolyCavityExtractTopOper;
using Ext = ZEOQDPolyCavityExtractTopExt;

// Once a size is set, the option holds a value, even if that is 0. The record and the dump
// distinguish this from a size that was never given.
void Oper::SetOpeningSize(double size) { GetExtension().options.openingSize = size; }
// Writes the same option as SetOpeningSize, so the later of the two calls wins.
void Oper::SetMaxDistanceForLeak(double size) { SetOpeningSize(size); }
void Oper::SetInternalGapSize(double size) { GetExtension().options.internalGapSize = size; }
// Another name for SetInternalGapSize; the later call wins here, too.
void Oper::SetGapSize(double size) { SetInternalGapSize(size); }
void Oper::SetExteriorWrap(unsigned char on) { GetExtension().options.exteriorWrap = on; }
void Oper::SetKeepOnlyCavitiesTouchingLids(unsigned char on) { GetExtension().options.keepsOnlyLidCavities = on; }
void Oper::SetFlowBox(ZEOBody* box) { GetExtension().options.flowBox = box; }
void Oper::SetFlowPartition(const ZEOListPtrZEOBody& bodies) { GetExtension().options.flowPartition = bodies; }
// Bodies and orientations go together by rank. The bodies become inputs of the operator, while the
// orientations are written into the record.
void Oper::SetFlowSide(const ZEOListPtrZEOBody& bodies, const ZEORawCollint& orientations) {
  GetExtension().options.flowSides = bodies;
  GetExtension().options.flowSideOrientations = orientations;
}
// Sets all three options at once, so a second call replaces the volumes of the first instead of
// adding to them. Priorities belong to the volumes by rank.
void Oper::SetContainerVolumesToKeep(const ZEOListPtrZEOVolume& volumes, const ZEORawCollint& priorities,
                                     unsigned char keepOnlyContainers) {
  Ext::Options& options = GetExtension().options;
  options.volumesToKeep = volumes;
  options.priorities = priorities;
  options.keepsOnlyContainers = keepOnlyContainers;
}
// Takes cells of any kind, but accepts them only as a whole: if one of them isn't a volume, the
// options stay as they were.
void Oper::SetContainerVolumesToKeep(const ZEOListPtrZEOCell& cells, const ZEORawCollint& priorities,
                                     unsigned char keepOnlyContainers) {
  ZEOListPtrZEOVolume volumes;
  if (cells.Size() == priorities.Size()) {
    for (ZEOCell* cell : cells) {
      if (auto* volume = ZEOKVXCast<ZEOVolume>(cell)) volumes.Append(volume);
    }
  }
  // The equal sizes prove that no cell was dropped, which would shift the priorities against the
  // volumes. With 3 cells of which one is a face, 2 volumes are found and nothing is set. With 3
  // cells and 2 priorities, the loop is skipped, and 0 differs from 3.
  if (volumes.Size() == cells.Size()) SetContainerVolumesToKeep(volumes, priorities, keepOnlyContainers);
}
// Can only switch the mode on. A call with 0 changes nothing, which lets the loader pass on the
// recorded value without a test.
void Oper::SetVolumeJournalMode(unsigned char on) {
  if (on) GetExtension().EnableVolumeJournalMode();
}

int Oper::GetOutputListOfAdditionalFaces(ZEOListPtrZEOFace& faces, ZEORawCollint* types) const {
  faces = GetExtension().GetAdditionalFaces();
  // The types are optional for the caller. They belong to the faces by rank.
  if (types) *types = GetExtension().GetAdditionalFaceTypes();
  return faces.Size();
}
// The three lists are parallel: the same rank gives a lid face, its input body and its input
// shell. Bodies and shells may be left out by passing null.
int Oper::GetOutputListOfUnusedLids(ZEOListPtrZEOFace& faces, ZEOListPtrZEOBody* bodies,
                                    ZEOListPtrZEOShell* shells) const {
  const Ext::UnusedLids& lids = GetExtension().GetUnusedLids();
  faces = lids.faces;
  if (bodies) *bodies = lids.bodies;
  if (shells) *shells = lids.shells;
  return faces.Size();
}
HRESULT Oper::GetImagesOfContainerVolumeToKeep(ZEOVolume* volume, ZEOListPtrZEOVolume& images,
                                               ZEOListValZEOBoolean& gapFilled, unsigned char& trimmed) const {
  const ZEOQDPolyCavityVolumeFollowUp* followUp = GetExtension().GetFollowUp(volume);
  // An empty answer replaces a missing follow-up, so that the output arguments are overwritten on
  // failure, too, and the caller doesn't keep values of an earlier call. S_OK with an empty list
  // of images is possible: the volume was followed, but nothing of it is in the result.
  const ZEOQDPolyCavityVolumeFollowUp none;
  const ZEOQDPolyCavityVolumeFollowUp& answer = followUp ? *followUp : none;
  images = answer.images;
  gapFilled = answer.gapFilled;
  trimmed = answer.trimmed;
  return followUp ? S_OK : E_FAIL;
}
HRESULT Oper::RetrieveSourceCellsFromImageCell(ZEOCell* cell, ZEOListPtrZEOCell& sources) const {
  return GetExtension().RetrieveSourceCellsFromImageCell(cell, sources);
}

ZEOQDPolyCavityExtractTopOper* ZEOCreatePolyCavityExtractTopOper(ZEOGeoFactory* factory, ZEOTopData* topData,
                                                                 const ZEOListPtrZEOBody& containersAndLids) {
  // An operator needs at least one container or lid. The loader relies on the null to reject a
  // record without any.
  if (containersAndLids.Size() == 0) return nullptr;
  return ZEOQDPolyCreateTopOperator<ZEOQDPolyCavityExtractTopOper>(factory, topData, containersAndLids);
}

// ---------------------------------------------------------------------------------------------------------------------
// The record

void Ext::RequireDefinitionOfInputAndOutputObjects() {
  // The loader finds the changed inputs by position only: containers and lids, then the flow box,
  // then the partitioning bodies. Another order here would give reloaded bodies the wrong role.
  for (ZEOBody* body : _ContainersAndLids) AddInputBody(body, ZEOChangedInput);
  if (options.flowBox) AddInputBody(options.flowBox, ZEOChangedInput);
  for (ZEOBody* body : options.flowPartition) AddInputBody(body, ZEOChangedInput);
  // Flow sides and volumes have roles of their own, so the loader can select them without a count
  // in the record.
  for (ZEOBody* body : options.flowSides) AddInputBody(body, ZEOReadInput);
  for (ZEOVolume* volume : options.volumesToKeep) AddInputObject(volume, ZEOFurtherInput);
}

// Serves both directions: the extension describes a filled record for writing, and the loader has
// an empty one filled. A field that is added here is therefore written and read alike.
void Ext::Record::DescribeRecord(ZEOQDPolyRecord& record) {
  // The length is only described if the optional has a value; dereferencing an empty one would be
  // undefined.
  if (record.Optional("_WithMaxDist", options.openingSize)) record.Length("_LeakMaxDist", *options.openingSize);
  if (record.Optional("_WithInternGapS", options.internalGapSize, 2)) {
    record.Length("_InternalGapSize", *options.internalGapSize, 2);
  }
  record.Boolean("_ExteriorWrapMode", options.exteriorWrap);
  record.Boolean("_KeepOnlyLidCavities", options.keepsOnlyLidCavities);
  // The count and the flag for the flow box are what the loader needs to divide the single list of
  // changed inputs again.
  record.Long("NbContainersAndLids", nbContainersAndLids, 3);
  record.Boolean("WithFlowBox", hasFlowBox, 3);
  record.CountedLongs("NbFlowSides", "FlowSides", options.flowSideOrientations, 3);
  record.CountedLongs("NbVolumePriorities", "InputVolumePriorities", options.priorities, 4);
  record.Boolean("_KeepOnlyContainers", options.keepsOnlyContainers, 4);
  record.Boolean("_VolumeJournalMode", volumeJournalMode, 4);
}

void Ext::DescribeRecord(ZEOQDPolyRecord& record) {
  // Aggregate initialization follows the order of the members in Record. Both of the last two are
  // bool, so swapping their declarations would still compile but exchange the flow box flag and
  // the journal mode. The options are copied because describing a record may also write to its
  // fields.
  Record fields{options, _ContainersAndLids.Size(), options.flowBox != nullptr, _VolumeJournalMode != 0};
  fields.DescribeRecord(record);
}

extern "C" ZEO_OPERATORS_API ZEOKVXOperator* ZEOLoadPolyCavityExtract(ZEOKVXStream& stream, short level,
                                                                      short version) {
  ZEOQDPolyTopLoader loader(stream, level, version);
  const int nbBodies = loader.GetChangedInputs().Size();
  Ext::Record fields;
  // Preset for the case that reading leaves the field alone: then every changed input counts as a
  // container or lid.
  fields.nbContainersAndLids = nbBodies;
  if (!loader.ReadFields(fields)) return nullptr;
  // The count comes from the stream and controls the loop below, which must not ask for more
  // inputs than there are.
  if (fields.nbContainersAndLids < 0 || fields.nbContainersAndLids > nbBodies) return nullptr;

  // The inputs are the containers, some of which may be null, then the flow box, then the bodies that divide it.
  ZEOListPtrZEOBody containers, partition;
  // Example: with 5 changed inputs, a count of 3 and a flow box, ranks 1 to 3 are containers, 4 is
  // the box and 5 a partitioning body. Without a flow box, 4 and 5 both divide the flow.
  int next = 1;
  while (next <= fields.nbContainersAndLids) containers.Append(loader.GetChangedInput<ZEOBody>(next++));
  // The rank only advances if there is a box; otherwise the next input already belongs to the
  // partition.
  ZEOBody* flowBox = fields.hasFlowBox ? loader.GetChangedInput<ZEOBody>(next++) : nullptr;
  while (next <= nbBodies) partition.Append(loader.GetChangedInput<ZEOBody>(next++));

  Oper* loaded = ZEOCreatePolyCavityExtractTopOper(loader.GetFactory(), &loader.GetTopData(), containers);
  if (!loaded) return nullptr;
  const Ext::Options& options = fields.options;
  // Calling the setter only for a recorded value keeps a size that wasn't given apart from a size
  // of 0.
  if (options.openingSize) loaded->SetOpeningSize(*options.openingSize);
  if (options.internalGapSize) loaded->SetInternalGapSize(*options.internalGapSize);
  loaded->SetExteriorWrap(options.exteriorWrap);
  loaded->SetKeepOnlyCavitiesTouchingLids(options.keepsOnlyLidCavities);
  const ZEOListPtrZEOVolume volumes = loader.Select<ZEOVolume>(loader.GetFurtherInputs());
  // Without volumes, the priorities and the choice to keep only containers stay at their defaults.
  if (volumes.Size() > 0) loaded->SetContainerVolumesToKeep(volumes, options.priorities, options.keepsOnlyContainers);
  loaded->SetVolumeJournalMode(fields.volumeJournalMode);
  loaded->SetFlowBox(flowBox);
  loaded->SetFlowPartition(partition);
  // The bodies come from the inputs and the orientations from the record. They match by rank
  // because the flow sides are registered in the order of their list.
  loaded->SetFlowSide(loader.Select<ZEOBody>(loader.GetReadInputs()), options.flowSideOrientations);
  return loader.Finish(loaded);
}

// ---------------------------------------------------------------------------------------------------------------------
// Dumps

namespace {

void DumpBodies(ZEOKVXOutput& out, const char* label, const ZEOListPtrZEOBody& bodies,
                const ZEORawCollint& orientations = {}) {
  for (int rank = 1; rank <= bodies.Size(); ++rank) {
    // Null entries are skipped but keep their rank, so the numbers are positions in the caller's
    // list: if the second of three bodies is null, [1] and [3] are printed.
    if (!bodies[rank]) continue;
    out << "  * " << label << " [" << rank << "] = " << ZEOQDPolyNameAndTagInBrackets{bodies[rank]};
    // Lists without orientations use the empty default argument, so nothing is added to their
    // lines.
    if (rank <= orientations.Size()) out << " with orientation = " << orientations[rank];
    out << "\n";
  }
  out << "\n";
}

void DumpSize(ZEOKVXOutput& out, const char* name, const std::optional<double>& size) {
  if (size) {
    out << "  with input " << name << " = " << *size << "\n";
  } else {
    out << "  without input " << name << "\n";
  }
}

// The count is printed directly before the text, which therefore has to start with a blank.
void DumpListHeading(ZEOKVXOutput& out, int count, const char* text) {
  constexpr char separator[] = " ------------------------------------------------ \n";
  out << separator << " List of the " << count << text << "\n" << separator;
}

}  // namespace

void Ext::DumpExt(ZEOKVXOutput& out) {
  ZEOQDPolyWrappingOperTopExt::DumpExt(out);
  ZEOQDPolyDumpHeading(out, 29, "# ZEOQDPolyCavityExtractTopExt ", GetSoftwareConfiguration());
  out << "  Nb Containers & Lids Bodies = " << _ContainersAndLids.Size() << "\n";
  DumpBodies(out, "Assembly Body", _ContainersAndLids);
  if (options.flowBox) {
    out << "  with Flow Box = " << ZEOQDPolyNameAndTagInBrackets{options.flowBox} << "\n\n";
  } else {
    out << "  without Flow Box\n\n";
  }
  out << "  Nb Flow Partitioning Bodies = " << options.flowPartition.Size() << "\n";
  DumpBodies(out, "Flow Partition Body", options.flowPartition);
  out << "  Nb Flow Side Bodies = " << options.flowSides.Size() << "\n";
  DumpBodies(out, "Flow Side Body", options.flowSides, options.flowSideOrientations);
  DumpSize(out, "Leak max distance", options.openingSize);
  DumpSize(out, "internal gap size", options.internalGapSize);
  out << (options.exteriorWrap ? "\n ENABLED Exterior Wrap Mode !\n" : "\n Disabled Exterior Wrap Mode\n")
      << " _KeepOnlyLidCavities =" << ZEOQDPolyTrueFalse(options.keepsOnlyLidCavities) << "\n";

  const int nbVolumes = options.volumesToKeep.Size(), nbPriorities = options.priorities.Size();
  // Tests the sum, so that priorities without any volume are still reported.
  if (nbVolumes + nbPriorities == 0) return;
  out << "\n KEEP CONTAINERS MODE is ENABLED - "
      << (options.keepsOnlyContainers ? "without any cavity" : "in addition of extracted cavities") << "\n "
      << nbVolumes << " input volumes to keep - with " << nbPriorities << " priorities\n";
  // Runs to the end of the longer list to make a mismatch visible: with 2 volumes and 3
  // priorities, a third line is printed. Get is used for both lists because the rank may lie
  // beyond the end of the shorter one.
  for (int rank = 1; rank <= std::max(nbVolumes, nbPriorities); ++rank) {
    out << " input Volume[" << kvxsetw(3) << rank << "] = ";
    if (const ZEOVolume* volume = options.volumesToKeep.Get(rank)) {
      out << ZEOQDPolyNameAndTagInBrackets{volume};
    } else {
      out << "NULL ZEOVolume !";
    }
    out << " - with priority = " << options.priorities.Get(rank) << "\n";
  }
}

void Ext::DumpOutputExt(ZEOKVXOutput& out) {
  ZEOQDPolyWrappingOperTopExt::DumpOutputExt(out);
  DumpUnusedLids(out);
  DumpAdditionalFaces(out);
  // DumpSources dereferences the result, and the sources of cells are only recorded with reverse
  // filiation.
  if (GetResult() && _HasReverseFiliation) DumpSources(out);
  if (!_Answers.followUps.empty()) DumpFollowUps(out);
}

void Ext::DumpUnusedLids(ZEOKVXOutput& out) const {
  const ZEOListPtrZEOFace& faces = _Answers.unusedLids.faces;
  if (faces.Size() == 0) {
    out << "No unused lid face in the result\n";
    return;
  }
  DumpListHeading(out, faces.Size(), " unused lid faces in the result : ");
  for (int rank = 1; rank <= faces.Size(); ++rank) {
    // The same rank is used in all three lists, which therefore need an entry for each unused lid.
    out << "Input Lid Face [" << rank << "] = " << ZEOQDPolyNameAndTag{faces[rank]}
        << " in Input Shell = " << ZEOQDPolyNameAndTag{_Answers.unusedLids.shells[rank]}
        << " of Input Body = " << ZEOQDPolyNameAndTag{_Answers.unusedLids.bodies[rank]} << "\n";
  }
}

void Ext::DumpAdditionalFaces(ZEOKVXOutput& out) {
  constexpr int PerLine = 5;
  const int count = _Answers.additionalFaces.Size();
  if (count == 0) {
    out << "No additional face in the result\n";
    return;
  }
  DumpListHeading(out, count, " additional faces in the result : ");
  for (int rank = 1; rank <= count; ++rank) {
    out << "Output Filling Face [" << rank << "] = " << ZEOQDPolyNameAndTag{_Answers.additionalFaces[rank]};
    // Types are only printed if there is one for each face; otherwise the rank could lie beyond
    // the end of their list.
    if (_Answers.additionalFaceTypes.Size() == count) out << ", type = " << _Answers.additionalFaceTypes[rank];
    if (!_HasReverseFiliation) {
      // Without sources, up to five faces share a line, and the last one ends it: 7 faces give
      // lines of 5 and 2.
      out << (rank % PerLine == 0 || rank == count ? "\n" : ",     ");
      continue;
    }
    out << "\n";
    ZEOListPtrZEOCell sources;
    // A filling face comes from no operand, so its origin is shown by the sources of its edges,
    // the cells of dimension 1. Edges may have sources in common; they aren't filtered here.
    for (const ZEOCell* edge : _Answers.additionalFaces[rank]->GetCells(1)) {
      ZEOListPtrZEOCell ofEdge;
      RetrieveSourceCells(*edge, ofEdge);
      sources.Append(ofEdge);
    }
    for (int source = 1; source <= sources.Size(); ++source) {
      out << " source Cell [" << source << "] = " << ZEOQDPolyNameAndTag{sources[source]}
          << (source % PerLine == 0 || source == sources.Size() ? "\n" : ",     ");
    }
  }
}

void Ext::DumpSources(ZEOKVXOutput& out) {
  constexpr const char* names[] = {"vertex", "edge", "face"};
  // The dimension is also the index of the name: 0 for vertices, 1 for edges, 2 for faces. Volumes
  // are not listed.
  for (int dimension = 0; dimension < 3; ++dimension) {
    const ZEOListPtrZEOCell cells = GetResult()->GetCells(dimension);
    for (int rank = 1; rank <= cells.Size(); ++rank) {
      out << " Cavity output " << names[dimension] << "[" << rank << "] : " << ZEOQDPolyNameAndTag{cells[rank]};
      ZEOListPtrZEOCell sources;
      RetrieveSourceCells(*cells[rank], sources);
      if (sources.Size() == 0) out << " has no source cell ! ";
      for (int source = 1; source <= sources.Size(); ++source) {
        out << (source > 1 ? ", " : "") << " has source[" << source
            << "] cell :" << ZEOQDPolyNameAndTag{sources[source]};
      }
      out << "\n";
    }
  }
}

void Ext::DumpFollowUps(ZEOKVXOutput& out) const {
  out << " Follow up the " << options.volumesToKeep.Size() << " Container Volumes to keep:\n";
  // Goes through the requested volumes instead of the follow-ups, so that the ranks are those of
  // the caller and a volume without a follow-up shows up as failed.
  for (int rank = 1; rank <= options.volumesToKeep.Size(); ++rank) {
    const ZEOVolume* volume = options.volumesToKeep[rank];
    out << " Vol[" << rank << "] " << ZEOQDPolyNameAndTag{volume} << " priority=" << options.priorities.Get(rank);
    const ZEOQDPolyCavityVolumeFollowUp* followUp = GetFollowUp(volume);
    if (!followUp) {
      out << " -> FAILED \n";
      continue;
    }
    out << (followUp->trimmed ? " -> trimmed," : " -> entirely kept,");
    const int count = followUp->images.Size();
    // A followed volume may have no image at all, which is reported differently from a missing
    // follow-up.
    if (count == 0) {
      out << " with no image\n";
      continue;
    }
    if (count == 1) {
      out << " into one single image = { ";
    } else {
      out << " into " << count << " images = { ";
    }
    for (int image = 1; image <= count; ++image) {
      out << (image > 1 ? ", " : "") << ZEOQDPolyNameAndTag{followUp->images[image]}
          << (followUp->gapFilled[image] ? " (gap-filled)" : "");
    }
    out << " }\n";
  }
}
