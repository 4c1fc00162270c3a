#pragma once

#include "Elements.h"
#include "ZEOPolyhedralBodyOperators/ZEOPolyMeetingFinder.h"

class ZEOTolerance;

namespace Checks {

struct Meeting {
  int element[2];
  ZEOPolyMeeting::Kind kind;
  double depth;           // see ZEOPolyMeeting; 0 for an overlap in one plane
  unsigned char isAlike;  // triangles that face the same side
  // Only for an overlap in one plane: it is no wider than the resolution, or a triangle that faces the other side lies
  // there, too, as where thin layers lie flat.
  bool isInDoubt = false;
};

// Contacts within a connected part are many and take the most time, since all triangles of a conforming mesh touch.
enum class Search { Crossings, AlsoContactsOfParts, AlsoContacts };

// Finds all pairs of elements that meet beyond their common vertices, sorted by element. Returns false if a position
// isn't finite.
bool FindMeetings(const Elements& elements, const ZEOTolerance& tolerance, Search search,
                  std::vector<Meeting>& meetings);
// Finds the crossings of the elements that are flagged in `isAsked`, with each other and with all others. Returns false
// if a position isn't finite.
bool FindCrossingsOfSome(const Elements& elements, const ZEOTolerance& tolerance,
                         std::span<const unsigned char> isAsked, std::vector<Meeting>& meetings);

}  // namespace Checks
