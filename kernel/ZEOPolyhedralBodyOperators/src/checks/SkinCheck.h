#pragma once

#include <vector>

class ZEOPolyBody;
class ZEOPolyCell;

namespace Checks {

struct Finding {
  unsigned int error;  // an error code of ZEOPolyBodyDiagnosis
  ZEOPolyCell* cell;
};

// An edge on a face, both identified by their tags.
struct BorderUse {
  int edge, face;
  int side;  // 1: the face lies on the left of the edge, -1 on its right, 0 on both sides
};

// The result of the check of faces, and of the edges and vertices between them.
struct SkinReport {
  std::vector<Finding> findings;  // each once, sorted by the tags of the cells
  std::vector<BorderUse> uses;    // by edge
  bool hasFreeBorder = false;     // a face has a border without an edge
  bool isOpen = false;            // the faces that bound matter don't pair up around an edge, or a volume has no faces
};

// A solid bounds matter with its volumes, or if it has none, with all its one-sided faces.
SkinReport CheckSkin(const ZEOPolyBody& body, bool isSolid, double resolution);

}  // namespace Checks
