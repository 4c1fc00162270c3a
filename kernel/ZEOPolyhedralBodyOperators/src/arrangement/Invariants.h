#pragma once

#include "Regions.h"

namespace Arrangement {

// Checks what each step from the regions on has to preserve: the skin of every region is closed, and no two triangles
// have the same corners. If that doesn't hold, aborts the program with the name of the step. This takes a fifth of the
// time, so only tests request it, by the environment variable ZEOCheckArrangements. Libraries that are built without
// tests ignore that variable.
void CheckInvariants(const Mesh& mesh, const Regions& regions, const char* step);

}  // namespace Arrangement
