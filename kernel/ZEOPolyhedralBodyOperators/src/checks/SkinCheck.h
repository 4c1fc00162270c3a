#pragma once

#include <vector>

class ZEOPolyBody;
class ZEOPolyCell;

namespace Checks {

struct Finding {
  unsigned int error;  // of ZEOPolyBodyDiagnosis
  ZEOPolyCell* cell;
};

// An edge on a face, both known by their tags.
struct BorderUse {
  int edge, face;
  int side;  // 1: the face lies on the left of the edge, -1 on its right, 0 on both sides
};

// What the faces of a body, their edges and vertices make of each other.
struct SkinReport {
  std::vector<Finding> findings;  // each once, by the tags of the cells
  std::vector<BorderUse> uses;    // by edge
  bool hasFreeBorder = false;     // a face ends where it has no edge
  bool isOpen = false;            // the faces that bound matter don't pair up around an edge, or a volume has none
};

// A solid body bounds matter: with its volumes, or without them with all its one-sided faces.
SkinReport CheckSkin(const ZEOPolyBody& body, bool isSolid, double resolution);

}  // namespace Checks
