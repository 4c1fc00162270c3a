#pragma once

#include "Elements.h"
#include "ZEOPolyhedralBodyOperators/ZEOPolyMeetingFinder.h"

class ZEOTolerance;

namespace Checks {

struct Meeting {
  int element[2];
  ZEOPolyMeeting::Kind kind;
  double depth;           // as there; 0 for an overlap in one plane
  unsigned char isAlike;  // triangles that face the same way
  // Of an overlap in one plane: it is no wider than the resolution, or a triangle that faces the other way lies there
  // too, as where thin layers lie flat.
  bool isInDoubt = false;
};

// Contacts within a part, whose elements hang together, are many and cost most: conforming triangles all touch.
enum class Search { Crossings, AlsoContactsOfParts, AlsoContacts };

// All pairs of elements that meet beyond what they have in common, in their order. False when the places are no numbers
// to work with.
bool FindMeetings(const Elements& elements, const ZEOTolerance& tolerance, Search search,
                  std::vector<Meeting>& meetings);
// The crossings of a few elements, which are flagged, with each other and with all others.
bool FindCrossingsOfSome(const Elements& elements, const ZEOTolerance& tolerance,
                         std::span<const unsigned char> isAsked, std::vector<Meeting>& meetings);

}  // namespace Checks
