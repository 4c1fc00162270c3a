/*
 * Decides which pieces of a divided extrusion are kept and which are rejected. Faces are
 * classified through the journal as sides or ends of the extrusion, and a piece that reaches an
 * open end has found no matter to end at. If a limit searches for the next matter, connected
 * pieces are joined into lumps, measured on a line along the axis and sorted. Each searching limit
 * then walks through them from its side. The selection marks are shared by both walks, so the
 * second adds to the first.
 */
#include "ZEOQDPolyPadPocketSelection.h"

#include <algorithm>
#include <cmath>
#include <limits>

#include "QDPolyBodyServices/ZEOQDPolyShadows.h"
#include "WQ2CLAMP/ZEODisjointSets.h"
#include "ZEOGeometricObjects/ZEOKVXJournal.h"
#include "ZEOMathematics/ZEOTolerance.h"
#include "ZEOQDModelInterfaces/ZEOTopology.h"

using Selection = ZEOQDPolyPadPocketSelection;

// Selects the pieces of each extruded volume separately.
void Selection::Select(const std::vector<Piece>& pieces, ZEOListPtrZEOCell& kept, ZEOListPtrZEOCell& rejected) const {
  std::vector<std::vector<Piece>> groups;
  ZEOMapOfPtrToInt groupOf;
  for (const Piece& piece : pieces) {
    // Insert succeeds for the first piece of a source only, which opens a new group. The stored
    // numbers start at 1, hence the subtraction below.
    if (groupOf.Insert(piece.source, static_cast<int>(groups.size()) + 1) == S_OK) groups.emplace_back();
    groups[groupOf.Get(piece.source) - 1].push_back(piece);
  }
  const bool hasOpenEnd = _Limits[0].isOpen || _Limits[1].isOpen;
  const bool hasNext = _Limits[0].next || _Limits[1].next;
  for (const std::vector<Piece>& group : groups) {
    // A single piece without an open end leaves nothing to choose, so it needs no search.
    if (hasNext && (hasOpenEnd || group.size() > 1)) {
      SelectUpToNext(group, kept, rejected);
    } else {
      for (const Piece& piece : group) (ReachesOpenEnd(*piece.volume) ? rejected : kept).Append(piece.volume);
    }
  }
}

void Selection::SelectUpToNext(const std::vector<Piece>& pieces, ZEOListPtrZEOCell& kept,
                               ZEOListPtrZEOCell& rejected) const {
  const int domain = _Extruded.domainOfVolume.Get(pieces.front().source);
  if (domain == 0) return;
  ZEOMathPoint start = _Extruded.referencePoints[domain - 1];
  const auto& reference = _Limits[0].reference ? _Limits[0].reference : _Limits[1].reference;
  // Position 0 on the line is where the search starts: at the profile, or at the fixed limit if
  // that is the reference.
  if (reference) start = start + *reference;

  std::vector<Extent> extents;
  for (const ZEOListPtrZEOCell& lump : FindLumps(pieces)) {
    const bool isBeyond = std::ranges::any_of(lump, [this](const ZEOCell* piece) { return ReachesOpenEnd(*piece); });
    if (const auto extent = isBeyond ? std::nullopt : GetExtent(lump, ZEOMathLine(start, _Axis))) {
      extents.push_back(*extent);
    } else {
      rejected.Append(lump);
    }
  }
  SelectUpToNext(extents);
  for (const Extent& extent : extents) (extent.isSelected ? kept : rejected).Append(extent.volumes);
}

// Solids that touch are one piece of matter, and so are volumes with a common wall.
std::vector<ZEOListPtrZEOCell> Selection::FindLumps(const std::vector<Piece>& pieces) {
  ZEODisjointSets sets(static_cast<int>(pieces.size()));
  ZEOMapOfPtrToInt pieceOfFace;
  for (int i = 0; i < std::ssize(pieces); ++i) {
    for (const ZEOCell* face : pieces[i].volume->GetCells(2)) {
      // A face that is already in the map belongs to an earlier piece, so the two are joined. If
      // pieces 0 and 2 share a wall, one list gets both and the other stays empty, to be erased
      // below.
      if (pieceOfFace.Insert(face, i) != S_OK) sets.Join(i, pieceOfFace.Get(face));
    }
  }
  std::vector<ZEOListPtrZEOCell> lumps(pieces.size());
  for (int i = 0; i < std::ssize(pieces); ++i) lumps[sets.Find(i)].Append(pieces[i].volume);
  std::erase_if(lumps, [](const ZEOListPtrZEOCell& lump) { return lump.Size() == 0; });
  return lumps;
}

bool Selection::ReachesOpenEnd(const ZEOCell& volume) const {
  if (!_Limits[0].isOpen && !_Limits[1].isOpen) return false;
  return std::ranges::any_of(volume.GetCells(2), [&](ZEOCell* face) {
    const FaceKind kind = GetKind(*face);
    return (_Limits[0].isOpen && kind.isEnd[0]) || (_Limits[1].isOpen && kind.isEnd[1]);
  });
}

bool Selection::ReachesBothEnds(const ZEOCell& volume) const {
  bool isEnd[2] = {};
  // The two ends are usually on different faces, so the flags are gathered over the whole volume.
  for (ZEOCell* face : volume.GetCells(2)) {
    const FaceKind kind = GetKind(*face);
    for (const int end : {0, 1}) isEnd[end] = isEnd[end] || kind.isEnd[end];
  }
  return isEnd[0] && isEnd[1];
}

ZEOListPtrZEOGeometry Selection::GetSources(const ZEOKVXJournalList& journal, ZEOCell& cell) {
  ZEOListPtrZEOGeometry sources = journal.GetFirsts(cell);
  // A cell that the operation didn't change may have no entry in the journal, and is then its own
  // source.
  sources.AppendOnce(&cell);
  return sources;
}

Selection::FaceKind Selection::GetKind(ZEOCell& face) const {
  FaceKind kind;
  for (const ZEOGeometry* source : GetSources(_Journal, face)) {
    kind.isSide = kind.isSide || _Extruded.sideFaces.Contains(source);
    for (const int end : {0, 1}) kind.isEnd[end] = kind.isEnd[end] || _Extruded.endFaces[end].Contains(source);
  }
  return kind;
}

// The line runs along a side edge of the extrusion, so a piece begins and ends on it with vertices of the faces that
// close it. If a piece doesn't reach the line, its points nearest to the line count.
std::optional<Selection::Extent> Selection::GetExtent(const ZEOListPtrZEOCell& volumes, const ZEOMathLine& line) const {
  Extent extent{volumes, std::numeric_limits<double>::infinity(), -std::numeric_limits<double>::infinity(), false};
  const double resolution = _Tolerance.GetResolution();
  std::vector<ZEOMathPoint> points;
  ZEOListPtrZEOCell faces;
  for (const ZEOCell* volume : volumes) faces.Append(volume->GetCells(2));
  for (ZEOCell* face : faces) {
    const FaceKind kind = GetKind(*face);
    const bool isEnd = kind.isEnd[0] || kind.isEnd[1];
    extent.hasEnd = extent.hasEnd || isEnd;
    // Pure side faces run along the axis and don't close the piece. A face that is both side and
    // end still counts.
    if (kind.isSide && !isEnd) continue;
    bool isBefore = false, isBehind = false;
    for (const ZEOCell* vertex : face->GetCells(0)) {
      static_cast<const ZEOVertex*>(vertex)->GetPoint(points.emplace_back());
      // A face from -3 to 4 goes into both lists, one from 2 to 5 only into behind. Within the
      // resolution of 0 it also counts for both.
      isBefore = isBefore || line.Project(points.back()) <= resolution;
      isBehind = isBehind || line.Project(points.back()) >= -resolution;
    }
    if (isBefore) extent.before.Append(face);
    if (isBehind) extent.behind.Append(face);
  }
  if (points.empty()) return std::nullopt;
  double nearest = std::numeric_limits<double>::infinity();
  for (const ZEOMathPoint& point : points) nearest = std::min(nearest, line.SquareDistanceTo(point));
  // If the nearest point is 3 away from the line, points up to 3 plus the resolution count, and
  // one at 5 is ignored.
  const double reach = nearest <= resolution * resolution ? resolution : std::sqrt(nearest) + resolution;
  for (const ZEOMathPoint& point : points) {
    if (line.SquareDistanceTo(point) > reach * reach) continue;
    extent.low = std::min(extent.low, line.Project(point));
    extent.high = std::max(extent.high, line.Project(point));
  }
  return extent;
}

void Selection::SelectUpToNext(std::vector<Extent>& extents) const {
  // The sum orders by the middle: 2 to 6 comes before 5 to 9. A limit with negative next walks
  // from the other end, and the order is restored for the second limit.
  std::ranges::stable_sort(extents, {}, [](const Extent& extent) { return extent.low + extent.high; });
  for (const int limit : {0, 1}) {
    if (_Limits[limit].next == 0) continue;
    if (_Limits[limit].next < 0) std::ranges::reverse(extents);
    SelectUpToNext(extents, limit);
    if (_Limits[limit].next < 0) std::ranges::reverse(extents);
  }
}

// The pieces are in the order in which the limit meets them. If the other limit ends the extrusion, the pieces from
// there on are selected, too.
void Selection::SelectUpToNext(std::vector<Extent>& extents, int limit) const {
  const Limit& other = _Limits[1 - limit];
  bool isEndToCome = std::ranges::any_of(extents, &Extent::hasEnd);
  for (auto next = extents.begin(); next != extents.end(); ++next) {
    Extent& extent = *next;
    // The side is 1 if all faces lie ahead of the start, -1 if all lie before it, and 0 if the
    // piece spans it. With next = 1, a piece from -8 to -2 is on the wrong side, but one that
    // spans the start can still be the first.
    const int side = extent.before.Size() == 0 ? 1 : extent.behind.Size() == 0 ? -1 : 0;
    if (extent.hasEnd) isEndToCome = false;
    if (side * _Limits[limit].next < 0) {
      // Pieces on the wrong side matter only if the other limit ends the extrusion there. They are
      // skipped until the piece with that end has come.
      if (other.next || isEndToCome) continue;
      extent.isSelected = true;
      if (other.reference) return;
    } else if (!isEndToCome) {
      return SelectFirstOnes({next, extents.end()}, _Limits[limit].next > 0 ? &Extent::behind : &Extent::before);
    } else {
      extent.isSelected = extent.isSelected || !other.reference;
    }
  }
}

// Selects the first piece, and those beside it that nothing hides from the start of the search.
void Selection::SelectFirstOnes(std::span<Extent> extents, ZEOListPtrZEOCell Extent::*facesAhead) const {
  extents[0].isSelected = true;
  if (extents.size() == 1) return;
  const ZEOMathPlane screen(ZEOMathPoint(), _Axis);
  std::vector<ZEOQDPolyShadows> shadows;
  for (Extent& extent : extents) {
    if ((extent.*facesAhead).Size() == 0) continue;
    const ZEOQDPolyShadows shadow(extent.*facesAhead, screen, _Tolerance.GetResolution());
    const auto isHiding = [&](const ZEOQDPolyShadows& other) { return other.IsOverlapping(shadow); };
    // The order from near to far matters, since each shadow is compared with those before it.
    // Hidden pieces cast shadows too: if A hides B and B alone overlaps C, then C isn't selected.
    if (std::ranges::none_of(shadows, isHiding)) extent.isSelected = true;
    shadows.push_back(shadow);
  }
}
