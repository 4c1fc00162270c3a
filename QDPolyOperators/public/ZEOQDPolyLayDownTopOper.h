#pragma once

#include "QDPolyBasicOper/ZEOQDPolyTopOperator.h"
#include "WQ2CLAMP/ZEOColl.h"
#include "ZEOGeometricObjects/ZEOKVXJournal.h"

class ZEOQDPolyLayDownTopExt;

enum ZEOLayDownDiagnostic {
  NoLayDown = 301,
  BodyIsLyingOn = 302,        // the whole body lies on the support already, and is the result
  BodyHasBeenLaidDown = 303,  // the whole body was laid down
  BodyPartiallyLaid = 304
};

enum ZEOLayDownAnalysis {
  EmptyResult = 401,
  AlreadyLyingOn = 402,
  AfterComputationResultIsLayDown = 403,
  TooMuchResultDomain = 404,    // more domains than the body has
  NotEnoughResultDomain = 405,  // fewer domains than the body has
  DifferentExtremity = 406      // as many domains, but they don't cover the body
};

// Lays points or wires down on a support: each cell of the result refers to the support cell under it, and has a
// geometry there. Parts that are farther from the support than the tolerance are left out.
class ZEO_OPERATORS_API ZEOQDPolyLayDownTopOper : public ZEOQDPolyTopOperator {
  ZEO_POLY_OPERATOR(ZEOQDPolyLayDownTopOper, ZEOQDPolyTopOperator, ZEOQDPolyLayDownTopExt)

  // Sets the tolerance; the resolution of the factory by default.
  void SetTolerance(double tolerance);
  // Lays down a copy (the default), or the cells of the body itself.
  void SetDuplicationMode(unsigned char duplicate);
  // Is recorded, but has no effect.
  void SetSimplificationMode(unsigned char simplify);
  // Sets how the journal reports the image of a cell: as a Creation (the default) or as a Modification.
  void SetJournalType(ZEOKVXJournal::Type type);

  // These describe the last run.
  ZEOLayDownDiagnostic GetDiagnostic() const;
  ZEOLayDownAnalysis GetAnalysis() const;
  unsigned char IsResultFullyCoveringInitialBody() const;
  // Returns whether all open wires of the result end on the border of the support, and so cut it in two. The lists
  // receive the ends that don't, and their wires.
  unsigned char IsResultDisconnectingTargetBody(ZEOListPtrZEOCell& cells, ZEOListPtrZEODomain& domains);
};

// Returns null unless the body is polyhedral and holds points or wires, or is exact and holds points, and the support
// is polyhedral or an infinite plane.
ZEO_OPERATORS_API ZEOQDPolyLayDownTopOper* ZEOCreatePolyLayDownTopOper(ZEOGeoFactory* factory, ZEOTopData* topData,
                                                                       ZEOBody* bodyToLayDown, ZEOBody* support);
