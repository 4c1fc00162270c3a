/*
 * Cuts the faces of a polygon into triangles. FindTriangles numbers the vertices of a face in
 * _places and stores triangles as triples of these numbers; FaceCutter does this by way of an
 * outline. FaceReplacer then removes the face and builds a new face from each triple, reusing
 * border bars and creating the inner ones. Both results are held for one face at a time and are
 * overwritten by the next one that is cut.
 */
#include "ZEOPolygonalTools/ZEOPolyTriangulateOper2D.h"

#include <algorithm>
#include <vector>

#include "ZEOPolygonalTools/ZEOPolyOutline2D.h"
#include "ZEOPolygonalTools/ZEOPolyPolygon2D.h"
#include "ZEOPolygonalTools/ZEOPolyPolygonTools2D.h"
#include "ZEOPolyhedralMathematics/ZEOHTable.h"
#include "ZEOPolyhedralMathematics/ZEOPolyExactArithmetic.h"

namespace {

// Converts the loops of a face into an outline whose places are the vertices, and triangulates it.
class FaceCutter {
 public:
  FaceCutter(const ZEOPolyFace2D& face, ZEOPolyVertexNumbers2D& places) : _face(face), _places(places) {}

  bool Run(std::vector<std::array<int, 3>>& triangles) {
    for (const ZEOPolyLoop2D* loop = _face.first; loop; loop = loop->next) AddLoop(*loop);
    const bool isClockwise = IsClockwise(*_face.first);
    if (isClockwise) {
      // The outline is handed over counter-clockwise. Reversing every bar turns the outer loop and
      // the holes together, so they stay opposite to each other.
      for (ZEOPolyOutline2D::Bar& bar : _outline.bars) std::swap(bar.from, bar.to);
    }
    if (!ZEOPolyTriangulateOutline(_outline, triangles)) return false;
    for (std::array<int, 3>& corners : triangles) {
      // Gives the triangles the direction of the face again: {4, 7, 9} becomes {4, 9, 7}.
      if (isClockwise) std::swap(corners[1], corners[2]);
    }
    return true;
  }

 private:
  void AddLoop(const ZEOPolyLoop2D& loop) {
    const ZEOPolyHalfBar2D* half = loop.first;
    int from = GetPlace(*half->start);
    do {
      const int to = GetPlace(*half->GetEnd());
      const ZEOPolyLoop2D* beyond = half->GetTwin()->loop;
      const bool isBorder = !beyond || beyond->face != &_face;
      // A bar with this face on both sides is met twice, once in each direction. Only its half[0]
      // adds it, so it appears once in the outline, and not as a border.
      if (isBorder || half == half->bar->half) _outline.bars.push_back({from, to, isBorder});
      from = to;
      half = half->next;
    } while (half != loop.first);
  }

  int GetPlace(ZEOPolyVertex2D& vertex) {
    const int place = _places.Add(vertex);
    // A number equal to the count of places belongs to a new vertex. This needs numbering to start
    // at 0, which is why FindTriangles clears _places first.
    if (place == std::ssize(_outline.places)) _outline.places.push_back(vertex.position);
    return place;
  }

  bool IsClockwise(const ZEOPolyLoop2D& loop) const {
    std::vector<ZEOMathPoint2D> points;
    points.reserve(_outline.places.size());
    const ZEOPolyHalfBar2D* half = loop.first;
    do {
      points.push_back(half->start->position);
      half = half->next;
    } while (half != loop.first);
    // The exact test matters for thin faces, where a rounded area could have the wrong sign and
    // turn the triangles over.
    return ZEOPolyPolygonTools2D::ArePointsTurningCCW(points.data(), static_cast<int>(points.size()),
                                                      ZEOPolyExactArithmetic(2)) < 0;
  }

  const ZEOPolyFace2D& _face;
  ZEOPolyVertexNumbers2D& _places;
  ZEOPolyOutline2D _outline;
};

// Replaces a face by triangles.
class FaceReplacer {
 public:
  FaceReplacer(ZEOPolyPolygon2D& polygon, ZEOPolyFace2D& face) : _polygon(polygon), _face(face) {}

  HRESULT Run(const ZEOPolyTriangulateOper2D& cut, ZEORawCollPV* newFaces) {
    for (const ZEOPolyLoop2D* loop = _face.first; loop; loop = loop->next) {
      ZEOPolyHalfBar2D* half = loop->first;
      do {
        // Has to happen before the face is removed. Triangles at the border find these half-bars
        // again and so stay connected to the neighbouring faces.
        _halfBetween.Insert(half->start->rank, half->GetEnd()->rank, half);
        half = half->next;
      } while (half != loop->first);
    }
    HRESULT result = _polygon.RemoveFace(_face);
    // Stops at the first failure. Triangles made until then stay in the polygon, and the one whose
    // announcement failed is already in newFaces.
    for (std::size_t t = 0; t < cut.GetTriangles().size() && result >= 0; ++t) {
      const auto [a, b, c] = cut.GetTriangles()[t];
      ZEOPolyFace2D& triangle = AddTriangle({cut.GetVertices()[a], cut.GetVertices()[b], cut.GetVertices()[c]});
      if (newFaces) newFaces->Append(&triangle);
      result = _polygon.AnnounceFace(triangle);
    }
    return result;
  }

 private:
  // Creates the bars that don't exist yet.
  ZEOPolyFace2D& AddTriangle(const std::array<ZEOPolyVertex2D*, 3>& corners) {
    ZEOPolyHalfBar2D* halves[3];
    for (int k = 0; k < 3; ++k) {
      ZEOPolyVertex2D &from = *corners[k], &to = *corners[(k + 1) % 3];
      if (_halfBetween.Locate(from.rank, to.rank, halves[k])) continue;
      ZEOPolyBar2D* bar = nullptr;
      _polygon.AddBar(&from, &to, bar);
      // Both sides of an inner bar have the winding number of the old face, so the difference
      // across it is 0.
      bar->weight = 0;
      halves[k] = &bar->half[0];
      _halfBetween.Insert(from.rank, to.rank, &bar->half[0]);
      // The neighbouring triangle runs along this bar the other way and finds the twin under the
      // swapped ranks, instead of creating a second bar.
      _halfBetween.Insert(to.rank, from.rank, &bar->half[1]);
    }
    ZEOPolyLoop2D& loop = _polygon.GetLoops().Add();
    loop.first = halves[0];
    for (int k = 0; k < 3; ++k) {
      halves[k]->loop = &loop;
      halves[k]->next = halves[(k + 1) % 3];
    }
    ZEOPolyFace2D& triangle = _polygon.GetFaces().Add();
    triangle.Append(loop);
    // The old face is read after RemoveFace, so a removed face must remain readable until all
    // triangles are made.
    triangle.windingNumber = _face.windingNumber;
    return triangle;
  }

  ZEOPolyPolygon2D& _polygon;
  ZEOPolyFace2D& _face;
  ZEOMapOfIntIntToPtr _halfBetween;  // by the ranks of its start and end
};

// FaceCutter and FaceReplacer follow `next` without testing for null, so each loop must have a
// half-bar and no chain may break off.
bool IsComplete(const ZEOPolyFace2D& face) {
  for (const ZEOPolyLoop2D* loop = face.first; loop; loop = loop->next) {
    const ZEOPolyHalfBar2D* half = loop->first;
    if (!half) return false;
    do {
      half = half->next;
    } while (half && half != loop->first);
    if (!half) return false;
  }
  return true;
}

}  // namespace

HRESULT ZEOPolyTriangulateOper2D::CutFace(ZEOPolyPolygon2D& polygon, ZEOPolyFace2D& face, ZEORawCollPV* newFaces) {
  ZEOPolyVertex2D *v1, *v2, *v3;
  if (face.removed || ZEOPolyPolygonTools2D::GetTriangularFace(&face, v1, v2, v3) == S_OK) return S_OK;
  // The triangles are found before anything is changed, so a face that can't be cut stays as it
  // was.
  return FindTriangles(face) < 0 ? E_FAIL : FaceReplacer(polygon, face).Run(*this, newFaces);
}

HRESULT ZEOPolyTriangulateOper2D::Run(ZEOPolyPolygon2D& polygon, ZEORawCollPV* newFaces, ZEOPolyFace2D* only) {
  if (only) return CutFace(polygon, *only, newFaces);
  HRESULT result = S_OK;
  // If the loop reaches triangles that were added on the way, CutFace leaves them alone.
  for (ZEOPolyFace2D& face : polygon.GetFaces()) {
    if (face.isHole) continue;
    const HRESULT answer = CutFace(polygon, face, newFaces);
    // Keeps the first failure but still cuts the remaining faces.
    if (result >= 0) result = answer;
  }
  return result;
}

HRESULT ZEOPolyTriangulateOper2D::FindTriangles(const ZEOPolyFace2D& face) {
  _places.Clear();
  _triangles.clear();
  ZEOPolyVertex2D *v1, *v2, *v3;
  if (ZEOPolyPolygonTools2D::GetTriangularFace(&face, v1, v2, v3) == S_OK) {
    _triangles.push_back({_places.Add(*v1), _places.Add(*v2), _places.Add(*v3)});
    return S_OK;
  }
  return IsComplete(face) && FaceCutter(face, _places).Run(_triangles) ? S_OK : E_FAIL;
}
