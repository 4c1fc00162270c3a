#pragma once

#include "ZEOQDModelInterfaces/ZEOOperatorOptions.h"
#include "ZEOQDOperatorsInterfaces/ZEOIPQDTopOperator.h"

// Operators that make bodies of the cells of others, exact or polyhedral. Null arguments give no operator.

// The volume that shells bound, with the same faces. Their oriented normals point into the matter: one shell encloses a
// volume, and voids in it are what the others enclose. Else, or when a shell does not close, `Run` answers 1.
ZEO_KERNEL_API ZEOIPQDTopOperator* ZEOPQDCreateCloseOperator(ZEOGeoFactory* factory, ZEOTopData* topData,
                                                             ZEOBody* boundary);

// The free border of a body's shells as wires of the same edges. Domain and cell are always null and the mode 0.
ZEO_KERNEL_API ZEOIPQDTopOperator* ZEOPQDCreateTopBoundary(ZEOGeoFactory* factory, ZEOTopData* topData, ZEOBody* body,
                                                           ZEODomain* domain, ZEOCell* cell, ZEOHybPropagateMode mode);

// Tells a face that is nowhere wider than twice the gap size: the result is then a new body with that face, else there
// is none. `Run` answers 0 in both cases.
ZEO_KERNEL_API ZEOIPQDTopOperator* ZEOPQDCreateThinFaceAnalyzerOpe(ZEOGeoFactory* factory, ZEOTopData* topData,
                                                                   ZEOBody* face, double gapSize);

// Links a body to the cells of a support on which it lies.
class ZEO_KERNEL_API ZEOIPQDTopLayDown : public ZEOIPQDTopOperator {
 public:
  virtual void SetTolerance(double tolerance) = 0;
};
// Not available: null.
ZEO_KERNEL_API ZEOIPQDTopLayDown* ZEOPQDCreateLayDownOperator(ZEOGeoFactory* factory, ZEOTopData* topData,
                                                              ZEOBody* body, ZEOBody* support);
