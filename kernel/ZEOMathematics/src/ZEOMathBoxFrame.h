#pragma once

#include <array>

#include "ZEOMathematics/ZEOMathBox.h"
#include "ZEOMathematics/ZEOMathPoint.h"

// The axes of an oriented box: unit, orthogonal, right-handed.
using ZEOMathBoxFrame = std::array<ZEOMathDirection, 3>;

inline constexpr ZEOMathBoxFrame ZEOMathModelFrame = {ZEOMathI, ZEOMathJ, ZEOMathK};

// The axes of the smallest box around the points. The model's own axes win a tie.
ZEOMathBoxFrame ZEOMathFindSmallestFrame(const ZEOMathPoint* points, int count);

// The principal axes of the points.
ZEOMathBoxFrame ZEOMathFindPrincipalFrame(const ZEOMathPoint* points, int count);

// The model's axis along which the direction runs, in either sense, up to a small angle; -1 when there is none.
int ZEOMathFindModelAxis(const ZEOMathDirection& direction, double angle);

// The box of the points in the coordinates of the frame, counted from the first point.
ZEOMathBox ZEOMathMeasureBox(const ZEOMathBoxFrame& frame, const ZEOMathPoint* points, int count);
