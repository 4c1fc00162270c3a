#pragma once

#include <vector>

#include "Band.h"

// A bar with many points gets spare vertices around it, so that its triangles don't become a fan of needles.
namespace Arrangement {

// Returns positions inside a triangle, above every fourth point on its bar k, every sixteenth and so on. Each is about
// as high above the bar as the points of its row are apart.
std::vector<GridPoint> GetSparePlaces(const Band& band, const Element& element, int k);

// Returns positions for the rows that are too high for a long triangle. They are on its other two bars, unless these
// have as many points already. The entries have no vertices yet.
std::vector<BarDivisions::Entry> GetSparePlacesBeside(const Band& band, const Element& element, int k);

}  // namespace Arrangement
