#pragma once

#include "ZEOQDModelInterfaces/ZEOOperatorOptions.h"
#include "ZEOQDOperatorsInterfaces/ZEOIPQDTopOperator.h"

// Operators that create bodies from the cells of others, exact or polyhedral. For null arguments, there is no operator.

// Creates the volume that shells bound, with the same faces. The oriented normals point into the matter: one shell
// encloses a volume, and the others enclose cavities in it. Otherwise, or if a shell isn't closed, `Run` returns 1.
ZEO_KERNEL_API ZEOIPQDTopOperator* ZEOPQDCreateCloseOperator(ZEOGeoFactory* factory, ZEOTopData* topData,
                                                             ZEOBody* boundary);

// Creates wires from the free border of a body's shells, with the same edges. `domain` and `cell` are always null, and
// `mode` is 0.
ZEO_KERNEL_API ZEOIPQDTopOperator* ZEOPQDCreateTopBoundary(ZEOGeoFactory* factory, ZEOTopData* topData, ZEOBody* body,
                                                           ZEODomain* domain, ZEOCell* cell, ZEOHybPropagateMode mode);

// Finds whether a face is nowhere wider than twice the gap size. If so, the result is a new body with that face,
// otherwise there is none. `Run` returns 0 in both cases.
ZEO_KERNEL_API ZEOIPQDTopOperator* ZEOPQDCreateThinFaceAnalyzerOpe(ZEOGeoFactory* factory, ZEOTopData* topData,
                                                                   ZEOBody* face, double gapSize);

// Links a body to the cells of a support on which it lies.
class ZEO_KERNEL_API ZEOIPQDTopLayDown : public ZEOIPQDTopOperator {
 public:
  virtual void SetTolerance(double tolerance) = 0;
};
// Isn't available: returns null.
ZEO_KERNEL_API ZEOIPQDTopLayDown* ZEOPQDCreateLayDownOperator(ZEOGeoFactory* factory, ZEOTopData* topData,
                                                              ZEOBody* body, ZEOBody* support);
