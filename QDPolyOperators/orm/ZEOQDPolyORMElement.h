#pragma once

#include <array>

#include "orm/ZEOQDPolyORMEdge.h"

// The kinds of elements, with the numbers that the model gives them.
enum ZEOQDPolyORMElementType {
  ZEOORMTetrahedron = 0,
  ZEOORMPyramid = 1,
  ZEOORMPentahedron = 2,
  ZEOORMHexahedron = 3,
  ZEOORMQuadrangle = 5,
  ZEOORMTriangle = 6
};

// An element of a working mesh: its nodes in the order of the model, the bars between them, and what the model says of
// it. Bars and facets count from 0, nodes by their rank from 1 as they do in the tables of the source.
//
// Its lists stand behind the object in the memory of the mesh.
class ZEOQDPolyORMElement {
 public:
  // 2 or 3.
  int GetDimension() const { return _Type >= ZEOORMQuadrangle ? 2 : 3; }
  int GetId() const { return _Id; }
  int GetType() const { return _Type; }
  // In the list of the mesh, from 1; 0 while it isn't there.
  int GetPositionInMesh() const { return _PositionInMesh; }
  void SetPositionInMesh(int position) { _PositionInMesh = position; }

  float GetDensity() const { return _Density; }
  void SetDensity(float density) { _Density = density; }
  // Iso-values don't cut frozen elements, nor those that take no part in the optimisation.
  bool IsFrozen() const { return _IsFrozen; }
  void SetFrozen(bool frozen) { _IsFrozen = frozen; }
  bool IsOptimizable() const { return _IsOptimizable; }
  void SetOptimizable(bool optimizable) { _IsOptimizable = optimizable; }
  bool IsNormal() const { return _IsOptimizable && !_IsFrozen; }
  // Of a volume, or for a surface element of a face.
  int GetTag() const { return _Tag; }
  void SetTag(int tag) { _Tag = tag; }

  std::span<ZEOQDPolyORMNode* const> GetNodes() const { return {Nodes(), std::size_t(_NbNodes)}; }
  std::span<ZEOQDPolyORMEdge* const> GetBars() const { return {Bars(), std::size_t(GetNbBars())}; }
  int GetNbBars() const { return GetNbBars(_Type); }
  int GetNbFacets() const { return GetNbFacets(_Type); }
  static int GetNbBars(int type);
  static int GetNbFacets(int type);
  // From 0, -1 when absent.
  int FindNode(const ZEOQDPolyORMVertex* node) const;
  int FindBar(const ZEOQDPolyORMEdge* bar) const;
  // Does the element run along the bar from its second node to its first?
  bool IsBarReversed(int bar) const { return GetNodes()[GetRanksOfBar(bar)[0] - 1] != GetBars()[bar]->GetNode(1); }
  // Ranks of its two nodes.
  std::span<const unsigned char, 2> GetRanksOfBar(int bar) const { return GetRanksOfBar(_Type, bar); }
  static std::span<const unsigned char, 2> GetRanksOfBar(int type, int bar);
  // Null for a number that the kind doesn't have: E_FAIL.
  HRESULT GetBarNodes(int bar, ZEOQDPolyORMNode*& first, ZEOQDPolyORMNode*& second) const;
  // All nodes of a surface element, and those of one facet of a volume element. Seen from outside they turn
  // counter-clockwise when the element is numbered as usual, see GetSense.
  HRESULT GetFacetNodes(int facet, ZEOListPtrZEOQDPolyORMNode& nodes) const;

  // 1 and tag 0 for a facet without tag.
  HRESULT GetFacetTag(int facet, int& tag) const;
  int GetFacetTag(int facet) const { return FacetTags()[facet]; }
  // The first tag stays. Another one is 1 with a warning when that is tolerated, else E_FAIL with an error.
  HRESULT SetFacetTag(int facet, int tag, bool tolerant);

  // Area or volume.
  double GetMeasure() const;
  static double ComputeMeasure(int type, std::span<const ZEOMathPoint* const> places);

  // The element on the other side of a facet, of a surface element on that of a bar; null on the border.
  ZEOQDPolyORMElement* GetNeighbour(int facet) const;
  // One for each facet or bar.
  void GetNeighbours(ZEOColl<ZEOQDPolyORMElement*>& neighbours) const;
  // Appends the facets that hold the bar. E_FAIL when it is no bar of the element.
  HRESULT GetFacetsOfBar(const ZEOQDPolyORMEdge* bar, ZEORawCollint& facets) const;

  // Of tetrahedra and triangles: -1 when the order of the nodes, and so the tables of the facets, are mirrored. The
  // mesh decides that for all elements that hang together, so that a folded one doesn't tear what passes through it,
  // and all faces of a shell look one way.
  int GetSense() const { return _Sense; }
  void SetSense(int sense) { _Sense = static_cast<signed char>(sense); }

  // Tetrahedra alone.

  // Does a neighbour lie behind the facet that differs from it in nothing but its place and densities? No also where
  // that isn't known.
  bool IsFacetInside(int facet) const { return _InnerFacets >> facet & 1; }
  void SetInnerFacets(unsigned char mask) { _InnerFacets = mask; }
  // The positions of the nodes of a facet, from 0, turning counter-clockwise seen from outside. The facet has the
  // number of the table.
  std::array<int, 3> GetOutwardFacet(int facet) const { return GetOutwardFacet(facet, _Sense); }
  static std::array<int, 3> GetOutwardFacet(int facet, int sense);
  static constexpr std::array<int, 4> NodeOppositeToFacet = {3, 2, 0, 1};
  // Between two of its nodes, from 0.
  ZEOQDPolyORMEdge* GetBarBetween(int a, int b) const {
    constexpr unsigned char bars[4][4] = {{0, 0, 2, 3}, {0, 0, 1, 4}, {2, 1, 0, 5}, {3, 4, 5, 0}};
    return GetBars()[bars[a][b]];
  }
  // Above 0 when it is numbered as usual and not folded.
  double GetSignedVolume() const;
  // The tolerance is compared with distance times twice the area of the facet.
  HRESULT IsPointInside(const ZEOMathPoint& point, bool& inside, double tolerance) const;
  // The volume of the part whose density, linear between the nodes, exceeds the iso-value. Densities at it are lowered
  // by the small number. All of a frozen element; 0 for other kinds.
  HRESULT ComputeVolumeAtIsoValue(double iso, double smallNumber, double& volume) const;

  static double ComputeTetrahedronVolume(const ZEOMathPoint& a, const ZEOMathPoint& b, const ZEOMathPoint& c,
                                         const ZEOMathPoint& d);

 private:
  friend class ZEOQDPolyORMMemory;
  ZEOQDPolyORMElement(int id, int type, int nbNodes, float density)
      : _Id(id),
        _Density(density),
        _NbNodes(static_cast<unsigned char>(nbNodes)),
        _Type(static_cast<signed char>(type)) {}

  ZEOQDPolyORMNode** Nodes() const {
    return reinterpret_cast<ZEOQDPolyORMNode**>(const_cast<ZEOQDPolyORMElement*>(this) + 1);
  }
  ZEOQDPolyORMEdge** Bars() const { return reinterpret_cast<ZEOQDPolyORMEdge**>(Nodes() + _NbNodes); }
  int* FacetTags() const { return reinterpret_cast<int*>(Bars() + GetNbBars()); }

  int _Id;
  float _Density;
  int _Tag = 0;
  int _PositionInMesh = 0;
  unsigned char _NbNodes;
  signed char _Type;
  signed char _Sense = 1;
  bool _IsFrozen = false;
  bool _IsOptimizable = true;
  unsigned char _InnerFacets = 0;  // One bit for each.
};
