/*
 * Finds where the edges of one tree touch, cross or run along the faces of another, and reports
 * points for each pair of edge and face. Run pairs bars with triangles through their boxes, and
 * BarOnTriangle reduces each pair to a stretch of the bar. The resulting meetings are grouped by
 * edge and then by face, and GetPoints joins the stretches of a group. The iterator then serves
 * the pairs of the edge at its current position.
 */
#include "ZEOPolyhedralBodyOperators/ZEOPolyBodySimpleClashOper.h"

#include <algorithm>
#include <cmath>
#include <memory>
#include <span>

#include "ZEOPolyhedralInterfaces/ZEOIPolyCurve.h"
#include "ZEOPolyhedralMathematics/ZEOPolyMathGeoDistanceUtil.h"

namespace {

using Element = ZEOBVHTree::Element;

// The part of a bar that lies on a triangle, as shares of the bar's length.
struct Stretch {
  double from, to;
};

// Keeps a reference to the corners of the triangle, so it must not outlive that element.
class BarOnTriangle {
 public:
  BarOnTriangle(const Element& bar, const Element& triangle, double resolution)
      : _start(bar.p[0]), _along(bar.p[1] - bar.p[0]), _corners(triangle.p), _resolution(resolution) {}

  // Clips the bar to the prism above and below the triangle, then compares the heights at both
  // ends of what is left. The stretch is meaningful only if this returns true. Triangles without
  // area are rejected, because they have no normal.
  bool Find(Stretch& stretch) const {
    const ZEOMathVector normal = (_corners[1] - _corners[0]) ^ (_corners[2] - _corners[0]);
    if (normal.SquareNorm() == 0) return false;
    const ZEOMathDirection up(normal);
    // A bar outside the prism can still pass within the resolution of a side or corner.
    if (!FindAbove(up, stretch)) return FindTouch(stretch);

    const double start = GetHeight(up, stretch.from), end = GetHeight(up, stretch.to);
    const bool isStartNear = std::abs(start) <= _resolution, isEndNear = std::abs(end) <= _resolution;
    if (isStartNear && isEndNear) return true;
    if (start * end < 0) {
      // Heights change linearly along the bar. With heights 3 and -1 at shares 0.2 and 0.6, the
      // crossing is at 0.2 + 3/4 * 0.4 = 0.5.
      stretch.from += start / (start - end) * (stretch.to - stretch.from);
    } else if (isEndNear) {
      stretch.from = stretch.to;
    } else if (!isStartNear) {
      return false;
    }
    // Only one point of the bar is on the triangle here, so the stretch shrinks to it.
    stretch.to = stretch.from;
    return true;
  }

 private:
  double GetHeight(const ZEOMathVector& up, double share) const { return (_start + share * _along - _corners[0]) * up; }

  // Finds the part of the bar that lies perpendicularly above or below the triangle.
  bool FindAbove(const ZEOMathVector& up, Stretch& stretch) const {
    stretch = {0, 1};
    for (int k = 0; k < 3; ++k) {
      // Points from the side into the triangle. It isn't normalized, which doesn't matter, as only
      // signs and ratios are used.
      const ZEOMathVector inwards = up ^ (_corners[(k + 1) % 3] - _corners[k]);
      const double start = (_start - _corners[k]) * inwards, speed = _along * inwards;
      // With start -2 and speed 8 the bar enters at share 0.25; with start 3 and speed -4 it
      // leaves at 0.75.
      if (speed > 0) stretch.from = std::max(stretch.from, -start / speed);
      if (speed < 0) stretch.to = std::min(stretch.to, -start / speed);
      // A bar parallel to this side never gets inside if it starts outside.
      if (speed == 0 && start < 0) return false;
    }
    return stretch.from <= stretch.to;
  }

  // Finds the nearest point if the bar passes just beside the triangle.
  bool FindTouch(Stretch& stretch) const {
    // The repeated end point turns the bar into a flat triangle, as the distance function takes
    // two triangles.
    const ZEOMathPoint bar[3] = {_start, _start + _along, _start + _along};
    ZEOMathPoint onBar;
    const double square = ZEOPolyMathGeoDistanceUtil::SqDistanceMin_TriangleTriangle(bar, _corners, &onBar);
    if (square > _resolution * _resolution) return false;
    const double length = _along.Norm();
    stretch.from = stretch.to = length > 0 ? _start.DistanceTo(onBar) / length : 0;
    return true;
  }

  const ZEOMathPoint _start;
  const ZEOMathVector _along;
  const ZEOMathPoint (&_corners)[3];
  const double _resolution;
};

// A point or stretch of an edge that lies on a face.
struct Meeting {
  int bar, triangle;  // elements in the trees
  double from, to;    // lengths along the edge
  ZEOMathPoint start, end;
};

Meeting MakeMeeting(const ZEOBVHTree& edges, int bar, int triangle, const Stretch& stretch) {
  const Element& element = edges.GetElement(bar);
  const ZEOMathVector along = element.p[1] - element.p[0];
  // Adding the length before the bar makes positions on different bars of an edge comparable. For
  // 10 before a bar of length 4, share 0.25 becomes 11.
  const double before = static_cast<const ZEOIPolyCurve*>(element.support)->GetVertexLength(element.index);
  return {bar,
          triangle,
          before + stretch.from * along.Norm(),
          before + stretch.to * along.Norm(),
          element.p[0] + stretch.from * along,
          element.p[0] + stretch.to * along};
}

using Meetings = std::span<Meeting>;

// Calls `use` with the meetings of each cell of a tree, in the order of the cells.
template <class Use>
void ForEachCell(Meetings meetings, const ZEOBVHTree& tree, int Meeting::*place, Use&& use) {
  // Only neighbours are compared below, so the meetings of a cell must be next to each other. This
  // reorders the caller's span, but a nested call stays within its own group and doesn't disturb
  // the outer loop.
  std::sort(meetings.begin(), meetings.end(),
            [&](const Meeting& a, const Meeting& b) { return tree.GetRank(a.*place) < tree.GetRank(b.*place); });
  for (std::size_t first = 0, end; first < meetings.size(); first = end) {
    const void* cell = tree.GetElement(meetings[first].*place).cell;
    for (end = first + 1; end < meetings.size() && tree.GetElement(meetings[end].*place).cell == cell;) ++end;
    use(meetings.subspan(first, end - first));
  }
}

// Returns the points of an edge on a face. Stretches that continue over several triangles or bars are joined.
ZEOListValZEOMathPoint GetPoints(Meetings meetings, double resolution) {
  // Joining in one pass needs ascending starts. With a resolution of 0.01, the stretches 0 to 2, 2
  // to 5 and 7 to 7 give the points at 0, 5 and 7.
  std::sort(meetings.begin(), meetings.end(), [](const Meeting& a, const Meeting& b) { return a.from < b.from; });
  ZEOListValZEOMathPoint points;
  for (std::size_t k = 0; k < meetings.size();) {
    Meeting joined = meetings[k];
    for (++k; k < meetings.size() && meetings[k].from <= joined.to + resolution; ++k) {
      // A stretch inside the joined one must not shorten it.
      if (meetings[k].to <= joined.to) continue;
      joined.to = meetings[k].to;
      joined.end = meetings[k].end;
    }
    points.Append(joined.start);
    // A stretch no longer than the resolution counts as a single point.
    if (joined.to > joined.from + resolution) points.Append(joined.end);
  }
  return points;
}

}  // namespace

// The index i starts at 1 and counts the pairs of the current edge. The outputs are cleared first,
// so they hold nothing old after a failure.
HRESULT ZEOPolyBodySimpleClashIterator::GetPair(int i, ZEOCellId*& edge, ZEOCellId*& face,
                                                ZEOListValZEOMathPoint& points) const {
  edge = face = nullptr;
  points.RemoveAll();
  if (i < 1 || i > GetNbPairs()) return E_FAIL;
  const Pair& pair = _edges[_position][i - 1];
  edge = ZEORef(pair.edge).Detach();
  face = ZEORef(pair.face).Detach();
  points = pair.points;
  return S_OK;
}

HRESULT ZEOPolyBodySimpleClashOper::Run(int, int, ZEOPolyBodySimpleClashIterator*& meetings) const {
  meetings = nullptr;
  // Elements of both trees are compared directly, without any change of frame, so a tree with a
  // transformation is refused, like a missing or empty one.
  const auto getTree = [this](int id) {
    const ZEOBVHTree* tree = _set && !_set->GetTransformation(id) ? _set->GetTree(id) : nullptr;
    return tree && tree->GetNbElements() > 0 ? tree : nullptr;
  };
  const ZEOBVHTree *edges = getTree(1), *faces = getTree(2);
  if (!edges || !faces) return E_INVALIDARG;

  std::vector<Meeting> found;
  const double resolution = _tolerance.GetResolution();
  edges->GetBoxes().ForEachPair(
      faces->GetBoxes(),
      [resolution](const ZEOMathBox& a, const ZEOMathBox& b) { return a.IsIntersecting(b, resolution); },
      [&](int bar, int triangle) {
        const Element &one = edges->GetElement(bar), &two = faces->GetElement(triangle);
        Stretch stretch;
        if (one.kind != ZEOBVHTree::Bar || two.kind != ZEOBVHTree::Triangle) return;
        if (!BarOnTriangle(one, two, resolution).Find(stretch)) return;
        found.push_back(MakeMeeting(*edges, bar, triangle, stretch));
      });
  auto result = std::make_unique<ZEOPolyBodySimpleClashIterator>();
  ForEachCell(found, *edges, &Meeting::bar, [&](Meetings onEdge) {
    auto& pairs = result->_edges.emplace_back();
    ForEachCell(onEdge, *faces, &Meeting::triangle, [&](Meetings onFace) {
      // Any meeting of the group can name the two cells, as all of them share both. GetPoints may
      // therefore reorder the group.
      pairs.push_back({ZEORef(edges->MakeCellId(onFace[0].bar)), ZEORef(faces->MakeCellId(onFace[0].triangle)),
                       GetPoints(onFace, resolution)});
    });
  });
  // Without any meeting the caller still gets an iterator, just an empty one, and S_OK.
  meetings = result.release();
  return S_OK;
}
