/*
 * Builds polygons from lists of points and measures the results, for the tests of the polygon
 * operations. A test adds wires or complete outlines, runs an operation, and then reads off faces,
 * areas by winding number, observer events and leftover intersections. The polygon is passed in by
 * the caller, and the pointers returned refer to its elements. CountMeetings uses exact
 * orientation tests, so it judges a result independently of the tolerance the operation worked
 * with.
 */
#pragma once

#include <initializer_list>
#include <map>
#include <utility>
#include <vector>

#include "ZEOPolygonalTools/ZEOPolyIterators2D.h"
#include "ZEOPolygonalTools/ZEOPolyPolygon2D.h"
#include "ZEOPolygonalTools/ZEOPolyPolygonObserver2D.h"
#include "ZEOPolygonalTools/ZEOPolyPolygonTools2D.h"
#include "ZEOPolyhedralMathematics/ZEOPolyExactArithmetic.h"

using Points = std::vector<ZEOMathPoint2D>;

// Adds bars from point to point, and back to the first one if `closed`. Each point becomes a vertex of its own.
inline std::vector<ZEOPolyBar2D*> AddWire(ZEOPolyPolygon2D& polygon, const Points& points, bool closed = true,
                                          int weight = 1) {
  std::vector<ZEOPolyVertex2D*> vertices(points.size());
  for (std::size_t i = 0; i < points.size(); ++i) polygon.AddVertex(points[i], vertices[i]);
  std::vector<ZEOPolyBar2D*> bars;
  // A closed wire of n points gets n bars, an open one n - 1. An open wire of one point therefore
  // adds a lone vertex and no bar.
  for (std::size_t i = 0; i + !closed < points.size(); ++i) {
    // emplace_back appends a null pointer and hands out a reference to it, through which AddBar
    // stores the new bar.
    polygon.AddBar(vertices[i], vertices[(i + 1) % points.size()], bars.emplace_back());
    bars.back()->weight = weight;
  }
  return bars;
}

// Adds a closed wire with its loop and face.
inline ZEOPolyFace2D* AddOutline(ZEOPolyPolygon2D& polygon, const Points& points) {
  const std::vector<ZEOPolyBar2D*> bars = AddWire(polygon, points);
  ZEOPolyLoop2D* loop = nullptr;
  // At least one bar is needed here. The loop starts with the first bar, and each step then adds
  // the bar that follows at the end vertex. The last step names bars[0] again, which closes the
  // loop.
  polygon.AddLoop(bars[0]->GetStart(), bars[0], loop);
  for (std::size_t i = 0; i < bars.size(); ++i) {
    polygon.GrowLoop(loop, bars[i], bars[i]->GetEnd(), bars[(i + 1) % bars.size()]);
  }
  ZEOPolyFace2D* face = nullptr;
  polygon.AddFace(loop, face);
  return face;
}

inline Points MakeBox(double x1, double y1, double x2, double y2) { return {{x1, y1}, {x2, y1}, {x2, y2}, {x1, y2}}; }

// Counts what an operation reports. S_OK lets the operation go on; a derived observer can return
// an error instead.
struct EventCounter : ZEOPolyPolygonObserver2D {
  int removedVertices = 0, removedBars = 0, mergedVertices = 0, splitBars = 0, mergedBars = 0;

  HRESULT PrepareToRemoveVertex(ZEOPolyVertex2D*) override { return ++removedVertices, S_OK; }
  HRESULT PrepareToRemoveBar(ZEOPolyBar2D*) override { return ++removedBars, S_OK; }
  HRESULT PrepareToMergeVertices(ZEOPolyVertex2D*, ZEOPolyVertex2D*) override { return ++mergedVertices, S_OK; }
  HRESULT ReactToSplitBar(ZEOPolyBar2D*, ZEOPolyVertex2D*, ZEOPolyBar2D*) override { return ++splitBars, S_OK; }
  HRESULT PrepareToMergeBars(ZEOPolyBar2D*, ZEOPolyBar2D*) override { return ++mergedBars, S_OK; }

  // The order differs from that of the fields. Expected lists in the tests depend on it.
  std::vector<int> Get() const { return {mergedVertices, splitBars, mergedBars, removedBars, removedVertices}; }
};

// With keptOnly 0 the list also has the faces that are not kept, such as the unbounded one and
// holes.
inline std::vector<ZEOPolyFace2D*> GetFaces(const ZEOPolyPolygon2D& polygon, unsigned char keptOnly = 1) {
  std::vector<ZEOPolyFace2D*> faces;
  ZEOPolyFaceIter2D all(polygon, keptOnly);
  while (ZEOPolyFace2D* face = all.Next()) faces.push_back(face);
  return faces;
}

inline std::map<int, double> GetAreaByNumber(const ZEOPolyPolygon2D& polygon) {
  std::map<int, double> areas;
  for (const ZEOPolyFace2D* face : GetFaces(polygon)) {
    // Separate regions with the same number are added up in one entry.
    areas[face->windingNumber] += ZEOPolyPolygonTools2D::GetArea(face);
  }
  return areas;
}

// Counts pairs of bars that cross or coincide, and vertices that lie on other bars. Compares all with all.
inline int CountMeetings(ZEOPolyPolygon2D& polygon) {
  const ZEOPolyExactArithmetic exact(2);
  int count = 0;
  for (const ZEOPolyBar2D& a : polygon.GetBars()) {
    const ZEOMathPoint2D &a1 = a.GetStart()->position, &a2 = a.GetEnd()->position;
    for (const ZEOPolyVertex2D& v : polygon.GetVertices()) {
      if (&v == a.GetStart() || &v == a.GetEnd()) continue;
      // A vertex level with or beyond either end is not on the bar. For a bar from (0, 0) to (4,
      // 0) and a vertex at (5, 0), the second product is 1 * -4, so it is beside.
      const bool isBeside = (v.position - a1) * (a2 - a1) <= 0 || (v.position - a2) * (a1 - a2) <= 0;
      count += !isBeside && exact.Orient2D(a1, a2, v.position) == 0;
    }
    for (const ZEOPolyBar2D& b : polygon.GetBars()) {
      // Relies on the bars coming in ascending rank. Every pair is then looked at once, and no bar
      // is compared with itself.
      if (b.rank >= a.rank) break;
      const ZEOMathPoint2D &b1 = b.GetStart()->position, &b2 = b.GetEnd()->position;
      // Bars cross if each has its ends strictly on opposite sides of the other. A shared end
      // gives a product of 0 and is not counted.
      count += exact.Orient2D(a1, a2, b1) * exact.Orient2D(a1, a2, b2) < 0 &&
               exact.Orient2D(b1, b2, a1) * exact.Orient2D(b1, b2, a2) < 0;
      // Catches bars with the same two ends, in either direction. If bars overlap in part, an end
      // of one lies inside the other, which the vertex loop has counted.
      count += (a1 == b1 && a2 == b2) || (a1 == b2 && a2 == b1);
    }
  }
  return count;
}
