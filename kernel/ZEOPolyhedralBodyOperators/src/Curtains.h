#pragma once

#include <array>
#include <span>
#include <vector>

#include "ZEOMathematics/ZEOMathPoint.h"

class ZEOPolyBody;

// Where a gap between parts of bodies may open into a room: at the perpendiculars, no longer than gaps are wide, from
// the edges of each part onto the faces of all others. A part is what hangs together by edges.
//
// Where neither the edge nor the other part goes on, the curtain does so by as much as gaps are wide, since gaps may
// cross there. What is too long does no harm.
std::vector<std::array<ZEOMathPoint, 3>> HangCurtains(std::span<const ZEOPolyBody* const> bodies, double gapSize,
                                                      double resolution);
