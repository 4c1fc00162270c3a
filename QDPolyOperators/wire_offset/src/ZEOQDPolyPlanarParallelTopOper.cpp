/*
 * Creates the parallels of the wires of a body, seen along the normal of a plane, and returns them
 * as one wire body. RunOperator takes the wires one by one, closes those that return to their
 * start in the plane, and lets ZEOQDPolyOffsetWireEngine move them. The results are then drawn as
 * polygons in the plane: parallels that touch or have passed each other are grouped, and a group
 * is moved again as a whole. What remains is gathered in one body and handed to the wire
 * optimizer. Created objects are kept in `working` until the final body is released from it, and
 * the options must be set before the run.
 */
#include "public/ZEOQDPolyPlanarParallelTopOper.h"

#include <algorithm>
#include <cmath>
#include <iterator>
#include <set>
#include <utility>
#include <vector>

#include "QDPolyBodyServices/ZEOQDPolyBasicGeoServices.h"
#include "WQ2CLAMP/ZEODisjointSets.h"
#include "ZEOGeometricObjects/ZEOGeoPolyCurve.h"
#include "ZEOGeometricObjects/ZEOKVXJournal.h"
#include "ZEOGeometricObjects/ZEOSurface.h"
#include "ZEOMathStream/ZEOKVXOutput.h"
#include "ZEOMathematics/ZEOMathBox.h"
#include "ZEOMathematics/ZEOMathConstants.h"
#include "ZEOMathematics/ZEOMathPlane.h"
#include "ZEOPolygonalTools/ZEOPolyArrangement2D.h"
#include "ZEOPolygonalTools/ZEOPolyPolygon2D.h"
#include "ZEOPolygonalTools/ZEOPolyPolygonObserver2D.h"
#include "ZEOPolygonalTools/ZEOPolyPolygonTools2D.h"
#include "ZEOPolygonalTools/ZEOPolyWindingNumbers2D.h"
#include "ZEOPolyhedralMathematics/ZEOBoxTree.h"
#include "ZEOPolyhedralObjects/ZEOPolyLine.h"
#include "ZEOQDModelInterfaces/ZEOTopology.h"
#include "ZEOQDPolyOffsetWireEngine.h"
#include "ZEOQDPolySideDump.h"
#include "conversion/ZEOQDPolyOperUtil.h"
#include "framework/ZEOQDPolyCreateOperator.h"
#include "framework/ZEOQDPolyDump.h"
#include "framework/ZEOQDPolyLoader.h"
#include "framework/ZEOQDPolySubOperator.h"
#include "framework/ZEOQDPolyVariables.h"
#include "public/ZEOQDPolyWireOptimizerTopOper.h"

// The implementation object. Each wire is first moved separately. Wires whose parallels meet, or have passed each
// other, are then moved together.
class ZEOQDPolyPlanarParallelTopExt : public ZEOQDPolyOperTopExt {
  ZEO_POLY_EXTENSION(ZEOQDPolyPlanarParallelTopExt, "PolyPlanarParallel")

  ZEOQDPolyPlanarParallelTopExt(ZEOGeoPolyFactory& factory, const ZEOTopData& topData, ZEOBody& wireBody,
                                const ZEOMathPlane& plane, ZEOBody* support = nullptr)
      : ZEOQDPolyOperTopExt(factory, topData), _WireBody(wireBody), _SupportBody(support), _ScreenPlane(plane) {
    // Without a support body `_SupportFace` stays null and no reference surface is set here. The
    // wires are then moved with the plane alone.
    if (!support) return;
    _SupportFace = static_cast<ZEOFace*>(support->GetCells(2)[1]);
    SetReferencePlanarSurface(static_cast<ZEOSurface&>(*_SupportFace->GetGeometry()));
  }

  struct Options {
    double offsetValue = 0;
    // Values other than left and right mean that no side is given. MakeCommonParallel then has to
    // orient the wires alike first.
    short parallelSide = ZEOSideRight;
    unsigned char roundedMode = 1;
    unsigned char lyingOnMode = 0;
  };
  Options options;

  int RunOperator() override;
  void RequireDefinitionOfInputAndOutputObjects() override {
    // The order counts: the load function at the end reads the wires as input 1 and the support as
    // input 2.
    AddInputBody(&_WireBody, ZEOReadInput);
    if (_SupportBody) AddInputBody(_SupportBody, ZEOReadInput);
  }
  void DescribeRecord(ZEOQDPolyRecord& record) override;
  void DumpExt(ZEOKVXOutput& out) override;

 private:
  // Wires that were moved together.
  struct Parallel {
    // One wire after the first pass. Grouping moves the sources of several entries into one, and
    // entries whose list has become empty are erased.
    ZEOListPtrZEOWire sources;
    ZEOBody* body = nullptr;  // null if nothing is left
    // Stays null if the operator keeps no journal. Each attempt gets a new list, and RunOperator
    // inserts it only for the parallels that are kept, so that discarded attempts leave no
    // entries.
    ZEORef<ZEOKVXJournalList> journal;
  };

  ZEOWire* CloseInPlane(ZEOWire& wire, ZEOQDPolyWorkingObjects& working, ZEOListPtrZEOGeometry& copies);
  bool AreWiresUpright() const;
  HRESULT MakeParallel(Parallel& parallel, unsigned char rounded, ZEOQDPolyWorkingObjects& working);
  bool HasFarCorners(const ZEOListPtrZEOWire& wires) const;
  HRESULT MakeCommonParallel(Parallel& parallel, ZEOQDPolyWorkingObjects& working);
  void OrientAlike(ZEOListPtrZEOWire& wires, ZEOQDPolyWorkingObjects& working) const;
  std::vector<Parallel> JoinThoseThatMeet(const std::vector<Parallel>& parallels) const;
  void JoinThoseThatPassed(const std::vector<Parallel>& parallels, ZEODisjointSets& groups) const;
  bool DoCross(const ZEOListPtrZEOWire& wires) const;
  void DrawWire(const ZEOWire& wire, int& number, ZEOPolyPolygon2D& polygon) const;
  HRESULT Optimize(ZEOBody*& body, ZEOQDPolyWorkingObjects& working);

  ZEOBody& _WireBody;
  ZEOBody* const _SupportBody;
  ZEOFace* _SupportFace = nullptr;
  ZEOMathPlane _ScreenPlane;
};

// Fails if the input isn't a wire body, if a step fails or the progress call returns a negative
// value, and also if no wire is left at the end, since an empty body isn't a valid result here.
int ZEOQDPolyPlanarParallelTopExt::RunOperator() {
  Clear();
  if (_WireBody.GetDimension() != 1) return Fail("QDPolyInPolyBody_InvalidInput_ERR_9230");
  ZEOQDPolyWorkingObjects working;
  std::vector<Parallel> parallels;
  ZEOListPtrZEOGeometry copies;
  for (ZEODomain* domain : _WireBody.GetDomains(1)) {
    // This reference holds only until the next emplace_back, which may move the elements of the
    // vector.
    Parallel& parallel = parallels.emplace_back();
    parallel.sources.Append(CloseInPlane(static_cast<ZEOWire&>(*domain), working, copies));
    if (MakeParallel(parallel, options.roundedMode, working) < 0) return E_FAIL;
    // The first pass takes 60 percent: with three wires, the progress goes to 20, 40 and 60.
    if (SetProgressionValue(60.0 * static_cast<double>(parallels.size()) / _WireBody.GetNbDomains()) < 0) return E_FAIL;
  }
  if (parallels.size() > 1) {
    parallels = JoinThoseThatMeet(parallels);
    for (Parallel& parallel : parallels) {
      // An entry with a single source keeps the parallel from the first pass. One with several has
      // lost its body in JoinThoseThatMeet and must be computed again.
      if (parallel.sources.Size() > 1 && MakeCommonParallel(parallel, working) < 0) return E_FAIL;
    }
  }
  if (SetProgressionValue(80) < 0) return E_FAIL;

  ZEOBody* body = working.Add(_PolyFactory.CreateBody());
  for (const Parallel& parallel : parallels) {
    // Nothing is left of these wires, so neither wires nor journal entries are taken over. The run
    // only fails if this holds for all of them.
    if (!parallel.body) continue;
    for (ZEODomain* wire : parallel.body->GetDomains(1)) body->AddDomain(*wire);
    InsertJournal(parallel.journal.Get());
  }
  // The copies made by CloseInPlane were reported as created from the last edges of their wires.
  // They are intermediate, so they are now reported as deleted.
  ReportDeletion(copies);
  if (body->GetNbDomains() == 0) {
    return Fail(AreWiresUpright() ? "QDPolyInPolyProfileParallel_ERR_9224" : "QDPolyInOffsetWithoutResult");
  }
  if (Optimize(body, working) < 0) return E_FAIL;
  // Optimize may have replaced `body`, but has added the new one to `working`, so it can be
  // released in either case.
  SetResult(working.Release(body));
  return S_OK;
}

// If an open wire returns to its start in the plane, it is closed there: a copy of its last edge ends at the first
// vertex. A wire that encloses nothing isn't closed.
ZEOWire* ZEOQDPolyPlanarParallelTopExt::CloseInPlane(ZEOWire& wire, ZEOQDPolyWorkingObjects& working,
                                                     ZEOListPtrZEOGeometry& copies) {
  ZEOVertex* ends[2];
  // A closed wire doesn't have two extremities and is used as it is.
  if (wire.GetExtremities(ends[0], ends[1]) != 2) return &wire;
  ZEOMathPoint start, end;
  ends[0]->GetPoint(start);
  ends[1]->GetPoint(end);
  const double least = _Tolerance.ResolutionForLengthTest();
  // The ends are compared in the plane, not in space. With the plane z = 0, a full turn of a helix
  // from (1, 0, 0) to (1, 0, 5) has the distance 0 here and is closed, although its ends are 5
  // apart.
  if (_ScreenPlane.Project(start).DistanceTo(_ScreenPlane.Project(end)) > least) return &wire;
  const int nbEdges = wire.GetNbEdges();
  short orientation = 1;
  ZEOEdge* const last = wire.GetEdge(nbEdges, &orientation);
  ZEOListValZEOMathPoint points = last->GetPolyPoints(orientation);
  // Lists count from 1, so this is the point before the last one. If it already lies at the start,
  // as where the wire ends with a segment along the normal, moving the last point there too would
  // leave a segment without length.
  if (points[points.Size() - 1].DistanceTo(start) <= least) return &wire;
  // In the plane, this moves the point by no more than the tolerance, so the projected shape stays
  // the same. In space, the last segment may become steeper or flatter.
  points.Last() = start;
  const ZEORef line(ZEOPolyCreatePolyLine(points));
  // Vertices count from 0: with four edges, the last one begins at vertex 3. The points were taken
  // in the wire's order, so the copy has orientation 1. It ends at the existing first vertex,
  // which is what closes the new wire.
  ZEOEdge* const copy =
      working.Add(_ToolKit.CreateEdge(*wire.GetVertex(nbEdges - 1), *ends[0], *_PolyFactory.CreateCurve(*line), 1));
  ZEOWire* const closed = working.Add(_PolyFactory.CreateWire());
  // The other edges are shared with the input wire. Only the last one is replaced.
  for (int rank = 1; rank < nbEdges; ++rank) {
    ZEOEdge* const edge = wire.GetEdge(rank, &orientation);
    closed->AddCell(*edge, orientation);
  }
  closed->AddCell(*copy, 1);
  short sense = 0;
  // The orientation itself isn't used. The call tells whether there is an area at all: a wire that
  // runs there and back in the plane has none, and the input wire is then returned with nothing
  // reported about the copy.
  if (ZEOQDPolyOperUtil::EstimateTopoAreaOrientation(GetSoftwareConfiguration(), closed, _ScreenPlane.GetNormal(),
                                                     sense) != S_OK) {
    return &wire;
  }
  ReportCreation({last}, copy);
  copies.Append(copy);
  return closed;
}

// Returns whether the wires lie in a plane parallel to the normal. Seen along the normal, they are a line there and
// back.
bool ZEOQDPolyPlanarParallelTopExt::AreWiresUpright() const {
  // The wires must have one common plane. If its normal is perpendicular to that of the screen
  // plane, their product is 0: for example (1, 0, 0) and (0, 0, 1). The answer only selects the
  // error message when nothing is left.
  ZEOMathPlane plane;
  return ZEOQDPolyBasicGeoServices::RetrieveEquivalentPlane(GetSoftwareConfiguration(), _WireBody,
                                                            _Tolerance.ResolutionForLengthTest(), plane) &&
         std::abs(plane.GetNormal() * _ScreenPlane.GetNormal()) <= _Tolerance.LargeEpsgForRelativeTest();
}

// If a wire turns by more than a right angle, its sharp corner may reach through everything that is left inside. Then
// corners are rounded. Other corners only cut off tiny remains.
HRESULT ZEOQDPolyPlanarParallelTopExt::MakeParallel(Parallel& parallel, unsigned char rounded,
                                                    ZEOQDPolyWorkingObjects& working) {
  // A repeated attempt must not add to the entries of the one before.
  if (GetWorkingJournal()) parallel.journal.Reset(new ZEOKVXJournalList(GetSoftwareConfiguration()));
  ZEOQDPolyOffsetWireOptions engineOptions;
  engineOptions.side = options.parallelSide;
  engineOptions.isRounded = rounded;
  engineOptions.hasSmoothBisectors = ZEOQDPolyVariables::ZEOQDPolyPlanarParallel_SmoothBisectorMode != 0;
  // Has no effect without a support body, because `_SupportFace` is null then.
  if (options.lyingOnMode) engineOptions.supportFace = _SupportFace;
  if (_PlanarModelingRequest) engineOptions.supportSurface = _ReferencePlanarSurface;
  engineOptions.journal = parallel.journal.Get();
  ZEOQDPolyOffsetWireEngine engine(GetSoftwareConfiguration(), _PolyFactory, _WireBody, parallel.sources, _ScreenPlane,
                                   engineOptions);
  engine.SetOffsetValue(options.offsetValue);
  const HRESULT result = engine.Run();
  // S_FALSE isn't a failure to the callers, which test for negative values; `body` is then left as
  // it was. The call repeats itself at most once, since `rounded` is 1 the second time.
  if (result == S_FALSE && !rounded && HasFarCorners(parallel.sources)) return MakeParallel(parallel, 1, working);
  if (result != S_OK) return result;
  parallel.body = working.Add(_PolyFactory.CreateBody());
  for (ZEOWire* wire : engine.TakeOffsetWires()) parallel.body->AddDomain(*wire);
  return S_OK;
}

bool ZEOQDPolyPlanarParallelTopExt::HasFarCorners(const ZEOListPtrZEOWire& wires) const {
  // The tolerance keeps exact right angles out: a rectangle has no far corners, while an
  // equilateral triangle turns by 120 degrees at each corner and has three.
  const double least = ZEOPI / 2 + _Tolerance.LargeEpsgForAngleTest();
  return std::ranges::any_of(wires, [&](const ZEOWire* wire) {
    std::vector<ZEOMathVector2D> ways;
    for (const auto& [edge, orientation] : wire->GetOrientedCells<ZEOEdge>()) {
      const ZEOListValZEOMathPoint points = edge->GetPolyPoints(orientation);
      for (int k = 2; k <= points.Size(); ++k) {
        const ZEOMathVector2D way = _ScreenPlane.Project(points[k]) - _ScreenPlane.Project(points[k - 1]);
        // Very short segments have no reliable direction, and those along the normal shrink to a
        // point in the plane. Leaving them out makes their neighbours adjacent, so that the turn
        // between these is still measured.
        if (way.Norm() > _Tolerance.ResolutionForLengthTest()) ways.push_back(way);
      }
    }
    // Adds the corner at which the wire returns to its first segment. Without it, that corner
    // would be missed.
    if (wire->IsClosed() && !ways.empty()) ways.push_back(ways.front());
    const auto isFar = [&](const auto& one, const auto& next) { return std::abs(one.GetAngleTo(next)) > least; };
    return std::ranges::adjacent_find(ways, isFar) != ways.end();
  });
}

// ---------------------------------------------------------------------------------------------------------------------
// Parallels that meet

namespace {

ZEOListPtrZEOWire GetWires(const ZEOBody& body) {
  ZEOListPtrZEOWire wires;
  for (ZEODomain* wire : body.GetDomains(1)) wires.Append(static_cast<ZEOWire*>(wire));
  return wires;
}

// Groups the parallels that have a bar in common.
class CommonBars : public ZEOPolyPolygonObserver2D {
 public:
  explicit CommonBars(ZEODisjointSets& groups) : _groups(groups) {}

  HRESULT ReactToSplitBar(ZEOPolyBar2D* bar, ZEOPolyVertex2D*, ZEOPolyBar2D* newBar) override {
    // A split leaves two bars that belong to the same parallel. Join reads the number through the
    // attribute of a bar, so the new part needs it as well.
    Poly::SetAttribute(newBar, Poly::GetAttribute(bar));
    return S_OK;
  }
  HRESULT PrepareToMergeBars(ZEOPolyBar2D* kept, ZEOPolyBar2D* merged) override {
    // Must happen before the merge, while both bars still have their attributes.
    Join(*kept, *merged);
    return S_OK;
  }
  void Join(const ZEOPolyBar2D& a, const ZEOPolyBar2D& b) {
    // The attribute is the address of an integer owned by the caller. That integer must stay in
    // place as long as the polygon is in use, and its value must be a valid index in the groups.
    _groups.Join(*static_cast<const int*>(Poly::GetAttribute(&a)), *static_cast<const int*>(Poly::GetAttribute(&b)));
  }

 private:
  ZEODisjointSets& _groups;
};

// Finds which closed wires run around others.
class ClosedWires {
 public:
  explicit ClosedWires(const ZEOMathPlane& plane) : _plane(plane) {}

  void Add(const ZEOListPtrZEOWire& wires, int number) {
    for (const ZEOWire* wire : wires) {
      // An open wire runs around nothing.
      if (!wire->IsClosed()) continue;
      std::vector<ZEOMathPoint2D> loop;
      ZEOMathBox& box = _boxes.emplace_back();
      for (const auto& [edge, orientation] : wire->GetOrientedCells<ZEOEdge>()) {
        for (const ZEOMathPoint& point : edge->GetPolyPoints(orientation)) {
          const ZEOMathPoint2D& place = loop.emplace_back(_plane.Project(point));
          // The boxes are flat, at height 0, and so is the point that FindAround looks up in them.
          box.Add({place.GetX(), place.GetY(), 0});
        }
      }
      // Loops and boxes are added in step, so that both have the same index.
      _loops.push_back({ZEOPolyWindingNumbers2D(loop), number});
    }
  }
  // Must be called after the last Add and before FindAround. The tree has an order of its own, and
  // `_loopAt` leads from a position in it back to the loop.
  void Build() { _loopAt = _tree.Build(_boxes); }

  // Returns the numbers of the wires around this one, except its own.
  std::set<int> FindAround(const ZEOWire& wire, int number) const {
    ZEOMathPoint inner;
    // A point inside the first edge stands for the whole wire. That is enough where the wire
    // doesn't cross the loops; parallels that do meet are grouped by their common vertices anyway.
    wire.GetEdge(1)->GetInnerPoint(inner);
    const ZEOMathPoint2D place = _plane.Project(inner);
    const ZEOMathPoint flat(place.GetX(), place.GetY(), 0);
    std::set<int> numbers;
    _tree.ForEach([&](const ZEOMathBox& box) { return box.IsContaining(flat, 0.0); },
                  [&](int k) {
                    const Loop& loop = _loops[_loopAt[k]];
                    // The winding number may be positive or negative, depending on the orientation
                    // of the loop; anything but 0 means inside. Several loops with the same number
                    // count once in the set.
                    if (loop.number != number && loop.around.Get(place) != 0) numbers.insert(loop.number);
                  });
    return numbers;
  }

 private:
  struct Loop {
    ZEOPolyWindingNumbers2D around;
    int number;
  };
  const ZEOMathPlane& _plane;
  std::vector<Loop> _loops;
  std::vector<ZEOMathBox> _boxes;
  ZEOBoxTree _tree;
  std::vector<int> _loopAt;  // by position in the tree
};

}  // namespace

// A distant sharp corner may reach through the parallel of a wire that runs in the other direction. Then all corners
// are rounded.
HRESULT ZEOQDPolyPlanarParallelTopExt::MakeCommonParallel(Parallel& parallel, ZEOQDPolyWorkingObjects& working) {
  // With a side given, the orientation of a wire decides where it moves, so it must not be
  // changed.
  if (options.parallelSide != ZEOSideLeft && options.parallelSide != ZEOSideRight)
    OrientAlike(parallel.sources, working);
  const auto isSound = [&] {
    // Crossings in the result are accepted if the sources cross already, because rounding corners
    // wouldn't remove the cause. A group of which nothing is left is accepted, too.
    return !parallel.body || !DoCross(GetWires(*parallel.body)) || DoCross(parallel.sources);
  };
  if (MakeParallel(parallel, options.roundedMode, working) < 0) return E_FAIL;
  if (isSound()) return S_OK;
  // If the wires still cross with rounded corners, the whole operation fails.
  return MakeParallel(parallel, 1, working) >= 0 && isSound() ? S_OK : E_FAIL;
}

// Without a side, closed wires grow whatever their orientation. But their parallels can only be joined if they have the
// same orientation.
void ZEOQDPolyPlanarParallelTopExt::OrientAlike(ZEOListPtrZEOWire& wires, ZEOQDPolyWorkingObjects& working) const {
  short first = 0;
  for (ZEOWire*& wire : wires) {
    short sense = 0;
    const HRESULT code = ZEOQDPolyOperUtil::EstimateTopoAreaOrientation(GetSoftwareConfiguration(), wire,
                                                                        _ScreenPlane.GetNormal(), sense);
    if (code != S_OK) continue;  // it is open, or has no orientation
    // The first wire with an orientation sets the one for the group. With 1, -1 and 1, only the
    // second wire is turned.
    if (first == 0) first = sense;
    if (sense == first) continue;
    // The input wire itself isn't inverted. A new wire gets the same cells and takes its place in
    // the list, through the reference `wire`.
    ZEOWire* turned = working.Add(_PolyFactory.CreateWire());
    for (const auto& [edge, orientation] : wire->GetOrientedCells()) turned->AddCell(*edge, orientation);
    turned->Invert();
    wire = turned;
  }
}

// Returns whether one wire passes through another. Wires that only touch don't.
bool ZEOQDPolyPlanarParallelTopExt::DoCross(const ZEOListPtrZEOWire& wires) const {
  // Only the addresses of these numbers matter here: they tell which wire a bar comes from. The
  // vector has its full size from the start, so that they don't change.
  std::vector<int> numbers(wires.Size());
  ZEOPolyPolygon2D polygon;
  for (int k = 1; k <= wires.Size(); ++k) DrawWire(*wires[k], numbers[k - 1], polygon);
  ZEOPolyPolygonOverlayOptions2D overlayOptions;
  overlayOptions.SetQDTolerance(_Tolerance);
  const ZEOPolyArrangement2D arrangement(overlayOptions);
  arrangement.Run(polygon);
  arrangement.BuildFaces(polygon);  // sorts the bars around the vertices
  for (const ZEOPolyVertex2D& vertex : polygon.GetVertices()) {
    std::vector<const void*> around;
    // The half bars around a vertex form a ring, which ends where `after` leads back to the first
    // one.
    for (const ZEOPolyHalfBar2D* half = vertex.first; half;
         half = half->after == vertex.first ? nullptr : half->after) {
      around.push_back(Poly::GetAttribute(half->bar));
    }
    // Two wires a and b that pass through each other alternate around the vertex: a, b, a, b. If
    // they only touch, the order is a, a, b, b, and the first comparison fails. Vertices with
    // another number of bars are not judged.
    if (around.size() == 4 && around[0] == around[2] && around[1] == around[3] && around[0] != around[1]) return true;
  }
  return false;
}

// A wire that lies inside another one must also do so as a parallel, and no other wire may. Otherwise they have passed
// each other without meeting: the parallel of a hole has passed that of its border, or all that is left of the wire
// around it.
void ZEOQDPolyPlanarParallelTopExt::JoinThoseThatPassed(const std::vector<Parallel>& parallels,
                                                        ZEODisjointSets& groups) const {
  ClosedWires before(_ScreenPlane), behind(_ScreenPlane);
  const int count = static_cast<int>(parallels.size());
  for (int k = 0; k < count; ++k) {
    // Sources are added even if nothing is left of their parallel. This is how a wire that has
    // vanished is found around the others.
    before.Add(parallels[k].sources, k);
    if (parallels[k].body) behind.Add(GetWires(*parallels[k].body), k);
  }
  before.Build();
  behind.Build();
  for (int k = 0; k < count; ++k) {
    if (!parallels[k].body) continue;
    // The parallels haven't been grouped yet, so each has exactly one source.
    const std::set<int> around = before.FindAround(*parallels[k].sources[1], k);
    for (const ZEOWire* wire : GetWires(*parallels[k].body)) {
      std::vector<int> passed;
      // Takes the numbers that occur on one side only; the sets are sorted, as the algorithm
      // requires. Say wire 1 is a hole in wire 0, so `around` is {0}. If the parallel of 0 still
      // encloses that of 1, the difference is empty. If it has vanished or been passed, the
      // difference is {0}, and both are moved together.
      std::ranges::set_symmetric_difference(around, behind.FindAround(*wire, k), std::back_inserter(passed));
      for (const int other : passed) groups.Join(k, other);
    }
  }
}

// Wires whose parallels meet no others keep their parallels.
std::vector<ZEOQDPolyPlanarParallelTopExt::Parallel> ZEOQDPolyPlanarParallelTopExt::JoinThoseThatMeet(
    const std::vector<Parallel>& parallels) const {
  const int count = static_cast<int>(parallels.size());
  std::vector<int> numbers(count);
  ZEOPolyPolygon2D polygon;
  for (int k = 0; k < count; ++k) {
    // Here the value is used as well: it is the index of the parallel in the groups. The bars keep
    // the address, so the vector must not grow afterwards.
    numbers[k] = k;
    if (!parallels[k].body) continue;
    for (const ZEOWire* wire : GetWires(*parallels[k].body)) DrawWire(*wire, numbers[k], polygon);
  }
  ZEODisjointSets groups(count);
  CommonBars common(groups);
  // Must be registered before the arrangement runs, since coinciding bars are reported while they
  // are merged.
  polygon.RegisterObserver(&common);
  ZEOPolyPolygonOverlayOptions2D overlayOptions;
  overlayOptions.SetQDTolerance(_Tolerance);
  ZEOPolyArrangement2D(overlayOptions).Run(polygon);
  for (const ZEOPolyVertex2D& vertex : polygon.GetVertices()) {
    for (const ZEOPolyHalfBar2D* half = vertex.first; half;
         half = half->after == vertex.first ? nullptr : half->after) {
      // One common point is enough to group parallels. Joining each bar with the first one
      // suffices, because groups are transitive, and the order around the vertex doesn't matter.
      common.Join(*vertex.first->bar, *half->bar);
    }
  }

  // Finds the pairs that have no point in common and would be missed above.
  JoinThoseThatPassed(parallels, groups);

  std::vector<Parallel> joined = parallels;
  for (int k = 0; k < count; ++k) {
    // Find returns the same member for the whole group. That entry collects the sources, and for
    // it the loop has nothing to do.
    Parallel& first = joined[groups.Find(k)];
    if (&first == &joined[k]) continue;
    // Leaves an empty list behind, by which the entry is recognized and erased below.
    first.sources.Append(std::exchange(joined[k].sources, {}));
    // The separate parallel is no longer valid. MakeCommonParallel creates the common one.
    first.body = nullptr;
  }
  std::erase_if(joined, [](const Parallel& parallel) { return parallel.sources.Size() == 0; });
  return joined;
}

void ZEOQDPolyPlanarParallelTopExt::DrawWire(const ZEOWire& wire, int& number, ZEOPolyPolygon2D& polygon) const {
  for (const auto& [edge, orientation] : wire.GetOrientedCells<ZEOEdge>()) {
    ZEOListValZEOMathPoint points;
    // The points come in the order of the curve, whatever the edge's orientation in the wire. The
    // callers only ask where bars meet, so the direction doesn't matter.
    edge->GetPolyCurve()->GetPoints(&points);
    ZEOPolyVertex2D *last = nullptr, *next;
    for (const ZEOMathPoint& point : points) {
      // Each point gets a vertex of its own, even where two edges share one. Bringing them
      // together is left to the arrangement.
      polygon.AddVertex(_ScreenPlane.Project(point), next);
      ZEOPolyBar2D* bar;
      // Bars keep the address of `number`, which must therefore outlive their use in the polygon.
      // If no bar can be added, drawing goes on from the next point.
      if (last && polygon.AddBar(last, next, bar) >= 0) Poly::SetAttribute(bar, &number);
      last = next;
    }
  }
}

HRESULT
ZEOQDPolyPlanarParallelTopExt::Optimize(ZEOBody*& body, ZEOQDPolyWorkingObjects& working) {
  ZEOQDPolySubOperator optimizer(MakeChildTopData(), [&](ZEOTopData* topData) {
    return ZEOCreatePolyWireOptimizerTopOper(&_PolyFactory, topData, body);
  });
  // Takes the last part of the progress, from 80 to 100 percent.
  if (RunSubOperator(optimizer, 80, 100) != S_OK) return E_FAIL;
  // The optimizer has found nothing to change, so there is neither a journal to insert nor a body
  // to replace.
  if (optimizer.GetResult() == body) return S_OK;
  InsertJournalOf(optimizer);
  // `body` is a reference to the caller's pointer, so RunOperator goes on with the new body.
  body = working.Add(optimizer.TakeResult());
  return S_OK;
}

// ---------------------------------------------------------------------------------------------------------------------
// Record and dump

void ZEOQDPolyPlanarParallelTopExt::DescribeRecord(ZEOQDPolyRecord& record) {
  record.Version("iVersion", 2);
  record.Plane("ScreenPlane", _ScreenPlane);
  record.Length("OffsetValue", options.offsetValue);
  record.Short("ParallelSide", options.parallelSide);
  record.Boolean("RoundedMode", options.roundedMode);
  record.Boolean("_LyingOnMode", options.lyingOnMode, 2);
  record.Switch("_PlanarModelingRequest", _PlanarModelingRequest, 2);
}

void ZEOQDPolyPlanarParallelTopExt::DumpExt(ZEOKVXOutput& out) {
  ZEOQDPolyOperTopExt::DumpExt(out);
  ZEOQDPolyDumpHeading(out, 29, "#     ZEOQDPolyPlanarParallel      ", GetSoftwareConfiguration());
  out << "  * Wire Body  = " << ZEOQDPolyNameAndTag{&_WireBody} << "\n";
  if (_SupportBody) {
    out << " Infinite planar body = " << ZEOQDPolyNameAndTag{_SupportBody} << "\n";
  } else {
    out << " No infinite planar body \n";
  }
  DumpPlanarModeling(out);
  out << "  LyingOn Mode = " << ZEOQDPolyTrueFalse(options.lyingOnMode) << "\n  Planar Screen  = " << _ScreenPlane
      << "\n  Offset Value   = " << kvxsetw(6) << options.offsetValue << "\n  Parallel Side  = ";
  ZEOQDPolyDumpSide(out, options.parallelSide);
  out << "\n  Parallel Mode  =  " << (options.roundedMode ? " ROUNDED \n" : " SHARP \n");
}

// ---------------------------------------------------------------------------------------------------------------------
// The operator

ZEO_POLY_OPERATOR_SOURCE(ZEOQDPolyPlanarParallelTopOper)

void ZEOQDPolyPlanarParallelTopOper::SetOffsetValue(double value) { GetExtension().options.offsetValue = value; }
void ZEOQDPolyPlanarParallelTopOper::SetParallelSide(short side) { GetExtension().options.parallelSide = side; }
void ZEOQDPolyPlanarParallelTopOper::SetRoundedMode(unsigned char on) { GetExtension().options.roundedMode = on; }
// Takes effect only if the operator was created with a support body.
void ZEOQDPolyPlanarParallelTopOper::SetLyingOnMode(unsigned char on) { GetExtension().options.lyingOnMode = on; }
void ZEOQDPolyPlanarParallelTopOper::EnablePlanarModeling() { GetExtension().EnablePlanarModeling(); }

ZEOQDPolyPlanarParallelTopOper* ZEOCreatePolyPlanarParallelTopOper(ZEOGeoFactory* factory, ZEOTopData* topData,
                                                                   ZEOBody* wireBody, ZEOBody* infinitePlanarBody) {
  ZEOMathPlane plane;
  if (!ZEOQDPolyArePolyhedral(wireBody)) return nullptr;
  // Also fills in `plane`, so the screen plane is that of the support body. As with wires that
  // aren't polyhedral, the caller gets null if the body isn't an infinite plane.
  if (!ZEOQDPolyBasicToolKit::IsInfinitePlanarSurface(infinitePlanarBody, &plane)) return nullptr;
  return ZEOQDPolyCreateTopOperator<ZEOQDPolyPlanarParallelTopOper>(factory, topData, *wireBody, plane,
                                                                    infinitePlanarBody);
}

ZEOQDPolyPlanarParallelTopOper* ZEOCreatePolyPlanarParallelTopOper(ZEOGeoFactory* factory, ZEOTopData* topData,
                                                                   ZEOBody* wireBody, const ZEOMathPlane& plane) {
  // No support body is passed on, so there is no face for the parallels to lie on.
  if (!ZEOQDPolyArePolyhedral(wireBody)) return nullptr;
  return ZEOQDPolyCreateTopOperator<ZEOQDPolyPlanarParallelTopOper>(factory, topData, *wireBody, plane);
}

extern "C" ZEO_OPERATORS_API ZEOKVXOperator* ZEOLoadPolyPlanarParallel(ZEOKVXStream& stream, short level,
                                                                       short version) {
  ZEOQDPolyTopLoader loader(stream, level, version);
  // The second input exists only if the operator had a support body; its presence selects the
  // matching create function below.
  auto *wireBody = loader.GetReadInput<ZEOBody>(1), *support = loader.GetReadInput<ZEOBody>(2);
  return loader.Finish(
      support
          ? ZEOCreatePolyPlanarParallelTopOper(loader.GetFactory(), &loader.GetTopData(), wireBody, support)
          : ZEOCreatePolyPlanarParallelTopOper(loader.GetFactory(), &loader.GetTopData(), wireBody, ZEOMathPlane()));
}
