#pragma once

#include <span>

#include "ZEOPolyhedralMathematics/ZEOBVHTree.h"

// Removes elements whose distance from the others exceeds the smallest one by more than `margin`. Only looks at all
// elements a few times, which is much faster than building a tree, and therefore keeps some too many. If there are many
// more others than elements, keeps all.
void EraseFarElements(ZEOBVHTree::Elements& elements, std::span<const ZEOBVHTree::Element> others, double margin);
