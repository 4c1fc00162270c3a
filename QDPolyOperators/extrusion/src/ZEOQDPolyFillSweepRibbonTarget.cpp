// Extends fills up to a target.

#include <numbers>
#include <optional>
#include <unordered_map>

#include "QDPolyBodyServices/ZEOQDPolyOperBodyJournal.h"
#include "ZEOGeometricObjects/ZEOGeoFactory.h"
#include "ZEOGeometricObjects/ZEOKVXJournal.h"
#include "ZEOQDPolyFillSweepRibbonTopExt.h"
#include "sweep/ZEOQDPolyDraftStripEngine.h"
#include "sweep/ZEOQDPolySweepLengthComputer.h"

using Ext = ZEOQDPolyFillSweepRibbonTopExt;
using Chain = ZEOQDPolyEdgeChain;

// The extension of the fills, which begins at their opposite border.
struct Ext::Extension {
  int sense = 0;  // 1 along the direction, -1 against it
  Chain border;
  std::unordered_map<const ZEOCell*, int> orientations;  // of its edges
  std::optional<ZEOMathPlane> plane;                     // through the border, perpendicular to the direction
  // The length for vertices without one of their own, and the limit above which a strip is worth
  // building.
  double leastLength = 0;
  std::unordered_map<const ZEOVertex*, double> lengths;  // enough to pass the target

  ZEOQDPolyOrientedCells faces;
  // The chains run in the same direction as the border, which is that of the guide.
  std::unordered_map<const ZEOCell*, Chain> replacements;  // for edges of the border

  // The length computer and the strip engine must get the same angle, so that lengths are measured
  // the way the strip is built.
  double GetDraftAngle() const { return sense > 0 ? std::numbers::pi : 0; }
  void AddFaces(const ZEOListPtrZEODomain& domains, int side) {
    for (const ZEODomain* domain : domains) faces.Append(*domain, side);
  }
};

// Extends fills straight along the direction, until they have passed the target. Fills stay as they are if no strip can
// be built there.
ZEOBody* Ext::ExtendToTarget(ZEOBody& result, int wire, Work& work) {
  // Collects the border of the fills, measures how far it is from the target, builds a strip on
  // each connected part and joins the strips to the result. It needs the output chains from
  // FindOutputCells, a target and a direction.
  Extension extension;
  FindBorderOfFills(wire, extension);
  if (extension.sense == 0 || extension.border.GetNbEdges() == 0) return &result;
  ZEOBody* wires = MakeWire(extension.border, work);
  if (!wires || !FindLengths(*wires, *work.target, extension)) return &result;
  // Parts are independent: if one can't be extended, the others still are.
  for (const ZEODomain* part : wires->GetDomains(1)) {
    ExtendWire(static_cast<const ZEOWire&>(*part), result, extension, work);
  }
  if (extension.faces.Size() == 0) return &result;

  extension.AddFaces(result.GetDomains(), 1);
  ZEOBody* extended = work.made.Add(_ToolKit.CreateBodyFromListOfCells(extension.faces));
  if (!extended) return &result;
  // The opposite border has moved to the far side of the strips. Edges without a replacement stay,
  // so patches that weren't extended keep their chains.
  for (Patch& patch : _Patches) {
    const Chain opposite = patch.onOpposite.GetReversed();
    Chain replaced;
    for (int k = 1; k <= opposite.GetNbEdges(); ++k) {
      const auto found = extension.replacements.find(opposite.cells[k]);
      replaced.Append(found != extension.replacements.end() ? found->second : opposite.GetPart(k - 1, k));
    }
    patch.onOpposite = replaced.GetReversed();
  }
  return extended;
}

void Ext::FindBorderOfFills(int wire, Extension& extension) const {
  for (const Patch& patch : _Patches) {
    // Fills have the sweep number 0.
    if (patch.sweep > 0 || patch.wire != wire) continue;
    // The first fill whose ends agree decides for the whole wire.
    if (extension.sense == 0) extension.sense = GetSense(patch);
    const Chain opposite = patch.onOpposite.GetReversed();
    for (int k = 1; k <= opposite.GetNbEdges(); ++k) {
      // Moving such an edge along the direction would sweep out no area. Leaving it out may split
      // the border into several wires.
      if (IsAlongDirection(static_cast<const ZEOEdge&>(*opposite.cells[k]))) continue;
      extension.border.Append(opposite.GetPart(k - 1, k));
      // ExtendWire compares these orientations with those of its wire to find out whether that
      // wire runs backwards.
      extension.orientations[opposite.cells[k]] = opposite.orientations[k];
    }
  }
}

// Returns false if the target can't be reached along the direction.
bool Ext::FindLengths(const ZEOBody& wires, const ZEOBody& target, Extension& extension) const {
  ZEOMathPoint origin;
  extension.border.GetVertex(0)->GetPoint(origin);
  // Lengths are measured from this plane, and the strip engine later gets the same one.
  extension.plane.emplace(origin, *direction);
  extension.leastLength = 10 * _Tolerance.CoarseResolutionForLengthTest();
  ZEOQDPolySweepLengthComputer computer(wires, target, *extension.plane);
  ZEOQDPolySweepLengthComputer::Options wanted;
  wanted.draftAngle = extension.GetDraftAngle();
  wanted.stopLength = extension.leastLength;
  wanted.perVertexMode = true;
  if (computer.Run(wanted) != S_OK) return false;
  for (const auto& [vertex, length, angle] : computer.GetResults()) extension.lengths[vertex] = length;
  return true;
}

void Ext::ExtendWire(const ZEOWire& part, const ZEOBody& result, Extension& extension, Work& work) {
  const Chain edges = Chain::FromWire(part, 1);
  ZEOBody* wire = MakeWire(edges, work);
  if (!wire) return;
  ZEOQDPolyDraftStripEngine engine(_PolyFactory, *wire, *extension.plane, GetSoftwareConfiguration());
  engine.options.draftAngle = extension.GetDraftAngle();
  engine.options.offsetValue = extension.leastLength;
  engine.options.smoothBisectorMode = true;
  bool isNeeded = false;
  // Vertices are numbered from 0 to the number of edges. On a closed wire, the last one is the
  // first again and mustn't get a second length.
  for (int k = 0; k <= edges.GetNbEdges(); ++k) {
    ZEOVertex* vertex = edges.GetVertex(k);
    const auto found = extension.lengths.find(vertex);
    if (found == extension.lengths.end() || (k > 0 && vertex == edges.GetVertex(0))) continue;
    engine.options.localVertices.Append(vertex);
    engine.options.localOffsetValues.push_back(found->second);
    // One vertex that has to go farther than the least length is enough to need the strip.
    isNeeded = isNeeded || found->second > extension.leastLength;
  }
  ZEOQDPolySideEdges sides;
  const ZEORef journal(new ZEOKVXJournalList(GetSoftwareConfiguration()));
  if (!isNeeded || engine.ComputeStrip(journal.Get(), &sides) < 0) return;

  Chain inner = Chain::FromWire(static_cast<const ZEOWire&>(*wire->GetDomains(1)[1]), 1), outer, ends[2];
  short side = 0;
  engine.GetBoundaryEdgesFromInputWire(outer.cells, nullptr, &side);
  engine.GetBoundaryEdgesFromOffsetWire(outer.cells);
  // Both chains must match edge by edge, because the replacements below pair them by position.
  if (!FollowStraight(inner, outer)) return;
  // The wire may run against the border. Comparing one edge is enough, as the wire is connected.
  const int count = inner.GetNbEdges(), way = inner.orientations[1] == extension.orientations[inner.cells[1]] ? 1 : -1;
  if (way < 0) {
    inner = inner.GetReversed();
    outer = outer.GetReversed();
  }
  for (int k = 1; k <= sides.edges.Size(); ++k) {
    // Sorts the lateral edges by the end of the border at which they lie. If the wire runs
    // backwards, the ends change places.
    const int end = sides.sides[k] * way < 0 ? 0 : 1;
    const int nbBefore = ends[end].GetNbEdges();
    const ZEOVertex* from = nbBefore > 0 ? ends[end].GetVertex(nbBefore) : inner.GetVertex(end * count);
    // Each lateral chain grows from the border outwards. An edge is taken forwards if it starts
    // where the chain has arrived, and backwards otherwise.
    ends[end].Append(*sides.edges[k], sides.edges[k]->GetStartVertex() == from ? 1 : -1);
  }
  for (int k = 1; k <= count; ++k) {
    // The first edge also takes the way out to the moved border, and the last one the way back. A
    // border with a single edge is thus replaced by out, across and back, so that the chain stays
    // connected to its neighbours.
    Chain& replacement = extension.replacements[inner.cells[k]];
    if (k == 1) replacement.Append(ends[0]);
    replacement.Append(outer.GetPart(k - 1, k));
    if (k == count) replacement.Append(ends[1].GetReversed());
  }
  if (GetWorkingJournal()) {
    for (ZEOVertex* end : {inner.GetVertex(0), inner.GetVertex(count)}) ReportCorner(*end, result);
    GetWorkingJournal()->InsertCopy(*journal);
  }
  // The side given by the engine refers to its own wire, so it changes sign if that wire runs
  // against the border.
  extension.AddFaces(work.made.Add(engine.TakeStrip())->GetDomains(2), side * way);
}

// The sides of the strip come from vertices that the journal doesn't mention yet. The edges that meet there are
// reported as their sources.
void Ext::ReportCorner(ZEOVertex& corner, const ZEOBody& result) {
  ZEOListPtrZEOGeometry edges;
  short dimension = 0;
  ZEOQDPolyOperBodyJournal::RetrieveBodyCellsForReporting(corner, result, edges, dimension);
  // The dimension stays 0 if no cells are found for the corner, and then nothing is reported.
  if (dimension > 0) ReportCreation(edges, &corner);
}

// Gives edges that were moved along the direction the orientations of the edges from which they come. Returns false if
// they come from others.
bool Ext::FollowStraight(const Chain& from, Chain& moved) const {
  // Edges are paired by position, so the numbers must agree. After a return of false, the
  // orientations are incomplete and the moved chain must not be used.
  if (moved.cells.Size() != from.cells.Size()) return false;
  const double tolerance = _Tolerance.LargeResolutionForLengthTest();
  const auto areInLine = [&](const ZEOVertex* first, const ZEOVertex* second) {
    ZEOMathPoint points[2];
    first->GetPoint(points[0]);
    second->GetPoint(points[1]);
    // The direction has length 1, so this norm is the distance between the points across the
    // direction. How far they are apart along it doesn't matter.
    return ((points[1] - points[0]) ^ *direction).Norm() <= tolerance;
  };
  moved.orientations.RemoveAll();
  for (int k = 1; k <= from.cells.Size(); ++k) {
    const auto &source = static_cast<const ZEOEdge&>(*from.cells[k]),
               &edge = static_cast<const ZEOEdge&>(*moved.cells[k]);
    const bool isAlike = areInLine(source.GetStartVertex(), edge.GetStartVertex()) &&
                         areInLine(source.GetEndVertex(), edge.GetEndVertex());
    // If the ends match crosswise, the moved edge runs against its source and gets the negated
    // orientation.
    if (!isAlike && !(areInLine(source.GetStartVertex(), edge.GetEndVertex()) &&
                      areInLine(source.GetEndVertex(), edge.GetStartVertex()))) {
      return false;
    }
    moved.orientations.Append(isAlike ? from.orientations[k] : -from.orientations[k]);
  }
  return true;
}

// Returns 1 if the fill lies on the side to which the direction points, -1 if it lies on the other one, and 0 if its
// ends differ.
int Ext::GetSense(const Patch& fill) const {
  int senses[2];
  const Chain sides[] = {fill.start.GetReversed(), fill.end};
  for (const int k : {0, 1}) {
    ZEOMathPoint ends[2];
    sides[k].GetVertex(0)->GetPoint(ends[0]);
    sides[k].GetVertex(sides[k].GetNbEdges())->GetPoint(ends[1]);
    // A side that is perpendicular to the direction counts as 1.
    senses[k] = (ends[1] - ends[0]) * *direction < 0 ? -1 : 1;
  }
  return senses[0] == senses[1] ? senses[0] : 0;
}

bool Ext::IsAlongDirection(const ZEOEdge& edge) const {
  ZEOMathPoint ends[2];
  edge.GetStartVertex()->GetPoint(ends[0]);
  edge.GetEndVertex()->GetPoint(ends[1]);
  const ZEOMathVector way = ends[1] - ends[0];
  // An edge that is longer than its chord is curved and doesn't qualify. The norm of the cross
  // product is the chord times the sine of the angle, so the tolerance applies to that sine, and
  // edges against the direction are accepted too.
  return edge.GetLength() <= way.Norm() + _Tolerance.ResolutionForLengthTest() &&
         (way ^ *direction).Norm() <= _Tolerance.LargeEpsgForAngleTest() * way.Norm();
}
