/*
 * Holds the message texts in two constant tables and finds them by catalogue and key. The table in
 * which a message stands also classifies it: OperationNames only says what failed, while an entry
 * of Reasons normally explains why. ZEOError::GetNLSMessage relies on this: it fetches the text
 * with BuildMessage, and then asks GivesReason and IsOperationName whether and how to append a
 * reason. Nothing here changes at run time, so lookups need no lock.
 */
#include "WQ2CLAMP/ZEOMsgCatalog.h"

#include <algorithm>
#include <iterator>

namespace {

// Consists of pointers to literals only, so the tables are constant-initialized. Messages can
// therefore be built even while global objects are still under construction.
struct Message {
  // Part of the identity of a message: the same key in another catalogue would be a different
  // message.
  const char* catalogue;
  // Digits at the end of the key become the number of an error that is created without one, so
  // changing them also changes what ZEOError::GetId returns: "TopOpInCavityExtract_ERR_7418" gives
  // 7418.
  const char* key;
  const char* text;
};

constexpr char Operators[] = "QDPolyOperators";
constexpr char TopologicalOperators[] = "ZEOTopologicalOperators";
constexpr char TopologicalObjects[] = "ZEOTopologicalObjects";
// Has to be equal to KernelCatalogue in ZEOError.cpp. Otherwise the kernel's errors would show
// their keys, such as "KVXNullState", instead of their texts.
constexpr char Mathematics[] = "ZEOMathematics";

// These texts appear alone, or are followed by a reason.
constexpr Message OperationNames[] = {
    {Operators, "QDPolyInPolySculptingOpe_ERR_9200", "Sculpting failed"},
    {Operators, "QDPolyInPolySweepDraftOpe_ERR_9201", "Sweep with draft failed"},
    {Operators, "QDPolyInPolyConversionOpe_ERR_9202", "Conversion to a polyhedral body failed"},
    {Operators, "QDPolyInPolyBodyJoin_ERR_9203", "Join failed"},
    {Operators, "QDPolyInPolyBodyTrimShells_ERR_9204", "Trim of shells failed"},
    {Operators, "QDPolyInPolyBodySplitShells_ERR_9205", "Split of shells failed"},
    {Operators, "QDPolyInPolyBodyRoughOffset_ERR_9207", "Rough offset failed"},
    {Operators, "QDPolyInPolyBodyLinearExtrusion_ERR_9208", "Linear extrusion failed"},
    {Operators, "QDPolyInPolyBodyCheckerCleaner_ERR_9209", "Check of a body failed"},
    {Operators, "QDPolyInPolyBodyClose_ERR_9238", "Closing of a body failed"},
    {Operators, "QDPolyInPolyFillSweepRibbonOpe_ERR_9239", "Fill-sweep ribbon failed"},
    {Operators, "QDPolyInPolyRibbonWireWire_ERR_9290", "Ribbon between two wires failed"},
    {Operators, "QDPolyInPolyBooleanOp_ERR_9291", "Boolean operation failed"},
    {Operators, "QDPolyInPolyCavityExtract_ERR_9292", "Cavity extraction failed"},
};

// These are full sentences, except where a text ends with a colon. Such a text needs a detail,
// which the error supplies as its diagnostic text: "An option is not a number:" with the
// diagnostic "abc" is shown as "An option is not a number: abc". A new entry counts as a reason
// without further changes. If its text leaves the reason open, it also has to be excluded in
// GivesReason.
constexpr Message Reasons[] = {
    {Operators, "QDPolyInPolyOperatorCurrentRestriction_ERR_9210", "The operation cannot treat this input."},
    {Operators, "QDPolyInPolySculptingOpInconsistentOperand_ERR_9213", "The bodies shown do not fit together."},
    {Operators, "QDPolyInPolySplitTrimShellsNoExtrapol_ERR_9216",
     "The cutting element ends inside the body. Extend it."},
    {Operators, "QDPolyInPolyVolByTrimExtTooShort_ERR_9217", "The extension is too short."},
    {Operators, "QDPolyInPolyVolByTrimSurfNotClosed_ERR_9218", "The trimmed surface is not closed."},
    {Operators, "QDPolyInPolyProfileParallel_ERR_9224", "The profile is parallel to the direction."},
    {Operators, "QDPolyInPolyRoughOffsetOffsetValue_ERR_9225",
     "The offset value gives no result. Nearest possible value:"},
    {Operators, "QDPolyInPolyRoughOffsetBadInput_ERR_9226", "The input is invalid:"},
    {Operators, "QDPolyInPolyRoughOffsetInternalError_ERR_9227", "The computation failed."},
    {Operators, "QDPolyInPolyRoughOffsetSurfaceIntersection_ERR_9228", "The offsets of the shells meet."},
    {Operators, "QDPolyInPolyBodyCheckerCleaner_InvalidInput_ERR_9229", "The body is invalid."},
    {Operators, "QDPolyInPolyBody_InvalidInput_ERR_9230", "An input body is invalid."},
    {Operators, "QDPolyInPolySweepDraftBadProfile_ERR_9232", "The profile is invalid."},
    {Operators, "QDPolyInPolySolidSplitBadSplitter_ERR_9233", "The cutting element does not cut through the volume."},
    {Operators, "QDPolyInPolyLinearExtrusionInvalidValues_ERR_9235", "The limits of the extrusion are invalid."},
    {Operators, "QDPolyInPolySculptingOpCXInput_ERR_9240", "An exact body must have planar faces and straight edges."},
    {Operators, "QDPolyInPolyRibbonWireWireInvalidCoupling_ERR_9241", "The coupling is invalid."},
    {Operators, "QDPolyInPolyRibbonWireWireIntersectionInRes_ERR_9242", "The ribbon intersects itself."},
    {Operators, "QDPolyInPolyRibbonWireWireInvalidWires_ERR_9243", "The wires do not match."},
    {Operators, "QDPolyInPolyRoughOffsetThickSurfaceImpossible_ERR_9244", "No thick surface can be made."},
    {Operators, "QDPolyInPolyRoughOffsetThickSurfaceIntersection_ERR_9245", "The thick surface intersects itself."},
    {Operators, "QDPolyInFillRibbonBadPlanarTransition_ERR_9246", "The planar transition cannot be filled."},
    {Operators, "QDPolyInEnclosure_OutOfModelSizeResult_ERR_9247", "The result exceeds the model size."},
    {Operators, "QDPolyInOutOfRange_Input_ERR_9248", "The input exceeds the model size."},
    {Operators, "QDPolyInOffsetWithoutResult", "The offset value gives no result."},
    {Operators, "QDPolyInProfileWithoutArea", "The profile encloses nothing."},
    {Operators, "QDPolyInIsoValueWithoutResult", "The iso-value gives no result."},
    {Operators, "QDPolyInModelInUse", "Another operator still holds the model. Delete that one first."},
    {Operators, "QDPolyInProfilesThatMeet", "The profiles meet."},
    {Operators, "QDPolyInPartingLineWithoutResult", "No parting line was found."},
    {Operators, "QDPolyInSculptingWithoutConnectingBody", "A body to sew needs a cutting or a filling body."},
    {Operators, "QDPolyInSizesTooSmall", "The sizes of openings and gaps are too small for bodies this large."},
    {Operators, "QDPolyInOptionNotANumber", "An option is not a number:"},
    {Operators, "QDPolyInternalError", "The operation failed and tells no reason. Check its input and options."},

    {TopologicalOperators, "TopOpIntNotImplemented", "This combination is not available."},
    {TopologicalOperators, "TopOpInProfileParallelToDirection", "The profile is parallel to the direction."},
    {TopologicalOperators, "TopOpInCloseNonPlanarOpening", "An opening is not planar."},
    {TopologicalOperators, "TopOpInCloseInvalidOpening", "An opening cannot be closed."},
    {TopologicalOperators, "TopOpInNoIntersection", "The elements do not meet."},
    {TopologicalOperators, "TopOpInHybOpBodyNotIntersecting_ERR_6601", "The bodies do not intersect."},
    {TopologicalOperators, "TopOpInShellFromClosedWireOperator_ERR_6880", "The wires cross."},
    {TopologicalOperators, "TopOpInCavityExtract_ERR_7418", "No cavity was found."},
    {TopologicalOperators, "TopOpIntHybOpInvalidSplitTrimInput_ERR_7560", "The elements do not cut each other."},
    {TopologicalOperators, "TopOpInHybOpSplitHalfSpace_ERR_7565", "A half space needs an infinite plane."},
    {TopologicalOperators, "TopOpInHybOpInvalidSideSplitInput_ERR_7566", "The infinite plane cannot be split."},

    {TopologicalObjects, "TopObInBoolIncompleteSplit_ERR_4500", "The body is not cut through."},
    {TopologicalObjects, "TopObInSmartProjEqualSolution_ERR_4520", "Two results are equally near."},
    {TopologicalObjects, "TopObInCheckJournal", "The journal does not explain the result."},

    {Mathematics, "KVXNullState", "A needed object is missing."},
    {Mathematics, "KVXOutOfRange", "A position lies outside a list."},
    {Mathematics, "KVXInterrupt", "Interrupted by the user."},
};

// Returns null if there is no such message.
template <std::size_t Size>
const Message* Find(const Message (&messages)[Size], const ZEOString& catalogue, const ZEOString& key) {
  // Compares entry by entry, and the first match wins, so a second entry with the same catalogue
  // and key would never be shown. The tables need no particular order. The array is passed by
  // reference with its size, so both tables can be searched by the same function.
  const Message* found = std::ranges::find_if(
      messages, [&](const Message& message) { return catalogue == message.catalogue && key == message.key; });
  // The end of the array is no entry and must not be read, so it is turned into null, which
  // callers can test.
  return found == std::end(messages) ? nullptr : found;
}

}  // namespace

ZEOUnicodeString ZEOMsgCatalog::BuildMessage(const ZEOString& catalogue, const ZEOString& key,
                                             const ZEOUnicodeString& defaultText) {
  // A message belongs in one table only. If it stood in both, this text would win, and the message
  // would count as an operation name.
  const Message* message = Find(OperationNames, catalogue, key);
  if (!message) message = Find(Reasons, catalogue, key);
  if (message) return message->text;
  // An unknown message stays identifiable: GetNLSMessage passes no default text, so the user then
  // sees the message id itself.
  return defaultText.IsEmpty() ? key : defaultText;
}

// Works by exclusion. "QDPolyInPolyBodyJoin_ERR_9203" is an operation name and gives 0, while
// "QDPolyInPolyVolByTrimSurfNotClosed_ERR_9218" gives 1. An unknown key gives 1 as well, so
// GetNLSMessage adds no reason to it.
unsigned char ZEOMsgCatalog::GivesReason(const ZEOString& catalogue, const ZEOString& key) {
  // This one stands among the reasons because it is a full sentence, but it doesn't say what is
  // wrong with the input. Excluding it lets GetNLSMessage append the result of GetReason.
  return !IsOperationName(catalogue, key) &&
         !(catalogue == Operators && key == "QDPolyInPolyOperatorCurrentRestriction_ERR_9210");
}

unsigned char ZEOMsgCatalog::IsOperationName(const ZEOString& catalogue, const ZEOString& key) {
  // Only membership in the table counts, not the wording. An operation that is entered in Reasons
  // instead would lose the reason that GetNLSMessage appends.
  return Find(OperationNames, catalogue, key) != nullptr;
}
