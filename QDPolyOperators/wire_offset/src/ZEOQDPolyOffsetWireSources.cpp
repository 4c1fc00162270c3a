/*
 * Ties the vertices and bars of a polygon to source records, which tell what cell they come from
 * and how far they move. The rule reads these records to answer which offset, angle and corner
 * shape apply. The observer passes them on when bars are split or merged, and when the offset
 * creates new bars and vertices. The attributes are bare pointers, so the records must keep their
 * addresses while others are added, as the elements of a `std::deque` do at `emplace_back`.
 */
#include "ZEOQDPolyOffsetWireSources.h"

#include <cmath>

#include "ZEOGeometricObjects/ZEOGeoPolyCurve.h"

using Source = ZEOQDPolyOffsetWireSource;

// Projects the place onto the source's line. Beyond the ends, offset and rise stay those of the
// nearer end, but the height continues with the slope, limited to 1. With a line from (0, 0) to
// (10, 0), heights 0 and 20 and no rise, the place (12, 0) has the share 1.2, and its height is 20
// + 0.2 * 10 = 22.
ZEOQDPolyOffsetWirePoint Source::GetPoint(const ZEOMathPoint2D& place) const {
  const ZEOMathVector2D along = end.place - start.place;
  // A source without length, as at a crossing, would lead to a division by zero, so its middle is
  // taken.
  const double square = along.SquareNorm(), share = square > 0 ? (place - start.place) * along / square : 0.5;
  const double within = std::clamp(share, 0.0, 1.0), length = std::sqrt(square),
               ascent = (end.height - end.rise) - (start.height - start.rise);
  const double beyond = (share - within) * std::clamp(ascent, -length, length);
  return {place, std::lerp(start.offset, end.offset, within), std::lerp(start.height, end.height, within) + beyond,
          std::lerp(start.rise, end.rise, within)};
}

// Curve points are numbered from 1. For end 1, the cell is cast without a check, so it has to be
// an edge.
int Source::GetEndOfCurve(int end) const {
  return end == 1 ? static_cast<const ZEOEdge*>(cell)->GetPolyCurve()->GetNbPoints() : 1;
}

// ---------------------------------------------------------------------------------------------------------------------
// Corners

unsigned char ZEOQDPolyOffsetWireEngineRule2D::GetVertexOffset(ZEOPolyVertex2D* vertex, double& offset) {
  offset = _Offset;
  const auto* source = static_cast<const Source*>(Poly::GetAttribute(vertex));
  // The lower limit is applied before the sign, so it bounds the distance on either side. Without
  // a source, `_Offset` stays, and the result is still 1 if there is a sign.
  if (_OffsetSign != 0 && source) offset = _OffsetSign * std::max(source->start.offset - _Difference, _LeastOffset);
  return _OffsetSign != 0;
}

unsigned char ZEOQDPolyOffsetWireEngineRule2D::GetBarValue(ZEOPolyBar2D* bar, double& value) {
  const auto* source = static_cast<const Source*>(Poly::GetAttribute(bar));
  value = source ? _AngleSign * source->angle : 0;
  return _AngleSign != 0;
}

// Only sharp corners follow `_RoundedMode`. Other points get an arc, except in smooth bisector
// mode, where just the ends of wires keep theirs.
unsigned char ZEOQDPolyOffsetWireEngineRule2D::ApplyRoundOffset(ZEOPolyVertex2D* vertex) {
  const Source* source = ZEOQDPolyGetOffsetWireSource(vertex);
  if (source && source->isSharp) return _RoundedMode;
  return !_SmoothBisectorMode || (source && source->isEnd);
}

// Has to stay the exact opposite of `ApplyRoundOffset`, so that one of the two applies at each
// vertex.
unsigned char ZEOQDPolyOffsetWireEngineRule2D::ApplySharpOffset(ZEOPolyVertex2D* vertex, unsigned char& flag) {
  const Source* source = ZEOQDPolyGetOffsetWireSource(vertex);
  flag = _SmoothBisectorMode && !(source && source->isSharp);
  return !ApplyRoundOffset(vertex);
}

// Compares cells, not records, because one edge may have several records, like the copies from
// `MakeEndSource`. A bar with a source next to one without is a joint, too.
unsigned char ZEOQDPolyOffsetWireEngineRule2D::IsJoint(ZEOPolyBar2D* before, ZEOPolyBar2D* after) {
  const Source *first = ZEOQDPolyGetOffsetWireSource(before), *second = ZEOQDPolyGetOffsetWireSource(after);
  return (first ? first->cell : nullptr) != (second ? second->cell : nullptr);
}

// Unlike `GetVertexOffset`, returns 0 for a bar without a source. Halfway between offsets 2 and 4,
// with a difference of 0.5, the distance is 3 - 0.5 = 2.5.
unsigned char ZEOQDPolyOffsetWireEngineRule2D::GetOffsetOnBar(ZEOPolyBar2D* bar, ZEOPolyVertex2D* vertex,
                                                              double& offset) {
  offset = _Offset;
  const auto* source = static_cast<const Source*>(Poly::GetAttribute(bar));
  if (_OffsetSign == 0 || !source) return 0;
  offset = _OffsetSign * std::max(source->GetPoint(vertex->position).offset - _Difference, _LeastOffset);
  return 1;
}

// ---------------------------------------------------------------------------------------------------------------------
// Changes of a polygon

HRESULT
ZEOQDPolyOffsetWireEngineObserver2D::PrepareToRemoveBar(ZEOPolyBar2D*) {
  _HasChanges = true;
  return S_OK;
}

// Where wires cross, the new vertex moves like the points beside it, even on bars that come from no cell.
HRESULT ZEOQDPolyOffsetWireEngineObserver2D::ReactToSplitBar(ZEOPolyBar2D* bar, ZEOPolyVertex2D* vertex,
                                                             ZEOPolyBar2D* newBar) {
  _HasChanges = true;
  // Both parts share the record of the whole bar, so `GetPoint` still interpolates between the
  // original ends on either part.
  Poly::SetAttribute(newBar, Poly::GetAttribute(bar));
  auto* source = static_cast<Source*>(Poly::GetAttribute(bar));
  // A vertex that already has a record keeps it, so where two bars are split at the same vertex,
  // the first one decides.
  if (source && !Poly::GetAttribute(vertex)) {
    Source& crossing = _Sources.emplace_back();
    crossing.crossed = source;
    crossing.place = source->place;
    crossing.start = crossing.end = source->GetPoint(vertex->position);
    Poly::SetAttribute(vertex, &crossing);
  }
  return S_OK;
}

// The bar that leads from one side to the other at the end of a wire has to stay such a bar. Otherwise, a vertex is
// preferred to an edge as the source.
HRESULT
ZEOQDPolyOffsetWireEngineObserver2D::PrepareToMergeBars(ZEOPolyBar2D* kept, ZEOPolyBar2D* merged) {
  _HasChanges = _HasMergedBars = true;
  for (const ZEOPolyBar2D* bar : {kept, merged}) {
    const auto* source = static_cast<const Source*>(Poly::GetAttribute(bar));
    if (!source || source->cell || source->angle == 0) continue;
    Poly::SetAttribute(kept, Poly::GetAttribute(bar));
    return S_OK;
  }
  const Source *ofKept = ZEOQDPolyGetOffsetWireSource(kept), *ofMerged = ZEOQDPolyGetOffsetWireSource(merged);
  if (ofMerged && (!ofKept || ofMerged->cell->GetDimension() < ofKept->cell->GetDimension())) {
    Poly::SetAttribute(kept, Poly::GetAttribute(merged));
  } else if (ofMerged && ofMerged->cell != ofKept->cell) {
    // The record may be shared with other parts of a split bar, so a copy takes the second cell,
    // and theirs stays unchanged.
    Source& ofBoth = _Sources.emplace_back(*ofKept);
    ofBoth.second = ofMerged->cell;
    Poly::SetAttribute(kept, &ofBoth);
  }
  return S_OK;
}

// ---------------------------------------------------------------------------------------------------------------------
// The offset

HRESULT
ZEOQDPolyOffsetWireEngineObserver2D::ReactToAddBarFromBar(ZEOPolyBar2D* source, ZEOPolyBar2D* bar) {
  Poly::SetAttribute(bar, Poly::GetAttribute(source));
  return S_OK;
}

// Without a source, a closed wire would end there.
HRESULT ZEOQDPolyOffsetWireEngineObserver2D::ReactToAddBarFromVertex(ZEOPolyVertex2D* source, ZEOPolyBar2D* bar) {
  auto* ofVertex = static_cast<Source*>(Poly::GetAttribute(source));
  // The record of a crossing has no cell, so the bar gets that of the wire's bar which was split
  // there.
  Poly::SetAttribute(bar, ofVertex && ofVertex->crossed ? ofVertex->crossed : ofVertex);
  return S_OK;
}

HRESULT ZEOQDPolyOffsetWireEngineObserver2D::ReactToAddVertexFromVertex(ZEOPolyVertex2D* source,
                                                                        ZEOPolyVertex2D* vertex) {
  Poly::SetAttribute(vertex, Poly::GetAttribute(source));
  return S_OK;
}

HRESULT ZEOQDPolyOffsetWireEngineObserver2D::ReactToCornerOffset(ZEOPolyVertex2D* vertex, ZEOPolyBar2D* before,
                                                                 ZEOPolyBar2D* after, const ZEORawCollPV& cells,
                                                                 unsigned char*) {
  // Vertices and bars alternate, beginning with a vertex.
  const auto set = [&cells](int position, const void* source) {
    void* const attribute = const_cast<void*>(source);
    if (position % 2 == 1) {
      Poly::SetAttribute(static_cast<ZEOPolyVertex2D*>(cells[position]), attribute);
    } else {
      Poly::SetAttribute(static_cast<ZEOPolyBar2D*>(cells[position]), attribute);
    }
  };
  const Source* source = ZEOQDPolyGetOffsetWireSource(vertex);
  // A sharp corner belongs to its vertex as a whole, so that it becomes an edge of its own.
  if (source && (source->isSharp || source->cell->GetDimension() == 1)) {
    for (int position = 1; position <= cells.Size(); ++position) set(position, source);
    return S_OK;
  }
  const bool hasBefore = ZEOQDPolyGetOffsetWireSource(before), hasAfter = ZEOQDPolyGetOffsetWireSource(after);
  if (hasBefore && hasAfter) {
    const Source *first = MakeEndSource(*before, true), *second = MakeEndSource(*after, false);
    // Each edge gets the part of the arc up to the tangent of the wire. So a straight edge gets none: it would be
    // rotated when points are left out.
    double share = 0.5;
    // Without a tangent to compare with, the arc is halved.
    if (source) {
      const auto getAngle = [source](const ZEOPolyBar2D& bar) {
        const Source& ofBar = *ZEOQDPolyGetOffsetWireSource(&bar);
        return std::abs(source->tangent.GetAngleTo(ofBar.end.place - ofBar.start.place));
      };
      const double toBefore = getAngle(*before), toAfter = getAngle(*after);
      if (toBefore + toAfter > 0) share = toBefore / (toBefore + toAfter);
    }
    // With 9 cells and angles of 10 and 30 degrees, the share is 0.25 and the middle 3: cells 1
    // and 2 go to the edge before, vertex 3 to the corner, and 4 to 9 to the edge behind. If the
    // middle is a bar, it goes to the edge before.
    const int middle = 1 + static_cast<int>(std::lround(share * (cells.Size() - 1)));
    for (int position = 1; position <= cells.Size(); ++position) {
      set(position, position < middle ? first : position > middle ? second : middle % 2 == 1 ? source : first);
    }
  } else if (const auto* moved = static_cast<const Source*>(Poly::GetAttribute(vertex))) {
    // Around an end and on the way back, nothing comes from a cell, but later steps need to know how far it moves.
    Source& arc = _Sources.emplace_back();
    arc.place = moved->place;
    arc.start = arc.end = moved->start;
    for (int position = 1; position <= cells.Size(); ++position) set(position, &arc);
    // Where the arc touches a bar that comes from a cell, its outermost vertex gets the source of
    // the wire's vertex instead.
    if (hasBefore || hasAfter) set(hasBefore ? 1 : cells.Size(), source);
  }
  return S_OK;
}

// Copies the bar's record and shrinks it to one end, so that a range from 3 to 4 becomes 4 to 4 if
// `isBehind` is set. `Widen` recognizes arcs by these equal numbers. The bar must have a source,
// which the caller checks.
Source* ZEOQDPolyOffsetWireEngineObserver2D::MakeEndSource(const ZEOPolyBar2D& bar, bool isBehind) {
  Source& end = _Sources.emplace_back(*ZEOQDPolyGetOffsetWireSource(&bar));
  (isBehind ? end.from : end.to) = isBehind ? end.to : end.from;
  (isBehind ? end.start : end.end) = isBehind ? end.end : end.start;
  return &end;
}
