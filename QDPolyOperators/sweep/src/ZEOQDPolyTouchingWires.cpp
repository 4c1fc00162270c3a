/*
 * Cuts wires where they touch and rebuilds them from the parts. TouchedPlaces first numbers the
 * points of all edges that take part and groups those that lie near each other. The join function
 * then divides the edges at touched places, gives each group one common vertex, and walks along
 * the new edges to separate closed parts. All this happens in a new body; the given one is
 * returned unchanged if nothing touches, or if an open wire would become closed.
 */
#include "ZEOQDPolyTouchingWires.h"

#include <algorithm>
#include <unordered_map>
#include <vector>

#include "QDPolyBodyServices/ZEOQDPolyBasicToolKit.h"
#include "WQ2CLAMP/ZEODisjointSets.h"
#include "ZEOGeometricObjects/ZEOGeoFactory.h"
#include "ZEOGeometricObjects/ZEOGeometryObjects.h"
#include "ZEOGeometricObjects/ZEOKVXJournal.h"
#include "ZEOMathematics/ZEOTolerance.h"
#include "ZEOPolyhedralMathematics/ZEOPointGrid.h"
#include "ZEOPolyhedralObjects/ZEOPolyLine.h"
#include "ZEOQDModelInterfaces/ZEOTopology.h"

namespace {

bool TakesPart(const ZEODomain& domain, bool alsoOpenOnes) {
  const auto* wire = ZEOKVXCast<ZEOWire>(&domain);
  return wire && (wire->IsClosed() || alsoOpenOnes);
}

// Finds the points in which wires touch. All points of their edges are numbered one after the other; these numbers are
// called places.
class TouchedPlaces {
 public:
  TouchedPlaces(const ZEOBody& body, ZEOQDPolyTouch touch, bool alsoOpenOnes, double resolution);

  bool IsEmpty() const { return _vertices.empty(); }
  // Throws for an edge of a domain that doesn't take part.
  int GetFirstPlace(const ZEOEdge& edge) const { return _firstOf.at(&edge); }
  const ZEOMathPoint& GetPoint(int place) const { return _points[place]; }
  bool Contains(int place) { return _vertices.contains(_sets.Find(place)); }
  bool AreOne(int place, int other) { return _sets.Find(place) == _sets.Find(other); }
  // The vertex is null until it is set.
  ZEOVertex*& GetVertex(int place) { return _vertices.at(_sets.Find(place)); }

 private:
  std::vector<ZEOMathPoint> _points;
  std::unordered_map<const ZEOCell*, int> _firstOf;
  ZEODisjointSets _sets{0};
  // The key is the representative of the set. It stays valid because no sets are joined once the
  // constructor has filled this map.
  std::unordered_map<int, ZEOVertex*> _vertices;  // for each set
};

// Uses two groupings: _sets holds points that are near each other, runs holds those that are near
// merely because they follow each other. Two near points touch if their runs differ. With a
// resolution of 1, points at 0, 0.5 and 5 along a line give no touch, as the first two share a
// run.
TouchedPlaces::TouchedPlaces(const ZEOBody& body, ZEOQDPolyTouch touch, bool alsoOpenOnes, double resolution) {
  std::vector<const ZEODomain*> wireAt;
  for (const ZEODomain* wire : body.GetDomains()) {
    if (!TakesPart(*wire, alsoOpenOnes)) continue;
    for (const ZEOCell* cell : wire->GetCells(1)) {
      _firstOf[cell] = static_cast<int>(_points.size());
      for (const ZEOMathPoint& point : static_cast<const ZEOEdge*>(cell)->GetPolyPoints()) _points.push_back(point);
      // Fills just the entries added for this edge, so that each place knows its wire.
      wireAt.resize(_points.size(), wire);
    }
  }
  const int count = static_cast<int>(_points.size());
  // Near points that follow each other along a wire, even across a vertex, don't touch.
  ZEODisjointSets runs(count);
  std::unordered_map<const ZEOVertex*, int> placeOf;
  for (const auto& [cell, first] : _firstOf) {
    const auto& edge = static_cast<const ZEOEdge&>(*cell);
    const int last = first + edge.GetPolyPoints().Size() - 1;
    for (int place = first; place < last; ++place) {
      if (_points[place].DistanceTo(_points[place + 1]) <= resolution) runs.Join(place, place + 1);
    }
    // The first edge to reach a vertex leaves its place there, and later edges join their run to
    // it. Without this, any two consecutive edges would touch at their common vertex.
    runs.Join(first, placeOf.try_emplace(edge.GetStartVertex(), first).first->second);
    runs.Join(last, placeOf.try_emplace(edge.GetEndVertex(), last).first->second);
  }
  _sets = ZEODisjointSets(count);
  std::vector<int> touched;
  ZEOPointGrid<ZEOMathPoint, int> places(resolution, count);
  for (int place = 0; place < count; ++place) {
    // The grid holds only the places before this one, so each pair is seen once and no place meets
    // itself.
    places.ForEachNear(_points[place], [&](int other) {
      if (touch == ZEOQDPolyTouch::Itself && wireAt[place] != wireAt[other]) return;
      _sets.Join(place, other);
      if (runs.Find(place) != runs.Find(other)) touched.push_back(place);
    });
    places.Add(_points[place], place);
  }
  // Done after all sets are joined, since a later join can change the representative.
  for (const int place : touched) _vertices[_sets.Find(place)] = nullptr;
}

}  // namespace

ZEOBody* ZEOQDPolyJoinTouchingWires(ZEOBody& body, ZEOQDPolyTouch touch, const ZEOQDPolyBasicToolKit& toolKit,
                                    ZEOKVXJournalList* journal, ZEOQDPolyWorkingObjects& made, bool alsoOpenOnes) {
  ZEOGeoPolyFactory& factory = *ZEOGeoPolyFactory::GetPolyFactory(body.GetContainer());
  TouchedPlaces touched(body, touch, alsoOpenOnes, factory.GetTolerance().ResolutionForLengthTest());
  if (touched.IsEmpty()) return &body;
  // If the ends of an open wire touch each other, it would be closed.
  const auto getPlace = [&](ZEOWire& wire, int rank, bool isAtEnd) {
    short orientation = 1;
    const ZEOEdge& edge = *wire.GetEdge(rank, &orientation);
    // An edge used backwards ends at its first point. With 4 points from place 10 on, its end in
    // the wire is place 10 then, and place 13 otherwise.
    return touched.GetFirstPlace(edge) + (isAtEnd == (orientation > 0) ? edge.GetPolyPoints().Size() - 1 : 0);
  };
  for (ZEODomain* domain : body.GetDomains()) {
    auto& wire = static_cast<ZEOWire&>(*domain);
    if (!alsoOpenOnes || wire.IsClosed()) continue;
    // One such wire is enough to leave the whole body as it is, even if other wires touch.
    if (touched.AreOne(getPlace(wire, 1, false), getPlace(wire, wire.GetNbEdges(), true))) return &body;
  }
  const auto getVertex = [&](int place, ZEOVertex* existing) {
    // An untouched end keeps its vertex. In a touched group, the first request builds the vertex
    // at its own point and all later ones receive the same vertex, which is what connects the
    // wires.
    if (!touched.Contains(place)) return existing;
    ZEOVertex*& vertex = touched.GetVertex(place);
    if (!vertex) vertex = made.Add(toolKit.BuildPolyVertexInSpace(touched.GetPoint(place)));
    return vertex;
  };
  // Creates new edges, from one touched point to the next.
  const auto divide = [&](ZEOEdge& edge) {
    const int first = touched.GetFirstPlace(edge), last = first + edge.GetPolyPoints().Size() - 1;
    std::vector<ZEOEdge*> parts;
    ZEOListValZEOMathPoint part{touched.GetPoint(first)};
    ZEOVertex* start = getVertex(first, edge.GetStartVertex());
    for (int place = first + 1; place <= last; ++place) {
      part.Append(touched.GetPoint(place));
      // With places 10 to 14 and a touch at 12, the parts are 10 to 12 and 12 to 14. An edge
      // without touches still yields one new edge.
      if (place < last && !touched.Contains(place)) continue;
      ZEOVertex* const end = getVertex(place, edge.GetEndVertex());
      const ZEORef line(ZEOPolyCreatePolyLine(part));
      parts.push_back(made.Add(toolKit.CreateEdge(*start, *end, *factory.CreateCurve(*line), 1)));
      if (journal) journal->ReportCreation({&edge}, parts.back());
      start = end;
      // The next part begins with the point that ended this one, so no gap arises.
      part = {touched.GetPoint(place)};
    }
    return parts;
  };

  ZEOBody* const joined = made.Add(factory.CreateBody());
  ZEOListPtrZEOGeometry replaced;
  // An edge as the wire runs through it, so start and end are swapped for a negative orientation.
  struct Use {
    ZEOEdge* edge = nullptr;
    short orientation = 1;
    ZEOVertex* GetStart() const { return orientation > 0 ? edge->GetStartVertex() : edge->GetEndVertex(); }
    ZEOVertex* GetEnd() const { return orientation > 0 ? edge->GetEndVertex() : edge->GetStartVertex(); }
  };
  for (ZEODomain* domain : body.GetDomains()) {
    if (!TakesPart(*domain, alsoOpenOnes)) {
      // Keeps its edges, so they aren't reported as deleted.
      joined->AddDomain(*domain);
      continue;
    }
    replaced.Append(ZEOListPtrZEOGeometry(domain->GetCells(1)));
    std::vector<Use> whole;
    for (const auto& [edge, orientation] : domain->GetOrientedCells<ZEOEdge>()) {
      std::vector<ZEOEdge*> parts = divide(*edge);
      // The parts follow the direction of the edge, but the walk below needs them in the direction
      // of the wire.
      if (orientation < 0) std::ranges::reverse(parts);
      for (ZEOEdge* part : parts) whole.push_back({part, orientation});
    }
    ZEOVertex *start = whole.front().GetStart(), *end = whole.back().GetEnd(), *first = nullptr, *last = nullptr;
    const bool isOpen = static_cast<ZEOWire*>(domain)->GetExtremities(first, last) == 2;
    // The journal may name the former ends.
    for (const auto& [former, vertex] : {std::pair(first, start), {last, end}}) {
      if (!isOpen || former == vertex) continue;
      if (journal) journal->ReportCreation({former}, vertex);
      replaced.Append(former);
    }
    // The path since the last closed part. Wherever it returns to one of its own vertices, a closed wire is complete,
    // except at the ends of open wires.
    std::vector<Use> path;
    std::unordered_map<const ZEOVertex*, std::size_t> useFrom;
    // Example: an open wire runs A-B, B-C, C-B, B-D. On the return to B, which began at position
    // 1, positions 1 and 2 become a closed wire. A-B stays in the path, and B-D continues it.
    for (const Use& last : whole) {
      path.push_back(last);
      useFrom[last.GetStart()] = path.size() - 1;
      const auto first = useFrom.find(last.GetEnd());
      if (first == useFrom.end() || (isOpen && (last.GetEnd() == start || last.GetEnd() == end))) continue;
      ZEOWire* const wire = factory.CreateWire();
      const std::size_t nbLeft = first->second;
      for (std::size_t k = nbLeft; k < path.size(); ++k) {
        wire->AddCell(*path[k].edge, path[k].orientation);
        // These positions are about to vanish from the path; a later return to such a vertex must
        // not find them.
        useFrom.erase(path[k].GetStart());
      }
      path.resize(nbLeft);
      joined->AddDomain(*wire);
    }
    // A closed wire ends where it started, so its last part has just been completed and nothing is
    // left.
    if (path.empty()) continue;
    ZEOWire* const open = factory.CreateWire();
    for (const auto& [edge, orientation] : path) open->AddCell(*edge, orientation);
    joined->AddDomain(*open);
  }
  if (journal) journal->ReportDeletion(replaced);
  return joined;
}
