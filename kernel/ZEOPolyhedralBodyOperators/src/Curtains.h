#pragma once

#include <array>
#include <span>
#include <vector>

#include "ZEOMathematics/ZEOMathPoint.h"

class ZEOPolyBody;

// Triangles that close gaps between shells of bodies. A shell consists of faces that are connected by edges.
struct Curtains {
  // Where a gap may open into a room. These are spanned by the perpendiculars, little longer than the gap size, from
  // the edges of each shell to the faces of all others. Where neither the edge nor the other shell continues, they are
  // extended by the gap size, because gaps may cross there. It does no harm if they are too long.
  std::vector<std::array<ZEOMathPoint, 3>> ends;
  // Where a gap that has ends becomes wider than the gap size.
  std::vector<std::array<ZEOMathPoint, 3>> widenings;
};
Curtains HangCurtains(std::span<const ZEOPolyBody* const> bodies, double gapSize, double resolution);
