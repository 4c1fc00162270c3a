/*
 * Computes the iso-nodes of bars that have elements and moves them towards the origin cells of the
 * bar, found by its own tags or by those of the facets around it. A test passed along with the
 * move accepts a place at the reference position, inside an element around the bar, or in the
 * empty space next to the bar outside the model. Bars without an origin cell, or whose iso-node
 * isn't inside them, are left as they are. Two separate checks just trace what they find: very
 * short bars, and border nodes that lie off the origin body.
 */
#include <algorithm>
#include <limits>

#include "ZEOMathematics/ZEOTolerance.h"
#include "ZEOPolyhedralObjects/ZEOPolyBody.h"
#include "ZEOQDModelInterfaces/ZEOTopology.h"
#include "ZEOQDOperatorsInterfaces/ZEOExactDistances.h"
#include "ZEOQDPolyORMIsoSurfaceTopExt.h"
#include "orm/src/OrmTraces.h"

// Moves iso-nodes onto the origin body, as far as the elements around their bars allow.

namespace {

constexpr int MostElementsToCheck = 1000000;

// A facet on the border of the model that contains a certain bar.
struct BorderFacet {
  std::array<ZEOMathPoint, 3> corners;  // counter-clockwise seen from outside
  int opposite;                         // the corner that isn't an end of the bar

  // The normal isn't scaled to unit length: its length is twice the area of the facet. It points
  // outwards because of the order of the corners.
  ZEOMathVector GetNormal() const { return (corners[1] - corners[0]) ^ (corners[2] - corners[1]); }
  const ZEOMathPoint& GetOpposite() const { return corners[opposite]; }
};

std::vector<BorderFacet> GetBorderFacets(const ZEOQDPolyORMEdge& edge) {
  std::vector<BorderFacet> border;
  ZEORawCollint facets;
  for (const ZEOQDPolyORMElement* element : edge.GetElements()) {
    facets.RemoveAll();
    element->GetFacetsOfBar(&edge, facets);
    for (const int facet : facets) {
      if (element->GetNeighbour(facet)) continue;
      const std::array<int, 3> nodes = element->GetOutwardFacet(facet);
      BorderFacet& added = border.emplace_back();
      for (int k = 0; k < 3; ++k) {
        const ZEOQDPolyORMNode* node = element->GetNodes()[nodes[k]];
        added.corners[k] = node->GetPosition();
        if (!edge.HasNode(node)) added.opposite = k;
      }
    }
  }
  return border;
}

// Returns whether the point lies in the wedge between the two border facets of a bar.
bool IsInWedge(const std::vector<BorderFacet>& border, const ZEOMathPoint& point, double margin) {
  const BorderFacet& second = border[1];
  // The wedge is the empty space outside the model. At a convex bar it is what lies beyond either
  // plane, at a concave one what lies beyond both. The bar is concave if the free corner of the
  // second facet lies on the outer side of the first: for a floor with normal (0, 0, 1) and a wall
  // that rises to (0, 0, 2) from a bar end at the origin, the product is 2 and so positive.
  const bool isConcave =
      border[0].GetNormal() * (second.GetOpposite() - second.corners[(second.opposite + 1) % 3]) > 0.0;
  // Positive values lie on the inner side of the facet. They are distances times twice its area,
  // so the margin isn't a length here.
  const auto getDistance = [&](const BorderFacet& facet) { return (facet.GetOpposite() - point) * facet.GetNormal(); };
  if (isConcave) return std::ranges::all_of(border, [&](const auto& facet) { return getDistance(facet) <= margin; });
  return std::ranges::any_of(border, [&](const auto& facet) { return getDistance(facet) < margin; });
}

}  // namespace

HRESULT ZEOQDPolyORMIsoSurfaceTopExt::ConvergeIsoNodes() {
  for (ZEOQDPolyORMEdge* edge : _Mesh->GetEdges()) {
    if (!edge->GetElements().empty() && ConvergeIsoNodeOfEdge(*edge) < 0) return E_FAIL;
  }
  return S_OK;
}

HRESULT ZEOQDPolyORMIsoSurfaceTopExt::ConvergeIsoNodeOfEdge(ZEOQDPolyORMEdge& edge) {
  ZEOQDPolyORMIsoNode* isoNode;
  const HRESULT code = edge.ComputeIsoNode(options.iso, _Mesh->GetMemory(), isoNode);
  if (code != S_OK) return code;
  if (!isoNode || isoNode->GetLocationOnEdge() != ZEOQDPolyORMIsoNode::Inside) return S_OK;
  ZEOListPtrZEOCell cells;
  if (CollectOriginCells(edge, cells) < 0) return E_FAIL;
  if (cells.Size() == 0) return S_OK;
  return ConvergeIsoNodesOfEdge(edge, {isoNode}, cells, "tetras", [&](const ZEOQDPolyORMIsoNode& moved) {
    // A place at the reference position passes without the search, so rounding in the element test
    // can't refuse an iso-node that has hardly moved.
    const ZEOMathPoint& place = moved.GetPosition();
    return place.SquareDistanceTo(moved.GetReferencePosition()) <= _Tolerance.SquareEpsgForLengthTest() ||
           IsWithinElements(edge, place);
  });
}

// Collects the cells of the bar itself or, if it has none, those of the facets around it.
HRESULT ZEOQDPolyORMIsoSurfaceTopExt::CollectOriginCells(const ZEOQDPolyORMEdge& edge, ZEOListPtrZEOCell& cells) const {
  ZEOCell* cell = nullptr;
  for (const int tag : edge.GetTags()) {
    if (_Mesh->GetCellOfTag(tag, cell) == S_OK) {
      cells.AppendOnce(cell);
    } else {
      Trace() << "WARNING : impossible to get the originCell linked to the tag : " << tag << "\n";
    }
  }
  // The tags decide, not the cells found: a bar whose tags all lack a cell returns an empty list
  // and isn't converged. A missing cell is tolerated above, but for a facet it is a failure.
  if (!edge.GetTags().empty()) return S_OK;
  ZEORawCollint facets;
  for (const ZEOQDPolyORMElement* element : edge.GetElements()) {
    facets.RemoveAll();
    element->GetFacetsOfBar(&edge, facets);
    for (const int facet : facets) {
      const int tag = element->GetFacetTag(facet);
      if (tag == 0) continue;
      if (_Mesh->GetCellOfTag(tag, cell) != S_OK) {
        Trace() << "ERROR : impossible to get the originCell of an edge\n";
        return E_FAIL;
      }
      cells.AppendOnce(cell);
    }
  }
  return S_OK;
}

bool ZEOQDPolyORMIsoSurfaceTopExt::IsWithinElements(const ZEOQDPolyORMEdge& edge, const ZEOMathPoint& point) const {
  const double margin = _Tolerance.EpsgForRelativeTest();
  const std::vector<BorderFacet> border = GetBorderFacets(edge);
  // Beyond the border there is no element to test against, so the wedge is tested instead.
  // IsInWedge reads two facets, hence the condition; with another number, the elements alone
  // decide.
  if (border.size() == 2 && IsInWedge(border, point, margin)) return true;
  if (border.size() != 0 && border.size() != 2) {
    Trace() << "WARNING non-manifold edge on the border of the OrmModel. Not implemented yet for the checks of "
               "convergence.\n";
  }
  return std::ranges::any_of(edge.GetElements(), [&](const ZEOQDPolyORMElement* element) {
    bool isInside = false;
    return element->IsPointInside(point, isInside, margin) == S_OK && isInside;
  });
}

// ---------------------------------------------------------------------------------------------------------------------
// Checks while debugging

void ZEOQDPolyORMIsoSurfaceTopExt::CheckElementsValidities() const {
  Trace() << "DEBUG: we are in checkElementsValidities\n";
  const auto& elements = _Mesh->GetElements();
  if (std::ssize(elements) > MostElementsToCheck) {
    Trace() << "DEBUG: Too many elements to check if the elements are valid. Nb elements="
            << static_cast<int>(elements.size()) << "\n";
    return;
  }
  double shortest = std::numeric_limits<double>::max();
  ZEOMathPoint first, second;
  for (const ZEOQDPolyORMElement* element : elements) {
    for (const ZEOQDPolyORMEdge* edge : element->GetBars()) {
      const ZEOMathPoint &a = edge->GetNode(1)->GetReferencePosition(), &b = edge->GetNode(2)->GetReferencePosition();
      // Squared lengths are compared and traced, so a shortest bar of 0.1 appears as 0.01. A bar
      // is visited once for each element that has it, and one short bar can give several warnings.
      const double square = a.SquareDistanceTo(b);
      if (square < _Tolerance.SquareResolutionForLengthTest()) {
        Trace() << "WARNING: element " << element->GetId() << " has at least one bar below the resolution.\n";
      }
      if (square >= shortest) continue;
      shortest = square;
      first = a;
      second = b;
    }
  }
  Trace() << "Min square bar length = " << shortest << "\n  Pos1=" << first << " | Pos2=" << second << "\n";
}

// Measures the distance to a cell of the origin body, and to the faces that are merged with it.
ZEORef<ZEOIPQDDistancePointBody> ZEOQDPolyORMIsoSurfaceTopExt::MakeDistanceToGroupOf(ZEOCell& cell) const {
  ZEOListPtrZEOCell cells = {&cell};
  int group = 0;
  ZEOListPtrZEOGeometry merged;
  // Without the merged faces, a node that lies on one of them would be reported as too far away.
  if (_Mesh->GetGroupOfFace(ZEOKVXCast<ZEOFace>(&cell), group, false) == S_OK) _Mesh->GetFacesOfGroup(group, merged);
  for (ZEOGeometry* face : merged) cells.AppendOnce(static_cast<ZEOCell*>(face));
  ZEOTopData topData(GetSoftwareConfiguration());
  return ZEORef(ZEOPQDCreateDistancePointBody(cells, &topData));
}

void ZEOQDPolyORMIsoSurfaceTopExt::CheckBorderNodesOnOrigin() const {
  const auto& elements = _Mesh->GetElements();
  if (std::ssize(elements) > MostElementsToCheck) {
    Trace() << "DEBUG: too many elements to check if the border nodes are on the origin or not. Nb elements="
            << static_cast<int>(elements.size()) << "\n";
    return;
  }
  const ZEORef<ZEOPolyBody> nodes(ZEOPolyBody::NewNative(0)), places(ZEOPolyBody::NewNative(0));
  std::map<int, ZEORef<ZEOIPQDDistancePointBody>> distanceOfTag;
  ZEOSetOfPtr visited;
  for (const ZEOQDPolyORMElement* element : elements) {
    for (int facet = 0; facet < 4 && element->GetType() == ZEOORMTetrahedron; ++facet) {
      const int tag = element->GetFacetTag(facet);
      ZEOCell* cell = nullptr;
      if (tag == 0 || _Mesh->GetCellOfTag(tag, cell) != S_OK) continue;
      // Kept by tag, so that further facets with the same tag reuse it. A null result stays null
      // in the map and is tried again at the next such facet.
      ZEORef<ZEOIPQDDistancePointBody>& distance = distanceOfTag[tag];
      if (!distance) distance = MakeDistanceToGroupOf(*cell);
      for (const int k : element->GetOutwardFacet(facet)) {
        const ZEOQDPolyORMNode* node = element->GetNodes()[k];
        // The null test comes first, so the node isn't marked as visited and can still be measured
        // for another facet. Once marked, a node on several tagged facets is measured against the
        // first group only.
        if (!distance || visited.Insert(node) != S_OK) continue;
        distance->SetPoint(node->GetPosition());
        ZEOMathPoint place;
        if (distance->Run() != 0) continue;
        distance->GetNearestPoint(place);
        if (place.SquareDistanceTo(node->GetPosition()) <= _Tolerance.SquareResolutionForLengthTest()) continue;
        Poly::MakeVertex(nodes.Get(), node->GetPosition());
        Poly::MakeVertex(places.Get(), place);
      }
    }
  }
  if (nodes->GetNbVertices() == 0) return;
  Trace() << "\nWARNING: " << nodes->GetNbVertices() << " nodes too far away from the OriginBody !\n\n";
  SaveCapture("visu_NodeTooFarAway.poly", nodes.Get());
  SaveCapture("visu_NodeTooFarAwayAndProjected.poly", places.Get());
}
