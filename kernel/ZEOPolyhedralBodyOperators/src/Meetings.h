#pragma once

#include "Elements.h"

class ZEOTolerance;

namespace Checks {

struct Meeting {
  // Crossing: they pass through each other by more than the resolution. Overlap: triangles that lie on each other.
  // Contact: what else comes nearer than the resolution.
  enum Kind { Contact = 1, Crossing = 2, Overlap = 3 };

  int element[2];
  Kind kind;
  double depth;           // how far they pass through each other; below 0 the distance between them
  unsigned char isAlike;  // triangles that face the same way
};

// Contacts within a part, whose elements hang together, are many and cost most: conforming triangles all touch.
enum class Search { Crossings, AlsoContactsOfParts, AlsoContacts };

// All pairs of elements that meet beyond what they have in common, in their order. False when the places are no numbers
// to work with.
bool FindMeetings(const Elements& elements, const ZEOTolerance& tolerance, Search search,
                  std::vector<Meeting>& meetings);

}  // namespace Checks
