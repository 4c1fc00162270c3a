/*
 * Cuts each triangle of a surface mesh at the iso-values and collects the pieces, with their
 * areas, as triangles of a new mesh. For each element, Run lists the points on its border, selects
 * those of each area it touches and divides the resulting polygon into triangles. Mesh vertices
 * get their numbers when a triangle first uses them, and neighbours share them through these
 * numbers. Run therefore has to come before MakeMesh and before the questions about mesh vertices.
 */
#include "ZEOQDPolyORMIsoLineMesher.h"

#include <algorithm>
#include <limits>

#include "orm/ZEOQDPolyORMUtilities.h"
#include "orm/src/OrmTraces.h"

HRESULT ZEOQDPolyORMIsoLineMesher::Run() {
  _Triangles.reserve(_Mesh.GetElements().size());
  // One more than the number of nodes, because position 0 is a filler that keeps 0 free to mean
  // "no vertex". Iso-nodes can make the list grow further.
  _Positions.reserve(_NumberOfNode.size() + 1);
  for (const ZEOQDPolyORMElement* element : _Mesh.GetElements()) {
    if (element->GetType() != ZEOORMTriangle) {
      Trace() << "ERROR : still one non-triangle element when generating the result. Should not happen.\n";
      return E_FAIL;
    }
    if (TriangulateByIsoValues(*element) < 0) {
      Trace() << "ERROR while genretating the triangles of an element\n";
      return E_FAIL;
    }
  }
  return S_OK;
}

ZEORef<ZEOPolyCompactMeshConst> ZEOQDPolyORMIsoLineMesher::MakeMesh() {
  // Only the positions are given away. The triangles and the vertex numbers stay, so GetTriangles
  // and GetMeshVertex still answer afterwards.
  return ZEOQDPolyORMMakeMesh(std::move(_Positions), _Triangles);
}

std::vector<int> ZEOQDPolyORMIsoLineMesher::GetMeshVerticesOf(ZEOQDPolyORMEdge& edge) const {
  std::vector<int> vertices = {GetMeshVertex(edge.GetNode(1))};
  ZEOColl<ZEOQDPolyORMIsoNode*> isoNodes;
  edge.ComputeIsoNodes(_IsoValues, _Mesh.GetMemory(), isoNodes, false);
  for (const ZEOQDPolyORMIsoNode* isoNode : isoNodes) {
    // An iso-node has no number if no triangle used it, for example on a bar between frozen
    // triangles or at the end of a bar, where the node itself stands for it.
    if (const int vertex = GetMeshVertex(isoNode)) vertices.push_back(vertex);
  }
  vertices.push_back(GetMeshVertex(edge.GetNode(2)));
  return vertices;
}

// Lists each corner, followed by the iso-nodes inside the bar that begins there.
HRESULT ZEOQDPolyORMIsoLineMesher::GetBoundaryVertices(const ZEOQDPolyORMElement& element, Polygon& border) const {
  ZEOColl<ZEOQDPolyORMIsoNode*> isoNodes;
  for (int side = 0; side < 3; ++side) {
    // A corner lies on the side that begins there and on the one before it: the bits are 5, 3 and
    // 6 for the corners 0, 1 and 2. Two neighbouring corners thus share exactly one bit.
    border.push_back({element.GetNodes()[side], 1 << side | 1 << (side + 2) % 3, 0});
    ZEOQDPolyORMEdge& edge = *element.GetBars()[side];
    isoNodes.RemoveAll();
    if (edge.ComputeIsoNodes(_IsoValues, _Mesh.GetMemory(), isoNodes, element.IsBarReversed(side)) < 0) return E_FAIL;
    // A bar with only frozen triangles stays whole. If one neighbour isn't frozen, the frozen
    // triangle must take the iso-nodes too, or the two sides of the bar would have different
    // vertices.
    if (std::ranges::all_of(edge.GetElements(), &ZEOQDPolyORMElement::IsFrozen)) continue;
    for (const ZEOQDPolyORMIsoNode* isoNode : isoNodes) {
      const bool isInside = isoNode->GetLocationOnEdge() == ZEOQDPolyORMIsoNode::Inside;
      if (isInside) border.push_back({isoNode, 1 << side, isoNode->GetId()});
    }
  }
  return S_OK;
}

bool ZEOQDPolyORMIsoLineMesher::IsInArea(const Point& point, int area) const {
  // Iso-value r separates area r from area r + 1, so its iso-nodes belong to both.
  if (point.rank > 0) return point.rank == area || point.rank == area - 1;
  const double density = static_cast<const ZEOQDPolyORMNode*>(point.vertex)->GetDensity();
  // The first area has no lower limit and the last no upper one; these tests also keep the index
  // within the list. A node equal to an iso-value is in both areas.
  return (area == 1 || density >= _IsoValues[area - 1]) &&
         (area == _IsoValues.Size() + 1 || density <= _IsoValues[area]);
}

HRESULT ZEOQDPolyORMIsoLineMesher::TriangulateByIsoValues(const ZEOQDPolyORMElement& element) {
  Polygon border;
  if (GetBoundaryVertices(element, border) < 0) return E_FAIL;
  // Frozen comes before the lack of iso-values, so a frozen triangle gets FrozenArea in either
  // case.
  if (element.IsFrozen() || _IsoValues.Size() == 0) {
    AddPolygon(std::move(border), element.IsFrozen() ? FrozenArea : 0, element);
    return S_OK;
  }
  // The areas that the triangle can touch.
  const auto getDensity = [](const ZEOQDPolyORMNode* node) { return node->GetDensity(); };
  const auto [lowest, highest] = std::ranges::minmax_element(element.GetNodes(), {}, getDensity);
  const double low = getDensity(*lowest), high = getDensity(*highest);
  const auto begin = _IsoValues.begin(), end = _IsoValues.end();
  // One more than the number of iso-values below the lowest density. With the values 0.3 and 0.6,
  // a triangle from 0.2 to 0.7 has first = 1 and last = 3, and one from 0.4 to 0.6 has 2 for both
  // and stays whole.
  const int first = static_cast<int>(std::lower_bound(begin, end, low) - begin) + 1;
  // A triangle that lies entirely on an iso-value fits the areas on both sides, so its
  // surroundings decide.
  if (low == high && first <= _IsoValues.Size() && _IsoValues[first] == low) {
    AddPolygon(std::move(border), GetAreaOfPlateau(element, first), element);
    return S_OK;
  }
  const int last = static_cast<int>(std::lower_bound(begin, end, high) - begin) + 1;
  if (first == last) {
    AddPolygon(std::move(border), first, element);
    return S_OK;
  }
  for (int area = first; area <= last; ++area) {
    Polygon polygon;
    std::ranges::copy_if(border, std::back_inserter(polygon),
                         [&](const Point& point) { return IsInArea(point, area); });
    // An area that touches the triangle only in a corner or along a bar yields one or two points
    // and no part.
    if (polygon.size() > 2) AddPolygon(std::move(polygon), area, element);
  }
  return S_OK;
}

// The triangle belongs to the area below the iso-value if some density around it is lower, otherwise to the area above.
// All connected triangles with this density get the same area.
int ZEOQDPolyORMIsoLineMesher::GetAreaOfPlateau(const ZEOQDPolyORMElement& element, int rank) {
  int area = 0;
  if (_AreaOfPlateau.Locate(&element, area)) return area;
  const double iso = _IsoValues[rank];
  bool isAboveOthers = false, isBelowOthers = false;
  std::vector<const ZEOQDPolyORMElement*> plateau = {&element};
  // The 0 marks the element as visited, so that the search doesn't add it again; the real area
  // replaces it at the end.
  _AreaOfPlateau.Set(&element, 0);
  // Counts by index, since the list grows during the loop.
  for (std::size_t i = 0; i < plateau.size(); ++i) {
    for (const ZEOQDPolyORMEdge* edge : plateau[i]->GetBars()) {
      for (const ZEOQDPolyORMElement* next : edge->GetElements()) {
        // A neighbour shares the two nodes of the bar, which both have the iso-value, so at most
        // one node of a triangle can differ.
        const auto other =
            std::ranges::find_if(next->GetNodes(), [&](auto* node) { return node->GetDensity() != iso; });
        if (other != next->GetNodes().end()) {
          ((*other)->GetDensity() < iso ? isAboveOthers : isBelowOthers) = true;
        } else if (_AreaOfPlateau.Insert(next, 0) == S_OK) {
          plateau.push_back(next);
        }
      }
    }
  }
  if (!isAboveOthers && !isBelowOthers) {
    Trace() << "FAILED to find a density different than " << iso
            << " around a triangle entirely at this isoValue\n   Impossible to determined its area\n";
  }
  // For rank 1, a lower density nearby gives area 1, even if there are higher ones too. Otherwise
  // it's area 2, also when no different density was found.
  area = isAboveOthers ? rank : rank + 1;
  for (const ZEOQDPolyORMElement* member : plateau) _AreaOfPlateau.Set(member, area);
  return area;
}

// Divides a polygon by repeatedly cutting off the corner with the shortest diagonal. Three points on one side of the
// triangle don't form a part.
void ZEOQDPolyORMIsoLineMesher::AddPolygon(Polygon&& polygon, int area, const ZEOQDPolyORMElement& element) {
  // All triangles of a shell have to face one way.
  if (element.GetSense() < 0) std::ranges::reverse(polygon);
  const auto add = [&](const Point& a, const Point& b, const Point& c) {
    _Triangles.push_back(
        {{GetOrCreateMeshVertex(a.vertex), GetOrCreateMeshVertex(b.vertex), GetOrCreateMeshVertex(c.vertex)},
         area,
         &element});
  };
  while (polygon.size() > 3) {
    const std::size_t count = polygon.size();
    std::size_t best = 0;
    double shortest = std::numeric_limits<double>::max();
    for (std::size_t k = 0; k < count; ++k) {
      const Point &before = polygon[(k + count - 1) % count], &after = polygon[(k + 1) % count];
      // The remaining points mustn't lie on one side either.
      int sidesOfOthers = -1;
      // Starts from -1, which has all bits set, so that what remains are the sides common to all
      // other points.
      for (std::size_t other = 0; other < count; ++other) sidesOfOthers &= other == k ? -1 : polygon[other].sides;
      // With corners A, B, C and a point P between A and B, P can't be cut off, as A, P and B are
      // in line. Nor can C, as it would leave just these three. A and B remain as candidates.
      if ((before.sides & polygon[k].sides & after.sides) != 0 || sidesOfOthers != 0) continue;
      const double length = before.vertex->GetPosition().SquareDistanceTo(after.vertex->GetPosition());
      if (length >= shortest) continue;
      best = k;
      shortest = length;
    }
    add(polygon[(best + count - 1) % count], polygon[best], polygon[(best + 1) % count]);
    polygon.erase(polygon.begin() + best);
  }
  add(polygon[0], polygon[1], polygon[2]);
}

int ZEOQDPolyORMIsoLineMesher::GetOrCreateMeshVertex(const ZEOQDPolyORMVertex* vertex) {
  // Looking up first makes triangles with a common vertex share its number, which keeps the new
  // mesh connected.
  if (const int known = GetMeshVertex(vertex)) return known;
  const int number = static_cast<int>(_Positions.size());
  _Positions.push_back(vertex->GetPosition());
  if (vertex->IsIsoNode()) {
    _NumberOfIsoNode.Insert(vertex, number);
  } else {
    _NumberOfNode[GetPosition(vertex)] = number;
  }
  return number;
}
