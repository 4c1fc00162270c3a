/*
 * Turns a wire into parallel lists of edges and orientations, and hands out such lists for a
 * strip's two boundaries, on the input wire and on the offset wire. The getters replace the
 * caller's edge list with the stored one, while the orientations and the side are optional.
 * Clearing empties both boundaries along with the strip, the offset wire and the error, so results
 * must be read before that.
 */
#include "extrusion/ZEOQDPolyWireStripEngine.h"

#include "ZEOQDModelInterfaces/ZEOTopology.h"

ZEOQDPolyWireStripEngine::ZEOQDPolyWireStripEngine(ZEOGeoPolyFactory& factory, ZEOBody& wire,
                                                   ZEOSoftwareConfiguration* configuration)
    : ZEOQDPolyBodyBasicEngine(factory, wire, configuration) {}

ZEOQDPolyWireStripEngine::~ZEOQDPolyWireStripEngine() = default;

void ZEOQDPolyWireStripEngine::ClearResults() {
  _Working.RemoveAll();
  _OffsetWire = _Strip = nullptr;
  _Error.Reset();
  _OnInput = _OnOffset = {};
}

void ZEOQDPolyWireStripEngine::AppendWireEdges(const ZEODomain& wire, ZEOListPtrZEOCell& edges,
                                               ZEORawCollint& orientations, int direction) {
  if (direction != 1 && direction != -1) return;
  const int count = wire.GetNbCells();
  for (int k = 1; k <= count; ++k) {
    short orientation = 1;
    edges.Append(wire.GetCell(direction > 0 ? k : count + 1 - k, &orientation));
    // Going backwards flips each edge as well as the order: orientations 1, 1, -1 give edges 3, 2,
    // 1 with 1, -1, -1.
    orientations.Append(orientation * direction);
  }
}

namespace {

template <class Boundary>
void CopyBoundary(const Boundary& boundary, ZEOListPtrZEOCell& edges, ZEORawCollint* orientations, short* side) {
  edges = boundary.cells;
  if (orientations) *orientations = boundary.orientations;
  if (side) *side = boundary.side;
}

}  // namespace

void ZEOQDPolyWireStripEngine::GetBoundaryEdgesFromInputWire(ZEOListPtrZEOCell& edges, ZEORawCollint* orientations,
                                                             short* side) const {
  CopyBoundary(_OnInput, edges, orientations, side);
}

void ZEOQDPolyWireStripEngine::GetBoundaryEdgesFromOffsetWire(ZEOListPtrZEOCell& edges, ZEORawCollint* orientations,
                                                              short* side) const {
  CopyBoundary(_OnOffset, edges, orientations, side);
}
