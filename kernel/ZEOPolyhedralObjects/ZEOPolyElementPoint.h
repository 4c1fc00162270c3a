#pragma once

#include "ZEOPolyhedralMathematics/ZEOBVHTree.h"

class ZEOIPolyPoint;

// Creates a point on the curve or mesh of an element, at the position on the element that is nearest to `point`. If
// that is a vertex, creates the point of this vertex. Returns null for an element that is a vertex itself.
ZEO_KERNEL_API ZEOIPolyPoint* ZEOPolyCreatePointOnElement(const ZEOBVHTree::Element& element,
                                                          const ZEOMathPoint& point);
