/*
 * Measures the smallest distance from a point to a list of cells, to a curve or to a limited
 * surface. For cells, a tessellation supplies the points, bars and triangles to search, while
 * arcs, curved faces and flat faces with arcs are measured on their exact geometry. The search
 * finds the nearest place first and then the cell of lowest rank there. The curve and surface
 * operators project the point directly. Each operator keeps the result of its run, so Run comes
 * before the getters and before a point is created.
 */
#include "ZEOQDOperatorsInterfaces/ZEOExactDistances.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <memory>
#include <vector>

#include "ZEOExactRegion.h"
#include "ZEOGeometricObjects/ZEOGeoFactory.h"
#include "ZEOGeometricObjects/ZEOGeometryObjects.h"
#include "ZEOPolyhedralInterfaces/ZEOIPolyMesh.h"
#include "ZEOPolyhedralMathematics/ZEOHTable.h"
#include "ZEOPolyhedralMathematics/ZEOPolyMathGeoDistanceUtil.h"
#include "ZEOPolyhedralObjects/ZEOBVHElements.h"
#include "ZEOPolyhedralObjects/ZEOPolyElementPoint.h"
#include "ZEOPolyhedralObjects/ZEOPolyMeshPoint.h"
#include "ZEOPolyhedralObjects/ZEOPolySurfaceVertex.h"
#include "ZEOQDModelInterfaces/ZEOTopology.h"
#include "ZEOQDPolyUtilities/ZEOTessBodyBVHTreeBuilder.h"
#include "ZEOTessellation/ZEOKVXTessBody.h"

namespace {

constexpr double Far = std::numeric_limits<double>::infinity();

// The base geometry is tested because an edge lies on a bounded stretch, not on the circle itself.
// Polyhedral edges fail the first cast and do not count as arcs.
bool IsArc(const ZEOCell& edge) {
  const auto* curve = ZEOKVXCast<ZEOCurve>(edge.GetGeometry());
  return curve && ZEOKVXCast<ZEOCircle>(curve->GetBaseGeometry());
}

// An exact cell that its tessellation only approximates.
struct RoundCell {
  // Just one of the two is set: the arc for an edge, the region for a face.
  const ZEOEdge* arc = nullptr;
  std::unique_ptr<ZEOExactRegion> region;

  // Returns the square distance, or infinity if the projection lies outside a face, since then its border is nearer.
  double Measure(const ZEOMathPoint& point, ZEOMathPoint& foot) const {
    if (region) return region->FindFoot(point, foot) ? point.SquareDistanceTo(foot) : Far;
    foot = ZEOExactFootOnEdge(*arc, point);
    return point.SquareDistanceTo(foot);
  }
};

class DistancePointBody : public ZEOIPQDDistancePointBody {
 public:
  // The list must not be empty and its first cell must not be null, since that cell's container
  // supplies the factory.
  DistancePointBody(const ZEOListPtrZEOCell& cells, const ZEOTopData* topData)
      : _Cells(cells), _TopData(topData ? *topData : ZEOTopData()), _Factory(*cells.Get(1)->GetContainer()) {}

  ZEOGeoFactory* GetFactory() const override { return &_Factory; }
  ZEOSoftwareConfiguration* GetSoftwareConfiguration() const override { return _TopData.GetSoftwareConfiguration(); }

  void SetMaxDistance(double distance) override { _MaxDistance = distance; }
  void SetPoint(const ZEOMathPoint& point) override { _Point = point; }

  // Returns 0 if a cell was found, 1 if none lies within the maximum distance, and E_FAIL if the
  // cells could not be turned into elements.
  int Run() override;
  double GetDistance() const override { return _Distance; }
  void GetNearestPoint(ZEOMathPoint& point) const override { point = _Foot; }
  ZEOCell* GetNearestCell() const override { return _NearestCell; }
  ZEOPoint* CreateNearestPoint() override;

 private:
  using Element = ZEOBVHTree::Element;

  bool CollectElements();
  void AddRoundCell(const ZEOCell& cell);
  bool FindNearestCell();
  void FindLowestCell();
  // Calls visit(element, rank) for all elements that may be as near to the point as `best`, a square distance that the
  // calls may reduce.
  template <class Visit>
  void VisitNear(const ZEOMathPoint& point, double& best, Visit&& visit) const;
  double GetBound(double squareDistanceToBox) const;
  double Measure(const Element& element, const ZEOMathPoint& point, ZEOMathPoint& foot) const;

  Element FindElementOfNearestCell() const;
  ZEOPoint* CreatePointOnPolyEdge(const ZEOEdge& edge);
  ZEOPoint* CreatePointOnPolyFace(const ZEOFace& face);

  const ZEOListPtrZEOCell _Cells;
  const ZEOTopData _TopData;
  ZEOGeoFactory& _Factory;
  // Infinity stays infinite when squared, so without a maximum the search starts with no bound.
  double _MaxDistance = Far;
  ZEOMathPoint _Point;

  // The first run tests all elements, since building a tree takes as long as dozens of such tests. The second run
  // builds the tree.
  ZEOBVHElements _Elements;
  // Null until a run needs it. A tie in the first run builds it too.
  ZEORef<ZEOBVHTree> _Tree;
  std::vector<RoundCell> _RoundCells;
  ZEOMapOfPtrToInt _NumberOfRoundCell;  // from 1
  double _Sag = 0;                      // 0 without round cells

  ZEOCell* _NearestCell = nullptr;
  ZEOMathPoint _Foot;
  double _Distance = 0;
};

int DistancePointBody::Run() {
  // Both are tested, so that neither a filled list nor a finished tree leads to a second
  // tessellation.
  const bool isFirst = !_Tree && _Elements.IsEmpty();
  if (isFirst && !CollectElements()) return E_FAIL;
  // The first run scans the list, and its result stands if the nearest place is unique. With a
  // tie, the tree is built at once and the search repeated, so that the first run picks the same
  // place as later runs, which go straight to the tree.
  if (!isFirst || !FindNearestCell()) {
    if (!_Tree) _Tree.Reset(_Elements.MakeTree());
    FindNearestCell();
  }
  if (!_NearestCell) return 1;
  FindLowestCell();
  return 0;
}

bool DistancePointBody::CollectElements() {
  // With a resolution of 0.001, the sag is 0.01. It need not be finer, since round cells are
  // measured exactly and the sag only loosens the bounds of the search.
  const double sag = 10 * _Factory.GetTolerance().ResolutionForLengthTest();
  const ZEORef<ZEOKVXTessBody> tessellation(ZEOKVXCreateTessBody(_Cells, ZEOKVXTessellateParam(sag)));
  if (!tessellation) return false;
  ZEOListPtrZEOCell cells;
  tessellation->GetCells(cells);
  if (ZEOTessBodyBVHTreeBuilder::AddElements(*tessellation, &cells, _Elements) < 0) return false;
  // The elements were made from this same list, so their cell pointers can be looked up among the
  // round cells.
  for (const ZEOCell* cell : cells) AddRoundCell(*cell);
  // Without round cells the sag stays 0, and the distances to the boxes serve as bounds unchanged.
  if (!_RoundCells.empty()) _Sag = sag;
  return true;
}

// Registers a cell whose chords or triangles deviate from it. Straight edges, vertices, polyhedral
// cells and flat faces without arcs are left out, since their elements match them.
void DistancePointBody::AddRoundCell(const ZEOCell& cell) {
  RoundCell round;
  if (const auto* edge = ZEOKVXCast<ZEOEdge>(&cell)) {
    if (!IsArc(cell)) return;
    round.arc = edge;
  } else if (const auto* face = ZEOKVXCast<ZEOFace>(&cell)) {
    if (!ZEOKVXCast<ZEOSurface>(face->GetGeometry())) return;
    bool isFlat = ZEOKVXCast<ZEOPlane>(face->GetGeometry()) != nullptr;
    // One arc in the border is enough to make a flat face round: the triangles of a disc leave out
    // the slivers between chords and circle.
    for (const ZEOCell* edge : face->GetCells(1)) isFlat = isFlat && !IsArc(*edge);
    if (isFlat) return;
    round.region = std::make_unique<ZEOExactRegion>(*face);
  } else {
    return;
  }
  _RoundCells.push_back(std::move(round));
  // The number is taken after the cell was appended, so the first one gets 1, and Measure can read
  // 0 as "not round".
  _NumberOfRoundCell.Insert(&cell, static_cast<int>(_RoundCells.size()));
}

// Returns false if several points are equally near. Then their order in the tree decides.
bool DistancePointBody::FindNearestCell() {
  _NearestCell = nullptr;
  bool isOnlyPlace = true;
  // The bound is a square, like the measures: a maximum distance of 3 starts the search at 9. A
  // cell at exactly 9 is still accepted.
  double best = _MaxDistance * _MaxDistance;
  VisitNear(_Point, best, [&](const Element& element, int) {
    ZEOMathPoint foot;
    const double measure = Measure(element, _Point, foot);
    if (measure > best) return;
    if (_NearestCell && measure == best) {
      // Equal distances alone are no tie, since neighbouring cells share the foot on their common
      // border. From the centre of a cube of side 2, all six faces measure 1 with feet far apart,
      // and that is a tie.
      if (foot.DistanceTo(_Foot) > _Factory.GetTolerance().ResolutionForLengthTest()) isOnlyPlace = false;
      return;
    }
    // A smaller distance makes earlier ties irrelevant.
    isOnlyPlace = true;
    best = measure;
    _Foot = foot;
    _NearestCell = static_cast<ZEOCell*>(element.cell);
  });
  // If nothing was found, this is the maximum distance again.
  _Distance = std::sqrt(best);
  return isOnlyPlace;
}

// Elements are ranked by the dimension of their cells, and then by the order of the list.
void DistancePointBody::FindLowestCell() {
  const double resolution = _Factory.GetTolerance().ResolutionForLengthTest();
  // Unlike the bound in FindNearestCell, this one is not reduced by the visits: a cell of lower
  // rank may lie slightly farther from the foot than one already seen. A resolution of 0.001 gives
  // 0.000001.
  double near = resolution * resolution;
  int lowest = std::numeric_limits<int>::max();
  VisitNear(_Foot, near, [&](const Element& element, int rank) {
    ZEOMathPoint foot;
    // The rank is compared first, which saves measuring cells that could not win.
    if (rank >= lowest || Measure(element, _Foot, foot) > near) return;
    lowest = rank;
    _NearestCell = static_cast<ZEOCell*>(element.cell);
  });
}

template <class Visit>
void DistancePointBody::VisitNear(const ZEOMathPoint& point, double& best, Visit&& visit) const {
  if (_Tree) {
    const ZEOBoxTree& boxes = _Tree->GetBoxes();
    return boxes.FindSmallest(
        best, [&](const ZEOBoxTree::Node& node) { return GetBound(boxes.GetSquareBound(node, point)); },
        [&](int place) { visit(_Tree->GetElement(place), _Tree->GetRank(place)); });
  }
  // Without a tree, the rank is the place in the list. It also counts skipped elements, or the
  // ranks would depend on the point.
  int rank = 0;
  for (const Element& element : _Elements.Get()) {
    // Equal bounds are let through, since FindNearestCell must see ties.
    if (GetBound(element.GetBox().SquareDistanceTo(point)) <= best) visit(element, rank);
    ++rank;
  }
}

// Returns the smallest possible distance to the cell, since chords and triangles lie within its sag.
double DistancePointBody::GetBound(double squareDistanceToBox) const {
  if (_Sag == 0) return squareDistanceToBox;
  const double distance = std::sqrt(squareDistanceToBox) - _Sag;
  return distance > 0 ? distance * distance : 0;
}

double DistancePointBody::Measure(const Element& element, const ZEOMathPoint& point, ZEOMathPoint& foot) const {
  // A round cell is measured as a whole, so each of its elements gives the same foot and distance.
  if (const int number = _NumberOfRoundCell.Get(element.cell)) return _RoundCells[number - 1].Measure(point, foot);
  if (element.kind == ZEOBVHTree::Point) {
    foot = element.p[0];
  } else if (element.kind == ZEOBVHTree::Bar) {
    ZEOPolyMathGeoDistanceUtil::SqDistanceMin_PointSegment(point, element.p[0], element.p[1], 0, &foot);
  } else {
    double weights[3];
    ZEOPolyMathGeoDistanceUtil::SqDistanceMin_PointTriangle(point, element.p, weights);
    // The weights belong to the three corners, and the foot is their weighted sum.
    foot = weights[0] * element.p[0] + weights[1] * element.p[1] + weights[2] * element.p[2];
  }
  return point.SquareDistanceTo(foot);
}

// Exact curves and surfaces are tried first, so the edges and faces that remain are polyhedral,
// and after them only a vertex is left. The point is created in the container of the nearest cell,
// which need not be that of the first cell in the list.
ZEOPoint* DistancePointBody::CreateNearestPoint() {
  if (!_NearestCell) return nullptr;
  ZEOGeoFactory& factory = *_NearestCell->GetContainer();
  if (const auto* curve = ZEOKVXCast<ZEOCurve>(_NearestCell->GetGeometry())) {
    ZEOCrvLimits limits;
    ZEOCrvParam param;
    curve->GetLimits(limits);
    // The foot is projected, not the given point: it already lies on the cell, and only its
    // parameter is still needed.
    curve->ProjectPoint(_Foot, limits, param);
    return factory.CreatePointOnCurve(param);
  }
  if (const auto* surface = ZEOKVXCast<ZEOSurface>(_NearestCell->GetGeometry())) {
    ZEOSurLimits limits;
    ZEOSurParam param;
    ZEOKVXCast<ZEOFace>(_NearestCell)->GetLimits(limits);
    surface->ProjectPoint(_Foot, limits, param);
    return factory.CreatePointOnSurface(param);
  }
  if (const auto* edge = ZEOKVXCast<ZEOEdge>(_NearestCell)) return CreatePointOnPolyEdge(*edge);
  if (const auto* face = ZEOKVXCast<ZEOFace>(_NearestCell)) return CreatePointOnPolyFace(*face);
  ZEOMathPoint position;
  ZEOKVXCast<ZEOVertex>(_NearestCell)->GetPoint(position);
  return factory.CreateCartesianPoint(position);
}

// Returns the element of a polyhedral cell on which the nearest point lies.
ZEOBVHTree::Element DistancePointBody::FindElementOfNearestCell() const {
  const double resolution = _Factory.GetTolerance().ResolutionForLengthTest();
  // FindLowestCell accepts cells up to one resolution away. The factor 4 on the square doubles
  // that radius, so the strict comparison below does not lose a cell at the limit.
  double best = 4 * resolution * resolution;  // the cell is nearer than this
  Element nearest{};
  VisitNear(_Foot, best, [&](const Element& element, int) {
    ZEOMathPoint foot;
    // Other cells may lie just as near to the foot, but the caller needs an element of this cell's
    // own polyline or mesh.
    if (element.cell != _NearestCell) return;
    const double measure = Measure(element, _Foot, foot);
    if (measure >= best) return;
    best = measure;
    nearest = element;
  });
  return nearest;
}

ZEOPoint* DistancePointBody::CreatePointOnPolyEdge(const ZEOEdge& edge) {
  ZEOGeoPolyCurve& curve = *edge.GetPolyCurve();
  const Element bar = FindElementOfNearestCell();
  const ZEORef<ZEOIPolyPoint> point(ZEOPolyCreatePointOnElement(bar, _Foot));
  // The position is read back from the created point, so that the parameter describes that point
  // even if it differs slightly from the foot.
  ZEOMathPoint position;
  point->GetPosition(position);
  // The parameter is the index of the bar and the length from its first point: a point 0.3 along
  // bar 4 gives 4 and 0.3.
  const ZEOCrvParam param(&curve, bar.index, bar.p[0].DistanceTo(position));
  return ZEOGeoPolyFactory::GetPolyFactory(edge.GetContainer())->CreatePointOnCurve(*point, curve, param);
}

ZEOPoint* DistancePointBody::CreatePointOnPolyFace(const ZEOFace& face) {
  ZEOGeoPolySurface& surface = *face.GetPolySurface();
  const Element triangle = FindElementOfNearestCell();
  const ZEORef<ZEOIPolyPoint> point(ZEOPolyCreatePointOnElement(triangle, _Foot));
  ZEOGeoPolyFactory& factory = *ZEOGeoPolyFactory::GetPolyFactory(face.GetContainer());
  // The created point lies either on a vertex of the surface or on its mesh. The cast to a mesh
  // point below relies on this first cast having failed.
  if (ZEOPolySurfaceVertex* vertex = point->CastToSurfaceVertex())
    return factory.CreatePointOnSurface(*vertex, surface);
  return factory.CreatePointOnSurface(*point->CastToMeshPoint(), surface);
}

class DistanceMinCrv : public ZEOIPQDDistanceMinCrv {
 public:
  DistanceMinCrv(ZEOGeoFactory& factory, const ZEOMathPoint& point, ZEOCurve& curve)
      : _Factory(factory), _Point(point), _Curve(curve) {
    // The curve's own limits apply unless SetLimits replaces them before the run.
    _Curve.GetLimits(_Limits);
  }
  ZEOGeoFactory* GetFactory() const override { return &_Factory; }

  void SetLimits(const ZEOCrvLimits& limits) override { _Limits = limits; }
  int Run() override {
    ZEOMathPoint foot;
    // Here only S_OK counts as success, for the projection as well as for the evaluation.
    _IsDone = _Curve.ProjectPoint(_Point, _Limits, _Param) == S_OK && _Curve.EvalPoint(_Param, foot) == S_OK;
    if (!_IsDone) return E_FAIL;
    _Distance = _Point.DistanceTo(foot);
    return 0;
  }
  double GetDistance() const override { return _Distance; }
  void GetParam(ZEOCrvParam& param) const override { param = _Param; }
  ZEOPoint* CreatePoint() override { return _IsDone ? _Factory.CreatePointOnCurve(_Param) : nullptr; }

 private:
  ZEOGeoFactory& _Factory;
  const ZEOMathPoint _Point;
  ZEOCurve& _Curve;
  ZEOCrvLimits _Limits;
  ZEOCrvParam _Param;
  double _Distance = 0;
  // Keeps CreatePoint from using a parameter that no successful run has set.
  bool _IsDone = false;
};

class DistanceMinSur : public ZEOIPQDDistanceMinSur {
 public:
  DistanceMinSur(ZEOGeoFactory& factory, const ZEOMathPoint& point, ZEOSurface& surface, const ZEOSurLimits& limits)
      : _Factory(factory), _Point(point), _Surface(surface), _Limits(limits) {}
  ZEOGeoFactory* GetFactory() const override { return &_Factory; }

  int Run() override {
    ZEOMathPoint foot;
    // Any code that is not negative will do, since a parameter outside the limits is moved to
    // their border below.
    _IsDone = _Surface.ProjectPoint(_Point, _Limits, _Param) >= 0;
    if (!_IsDone) return E_FAIL;
    // Outside the limits, the nearest point lies on their border. To clamp each parameter by itself is exact for planes
    // and cylinders, and nearly so for the others.
    const double v = std::clamp(_Param.GetV(), _Limits.vmin, _Limits.vmax);
    const bool isBetween = _Limits.umin <= _Param.GetU() && _Param.GetU() <= _Limits.umax;
    // An outside u is not simply clamped, because u may be an angle. With limits 0 to 1 in
    // radians, u = 6 would be clamped to 1, although 6 is the same direction as -0.28 and so
    // nearer to 0. Both borders are therefore evaluated and the nearer one is kept. If u lies
    // between them, both entries are equal.
    const double nearest[] = {isBetween ? _Param.GetU() : _Limits.umin, isBetween ? _Param.GetU() : _Limits.umax};
    _Distance = Far;
    for (const double u : nearest) {
      const ZEOSurParam param(u, v, &_Surface);
      _Surface.EvalPoint(param, foot);
      // Also skips the second entry when it equals the first.
      if (_Point.DistanceTo(foot) >= _Distance) continue;
      _Distance = _Point.DistanceTo(foot);
      // The parameter is replaced too, so that GetParam and CreatePoint agree with the distance.
      _Param = param;
    }
    return 0;
  }
  double GetDistance() const override { return _Distance; }
  void GetParam(ZEOSurParam& param) const override { param = _Param; }
  ZEOPoint* CreatePoint() override { return _IsDone ? _Factory.CreatePointOnSurface(_Param) : nullptr; }

 private:
  ZEOGeoFactory& _Factory;
  const ZEOMathPoint _Point;
  ZEOSurface& _Surface;
  const ZEOSurLimits _Limits;
  ZEOSurParam _Param;
  double _Distance = 0;
  bool _IsDone = false;
};

}  // namespace

// A null body leaves the list empty, for which the overload below returns null.
ZEOIPQDDistancePointBody* ZEOPQDCreateDistancePointBody(ZEOBody* body, ZEOTopData* topData) {
  ZEOListPtrZEOCell cells;
  if (body) body->GetCells(cells);
  return ZEOPQDCreateDistancePointBody(cells, topData);
}

ZEOIPQDDistancePointBody* ZEOPQDCreateDistancePointBody(const ZEOListPtrZEOCell& cells, ZEOTopData* topData) {
  ZEOListPtrZEOCell present = cells;
  // The operator dereferences its cells without a test, so nulls are dropped here. If no cell
  // remains, there is no operator.
  present.RemoveNulls();
  return present.Size() > 0 ? new DistancePointBody(present, topData) : nullptr;
}

ZEOIPQDDistanceMinCrv* ZEOPQDCreateDistanceMin(ZEOGeoFactory* factory, ZEOSoftwareConfiguration*,
                                               const ZEOMathPoint& point, ZEOCurve* curve, int) {
  // The operator holds both as references, so null is turned away here.
  return factory && curve ? new DistanceMinCrv(*factory, point, *curve) : nullptr;
}

ZEOIPQDDistanceMinSur* ZEOPQDCreateDistanceMinLim(ZEOGeoFactory* factory, ZEOSoftwareConfiguration*,
                                                  const ZEOMathPoint& point, ZEOSurface* surface,
                                                  const ZEOSurLimits& limits, int, int) {
  return factory && surface ? new DistanceMinSur(*factory, point, *surface, limits) : nullptr;
}
