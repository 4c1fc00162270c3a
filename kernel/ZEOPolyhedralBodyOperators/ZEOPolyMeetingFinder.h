#pragma once

#include <vector>

#include "WQ2CLAMP/ZEOTypes.h"
#include "ZEOMathematics/ZEOTolerance.h"
#include "ZEOSysTS/ZEOExport.h"

class ZEOPolyBody;
class ZEOPolyCell;

// Two elements of a polyhedral body that meet: triangles of faces, bars of edges on no face, free vertices.
struct ZEOPolyMeeting {
  // Crossing: they pass through each other by more than the resolution. Overlap: triangles that lie on each other.
  // Contact: what else comes nearer than the resolution.
  enum Kind { Contact = 1, Crossing = 2, Overlap = 3 };

  ZEOPolyCell* cell[2];
  int element[2];  // triangle number in the mesh, rank of the bar from 1, 0 for a vertex
  Kind kind;
  double depth;  // how far they pass through each other; below 0 the distance between them
};

// Finds where a polyhedral body meets itself. Elements that share vertices meet only beyond what they share: neither a
// sharp fold nor a flat continuation is told.
class ZEO_KERNEL_API ZEOPolyMeetingFinder {
 public:
  explicit ZEOPolyMeetingFinder(const ZEOTolerance& tolerance) : _tolerance(tolerance) {}

  // Crossings alone are found much quicker.
  void SetWithContacts(unsigned char on) { _withContacts = on; }

  // 0 nothing met, 1 something met.
  HRESULT Run(const ZEOPolyBody& body);
  // In the order of cells and elements.
  const std::vector<ZEOPolyMeeting>& GetMeetings() const { return _meetings; }

 private:
  ZEOTolerance _tolerance;
  unsigned char _withContacts = 0;
  std::vector<ZEOPolyMeeting> _meetings;
};
