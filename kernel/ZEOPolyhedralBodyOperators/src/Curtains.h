#pragma once

#include <array>
#include <span>
#include <vector>

#include "ZEOMathematics/ZEOMathPoint.h"

class ZEOPolyBody;

// What closes gaps between parts of bodies. A part is what hangs together by edges.
struct Curtains {
  // Where a gap may open into a room: at the perpendiculars, hardly longer than gaps are wide, from the edges of each
  // part onto the faces of all others. Where neither the edge nor the other part goes on, the curtain does so by as
  // much as gaps are wide, since gaps may cross there. What is too long does no harm.
  std::vector<std::array<ZEOMathPoint, 3>> ends;
  // Where a gap with ends gets wider than gaps are.
  std::vector<std::array<ZEOMathPoint, 3>> widenings;
};
Curtains HangCurtains(std::span<const ZEOPolyBody* const> bodies, double gapSize, double resolution);
