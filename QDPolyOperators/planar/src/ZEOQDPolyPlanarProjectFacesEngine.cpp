/*
 * Computes unions, removals, intersections and deltas of bodies in one plane by overlaying the
 * edges of their faces in a polygon and keeping the regions whose covering bodies suit the
 * operation. Run first registers the faces and edges, noting which faces lie on either side of an
 * edge, because borders can't be told before these lists are complete. If covers are needed, the
 * overlay calls back into IsSelected, which derives them by walking from region to region. The
 * kept regions become the faces of a new body, and the journal, if there is one, links them to
 * their sources.
 */
#include "ZEOQDPolyPlanarProjectFacesEngine.h"

#include <algorithm>
#include <array>
#include <set>
#include <utility>

#include "QDPolyBodyServices/ZEOQDPolyShadows.h"
#include "ZEOGeometricObjects/ZEOGeoFactory.h"
#include "ZEOGeometricObjects/ZEOGeometryObjects.h"
#include "ZEOPolygonalTools/ZEOPolyIterators2D.h"
#include "ZEOPolygonalTools/ZEOPolyPolygonTools2D.h"
#include "ZEOPolyhedralInterfaces/ZEOIPolyMesh.h"
#include "ZEOPolyhedralMathematics/ZEOBoxTree.h"
#include "ZEOQDModelInterfaces/ZEOTopology.h"
#include "planar/ZEOQDPolyWiresPolyFace2D.h"

namespace {

using Triangle = std::array<ZEOMathPoint, 3>;

// Visits nothing if the face has no surface. Callers then keep their initial values, such as an
// area of 0.
template <class Visit>
void ForEachTriangle(const ZEOFace& face, Visit visit) {
  const ZEOGeoPolySurface* surface = face.GetPolySurface();
  if (!surface) return;
  const ZEOPolyMeshView mesh = surface->GetMesh()->GetView();
  for (int k = 0; k < mesh.count; ++k) {
    const auto [a, b, c] = mesh.GetVertices(mesh.GetTriangleId(k));
    visit(Triangle{mesh.position[a], mesh.position[b], mesh.position[c]});
  }
}

// Returns the middle of the largest triangle.
ZEOMathPoint GetInnerPoint(const ZEOFace& face) {
  ZEOMathPoint middle;
  // Starts below zero so that even a triangle without area is accepted as the first one.
  double largest = -1;
  ForEachTriangle(face, [&](const Triangle& corners) {
    const double size = ((corners[1] - corners[0]) ^ (corners[2] - corners[0])).SquareNorm();
    if (size <= largest) return;
    largest = size;
    middle = 1.0 / 3 * (corners[0] + corners[1] + corners[2]);
  });
  return middle;
}

// Tests which points of its plane a triangle covers, within a tolerance.
class TriangleCover {
 public:
  // The normal must have length 1, as otherwise the heights in Covers and the reaches have
  // different scales. The corners are kept by reference and must outlive this object.
  TriangleCover(const Triangle& corners, const ZEOMathVector& normal, double tolerance) : _Corners(corners) {
    for (int k = 0; k < 3; ++k) {
      const ZEOMathVector side = corners[(k + 1) % 3] - corners[k];
      _Left[k] = normal ^ side;
      _Reach[k] = tolerance * side.Norm();
    }
  }

  // Heights and reaches both contain the length of the side, which saves a division. The corners
  // may run either way round, as an inner point is on the same side of all three. With corners
  // (0,0), (4,0), (0,3), the point (1,1) has the heights 4, 5 and 3 and is covered. The point
  // (2,-1) has -4 at the first side and 10 at the second, so it is outside.
  bool Covers(const ZEOMathPoint& point) const {
    bool isLeft = false, isRight = false;  // whether the point lies on the left, or on the right, of any side
    for (int k = 0; k < 3 && !(isLeft && isRight); ++k) {
      const double height = _Left[k] * (point - _Corners[k]);
      isLeft = isLeft || height > _Reach[k];
      isRight = isRight || height < -_Reach[k];
    }
    return !isLeft || !isRight;
  }

 private:
  const Triangle& _Corners;
  ZEOMathVector _Left[3];  // perpendicular to the sides, with the same lengths
  double _Reach[3];
};

// Returns for each point the numbers, from 1, of the faces that cover it. All of them lie in one plane.
std::vector<ZEORawCollint> FindFacesAt(const std::vector<ZEOMathPoint>& points, const ZEOListPtrZEOCell& faces,
                                       const ZEOMathVector& normal, double tolerance) {
  // The tree holds the points and is built once, and the triangles are looked up in it one after
  // the other. `order` leads from a place in the tree back to the index of the point.
  std::vector<ZEOMathBox> places;
  for (const ZEOMathPoint& point : points) places.emplace_back(point, point);
  ZEOBoxTree tree;
  const std::vector<int> order = tree.Build(places);
  std::vector<ZEORawCollint> found(points.size());
  for (int number = 1; number <= faces.Size(); ++number) {
    ForEachTriangle(static_cast<const ZEOFace&>(*faces[number]), [&](const Triangle& corners) {
      ZEOMathBox around(corners[0], corners[1]);
      around.Add(corners[2]);
      const TriangleCover cover(corners, normal, tolerance);
      tree.ForEach([&](const ZEOMathBox& box) { return around.IsIntersecting(box, tolerance); },
                   [&](int place) {
                     const int point = order[place];
                     // The box test is needed besides the cover: near a sharp corner, or along a
                     // very thin triangle, a point can be within the tolerance of the side lines
                     // and still be far from the triangle.
                     if (!around.IsIntersecting(places[point], tolerance) || !cover.Covers(points[point])) return;
                     // A point on the side between two triangles is found twice for the same face.
                     // As faces are visited in order, the numbers ascend.
                     found[point].AppendOnce(number);
                   });
    });
  }
  return found;
}

bool HasOneFace(const ZEOBody* body) { return body->GetCells(2).Size() == 1; }

// Cells that don't belong to a body yet. The destructor removes those that weren't taken, beginning with the newest.
struct LooseCells {
  explicit LooseCells(ZEOGeoPolyFactory& factory) : factory(factory) {}
  ~LooseCells() {
    for (int position = all.Size(); position > 0; --position) factory.Remove(all[position]);
  }
  ZEOGeoPolyFactory& factory;
  ZEOListPtrZEOCell all;
};

}  // namespace

// Needs at least one body, since the first is handed to the base class.
ZEOQDPolyPlanarProjectFacesEngine::ZEOQDPolyPlanarProjectFacesEngine(ZEOGeoPolyFactory& factory,
                                                                     const ZEOListPtrZEOBody& bodies,
                                                                     ZEOSoftwareConfiguration* configuration,
                                                                     const ZEOMathPlane& plane, Operation operation,
                                                                     bool simplifies)
    : ZEOQDPolyPlanarProjectLoopsEngine(factory, *bodies[1], configuration, plane, {}),
      _Bodies(bodies),
      _Operation(operation) {
  _OrientsWires = false;
  // If inner edges are kept, covers consist of faces, and otherwise of bodies. This also decides
  // how the sources of the result are found later.
  _KeepsInnerEdges = !simplifies;
  // With this off, UniteGroups adds a lone group as it is, without the pass that clears covered
  // places.
  _IsAnyFaceFolded = false;
}

HRESULT ZEOQDPolyPlanarProjectFacesEngine::Run() {
  const ZEOMathBox place = FindPlaceOfResult();
  for (int body = 1; body <= _Bodies.Size(); ++body) {
    for (ZEOCell* face : _Bodies[body]->GetCells(2)) {
      // A face shared by several bodies comes here once for each of them, and is registered once
      // with all their numbers.
      if (AddFace(static_cast<ZEOFace&>(*face), body, place) < 0) return E_FAIL;
    }
  }
  // Has to wait for the last face, because each one may add to the sides of an edge, and has to
  // precede FillPolygon, which asks IsBorder which edges to add.
  FindBorders();
  // A plain union gets by with winding numbers. If it keeps inner edges and has a journal, the
  // regions are selected by cover just to record which faces lie over each of them. Setting the
  // selection also makes FillPolygon add the edges directly instead of uniting groups first.
  if (_Operation != Operation::Union || (_KeepsInnerEdges && _Journal)) _Selection = &_BySelection;
  if (FillPolygon() < 0 || Overlay(_Polygon) < 0 || SetProgressValue(50.0) < 0) return E_FAIL;
  BuildEdges();
  // These are pointers into `_Edges`, which must not change until the journal is filled.
  const std::vector<const ResultEdge*> freeEdges = FindFreeEdges();
  SetAttributes();
  const HRESULT result = BuildFaces();
  // S_FALSE, for a result without regions, is passed on here too, before anything is reported.
  if (result != S_OK || !_Journal) return result;
  if (SetProgressValue(70.0) < 0) return E_FAIL;
  FillJournal(freeEdges);
  return S_OK;
}

// ---------------------------------------------------------------------------------------------------------------------
// The operands

// Returns the box of the first body, or what the boxes of all bodies have in common. It is empty if the result may be
// anywhere, or if the outlines of whole bodies are needed.
ZEOMathBox ZEOQDPolyPlanarProjectFacesEngine::FindPlaceOfResult() const {
  constexpr double Margin = 10;  // in resolutions: over this distance, the planar overlay joins nothing
  ZEOMathBox place;
  // Only these two operations are confined to a known place: a removal to the first body, an
  // intersection to what all boxes share. With a resolution of 0.001, the boxes grow by 0.01 on
  // each side.
  const bool isIntersection = _Operation == Operation::Intersection;
  if (!_KeepsInnerEdges || !(isIntersection || _Operation == Operation::Removal)) return place;
  _Bodies[1]->GetBoundingBox(place);
  place.Inflate(Margin * _Tolerance.GetResolution());
  for (int body = 2; isIntersection && body <= _Bodies.Size(); ++body) {
    ZEOMathBox bodyBox;
    _Bodies[body]->GetBoundingBox(bodyBox);
    bodyBox.Inflate(Margin * _Tolerance.GetResolution());
    place.Clip(bodyBox);
  }
  return place;
}

HRESULT ZEOQDPolyPlanarProjectFacesEngine::AddFace(ZEOFace& face, int body, const ZEOMathBox& place) {
  // The map returns 0 for an unknown face, which is why numbers start at 1.
  int number = _NumberOfFace.Get(&face);
  if (number == 0) {
    ZEOMathBox box;
    // An empty place sets no limit. A face whose box can't be computed counts as near, which costs
    // time but loses nothing.
    const bool isFar = !place.IsEmpty() && face.GetBoundingBox(box) >= 0 && !box.IsIntersecting(place);
    _OperandFaces.push_back({&face, {}, isFar});
    number = static_cast<int>(_OperandFaces.size());
    _NumberOfFace.Insert(&face, number);
  }
  _OperandFaces[number - 1].bodies.Append(body);

  // A face seen from behind has its loops the other way round, so its orientations are multiplied
  // by -1 to tell left from right.
  const int sense = GetArea(face) < 0 ? -1 : 1;
  ZEOListPtrZEOEdge edges;
  ZEORawCollint orientations;
  for (const auto& [loop, location] : face.GetLocatedDomains()) {
    if (loop->GetDimension() != 1) continue;
    for (const auto& [edge, inLoop] : loop->GetOrientedCells<ZEOEdge>()) {
      // An edge inside the face has the face on both sides. Its orientation 0 adds nothing to the
      // sum of the edge and passes both tests below, so that the face is entered on the left and
      // on the right. For a face seen from behind, an orientation of 1 gives the product -1, so
      // the face lies on the right.
      const int orientation = location == ZEOLocationInside ? 0 : inLoop;
      if (orientation != 0 || _KeepsInnerEdges) {
        edges.Append(edge);
        orientations.Append(orientation);
      }
      OperandEdge& operand = GetOperandEdge(*edge);
      if (orientation * sense >= 0) operand.left.AppendOnce(number);
      if (orientation * sense <= 0) operand.right.AppendOnce(number);
    }
  }
  // Far faces are left out of the polygon only now, after their edges were registered, since the
  // borders and the journal still need to know them.
  if (_OperandFaces[number - 1].isFar) return S_OK;
  // Bodies to be subtracted are added the other way round. If an edge has a face of the first body
  // and one of a later body on the same side, its sum is 1 - 1 = 0; if they lie on opposite sides,
  // it is 2.
  const bool isTakenAway = _Operation == Operation::Removal && body > 1;
  return AddOperandFace(edges, orientations, (sense == 1) != isTakenAway);
}

// Returns the area of the face, which is negative if its normal points against that of the plane.
double ZEOQDPolyPlanarProjectFacesEngine::GetArea(const ZEOFace& face) const {
  double area = 0;
  ForEachTriangle(face, [&](const Triangle& corners) {
    area += ((corners[1] - corners[0]) ^ (corners[2] - corners[0])) * _Plane.GetNormal() / 2;
  });
  // The triangles follow the surface, so the sign is corrected by the orientation of the face on
  // it. Corners (0,0), (2,0), (0,2) give 2, or -2 if the face is reversed.
  short onSurface = 1;
  face.GetPolySurface(&onSurface);
  return area * onSurface;
}

// Registers the edge at its first use. The reference is valid only until another edge is added,
// because the vector may then move its elements.
ZEOQDPolyPlanarProjectFacesEngine::OperandEdge& ZEOQDPolyPlanarProjectFacesEngine::GetOperandEdge(ZEOEdge& edge) {
  int number = _NumberOfEdge.Get(&edge);
  if (number == 0) {
    _OperandEdges.push_back({&edge});
    number = static_cast<int>(_OperandEdges.size());
    _NumberOfEdge.Insert(&edge, number);
  }
  return _OperandEdges[number - 1];
}

// ---------------------------------------------------------------------------------------------------------------------
// Which faces cover each region

bool ZEOQDPolyPlanarProjectFacesEngine::IsBorder(int edge) const {
  // Other operations can't rely on the sum of orientations: with body 1 on the left and body 2 on
  // the right it is 1 - 1 = 0, though different bodies cover the two sides.
  if (_Operation == Operation::Union) return ZEOQDPolyPlanarProjectLoopsEngine::IsBorder(edge);
  // `edge` is a number in `_Sources`, which differs from the numbering of `_OperandEdges`, so the
  // way leads through the pointer.
  return _OperandEdges[_NumberOfEdge.Get(_Sources.GetEdge(edge)) - 1].isBorder;
}

void ZEOQDPolyPlanarProjectFacesEngine::FindBorders() {
  // Lists a body as often as its faces lie on that side, and sorts the list so that the order of
  // the faces doesn't matter. The bodies 1, 1 on one side and 1 on the other make a border, since
  // the count of body 1 changes there.
  const auto getBodies = [this](const ZEORawCollint& faces) {
    ZEORawCollint bodies;
    for (const int face : faces) bodies.Append(_OperandFaces[face - 1].bodies);
    std::ranges::sort(bodies);
    return bodies;
  };
  for (OperandEdge& edge : _OperandEdges) edge.isBorder = !(getBodies(edge.left) == getBodies(edge.right));
}

// Adds `nbTimes` what covers the left side of the edge, and subtracts as often what covers its right side.
void ZEOQDPolyPlanarProjectFacesEngine::AddBorder(const OperandEdge& edge, int nbTimes, Cover& cover) const {
  const auto add = [&cover](int number, int count) {
    const auto place = std::ranges::lower_bound(cover, number, {}, &Cover::value_type::first);
    if (place == cover.end() || place->first != number) {
      cover.insert(place, {number, count});
    } else if ((place->second += count) == 0) {
      // Numbers whose count drops to zero have to disappear, because IsSelected takes every entry
      // as covering, whatever its count.
      cover.erase(place);
    }
  };
  for (const auto& [faces, count] : {std::pair(&edge.left, nbTimes), std::pair(&edge.right, -nbTimes)}) {
    for (const int face : *faces) {
      // Other edges of a far face may be missing from the polygon. If it were counted at an edge
      // it shares with a near face, nothing would take it off again on the way out.
      if (_OperandFaces[face - 1].isFar) continue;
      if (_KeepsInnerEdges) {
        add(face, count);
      } else {
        // Between two adjacent faces of one body, the body is added and subtracted equally often,
        // so its count stays the same.
        for (const int body : _OperandFaces[face - 1].bodies) add(body, count);
      }
    }
  }
}

bool ZEOQDPolyPlanarProjectFacesEngine::IsSelected(const ZEOPolyFace2D& region) {
  // All covers are computed at the first call, while the regions are still as the overlay made
  // them and the bars still have their sources.
  if (_CoverOf.empty()) FindCovers();
  const Cover& cover = _CoverOf[&region];
  if (!IsSelected(cover)) return false;
  if (!_KeepsInnerEdges) return true;
  ZEOPolyLoop2D *outer = ZEOPolyFaceLoopIter2D(&region).Next(), *left, *right;
  ZEOPolyVertex2D* start;
  // Any bar of the outer loop would do to find the region again, as long as its side is noted too.
  const ZEOPolyBar2D* bar = ZEOPolyLoopBarIter2D(outer).Next(start);
  ZEOPolyPolygonTools2D::GetLoops(bar, left, right);
  ZEORawCollint& faces = _SelectedRegions.emplace_back(bar, outer == left).faces;
  for (const auto& [face, count] : cover) faces.Append(face);
  return true;
}

// Every body counts once here, however many of its faces cover the region. Of three bodies, a
// cover by 1 and 2 is selected only for a union; a cover by 1 alone is selected for a union, a
// removal and a delta, but not for an intersection.
bool ZEOQDPolyPlanarProjectFacesEngine::IsSelected(const Cover& cover) const {
  ZEORawCollint bodies;
  for (const auto& [number, count] : cover) {
    if (!_KeepsInnerEdges) {
      bodies.Append(number);
    } else {
      for (const int body : _OperandFaces[number - 1].bodies) bodies.AppendOnce(body);
    }
  }
  if (_Operation == Operation::Union) return bodies.Size() > 0;
  if (_Operation == Operation::Intersection) return bodies.Size() == _Bodies.Size();
  return bodies.Size() == 1 && (_Operation == Operation::Delta || bodies[1] == 1);
}

// Spreads from region to region across the bars between them, beginning outside, where nothing is covered.
void ZEOQDPolyPlanarProjectFacesEngine::FindCovers() {
  std::vector<const ZEOPolyFace2D*> reached{ZEOPolyFaceIter2D(_Polygon).Next()};
  _CoverOf[reached[0]] = {};
  // Goes by index, since `reached` grows during the loop.
  for (std::size_t k = 0; k < reached.size(); ++k) {
    ZEOPolyFaceLoopIter2D loops(reached[k]);
    while (const ZEOPolyLoop2D* loop = loops.Next()) {
      ZEOPolyLoopBarIter2D bars(loop);
      ZEOPolyVertex2D* start;
      while (const ZEOPolyBar2D* bar = bars.Next(start)) {
        ZEOPolyLoop2D *left, *right;
        ZEOPolyPolygonTools2D::GetLoops(bar, left, right);
        // If a bar has the same loop on both sides, it counts as seen from the left, and `next` is
        // the region itself.
        const bool isOnLeft = loop == left;
        const ZEOPolyFace2D* next = ZEOPolyPolygonTools2D::GetFace(isOnLeft ? right : left);
        const auto [place, isNew] = _CoverOf.try_emplace(next);
        if (!isNew) {
          // Each bar is met from both sides. At the latest the second time, both covers are known,
          // so this is where edges between selected regions are found. FindSources needs them if
          // faces are merged.
          if (!IsSelected(_CoverOf[reached[k]]) || !IsSelected(place->second)) continue;
          for (const auto& [edge, count] : *_Sources.GetSet(bar)) {
            GetOperandEdge(*_Sources.GetEdge(edge)).isInside = true;
          }
          continue;
        }
        // The new region is covered like its neighbour, except for what changes at the bar between
        // them. Looking up the neighbour inserts nothing, so `place` stays valid.
        place->second = _CoverOf[reached[k]];
        for (const auto& [edge, count] : *_Sources.GetSet(bar)) {
          // The bars of an edge were created with the orientation and the weight of its sum.
          const int sum = _Sources.GetMultiplicity(edge), nbTimes = sum == 0 ? count : count / sum;
          // The quotient tells how often the bar runs along its edge: for a sum of 2, a count of 2
          // gives 1, and -2 gives -1, against the edge. For a sum of 0 the count is used as it is.
          // The sign is turned on the way from left to right, where the left cover is lost and the
          // right one gained.
          AddBorder(GetOperandEdge(*_Sources.GetEdge(edge)), isOnLeft ? -nbTimes : nbTimes, place->second);
        }
        reached.push_back(next);
      }
    }
  }
}

// ---------------------------------------------------------------------------------------------------------------------
// The result

// Returns the edges with a single face of the result.
std::vector<const ZEOQDPolyPlanarProjectFacesEngine::ResultEdge*> ZEOQDPolyPlanarProjectFacesEngine::FindFreeEdges()
    const {
  std::vector<const ResultEdge*> freeEdges;
  for (const ResultEdge& edge : _Edges) {
    ZEOPolyLoop2D* loops[2];
    // One bar is enough, as all bars of an edge lie between the same two faces.
    ZEOPolyPolygonTools2D::GetLoops(edge.bars[0], loops[0], loops[1]);
    const ZEOPolyFace2D* faces[2];
    for (int side = 0; side < 2; ++side) {
      faces[side] = ZEOPolyPolygonTools2D::GetFace(loops[side]);
      if (_Polygon.IsHoleFace(faces[side])) faces[side] = nullptr;
    }
    // The same face on both sides means that the edge lies inside it, so it too has a single face.
    if (!faces[0] || !faces[1] || faces[0] == faces[1]) freeEdges.push_back(&edge);
  }
  return freeEdges;
}

// From here on, the attributes of the polygon are the cells of the result, not their sources.
void ZEOQDPolyPlanarProjectFacesEngine::SetAttributes() const {
  for (const ResultEdge& edge : _Edges) {
    // Edges and vertices are both stored through a pointer to ZEOCell, so that the attributes have
    // one common type.
    ZEOCell* const cell = edge.edge;
    for (ZEOPolyBar2D* bar : edge.bars) Poly::SetAttribute(bar, cell);
    for (ZEOPolyVertex2D* vertex : edge.vertices) Poly::SetAttribute(vertex, cell);
  }
  // Has to follow the first loop, which also gave the end vertices the edge as their attribute.
  for (const ResultEdge& edge : _Edges) {
    ZEOCell *const start = edge.edge->GetStartVertex(), *const end = edge.edge->GetEndVertex();
    Poly::SetAttribute(edge.vertices.front(), start);
    Poly::SetAttribute(edge.vertices.back(), end);
  }
}

HRESULT ZEOQDPolyPlanarProjectFacesEngine::BuildFaces() {
  ZEOQDPolyWiresPolyFace2D builder(_PolyFactory, _Configuration.Get(), _Polygon, true, _ReferenceSurface);
  std::vector<ZEOPolyFace2D*> regions;
  ZEOPolyFaceIter2D kept(_Polygon, 1);
  while (ZEOPolyFace2D* region = kept.Next()) regions.push_back(region);
  if (regions.empty()) return S_FALSE;

  LooseCells loose(_PolyFactory);
  // Edges come first, so that after a failure the faces are removed before the edges they are
  // built on.
  for (const ResultEdge& edge : _Edges) loose.all.Append(edge.edge);
  constexpr std::size_t Many = 1024;
  ZEOListPtrZEOCell faces;
  for (std::size_t k = 0; k < regions.size(); ++k) {
    // Reports at every 1024th face, from 58 up to 66: after 2048 of 4096 faces the value is 58 + 8
    // * 0.5 = 62.
    if (k % Many == 0 && SetProgressValue(58.0 + 8.0 * k / regions.size()) < 0) return E_FAIL;
    ZEOFace* face = builder.BuildFace(*regions[k]);
    if (!face) return E_FAIL;
    _FaceOf.Insert(regions[k], face);
    faces.Append(face);
    loose.all.Append(face);
  }
  ZEORawCollint orientations;
  orientations.SetSize(faces.Size());
  // The builder works on the side of the plane, so the faces are reversed in the new body if the
  // first body mostly looks the other way.
  std::ranges::fill(orientations, IsOrientedAgainstPlane(*_Bodies[1]) ? -1 : 1);
  SetResult(_ToolKit.CreateBodyFromListOfCells(faces, &orientations, &_ResultDomains, 0));
  if (!_Result) return E_FAIL;
  // The cells belong to the body now. Until this line, every return removes them.
  loose.all.RemoveAll();
  return S_OK;
}

// Returns whether the normals of most of the body's area point against that of the plane.
bool ZEOQDPolyPlanarProjectFacesEngine::IsOrientedAgainstPlane(const ZEOBody& body) const {
  double area = 0;
  for (const ZEODomain* shell : body.GetDomains(2)) {
    // Weighs each face by its area: with 5 along the normal and 2 against it, the sum is 3 and the
    // body counts as oriented like the plane. So does a sum of 0.
    for (const auto& [face, orientation] : shell->GetOrientedCells<ZEOFace>()) area += orientation * GetArea(*face);
  }
  return area < 0;
}

// ---------------------------------------------------------------------------------------------------------------------
// The journal

void ZEOQDPolyPlanarProjectFacesEngine::FillJournal(const std::vector<const ResultEdge*>& freeEdges) {
  // ReportEdge marks the source edges as used, so it has to run before the unused ones are
  // collected. The same holds for ReportFace and the faces below.
  for (const ResultEdge* edge : freeEdges) ReportEdge(*edge);
  ZEOListPtrZEOGeometry deleted;
  for (const OperandEdge& edge : _OperandEdges) {
    // Inner edges that vanish are not reported, since they only separated faces of the same
    // bodies.
    if (!edge.isUsed && !IsInnerEdge(edge)) deleted.Append(edge.edge);
  }
  if (deleted.Size() > 0) _Journal->ReportDeletion(deleted);

  const ZEORawCollint known = GetKnownSources();
  const ZEOListPtrZEOCell faces = _Result->GetCells(2);
  const std::vector<ZEORawCollint> sources = known.Size() > 0 ? std::vector(faces.Size(), known) : FindSources();
  for (int k = 1; k <= faces.Size(); ++k) ReportFace(static_cast<ZEOFace&>(*faces[k]), sources[k - 1]);
  deleted.RemoveAll();
  for (const OperandFace& face : _OperandFaces) {
    if (!face.isUsed) deleted.Append(face.face);
  }
  if (deleted.Size() > 0) _Journal->ReportDeletion(deleted);
}

ZEORawCollint ZEOQDPolyPlanarProjectFacesEngine::GetFacesBeside(const OperandEdge& edge) const {
  ZEORawCollint faces = edge.left;
  for (const int face : edge.right) faces.AppendOnce(face);
  return faces;
}

// Returns whether the edge lies between adjacent faces of the same bodies.
bool ZEOQDPolyPlanarProjectFacesEngine::IsInnerEdge(const OperandEdge& edge) const {
  // With face 1 on the left and face 2 of the same body on the right, the edge is an inner one.
  // With face 1 alone on both sides it is a line drawn inside that face, and not an inner edge.
  return !edge.isBorder && (edge.left.Size() > 1 || !(edge.left == edge.right));
}

void ZEOQDPolyPlanarProjectFacesEngine::ReportEdge(const ResultEdge& edge) {
  ZEOListPtrZEOGeometry edges, faces;
  const ZEOQDPolyPlanarImages::Image* image = images.Find(edge.edge);
  for (ZEOEdge* source : image ? image->sources : ZEOListPtrZEOEdge()) {
    OperandEdge& operand = GetOperandEdge(*source);
    operand.isUsed = true;
    if (!IsInnerEdge(operand)) {
      edges.Append(source);
    } else {
      // An inner edge is no source itself; the faces beside it stand in for it. They are reported
      // only if there is no other source edge, and then as a creation.
      for (const int face : GetFacesBeside(operand)) faces.AppendOnce(_OperandFaces[face - 1].face);
    }
  }
  const int type = edges.Size() == 0   ? ZEOKVXJournal::Creation
                   : edges.Size() == 1 ? ZEOKVXJournal::Modification
                                       : ZEOKVXJournal::Absorption;
  _Journal->Report(type, edges.Size() > 0 ? edges : faces, {edge.edge});
}

void ZEOQDPolyPlanarProjectFacesEngine::ReportFace(ZEOFace& face, const ZEORawCollint& numbers) {
  ZEOListPtrZEOGeometry sources;
  for (const int number : numbers) {
    _OperandFaces[number - 1].isUsed = true;
    sources.Append(_OperandFaces[number - 1].face);
  }
  const int type = sources.Size() == 0   ? ZEOKVXJournal::Creation
                   : sources.Size() == 1 ? ZEOKVXJournal::Modification
                                         : ZEOKVXJournal::Absorption;
  _Journal->Report(type, sources, {&face});
}

// Returns the sources if they follow from the operation alone: all faces for the single face of a union, the only face
// of the first body for a removal, the only faces of all bodies for an intersection. Otherwise the list is empty.
ZEORawCollint ZEOQDPolyPlanarProjectFacesEngine::GetKnownSources() const {
  ZEORawCollint all, single;
  for (int number = 1; number <= std::ssize(_OperandFaces); ++number) all.Append(number);
  // If a union has several faces, the list is returned empty, as it isn't known which operand went
  // where.
  if (_Operation == Operation::Union) return _Result->GetCells(2).Size() == 1 ? all : single;
  if (_Operation == Operation::Delta) return single;
  const int nbBodies = _Operation == Operation::Removal ? 1 : _Bodies.Size();
  for (int body = 1; body <= nbBodies; ++body) {
    if (!HasOneFace(_Bodies[body])) return {};
    const auto isOfBody = [&](int number) { return _OperandFaces[number - 1].bodies.Locate(body) > 0; };
    // The face is certain to be found, because the body has exactly one and AddFace registered it.
    // Bodies that share it add it once.
    single.AppendOnce(*std::ranges::find_if(all, isOfBody));
  }
  return single;
}

// Returns the source faces of each face of the result: those that cover it or, if faces are merged, a part of it.
std::vector<ZEORawCollint> ZEOQDPolyPlanarProjectFacesEngine::FindSources() const {
  ZEOListPtrZEOCell operands;
  for (const OperandFace& operand : _OperandFaces) operands.Append(operand.face);
  const ZEOListPtrZEOCell faces = _Result->GetCells(2);
  const double resolution = _Tolerance.ResolutionForLengthTest();
  const auto getInnerPoints = [](const ZEOListPtrZEOCell& all) {
    std::vector<ZEOMathPoint> points;
    for (const ZEOCell* face : all) points.push_back(GetInnerPoint(static_cast<const ZEOFace&>(*face)));
    return points;
  };
  std::vector<ZEORawCollint> sources(faces.Size());
  if (_KeepsInnerEdges) {  // each face is one region
    ZEOMapOfPtrToInt rankOf;
    for (int rank = 1; rank <= faces.Size(); ++rank) rankOf.Insert(faces[rank], rank);
    for (const auto& [bar, isOnLeft, ofRegion] : _SelectedRegions) {
      ZEOPolyLoop2D *left, *right;
      ZEOPolyPolygonTools2D::GetLoops(bar, left, right);
      ZEOFace* face = nullptr;
      // Regions that no longer belong to a face of the result are skipped.
      if (_FaceOf.Locate(ZEOPolyPolygonTools2D::GetFace(isOnLeft ? left : right), face)) {
        sources[rankOf.Get(face) - 1] = ofRegion;
      }
    }
    return sources;
  }
  if (_Operation == Operation::Union) {  // each operand lies in one face as a whole
    // One inner point per operand is enough here, and saves the test for overlaps.
    const auto facesAt = FindFacesAt(getInnerPoints(operands), faces, _Plane.GetNormal(), resolution);
    for (int operand = 1; operand <= operands.Size(); ++operand) {
      for (const int face : facesAt[operand - 1]) sources[face - 1].Append(operand);
    }
    return sources;
  }
  // An operand that covers a part of the face covers all of it, or has an edge in it.
  constexpr double Rounding = 1e-3;  // in resolutions
  // The tolerance is kept far below the resolution, so that an operand that merely ends near the
  // inner point isn't taken for one that covers it.
  sources = FindFacesAt(getInnerPoints(faces), operands, _Plane.GetNormal(), Rounding * resolution);
  const auto mayLieInside = [&](const ZEOEdge& edge) {
    const OperandEdge& operand = _OperandEdges[_NumberOfEdge.Get(&edge) - 1];
    // Edges that are no borders were not added to the polygon when faces are merged, so FindCovers
    // couldn't mark them and they have to be tested. Borders without the mark separate no selected
    // regions and can be left out.
    return operand.isInside || !operand.isBorder;
  };
  ZEOQDPolyShadows(operands, _Plane, resolution, mayLieInside)
      .ForEachOverlap(ZEOQDPolyShadows(faces, _Plane, resolution),
                      [&](int operand, int face) { sources[face - 1].Append(operand); });
  for (ZEORawCollint& ofFace : sources) {
    // An operand may be found by its cover and again by an overlap, so the lists are sorted to
    // bring equal numbers together.
    std::ranges::sort(ofFace);
    ofFace.RemoveDuplicates();
  }
  return sources;
}
