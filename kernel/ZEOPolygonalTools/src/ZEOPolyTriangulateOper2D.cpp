#include "ZEOPolygonalTools/ZEOPolyTriangulateOper2D.h"

#include <algorithm>
#include <vector>

#include "ZEOPolygonalTools/ZEOPolyOutline2D.h"
#include "ZEOPolygonalTools/ZEOPolyPolygon2D.h"
#include "ZEOPolygonalTools/ZEOPolyPolygonTools2D.h"
#include "ZEOPolyhedralMathematics/ZEOHTable.h"
#include "ZEOPolyhedralMathematics/ZEOPolyExactArithmetic.h"

namespace {

// Reads the loops of a face as an outline whose places are the vertices, and puts triangles in the place of the face.
class FaceCutter {
 public:
  FaceCutter(ZEOPolyPolygon2D& polygon, ZEOPolyFace2D& face) : _polygon(polygon), _face(face) {}

  HRESULT Run(ZEORawCollPV* newFaces) {
    for (const ZEOPolyLoop2D* loop = _face.first; loop; loop = loop->next) AddLoop(*loop);
    const bool isClockwise = IsClockwise(*_face.first);
    if (isClockwise) {
      for (ZEOPolyOutline2D::Bar& bar : _outline.bars) std::swap(bar.from, bar.to);
    }
    std::vector<std::array<int, 3>> triangles;
    if (!ZEOPolyTriangulateOutline(_outline, triangles)) return E_FAIL;

    HRESULT result = _polygon.RemoveFace(_face);
    for (std::size_t t = 0; t < triangles.size() && result >= 0; ++t) {
      if (isClockwise) std::swap(triangles[t][1], triangles[t][2]);
      ZEOPolyFace2D& triangle = AddTriangle(triangles[t]);
      if (newFaces) newFaces->Append(&triangle);
      result = _polygon.AnnounceFace(triangle);
    }
    return result;
  }

 private:
  void AddLoop(const ZEOPolyLoop2D& loop) {
    ZEOPolyHalfBar2D* half = loop.first;
    do {
      const int from = GetPlace(*half->start), to = GetPlace(*half->GetEnd());
      const ZEOPolyLoop2D* beyond = half->GetTwin()->loop;
      const bool isBorder = !beyond || beyond->face != &_face;
      if (isBorder || half == half->bar->half) _outline.bars.push_back({from, to, isBorder});
      _halfBetween.Insert(from, to, half);
      half = half->next;
    } while (half != loop.first);
  }

  int GetPlace(ZEOPolyVertex2D& vertex) {
    if (const int known = _placeOf.Get(&vertex)) return known - 1;
    _vertices.push_back(&vertex);
    _outline.places.push_back(vertex.position);
    _placeOf.Insert(&vertex, static_cast<int>(_vertices.size()));
    return static_cast<int>(_vertices.size()) - 1;
  }

  static bool IsClockwise(const ZEOPolyLoop2D& loop) {
    std::vector<ZEOMathPoint2D> points;
    const ZEOPolyHalfBar2D* half = loop.first;
    do {
      points.push_back(half->start->position);
      half = half->next;
    } while (half != loop.first);
    return ZEOPolyPolygonTools2D::ArePointsTurningCCW(points.data(), static_cast<int>(points.size()),
                                                      ZEOPolyExactArithmetic(2)) < 0;
  }

  // Makes the bars that are not there yet.
  ZEOPolyFace2D& AddTriangle(const std::array<int, 3>& corners) {
    ZEOPolyHalfBar2D* halves[3];
    for (int k = 0; k < 3; ++k) {
      const int from = corners[k], to = corners[(k + 1) % 3];
      if (_halfBetween.Locate(from, to, halves[k])) continue;
      ZEOPolyBar2D* bar = nullptr;
      _polygon.AddBar(_vertices[from], _vertices[to], bar);
      bar->weight = 0;
      halves[k] = &bar->half[0];
      _halfBetween.Insert(from, to, &bar->half[0]);
      _halfBetween.Insert(to, from, &bar->half[1]);
    }
    ZEOPolyLoop2D& loop = _polygon.GetLoops().Add();
    loop.first = halves[0];
    for (int k = 0; k < 3; ++k) {
      halves[k]->loop = &loop;
      halves[k]->next = halves[(k + 1) % 3];
    }
    ZEOPolyFace2D& triangle = _polygon.GetFaces().Add();
    triangle.Append(loop);
    triangle.windingNumber = _face.windingNumber;
    return triangle;
  }

  ZEOPolyPolygon2D& _polygon;
  ZEOPolyFace2D& _face;
  ZEOPolyOutline2D _outline;
  std::vector<ZEOPolyVertex2D*> _vertices;  // by place
  ZEOMapOfPtrToInt _placeOf;                // from 1
  ZEOMapOfIntIntToPtr _halfBetween;         // by the places at its ends
};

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

HRESULT CutFace(ZEOPolyPolygon2D& polygon, ZEOPolyFace2D& face, ZEORawCollPV* newFaces) {
  ZEOPolyVertex2D *v1, *v2, *v3;
  if (face.removed || ZEOPolyPolygonTools2D::GetTriangularFace(&face, v1, v2, v3) == S_OK) return S_OK;
  return IsComplete(face) ? FaceCutter(polygon, face).Run(newFaces) : E_FAIL;
}

}  // namespace

HRESULT ZEOPolyTriangulateOper2D::Run(ZEOPolyPolygon2D& polygon, ZEORawCollPV* newFaces, ZEOPolyFace2D* only) {
  if (only) return CutFace(polygon, *only, newFaces);
  HRESULT result = S_OK;
  for (ZEOPolyFace2D& face : polygon.GetFaces()) {
    if (face.isHole) continue;
    const HRESULT answer = CutFace(polygon, face, newFaces);
    if (result >= 0) result = answer;
  }
  return result;
}
