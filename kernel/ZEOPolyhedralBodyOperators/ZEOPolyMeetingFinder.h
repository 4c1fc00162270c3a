#pragma once

#include <vector>

#include "WQ2CLAMP/ZEOTypes.h"
#include "ZEOMathematics/ZEOTolerance.h"
#include "ZEOSysTS/ZEOExport.h"

class ZEOPolyBody;
class ZEOPolyCell;

// Two elements of a polyhedral body that meet: triangles of faces, bars of edges on no face, free vertices.
struct ZEOPolyMeeting {
  // Crossing: the elements pass through each other by more than the resolution. Overlap: the triangles coincide in an
  // area. Contact: anything else that comes nearer than the resolution.
  enum Kind { Contact = 1, Crossing = 2, Overlap = 3 };

  ZEOPolyCell* cell[2];
  int element[2];  // triangle number in the mesh, rank of the bar from 1, 0 for a vertex
  Kind kind;
  double depth;  // how far the elements pass through each other; if negative, the distance between them
};

// Finds where a polyhedral body meets itself. Elements that share vertices meet only if they do so beyond what they
// share, so neither a sharp fold nor a flat continuation is reported.
class ZEO_KERNEL_API ZEOPolyMeetingFinder {
 public:
  explicit ZEOPolyMeetingFinder(const ZEOTolerance& tolerance) : _tolerance(tolerance) {}

  // Without contacts, only crossings are found, which is much faster.
  void SetWithContacts(unsigned char on) { _withContacts = on; }

  // Returns 0 if nothing meets, otherwise 1.
  HRESULT Run(const ZEOPolyBody& body);
  // Ordered by cells and elements.
  const std::vector<ZEOPolyMeeting>& GetMeetings() const { return _meetings; }

 private:
  ZEOTolerance _tolerance;
  unsigned char _withContacts = 0;
  std::vector<ZEOPolyMeeting> _meetings;
};
