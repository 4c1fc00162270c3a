#pragma once

#include "QDPolyBasicOper/ZEOQDPolyTopOperator.h"
#include "ZEOQDModelInterfaces/ZEOOperatorOptions.h"

class ZEOKVXJournalList;
class ZEOMathDirection;
class ZEOQDPolyPadPocketTopExt;

// Extrudes a profile between two limits and adds the matter to a body (a pad), takes it away (a pocket, as it is at
// first), or keeps what both have in common. Limit 0 is where the extrusion starts, limit 1 where it ends. Each of them
// is an offset from the profile, 0 at first, a target body, or the next or last matter of the body on the way: next is
// all that nothing hides. A pad ends where that matter begins, and has no part where the profile finds none; a pocket
// ends where the matter ends. A pocket that takes all of the body succeeds without a result.
class ZEO_OPERATORS_API ZEOQDPolyPadPocketTopOper : public ZEOQDPolyTopOperator {
  ZEO_POLY_OPERATOR(ZEOQDPolyPadPocketTopOper, ZEOQDPolyTopOperator, ZEOQDPolyPadPocketTopExt)

  // A target body stays the limit. As a reference the offset tells from where the other limit looks for the next
  // matter, which is the profile else.
  void SetLimitToOffsetValue(int limit, double value, unsigned char isReferenceForNext);
  // Both take the place of a target body.
  void SetLimitToNextAlongAxis(int limit, unsigned char negative);
  void SetLimitToLastAlongAxis(int limit, unsigned char negative);

  // Union for a pad, removal for a pocket, intersection.
  void SetBooleanType(ZEODynBooleanType type);
  // Where one limit ends at matter and there is none, the run looks for it on the other side of the profile.
  void AllowAutomaticDirectionReversal();
  // Extrudes what the profile leaves free in its plane.
  void SetComplementaryProfileMode(unsigned char mode);

  // The intermediate body is what the last step adds, takes away or keeps. The first journal tells how it was made, the
  // second one how the result came from it and the body. Both may be null.
  void RequestIntermediateResult(ZEOKVXJournalList* intermediateJournal, ZEOKVXJournalList* complementaryJournal);
  // It belongs to the caller then; the next call answers null. What nobody takes goes with the next run.
  ZEOBody* GetIntermediateResult();

  // Of the last run.
  unsigned char GetDirectionReversalStatus() const;
  // The extrusion added nothing to the body, or met none of it.
  unsigned char IsResultInvariant() const;
};

// The body is a volume, the profile a planar surface, a closed wire, or several in a plane; wires inside others bound
// holes. A target is a surface or volume, and may be an infinite plane; null where the limit has none. Null for other
// operands.
ZEO_OPERATORS_API ZEOQDPolyPadPocketTopOper* ZEOCreatePolyPadPocketTopOper(ZEOGeoFactory* factory, ZEOTopData* topData,
                                                                           ZEOBody* body, ZEOBody* profile,
                                                                           ZEOBody* const limits[2],
                                                                           const ZEOMathDirection& direction);
