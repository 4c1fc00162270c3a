#pragma once

#include <span>

#include "ZEOPolyhedralMathematics/ZEOBVHTree.h"

// Leaves out elements that are farther from the others than the nearest one, and than `margin` more. It looks at all of
// them a few times, which takes much less than to build a tree, and keeps some too many. Where the others are many more
// it keeps all.
void EraseFarElements(ZEOBVHTree::Elements& elements, std::span<const ZEOBVHTree::Element> others, double margin);
