#pragma once

#include "QDPolyBasicOper/ZEOQDPolyTopOperator.h"
#include "ZEOQDModelInterfaces/ZEOOperatorOptions.h"

class ZEOKVXJournalList;
class ZEOMathDirection;
class ZEOQDPolyPadPocketTopExt;

// Extrudes a profile between two limits and combines the matter with a body: adds it (a pad), removes it (a pocket, the
// default), or keeps what both have in common.
//
// Limit 0 is where the extrusion starts, limit 1 where it ends. Each is an offset from the profile (0 by default), a
// target body, or the next or the last matter of the body in that direction. The next matter is everything that no
// other matter hides. A pad ends where that matter begins. Of several profiles, those that find no matter are left out;
// the run fails if one finds it only under a part of its area. A pocket ends where the matter ends. A pocket that
// removes the whole body succeeds without a result.
class ZEO_OPERATORS_API ZEOQDPolyPadPocketTopOper : public ZEOQDPolyTopOperator {
  ZEO_POLY_OPERATOR(ZEOQDPolyPadPocketTopOper, ZEOQDPolyTopOperator, ZEOQDPolyPadPocketTopExt)

  // Sets the offset of a limit; a target body still takes precedence. With `isReferenceForNext`, the other limit
  // searches for the next matter from this offset, not from the profile.
  void SetLimitToOffsetValue(int limit, double value, unsigned char isReferenceForNext);
  // These set a limit to the next or the last matter of the body along the direction, or against it with `negative`.
  // They replace a target body.
  void SetLimitToNextAlongAxis(int limit, unsigned char negative);
  void SetLimitToLastAlongAxis(int limit, unsigned char negative);

  // Sets the last step: a union for a pad, a removal for a pocket, or an intersection.
  void SetBooleanType(ZEODynBooleanType type);
  // If a limit should end at matter and there is none, the run searches on the other side of the profile.
  void AllowAutomaticDirectionReversal();
  // Extrudes what the profile leaves free in its plane.
  void SetComplementaryProfileMode(unsigned char mode);

  // Requests the intermediate body, which the last step adds, removes or keeps. The first journal receives how it was
  // made, the second one how the result was made from it and the body. Both may be null.
  void RequestIntermediateResult(ZEOKVXJournalList* intermediateJournal, ZEOKVXJournalList* complementaryJournal);
  // Returns the intermediate body, which then belongs to the caller; the next call returns null. If it isn't taken, the
  // next run removes it.
  ZEOBody* GetIntermediateResult();

  // These describe the last run.
  unsigned char GetDirectionReversalStatus() const;
  // Returns whether the extrusion added nothing to the body, or had nothing in common with it.
  unsigned char IsResultInvariant() const;
};

// The body is a volume. The profile is a planar surface, a closed wire, or several wires in one plane, of which inner
// ones bound holes. A target is a surface or a volume, which may be an infinite plane, or null where the limit has
// none. Returns null for other operands.
ZEO_OPERATORS_API ZEOQDPolyPadPocketTopOper* ZEOCreatePolyPadPocketTopOper(ZEOGeoFactory* factory, ZEOTopData* topData,
                                                                           ZEOBody* body, ZEOBody* profile,
                                                                           ZEOBody* const limits[2],
                                                                           const ZEOMathDirection& direction);
