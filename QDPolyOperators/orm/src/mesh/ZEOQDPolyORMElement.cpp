/*
 * Answers questions about a finite element, such as its bars, facets, neighbours and size, from
 * constant tables of shapes. The methods translate the ranks in these tables, which count from 1,
 * to positions in the element's own nodes. Neighbours aren't stored here but found through the
 * elements around the bars. The last part is for tetrahedra and depends on the order of the nodes
 * in their facets.
 */
#include "orm/ZEOQDPolyORMElement.h"

#include <algorithm>
#include <cmath>

#include "ZEOGeometricObjects/ZEOKVXOrmModel.h"
#include "orm/ZEOQDPolyORMUtilities.h"
#include "orm/src/OrmTraces.h"

// Tables for the kinds of elements. Nodes are given by rank from 1, bars and facets by number from 0.

namespace {

constexpr int MaxNbFacets = 6, MaxNbBars = 12;

using Pair = std::array<unsigned char, 2>;

struct Shape {
  int nbBars;
  int nbFacets;
  std::array<Pair, MaxNbBars> bars;                              // their nodes
  std::array<std::array<unsigned char, 4>, MaxNbFacets> facets;  // their nodes; 0 at the end of a triangle
  std::array<Pair, MaxNbBars> facetsOfBar;                       // the lower one first
  std::array<Pair, MaxNbFacets> barsOfFacet;                     // two bars that only this facet has together
};

constexpr Shape None = {};
// The nodes a, b, c of a facet are ordered so that (b - a) ^ (c - b) points out of an element with
// a positive signed volume. With nodes at the origin and at 1 on the x, y and z axes, facet 0 is
// 1, 3, 2 and gives -z, away from node 4. GetOutwardFacet needs this order.
constexpr Shape Tetrahedron = {6,
                               4,
                               {{{1, 2}, {2, 3}, {3, 1}, {1, 4}, {2, 4}, {3, 4}}},
                               {{{1, 3, 2}, {1, 2, 4}, {2, 3, 4}, {1, 4, 3}}},
                               {{{0, 1}, {0, 2}, {0, 3}, {1, 3}, {1, 2}, {2, 3}}},
                               {{{0, 1}, {0, 3}, {1, 4}, {2, 3}}}};
constexpr Shape Pyramid = {8,
                           5,
                           {{{1, 2}, {2, 3}, {3, 4}, {4, 1}, {1, 5}, {2, 5}, {3, 5}, {4, 5}}},
                           {{{1, 2, 3, 4}, {1, 2, 5}, {2, 3, 5}, {3, 4, 5}, {4, 1, 5}}},
                           {{{0, 1}, {0, 2}, {0, 3}, {0, 4}, {1, 4}, {1, 2}, {2, 3}, {3, 4}}},
                           {{{0, 1}, {0, 4}, {1, 5}, {2, 6}, {3, 7}}}};
constexpr Shape Pentahedron = {9,
                               5,
                               {{{1, 2}, {2, 3}, {3, 1}, {1, 4}, {2, 5}, {3, 6}, {4, 5}, {5, 6}, {6, 4}}},
                               {{{1, 2, 3}, {4, 5, 6}, {1, 2, 5, 4}, {2, 3, 6, 5}, {3, 1, 4, 6}}},
                               {{{0, 2}, {0, 3}, {0, 4}, {2, 4}, {2, 3}, {3, 4}, {1, 2}, {1, 3}, {1, 4}}},
                               {{{0, 1}, {6, 7}, {0, 6}, {1, 7}, {2, 8}}}};
constexpr Shape Hexahedron = {
    12,
    6,
    {{{1, 2}, {2, 3}, {3, 4}, {4, 1}, {1, 5}, {2, 6}, {3, 7}, {4, 8}, {5, 6}, {6, 7}, {7, 8}, {8, 5}}},
    {{{1, 2, 3, 4}, {5, 6, 7, 8}, {1, 2, 6, 5}, {2, 3, 7, 6}, {3, 4, 8, 7}, {4, 1, 5, 8}}},
    {{{0, 2}, {0, 3}, {0, 4}, {0, 5}, {2, 5}, {2, 3}, {3, 4}, {4, 5}, {1, 2}, {1, 3}, {1, 4}, {1, 5}}},
    {{{0, 1}, {8, 9}, {0, 5}, {1, 6}, {2, 7}, {3, 4}}}};
constexpr Shape Quadrangle = {4, 1, {{{1, 2}, {2, 3}, {3, 4}, {4, 1}}}, {{{1, 2, 3, 4}}}, {}, {}};
constexpr Shape Triangle = {3, 1, {{{1, 2}, {2, 3}, {3, 1}}}, {{{1, 2, 3}}}, {}, {}};

// The type's number is the index in the list. Type 4 and numbers out of range get the empty shape,
// whose counts of 0 make the range checks in the methods below refuse any bar or facet.
constexpr const Shape& GetShape(int type) {
  constexpr const Shape* shapes[] = {&Tetrahedron, &Pyramid, &Pentahedron, &Hexahedron, &None, &Quadrangle, &Triangle};
  return type >= 0 && type <= 6 ? *shapes[type] : None;
}

}  // namespace

int ZEOQDPolyORMElement::GetNbBars(int type) { return GetShape(type).nbBars; }
int ZEOQDPolyORMElement::GetNbFacets(int type) { return GetShape(type).nbFacets; }

std::span<const unsigned char, 2> ZEOQDPolyORMElement::GetRanksOfBar(int type, int bar) {
  return GetShape(type).bars[bar];
}

// Returns the position from 0, one less than the rank in the tables, or -1 if the element doesn't
// have the node.
int ZEOQDPolyORMElement::FindNode(const ZEOQDPolyORMVertex* node) const {
  const auto found = std::ranges::find(GetNodes(), node);
  return found != GetNodes().end() ? static_cast<int>(found - GetNodes().begin()) : -1;
}
int ZEOQDPolyORMElement::FindBar(const ZEOQDPolyORMEdge* bar) const {
  const auto found = std::ranges::find(GetBars(), bar);
  return found != GetBars().end() ? static_cast<int>(found - GetBars().begin()) : -1;
}

HRESULT ZEOQDPolyORMElement::GetBarNodes(int bar, ZEOQDPolyORMNode*& first, ZEOQDPolyORMNode*& second) const {
  first = second = nullptr;
  if (bar < 0 || bar >= GetNbBars()) return E_FAIL;
  first = GetNodes()[GetRanksOfBar(bar)[0] - 1];
  second = GetNodes()[GetRanksOfBar(bar)[1] - 1];
  return S_OK;
}

HRESULT ZEOQDPolyORMElement::GetFacetNodes(int facet, ZEOListPtrZEOQDPolyORMNode& nodes) const {
  nodes.RemoveAll();
  // A flat element is its own single facet, so the number given doesn't matter.
  if (GetDimension() == 2) facet = 0;
  if (facet < 0 || facet >= GetNbFacets()) return E_FAIL;
  for (const int rank : GetShape(_Type).facets[facet]) {
    if (rank > 0) nodes.Append(GetNodes()[rank - 1]);
  }
  return S_OK;
}

// ---------------------------------------------------------------------------------------------------------------------
// Facets

HRESULT ZEOQDPolyORMElement::GetFacetTag(int facet, int& tag) const {
  tag = 0;
  if (facet < 0 || facet >= GetNbFacets()) return E_FAIL;
  tag = GetFacetTag(facet);
  return tag != 0 ? S_OK : S_FALSE;
}

// Once a facet has a tag other than 0, it keeps it. A further call changes nothing, even with the
// same tag, and `tolerant` decides between S_FALSE and E_FAIL.
HRESULT ZEOQDPolyORMElement::SetFacetTag(int facet, int tag, bool tolerant) {
  if (facet < 0 || facet >= GetNbFacets()) return E_FAIL;
  if (GetFacetTag(facet) == 0) {
    FacetTags()[facet] = tag;
    return S_OK;
  }
  Trace() << (tolerant ? "WARNING" : "ERROR") << " : a facet is linked to more than one tag.\n";
  return tolerant ? S_FALSE : E_FAIL;
}

ZEOQDPolyORMElement* ZEOQDPolyORMElement::GetNeighbour(int facet) const {
  // For a flat element, the number means a bar, and the neighbour is the other one of the first
  // two elements around it. The comparison gives index 1 if this element comes first, otherwise 0.
  if (GetDimension() == 2) {
    if (facet < 0 || facet >= GetNbBars()) return nullptr;
    const auto around = GetBars()[facet]->GetElements();
    return around.size() < 2 ? nullptr : around[around[0] == this];
  }
  if (facet < 0 || facet >= GetNbFacets()) return nullptr;
  // An element that also has both bars is taken as the neighbour, since no other facet of this
  // element has the two together.
  const auto [first, second] = GetShape(_Type).barsOfFacet[facet];
  const auto others = GetBars()[second]->GetElements();
  for (ZEOQDPolyORMElement* element : GetBars()[first]->GetElements()) {
    if (element != this && std::ranges::find(others, element) != others.end()) return element;
  }
  return nullptr;
}

void ZEOQDPolyORMElement::GetNeighbours(ZEOColl<ZEOQDPolyORMElement*>& neighbours) const {
  neighbours.RemoveAll();
  const int count = GetDimension() == 2 ? GetNbBars() : GetNbFacets();
  // Null entries are kept for facets without a neighbour, so that the order of the list matches
  // the numbers of the facets.
  for (int facet = 0; facet < count; ++facet) neighbours.Append(GetNeighbour(facet));
}

HRESULT ZEOQDPolyORMElement::GetFacetsOfBar(const ZEOQDPolyORMEdge* bar, ZEORawCollint& facets) const {
  const int number = FindBar(bar);
  if (number < 0) return E_FAIL;
  if (GetDimension() == 2) return facets.Append(0);
  for (const int facet : GetShape(_Type).facetsOfBar[number]) facets.Append(facet);
  return S_OK;
}

// ---------------------------------------------------------------------------------------------------------------------
// Size

double ZEOQDPolyORMElement::ComputeTetrahedronVolume(const ZEOMathPoint& a, const ZEOMathPoint& b,
                                                     const ZEOMathPoint& c, const ZEOMathPoint& d) {
  return std::abs((b - a) * ((c - a) ^ (d - a))) / 6.0;
}

double ZEOQDPolyORMElement::GetMeasure() const {
  // Eight is enough for a hexahedron. The span passed on covers just the nodes that exist, as the
  // other entries aren't set.
  std::array<const ZEOMathPoint*, 8> places;
  std::ranges::transform(GetNodes(), places.begin(), [](const auto* node) { return &node->GetPosition(); });
  return ComputeMeasure(_Type, {places.data(), GetNodes().size()});
}

double ZEOQDPolyORMElement::ComputeMeasure(int type, std::span<const ZEOMathPoint* const> places) {
  const auto place = [&](int rank) -> const ZEOMathPoint& { return *places[rank - 1]; };
  switch (type) {
    case ZEOORMTriangle:
      return ZEOQDPolyORMTriangleArea(place(1), place(2), place(3));
    case ZEOORMQuadrangle:
      return ZEOQDPolyORMTriangleArea(place(1), place(2), place(3)) +
             ZEOQDPolyORMTriangleArea(place(1), place(3), place(4));
    case ZEOORMTetrahedron:
      return ComputeTetrahedronVolume(place(1), place(2), place(3), place(4));
    case ZEOORMPyramid:
      return ComputeTetrahedronVolume(place(5), place(1), place(2), place(3)) +
             ComputeTetrahedronVolume(place(5), place(1), place(4), place(3));
  }
  // Adds up the tetrahedra between the facets and the centre.
  ZEOMathPoint centre;
  // Pentahedra and hexahedra have no case of their own and get here. A unit cube has 6 facets with
  // 2 tetrahedra each of volume 1/12, which add up to 1.
  for (const ZEOMathPoint* each : places) centre = centre + 1.0 / places.size() * *each;
  double volume = 0.0;
  for (int facet = 0; facet < GetNbFacets(type); ++facet) {
    const auto& [a, b, c, d] = GetShape(type).facets[facet];
    volume += ComputeTetrahedronVolume(centre, place(a), place(b), place(c));
    // A facet with four nodes is split along its diagonal from a to c. For a triangle, d is 0.
    if (d > 0) volume += ComputeTetrahedronVolume(centre, place(a), place(d), place(c));
  }
  return volume;
}

// ---------------------------------------------------------------------------------------------------------------------
// Tetrahedra

std::array<int, 3> ZEOQDPolyORMElement::GetOutwardFacet(int facet, int sense) {
  const auto& [a, b, c, d] = Tetrahedron.facets[facet];
  // Swapping the last two nodes turns the facet round for elements with a negative signed volume.
  // Facet 0 gives 0, 2, 1 or, turned, 0, 1, 2.
  return sense > 0 ? std::array{a - 1, b - 1, c - 1} : std::array{a - 1, c - 1, b - 1};
}

// Positive if the fourth node lies on the side to which the cross product of the first three
// points. Unlike GetMeasure, this shows how the nodes are ordered. The element must have at least
// four nodes.
double ZEOQDPolyORMElement::GetSignedVolume() const {
  const auto place = [this](int node) -> const ZEOMathPoint& { return GetNodes()[node]->GetPosition(); };
  return (place(3) - place(0)) * ((place(1) - place(0)) ^ (place(2) - place(0))) / 6.0;
}

// For another type than a tetrahedron, `inside` is true despite E_FAIL, so the result must be
// checked first.
HRESULT ZEOQDPolyORMElement::IsPointInside(const ZEOMathPoint& point, bool& inside, double tolerance) const {
  inside = true;
  if (_Type != ZEOORMTetrahedron) return E_FAIL;
  for (int facet = 0; facet < 4 && inside; ++facet) {
    const auto [a, b, c] = GetOutwardFacet(facet);
    const ZEOMathPoint &pa = GetNodes()[a]->GetPosition(), &pb = GetNodes()[b]->GetPosition(),
                       &pc = GetNodes()[c]->GetPosition();
    const ZEOMathPoint middle = 1.0 / 3.0 * (pa + pb + pc);
    // The normal isn't scaled to length 1. The product is six times the volume between the facet
    // and the point, so `tolerance` is compared with a volume, not with a distance.
    inside = ((pb - pa) ^ (pc - pb)) * (middle - point) >= -tolerance;
  }
  return S_OK;
}

// Computes the volume in which the density, taken as linear, is above the iso-value. A frozen
// tetrahedron counts in full at any iso-value. Others count as empty from 1 upwards and as full
// from 0 downwards.
HRESULT ZEOQDPolyORMElement::ComputeVolumeAtIsoValue(double iso, double smallNumber, double& volume) const {
  volume = 0.0;
  if (_Type != ZEOORMTetrahedron || (!_IsFrozen && iso >= 1.0)) return S_OK;
  volume = GetMeasure();
  if (_IsFrozen || iso <= 0.0) return S_OK;

  int above[4], below[4], nbAbove = 0, nbBelow = 0;
  double density[4];
  for (int k = 0; k < 4; ++k) {
    density[k] = GetNodes()[k]->GetDensity();
    // A node right at the iso-value is moved by `smallNumber`, with a positive one to the lower
    // side.
    if (density[k] == iso) density[k] -= smallNumber;
    (density[k] > iso ? above[nbAbove++] : below[nbBelow++]) = k;
  }
  // Returns the share of the length from one node to the other at which the iso-value lies.
  const auto getPart = [&](int from, int to) { return (iso - density[from]) / (density[to] - density[from]); };
  // A corner that is cut off has the product of the shares along its three bars. With density 1 at
  // one node, 0 at the others and iso 0.5, this is 0.5 * 0.5 * 0.5 = 0.125. The opposite case,
  // with three nodes above, gives 1 - 0.125 = 0.875.
  const auto getCorner = [&](int node, const int* others) {
    return getPart(node, others[0]) * getPart(node, others[1]) * getPart(node, others[2]);
  };
  double part = nbAbove == 4 ? 1.0 : 0.0;
  if (nbAbove == 1) part = getCorner(above[0], below);
  if (nbAbove == 3) part = 1.0 - getCorner(below[0], above);
  if (nbAbove == 2) {
    // A wedge, as three tetrahedra.
    const double a1 = getPart(above[0], below[0]), a2 = getPart(above[0], below[1]);
    const double b1 = getPart(above[1], below[0]), b2 = getPart(above[1], below[1]);
    // With densities 1, 1, 0, 0 and iso 0.5, all four shares are 0.5, and the sum is 0.25 + 0.125
    // + 0.125 = 0.5, half of the tetrahedron.
    part = a1 * a2 + a1 * (1.0 - a2) * b2 + (1.0 - a1) * b1 * b2;
  }
  volume *= part;
  return std::isfinite(volume) ? S_OK : E_FAIL;
}
