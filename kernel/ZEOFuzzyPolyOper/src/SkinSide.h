#pragma once

#include "DistanceField.h"
#include "SkinBorder.h"
#include "VoxelSurface.h"

// Of the closed surface around a skin, keeps what lies on one side, as far as its border tells, without holes and
// crumbs.
void KeepSkinSide(VoxelSurface& surface, const DistanceField& field, const SkinBorder& border, bool front,
                  double voxelSize);
