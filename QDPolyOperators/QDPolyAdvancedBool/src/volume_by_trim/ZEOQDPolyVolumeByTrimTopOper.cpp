/*
 * Joins the public operator to the extension that does the work, and handles construction,
 * options, result requests, recording, dumps and reloading. The operator's setters hold nothing
 * themselves: they write to the options and request arrays of the extension. Requests are filed by
 * the role that a body has at the time of the call, so the body to join must be set before lists
 * are requested for it. One description of the record serves writing and reading, so its fields
 * must keep their order. Reloading finds the input bodies by position and sets them in the options
 * before the loader finishes.
 */
#include "public/ZEOQDPolyVolumeByTrimTopOper.h"

#include "ZEOGeometricObjects/ZEOGeoFactory.h"
#include "ZEOGeometricObjects/ZEOKVXOperator.h"
#include "ZEOMathStream/ZEOKVXOutput.h"
#include "ZEOQDModelInterfaces/ZEOTopology.h"
#include "ZEOQDPolyVolumeByTrimTopExt.h"
#include "framework/ZEOQDPolyCreateOperator.h"
#include "framework/ZEOQDPolyDump.h"
#include "framework/ZEOQDPolyLoader.h"
#include "framework/ZEOQDPolyVariables.h"

using Ext = ZEOQDPolyVolumeByTrimTopExt;

Ext::ZEOQDPolyVolumeByTrimTopExt(ZEOGeoPolyFactory& factory, const ZEOTopData& topData, ZEOBody& shellBody1,
                                 ZEOBody& shellBody2, short side1, short side2)
    : ZEOQDPolyVolumeStepsTopExt(factory, topData),
      _ShellBody1(shellBody1),
      _ShellBody2(shellBody2),
      _SidesToKeep{side1, side2} {
  // The default draft depends on the first side to keep, so this must run after the sides are
  // initialized.
  SetDefaultDraft();
}

// What a stopper leaves is reduced even without a connecting shape.
void Ext::SetDefaultDraft() {
  const bool isDisabled = ZEOQDPolyVariables::DisableZMinimizationFromStopper != 0;
  // Level -1 stands for the default reduction without a connecting shape, and 0 turns the draft
  // fields off in the record and in the dump.
  options.minimizationLevel = isDisabled ? 0 : -1;
  // For example, a first side of -1 gives a positive draft along K, and a first side of 1 gives a
  // negative one.
  options.isDraftPositive = !isDisabled && _SidesToKeep[0] == -1;
  options.draftDirection = isDisabled ? ZEOMathI : ZEOMathK;
}

void Ext::ManageVersioning() {
  ZEOQDPolyOperTopExt::ManageVersioning();
  _ReversesSlope = CheckVersioningLevel(ZEOKVXVersionLevel_QDPolyVolumeByTrim_ReverseSlope,
                                        ZEOQDPolyVariables::QDPolyVolumeByTrim_ReverseSlope);
}

// Compares addresses, not contents. If one body plays two roles, the earlier role wins, and a body
// to join is only recognized once it has been set. Without one, the null pointer matches no body.
int Ext::GetCategoryOf(const ZEOBody& body) const {
  return &body == &_ShellBody1         ? Shell
         : &body == &_ShellBody2       ? Extension
         : &body == options.bodyToJoin ? Joined
                                       : Unknown;
}

// ---------------------------------------------------------------------------------------------------------------------
// Record

// The inputs are distinguished by their positions, so a body that is missing before the stopper is recorded as well.
void Ext::RequireDefinitionOfInputAndOutputObjects() {
  // The bodies take positions 1 to 4, which ZEOLoadPolyVolumeByTrim asks for by number, so both
  // places must change together.
  AddInputBody(&_ShellBody1, ZEOChangedInput);
  AddInputBody(&_ShellBody2, ZEOChangedInput);
  // With a stopper but no body to join, null is added at position 3, which keeps the stopper at 4.
  // With neither, only the two shells are added.
  if (options.bodyToJoin || options.stopper) AddInputBody(options.bodyToJoin, ZEOChangedInput);
  if (options.stopper) AddInputBody(options.stopper, ZEOChangedInput);
  for (ZEODomain* domain : options.stopperDomains) {
    // The domains go to the further inputs, where the loader selects them by type and not by
    // position.
    if (domain) AddInputObject(domain, ZEOFurtherInput);
  }
}

namespace {

// Records which lists the caller has requested. In a replay, they belong to the operator. An incomplete request counts
// as none.
template <class Request, class... Lists>
void DescribeRequest(ZEOQDPolyRecord& record, Request& request, const char* const* labels, bool canBeMade,
                     Lists&... lists) {
  record.Boolean("_DeleteLists", request.ownsLists);
  bool isComplete = true;
  // The comma fold below runs from left to right, so each list takes the next label. Each flag
  // passes through the record before anything is decided, so that an incomplete request doesn't
  // shift the fields after it.
  const auto describeList = [&](auto& list) {
    bool isRequested = static_cast<bool>(list);
    record.Boolean(*labels++, isRequested);
    isComplete = isComplete && isRequested;
  };
  (describeList(lists), ...);
  // Lists are only made when reading. When writing, the pointers of the caller stay as they are.
  if (record.IsReading() && isComplete && canBeMade) {
    ((lists = std::make_shared<std::remove_reference_t<decltype(*lists)>>()), ...);
  }
}

}  // namespace

void Ext::DescribeRecord(ZEOQDPolyRecord& record) {
  record.Short("_SideToKeep1", _SidesToKeep[0]);
  record.Short("_SideToKeep2", _SidesToKeep[1]);
  if (record.IsReading()) {
    // This has to follow the reading of the sides: the loader creates the operator with sides of
    // 2, from which the constructor has derived a negative draft. If the record holds -1 as first
    // side, the default becomes positive here.
    SetDefaultDraft();
    options.keepsVolumesFromExtension = true;
  }
  record.Boolean("KeepVolumesFromExtension", options.keepsVolumesFromExtension, 2);
  record.Boolean("IgnoreLumpsNotConnectedToExtension", options.ignoresUnconnectedLumps, 3);
  record.Long("MinimizationLevel", options.minimizationLevel, 4);
  // The level is described first because it decides whether the draft fields follow. Writing and
  // reading thus take the same branch.
  if (options.minimizationLevel != 0) {
    // The optional length is recorded as a flag and a value. The value is present even if the flag
    // is false, as 0.0, so the number of fields doesn't vary. Only a true flag sets the option.
    bool hasMinLength = options.minLength.has_value();
    double minLength = options.minLength.value_or(0.0);
    record.Boolean("PositiveDraft", options.isDraftPositive, 4);
    record.Boolean("_WithMinLength", hasMinLength, 4);
    record.Double("_DraftAngles[0]", options.draftAngles[0], 4);
    record.Double("_DraftAngles[1]", options.draftAngles[1], 5);
    record.Length("_MinLength", minLength, 4);
    record.Direction("_DraftDirection", options.draftDirection, 4);
    // Derives the flag from the level before the field itself is described: -1 means that no
    // connecting shape was given, while a level of 1, for example, implies a draft.
    if (record.IsReading()) options.hasDraft = options.minimizationLevel != -1;
    record.Boolean("_HasDraft", options.hasDraft, 7);
    if (hasMinLength) options.minLength = minLength;
  }
  record.Length("GlobalAnchoringLength", options.anchoringLength, 6);
  int nbLengths = options.anchoringLengths.Size();
  record.Count("NbAnchoring", nbLengths, ZEOQDPolyRecord::FieldsLeft, 6);
  // When reading, this makes room for the lengths that the loop fills. When writing, the size is
  // already the same and nothing changes.
  options.anchoringLengths.SetSize(nbLengths);
  for (double& length : options.anchoringLengths) record.Length("AnchoringLength", length, 6);

  static constexpr const char* FaceLabels[] = {"_OriginFaces", "_ResultFaces", "_ResultOrientations"};
  for (int category = Shell; category <= Joined; ++category) {
    FaceRequest& request = faceRequests[category];
    // Lists for the body to join can only be made if that body is there, so it must be set before
    // a record is read.
    DescribeRequest(record, request, FaceLabels, category != Joined || options.bodyToJoin, request.originFaces,
                    request.resultFaces, request.orientations);
  }
  static constexpr const char* EdgeLabels[] = {"_BoundedFacesOrigins1", "_BoundedFacesOrigins2", "_ResultEdges",
                                               "_ResultOrientations"};
  // The requests are recorded in the order of EdgePairs and without naming the pair. Reordering
  // that table would assign recorded requests to other bodies.
  for (int pair = 0; pair < std::ssize(EdgePairs); ++pair) {
    const auto [first, second] = EdgePairs[pair];
    EdgeRequest& request = edgeRequests[pair];
    DescribeRequest(record, request, EdgeLabels, (first != Joined && second != Joined) || options.bodyToJoin,
                    request.origins1, request.origins2, request.resultEdges, request.orientations);
  }
}

// ---------------------------------------------------------------------------------------------------------------------
// Dumps

static void DumpBody(ZEOKVXOutput& out, const char* label, const ZEOBody* body) {
  if (body) out << label << ZEOQDPolyNameAndTagInBrackets{body} << "\n";
}

void Ext::DumpExt(ZEOKVXOutput& out) {
  ZEOQDPolyOperTopExt::DumpExt(out);
  ZEOQDPolyDumpTitle(out, 29, "#     ZEOQDPolyVolumeByTrimTopExt::DumpExt");
  out << "\n#  Contextual SoftwareConfig - KVXLevel = " << kvxsetw(6)
      << GetKVXLevel(GetSoftwareConfiguration(), "ZEOQDPolyVolumeByTrimTopExt::Dump") << "\n\n";
  DumpBody(out, "  * ShellBody1 ", &_ShellBody1);
  DumpBody(out, "  * ShellBody2 ", &_ShellBody2);
  // Both flags are dumped only with a body to join, though the record holds them in any case.
  if (options.bodyToJoin) {
    out << "\n";
    DumpBody(out, "  * BodyToJoin ", options.bodyToJoin);
    out << "  * KeepVolumesFromExtension " << ZEOQDPolyTrueFalse(options.keepsVolumesFromExtension) << "\n"
        << "  * IgnoreLumpsNotConnectedToExtension " << ZEOQDPolyTrueFalse(options.ignoresUnconnectedLumps) << "\n";
  }
  if (options.minimizationLevel != 0) {
    out << "\n*** ADVANCED MODE " << options.minimizationLevel
        << " minimizing volumes relimited by additional planes \n"
        << "  * Draft Direction = " << options.draftDirection << "\n"
        << "  * Draft orientation = " << (options.isDraftPositive ? "POSITIVE" : "NEGATIVE") << "\n"
        << "  * Draft Angles (degrees) = " << options.draftAngles[0] << " (along faces to keep), "
        << options.draftAngles[1] << " (along faces to minimize)\n";
    if (options.minLength) out << "  * with Min Length = " << *options.minLength << "\n";
  }
  out << "\n";
  DumpBody(out, "  * _StopperBody ", options.stopper);
  out << "\n";
  for (const int shell : {0, 1}) {
    out << "  * SideToKeep" << shell + 1 << " = ";
    if (_SidesToKeep[shell] == 1) out << " LEFT\n";
    if (_SidesToKeep[shell] == -1) out << " RIGHT\n";
  }
  // Puts one line together from its parts, such as " ResultFacesData[0]._OriginFaces " followed by
  // whether that list was requested.
  const auto dump = [&](const char* name, int request, const char* field, bool isSet) {
    out << name << request << field << ZEOQDPolyTrueFalse(isSet) << "\n";
  };
  // The index is the category: 0 for the first shell, 1 for the extension, 2 for the body to join.
  for (int i = 0; i < std::ssize(faceRequests); ++i) {
    const char* name = " ResultFacesData[";
    const FaceRequest& request = faceRequests[i];
    out << name << i << "]._DeleteLists " << static_cast<unsigned char>(request.ownsLists) << "\n";
    dump(name, i, "]._OriginFaces ", request.originFaces != nullptr);
    dump(name, i, "]._ResultFaces ", request.resultFaces != nullptr);
    dump(name, i, "]._ResultOrientations ", request.orientations != nullptr);
  }
  // The index is the position in EdgePairs, so 3 stands for the extension with the body to join.
  for (int i = 0; i < std::ssize(edgeRequests); ++i) {
    const char* name = " ResultEdgesData[";
    const EdgeRequest& request = edgeRequests[i];
    out << name << i << "]._DeleteLists " << static_cast<unsigned char>(request.ownsLists) << "\n";
    dump(name, i, "]._BoundedFacesOrigins1", request.origins1 != nullptr);
    dump(name, i, "]._BoundedFacesOrigins2", request.origins2 != nullptr);
    dump(name, i, "]._ResultEdges", request.resultEdges != nullptr);
    dump(name, i, "]._ResultOrientations", request.orientations != nullptr);
  }
}

void Ext::DumpOutputExt(ZEOKVXOutput& out) {
  const ZEOBody* result = GetResult();
  if (!result) return;
  ZEOQDPolyDumpResult(out, "ZEOQDPolyVolumeByTrimTopExt", *result);
  out << "\n";
}

// ---------------------------------------------------------------------------------------------------------------------
// The operator

ZEO_POLY_OPERATOR_SOURCE(ZEOQDPolyVolumeByTrimTopOper)

using Oper = ZEOQDPolyVolumeByTrimTopOper;

void Oper::SetBodyToJoin(ZEOBody* body, unsigned char keepVolumesFromExtension,
                         unsigned char ignoreLumpsNotConnectedToExtension) {
  Ext::Options& options = GetExtension().options;
  // Requests that were filed earlier aren't looked at again when this body changes.
  options.bodyToJoin = body;
  options.keepsVolumesFromExtension = keepVolumesFromExtension;
  options.ignoresUnconnectedLumps = ignoreLumpsNotConnectedToExtension;
}

void Oper::SetConnectingShape(ZEOBody& body, const ZEOMathDirection& draftDirection, unsigned char positiveDraft,
                              const double draftAngles[2], int minimizationLevel, const double* minLength,
                              unsigned char keepVolumesFromExtension,
                              unsigned char ignoreLumpsNotConnectedToExtension) {
  // The connecting shape is itself the body to join, so it replaces one that was set before.
  SetBodyToJoin(&body, keepVolumesFromExtension, ignoreLumpsNotConnectedToExtension);
  Ext::Options& options = GetExtension().options;
  options.minimizationLevel = minimizationLevel;
  options.draftDirection = draftDirection;
  options.hasDraft = true;
  options.isDraftPositive = positiveDraft;
  options.draftAngles = {draftAngles[0], draftAngles[1]};
  // Without this, a call with a null length would keep the minimum of an earlier call. The value
  // is copied, so the pointer isn't needed afterwards.
  options.minLength.reset();
  if (minLength) options.minLength = *minLength;
}

void Oper::AddStopperBody(ZEOBody* stopper, double globalAnchoringLength, const ZEOListPtrZEODomain& domains,
                          const ZEORawColldouble& lengths) {
  Ext::Options& options = GetExtension().options;
  options.stopper = stopper;
  options.anchoringLength = globalAnchoringLength;
  // The domains and lengths are added to those of earlier calls, whereas the stopper and the
  // global length are replaced.
  options.stopperDomains.Append(domains);
  options.anchoringLengths.Append(lengths);
}

// Returns a pointer to the list, which only deletes it if the caller has handed it over.
template <class List>
static std::shared_ptr<List> Hold(List& list, bool isOwned) {
  // An owned list is deleted with the last pointer, so it must have been created with new.
  // Otherwise the pointer shares ownership with an empty one: it isn't null, so the request counts
  // as made, but it deletes nothing, and the caller must keep the list alive.
  return isOwned ? std::shared_ptr<List>(&list) : std::shared_ptr<List>(std::shared_ptr<void>(), &list);
}

void Oper::RequestResultFacesFromBody(ZEOBody& body, ZEOListPtrZEOCell& originFaces, ZEOListPtrZEOCell& resultFaces,
                                      ZEORawCollint& orientations, unsigned char deleteLists) {
  const int category = GetExtension().GetCategoryOf(body);
  // Also keeps -1 from being used as an index below. The call then has no effect and reports
  // nothing.
  if (category == Ext::Unknown) return;
  const bool owns = deleteLists;
  // A later request for the same body replaces this one.
  GetExtension().faceRequests[category] = {owns, Hold(originFaces, owns), Hold(resultFaces, owns),
                                           Hold(orientations, owns)};
}

void Oper::RequestResultEdgesFromBodies(ZEOBody& body1, ZEOBody& body2, ZEOListPtrZEOCell& boundedFacesOrigins1,
                                        ZEOListPtrZEOCell& boundedFacesOrigins2, ZEOListPtrZEOCell& resultEdges,
                                        ZEORawCollint& orientations, unsigned char deleteLists) {
  Ext& extension = GetExtension();
  const int first = extension.GetCategoryOf(body1), second = extension.GetCategoryOf(body2);
  // The order of the bodies matters: shell and extension give index 0, extension and shell give 2.
  // An unknown body, or the same body twice, matches no pair, so the indexing of faceRequests
  // below only sees 0 to 2.
  const auto* pair =
      std::ranges::find_if(Ext::EdgePairs, [&](const auto& p) { return p[0] == first && p[1] == second; });
  if (pair == std::end(Ext::EdgePairs)) return;
  const bool owns = deleteLists;
  extension.edgeRequests[pair - Ext::EdgePairs] = {owns, Hold(boundedFacesOrigins1, owns),
                                                   Hold(boundedFacesOrigins2, owns), Hold(resultEdges, owns),
                                                   Hold(orientations, owns)};
  // Edges need the faces of at least one of their bodies.
  if (extension.faceRequests[first].resultFaces || extension.faceRequests[second].resultFaces) return;
  // The operator owns these lists, as the caller hasn't asked for the faces. If the caller does so
  // later for this body, that request takes their place.
  extension.faceRequests[first] = {true, std::make_shared<ZEOListPtrZEOCell>(), std::make_shared<ZEOListPtrZEOCell>(),
                                   std::make_shared<ZEORawCollint>()};
}

Oper* ZEOCreatePolyVolumeByTrimTopOper(ZEOGeoFactory* factory, ZEOTopData* topData, ZEOBody* shellBody1,
                                       ZEOBody* shellBody2, short sideToKeep1, short sideToKeep2) {
  // Tested before the pointers are dereferenced below. Callers must expect null.
  if (!ZEOQDPolyArePolyhedral(shellBody1, shellBody2)) return nullptr;
  return ZEOQDPolyCreateTopOperator<Oper>(factory, topData, *shellBody1, *shellBody2, sideToKeep1, sideToKeep2);
}

extern "C" ZEO_OPERATORS_API ZEOKVXOperator* ZEOLoadPolyVolumeByTrim(ZEOKVXStream& stream, short level, short version) {
  ZEOQDPolyTopLoader loader(stream, level, version);
  // The sides of 2 only fill the parameters. DescribeRecord replaces them with the recorded ones
  // when it reads.
  Oper* loaded =
      ZEOCreatePolyVolumeByTrimTopOper(loader.GetFactory(), &loader.GetTopData(), loader.GetChangedInput<ZEOBody>(1),
                                       loader.GetChangedInput<ZEOBody>(2), 2, 2);
  if (loaded) {
    Ext::Options& options = static_cast<Ext&>(loaded->GetPolyOperExtension()).options;
    // Set before Finish is called, since DescribeRecord makes lists for the body to join only if
    // this pointer is set.
    options.bodyToJoin = loader.GetChangedInput<ZEOBody>(3);
    options.stopper = loader.GetChangedInput<ZEOBody>(4);
    options.stopperDomains = ZEOQDPolyTopLoader::Select<ZEODomain>(loader.GetFurtherInputs());
  }
  return loader.Finish(loaded);
}
