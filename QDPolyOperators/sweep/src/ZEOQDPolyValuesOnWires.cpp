/*
 * Finds, for a point on a wire, the two nearest vertices of a given list along that wire, and how
 * far the point lies between them. The constructor stores the places and ranks of the listed
 * vertices by wire; Find searches them. Wires without listed vertices aren't stored and give no
 * result.
 */
#include "sweep/ZEOQDPolyValuesOnWires.h"

#include <algorithm>

#include "QDPolyBodyServices/ZEOQDPolyPointOnWire.h"

ZEOQDPolyValuesOnWires::ZEOQDPolyValuesOnWires(const ZEOBody& wireBody, const ZEOListPtrZEOVertex& vertices) {
  std::unordered_map<const ZEOVertex*, int> rankOf;
  for (int rank = 1; rank <= vertices.Size(); ++rank) rankOf[vertices[rank]] = rank;
  for (const ZEODomain* domain : wireBody.GetDomains(1)) {
    const auto* wire = ZEOKVXCast<ZEOWire>(domain);
    if (!wire) continue;
    Wire known{ZEOQDPolyWireLayout(*wire), {}};
    const std::vector<double>& places = known.layout.GetVertexPlaces();
    // An open wire has one vertex more than edges.
    const int nbVertices = wire->GetNbEdges() + (wire->IsClosed() ? 0 : 1);
    for (int k = 0; k < nbVertices; ++k) {
      const auto found = rankOf.find(wire->GetVertex(k));
      if (found != rankOf.end()) known.places.push_back({places[k], found->second});
    }
    if (!known.places.empty()) _Wires.emplace(wire, std::move(known));
  }
}

std::optional<ZEOQDPolyValuesOnWires::Neighbours> ZEOQDPolyValuesOnWires::Find(
    const ZEOQDPolyPointOnWire& point) const {
  const auto found = _Wires.find(&point.GetWire());
  double place = 0;
  if (found == _Wires.end() || !found->second.layout.Locate(point.GetCellPoint(), place)) return std::nullopt;
  const auto& [layout, places] = found->second;
  // Searches for the first place strictly beyond, so a vertex exactly at the point ends up in
  // before.
  auto behind = std::ranges::upper_bound(places, place, {}, [](const auto& known) { return known.first; });
  const bool isClosed = layout.IsClosed();
  if (!isClosed && behind == places.begin()) return Neighbours{behind->second, behind->second, 0};
  const auto before = behind == places.begin() ? places.end() - 1 : behind - 1;
  if (before->first == place || (!isClosed && behind == places.end()))
    return Neighbours{before->second, before->second, 0};

  // On a closed wire, the first position follows the last one.
  if (behind == places.end()) behind = places.begin();
  // On a closed wire of length 10 with vertices at 8 and 2, a point at 9 has gone 1 of 4, so the
  // share is 0.25.
  const auto getWay = [&](double from, double to) { return to > from ? to - from : to - from + layout.GetLength(); };
  if (before == behind) return Neighbours{before->second, before->second, 0};
  return Neighbours{before->second, behind->second,
                    getWay(before->first, place) / getWay(before->first, behind->first)};
}
