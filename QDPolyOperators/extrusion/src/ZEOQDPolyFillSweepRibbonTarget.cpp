// How fills go on up to a target.

#include <numbers>
#include <unordered_map>

#include "QDPolyBodyServices/ZEOQDPolyOperBodyJournal.h"
#include "ZEOGeometricObjects/ZEOGeoFactory.h"
#include "ZEOGeometricObjects/ZEOKVXJournal.h"
#include "ZEOQDPolyFillSweepRibbonTopExt.h"
#include "sweep/ZEOQDPolyDraftStripEngine.h"
#include "sweep/ZEOQDPolySweepLengthComputer.h"

using Ext = ZEOQDPolyFillSweepRibbonTopExt;
using Chain = ZEOQDPolyEdgeChain;

// Fills go on straight along the direction, until they are past the target. Where no strip leads there, they stay as
// they are.
ZEOBody* Ext::ExtendToTarget(ZEOBody& result, Work& work) {
  int sense = 0;
  Chain border;
  for (const Patch& patch : _Patches) {
    if (patch.sweep > 0) continue;
    if (sense == 0) sense = GetSense(patch);
    const Chain opposite = patch.onOpposite.GetReversed();
    for (int k = 1; k <= opposite.GetNbEdges(); ++k) {
      if (!IsAlongDirection(static_cast<const ZEOEdge&>(*opposite.edges[k]))) border.Append(opposite.GetPart(k - 1, k));
    }
  }
  if (sense == 0 || border.GetNbEdges() == 0) return &result;
  ZEOBody* wires = MakeWire(border, work);
  if (!wires) return &result;
  ZEOMathPoint origin;
  border.GetVertex(0)->GetPoint(origin);
  const ZEOMathPlane plane(origin, *direction);
  ZEOQDPolySweepLengthComputer computer(*wires, *target, plane);
  ZEOQDPolySweepLengthComputer::Options wanted;
  wanted.draftAngle = sense > 0 ? std::numbers::pi : 0;
  wanted.stopLength = 10 * _Tolerance.CoarseResolutionForLengthTest();
  wanted.perVertexMode = true;
  if (computer.Run(wanted) != S_OK) return &result;
  std::unordered_map<const ZEOVertex*, double> lengths;
  for (const auto& [vertex, length, angle] : computer.GetResults()) lengths[vertex] = length;
  std::unordered_map<const ZEOCell*, int> ways;
  for (int k = 1; k <= border.GetNbEdges(); ++k) ways[border.edges[k]] = border.orientations[k];

  ZEOListPtrZEOCell cells;
  ZEORawCollint orientations;
  std::unordered_map<const ZEOCell*, Chain> replacements;
  for (const ZEODomain* domain : wires->GetDomains(1)) {
    const Chain edges = Chain::FromWire(static_cast<const ZEOWire&>(*domain), 1);
    ZEOBody* wire = MakeWire(edges, work);
    if (!wire) continue;
    ZEOQDPolyDraftStripEngine engine(_PolyFactory, *wire, plane, GetSoftwareConfiguration());
    engine.options.draftAngle = wanted.draftAngle;
    engine.options.offsetValue = wanted.stopLength;
    engine.options.smoothBisectorMode = true;
    bool isNeeded = false;
    for (int k = 0; k <= edges.GetNbEdges(); ++k) {
      ZEOVertex* vertex = edges.GetVertex(k);
      const auto found = lengths.find(vertex);
      if (found == lengths.end() || (k > 0 && vertex == edges.GetVertex(0))) continue;
      engine.options.localVertices.Append(vertex);
      engine.options.localOffsetValues.push_back(found->second);
      isNeeded = isNeeded || found->second > wanted.stopLength;
    }
    ZEOQDPolySideEdges sides;
    const ZEORef journal(new ZEOKVXJournalList(GetSoftwareConfiguration()));
    if (!isNeeded || engine.ComputeStrip(journal.Get(), &sides) < 0) continue;
    Chain inner = Chain::FromWire(static_cast<const ZEOWire&>(*wire->GetDomains(1)[1]), 1), outer, ends[2];
    short side = 0;
    engine.GetBoundaryEdgesFromInputWire(outer.edges, nullptr, &side);
    engine.GetBoundaryEdgesFromOffsetWire(outer.edges);
    if (!FollowStraight(inner, outer)) continue;
    const int count = inner.GetNbEdges(), way = inner.orientations[1] == ways[inner.edges[1]] ? 1 : -1;
    if (way < 0) {
      inner = inner.GetReversed();
      outer = outer.GetReversed();
    }
    for (int k = 1; k <= sides.edges.Size(); ++k) {
      const int end = sides.sides[k] * way < 0 ? 0 : 1;
      const int nbBefore = ends[end].GetNbEdges();
      const ZEOVertex* from = nbBefore > 0 ? ends[end].GetVertex(nbBefore) : inner.GetVertex(end * count);
      ends[end].Append({{sides.edges[k]}, {sides.edges[k]->GetStartVertex() == from ? 1 : -1}});
    }
    for (int k = 1; k <= count; ++k) {
      Chain& replacement = replacements[inner.edges[k]];
      if (k == 1) replacement.Append(ends[0]);
      replacement.Append(outer.GetPart(k - 1, k));
      if (k == count) replacement.Append(ends[1].GetReversed());
    }
    if (GetWorkingJournal()) {
      for (ZEOVertex* end : {inner.GetVertex(0), inner.GetVertex(count)}) ReportCorner(*end, result);
      GetWorkingJournal()->InsertCopy(*journal);
    }
    const ZEOBody* strip = work.made.Add(engine.TakeStrip());
    for (const ZEODomain* shell : strip->GetDomains(2)) {
      for (int k = 1; k <= shell->GetNbCells(); ++k) {
        short orientation = 0;
        cells.Append(shell->GetCell(k, &orientation));
        orientations.Append(orientation * side * way);
      }
    }
  }
  if (cells.Size() == 0) return &result;
  for (const ZEODomain* domain : result.GetDomains()) {
    for (int k = 1; k <= domain->GetNbCells(); ++k) {
      short orientation = 0;
      cells.Append(domain->GetCell(k, &orientation));
      orientations.Append(orientation);
    }
  }
  ZEOBody* extended = work.made.Add(_ToolKit.CreateBodyFromListOfCells(cells, &orientations));
  if (!extended) return &result;
  for (Patch& patch : _Patches) {
    const Chain opposite = patch.onOpposite.GetReversed();
    Chain replaced;
    for (int k = 1; k <= opposite.GetNbEdges(); ++k) {
      const auto found = replacements.find(opposite.edges[k]);
      replaced.Append(found != replacements.end() ? found->second : opposite.GetPart(k - 1, k));
    }
    patch.onOpposite = replaced.GetReversed();
  }
  return extended;
}

// The strip's sides come from vertices that no item names yet: the edges that meet there speak for them.
void Ext::ReportCorner(ZEOVertex& corner, const ZEOBody& result) {
  ZEOListPtrZEOGeometry edges;
  short dimension = 0;
  ZEOQDPolyOperBodyJournal::RetrieveBodyCellsForReporting(corner, result, edges, dimension);
  if (dimension > 0) GetWorkingJournal()->ReportCreation(edges, &corner);
}

// Orients edges that were moved along the direction like those from which they come. No when they are others.
bool Ext::FollowStraight(const Chain& from, Chain& moved) const {
  if (moved.edges.Size() != from.edges.Size()) return false;
  const double tolerance = _Tolerance.LargeResolutionForLengthTest();
  const auto areInLine = [&](const ZEOVertex* first, const ZEOVertex* second) {
    ZEOMathPoint points[2];
    first->GetPoint(points[0]);
    second->GetPoint(points[1]);
    return ((points[1] - points[0]) ^ *direction).Norm() <= tolerance;
  };
  moved.orientations.RemoveAll();
  for (int k = 1; k <= from.edges.Size(); ++k) {
    const auto &source = static_cast<const ZEOEdge&>(*from.edges[k]),
               &edge = static_cast<const ZEOEdge&>(*moved.edges[k]);
    const bool isAlike = areInLine(source.GetStartVertex(), edge.GetStartVertex()) &&
                         areInLine(source.GetEndVertex(), edge.GetEndVertex());
    if (!isAlike && !(areInLine(source.GetStartVertex(), edge.GetEndVertex()) &&
                      areInLine(source.GetEndVertex(), edge.GetStartVertex()))) {
      return false;
    }
    moved.orientations.Append(isAlike ? from.orientations[k] : -from.orientations[k]);
  }
  return true;
}

// 1 when the fill lies on the side to which the direction points, -1 on the other one, 0 where its ends disagree.
int Ext::GetSense(const Patch& fill) const {
  int senses[2];
  const Chain sides[] = {fill.start.GetReversed(), fill.end};
  for (const int k : {0, 1}) {
    ZEOMathPoint ends[2];
    sides[k].GetVertex(0)->GetPoint(ends[0]);
    sides[k].GetVertex(sides[k].GetNbEdges())->GetPoint(ends[1]);
    senses[k] = (ends[1] - ends[0]) * *direction < 0 ? -1 : 1;
  }
  return senses[0] == senses[1] ? senses[0] : 0;
}

bool Ext::IsAlongDirection(const ZEOEdge& edge) const {
  ZEOMathPoint ends[2];
  edge.GetStartVertex()->GetPoint(ends[0]);
  edge.GetEndVertex()->GetPoint(ends[1]);
  const ZEOMathVector way = ends[1] - ends[0];
  return edge.GetLength() <= way.Norm() + _Tolerance.ResolutionForLengthTest() &&
         (way ^ *direction).Norm() <= _Tolerance.LargeEpsgForAngleTest() * way.Norm();
}
