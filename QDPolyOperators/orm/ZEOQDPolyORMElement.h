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

// An element of a working mesh: its nodes in the order of the model, the bars between them, and its data in the model.
// Bars and facets are numbered from 0, nodes by rank from 1, as in the tables of the source.
//
// Its lists are stored directly behind the object, in the memory of the mesh.
class ZEOQDPolyORMElement {
 public:
  // Returns 2 or 3.
  int GetDimension() const { return _Type >= ZEOORMQuadrangle ? 2 : 3; }
  int GetId() const { return _Id; }
  int GetType() const { return _Type; }
  // The position in the list of the mesh, from 1, or 0 as long as the element isn't there.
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
  // The tag of the volume or, for a surface element, of the face to which the element belongs.
  int GetTag() const { return _Tag; }
  void SetTag(int tag) { _Tag = tag; }

  std::span<ZEOQDPolyORMNode* const> GetNodes() const { return {Nodes(), std::size_t(_NbNodes)}; }
  std::span<ZEOQDPolyORMEdge* const> GetBars() const { return {Bars(), std::size_t(GetNbBars())}; }
  int GetNbBars() const { return GetNbBars(_Type); }
  int GetNbFacets() const { return GetNbFacets(_Type); }
  static int GetNbBars(int type);
  static int GetNbFacets(int type);
  // These return the position from 0, or -1 if there is none.
  int FindNode(const ZEOQDPolyORMVertex* node) const;
  int FindBar(const ZEOQDPolyORMEdge* bar) const;
  // Returns whether the element runs along the bar from its second node to its first.
  bool IsBarReversed(int bar) const { return GetNodes()[GetRanksOfBar(bar)[0] - 1] != GetBars()[bar]->GetNode(1); }
  // Returns the ranks of the bar's two nodes.
  std::span<const unsigned char, 2> GetRanksOfBar(int bar) const { return GetRanksOfBar(_Type, bar); }
  static std::span<const unsigned char, 2> GetRanksOfBar(int type, int bar);
  // Returns E_FAIL and null nodes if this kind of element has no bar with this number.
  HRESULT GetBarNodes(int bar, ZEOQDPolyORMNode*& first, ZEOQDPolyORMNode*& second) const;
  // Returns all nodes of a surface element, or those of one facet of a volume element. Seen from outside, they run
  // counter-clockwise if the element is numbered as usual, see `GetSense`.
  HRESULT GetFacetNodes(int facet, ZEOListPtrZEOQDPolyORMNode& nodes) const;

  // Returns 1 and the tag 0 for a facet without tag.
  HRESULT GetFacetTag(int facet, int& tag) const;
  int GetFacetTag(int facet) const { return FacetTags()[facet]; }
  // Sets the tag of a facet that has none. If it has one already, that tag stays: returns 1 with a warning if
  // `tolerant` is set, otherwise E_FAIL with an error.
  HRESULT SetFacetTag(int facet, int tag, bool tolerant);

  // Returns the area or the volume.
  double GetMeasure() const;
  static double ComputeMeasure(int type, std::span<const ZEOMathPoint* const> places);

  // Returns the element on the other side of a facet or, for a surface element, of a bar. Null on the border.
  ZEOQDPolyORMElement* GetNeighbour(int facet) const;
  // Returns one element for each facet or bar, null on the border.
  void GetNeighbours(ZEOColl<ZEOQDPolyORMElement*>& neighbours) const;
  // Appends the facets that contain the bar. Returns E_FAIL if the bar doesn't belong to the element.
  HRESULT GetFacetsOfBar(const ZEOQDPolyORMEdge* bar, ZEORawCollint& facets) const;

  // The sense of tetrahedra and triangles: -1 if the order of the nodes, and with it the tables of the facets, is
  // mirrored. The mesh decides it for all connected elements together, so that a folded element doesn't tear what
  // passes through it, and all faces of a shell face one way.
  int GetSense() const { return _Sense; }
  void SetSense(int sense) { _Sense = static_cast<signed char>(sense); }

  // The functions below are for tetrahedra only.

  // Returns whether there is a neighbour behind the facet that differs from the element only in its position and
  // densities. Also returns false if that isn't known.
  bool IsFacetInside(int facet) const { return _InnerFacets >> facet & 1; }
  void SetInnerFacets(unsigned char mask) { _InnerFacets = mask; }
  // Returns the positions of the nodes of a facet, from 0, counter-clockwise seen from outside. The facet has the
  // number of the table.
  std::array<int, 3> GetOutwardFacet(int facet) const { return GetOutwardFacet(facet, _Sense); }
  static std::array<int, 3> GetOutwardFacet(int facet, int sense);
  static constexpr std::array<int, 4> NodeOppositeToFacet = {3, 2, 0, 1};
  // Returns the bar between two nodes, given by their positions from 0.
  ZEOQDPolyORMEdge* GetBarBetween(int a, int b) const {
    constexpr unsigned char bars[4][4] = {{0, 0, 2, 3}, {0, 0, 1, 4}, {2, 1, 0, 5}, {3, 4, 5, 0}};
    return GetBars()[bars[a][b]];
  }
  // Greater than 0 if the element is numbered as usual and not folded.
  double GetSignedVolume() const;
  // The tolerance is compared with the distance from a facet, multiplied by twice the facet's area.
  HRESULT IsPointInside(const ZEOMathPoint& point, bool& inside, double tolerance) const;
  // Computes the volume of the part whose density, linear between the nodes, is greater than the iso-value. Densities
  // equal to it are lowered by `smallNumber`. A frozen element counts as a whole. The volume is 0 for other kinds than
  // tetrahedra.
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
  unsigned char _InnerFacets = 0;  // one bit for each facet
};
