#pragma once

#include <set>

#include "ZEOPolyhedralObjects/ZEOPolyCompactMeshConst.h"
#include "ZEOQDPolyORMFaceKeys.h"
#include "orm/ZEOQDPolyORMMesh.h"

// Cuts the tetrahedra of a working mesh at an iso-value (marching tetrahedra). The result is one mesh of triangles that
// bounds the matter: the iso-surface, and the matter's part of the border of the model. With `partitions`, it separates
// all parts of the model from each other. Every triangle has a face key.
//
// A node is dense if its density is greater than the iso-value, or less with `reverses`. A node whose density is equal
// to it takes the place of the iso-nodes on its bars. Pieces without extent are left out.
class ZEOQDPolyORMIsoMesher {
 public:
  struct Settings {
    double iso = 0.0;
    // 0: the iso-surface. Otherwise only borders: 1 of the whole model, 2 of its normal elements, 3 of all others.
    int boundaryMode = 0;
    bool ignoresFrozen = false, ignoresNonOptimizable = false;
    bool reverses = false;
    bool partitions = false;
    bool hasInternalFaces = false;   // between origin volumes; only with `partitions`
    bool hasFixedDiagonals = false;  // divides quadrangles as older versions did
  };
  using GroupOfTag = ZEOMapOfIntToInt;  // group of each origin volume, by its tag; key 0 holds the next free group

  // `mergedNodes` leads from nodes to the iso-nodes that replaced them.
  ZEOQDPolyORMIsoMesher(const Settings& settings, ZEOQDPolyORMMesh& mesh, const ZEOMapOfPtrToPtr& mergedNodes,
                        GroupOfTag& groupOfTag, ZEOQDPolyORMFaceKeys& keys)
      : _Settings(settings),
        _Mesh(mesh),
        _MergedNodes(mergedNodes),
        _GroupOfTag(groupOfTag),
        _Keys(keys),
        _NumberOfPlain(mesh.GetPlainCuts().GetNbIsoNodes(), 0) {}

  [[nodiscard]] HRESULT Run();

  // Returns the new mesh, or null if nothing is left of the model. Can only be called once, as it takes over the
  // positions.
  ZEORef<ZEOPolyCompactMeshConst> MakeMesh();
  // Returns the key of a triangle, given by its number in that mesh.
  int GetKey(int triangle) const { return _Triangles[triangle - 1].key; }
  // Returns pairs of volume tags between which there is no face although their groups differ.
  const std::set<std::pair<int, int>>& GetOpenPairs() const { return _OpenPairs; }
  // Returns whether two triangles have the same corners in the same order.
  bool HasDoubles() const { return _HasDoubles; }
  // Returns 0 if the result has no such vertex.
  int GetMeshVertex(const ZEOQDPolyORMVertex* vertex) const { return _NumberOf.Get(vertex); }

 private:
  using Element = ZEOQDPolyORMElement;
  using Vertex = const ZEOQDPolyORMVertex;
  struct Triangle {
    std::array<int, 3> corners;
    int key;
  };
  // A part of a facet on one side of the iso-surface, in the outward order of the facet. Vertices of plain cuts are
  // given by number.
  template <class V>
  struct PieceOf {
    std::array<V, 4> vertices;
    int size;
    bool isDense;
    int corner = 0;  // corner of the facet that is alone on its side
  };
  template <class V>
  struct PiecesOf {
    std::array<PieceOf<V>, 2> list;
    int count;
  };
  using Pieces = PiecesOf<Vertex*>;
  // The type of a face, and the volume tags behind it and in front of it.
  struct Sides {
    int type, behind, front;
  };
  // How a quadrangle is divided: along its first or second diagonal, the shorter one, or the one with larger angles.
  enum Diagonal { First, Second, Shorter, WithLargerAngles };

  bool IsDense(double density) const { return _Settings.reverses ? density < _Settings.iso : density > _Settings.iso; }
  bool IsDense(const ZEOQDPolyORMNode& node) const { return IsDense(node.GetDensity()); }
  bool IsIgnored(const Element& element) const {
    return (element.IsFrozen() && _Settings.ignoresFrozen) ||
           (!element.IsOptimizable() && _Settings.ignoresNonOptimizable);
  }
  static int GetKind(const Element& element) {
    return element.IsFrozen() ? ZEOORMFrozenVolume : element.IsOptimizable() ? ZEOORMInside : ZEOORMNotOptimizable;
  }
  int GetVolumeIndex(const Element& element) { return GetVolumeIndex(element.GetTag()); }
  int GetVolumeIndex(int tag);

  void AddPlainFacet(const ZEOQDPolyORMPlainCuts::Facet& facet);
  HRESULT GenerateIsoSurface(Element& element);
  HRESULT AddFacet(Element& element, int facet);
  HRESULT AddBorder(Element& element, int facet, const Element* neighbour);
  HRESULT AddFaceBetweenKinds(Element& element, int facet, const Element& neighbour);
  HRESULT AddInternalFace(Element& element, int facet, const Element& neighbour);
  void NoteOpenPairs(Element& element, int facet, const Element& neighbour);
  // Returns whether the iso-surface runs along the facet.
  bool IsAtIso(const Pieces& pieces) const;
  // Returns the tag of the face between these elements of one kind, or 0 if there is none.
  int GetTagOfInternalFace(const Element& element, int facet, const Element& neighbour);
  HRESULT AddIsoSurface(Element& element);

  Vertex* GetIsoVertex(Element& element, int a, int b);
  // Returns whether the node of `element` that lies opposite to this facet of `other` is dense.
  bool IsDenseBehind(const Element& other, int facet, const Element& element) const;
  // Divides a facet at the iso-value. A facet that lies at the iso-value everywhere is dense or not as a whole, as
  // `isFlatOneDense` says.
  Pieces CutFacet(Element& element, int facet, bool isFlatOneDense);
  Pieces GetWholeFacet(const Element& element, int facet, bool isDense) const;
  // Divides a facet one corner of which is alone on its side. `first` and `second` are the vertices on the bars from
  // this corner to the next and to the last one.
  template <class V>
  static PiecesOf<V> Divide(const std::array<V, 3>& corners, int lone, bool isLoneDense, V first, V second);
  // Adds faces for the pieces. Pieces for which there are no sides are left out.
  template <class V>
  HRESULT AddPieces(const PiecesOf<V>& pieces, int originTag, const Sides* ofDense, const Sides* ofLight,
                    bool isOnBorder);
  HRESULT AddPolygon(std::span<Vertex* const> polygon, int originTag, const Sides& sides, Diagonal diagonal);
  HRESULT AddPolygon(std::span<const int> plainVertices, int originTag, const Sides& sides, Diagonal diagonal);
  HRESULT AddPolygon(std::array<int, 4> corners, int size, int originTag, const Sides& sides, Diagonal diagonal);
  // Returns the diagonal for a quadrangle, by the corner of its facet that it doesn't contain.
  Diagonal GetDiagonal(bool isDense, int corner, bool isOnBorder) const;
  bool IsSecondDiagonal(const std::array<int, 4>& quad, Diagonal diagonal) const;
  int GetOrCreateMeshVertex(Vertex* vertex);
  int GetOrCreatePlainVertex(int plainVertex, const ZEOMathPoint& place);
  // Returns the number of the key, and whether the triangle has to be reversed for it.
  HRESULT GetKeyOf(int originTag, const Sides& sides, int& number, bool& isTurned);
  bool IsToBeTurned(const ZEOQDPolyORMFaceKey& key) const;
  void RemoveLayers();
  bool MergeLayers(Triangle& first, Triangle& second);

  const Settings _Settings;
  ZEOQDPolyORMMesh& _Mesh;
  const ZEOMapOfPtrToPtr& _MergedNodes;
  GroupOfTag& _GroupOfTag;
  ZEOQDPolyORMFaceKeys& _Keys;

  ZEOPolyRawVector<ZEOMathPoint> _Positions = {ZEOMathPoint()};  // by number, from 1
  ZEOMapOfPtrToInt _NumberOf;                                    // numbers of nodes and other iso-nodes
  ZEOPolyRawVector<int> _NumberOfPlain;                          // numbers of the vertices of plain cuts
  ZEOPolyRawVector<Triangle> _Triangles;
  std::vector<int> _MayBeTwice;  // positions of triangles
  bool _HasDoubles = false;
  std::set<std::pair<int, int>> _OpenPairs;
};
