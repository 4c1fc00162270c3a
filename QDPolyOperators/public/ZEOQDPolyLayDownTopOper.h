#pragma once

#include "QDPolyBasicOper/ZEOQDPolyTopOperator.h"
#include "WQ2CLAMP/ZEOColl.h"
#include "ZEOGeometricObjects/ZEOKVXJournal.h"

class ZEOQDPolyLayDownTopExt;

enum ZEOLayDownDiagnostic {
  NoLayDown = 301,
  BodyIsLyingOn = 302,        // All of the body lies on the support already: it is the result.
  BodyHasBeenLaidDown = 303,  // The whole body.
  BodyPartiallyLaid = 304
};

enum ZEOLayDownAnalysis {
  EmptyResult = 401,
  AlreadyLyingOn = 402,
  AfterComputationResultIsLayDown = 403,
  TooMuchResultDomain = 404,    // More domains than the body has.
  NotEnoughResultDomain = 405,  // Fewer.
  DifferentExtremity = 406      // As many, but they don't cover the body.
};

// Lays points or wires down on a support: each cell of the result lies on the support cell under it, with a geometry
// there. What is farther from the support than the tolerance is left out.
class ZEO_OPERATORS_API ZEOQDPolyLayDownTopOper : public ZEOQDPolyTopOperator {
  ZEO_POLY_OPERATOR(ZEOQDPolyLayDownTopOper, ZEOQDPolyTopOperator, ZEOQDPolyLayDownTopExt)

  // The resolution of the factory unless set.
  void SetTolerance(double tolerance);
  // Lays a copy, which is the default, or the cells of the body itself.
  void SetDuplicationMode(unsigned char duplicate);
  // Recorded, without effect.
  void SetSimplificationMode(unsigned char simplify);
  // What the journal calls the way from a cell to its image: Creation, unless set to Modification.
  void SetJournalType(ZEOKVXJournal::Type type);

  // Of the last run.
  ZEOLayDownDiagnostic GetDiagnostic() const;
  ZEOLayDownAnalysis GetAnalysis() const;
  unsigned char IsResultFullyCoveringInitialBody() const;
  // All open wires of the result end on the border of the support, so they cut it through. The lists receive the ends
  // that don't, with their wires.
  unsigned char IsResultDisconnectingTargetBody(ZEOListPtrZEOCell& cells, ZEOListPtrZEODomain& domains);
};

// The body is polyhedral and holds points or wires, or it is exact and holds points. The support is polyhedral or an
// infinite plane. Null otherwise.
ZEO_OPERATORS_API ZEOQDPolyLayDownTopOper* ZEOCreatePolyLayDownTopOper(ZEOGeoFactory* factory, ZEOTopData* topData,
                                                                       ZEOBody* bodyToLayDown, ZEOBody* support);
