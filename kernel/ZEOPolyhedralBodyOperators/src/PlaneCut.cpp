/*
 * Collects the lines in which triangles meet a plane, and fills the closed areas between them that
 * contain given points. The lines are bars of a planar polygon whose vertices point back to the
 * spatial points they came from, so the resulting triangles end exactly there. All surfaces and
 * bars have to be added before the filling, which arranges that same polygon and builds its faces.
 * If either of these steps fails, there are no regions.
 */
#include "PlaneCut.h"

#include <algorithm>
#include <cmath>

#include "ZEOMathematics/ZEOMathBox.h"
#include "ZEOPolygonalTools/ZEOPolyArrangement2D.h"
#include "ZEOPolygonalTools/ZEOPolyPolygonTools2D.h"
#include "ZEOPolyhedralMathematics/ZEOBoxTree.h"

namespace {

template <class Visit>
void VisitBars(const ZEOPolyFace2D& face, Visit&& visit) {
  // Goes round all loops of the face, and stops at a missing next bar, too, so an open chain does
  // not run on.
  for (const ZEOPolyLoop2D* loop = face.first; loop; loop = loop->next) {
    const ZEOPolyHalfBar2D* bar = loop->first;
    do {
      visit(bar->start->position, bar->GetEnd()->position);
      bar = bar->next;
    } while (bar && bar != loop->first);
  }
}

bool IsInside(const ZEOPolyFace2D& face, const ZEOMathPoint2D& place) {
  const ZEOPolyExactArithmetic arithmetic(2);
  bool isInside = false;
  VisitBars(face, [&](const ZEOMathPoint2D& from, const ZEOMathPoint2D& to) {
    // Counts bars to the right of the place. Comparing with > on both ends makes a vertex at
    // exactly the same height count once and level bars not at all. For the place (1, 1), a bar
    // from (2, 0) to (2, 2) counts; for (3, 1) it does not.
    if ((from.GetY() > place.GetY()) == (to.GetY() > place.GetY())) return;
    const bool isLeft = arithmetic.Orient2D(from, to, place) > 0;
    if (isLeft == (to.GetY() > from.GetY())) isInside = !isInside;
  });
  return isInside;
}

}  // namespace

void PlaneCut::Add(const Triangle& corners) {
  double height[3];
  for (int k = 0; k < 3; ++k) {
    height[k] = _plane.GetSignedDistance(corners[k]);
    // Heights within the resolution become exactly zero, which the comparisons below depend on.
    if (std::abs(height[k]) <= _resolution) height[k] = 0.0;
  }
  std::vector<const ZEOMathPoint*> inPlane;
  std::vector<ZEOMathPoint> crossings;
  for (int k = 0; k < 3; ++k) {
    const int next = (k + 1) % 3;
    // A triangle lying in the plane adds all its sides, and one that touches it with a single
    // corner adds nothing.
    if (height[k] == 0.0 && height[next] == 0.0) AddBar(corners[k], corners[next]);
    if (height[k] == 0.0) inPlane.push_back(&corners[k]);
    if (height[k] * height[next] >= 0.0) continue;
    const int low = height[k] < 0 ? k : next, high = height[k] < 0 ? next : k;  // the same from both sides
    // Heights of -1, 3 and 0 cross a quarter of the way from the first corner to the second, and
    // the bar then runs from there to the third corner.
    crossings.push_back(corners[low] + height[low] / (height[low] - height[high]) * (corners[high] - corners[low]));
  }
  if (crossings.size() == 2) AddBar(crossings[0], crossings[1]);
  if (crossings.size() == 1 && inPlane.size() == 1) AddBar(crossings[0], *inPlane[0]);
}

void PlaneCut::AddBar(const ZEOMathPoint& from, const ZEOMathPoint& to) {
  ZEOPolyBar2D* bar = nullptr;
  _polygon.AddBar(AddVertex(from), AddVertex(to), bar);
}

ZEOPolyVertex2D* PlaneCut::AddVertex(const ZEOMathPoint& point) {
  ZEOPolyVertex2D* vertex = nullptr;
  _polygon.AddVertex(_plane.Project(point), vertex);
  // A deque does not move its elements when it grows at the end, so these pointers stay valid.
  vertex->attribute = &_points.emplace_back(point);
  return vertex;
}

std::vector<PlaneCut::Region> PlaneCut::FillAround(const std::vector<Place>& places) {
  ZEOPolyPolygonOverlayOptions2D options;
  options.SetOverlayingTolerance(_resolution);
  const ZEOPolyArrangement2D arrangement(options);
  std::vector<Region> regions;
  if (arrangement.Run(_polygon) < 0 || arrangement.BuildFaces(_polygon) < 0) return regions;

  std::vector<ZEOPolyFace2D*> faces;
  std::vector<ZEOMathBox> boxes;
  for (ZEOPolyFace2D& face : _polygon.GetFaces()) {
    if (face.isHole) continue;
    ZEOMathBox box;
    // The starts of the bars are enough for the box, as each end is the start of the next bar.
    VisitBars(face, [&](const ZEOMathPoint2D& from, const ZEOMathPoint2D&) { box.Add({from.GetX(), from.GetY(), 0}); });
    faces.push_back(&face);
    boxes.push_back(box);
  }
  ZEOBoxTree tree;
  // The tree reports ranks, which this list turns back into indices of faces.
  const std::vector<int> order = tree.Build(boxes);
  std::vector<int> regionOfFace(faces.size(), -1);
  std::vector<ZEOPolyFace2D*> found;
  for (const Place& place : places) {
    const ZEOMathPoint2D inPlane = _plane.Project(place.point);
    tree.ForEach(
        [&](const ZEOMathBox& box) {
          return box.IsContaining({inPlane.GetX(), inPlane.GetY(), 0}) != 0;
        },
        [&](int rank) {
          const int face = order[rank];
          if (!IsInside(*faces[face], inPlane)) return;
          // A region comes into being with the first place in its face, and later places join it.
          int& region = regionOfFace[face];
          if (region < 0) {
            region = static_cast<int>(regions.size());
            regions.emplace_back();
            found.push_back(faces[face]);
          }
          // Points into the list of the caller, which has to outlive the regions.
          regions[region].places.push_back(&place);
        });
  }
  for (std::size_t region = 0; region < found.size(); ++region) regions[region].triangles = Fill(*found[region]);
  return regions;
}

std::vector<PlaneCut::Triangle> PlaneCut::Fill(ZEOPolyFace2D& face) {
  std::vector<Triangle> triangles;
  ZEORawCollPV parts;
  if (_triangulate.Run(_polygon, &parts, &face) < 0) return triangles;
  // Without parts the face needed no division and is tried as a triangle itself. Parts that are no
  // triangles are left out below.
  if (parts.Size() == 0) parts.Append(&face);
  for (void* part : parts) {
    ZEOPolyVertex2D* corners[3];
    if (ZEOPolyPolygonTools2D::GetTriangularFace(static_cast<ZEOPolyFace2D*>(part), corners[0], corners[1],
                                                 corners[2]) < 0) {
      continue;
    }
    Triangle triangle;
    for (int k = 0; k < 3; ++k) {
      // Vertices without a point of their own are put back into space by evaluating the plane.
      const auto& [position, point, first, rank, isRemoved] = *corners[k];
      if (point) {
        triangle[k] = *static_cast<const ZEOMathPoint*>(point);
      } else {
        _plane.EvalPoint(position.GetX(), position.GetY(), triangle[k]);
      }
    }
    triangles.push_back(triangle);
  }
  return triangles;
}
