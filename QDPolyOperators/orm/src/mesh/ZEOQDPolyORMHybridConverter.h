#pragma once

#include "orm/ZEOQDPolyORMMesh.h"

// Divides the elements of a mesh that are no tetrahedra or triangles. Elements that share a quadrangle divide it along
// the same diagonal: the second one finds the bar of the first. Density, marks and tags go over.
class ZEOQDPolyORMHybridConverter {
 public:
  using NewIds = std::vector<std::pair<int, ZEORawCollint>>;

  // The list, which may be null, receives the id of each divided element with those of its parts.
  ZEOQDPolyORMHybridConverter(ZEOQDPolyORMMesh& mesh, NewIds* newIds);
  ZEOQDPolyORMHybridConverter(const ZEOQDPolyORMHybridConverter&) = delete;
  ZEOQDPolyORMHybridConverter& operator=(const ZEOQDPolyORMHybridConverter&) = delete;
  // Takes back what it made, unless all went well.
  ~ZEOQDPolyORMHybridConverter();

  // E_FAIL when an element cannot be divided.
  HRESULT ConvertElements();

 private:
  // Ranks from 1, as everywhere in the tables of elements.
  using Corners = std::array<int, 4>;

  HRESULT Divide(ZEOQDPolyORMElement& element);
  void SplitPyramid(ZEOQDPolyORMElement& element);
  void SplitAroundCentre(ZEOQDPolyORMElement& element);
  void SplitQuadrangle(ZEOQDPolyORMElement& element);

  bool HasEdge(const ZEOQDPolyORMNode* a, const ZEOQDPolyORMNode* b) const { return a->FindEdgeTo(b) != nullptr; }
  ZEOQDPolyORMNode* MakeCentre(const ZEOQDPolyORMElement& element);
  // None of nodes that the element names twice. The facets are those of the element on which the part's own ones lie,
  // -1 for none.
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
