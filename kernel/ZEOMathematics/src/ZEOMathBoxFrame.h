#pragma once

#include <array>

#include "ZEOMathematics/ZEOMathBox.h"
#include "ZEOMathematics/ZEOMathPoint.h"

// The axes of an oriented box: orthogonal unit vectors (right-handed).
using ZEOMathBoxFrame = std::array<ZEOMathDirection, 3>;

inline constexpr ZEOMathBoxFrame ZEOMathModelFrame = {ZEOMathI, ZEOMathJ, ZEOMathK};

// Returns the axes of the smallest box around the points. The model's own axes are preferred if they are as good.
ZEOMathBoxFrame ZEOMathFindSmallestFrame(const ZEOMathPoint* points, int count);

// Returns the principal axes of the points.
ZEOMathBoxFrame ZEOMathFindPrincipalFrame(const ZEOMathPoint* points, int count);

// Returns the axis of the model to which the direction is parallel, in either sense and up to a small angle, or -1 if
// there is none.
int ZEOMathFindModelAxis(const ZEOMathDirection& direction, double angle);

// Returns the box of the points in the coordinates of the frame, relative to the first point.
ZEOMathBox ZEOMathMeasureBox(const ZEOMathBoxFrame& frame, const ZEOMathPoint* points, int count);
