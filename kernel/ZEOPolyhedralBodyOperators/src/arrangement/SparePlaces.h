#pragma once

#include <vector>

#include "Band.h"

// Where a bar with many points gets spare vertices around it, so that its triangles don't become a fan of needles.
namespace Arrangement {

// Places inside a triangle above every fourth point on its bar k, every sixteenth and so on, each about as high as its
// row is wide.
std::vector<GridPoint> GetSparePlaces(const Band& band, const Element& element, int k);

// A long triangle is too low for one of these rows. Its places are on the other two bars, unless these have as many
// points already; they get their vertices later.
std::vector<BarDivisions::Entry> GetSparePlacesBeside(const Band& band, const Element& element, int k);

}  // namespace Arrangement
