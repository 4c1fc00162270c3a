/*
 * Provides the operator that extrudes a profile and combines it with a body, apart from the
 * computation itself. A creation function checks the operands and returns null for unsuitable
 * ones, and loading from a stream goes through it too. The operator's setters and getters forward
 * to the extension, whose options hold the request and whose private members hold the state after
 * the last run. From these the extension declares its inputs, reads and writes its record, dumps
 * itself, and checks, writes and compares the intermediate body. Limits and modes have to be set
 * before the run, and the intermediate body is fetched after it.
 */
#include "public/ZEOQDPolyPadPocketTopOper.h"

#include <memory>

#include "ZEOGeometricObjects/ZEOGeoFactory.h"
#include "ZEOGeometricObjects/ZEOKVXOperator.h"
#include "ZEOMathStream/ZEOKVXOutput.h"
#include "ZEOQDModelInterfaces/ZEOTopology.h"
#include "ZEOQDPolyPadPocketTopExt.h"
#include "ZEOTopologicalObjects/ZEOKVXBodiesMapping.h"
#include "ZEOTopologicalObjects/ZEOTopJournalTools.h"
#include "ZEOTopologicalObjects/ZEOTopTools.h"
#include "framework/ZEOQDPolyCreateOperator.h"
#include "framework/ZEOQDPolyDump.h"
#include "framework/ZEOQDPolyLoader.h"
#include "framework/ZEOQDPolyRecord.h"

using Ext = ZEOQDPolyPadPocketTopExt;

// A target alone decides the mode of its limit. With targets {null, T} the start stays at offset 0
// and the end becomes Target with T. The array itself must not be null, only its entries may be.
Ext::ZEOQDPolyPadPocketTopExt(ZEOGeoPolyFactory& factory, const ZEOTopData& topData, ZEOBody& body, ZEOBody& profile,
                              ZEOBody* const targets[2], const ZEOMathDirection& direction)
    : ZEOQDPolyOperTopExt(factory, topData), _VolumeBody(body), _ProfileBody(profile) {
  options.direction = direction;
  for (const int i : {0, 1}) {
    if (!targets[i]) continue;
    options.limits[i].upTo = Limit::Target;
    options.limits[i].target = targets[i];
  }
}

// ---------------------------------------------------------------------------------------------------------------------
// Record and dump

void Ext::RequireDefinitionOfInputAndOutputObjects() {
  // The order is part of the stored format, because loading finds the read inputs by position: the
  // profile is 1 and the targets follow from 2. A missing target leaves no gap, so a target for
  // the end alone is also stored at 2.
  AddInputBody(&_VolumeBody, ZEOChangedInput);
  AddInputBody(&_ProfileBody, ZEOReadInput);
  for (const Limit& limit : options.limits) {
    if (limit.target) AddInputBody(limit.target, ZEOReadInput);
  }
}

// Serves both reading and writing, so the order of these calls is the layout of the record. A
// field that is moved or inserted makes existing records unreadable unless the version tells them
// apart.
void Ext::DescribeRecord(ZEOQDPolyRecord& record) {
  auto& [start, end] = options.limits;
  record.Direction("_ExtrusionDirection", options.direction);
  record.Length("_OffsetVal[0]", start.offset);
  record.Length("_OffsetVal[1]", end.offset);
  // The modes have to be known before the targets can be put in place. If only the end has a
  // target, it arrives in the start, the modes are read as 0 and 3, and the swap moves it to the
  // end. With two targets the start reads 3 and nothing is swapped; with none the swap exchanges
  // two nulls.
  record.Long("_UpToMode[0]", start.upTo);
  record.Long("_UpToMode[1]", end.upTo);
  // The factory assigns a single target to the start.
  if (record.IsReading() && start.upTo != Limit::Target) std::swap(start.target, end.target);
  for (const Limit& limit : options.limits) {
    // Accepts -2 to 3. There is no negative form of Target, so -3 is refused.
    record.Require(limit.upTo >= -Limit::Last && limit.upTo <= Limit::Target);
    // Other methods test either the mode or the pointer to recognize a target, so the two must
    // agree.
    record.Require((limit.upTo == Limit::Target) == (limit.target != nullptr));
  }
  record.Boolean("_IsLimitRefForNext[0]", start.isReferenceForNext);
  record.Boolean("_IsLimitRefForNext[1]", end.isReferenceForNext);
  record.Boolean("_AutoDirReversal", options.mayReverse);
  record.Boolean("_IntermediateResultRequested", options.wantsIntermediate);
  // The two journal flags are in the record only if an intermediate result was requested, so this
  // boolean has to be read before them.
  if (options.wantsIntermediate) {
    const auto describeJournal = [&](const char* label, ZEORef<ZEOKVXJournalList>& journal) {
      // When writing, the flag tells whether a journal is there. When reading, it is overwritten
      // from the record, and an empty journal is created so that a replay fills one as the
      // recorded run did.
      bool isRequested = static_cast<bool>(journal);
      record.Boolean(label, isRequested);
      if (isRequested && !journal) journal.Reset(new ZEOKVXJournalList(GetSoftwareConfiguration()));
    };
    describeJournal("IntermediateJournalRequested", options.intermediateJournal);
    describeJournal("ComplementaryJournalRequested", options.complementaryJournal);
  }
  record.Short("_BooleanOperType", options.type);
  record.Boolean("_ComplementProfileMode", options.usesComplement, 2);
}

// The order of the tests matters: IsAlongAxis is false for a target as well as for an offset, so
// the last branch is right only once targets are excluded.
static void DumpLimit(ZEOKVXOutput& out, const ZEOQDPolyPadPocketTopExt::Limit& limit) {
  if (limit.target) {
    out << "  * UP TO <Target Body> = " << ZEOQDPolyNameAndTag{limit.target};
  } else if (limit.IsAlongAxis()) {
    out << (limit.IsNext() ? "  * UP TO >> NEXT <<, " : "  * UP TO << LAST >>, ")
        << (limit.upTo < 0 ? " along Axis in NEGATIVE direction" : " along Axis in POSITIVE direction");
  } else {
    out << "  * signed Offset Value = " << limit.offset;
    if (limit.isReferenceForNext) {
      out << ", specified as reference defining the <<Next>> limit if any (instead of the profile by default)";
    }
  }
  out << "\n\n";
}

void Ext::DumpExt(ZEOKVXOutput& out) {
  ZEOQDPolyOperTopExt::DumpExt(out);
  ZEOQDPolyDumpTitle(out, 29, "#     ZEOQDPolyPadPocketTopExt::DumpExt");
  out << "\n#  Contextual SoftwareConfig - KVXLevel = " << kvxsetw(6)
      << GetKVXLevel(GetSoftwareConfiguration(), "ZEOQDPolyPadPocketTopExt::Dump") << "\n\n";
  out << "  * Volume Body = " << ZEOQDPolyNameAndTagInBrackets{&_VolumeBody} << "\n";
  out << "  * Profile Body = " << ZEOQDPolyNameAndTagInBrackets{&_ProfileBody} << "\n";
  out << "  Extrusion Direction = " << options.direction << "\n\n";
  out << " Limit Definition for START extremity :\n";
  DumpLimit(out, options.limits[0]);
  out << " Limit Definition for -END- extremity :\n";
  DumpLimit(out, options.limits[1]);
  out << " Automatic Direction Reversal is " << (options.mayReverse ? "<< * Allowed * >>" : ">>> not allowed ! <<<")
      << "\n\n";
  // Indexed by the type itself, so the texts must stay in the order of the enumerators. The range
  // test below keeps other values from reading past the table.
  constexpr const char* Types[] = {"ZEOBoolNone --> UNEXPECTED", "ZEOBoolUnion --> PAD", "ZEOBoolIntersection",
                                   "ZEOBoolRemoval --> POCKET"};
  out << "  Boolean operation Type = ";
  if (options.type >= ZEOBoolNone && options.type <= ZEOBoolRemoval) {
    out << Types[options.type] << "\n";
  } else {
    out << "Unexpected value =" << options.type << "\n";
  }
  out << "Complement Profile Mode : " << ZEOQDPolyTrueFalse(options.usesComplement) << "\n\n";
  if (options.wantsIntermediate) {
    out << "  output Intermediate Result Body has been requested " << (options.intermediateJournal ? "with" : "without")
        << " intermediate journal, " << (options.complementaryJournal ? "with" : "without")
        << " complementary journal\n";
  }
  out << "\n";
}

// ---------------------------------------------------------------------------------------------------------------------
// Outputs of a run, and their check

int Ext::CheckOutputExt(ZEOKVXOutput& out) {
  // The diagnostic of the base class stands if it is already an error or if there is no
  // intermediate body. The journals checked here can only turn it into an error, not improve it.
  const int diagnostic = ZEOQDPolyOperTopExt::CheckOutputExt(out);
  if (diagnostic == ZEOKVXOperator::CheckError || !options.wantsIntermediate || !_IntermediateResult) {
    return diagnostic;
  }
  ZEOListPtrZEOBody inputs;
  inputs.Append(&_VolumeBody);
  inputs.Append(&_ProfileBody);
  for (const Limit& limit : options.limits) {
    if (limit.target) inputs.Append(limit.target);
  }
  // The intermediate journal leads from all operands, including the targets, to the intermediate
  // body, which leaves them unchanged. They are therefore added as read inputs.
  bool isGood = CheckJournal("_ClientIntermediateJournal", options.intermediateJournal.Get(), _IntermediateResult,
                             inputs, ZEOReadInput);
  // The complementary journal covers the second step, from the body and the intermediate body to
  // the final result. The profile and the targets are no longer inputs there.
  inputs.RemoveAll();
  inputs.Append(&_VolumeBody);
  inputs.Append(_IntermediateResult);
  // The call stands before `isGood`, so that the second journal is checked and reported even if
  // the first one has failed.
  isGood = CheckJournal("_ClientComplementaryJournal", options.complementaryJournal.Get(), GetResult(), inputs,
                        ZEOChangedInput) &&
           isGood;
  return isGood ? diagnostic : ZEOKVXOperator::CheckError;
}

// Returns true if there is nothing to check, as the journals are optional. The messages go to the
// global trace, not to the output that CheckOutputExt receives.
bool Ext::CheckJournal(const char* name, ZEOKVXJournalList* journal, ZEOBody* result, const ZEOListPtrZEOBody& inputs,
                       ZEOTopCheckJournalType type) const {
  if (!journal || !result) return true;
  ZEOKVXOutput& trace = ZEOKVXOutput::GetOut();
  ZEOTopCheckJournal check(result, ZEOTopData(GetSoftwareConfiguration(), journal), trace);
  for (ZEOBody* input : inputs) check.AddInput(input, type);
  bool isGood = true;
  try {
    // A failed check arrives as a thrown error. It ends here and becomes a return value, so that
    // the caller can go on with the next journal.
    check.Run();
  } catch (ZEOError* error) {
    ZEOError::Flush(error);
    isGood = false;
  }
  trace << " ZEOQDPolyPadPocketTopExt::CheckOutputExt : " << name << " => " << (isGood ? "CheckOK" : "CheckError")
        << "\n";
  return isGood;
}

void Ext::DumpOutputExt(ZEOKVXOutput& out) {
  ZEOQDPolyOperTopExt::DumpOutputExt(out);
  out << "\n";
  if (_IntermediateResult) {
    out << " Intermediate Result = " << ZEOQDPolyNameAndTag{_IntermediateResult} << "\n";
    // A journal may be missing although the intermediate body is there, as each is requested
    // separately.
    const auto dumpJournal = [&](const char* name, const ZEORef<ZEOKVXJournalList>& journal) {
      if (!journal) return;
      out << "\n ZEOQDPolyPadPocketTopExt::DumpOutputExt : " << name << " = ";
      journal->Dump(out);
    };
    dumpJournal("_ClientIntermediateJournal", options.intermediateJournal);
    dumpJournal("_ClientComplementaryJournal", options.complementaryJournal);
  } else {
    out << " NO Intermediate result.\n";
  }
  out << (_DirectionReversed ? " The original direction has been REVERSED\n"
                             : " The original direction has been kept\n");
}

// Shared by WriteOutputExt and ValidateOutputExt, so that both use the same layout. When reading,
// `intermediate` has to be null on entry: it is left alone if the record has no body.
void Ext::DescribeOutput(ZEOQDPolyRecord& record, ZEOBody*& intermediate) {
  record.Header();
  record.Version("iVersion", 1);
  bool isThere = intermediate != nullptr;
  record.Boolean("HasIntermediateResult", isThere);
  if (isThere) record.Object("IntermediateResult", intermediate);
  // Matters when reading: a record that announces a body but yields null is rejected. When
  // writing, the condition holds already.
  record.Require(isThere == (intermediate != nullptr));
}

void Ext::WriteOutputExt(ZEOKVXStream& stream) {
  ZEOQDPolyRecord record(stream, 1);
  DescribeOutput(record, _IntermediateResult);
}

unsigned char Ext::ValidateOutputExt(ZEOKVXStream& stream, ZEOKVXOutput& out, int) {
  // Returns 0 if the reference can't be read, and otherwise whether it matches the computed body.
  // Two missing bodies match.
  out << "ZEOQDPolyPadPocketTopExt::ValidateOutputExt - Start\n";
  ZEOKVXTQBScaleManager scaling;
  ZEOBody* reference = nullptr;
  ZEOQDPolyRecord record(stream, 1, scaling);
  DescribeOutput(record, reference);
  const bool isRead = record.Close();
  out << "ReadReferenceOutput returns " << (isRead ? "OK" : "KO") << "\n";
  if (!isRead) return 0;
  // The container to scale is known only from the body just read, so scaling has to wait until the
  // record is closed. Afterwards the pointer is replaced by its image, and the comparison must use
  // that one.
  if (reference) {
    scaling.SetFactory(reference->GetContainer());
    scaling.ApplyScale();
    reference = ZEOKVXCast<ZEOBody>(scaling.ReadImage(reference));
  }
  const bool isSame = CompareIntermediate(reference, out);
  out << "   Intermediate Result Validation : " << (isSame ? "OK" : "KO") << "\n";
  out << "ZEOQDPolyPadPocketTopExt::ValidateOutputExt - End\n";
  return isSame;
}

bool Ext::CompareIntermediate(ZEOBody* reference, ZEOKVXOutput& out) const {
  const ZEOQDPolyNameAndTag referenceName{reference}, computedName{_IntermediateResult};
  if (!reference && !_IntermediateResult) {
    out << " computed & reference Intermediate Results are NULL !\n";
    return true;
  }
  if (!_IntermediateResult) {
    out << "<** computed Intermediate Result is not found !\n _RefIntermediateResult = " << referenceName << "\n";
    return false;
  }
  if (!reference) {
    out << "<** reference Intermediate Result is not found\n _ExtrudedBody = " << computedName << "\n";
    return false;
  }
  out << " reference Intermediate Result = " << referenceName << "\n _computed Intermediate Result = " << computedName
      << "\n";
  // The mapping is owned here. If none can be created, the bodies count as different, just as with
  // a status other than 0.
  const std::unique_ptr<ZEOKVXBodiesMapping> mapping(CreateBodiesMapping(reference, _IntermediateResult, 0));
  if (mapping) mapping->Compute();
  const bool isSame = mapping && mapping->GetStatus() == 0;
  if (!isSame) out << "<** intermediate bodies mapping failed\n";
  return isSame;
}

// ---------------------------------------------------------------------------------------------------------------------
// The operator

ZEO_POLY_OPERATOR_SOURCE(ZEOQDPolyPadPocketTopOper)

using Oper = ZEOQDPolyPadPocketTopOper;

// Replaces the whole limit, so that nothing of an earlier setting remains. Ranks other than 0 and
// 1 are ignored.
void Ext::SetLimit(int rank, const Limit& limit) {
  if (rank == 0 || rank == 1) options.limits[rank] = limit;
}
// If there is a target, it stays the limit.
void Ext::SetOffset(int rank, double offset, bool isReferenceForNext) {
  // The rank has to be tested here too, as the target is read before SetLimit makes its own test.
  // For a limit with target T, an offset of 5 gives {Target, 5, flag, T}; without a target it
  // gives {Offset, 5, flag, null}.
  if (rank != 0 && rank != 1) return;
  ZEOBody* const target = options.limits[rank].target;
  SetLimit(rank, {target ? Limit::Target : Limit::Offset, offset, isReferenceForNext, target});
}
void Oper::SetLimitToOffsetValue(int limit, double value, unsigned char isReferenceForNext) {
  GetExtension().SetOffset(limit, value, isReferenceForNext != 0);
}
void Oper::SetLimitToNextAlongAxis(int limit, unsigned char negative) {
  // The fields not named take their defaults, so an earlier offset or target is dropped. The sign
  // carries the direction: -1 against the axis, 1 along it.
  GetExtension().SetLimit(limit, {.upTo = negative ? -Ext::Limit::Next : Ext::Limit::Next});
}
void Oper::SetLimitToLastAlongAxis(int limit, unsigned char negative) {
  GetExtension().SetLimit(limit, {.upTo = negative ? -Ext::Limit::Last : Ext::Limit::Last});
}

// Without these three calls the defaults of Options apply: the extrusion is removed from the body,
// the direction is kept, and the profile itself is used rather than its complement.
void Oper::SetBooleanType(ZEODynBooleanType type) { GetExtension().options.type = type; }
void Oper::AllowAutomaticDirectionReversal() { GetExtension().options.mayReverse = true; }
void Oper::SetComplementaryProfileMode(unsigned char mode) { GetExtension().options.usesComplement = mode; }

// Without this call the checks of the intermediate journals are skipped and the record has no
// flags for them. Either journal may be left out, since later steps test each one before using it.
void Oper::RequestIntermediateResult(ZEOKVXJournalList* intermediateJournal, ZEOKVXJournalList* complementaryJournal) {
  Ext::Options& options = GetExtension().options;
  options.wantsIntermediate = true;
  options.intermediateJournal = ZEORef<ZEOKVXJournalList>::Share(intermediateJournal);
  options.complementaryJournal = ZEORef<ZEOKVXJournalList>::Share(complementaryJournal);
}
// Hands the body over and clears the extension's pointer. The output check, dump, writing and
// comparison need that pointer, so they have to come before this call.
ZEOBody* Oper::GetIntermediateResult() { return GetExtension().TakeIntermediateResult(); }

unsigned char Oper::GetDirectionReversalStatus() const { return GetExtension().IsDirectionReversed(); }
unsigned char Oper::IsResultInvariant() const { return GetExtension().IsResultInvariant(); }

static bool IsHomogeneousOf(const ZEOBody& body, short dimension) {
  return body.GetDimension() == dimension && body.IsHomogeneous(dimension);
}

ZEOQDPolyPadPocketTopOper* ZEOCreatePolyPadPocketTopOper(ZEOGeoFactory* factory, ZEOTopData* topData, ZEOBody* body,
                                                         ZEOBody* profile, ZEOBody* const limits[2],
                                                         const ZEOMathDirection& direction) {
  ZEOSoftwareConfiguration* configuration = topData ? topData->GetSoftwareConfiguration() : nullptr;
  // Exact bodies are accepted besides polyhedral ones if they are straight.
  const auto isUsable = [&](const ZEOBody* operand) {
    return ZEOQDPolyArePolyhedral(operand) || ZEOTopBodyTools::IsAStraightBody(configuration, operand);
  };
  if (!body || !profile || !IsHomogeneousOf(*body, 3) || !isUsable(body)) return nullptr;
  ZEOMathLine line;
  if (!IsHomogeneousOf(*profile, 1) && !IsHomogeneousOf(*profile, 2)) return nullptr;
  // An unbounded plane or line can pass the dimension test above, so it is excluded separately.
  // `line` only receives a result that isn't needed.
  if (ZEOTopBodyTools::GetInfinitePlanarBodySurface(profile) ||
      ZEOTopBodyTools::IsAnInfiniteLinearBody(profile, line)) {
    return nullptr;
  }
  // Each target is optional. Unlike the profile, it may be an infinite plane, but wires can't
  // limit the extrusion.
  for (const ZEOBody* target : {limits[0], limits[1]}) {
    if (!target) continue;
    if (target->GetDimension() < 2) return nullptr;
    if (!isUsable(target) && !ZEOTopBodyTools::GetInfinitePlanarBodySurface(target)) return nullptr;
  }
  return ZEOQDPolyCreateTopOperator<ZEOQDPolyPadPocketTopOper>(factory, topData, *body, *profile, limits, direction);
}

extern "C" ZEO_OPERATORS_API ZEOKVXOperator* ZEOLoadPolyPadPocket(ZEOKVXStream& stream, short level, short version) {
  // Version 3 has the fields of version 2.
  ZEOQDPolyTopLoader loader(stream, level, version == 3 ? short(2) : version);
  ZEOBody* const targets[2] = {loader.GetReadInput<ZEOBody>(2), loader.GetReadInput<ZEOBody>(3)};
  // Exactly one changed input is expected. Any other number gives a null body, which the creation
  // function answers with null.
  ZEOBody* body = loader.GetChangedInputs().Size() == 1 ? loader.GetChangedInput<ZEOBody>(1) : nullptr;
  // The default direction is only a placeholder, as DescribeRecord reads the real one along with
  // the other options.
  return loader.Finish(ZEOCreatePolyPadPocketTopOper(loader.GetFactory(), &loader.GetTopData(), body,
                                                     loader.GetReadInput<ZEOBody>(1), targets, ZEOMathDirection()));
}
