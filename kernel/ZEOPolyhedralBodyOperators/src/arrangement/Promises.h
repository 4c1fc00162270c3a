#pragma once

#include "Regions.h"

namespace Arrangement {

// What each step from the regions on leaves as it was: the skin of every region is closed, and no two triangles have
// the same corners. Ends the program where that no longer holds, with the name of the step. It costs a fifth of the
// time, so that only tests ask for it, by the environment variable ZEOCheckArrangements. Libraries that are built
// without tests don't know that variable.
void CheckPromises(const Mesh& mesh, const Regions& regions, const char* step);

}  // namespace Arrangement
