#pragma once

#include "QDPolyBasicOper/ZEOQDPolyTopOperator.h"
#include "ZEOQDModelInterfaces/ZEOOperatorOptions.h"

class ZEOQDPolyBodyBooleanTopExt;

// Union, intersection or removal of two bodies, or the part of a body on one side of another one. The journal tells
// which faces of the result come from which faces of the operands. Solids that touch become one volume, also far from
// the other body.
class ZEO_OPERATORS_API ZEOQDPolyBodyBooleanTopOper : public ZEOQDPolyTopOperator {
  ZEO_POLY_OPERATOR(ZEOQDPolyBodyBooleanTopOper, ZEOQDPolyTopOperator, ZEOQDPolyBodyBooleanTopExt)

  // Recorded, without effect.
  void DisableOperandsPersistency();
  // Solids of one body that touch stay apart, and faces that lie inside its matter stay in the result.
  void DisableSimplifyMode();
  // Faces of one operand that divide the matter of the result stay in it.
  void ForcePartitioningMode();
  // The journal also tells of volumes. There is no way back.
  void SetVolumeJournalMode(unsigned char on);
  unsigned char GetVolumeJournalMode() const;
};

// Of two volumes, one of them polyhedral at least, the other one polyhedral or straight. Null for other operands.
ZEO_OPERATORS_API ZEOQDPolyBodyBooleanTopOper* ZEOCreatePolyBooleanTopOper(ZEOGeoFactory* factory, ZEOTopData* topData,
                                                                           ZEODynBooleanType type, ZEOBody* first,
                                                                           ZEOBody* second);
// Keeps what of the body lies inside the clipping one (side 1) or outside (side -1). The body may also be a shell, the
// clipping one an infinite plane, whose inside is where its oriented normal points. Null for other operands and sides.
ZEO_OPERATORS_API ZEOQDPolyBodyBooleanTopOper* ZEOCreatePolyClippingTopOper(ZEOGeoFactory* factory, ZEOTopData* topData,
                                                                            short side, ZEOBody* body,
                                                                            ZEOBody* clipping);
