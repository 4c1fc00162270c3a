#pragma once

#include <array>
#include <vector>

#include "ZEOMathematics/ZEOMathPoint.h"

class ZEOPolyBody;

// Where a gap between parts of a body may open into a room: surfaces that hang from the edges of each part down to
// every other part that they come near. A part is what hangs together by edges.
//
// At its ends a curtain goes on as far as gaps are wide, since gaps may cross there. What is too long does no harm.
std::vector<std::array<ZEOMathPoint, 3>> HangCurtains(const ZEOPolyBody& body, double gapSize, double resolution);
