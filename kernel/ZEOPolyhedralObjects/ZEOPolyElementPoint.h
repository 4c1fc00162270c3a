#pragma once

#include "ZEOPolyhedralMathematics/ZEOBVHTree.h"

class ZEOIPolyPoint;

// The place of an element that is nearest to a point, as a new point on its curve or mesh: at a vertex of it when it
// lies there. Null for an element that is a vertex itself.
ZEO_KERNEL_API ZEOIPolyPoint* ZEOPolyCreatePointOnElement(const ZEOBVHTree::Element& element,
                                                          const ZEOMathPoint& point);
