#pragma once

#include "MeshCurves.h"

// Removes hooks: places where curves go back and forth within a few voxels, because they follow the roughness of the
// offset instead of the border below. There they take the direct path over the offset mesh, after which they may cross.
// Returns whether anything has changed.
bool RemoveHooks(MeshCurves& curves);
