#pragma once

#include "MeshCurves.h"

// Where curves go forth and back within a few voxels, they follow the roughness of the offset, not the border below.
// There they take the direct way over the offset mesh, and may cross after that. Answers whether anything has changed.
bool RemoveHooks(MeshCurves& curves);
