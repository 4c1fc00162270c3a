#pragma once

#include "orm/ZEOQDPolyORMMesh.h"

// Divides the elements of a mesh that are neither tetrahedra nor triangles. Elements that share a quadrangle divide it
// along the same diagonal: the second one finds the bar of the first. The parts get the density, marks and tags of the
// element.
class ZEOQDPolyORMHybridConverter {
 public:
  using NewIds = std::vector<std::pair<int, ZEORawCollint>>;

  // `newIds`, which may be null, receives the id of each divided element with the ids of its parts.
  ZEOQDPolyORMHybridConverter(ZEOQDPolyORMMesh& mesh, NewIds* newIds);
  ZEOQDPolyORMHybridConverter(const ZEOQDPolyORMHybridConverter&) = delete;
  ZEOQDPolyORMHybridConverter& operator=(const ZEOQDPolyORMHybridConverter&) = delete;
  // Removes the new objects, unless the conversion succeeded.
  ~ZEOQDPolyORMHybridConverter();

  // Returns E_FAIL if an element can't be divided.
  HRESULT ConvertElements();

  struct Facet {
    int number;
    std::array<int, 4> corners;  // ranks of the element's nodes, from 0; -1 at the end of a triangle
  };
  // The facets of a hexahedron, in the order in which they are divided.
  static constexpr Facet FacetsOfHexahedron[] = {{0, {1, 0, 3, 2}}, {1, {4, 5, 6, 7}}, {2, {0, 1, 5, 4}},
                                                 {3, {1, 2, 6, 5}}, {4, {2, 3, 7, 6}}, {5, {3, 0, 4, 7}}};

 private:
  // Ranks from 1, as in all tables of elements.
  using Corners = std::array<int, 4>;

  HRESULT Divide(ZEOQDPolyORMElement& element);
  void SplitPyramid(ZEOQDPolyORMElement& element);
  void SplitAroundCentre(ZEOQDPolyORMElement& element);
  void SplitQuadrangle(ZEOQDPolyORMElement& element);

  bool HasEdge(const ZEOQDPolyORMNode* a, const ZEOQDPolyORMNode* b) const { return a->FindEdgeTo(b) != nullptr; }
  ZEOQDPolyORMNode* MakeCentre(const ZEOQDPolyORMElement& element);
  // Makes no part if the element names one of these nodes twice. `facets` gives the facets of the element on which
  // those of the part lie, -1 for none.
  void MakePart(const ZEOQDPolyORMElement& element, int type, std::span<ZEOQDPolyORMNode* const> nodes,
                const Corners& facets);

  ZEOQDPolyORMMesh& _Mesh;
  NewIds* _NewIds;
  const bool _TakesOverFacetTags;
  int _LastElementId = 0, _LastNodeId = 0;
  const std::size_t _NbFormerNodes;
  std::vector<ZEOQDPolyORMElement*> _Parts;
  bool _IsDone = false;
  int _NbOfType[ZEOORMTriangle + 1] = {};
};
