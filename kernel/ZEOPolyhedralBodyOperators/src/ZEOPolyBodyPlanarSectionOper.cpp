#include "ZEOPolyhedralBodyOperators/ZEOPolyBodyPlanarSectionOper.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <optional>
#include <span>
#include <vector>

#include "Shells.h"
#include "ZEOMathematics/ZEOMathBox.h"
#include "ZEOMathematics/ZEOMathPlane.h"
#include "ZEOMathematics/ZEOMathPoint2D.h"
#include "ZEOPolygonalTools/ZEOPolyArrangement2D.h"
#include "ZEOPolygonalTools/ZEOPolyIterators2D.h"
#include "ZEOPolygonalTools/ZEOPolyPolygon2D.h"
#include "ZEOPolygonalTools/ZEOPolyPolygonObserver2D.h"
#include "ZEOPolygonalTools/ZEOPolyPolygonTools2D.h"
#include "ZEOPolyhedralInterfaces/ZEOIPolyMesh.h"
#include "ZEOPolyhedralMathematics/ZEOHTable.h"
#include "ZEOPolyhedralMathematics/ZEOPointGrid.h"
#include "ZEOPolyhedralObjects/ZEOPolyBody.h"
#include "ZEOPolyhedralObjects/ZEOPolyBodyIterators.h"
#include "ZEOPolyhedralObjects/ZEOPolySurfaceVertexLine.h"

namespace {

template <class Element>
ZEOPolyCell* GetCell(const Element* element) {
  return static_cast<ZEOPolyCell*>(Poly::GetAttribute(element));
}

// Keeps the lower cell where two points are merged. Also follows the lines where the body only touches the plane or has
// a face in it, whose weight is 0 from the start, and those where the border of a shell touches another shell.
class CellKeeper : public ZEOPolyPolygonObserver2D {
 public:
  CellKeeper(const ZEOPolyBody& body, ZEOPolyPolygon2D& polygon) : _body(body) {
    for (const ZEOPolyBar2D& bar : polygon.GetBars()) {
      if (bar.weight == 0) _touching.Insert(&bar);
    }
  }
  bool IsTouching(const ZEOPolyBar2D& bar) const { return _touching.Contains(&bar); }

  HRESULT PrepareToMergeVertices(ZEOPolyVertex2D* kept, ZEOPolyVertex2D* merged) override { return Keep(kept, merged); }
  HRESULT PrepareToMergeBars(ZEOPolyBar2D* kept, ZEOPolyBar2D* merged) override {
    if (IsTouching(*merged) || DoShellsMeet(*kept, *merged)) _touching.Insert(kept);
    return Keep(kept, merged);
  }
  HRESULT ReactToSplitBar(ZEOPolyBar2D* bar, ZEOPolyVertex2D* vertex, ZEOPolyBar2D* newBar) override {
    if (IsTouching(*bar)) _touching.Insert(newBar);
    Poly::SetAttribute(newBar, GetCell(bar));
    if (!GetCell(vertex)) Poly::SetAttribute(vertex, GetCell(bar));
    return S_OK;
  }

 private:
  template <class Element>
  static HRESULT Keep(Element* kept, const Element* merged) {
    if (GetCell(merged)->GetDimension() < GetCell(kept)->GetDimension()) Poly::SetAttribute(kept, GetCell(merged));
    return S_OK;
  }
  // Returns whether the bars belong to different shells, and one of these ends there. Otherwise it may be a wall of a
  // void, which has a shell of its own.
  bool DoShellsMeet(const ZEOPolyBar2D& one, const ZEOPolyBar2D& other) {
    if (!IsOnBorder(one) && !IsOnBorder(other)) return false;
    if (!_shells) _shells = Arrangement::NumberShells(_body);
    return _shells->Get(GetCell(&one)) != _shells->Get(GetCell(&other));
  }
  // Returns whether the bar runs along a free edge.
  static bool IsOnBorder(const ZEOPolyBar2D& bar) {
    const ZEOPolyEdge* edge = GetCell(&bar)->CastToEdge();
    if (!edge) return false;
    int nbUses = 0;
    for (ZEOPolyEdgeCurveIterator use(edge); !use.End(); ++use) nbUses += use.GetFace() != nullptr;
    return nbUses == 1;
  }

  const ZEOPolyBody& _body;
  std::optional<ZEOMapOfPtrToInt> _shells;
  ZEOSetOfPtr _touching;
};

// Cuts triangles with the plane. Each triangle that extends out of the plane gives one bar: across the triangle, or
// along its side if that lies in the plane. If the triangle extends below the plane, corners in the plane count as
// above it, otherwise as below. So its border passes down through the plane as often as up, and closed skins give
// closed chains.
class Cutter {
 public:
  Cutter(const ZEOMathPlane& plane, double tolerance, ZEOPolyPolygon2D& polygon)
      : _plane(plane), _tolerance(tolerance), _polygon(polygon) {}

  // Returns whether there is anything besides the bars in the polygon.
  bool HasAreasOrPoints() const {
    if (_hasAreas || _touched.empty()) return _hasAreas;
    ZEOPointGrid<ZEOMathPoint2D, bool> places(_tolerance);
    for (const ZEOPolyVertex2D& vertex : _polygon.GetVertices()) places.Add(vertex.position, true);
    return std::ranges::any_of(_touched, [&](const ZEOMathPoint2D& point) { return !places.FindNearest(point); });
  }
  void CutFace(ZEOPolyFace& face) {
    const ZEOPolyMeshView mesh = face.GetSurface()->GetMesh()->GetView();
    const std::span<const ZEOMathBox> boxes = face.GetSurface()->GetMesh()->GetBoxesOfTriangles();
    std::vector<std::array<int, 3>> cut, flat;
    constexpr int Step = ZEOIPolyMesh::NbTrianglesInBox;
    for (int first = 0; first < mesh.count; first += Step) {
      if (!boxes.empty() && !IsNear(boxes[first / Step])) continue;
      const int end = std::min(first + Step, mesh.count);
      for (int k = first; k < end; ++k) {
        const std::array<int, 3> corners = mesh.GetVertices(mesh.GetTriangleId(k));
        int nbBelow = 0, nbAbove = 0, inPlane = 0;
        for (const int corner : corners) {
          const double height = GetHeight(mesh.position[corner]);
          nbBelow += height < -_tolerance;
          nbAbove += height > _tolerance;
          if (std::abs(height) <= _tolerance) inPlane = corner;
        }
        if (nbBelow == 3 || nbAbove == 3) continue;
        if (std::max(nbBelow, nbAbove) == 2 && inPlane > 0) _touched.push_back(GetPlaceInPlane(mesh.position[inPlane]));
        if (nbBelow + nbAbove == 0) flat.push_back(corners);
        if ((nbBelow > 0 && nbAbove > 0) || nbBelow + nbAbove == 1) cut.push_back(corners);
      }
    }
    if (cut.empty() && flat.empty()) return;
    _hasAreas |= !flat.empty();
    _face = &face;
    _positions = mesh.position;
    ReadEdges();
    for (const std::array<int, 3>& corners : cut) CutTriangle(corners);
    for (const std::array<int, 3>& corners : flat) AddEdges(corners);
  }

 private:
  ZEOMathPoint2D GetPlaceInPlane(const ZEOMathPoint& point) const {
    double u, v;
    _plane.Project(point, u, v);
    return ZEOMathPoint2D(u, v);
  }
  double GetHeight(const ZEOMathPoint& point) const { return _plane.GetSignedDistance(point); }
  double GetHeight(int vertex) const { return GetHeight(_positions[vertex]); }
  // Returns whether the plane may meet the box. All heights are rounded in the same way, so no point in the box lies
  // beyond the heights of its corners.
  bool IsNear(const ZEOMathBox& box) const {
    return GetHeight(GetUpperCorner(box.GetHigh(), box.GetLow())) <= _tolerance &&
           GetHeight(GetUpperCorner(box.GetLow(), box.GetHigh())) >= -_tolerance;
  }
  // Returns the corner of a box that is farthest along the plane's normal; the opposite one if `low` and `high` are
  // exchanged.
  ZEOMathPoint GetUpperCorner(const ZEOMathPoint& low, const ZEOMathPoint& high) const {
    const ZEOMathVector normal = _plane.GetNormal();
    return {normal.GetX() > 0 ? high.GetX() : low.GetX(), normal.GetY() > 0 ? high.GetY() : low.GetY(),
            normal.GetZ() > 0 ? high.GetZ() : low.GetZ()};
  }
  bool IsBelow(int vertex) const { return GetHeight(vertex) < -_tolerance; }
  bool IsInPlane(int vertex) const { return std::abs(GetHeight(vertex)) <= _tolerance; }

  // The faces around an edge share the points on it. These are identified by the rank of the edge's point or bar.
  void ReadEdges() {
    _inPlane.RemoveAll();
    _onBar.RemoveAll();
    _edgeOf.RemoveAll();
    for (ZEOPolyFaceCellIterator it(_face); !it.End() && it.GetEdge(); ++it) {
      ZEOPolyEdge* edge = it.GetEdge();
      const std::span<const int> line = it.GetSurfaceVertexLine()->GetVertexIds();
      const int last = static_cast<int>(line.size()) - 1;
      for (int rank = 0; rank <= last; ++rank) {
        if (IsInPlane(line[rank])) {
          ZEOPolyCell* end = rank == 0 ? edge->GetStartVertex() : rank == last ? edge->GetEndVertex() : nullptr;
          _inPlane.Insert(line[rank], end ? GetPlaceAt(*end, 0, _positions[line[rank]])
                                          : GetPlaceAt(*edge, 2 * rank, _positions[line[rank]]));
        }
        if (rank == last) break;
        const auto [low, high] = std::minmax(line[rank], line[rank + 1]);
        if (IsInPlane(low) && IsInPlane(high)) {
          _edgeOf.Insert(low, high, edge);
        } else if (IsBelow(low) != IsBelow(high) && !IsInPlane(low) && !IsInPlane(high)) {
          _onBar.Insert(low, high, GetPlaceAt(*edge, 2 * rank + 1, Intersect(low, high)));
        }
      }
    }
  }

  // Adds the bar in which the plane cuts a triangle. It runs from where the border of the triangle passes down through
  // the plane to where it passes up.
  void CutTriangle(const std::array<int, 3>& corners) {
    const bool reachesDown = std::ranges::any_of(corners, [this](int corner) { return IsBelow(corner); });
    const auto isLow = [&](int corner) { return IsBelow(corner) || (!reachesDown && IsInPlane(corner)); };
    ZEOPolyVertex2D *down = nullptr, *up = nullptr;
    ZEOPolyCell* cell = _face;
    for (int k = 0; k < 3; ++k) {
      const int from = corners[k], to = corners[(k + 1) % 3];
      if (isLow(from) != isLow(to)) (isLow(to) ? down : up) = GetPlace(from, to);
      if (ZEOPolyEdge* edge = GetEdgeInPlane(from, to)) cell = edge;
    }
    if (down == up) return;
    // Where the plane only touches the surface along a line, the triangles on both sides of it cancel each other.
    if (ZEOPolyBar2D* opposite = FindDirectedBar(*up, *down)) {
      Poly::SetWeight(opposite, 0);
    } else {
      AddBar(*down, *up, *cell);
    }
  }

  static ZEOPolyBar2D* FindDirectedBar(const ZEOPolyVertex2D& start, const ZEOPolyVertex2D& end) {
    ZEOPolyVertexBarIter2D bars(&start);
    ZEOPolyBar2D* bar = bars.Next();
    while (bar && (bar->weight == 0 || bar->GetStart() != &start || bar->GetEnd() != &end)) bar = bars.Next();
    return bar;
  }

  // Adds the edges of a triangle in the plane. Their direction is unknown, so their weight is 0.
  void AddEdges(const std::array<int, 3>& corners) {
    for (int k = 0; k < 3; ++k) {
      const int from = corners[k], to = corners[(k + 1) % 3];
      if (ZEOPolyEdge* edge = GetEdgeInPlane(from, to))
        Poly::SetWeight(&AddBar(*GetPlace(from, to), *GetPlace(to, from), *edge), 0);
    }
  }

  ZEOPolyEdge* GetEdgeInPlane(int from, int to) const {
    const auto [low, high] = std::minmax(from, to);
    return static_cast<ZEOPolyEdge*>(_edgeOf.Get(low, high));
  }

  ZEOPolyBar2D& AddBar(ZEOPolyVertex2D& start, ZEOPolyVertex2D& end, ZEOPolyCell& cell) {
    ZEOPolyBar2D* bar = nullptr;
    _polygon.AddBar(&start, &end, bar);
    Poly::SetAttribute(bar, &cell);
    return *bar;
  }

  // Returns the point where the bar between both vertices passes through the plane, or the first of them that lies in
  // it.
  ZEOPolyVertex2D* GetPlace(int one, int other) {
    if (!IsInPlane(one) && IsInPlane(other)) std::swap(one, other);
    ZEOPolyVertex2D* place = nullptr;
    if (IsInPlane(one)) {
      if (_inPlane.Locate(one, place)) return place;
      place = AddPlace(_positions[one], *_face->GetCellOfMeshVertex(one));
      _inPlane.Insert(one, place);
    } else {
      const auto [low, high] = std::minmax(one, other);
      if (_onBar.Locate(low, high, place)) return place;
      place = AddPlace(Intersect(low, high), *_face);
      _onBar.Insert(low, high, place);
    }
    return place;
  }

  ZEOMathPoint Intersect(int one, int other) const {
    const double ratio = GetHeight(one) / (GetHeight(one) - GetHeight(other));
    return (1 - ratio) * _positions[one] + ratio * _positions[other];
  }

  ZEOPolyVertex2D* GetPlaceAt(ZEOPolyCell& cell, int rank, const ZEOMathPoint& point) {
    ZEOPolyVertex2D* place = nullptr;
    if (_onCell.Locate(cell.GetCellTag(), rank, place)) return place;
    place = AddPlace(point, cell);
    _onCell.Insert(cell.GetCellTag(), rank, place);
    return place;
  }
  ZEOPolyVertex2D* AddPlace(const ZEOMathPoint& point, ZEOPolyCell& cell) {
    ZEOPolyVertex2D* vertex = nullptr;
    _polygon.AddVertex(GetPlaceInPlane(point), vertex);
    Poly::SetAttribute(vertex, &cell);
    return vertex;
  }

  const ZEOMathPlane& _plane;
  const double _tolerance;
  ZEOPolyPolygon2D& _polygon;
  ZEOMapOfIntIntToPtr _onCell;  // the places on edges and vertices
  bool _hasAreas = false;
  std::vector<ZEOMathPoint2D> _touched;  // corners in the plane of triangles that lie on one side of it

  // The face that is being cut.
  ZEOPolyFace* _face = nullptr;
  const ZEOMathPoint* _positions = nullptr;
  ZEOMapOfIntToPtr _inPlane;    // mesh vertex -> place
  ZEOMapOfIntIntToPtr _onBar;   // bar -> place
  ZEOMapOfIntIntToPtr _edgeOf;  // bar in the plane -> edge
};

// Where matter or a gap is narrower than the tolerance, the lines of both its faces are merged into one. Removes these
// lines, except for those between two solids that touch.
HRESULT RemoveSlivers(const ZEOPolyArrangement2D& arrangement, const CellKeeper& keeper, ZEOPolyPolygon2D& polygon) {
  std::vector<ZEOPolyBar2D*> merged;
  bool isAnythingEnclosed = false;
  for (ZEOPolyBar2D& bar : polygon.GetBars()) {
    if (bar.weight == 0 && !keeper.IsTouching(bar)) merged.push_back(&bar);
    if (bar.weight != 0) isAnythingEnclosed = true;
  }
  // Open shells don't enclose anything, and neither do sheets back to back.
  if (merged.empty() || !isAnythingEnclosed || arrangement.BuildFaces(polygon) != S_OK) return S_OK;
  std::erase_if(merged, [](const ZEOPolyBar2D* bar) {
    const ZEOPolyFace2D *left = bar->half[0].loop->face, *right = bar->half[1].loop->face;
    return left != right && left->windingNumber != 0;
  });
  polygon.DropLoopsAndFaces();
  for (ZEOPolyBar2D* bar : merged) {
    if (const HRESULT result = polygon.RemoveBar(*bar); result < 0) return result;
  }
  return S_OK;
}

}  // namespace

HRESULT ZEOPolyBodyPlanarSectionOper::Run(const ZEOMathPlane& plane, ZEOPolyPolygon2D& polygon) {
  Cutter cutter(plane, _tolerance, polygon);
  for (int rank = 1; rank <= _body.GetNbFaces(); ++rank) cutter.CutFace(*_body.GetFace(rank));
  _hasMoreThanLines = cutter.HasAreasOrPoints();

  ZEOPolyPolygonOverlayOptions2D options;
  options.SetOverlayingTolerance(_tolerance);
  CellKeeper keeper(_body, polygon);
  polygon.RegisterObserver(&keeper);
  const ZEOPolyArrangement2D arrangement(options);
  HRESULT result = arrangement.Run(polygon);
  polygon.UnregisterObserver(&keeper);
  if (result >= 0) result = RemoveSlivers(arrangement, keeper, polygon);
  if (result < 0) return result;
  result = S_FALSE;
  for (ZEOPolyBar2D& bar : polygon.GetBars()) {
    Poly::SetWeight(&bar, (bar.weight > 0) - (bar.weight < 0));
    result = S_OK;
  }
  return result;
}
