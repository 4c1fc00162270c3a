/*
 * Fills the area enclosed by wire bodies with a polyhedral shell. One closed outer wire bounds the
 * area, and inner wires cut holes into it. The run joins and closes the wires, looks for candidate
 * planes or a bent sheet, and tries them in turn until one gives an acceptable shell. A fill that
 * fails in a plane may be repeated with the wires divided where they touch. The operator's setters
 * write into the extension, so they have to come before the run. The loader depends on the order
 * in which the inputs are declared.
 */
#include "public/ZEOQDPolyFillWireTopOper.h"

#include <algorithm>
#include <cmath>
#include <memory>
#include <numeric>
#include <optional>
#include <vector>

#include "QDPolyBodyServices/ZEOQDPolyBasicGeoServices.h"
#include "QDPolyBodyServices/ZEOQDPolyCutterSide.h"
#include "QDPolyBodyServices/ZEOQDPolyPlanarToolKit.h"
#include "ZEOGeometricObjects/ZEOGeoFactory.h"
#include "ZEOGeometricObjects/ZEOKVXJournal.h"
#include "ZEOGeometricObjects/ZEOSurface.h"
#include "ZEOMathStream/ZEOKVXOutput.h"
#include "ZEOMathematics/ZEOMathArea.h"
#include "ZEOMathematics/ZEOMathOBB.h"
#include "ZEOMathematics/ZEOMathPlane.h"
#include "ZEOQDModelInterfaces/ZEOTopology.h"
#include "extrusion/ZEOQDPolyShortBars.h"
#include "framework/ZEOQDPolyCreateOperator.h"
#include "framework/ZEOQDPolyDump.h"
#include "framework/ZEOQDPolyLoader.h"
#include "framework/ZEOQDPolyRecord.h"
#include "framework/ZEOQDPolySubOperator.h"
#include "framework/ZEOQDPolyWorkingObjects.h"
#include "planar/ZEOQDPolyBentSheet.h"
#include "public/ZEOQDPolyBodyJoinWiresTopOper.h"
#include "public/ZEOQDPolyMassProperties3DGeoOper.h"
#include "public/ZEOQDPolyPlanarPartitionTopOper.h"
#include "public/ZEOQDPolyShellFromClosedWireTopOper.h"

// Intermediate objects are added to the ZEOQDPolyWorkingObjects that RunOperator creates and
// passes down. The helpers return plain pointers to them, and RunOperator releases just the final
// result.
class ZEOQDPolyFillWireTopExt : public ZEOQDPolyOperTopExt {
  ZEO_POLY_EXTENSION(ZEOQDPolyFillWireTopExt, "PolyFillWire")

  struct Options {
    std::optional<ZEOMathPlane> plane;
    bool keepsEdges = false;
    std::optional<double> maxDistance;
    int nbOuterBodies = -1;  // -1 for all, in records before version 4
    int nbInnerBodies = 0;

    void DescribeRecord(ZEOQDPolyRecord& record);
  };

  ZEOQDPolyFillWireTopExt(ZEOGeoPolyFactory& factory, const ZEOTopData& topData, const ZEOListPtrZEOBody& outerBodies)
      : ZEOQDPolyOperTopExt(factory, topData), _OuterBodies(outerBodies) {}

  int RunOperator() override;
  void RequireDefinitionOfInputAndOutputObjects() override;
  // Options::DescribeRecord decides by this number which fields a record has, so a changed set of
  // fields needs a new version and a matching condition there.
  short GetRecordVersion() const override { return 4; }
  void DescribeRecord(ZEOQDPolyRecord& record) override;
  void DumpExt(ZEOKVXOutput& out) override;

  Options options;
  ZEOListPtrZEOBody innerBodies;
  // If it is an infinite planar surface, it takes precedence over options.plane.
  ZEOBody* planarBody = nullptr;

 private:
  // A body that only consists of closed wires.
  struct Wires {
    ZEOBody* body = nullptr;
    ZEOListPtrZEOWire list;
  };
  // A surface or a planar body is set if the result has to lie on it. A bent sheet replaces the plane.
  struct Plane {
    ZEOMathPlane plane;
    ZEOPlane* surface = nullptr;
    ZEOBody* body = nullptr;
    std::optional<ZEOQDPolyBentSheet> sheet = std::nullopt;
  };

  Wires PrepareWires(const ZEOListPtrZEOBody& bodies, double start, double end, ZEOQDPolyWorkingObjects& working);
  bool HasEndsToJoin(const ZEOBody& body) const;
  ZEOBody* JoinBodies(const ZEOListPtrZEOBody& bodies, double start, double end, ZEOQDPolyWorkingObjects& working);
  static void ReportJoinedEdges(const ZEOBody& joined, const ZEOKVXJournalList& joining, ZEOKVXJournalList& journal);
  ZEOBody* CloseWires(ZEOBody& body, ZEOQDPolyWorkingObjects& working);
  std::vector<Plane> FindPlanes(const ZEOListPtrZEOWire& wires, ZEOQDPolyWorkingObjects& working);
  Plane MakePlane(const ZEOMathPlane& plane, ZEOQDPolyWorkingObjects& working);
  std::optional<ZEOQDPolyBentSheet> FindBentSheet(const ZEOListPtrZEOWire& wires) const;
  ZEOMathOBB GetWeightedBox(const ZEOWire& wire);
  ZEOBody* FillInPlane(ZEOBody& wires, ZEOWire& outerWire, const Plane& plane, bool isLast,
                       ZEOQDPolyWorkingObjects& working);
  ZEOBody* FillBetweenTouchingWires(ZEOBody& wires, const ZEOWire& outerWire, const Plane& plane,
                                    ZEOQDPolyWorkingObjects& working);
  static ZEOListValZEOMathPoint GetPoints(const ZEOWire& wire);
  static double GetArea(const ZEOWire& wire, const Plane& plane);

  const ZEOListPtrZEOBody _OuterBodies;
};

using Ext = ZEOQDPolyFillWireTopExt;

// ---------------------------------------------------------------------------------------------------------------------
// The run

int Ext::RunOperator() {
  Clear();
  ZEOQDPolyWorkingObjects working;
  ZEOBody* result = nullptr;
  // The sub-operators share a range from 0 to 100. The outer wires take it up to 15, the inner
  // ones up to 30, the fill in a plane up to 90, and the repeated fill between touching wires up
  // to 100.
  const Wires outer = PrepareWires(_OuterBodies, 0.0, 15.0, working);
  const Wires inner = PrepareWires(innerBodies, 15.0, 30.0, working);
  // Exactly one outer wire has to remain, however many bodies it was joined from. Inner bodies are
  // optional, but if there are some, a null body means that their preparation failed.
  if (outer.list.Size() != 1 || (innerBodies.Size() > 0 && !inner.body)) {
    return Fail("QDPolyInPolyRibbonWireWireInvalidWires_ERR_9243");
  }
  // The outer wire has to stay at rank 1, where FindPlanes, FindBentSheet and the loop below
  // expect it.
  ZEOListPtrZEOWire wires = outer.list;
  wires.Append(inner.list);
  ZEOBody* body = outer.body;
  // The fill takes a single body, so the outer and inner wires become domains of a new one.
  // Without inner wires the outer body is used as it is.
  if (inner.body) {
    body = working.Add(_PolyFactory.CreateBody());
    for (ZEOWire* wire : wires) body->AddDomain(*wire);
  }
  const std::vector<Plane> planes = FindPlanes(wires, working);
  // The first plane that gives a result wins, so the order of FindPlanes is a ranking. Comparing
  // addresses finds the last candidate because the loop variable refers to the vector's own
  // elements.
  for (const Plane& plane : planes) {
    if (!result) result = FillInPlane(*body, *wires[1], plane, &plane == &planes.back(), working);
  }
  if (planes.empty()) return Fail("QDPolyInPolyBody_InvalidInput_ERR_9230", body->GetCells(1));  // it encloses nothing
  SetResult(working.Release(result));
  return result ? S_OK : E_FAIL;
}

// ---------------------------------------------------------------------------------------------------------------------
// The wires

// The result is empty on failure, and if there are no bodies.
Ext::Wires Ext::PrepareWires(const ZEOListPtrZEOBody& bodies, double start, double end,
                             ZEOQDPolyWorkingObjects& working) {
  Wires wires;
  if (bodies.Size() == 0) return wires;
  ZEOBody* body =
      bodies.Size() == 1 && !HasEndsToJoin(*bodies[1]) ? bodies[1] : JoinBodies(bodies, start, end, working);
  // Closing comes after joining, because a gap that is still open then gets a straight edge. Short
  // bars are dropped last, so that the closing edges are covered too.
  if (body) body = CloseWires(*body, working);
  if (body) body = ZEOQDPolyDropShortBars(*body, _PolyFactory, _ToolKit, GetWorkingJournal(), working);
  if (!body) return wires;
  for (ZEODomain* domain : body->GetDomains(1)) {
    auto* wire = ZEOKVXCast<ZEOWire>(domain);
    // A fresh value is returned because the list may already hold wires of earlier domains, and a
    // failure has to look empty to the caller.
    if (!wire || !wire->IsClosed()) return {};
    wires.list.Append(wire);
  }
  wires.body = body;
  return wires;
}

// Returns whether ends can be joined: those of several open wires, or both ends of one wire if they coincide.
bool Ext::HasEndsToJoin(const ZEOBody& body) const {
  int nbOpen = 0;
  for (ZEODomain* domain : body.GetDomains(1)) {
    const auto* wire = ZEOKVXCast<ZEOWire>(domain);
    ZEOVertex *first = nullptr, *last = nullptr;
    // Closed wires have no extremities and don't count. The second open wire gives true whatever
    // the distance between the ends, which is left to the join to judge.
    if (!wire || wire->GetExtremities(first, last) == 0) continue;
    ZEOMathPoint start, end;
    first->GetPoint(start);
    last->GetPoint(end);
    if (++nbOpen > 1 || (end - start).Norm() <= _Tolerance.ResolutionForLengthTest()) return true;
  }
  return false;
}

ZEOBody* Ext::JoinBodies(const ZEOListPtrZEOBody& bodies, double start, double end, ZEOQDPolyWorkingObjects& working) {
  ZEOQDPolySubOperator join(MakeChildTopData(), [&](ZEOTopData* topData) {
    return ZEOCreatePolyBodyJoinWiresTopOper(&_PolyFactory, topData, bodies);
  });
  if (!join) return nullptr;
  // Up to the length resolution the distance has no effect, and above the large resolution it is
  // cut to that. If these were 0.001 and 0.1, a distance of 0.05 would be taken as it is, and 3
  // would become 0.1.
  if (options.maxDistance && *options.maxDistance > _Tolerance.ResolutionForLengthTest()) {
    join->SetTolerance(std::min(*options.maxDistance, _Tolerance.LargeResolutionForLengthTest()));
  }
  if (RunSubOperator(join, start, end) != S_OK) return nullptr;
  // With kept edges the input bodies are declared as changed, so the journal of the join can be
  // taken over directly. Both branches come before TakeResult, as ReportJoinedEdges still reads
  // the joined body through the sub-operator.
  if (options.keepsEdges) {
    InsertJournalOf(join);
  } else if (ZEOKVXJournalList* journal = GetWorkingJournal()) {
    ReportJoinedEdges(*join.GetResult(), *join.GetJournal(), *journal);
  }
  return working.Add(join.TakeResult());
}

// The bodies don't change, so joined edges are reported as new ones that come from theirs.
void Ext::ReportJoinedEdges(const ZEOBody& joined, const ZEOKVXJournalList& joining, ZEOKVXJournalList& journal) {
  for (ZEOCell* edge : joined.GetCells(1)) {
    const ZEOListPtrZEOGeometry sources = joining.GetFirsts(*edge);
    ZEOGeometry* origin = nullptr;
    // If several edges were merged, the last one in the list becomes the origin. An edge without
    // another edge as its source is not reported.
    for (ZEOGeometry* source : sources) {
      if (source != edge && ZEOKVXCast<ZEOEdge>(source)) origin = source;
    }
    if (origin) journal.ReportCreation({origin}, edge);
  }
}

// Returns the body itself if there is nothing to close.
ZEOBody* Ext::CloseWires(ZEOBody& body, ZEOQDPolyWorkingObjects& working) {
  ZEOQDPolyOrientedCells edges;
  ZEOListPtrZEODomain closedWires;
  for (ZEODomain* domain : body.GetDomains(1)) {
    auto* wire = ZEOKVXCast<ZEOWire>(domain);
    ZEOVertex *first = nullptr, *last = nullptr;
    if (!wire || wire->GetExtremities(first, last) == 0) {
      closedWires.Append(domain);
      continue;
    }
    // The open wire is taken apart into oriented edges so that one more can follow them. The
    // closing edge runs from the last vertex to the first: a wire from A over B to C gets an edge
    // from C to A.
    edges.Append(*wire);
    ZEOVertex* const ends[] = {last, first};
    ZEOEdge* closing = working.Add(_ToolKit.BuildLinearEdgeBetweenPolyVertices(ends));
    if (!closing) return nullptr;
    edges.Append(*closing, 1);
    // The closing edge comes from no other edge, so the journal names the two vertices that it
    // connects.
    ReportCreation({last, first}, closing);
  }
  if (edges.Size() == 0) return &body;
  ZEOBody* closed = working.Add(CreateBodyFromListOfCells(edges));
  if (!closed) return nullptr;
  for (ZEODomain* wire : closedWires) closed->AddDomain(*wire);
  return closed;
}

// ---------------------------------------------------------------------------------------------------------------------
// The plane

std::vector<Ext::Plane> Ext::FindPlanes(const ZEOListPtrZEOWire& wires, ZEOQDPolyWorkingObjects& working) {
  // Candidates are ranked by how firmly they are given: a planar body, the caller's plane, an
  // original plane of the wires, and then computed ones. Those before the computed ones return at
  // once, so there is no alternative if the fill on them fails.
  ZEOMathPlane plane;
  if (ZEOQDPolyBasicToolKit::IsInfinitePlanarSurface(planarBody, &plane)) return {{plane, nullptr, planarBody}};
  if (options.plane) return {MakePlane(*options.plane, working)};

  const ZEOQDPolyPlanarToolKit planar(_PolyFactory, GetSoftwareConfiguration());
  unsigned char isSupport = 0;
  // A plane that contains all wires is passed on as a surface, so that the result can lie on it.
  // If that holds for the outer wire alone, its geometry is used without the surface.
  if (ZEOPlane* surface = planar.RetrieveOriginalPlaneContainingAllInputWires(wires, isSupport)) {
    return {{surface->GetPlane(), surface}};
  }
  ZEOWire& outerWire = *wires[1];
  if (const ZEOPlane* surface = planar.RetrieveOriginalPlaneContainingAllInputWires({&outerWire}, isSupport)) {
    return {{surface->GetPlane()}};
  }

  std::vector<Plane> planes;
  // The sheet is put in front of the computed planes, which remain as a fallback if the fill on it
  // fails.
  if (const auto sheet = FindBentSheet(wires)) planes.push_back({plane, nullptr, nullptr, sheet});
  // Goes from the loosest tolerance to the tightest. With a resolution of 0.001 the steps are 0.1,
  // 0.01 and 0.001. An outer wire that is flat within a step ends the search with its plane.
  for (const int factor : {100, 10, 1}) {
    const double tolerance = factor * _Tolerance.ResolutionForLengthTest();
    ZEOMathOBB box;
    const int dimension = ZEOQDPolyBasicGeoServices::ComputeMinimalTopoBoxDimension(
        GetSoftwareConfiguration(), outerWire, tolerance, nullptr, nullptr, &plane, &box);
    if (dimension == 2) {
      planes.push_back(MakePlane(plane, working));
      return planes;
    }
    if (dimension != 3) continue;
    // The wire isn't flat within this tolerance, so a median plane is sought for two boxes, the
    // minimal one and the one weighted by length. That can add two candidates.
    for (const ZEOMathOBB& any : {box, GetWeightedBox(outerWire)}) {
      if (ZEOQDPolyBasicGeoServices::ComputeMedianPlane(GetSoftwareConfiguration(), any, tolerance, plane)) {
        planes.push_back({plane});
      }
    }
    // A sheet found above also ends the search here, even if neither box has a median plane.
    if (!planes.empty()) return planes;
  }
  return planes;
}

// Also makes a surface, which is deleted unless the result lies on it.
Ext::Plane Ext::MakePlane(const ZEOMathPlane& plane, ZEOQDPolyWorkingObjects& working) {
  return {plane, working.Add(_PolyFactory.CreatePlane(plane))};
}

// Returns the sheet that the first wire bounds if all others lie on it.
std::optional<ZEOQDPolyBentSheet> Ext::FindBentSheet(const ZEOListPtrZEOWire& wires) const {
  const ZEOListValZEOMathPoint border = GetPoints(*wires[1]);
  const auto sheet = ZEOQDPolyBentSheet::FindInside({border.begin(), border.end()}, _Tolerance.GetResolution());
  if (!sheet) return {};
  // The sheet comes from the outer wire alone. One point of an inner wire that is farther away
  // than the resolution is enough to reject it, since all wires have to lie on the same sheet.
  const auto isBeside = [&](const ZEOMathPoint& point) {
    double distance = 0;
    sheet->GetPlace(point, &distance);
    return distance > _Tolerance.GetResolution();
  };
  for (int rank = 2; rank <= wires.Size(); ++rank) {
    if (std::ranges::any_of(GetPoints(*wires[rank]), isBeside)) return {};
  }
  return sheet;
}

// Returns a box along the principal axes of the wire's vertices and the middles of its edges. They are weighted by the
// length around them.
ZEOMathOBB Ext::GetWeightedBox(const ZEOWire& wire) {
  const int nbEdges = wire.GetNbEdges();
  std::vector<double> lengths;
  for (int rank = 1; rank <= nbEdges; ++rank) lengths.push_back(wire.GetEdge(rank)->GetLength());
  const double whole = std::accumulate(lengths.begin(), lengths.end(), 0.0);
  std::vector<ZEOMathPoint> points;
  const auto add = [&](const ZEOMathPoint& point, double length) {
    // A weight is expressed by repeating the point. Four edges of lengths 3, 1, 3 and 1 make a
    // whole of 8, so the middle of a long edge is entered ceil(4 * 3 / 8) = 2 times and that of a
    // short one once. Rounding up keeps points of small weight in the list.
    points.insert(points.end(), static_cast<std::size_t>(std::ceil(nbEdges * length / whole)), point);
  };
  for (int rank = 1; rank <= nbEdges; ++rank) {
    ZEOMathPoint point;
    wire.GetVertex(rank)->GetPoint(point);
    // The vertex gets half the lengths of edge `rank` and of the next one. The modulo wraps around
    // at the end: with four edges, rank 4 uses lengths[3] and lengths[0].
    add(point, (lengths[rank - 1] + lengths[rank % nbEdges]) / 2);
    if (_EvalToolKit.EvalPointOnEdge(*wire.GetEdge(rank), 0.5, point) == S_OK) add(point, lengths[rank - 1]);
  }
  ZEOMathOBB box;
  box.DefineByInertia(points.data(), static_cast<int>(points.size()));
  return box;
}

// ---------------------------------------------------------------------------------------------------------------------
// The faces

// Only the last plane may leave an error.
ZEOBody* Ext::FillInPlane(ZEOBody& wires, ZEOWire& outerWire, const Plane& plane, bool isLast,
                          ZEOQDPolyWorkingObjects& working) {
  ZEOQDPolySubOperator fill(MakeChildTopData(), [&](ZEOTopData* topData) {
    return plane.body      ? ZEOCreatePolyPlanarPartitionTopOper(&_PolyFactory, topData, &wires, plane.body)
           : plane.surface ? ZEOCreatePolyPlanarPartitionTopOper(&_PolyFactory, topData, &wires, plane.surface)
                           : ZEOCreatePolyPlanarPartitionTopOper(&_PolyFactory, topData, &wires, plane.plane);
  });
  if (!fill) return nullptr;
  fill->SetFaceSelectionMode(1);
  if (options.keepsEdges) fill->EnableKeepEdges();
  if (plane.sheet) ZEOQDPolyCutSheet(*fill.operator->(), *plane.sheet);
  if ((isLast ? RunSubOperator(fill, 30.0, 90.0) : TrySubOperator(fill, 30.0, 90.0)) != S_OK) {
    // Callers that keep the edges of a single wire can't use parts of them.
    const bool mayDivide = !plane.sheet && (wires.GetNbDomains() > 1 || !options.keepsEdges) && !HasBeenInterrupted();
    // Dividing edges is tried in a plane, and for a single wire only if its edges needn't be kept.
    // Otherwise, or after an interruption, this candidate simply gives no result.
    return mayDivide ? FillBetweenTouchingWires(wires, outerWire, plane, working) : nullptr;
  }
  ZEOFace *left = nullptr, *right = nullptr;
  fill->RetrieveFinalFacesFromInputWire(outerWire, left, right);
  // The outer wire bounds the result if there is a face on exactly one side of it. Faces on both
  // sides or on neither reject the fill.
  if (!left == !right) return nullptr;
  // A hole has no face inside. A wire beside the outer one has a face there.
  for (ZEODomain* domain : wires.GetDomains(1)) {
    auto& wire = static_cast<ZEOWire&>(*domain);
    if (&wire == &outerWire) continue;
    fill->RetrieveFinalFacesFromInputWire(wire, left, right);
    // A positive area means that the wire turns left and has its inside on the left. A wire with
    // an area of -4 runs the other way, so the face on its right is tested.
    if (!(GetArea(wire, plane) > 0 ? left : right)) continue;
    if (isLast) Fail("QDPolyInPolyRibbonWireWireInvalidWires_ERR_9243", wire.GetCells(1));
    return nullptr;
  }
  // The loop has overwritten `left` and `right` with the faces of the inner wires, so they are
  // fetched again for the outer one.
  fill->RetrieveFinalFacesFromInputWire(outerWire, left, right);
  // The journal is taken over after the last test, so a rejected fill adds nothing to it. If the
  // face lies on the right of the outer wire, the shell is reversed to follow the direction of
  // that wire.
  InsertJournalOf(fill);
  return working.Add(left ? fill.TakeResult() : _ToolKit.CreateShellBodyWithReverseOrientation(*fill.GetResult()));
}

// Wires that meet themselves or each other except in common vertices have to be divided there. Whatever lies inside an
// odd number of wires is then filled. This is right as long as all holes lie inside the outer wire, and apart from each
// other.
ZEOBody* Ext::FillBetweenTouchingWires(ZEOBody& wires, const ZEOWire& outerWire, const Plane& plane,
                                       ZEOQDPolyWorkingObjects& working) {
  // The previous failure has deleted the plane if nothing else uses it.
  const bool isThere = plane.surface && !plane.surface->IsRemoved();
  // This operator needs a surface, so one is made if the candidate has none or if it has been
  // removed.
  ZEOPlane* surface = isThere ? plane.surface : working.Add(_PolyFactory.CreatePlane(plane.plane));
  ZEOQDPolySubOperator fill(MakeChildTopData(), [&](ZEOTopData* topData) {
    return ZEOCreatePolyShellFromClosedWireTopOper(&_PolyFactory, topData, wires, *surface);
  });
  if (!fill) return nullptr;
  constexpr int dividesWires = 2;
  fill->SetInputClashMode(dividesWires);
  fill->SetWiresCreationMode(!options.keepsEdges);
  if (TrySubOperator(fill, 90.0, 100.0) != S_OK) return nullptr;

  const double ofOuterWire = GetArea(outerWire, plane);
  // The expected area is that of the outer wire less the holes. It starts with twice the outer
  // area because the loop subtracts the outer wire as well: 100 with holes of 10 and 5 gives 200 -
  // 100 - 10 - 5 = 85.
  double area = 2 * std::abs(ofOuterWire), tolerance = 0.0;
  for (const ZEODomain* wire : wires.GetDomains(1)) {
    double length = 0.0;
    for (const ZEOCell* edge : wire->GetCells(1)) length += static_cast<const ZEOEdge*>(edge)->GetLength();
    const double ofWire = std::abs(GetArea(static_cast<const ZEOWire&>(*wire), plane));
    if (ofWire <= _Tolerance.GetResolution() * length) return nullptr;  // it bounds nothing
    area -= ofWire;
    // The permitted error corresponds to a strip as wide as the resolution along all wires.
    tolerance += _Tolerance.GetResolution() * length;
  }
  const std::unique_ptr<ZEOQDPolyMassProperties3DGeoOper> measure(
      ZEOCreatePolyMassProperties3DGeoOper(&_PolyFactory, GetSoftwareConfiguration(), fill.GetResult()));
  // Finds arrangements for which the odd number rule gives the wrong area. In an outer area of
  // 100, two holes of 10 that overlap by 2 leave 84 instead of 80, and a wire of 10 beside the
  // outer one gives 110 instead of 90.
  if (std::abs(measure->GetWetArea() - area) > tolerance) return nullptr;

  // The fill that failed before may have left an error, which no longer applies now that there is
  // a result.
  SetPendingError(nullptr);
  InsertJournalOf(fill);
  return working.Add(ofOuterWire > 0 ? fill.TakeResult()
                                     : _ToolKit.CreateShellBodyWithReverseOrientation(*fill.GetResult()));
}

// Returns the points in the order of the wire. The last one is the first one again.
ZEOListValZEOMathPoint Ext::GetPoints(const ZEOWire& wire) {
  ZEOQDPolyOrientedCells edges;
  edges.Append(wire);
  return ZEOQDPolyGetPointsAlong(edges.cells, edges.orientations);
}

// Returns a positive area if the wire turns to the left, seen from the tip of the normal.
double Ext::GetArea(const ZEOWire& wire, const Plane& plane) {
  std::vector<ZEOMathPoint2D> places;
  for (const ZEOMathPoint& point : GetPoints(wire)) {
    // Both calls give two coordinates, on the sheet or in the plane. The polygon is closed because
    // GetPoints repeats the first point at the end.
    places.push_back(plane.sheet ? plane.sheet->GetPlace(point) : plane.plane.Project(point));
  }
  return ZEOMathGetArea(places);
}

// ---------------------------------------------------------------------------------------------------------------------
// Record and dump

void Ext::RequireDefinitionOfInputAndOutputObjects() {
  // ZEOLoadPolyFillWire splits the list by counts, so the outer bodies have to come before the
  // inner ones and the planar body last. The planar body is a read input even if the edges of the
  // wires are kept.
  for (const ZEOListPtrZEOBody& bodies : {_OuterBodies, innerBodies}) {
    for (ZEOBody* body : bodies) AddInputBody(body, options.keepsEdges ? ZEOChangedInput : ZEOReadInput);
  }
  if (planarBody) AddInputBody(planarBody, ZEOReadInput);
}

void Ext::Options::DescribeRecord(ZEOQDPolyRecord& record) {
  bool hasSeveralBodies = true;
  // Records up to version 2 have this flag in front. Its value isn't used, but it has to be
  // described to keep the following fields in place.
  if (record.GetVersion() <= 2) record.Boolean("Constructor ID", hasSeveralBodies);
  if (record.Optional("_ClientReferencePlane has been specified", plane)) record.Plane("_ClientReferencePlane", *plane);
  record.Boolean("_KeepEdgesMode", keepsEdges, 2);
  if (record.Optional("_MaxDistHasBeenSet", maxDistance, 2)) record.Length("_MaxDistValue", *maxDistance, 2);
  record.Long("NbOuterWireBodies", nbOuterBodies, 4);
  record.Long("NbInnerWireBodies", nbInnerBodies, 4);
  // From version 4 on, a record needs at least one outer body and no negative count. Older ones
  // keep the defaults.
  record.Require(record.GetVersion() < 4 || (nbOuterBodies > 0 && nbInnerBodies >= 0));
}

void Ext::DescribeRecord(ZEOQDPolyRecord& record) {
  options.nbOuterBodies = _OuterBodies.Size();
  options.nbInnerBodies = innerBodies.Size();
  options.DescribeRecord(record);
}

void Ext::DumpExt(ZEOKVXOutput& out) {
  ZEOQDPolyOperTopExt::DumpExt(out);
  ZEOQDPolyDumpHeading(out, 34, "#        ZEOQDPolyFillWire          ", GetSoftwareConfiguration());
  const auto dumpBodies = [&](const ZEOListPtrZEOBody& bodies, const char* kind) {
    if (bodies.Size() == 1) {
      out << "  * " << kind << " Wire Body  = " << ZEOQDPolyNameAndTag{bodies[1]} << "\n";
    } else {
      out << "# List of " << bodies.Size() << " " << kind << " Wire Bodies.\n";
      for (int rank = 1; rank <= bodies.Size(); ++rank) {
        out << "  * Wire Body [" << rank << "] = " << ZEOQDPolyNameAndTag{bodies[rank]} << "\n";
      }
    }
    out << "\n";
  };
  dumpBodies(_OuterBodies, "Outer");
  if (innerBodies.Size() > 0) dumpBodies(innerBodies, "Inner");
  if (planarBody) out << "  Input infinite planar Body = " << ZEOQDPolyNameAndTag{planarBody} << "\n";
  if (options.plane) out << "  reference Plane to pilot the fill  = " << *options.plane << "\n";
  if (options.maxDistance) out << "  Input specified max distance = " << kvxsetw(12) << *options.maxDistance << "\n";
  out << (options.keepsEdges
              ? " KeepEdges Mode has been ENABLED by the caller -> The journal mode switchs to >> Copy <<"
              : " Default Journal Mode is << NoCopy >> with duplication of initial edges in Creation Mode")
      << "\n";
}

// ---------------------------------------------------------------------------------------------------------------------
// The operator

ZEO_POLY_OPERATOR_SOURCE(ZEOQDPolyFillWireTopOper)

HRESULT ZEOQDPolyFillWireTopOper::AddInnerWireBodies(const ZEOListPtrZEOBody& bodies) {
  // Polyhedral bodies are added even if others in the list are not, so the operator keeps the
  // former after E_FAIL. An empty list gives S_FALSE.
  for (ZEOBody* body : bodies) {
    if (ZEOQDPolyArePolyhedral(body)) GetExtension().innerBodies.Append(body);
  }
  return bodies.Size() == 0 ? S_FALSE : ZEOQDPolyArePolyhedral(bodies) ? S_OK : E_FAIL;
}
void ZEOQDPolyFillWireTopOper::EnableKeepEdges() { GetExtension().options.keepsEdges = true; }
void ZEOQDPolyFillWireTopOper::SetMaxDistanceValue(double distance) { GetExtension().options.maxDistance = distance; }
void ZEOQDPolyFillWireTopOper::SetInfinitePlanarBodySupport(ZEOBody* body) { GetExtension().planarBody = body; }
void ZEOQDPolyFillWireTopOper::SetPlane(const ZEOMathPlane& plane) { GetExtension().options.plane = plane; }

ZEOQDPolyFillWireTopOper* ZEOCreatePolyFillWireTopOper(ZEOGeoFactory* factory, ZEOTopData* topData,
                                                       const ZEOListPtrZEOBody& outerWireBodies) {
  if (outerWireBodies.Size() == 0 || !ZEOQDPolyArePolyhedral(outerWireBodies)) return nullptr;
  return ZEOQDPolyCreateTopOperator<ZEOQDPolyFillWireTopOper>(factory, topData, outerWireBodies);
}

ZEOQDPolyFillWireTopOper* ZEOCreatePolyFillWireTopOper(ZEOGeoFactory* factory, ZEOTopData* topData,
                                                       ZEOBody* outerWireBody) {
  return ZEOCreatePolyFillWireTopOper(factory, topData, ZEOListPtrZEOBody{outerWireBody});
}

// The bodies are in one list: first the outer ones, then the inner ones, and in the list of read inputs also the planar
// one.
extern "C" ZEO_OPERATORS_API ZEOKVXOperator* ZEOLoadPolyFillWire(ZEOKVXStream& stream, short level, short version) {
  ZEOQDPolyTopLoader loader(stream, level, version);
  Ext::Options options;
  if (!loader.PeekFields(options)) return nullptr;
  const ZEOListPtrZEOBody read = loader.Select<ZEOBody>(loader.GetReadInputs());
  const ZEOListPtrZEOBody wires = options.keepsEdges ? loader.Select<ZEOBody>(loader.GetChangedInputs()) : read;
  // Records before version 4 have no counts, so all wire bodies found are taken as outer ones.
  const int nbOuter = options.nbOuterBodies < 0 ? wires.Size() : options.nbOuterBodies;
  const int nbWires = nbOuter + options.nbInnerBodies;
  if (nbWires > wires.Size()) return nullptr;
  ZEOListPtrZEOBody outer, inner;
  for (int rank = 1; rank <= nbWires; ++rank) (rank <= nbOuter ? outer : inner).Append(wires[rank]);
  ZEOQDPolyFillWireTopOper* loaded = ZEOCreatePolyFillWireTopOper(loader.GetFactory(), &loader.GetTopData(), outer);
  if (loaded) {
    loaded->AddInnerWireBodies(inner);
    // Without kept edges the planar body follows the wires in one list, at rank 4 for two outer
    // bodies and one inner one. With kept edges the wires are changed inputs, so it is the first
    // of the read ones.
    loaded->SetInfinitePlanarBodySupport(read.Get(options.keepsEdges ? 1 : nbWires + 1));
  }
  return loader.Finish(loaded);
}
