/*
 * Builds and edits a planar graph in which a bar consists of two opposite half-bars. The half-bars
 * that start at a vertex form a ring around it, and those that follow each other along a border
 * form a loop; a face chains its loops. Building calls are silent, whereas most edits consult the
 * registered observers, who can veto a removal or merge before anything changes. Removed elements
 * are only marked, after their links are undone where needed.
 */
#include "ZEOPolygonalTools/ZEOPolyPolygon2D.h"

#include <algorithm>
#include <utility>

#include "ZEOPolygonalTools/ZEOPolyPolygonObserver2D.h"

namespace {

// Adds the half-bar at the end of the ring around the vertex.
void Link(ZEOPolyHalfBar2D& half, ZEOPolyVertex2D& vertex) {
  half.start = &vertex;
  if (!vertex.first) {
    vertex.first = half.after = half.before = &half;
    return;
  }
  half.after = vertex.first;
  half.before = vertex.first->before;
  // With a single half-bar in the ring, both neighbours are that one, and these assignments close
  // a ring of two.
  half.before->after = half.after->before = &half;
}

void Unlink(ZEOPolyHalfBar2D& half) {
  ZEOPolyVertex2D& vertex = *half.start;
  // The vertex must not keep pointing to a half-bar that leaves. A null first means that no bar is
  // left. The half-bar keeps its own old links until it is linked again.
  if (vertex.first == &half) vertex.first = half.after == &half ? nullptr : half.after;
  half.before->after = half.after;
  half.after->before = half.before;
}

}  // namespace

// ---- Building ----

HRESULT ZEOPolyPolygon2D::AddVertex(ZEOPolyVertex2D*& vertex) {
  vertex = &_vertices.Add();
  return S_OK;
}

HRESULT ZEOPolyPolygon2D::AddVertex(const ZEOMathPoint2D& position, ZEOPolyVertex2D*& vertex) {
  AddVertex(vertex);
  return SetVertexPosition(vertex, position);
}

HRESULT ZEOPolyPolygon2D::SetVertexPosition(ZEOPolyVertex2D* vertex, const ZEOMathPoint2D& position) {
  if (!vertex) return E_FAIL;
  vertex->position = position;
  return S_OK;
}

HRESULT ZEOPolyPolygon2D::AddBar(ZEOPolyVertex2D* start, ZEOPolyVertex2D* end, ZEOPolyBar2D*& bar) {
  bar = nullptr;
  if (!start || !end) return E_FAIL;
  bar = &_bars.Add();
  bar->half[0].bar = bar->half[1].bar = bar;
  Link(bar->half[0], *start);
  Link(bar->half[1], *end);
  return S_OK;
}

HRESULT ZEOPolyPolygon2D::AddLoop(ZEOPolyVertex2D* vertex, ZEOPolyBar2D* first, ZEOPolyLoop2D*& loop) {
  loop = nullptr;
  ZEOPolyHalfBar2D* half = first ? first->GetHalfFrom(vertex) : nullptr;
  // A half-bar belongs to at most one loop, so a bar can border two loops, one for each direction.
  if (!half || half->loop) return E_FAIL;
  loop = half->loop = &_loops.Add();
  loop->first = half;
  return S_OK;
}

HRESULT ZEOPolyPolygon2D::GrowLoop(ZEOPolyLoop2D* loop, ZEOPolyBar2D* previous, ZEOPolyVertex2D* vertex,
                                   ZEOPolyBar2D* next) {
  if (!loop || !previous || !next) return E_FAIL;
  ZEOPolyHalfBar2D* back = previous->GetHalfFrom(vertex);
  ZEOPolyHalfBar2D* half = next->GetHalfFrom(vertex);
  if (!back || !half || back->GetTwin()->loop != loop) return E_FAIL;
  // Only the first half-bar may be reached again, which closes the loop. For a triangle of bars a,
  // b, c, start with a, then grow from a to b, b to c and c to a.
  if (half != loop->first && half->loop) return E_FAIL;
  back->GetTwin()->next = half;
  half->loop = loop;
  return S_OK;
}

HRESULT ZEOPolyPolygon2D::AddFace(ZEOPolyLoop2D* outerLoop, ZEOPolyFace2D*& face) {
  face = nullptr;
  if (!outerLoop || outerLoop->face) return E_FAIL;
  face = &_faces.Add();
  face->Append(*outerLoop);
  return S_OK;
}

// ---- Changes reported to observers ----

HRESULT ZEOPolyPolygon2D::RegisterObserver(ZEOPolyPolygonObserver2D* observer) {
  if (!observer) return E_FAIL;
  _observers.push_back(observer);
  return S_OK;
}

HRESULT ZEOPolyPolygon2D::UnregisterObserver(ZEOPolyPolygonObserver2D* observer) {
  const auto found = std::find(_observers.begin(), _observers.end(), observer);
  if (found == _observers.end()) return E_FAIL;
  _observers.erase(found);
  return S_OK;
}

template <class... Arguments>
HRESULT ZEOPolyPolygon2D::Notify(HRESULT (ZEOPolyPolygonObserver2D::*event)(Arguments...), Arguments... arguments) {
  for (ZEOPolyPolygonObserver2D* observer : _observers) {
    // The first failure ends the round, so observers registered later don't hear of the event.
    if (const HRESULT result = (observer->*event)(arguments...); result < 0) return result;
  }
  return S_OK;
}

HRESULT ZEOPolyPolygon2D::RemoveVertex(ZEOPolyVertex2D& vertex) {
  if (const HRESULT result = Notify(&ZEOPolyPolygonObserver2D::PrepareToRemoveVertex, &vertex); result < 0)
    return result;
  // The ring isn't touched, so bars at this vertex should be removed or moved beforehand.
  vertex.removed = true;
  return S_OK;
}

HRESULT ZEOPolyPolygon2D::RemoveBar(ZEOPolyBar2D& bar) {
  if (const HRESULT result = Notify(&ZEOPolyPolygonObserver2D::PrepareToRemoveBar, &bar); result < 0) return result;
  Unlink(bar.half[0]);
  Unlink(bar.half[1]);
  bar.removed = true;
  return S_OK;
}

HRESULT ZEOPolyPolygon2D::MergeVertices(ZEOPolyVertex2D& kept, ZEOPolyVertex2D& merged) {
  HRESULT result = Notify(&ZEOPolyPolygonObserver2D::PrepareToMergeVertices, &kept, &merged);
  if (result < 0) return result;
  // Unlinking advances merged.first, which ends the loop. A bar between the two vertices would now
  // start and end at the kept one, so it is removed, and observers are told.
  while (merged.first) {
    ZEOPolyHalfBar2D& half = *merged.first;
    Unlink(half);
    Link(half, kept);
    if (half.GetEnd() == &kept && (result = RemoveBar(*half.bar)) < 0) return result;
  }
  merged.removed = true;
  return S_OK;
}

HRESULT ZEOPolyPolygon2D::SplitBar(ZEOPolyBar2D& bar, ZEOPolyVertex2D& vertex, ZEOPolyBar2D*& newBar) {
  // The old end must be read before the second half-bar moves to the new vertex. Both parts then
  // run in the old direction, so the weight is copied with its sign.
  AddBar(&vertex, bar.GetEnd(), newBar);
  Unlink(bar.half[1]);
  Link(bar.half[1], vertex);
  newBar->weight = bar.weight;
  if (_observers.empty()) newBar->attribute = bar.attribute;
  return Notify(&ZEOPolyPolygonObserver2D::ReactToSplitBar, &bar, &vertex, newBar);
}

HRESULT ZEOPolyPolygon2D::MergeBars(ZEOPolyBar2D& kept, ZEOPolyBar2D& merged) {
  if (const HRESULT result = Notify(&ZEOPolyPolygonObserver2D::PrepareToMergeBars, &kept, &merged); result < 0) {
    return result;
  }
  // Weights count along the direction of a bar. Merging a weight of 1 into an opposite bar of
  // weight 1 gives 0.
  kept.weight += kept.GetStart() == merged.GetStart() ? merged.weight : -merged.weight;
  Unlink(merged.half[0]);
  Unlink(merged.half[1]);
  merged.removed = true;
  return S_OK;
}

HRESULT ZEOPolyPolygon2D::RemoveFace(ZEOPolyFace2D& face) {
  if (const HRESULT result = Notify(&ZEOPolyPolygonObserver2D::PrepareToRemoveFace, &face); result < 0) return result;
  DropFace(face);
  return S_OK;
}

HRESULT ZEOPolyPolygon2D::AnnounceFace(ZEOPolyFace2D& face) {
  return Notify(&ZEOPolyPolygonObserver2D::ReactToAddFace, &face);
}

// ---- Loops and faces ----

void ZEOPolyPolygon2D::DropFace(ZEOPolyFace2D& face) {
  for (ZEOPolyLoop2D* loop = face.first; loop; loop = loop->next) {
    // Clearing the loop of each half-bar also ends the walk: back at the first one, no loop is
    // found. The half-bars are then free for new loops.
    for (ZEOPolyHalfBar2D* half = loop->first; half && half->loop;) {
      half->loop = nullptr;
      half = std::exchange(half->next, nullptr);
    }
    loop->removed = true;
  }
  face.removed = true;
}

void ZEOPolyPolygon2D::DropLoopsAndFaces() {
  // Without a kept loop there is nothing to reset, which saves the pass over the bars.
  if (_loops.FindKept(0) == _loops.GetNbRanks()) return;
  for (ZEOPolyBar2D& bar : _bars) {
    for (ZEOPolyHalfBar2D& half : bar.half) {
      half.loop = nullptr;
      half.next = nullptr;
    }
  }
  for (ZEOPolyLoop2D& loop : _loops) loop.removed = true;
  for (ZEOPolyFace2D& face : _faces) face.removed = true;
}
