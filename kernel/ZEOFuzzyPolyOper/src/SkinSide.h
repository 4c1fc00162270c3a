#pragma once

#include "DistanceField.h"
#include "SkinBorder.h"
#include "VoxelSurface.h"

// Reduces the closed surface around a skin to one side of the skin, as far as its border allows. Small holes are
// filled, and small pieces removed.
void KeepSkinSide(VoxelSurface& surface, const DistanceField& field, const SkinBorder& border, bool front,
                  double voxelSize);
