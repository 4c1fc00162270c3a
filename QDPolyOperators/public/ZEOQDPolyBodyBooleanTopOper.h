#pragma once

#include "QDPolyBasicOper/ZEOQDPolyTopOperator.h"
#include "ZEOQDModelInterfaces/ZEOOperatorOptions.h"

class ZEOQDPolyBodyBooleanTopExt;

// Computes the union, intersection or difference of two bodies, or the part of a body on one side of another one. The
// journal reports which faces of the result come from which faces of the operands. Solids of one operand that touch are
// merged into one volume, even far from the other body. A clipping shell or plane only merges them if it cuts one of
// them.
class ZEO_OPERATORS_API ZEOQDPolyBodyBooleanTopOper : public ZEOQDPolyTopOperator {
  ZEO_POLY_OPERATOR(ZEOQDPolyBodyBooleanTopOper, ZEOQDPolyTopOperator, ZEOQDPolyBodyBooleanTopExt)

  // Is recorded, but has no effect.
  void DisableOperandsPersistency();
  // Solids of one body that touch aren't merged, and faces inside its matter are kept in the result.
  void DisableSimplifyMode();
  // Faces of one operand that divide the matter of the result are kept in it.
  void ForcePartitioningMode();
  // The journal also reports volumes. This can't be switched off again.
  void SetVolumeJournalMode(unsigned char on);
  unsigned char GetVolumeJournalMode() const;
};

// For two volumes, of which at least one is polyhedral, and the other one polyhedral or exact with planar faces.
// Returns null for other operands.
ZEO_OPERATORS_API ZEOQDPolyBodyBooleanTopOper* ZEOCreatePolyBooleanTopOper(ZEOGeoFactory* factory, ZEOTopData* topData,
                                                                           ZEODynBooleanType type, ZEOBody* first,
                                                                           ZEOBody* second);
// Keeps the part of the body inside the clipping body (side 1) or outside it (side -1). Both may also be shells, and
// the clipping body an infinite plane. The inside of a shell or plane is the side to which its oriented normals point.
// Parts that a shell or plane doesn't divide are kept or removed as a whole. The run fails if a shell divides nothing,
// but ends inside the body. Returns null for other operands and sides.
ZEO_OPERATORS_API ZEOQDPolyBodyBooleanTopOper* ZEOCreatePolyClippingTopOper(ZEOGeoFactory* factory, ZEOTopData* topData,
                                                                            short side, ZEOBody* body,
                                                                            ZEOBody* clipping);
