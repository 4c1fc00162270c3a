#pragma once

#include <algorithm>
#include <map>
#include <optional>
#include <vector>

#include "QDPolyBodyServices/ZEOQDPolyPointOnWire.h"
#include "ZEOPolyhedralMathematics/ZEOHTable.h"
#include "sweep/ZEOQDPolyDraftStripEngine.h"
#include "sweep/ZEOQDPolyValuesOnWires.h"

// Transfers values at vertices of wires to the offset of these wires. Each offset vertex gets the value at the points
// from which it was moved, interpolated between the vertices beside them. A `Value` has a list of vertices.
// `createBlend` takes two values, the share of the second one and the vertices of the new value, and may return
// nothing.
template <class Value, class Blend>
std::vector<Value> ZEOQDPolyMoveValues(const ZEOBody& wires, const std::vector<Value>& values,
                                       const std::vector<ZEOQDPolyDraftStripEngine::Filiation>& filiation,
                                       Blend createBlend) {
  std::vector<Value> moved;
  if (values.empty()) return moved;
  ZEOListPtrZEOVertex vertices;
  std::vector<const Value*> valueOf{nullptr};
  for (const Value& value : values) {
    for (ZEOVertex* vertex : value.vertices) {
      vertices.Append(vertex);
      valueOf.push_back(&value);
    }
  }
  const ZEOQDPolyValuesOnWires known(wires, vertices);
  for (const auto& [vertex, sources] : filiation) {
    std::vector<Value> found;
    for (const auto& source : sources) {
      const auto neighbours = source ? known.Find(*source) : std::nullopt;
      if (!neighbours) continue;
      const auto& [before, behind, share] = *neighbours;
      if (const auto blend = createBlend(*valueOf[before], *valueOf[behind], share, {vertex})) found.push_back(*blend);
    }
    if (found.empty()) continue;
    if (const auto mean = createBlend(found.front(), found.back(), 0.5, {vertex})) moved.push_back(*mean);
  }
  return moved;
}

// Returns, for each of these bodies, the values at vertices of its wires.
template <class Value>
std::vector<std::vector<Value>> ZEOQDPolyDistributeValues(const std::vector<ZEOBody*>& wires,
                                                          const std::vector<Value>& values) {
  ZEOMapOfPtrToInt partAt;
  for (std::size_t k = 0; k < wires.size(); ++k) {
    for (const ZEOCell* vertex : wires[k]->GetCells(0)) partAt.Insert(vertex, static_cast<int>(k) + 1);
  }
  std::vector<std::vector<Value>> parts(wires.size());
  for (const Value& value : values) {
    std::map<int, ZEOListPtrZEOVertex> verticesOf;
    for (ZEOVertex* vertex : value.vertices) {
      if (const int part = partAt.Get(vertex); part > 0) verticesOf[part].Append(vertex);
    }
    Value valueInPart = value;
    for (const auto& [part, vertices] : verticesOf) {
      valueInPart.vertices = vertices;
      parts[part - 1].push_back(valueInPart);
    }
  }
  return parts;
}

// Replaces the values at vertices by one that holds everywhere, if all are the same and no wire is without one.
template <class Value, class AreSame>
void ZEOQDPolyTakeCommonValue(const ZEOBody& wires, std::optional<Value>& everywhere, std::vector<Value>& values,
                              AreSame areSame) {
  ZEOSetOfPtr haveValues;
  for (const Value& value : values) {
    if (!areSame(value, everywhere ? *everywhere : values.front())) return;
    for (const ZEOVertex* vertex : value.vertices) haveValues.Insert(vertex);
  }
  const auto hasValue = [&](const ZEODomain* wire) {
    return std::ranges::any_of(wire->GetCells(0), [&](const ZEOCell* vertex) { return haveValues.Contains(vertex); });
  };
  if (values.empty() || (!everywhere && !std::ranges::all_of(wires.GetDomains(), hasValue))) return;
  everywhere = values.front();
  everywhere->vertices.RemoveAll();
  values.clear();
}
