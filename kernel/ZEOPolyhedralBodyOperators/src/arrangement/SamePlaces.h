#pragma once

#include "Band.h"

namespace Arrangement {

// Gives points of the cut that coincide one number. A point may have several names, or lie on a vertex.
class SamePlaces {
 public:
  explicit SamePlaces(Band& band) : _band(band) {}

  // Merges points that are equal, also with vertices. Does nothing if no points were added since the last call.
  void Join();

 private:
  bool AreSame(int a, int b) const;
  void JoinWithVertices();

  Band& _band;
  int _nbJoined = 0;  // number of vertices at the last call
};

}  // namespace Arrangement
