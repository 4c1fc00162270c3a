#pragma once

#include "Band.h"

namespace Arrangement {

// Points of the cut may have several names, or lie on a vertex. Gives each place one number.
class SamePlaces {
 public:
  explicit SamePlaces(Band& band) : _band(band) {}

  // Merges equal points, also with vertices. Nothing is to do unless there are new ones since the last time.
  void Join();

 private:
  bool AreSame(int a, int b) const;
  void JoinWithVertices();

  Band& _band;
  int _nbJoined = 0;  // points for which it is known where they are the same
};

}  // namespace Arrangement
