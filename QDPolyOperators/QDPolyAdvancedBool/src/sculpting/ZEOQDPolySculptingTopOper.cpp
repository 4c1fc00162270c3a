/*
 * Connects the sculpting operator to its callers, its records and its output checks, while the
 * geometry is built in the volumes class that the extension derives from. The operator's setters
 * only fill the extension's options, and its getters hand out the bodies the extension holds. One
 * set of Describe functions both reads and writes those options, so the sequence of calls in them
 * is the record format. Bodies are not part of that sequence: they are declared as inputs, and on
 * loading they are taken back from lists in the order of declaration. Reference outputs follow the
 * same pattern, with one function to write them and to read them for comparison.
 */
#include "public/ZEOQDPolySculptingTopOper.h"

#include "ZEOGeometricObjects/ZEOGeoFactory.h"
#include "ZEOGeometricObjects/ZEOKVXOperator.h"
#include "ZEOMathStream/ZEOKVXOutput.h"
#include "ZEOQDModelInterfaces/ZEOTopology.h"
#include "ZEOQDPolySculptingTopExt.h"
#include "ZEOTopologicalObjects/ZEOKVXBodiesMapping.h"
#include "framework/ZEOQDPolyCreateOperator.h"
#include "framework/ZEOQDPolyDump.h"
#include "framework/ZEOQDPolyLoader.h"
#include "framework/ZEOQDPolyVariables.h"

using Ext = ZEOQDPolySculptingTopExt;

Ext::ZEOQDPolySculptingTopExt(ZEOGeoPolyFactory& factory, const ZEOTopData& topData, ZEOBody& bodyToSculpt)
    : ZEOQDPolySculptingVolumes(factory, topData, bodyToSculpt) {}

// ---------------------------------------------------------------------------------------------------------------------
// Inputs and record

template <class Visit>
void Ext::VisitSewnInputs(Visit visit) const {
  // Visits the sewn body first, then its cutting body, then its filling body, leaving out null
  // ones. DescribeBodiesToSew takes recorded bodies in this same order, so the two must change
  // together.
  for (const BodyToSew& sewn : GetGivenBodiesToSew()) {
    for (ZEOBody* body : {sewn.body, sewn.connecting[Cut], sewn.connecting[Fill]}) {
      if (body) visit(body);
    }
  }
}

// The order here is a contract with the reading code. Changed inputs are the body to sculpt, the
// sewn bodies with their connecting bodies, the cutting imprints, the filling imprints and then
// the stoppers; DescribeRecord takes them back in that order. Matter bodies are declared as
// further inputs and so come back through a list of their own, which is why their place among the
// others doesn't matter.
void Ext::RequireDefinitionOfInputAndOutputObjects() {
  AddInputBody(&_BodyToSculpt, ZEOChangedInput);
  VisitSewnInputs([&](ZEOBody* body) { AddInputBody(body, ZEOChangedInput); });
  for (const MatterBody& matter : options.matterBodies) AddInputBody(matter.body, ZEOFurtherInput);
  for (const SideOptions& side : options.sides) {
    for (const ImprintBody& imprint : side.imprints) AddInputBody(imprint.body, ZEOChangedInput);
  }
  for (const StopperBody& stopper : options.stoppers) AddInputBody(stopper.body, ZEOChangedInput);
}

// Adds the body to sculpt and the sewn bodies with their connecting bodies to what the base class
// declares. Matter bodies, imprints and stoppers are not added here.
void Ext::DeclareInputBodiesWithPersistentMeshes(ZEOListPtrZEOBody& bodies) {
  ZEOQDPolyOperTopExt::DeclareInputBodiesWithPersistentMeshes(bodies);
  bodies.Append(&_BodyToSculpt);
  VisitSewnInputs([&](ZEOBody* body) { bodies.Append(body); });
}

// Returns the next recorded body. A record without it is refused.
ZEOBody* Ext::TakeRecordedBody(ZEOQDPolyRecord& record, ZEOListPtrZEOBody& bodies) {
  // The list counts from 1 and its head is removed after use, so a body's identity rests only on
  // its position. One call too many or too few shifts the bodies of later fields.
  ZEOBody* body = bodies.Get(1);
  record.Require(body != nullptr);
  bodies.RemoveAt(1);
  return body;
}

// Runs for both directions: when writing, each call stores the option, and when reading, it
// replaces it. The number at the end of a call is the record version that introduced the field.
// Moving a call or changing its number makes existing records unreadable, so new fields need a new
// version.
void Ext::DescribeRecord(ZEOQDPolyRecord& record) {
  auto& [cut, fill] = options.sides;
  DescribeBodiesToSew(record);
  record.Boolean("_CutOnlyForInlay", cut.isOnlyForInlay, 2);
  record.Boolean("_FillOnlyForInlay", fill.isOnlyForInlay, 2);
  record.Boolean("_IgnoreLumpsNotConnectedToCuttingBody", cut.ignoresUnconnectedLumps, 6);
  record.Boolean("_IgnoreLumpsNotConnectedToFillingBody", fill.ignoresUnconnectedLumps, 6);
  record.Boolean("_RequestCutBody", cut.volume.isMade);
  record.Boolean("_RequestFillBody", fill.volume.isMade);
  record.Boolean("_RequestScarBody", options.scar.isMade, 5);
  // Records only whether a journal was given, not what it holds. When reading, a journal that was
  // there is replaced with a new empty one, so that the replayed run reports to a journal as the
  // recorded run did.
  const auto describeJournal = [&](const char* label, ZEORef<ZEOKVXJournalList>& journal, short since) {
    bool isThere = static_cast<bool>(journal);
    record.Boolean(label, isThere, since);
    if (isThere && !journal) journal.Reset(new ZEOKVXJournalList(GetSoftwareConfiguration()));
  };
  describeJournal("_JournalCutBody", cut.volume.journal, 1);
  describeJournal("_JournalFillBody", fill.volume.journal, 1);
  describeJournal("_JournalScarBody", options.scar.journal, 5);
  // Version 3 has the opposite flag: a recorded sewing mode of false means split mode is true.
  // From version 4 on, the split mode is recorded directly by the next call.
  if (record.GetVersion() == 3) {
    bool isSewing = true;
    record.Boolean("_SewingMode", isSewing);
    options.isSplitMode = !isSewing;
  }
  record.Boolean("_SplitMode", options.isSplitMode, 4);
  record.Boolean("_SplitBodyToSculpt", options.splitsBodyToSculpt, 4);
  DescribeFootprint(record);
  // Must come after DescribeFootprint, which would otherwise replace the values of the variable
  // with the recorded ones.
  if (record.IsReading() && ZEOQDPolyVariables::SculptingMinimization) {
    ReadFootprintVariable(ZEOQDPolyVariables::SculptingMinimization);  // it overrides the recorded options
  }

  int nbMatterBodies = static_cast<int>(options.matterBodies.size());
  record.Count("NBMatter", nbMatterBodies, ZEOQDPolyRecord::FieldsLeft, 9);
  // When reading, this makes the entries that the loop then fills. When writing, the size is
  // already right and nothing changes.
  options.matterBodies.resize(nbMatterBodies);
  for (MatterBody& matter : options.matterBodies) {
    // Matter bodies have their own list because they were declared as further inputs. Taking them
    // from recordedBodies would use up the bodies meant for imprints and stoppers.
    if (record.IsReading()) matter.body = TakeRecordedBody(record, recordedMatterBodies);
    describeJournal("HasJournalToKeep", matter.journals[0], 9);
    describeJournal("HasJournalToRemove", matter.journals[1], 9);
  }
  DescribeImprints(record);
  DescribeStoppers(record);
}

// If the tool is the only body to sew, the recorded count is -1.
void Ext::DescribeBodiesToSew(ZEOQDPolyRecord& record) {
  const short version = record.GetVersion();
  std::vector<BodyToSew> given = GetGivenBodiesToSew();
  int count = static_cast<int>(given.size());
  // The sign tells the two ways of giving bodies apart: one body from AddBodyToSew gives 1, while
  // the tool alone gives -1. Without it, a loaded tool would end up in bodiesToSew.
  if (options.bodiesToSew.empty()) count = -count;
  // Records before version 7 have no count and describe exactly one body.
  if (version < 7) count = 1;
  record.Long("NbOfBodiesToSew", count, 7);
  // The count sizes the vector below, so a bad one has to stop the function first. Converted to an
  // unsigned size, a count of -5 would ask for a huge vector.
  record.Require(count == -1 || record.GetStream().IsSoundCount(count));
  if (!record.IsSound()) return;
  // Before version 11, a count of 0 also stands for the tool, so one body is still described. From
  // version 11 on, 0 means that no body follows.
  const bool isTool = count == -1 || (count == 0 && version < 11);
  given.resize(isTool ? 1 : count);
  for (BodyToSew& sewn : given) {
    // Only the presence of the connecting bodies is recorded. When reading, the flags decide how
    // many bodies are taken from the list: a sewn body with a filling body but no cutting body
    // takes two.
    bool isGiven[] = {sewn.connecting[Cut] != nullptr, sewn.connecting[Fill] != nullptr};
    record.Short("_OutwardOrientation", sewn.orientation);
    record.Boolean("CuttingBody", isGiven[Cut]);
    record.Boolean("FillingBody", isGiven[Fill]);
    if (!record.IsReading()) continue;
    sewn.body = TakeRecordedBody(record, recordedBodies);
    for (const Side side : {Cut, Fill}) {
      if (isGiven[side]) sewn.connecting[side] = TakeRecordedBody(record, recordedBodies);
    }
  }
  if (!record.IsReading()) return;
  if (isTool) {
    options.tool = given[0];
    // Same condition as in the creation function with a tool, which refuses an unknown side.
    // Loading bypasses that function, so it is checked again here.
    record.Require(options.tool.orientation != ZEOOrientationUnknown);
  } else {
    options.bodiesToSew = given;
  }
}

void Ext::DescribeFootprint(ZEOQDPolyRecord& record) {
  auto& [cut, fill] = options.sides;
  record.Long("_MiniFootprintMode", options.footprintMode, 8);
  // Mode 0 means no minimization, and nothing more is recorded for it. Reader and writer both stop
  // here, so the mode has to stay the first field.
  if (options.footprintMode == 0) return;
  // The optional length is recorded as a value and a flag, the value first. Without a length, 0.0
  // and false are written, and the flag keeps the reader from taking 0.0 for a given length.
  bool hasMinLength = options.footprintMinLength.has_value();
  double minLength = options.footprintMinLength.value_or(0.0);
  record.Direction("_OutwardRefDirection", options.footprintDirection, 8);
  record.Double("_OptimCuttingAngles[0]", cut.angles[0], 8);
  record.Double("_OptimCuttingAngles[1]", cut.angles[1], 10);
  record.Double("_OptimFillingAngles[0]", fill.angles[0], 8);
  record.Double("_OptimFillingAngles[1]", fill.angles[1], 10);
  record.Length("_OptimMinLength", minLength, 8);
  record.Boolean("_WithMinLength", hasMinLength, 8);
  options.footprintMinLength = hasMinLength ? std::optional(minLength) : std::nullopt;
  // Older records have as many angles as the mode needs.
  if (record.IsReading()) cut.nbAngles = fill.nbAngles = options.footprintMode < 3 ? 1 : 2;
  // Replaces the number derived from the mode, which was 1 for modes below 3 and 2 for the others.
  // From version 11 on, each side has its own number, and 0 disables that side.
  record.Long("_NbOptimCuttingAngles", cut.nbAngles, 11);
  record.Long("_NbOptimFillingAngles", fill.nbAngles, 11);
  // The angles of a side are held in two slots, so a number outside 0 to 2 is refused.
  for (const SideOptions& side : options.sides) record.Require(side.nbAngles >= 0 && side.nbAngles <= 2);
}

// Cutting imprints come first. Older records also have stoppers among them.
void Ext::DescribeImprints(ZEOQDPolyRecord& record) {
  auto& [cut, fill] = options.sides;
  int count = static_cast<int>(cut.imprints.size() + fill.imprints.size());
  record.Count("NBImprint", count, ZEOQDPolyRecord::FieldsLeft, 9);
  for (int k = 0; k < count; ++k) {
    ImprintBody imprint;
    // Only matters when writing, as the recorded flags replace both values when reading. With 2
    // cutting and 1 filling imprints, k = 2 is the first filling one and is taken from index 2 - 2
    // = 0.
    bool isFilling = k >= std::ssize(cut.imprints), isStopper = false;
    if (!record.IsReading()) imprint = isFilling ? fill.imprints[k - cut.imprints.size()] : cut.imprints[k];
    record.Short("ImprintOri", imprint.orientation, 9);
    record.Boolean("IsFilling", isFilling, 9);
    record.Boolean("IsStopper", isStopper, 9);
    if (!record.IsReading()) continue;
    imprint.body = TakeRecordedBody(record, recordedBodies);
    // These records have no anchoring length for stoppers, so it becomes 0.0, as in
    // AddBodyToImprint. The body has to be taken from the list before this choice, since it has
    // its place there in either case.
    if (isStopper) {
      options.stoppers.push_back({imprint.body, 0.0});
    } else {
      (isFilling ? fill : cut).imprints.push_back(imprint);
    }
  }
}

void Ext::DescribeStoppers(ZEOQDPolyRecord& record) {
  // For older records, this keeps the stoppers that DescribeImprints found among the imprints.
  if (record.GetVersion() < 13) return;
  int nbStoppers = static_cast<int>(options.stoppers.size());
  record.Count("NbStopperBodies", nbStoppers);
  if (nbStoppers == 0) return;
  int nbLengths = nbStoppers;
  record.Count("NbAnchoringLength", nbLengths);
  options.stoppers.resize(nbStoppers);
  // Lengths have a count of their own. With 2 stoppers and 3 lengths, the third length is still
  // read, into the unused variable, so that the record stays in step. With fewer lengths than
  // stoppers, the remaining stoppers keep the length they had.
  for (int k = 0; k < nbLengths; ++k) {
    double unused = 0.0;
    record.Length("AnchoringLength", k < nbStoppers ? options.stoppers[k].anchoringLength : unused);
  }
  if (!record.IsReading()) return;
  // Stoppers were declared as the last inputs, so their bodies can only be taken once the sewn
  // bodies and imprints have taken theirs.
  for (StopperBody& stopper : options.stoppers) stopper.body = TakeRecordedBody(record, recordedBodies);
}

// ---------------------------------------------------------------------------------------------------------------------
// Dumps

static void DumpFootprintAngles(ZEOKVXOutput& out, const char* heading, const char* disabled, const char* body,
                                const Ext::SideOptions& side) {
  // With a single angle, the second slot has no meaning and isn't printed.
  if (side.nbAngles == 0) {
    out << disabled;
  } else if (side.nbAngles == 2) {
    out << heading << side.angles[0] << " along body to sew, " << side.angles[1] << " (along " << body << " body)\n";
  } else {
    out << heading << side.angles[0] << " along body to sew only !  (not along " << body << " body)\n";
  }
}

void Ext::DumpExt(ZEOKVXOutput& out) {
  const auto& [cut, fill] = options.sides;
  const auto flag = [&](const char* label, bool value) { out << label << ZEOQDPolyTrueFalse(value) << "\n"; };
  const auto journal = [&](const char* label, const Request& request) {
    out << label << (request.journal ? "YES" : "NULL") << "\n";
  };
  const auto body = [&](const char* label, const ZEOBody* dumped) {
    if (dumped) out << label << ZEOQDPolyNameAndTag{dumped} << "\n";
  };
  ZEOQDPolyOperTopExt::DumpExt(out);
  ZEOQDPolyDumpTitle(out, 29, "#     ZEOQDPolySculptingTopExt::DumpExt   ");
  out << "\n#  Contextual SoftwareConfig - KVXLevel = " << kvxsetw(6)
      << GetKVXLevel(GetSoftwareConfiguration(), "ZEOQDPolySculptingTopExt::Dump") << "\n\n";
  body("  * BodyToSculpt  = ", &_BodyToSculpt);
  // Counts only bodiesToSew, so it prints 0 when the tool is the only body given.
  out << "\n  * Number of BodyToSew = " << static_cast<int>(options.bodiesToSew.size()) << "\n\n";
  for (const BodyToSew& sewn : options.bodiesToSew) {
    body("  * BodyToSew     = ", sewn.body);
    body("  * CuttingBody  =  ", sewn.connecting[Cut]);
    body("  * FillingBody  =  ", sewn.connecting[Fill]);
    out << "  * OutwardOrientation  =  " << sewn.orientation << "\n\n";
  }
  flag("  * RequestCutBody     =  ", cut.volume.isMade);
  flag("  * RequestFillBody    =  ", fill.volume.isMade);
  flag("  * RequestScarBody    =  ", options.scar.isMade);
  journal("  * JournalCutBody     =  ", cut.volume);
  journal("  * JournalFillBody    =  ", fill.volume);
  journal("  * JournalScarBody    =  ", options.scar);
  flag("  * CutOnlyForInlay     =  ", cut.isOnlyForInlay);
  flag("  * FillOnlyForInlay    =  ", fill.isOnlyForInlay);
  flag("  * _IgnoreLumpsNotConnectedToCuttingBody    =  ", cut.ignoresUnconnectedLumps);
  flag("  * _IgnoreLumpsNotConnectedToFillingBody    =  ", fill.ignoresUnconnectedLumps);
  flag("  * SplitMode           =  ", options.isSplitMode);
  flag("  * SplitBodyToSculpt   =  ", options.splitsBodyToSculpt);
  if (options.footprintMode != 0) {
    out << "*** ADVANCED MODE " << options.footprintMode << " minimizing the footprint \n";
    if (options.footprintMinLength) out << "  * with Minimal Length (mm) = " << *options.footprintMinLength << "\n";
    out << "  * Outward reference Direction = " << options.footprintDirection << "\n";
    DumpFootprintAngles(out, "  * Cutting Draft Angles (degrees) = ", "  * DISABLED for Cutting !\n", "cutting", cut);
    DumpFootprintAngles(out, "  * Filling Draft Angles (degrees) = ", "  * DISABLED for Filling !\n", "filling", fill);
  }
  for (const MatterBody& matter : options.matterBodies) body("  * MatterBody  =  ", matter.body);
  for (const Side side : {Cut, Fill}) {
    for (const ImprintBody& imprint : options.sides[side].imprints) {
      body(side == Cut ? "  * Cutting ImprintBody  =  " : "  * Filling ImprintBody  =  ", imprint.body);
      out << "    Imprint Orientation : " << imprint.orientation << "\n";
    }
  }
  for (const StopperBody& stopper : options.stoppers) {
    out << "  * Stopper ImprintBody  =  " << ZEOQDPolyNameAndTag{stopper.body} << " "
        << "          with Anchoring Length : " << stopper.anchoringLength << "\n";
  }
}

void Ext::DumpOutputExt(ZEOKVXOutput& out) {
  if (const ZEOBody* result = GetResult()) {
    ZEOQDPolyDumpResult(out, "ZEOQDPolySculptingTopOper", *result);
    out << "\n";
  }
  // A result that wasn't made is left out together with its journal, even if the caller gave one.
  const auto dump = [&](const char* name, const char* tag, const ZEOBody* body, const Request& request) {
    if (!body) return;
    out << name << "\n" << tag << kvxsetw(8) << body->GetTag() << "\n";
    if (request.journal) request.journal->Dump(out);
    out << "\n";
  };
  dump(" _CutVolume ", " Tag(CutResult) = ", _Sides[Cut].volume, options.sides[Cut].volume);
  dump(" _FillVolume ", " Tag(FillResult) = ", _Sides[Fill].volume, options.sides[Fill].volume);
  dump(" _ScarBody ", " Tag(ScarResult) = ", _Scar, options.scar);
}

// ---------------------------------------------------------------------------------------------------------------------
// Reference outputs

// Reads or writes the cut volume, the fill volume and the scar.
void Ext::DescribeOutput(ZEOQDPolyRecord& record, std::array<ZEOBody*, 3>& bodies) {
  // The order of the labels matches the arrays in WriteOutputExt and ValidateOutputExt. All of
  // them have to change together, as the bodies are matched by index only.
  static constexpr const char* Labels[][2] = {
      {"HasCutVolume", "CutVolume"}, {"HasFillVolume", "FillVolume"}, {"HasScarBody", "ScarBody"}};
  record.Header();
  record.Version("OutputStreamVersion", 1);
  for (int k = 0; k < 3; ++k) {
    bool isThere = bodies[k] != nullptr;
    record.Boolean(Labels[k][0], isThere);
    if (isThere) record.Object(Labels[k][1], bodies[k]);
    // When reading, refuses a record that announces a body but yields none. When writing, the two
    // sides agree already.
    record.Require(isThere == (bodies[k] != nullptr));
  }
}

void Ext::WriteOutputExt(ZEOKVXStream& stream) {
  // The base class writes its part of the stream first, and ValidateOutputExt reads it first as
  // well.
  ZEOQDPolyVolumeStepsTopExt::WriteOutputExt(stream);
  std::array<ZEOBody*, 3> bodies = {_Sides[Cut].volume, _Sides[Fill].volume, _Scar};
  ZEOQDPolyRecord record(stream, 1);
  DescribeOutput(record, bodies);
}

namespace {

struct ComparedNames {
  const char *body, *failed, *good;
};

// Two missing bodies count as equal, and a single missing one as a difference. The message names
// the side that is null: if there is a reference, it is the result.
bool Compare(ZEOBody* reference, ZEOBody* result, const ComparedNames& names, ZEOKVXOutput& out) {
  if (!reference && !result) return true;
  if (!reference || !result) {
    out << (reference ? "Result " : "Reference ") << names.body << " body NULL\n";
    return false;
  }
  const std::unique_ptr<ZEOKVXBodiesMapping> mapping(CreateBodiesMapping(reference, result, 0));
  if (mapping) mapping->Compute();
  // If no mapping could be created, the bodies count as the same, but no success line is printed.
  // Otherwise, status 0 means that they match.
  const bool isSame = !mapping || mapping->GetStatus() == 0;
  if (!isSame) out << names.failed << " Mapping FAILURE!!!\n\n";
  if (isSame && mapping) out << names.good << " Mapping SUCCESS\n";
  return isSame;
}

}  // namespace

// Returns 1 if the outputs match the recorded reference and 0 if not. A failure in the base class
// or in CheckOutputExt ends the comparison before the bodies are read.
unsigned char Ext::ValidateOutputExt(ZEOKVXStream& stream, ZEOKVXOutput& out, int version) {
  // Streams before version 12 are accepted without any comparison.
  if (version < 12) return 1;
  if (!ZEOQDPolyVolumeStepsTopExt::ValidateOutputExt(stream, out, version) || CheckOutputExt(out) != 0) return 0;
  out << "ZEOQDPolySculptingTopExt::ValidateOutputExt - Start\n";
  ZEOKVXTQBScaleManager scaling;
  std::array<ZEOBody*, 3> references{};
  ZEOQDPolyRecord record(stream, 1, scaling);
  DescribeOutput(record, references);
  const bool isRead = record.Close();
  out << "ReadReferenceOutput returns " << (isRead ? "OK" : "KO") << "\n";
  // An unreadable reference counts as a failure, and the loop below is then skipped, because its
  // bodies can't be relied on.
  bool isSame = isRead;
  static constexpr ComparedNames Names[] = {{"Cut", "Cut Volumes", "Cut Volume"},
                                            {"Fill", "Fill Volumes", "Fill Volume"},
                                            {"Scar", "Scar Bodies", "Scar Bodies"}};
  ZEOBody* const results[] = {_Sides[Cut].volume, _Sides[Fill].volume, _Scar};
  for (int k = 0; isRead && k < 3; ++k) {
    ZEOBody* reference = references[k];
    if (reference) {
      // The manager needs the factory that holds the reference before it can apply the scale. The
      // comparison then uses the image it returns instead of the body that was read.
      scaling.SetFactory(reference->GetContainer());
      scaling.ApplyScale();
      reference = ZEOKVXCast<ZEOBody>(scaling.ReadImage(reference));
    }
    // Compare stands to the left of && so that it still runs after a mismatch. The output then
    // reports on the cut, the fill and the scar, not just on the first difference.
    isSame = Compare(reference, results[k], Names[k], out) && isSame;
  }
  out << "ZEOQDPolySculptingTopExt::ValidateOutputExt - End\n";
  return isSame;
}

// ---------------------------------------------------------------------------------------------------------------------
// The operator

ZEO_POLY_OPERATOR_SOURCE(ZEOQDPolySculptingTopOper)

using Oper = ZEOQDPolySculptingTopOper;

// Returns the number of bodies so far, which is also the position of the new one, counted from 1.
// Only the address is kept, so the body must outlive its use by the operator.
int Oper::AddBodyToSew(ZEOBody& body, short orientation, ZEOBody* cuttingBody, ZEOBody* fillingBody) {
  auto& bodies = GetExtension().options.bodiesToSew;
  bodies.push_back({&body, orientation, {cuttingBody, fillingBody}});
  return static_cast<int>(bodies.size());
}

void Oper::SetCuttingSpecification(unsigned char onlyForInlay) {
  GetExtension().options.sides[Ext::Cut].isOnlyForInlay = onlyForInlay;
}
void Oper::SetFillingSpecification(unsigned char onlyForInlay) {
  GetExtension().options.sides[Ext::Fill].isOnlyForInlay = onlyForInlay;
}
// The connecting body belongs to the tool only; bodies added with AddBodyToSew bring their own.
// The inlay flag applies to the whole side and replaces what SetCuttingSpecification set before.
void Oper::SetCuttingBody(ZEOBody* body, unsigned char onlyForInlay) {
  GetExtension().options.tool.connecting[Ext::Cut] = body;
  SetCuttingSpecification(onlyForInlay);
}
void Oper::SetFillingBody(ZEOBody* body, unsigned char onlyForInlay) {
  GetExtension().options.tool.connecting[Ext::Fill] = body;
  SetFillingSpecification(onlyForInlay);
}
void Oper::EnableSplitMode(unsigned char splitBodyToSculpt) {
  GetExtension().options.isSplitMode = true;
  GetExtension().options.splitsBodyToSculpt = splitBodyToSculpt;
}

// Returns 0 for a null body, which isn't added, and otherwise the number of matter bodies. The
// journal to keep goes to index 0 and the one to remove to index 1, as DescribeRecord expects.
int Oper::AddMatterBody(ZEOBody* body, ZEOKVXJournalList* journalToKeep, ZEOKVXJournalList* journalToRemove) {
  if (!body) return 0;
  const auto share = [](ZEOKVXJournalList* journal) { return ZEORef<ZEOKVXJournalList>::Share(journal); };
  auto& bodies = GetExtension().options.matterBodies;
  bodies.push_back({body, {share(journalToKeep), share(journalToRemove)}});
  return static_cast<int>(bodies.size());
}
int Oper::AddBodyToImprint(ZEOBody* body, short orientation, unsigned char isFilling, unsigned char isStopper) {
  // Stoppers are kept apart from imprints, so their orientation and side are dropped and the
  // result counts stoppers. A null body also goes this way, and AddStopperBody returns 0 for it.
  if (!body || isStopper) return AddStopperBody(body, 0.0);
  auto& [cut, fill] = GetExtension().options.sides;
  (isFilling ? fill : cut).imprints.push_back({body, orientation});
  // Counts both sides together, so it isn't a position in the list of one side: a third cutting
  // imprint added when there is 1 filling imprint returns 4.
  return static_cast<int>(cut.imprints.size() + fill.imprints.size());
}
int Oper::AddStopperBody(ZEOBody* body, double anchoringLength) {
  if (!body) return 0;
  auto& stoppers = GetExtension().options.stoppers;
  stoppers.push_back({body, anchoringLength});
  return static_cast<int>(stoppers.size());
}

HRESULT Oper::EnableFootprintMinimization(const ZEOMathDirection& outwardDirection,
                                          const ZEORawColldouble& cuttingAngles, const ZEORawColldouble& fillingAngles,
                                          const double* minLength) {
  return GetExtension().EnableFootprintMinimization(outwardDirection, cuttingAngles, fillingAngles, minLength);
}
void Oper::SetPrivateFootprintMinimization(const ZEOMathDirection& outwardDirection, int mode, double cuttingAngle,
                                           double fillingAngle, const double* minLength) {
  GetExtension().SetPrivateFootprintMinimization(outwardDirection, mode, cuttingAngle, fillingAngle, minLength);
}

void Oper::RequestCutBody(ZEOKVXJournalList* journal, unsigned char ignoreLumpsNotConnected) {
  Ext::SideOptions& cut = GetExtension().options.sides[Ext::Cut];
  // Replaces the whole request, so a second call also replaces the journal of the first. The body
  // is requested even if the caller wants no journal.
  cut.volume = {true, ZEORef<ZEOKVXJournalList>::Share(journal)};
  cut.ignoresUnconnectedLumps = ignoreLumpsNotConnected;
}
void Oper::RequestFillBody(ZEOKVXJournalList* journal, unsigned char ignoreLumpsNotConnected) {
  Ext::SideOptions& fill = GetExtension().options.sides[Ext::Fill];
  fill.volume = {true, ZEORef<ZEOKVXJournalList>::Share(journal)};
  fill.ignoresUnconnectedLumps = ignoreLumpsNotConnected;
}
void Oper::RequestScarBody(ZEOKVXJournalList* journal) {
  GetExtension().options.scar = {true, ZEORef<ZEOKVXJournalList>::Share(journal)};
}

ZEOBody* Oper::GetCutBody() { return GetExtension().TakeVolume(Ext::Cut); }
ZEOBody* Oper::GetFillBody() { return GetExtension().TakeVolume(Ext::Fill); }
ZEOBody* Oper::GetScarBody(short& orientation1, short& orientation2) {
  // Both orientations are set whether or not there is a scar, so callers have to check the
  // returned body before they use them.
  orientation1 = GetExtension().GetScarOrientations()[0];
  orientation2 = GetExtension().GetScarOrientations()[1];
  return GetExtension().TakeScar();
}
HRESULT Oper::GetMatterBodyResults(int index, ZEOBody*& result1, ZEOBody*& result2) {
  const auto results = GetExtension().TakeResultsOfMatterBody(index);
  result1 = results[0];
  result2 = results[1];
  // The code is the same for each index, so only the two bodies tell the caller what was found.
  return S_OK;
}

Oper* ZEOCreatePolySculptingTopOper(ZEOGeoFactory* factory, ZEOTopData* topData, ZEOBody* bodyToSculpt,
                                    ZEOBody* toolBody, short side) {
  // Checked before anything is created, so a refusal leaves nothing to clean up.
  if (!ZEOQDPolyArePolyhedral(toolBody) || side == ZEOOrientationUnknown) return nullptr;
  Oper* created = ZEOCreatePolySculptingTopOper(factory, topData, bodyToSculpt);
  // The tool starts without connecting bodies. SetCuttingBody and SetFillingBody add them to this
  // same entry later.
  if (created) static_cast<Ext&>(created->GetPolyOperExtension()).options.tool = {toolBody, side, {}};
  return created;
}
Oper* ZEOCreatePolySculptingTopOper(ZEOGeoFactory* factory, ZEOTopData* topData, ZEOBody* bodyToSculpt) {
  if (!ZEOQDPolyArePolyhedral(bodyToSculpt)) return nullptr;
  return ZEOQDPolyCreateTopOperator<Oper>(factory, topData, *bodyToSculpt);
}

// Returns the same operator through its more general type. The null results of the function it
// calls are passed on.
ZEOPolyhedralSculptingOper* ZEOCreatePolyhedralSculptingOper(ZEOGeoFactory* factory, ZEOTopData* topData,
                                                             ZEOBody* bodyToSculpt, ZEOBody* toolBody, short side) {
  return ZEOCreatePolySculptingTopOper(factory, topData, bodyToSculpt, toolBody, side);
}
ZEOPolyhedralSculptingOper* ZEOCreatePolyhedralSculptingOper(ZEOGeoFactory* factory, ZEOTopData* topData,
                                                             ZEOBody* bodyToSculpt) {
  return ZEOCreatePolySculptingTopOper(factory, topData, bodyToSculpt);
}

// Has C linkage, so that it can be found by its plain name. The operator is created without a
// tool, because DescribeBodiesToSew restores either the tool or the bodies to sew from the record.
extern "C" ZEO_OPERATORS_API ZEOKVXOperator* ZEOLoadPolySculpting(ZEOKVXStream& stream, short level, short version) {
  ZEOQDPolyTopLoader loader(stream, level, version);
  Oper* loaded =
      ZEOCreatePolySculptingTopOper(loader.GetFactory(), &loader.GetTopData(), loader.GetChangedInput<ZEOBody>(1));
  if (loaded) {
    auto& extension = static_cast<Ext&>(loaded->GetPolyOperExtension());
    extension.recordedBodies = ZEOQDPolyTopLoader::Select<ZEOBody>(loader.GetChangedInputs());
    // The first changed input is the body to sculpt, which the creation above has already used. If
    // it stayed in the list, it would be taken for the first body to sew and the others would move
    // by one.
    extension.recordedBodies.RemoveAt(1);
    extension.recordedMatterBodies = ZEOQDPolyTopLoader::Select<ZEOBody>(loader.GetFurtherInputs());
  }
  // The lists have to be filled by now, since reading the record takes its bodies from them.
  // Finish is also called when no operator could be created.
  return loader.Finish(loaded);
}
