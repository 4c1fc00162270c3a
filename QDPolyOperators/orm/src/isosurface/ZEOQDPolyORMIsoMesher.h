#pragma once

#include <set>

#include "ZEOPolyhedralObjects/ZEOPolyCompactMeshConst.h"
#include "ZEOQDPolyORMFaceKeys.h"
#include "orm/ZEOQDPolyORMMesh.h"

// Cuts the tetrahedra of a working mesh at an iso-value, as marching tetrahedra do, into one mesh of triangles that
// bounds the matter: the iso-surface with what lies on the border of the model. With the partition it bounds all parts
// of the model against each other. Every triangle has a face key.
//
// A node is dense when its density lies above the iso-value, or below it in reverse. Where a node lies at the value, it
// stands for the iso-nodes of its bars, and pieces without extent drop out.
class ZEOQDPolyORMIsoMesher {
 public:
  struct Settings {
    double iso = 0.0;
    // 0 the iso-surface; else borders alone: 1 of the whole model, 2 of its normal elements, 3 of all others.
    int boundaryMode = 0;
    bool ignoresFrozen = false, ignoresNonOptimizable = false;
    bool reverses = false;
    bool partitions = false;
    bool hasInternalFaces = false;   // Faces between origin volumes, with the partition.
    bool hasFixedDiagonals = false;  // As former versions divided quadrangles.
  };
  using GroupOfTag = ZEOMapOfIntToInt;  // Of origin volumes, by the tag of the volume. Key 0 holds the next free group.

  // The table leads from nodes to the iso-nodes that took their place.
  ZEOQDPolyORMIsoMesher(const Settings& settings, ZEOQDPolyORMMesh& mesh, const ZEOMapOfPtrToPtr& mergedNodes,
                        GroupOfTag& groupOfTag, ZEOQDPolyORMFaceKeys& keys)
      : _Settings(settings),
        _Mesh(mesh),
        _MergedNodes(mergedNodes),
        _GroupOfTag(groupOfTag),
        _Keys(keys),
        _NumberOfPlain(mesh.GetPlainCuts().GetNbIsoNodes(), 0) {}

  [[nodiscard]] HRESULT Run();

  // Once: it takes the positions over. Null when nothing is left of the model.
  ZEORef<ZEOPolyCompactMeshConst> MakeMesh();
  // By the number of the triangle in that mesh.
  int GetKey(int triangle) const { return _Triangles[triangle - 1].key; }
  // Pairs of volume tags between which no face stands although their groups differ.
  const std::set<std::pair<int, int>>& GetOpenPairs() const { return _OpenPairs; }
  // Two triangles have the same corners in the same order.
  bool HasDoubles() const { return _HasDoubles; }
  // 0 when the result has no such vertex.
  int GetMeshVertex(const ZEOQDPolyORMVertex* vertex) const { return _NumberOf.Get(vertex); }

 private:
  using Element = ZEOQDPolyORMElement;
  using Vertex = const ZEOQDPolyORMVertex;
  struct Triangle {
    std::array<int, 3> corners;
    int key;
  };
  // A part of a facet on one side of the iso-surface, in the outward order of the facet. The vertices of plain cuts are
  // numbers.
  template <class V>
  struct PieceOf {
    std::array<V, 4> vertices;
    int size;
    bool isDense;
    int corner = 0;  // Of the facet: the one that is alone on its side.
  };
  template <class V>
  struct PiecesOf {
    std::array<PieceOf<V>, 2> list;
    int count;
  };
  using Pieces = PiecesOf<Vertex*>;
  // What a piece is, and the volume tags behind and in front of it.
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
  // Does the iso-surface run along the facet?
  bool IsAtIso(const Pieces& pieces) const;
  // 0 when no face stands between these elements of one kind.
  int GetTagOfInternalFace(const Element& element, int facet, const Element& neighbour);
  HRESULT AddIsoSurface(Element& element);

  Vertex* GetIsoVertex(Element& element, int a, int b);
  // Is the node of the element dense that lies opposite to the facet of another one?
  bool IsDenseBehind(const Element& other, int facet, const Element& element) const;
  // One that lies at the iso-value all over is dense or not as a whole.
  Pieces CutFacet(Element& element, int facet, bool isFlatOneDense);
  Pieces GetWholeFacet(const Element& element, int facet, bool isDense) const;
  // One corner is alone on its side, with vertices on the bars to the next and from the last one.
  template <class V>
  static PiecesOf<V> Divide(const std::array<V, 3>& corners, int lone, bool isLoneDense, V first, V second);
  // Pieces without sides are left out.
  template <class V>
  HRESULT AddPieces(const PiecesOf<V>& pieces, int originTag, const Sides* ofDense, const Sides* ofLight,
                    bool isOnBorder);
  HRESULT AddPolygon(std::span<Vertex* const> polygon, int originTag, const Sides& sides, Diagonal diagonal);
  HRESULT AddPolygon(std::span<const int> plainVertices, int originTag, const Sides& sides, Diagonal diagonal);
  HRESULT AddPolygon(std::array<int, 4> corners, int size, int originTag, const Sides& sides, Diagonal diagonal);
  // Of a quadrangle, by the corner of its facet that isn't in it.
  Diagonal GetDiagonal(bool isDense, int corner, bool isOnBorder) const;
  bool IsSecondDiagonal(const std::array<int, 4>& quad, Diagonal diagonal) const;
  int GetOrCreateMeshVertex(Vertex* vertex);
  int GetOrCreatePlainVertex(int plainVertex, const ZEOMathPoint& place);
  // The key, and whether the triangle turns with it.
  HRESULT GetKeyOf(int originTag, const Sides& sides, int& number, bool& isTurned);
  bool IsToBeTurned(const ZEOQDPolyORMFaceKey& key) const;
  void RemoveLayers();
  bool MergeLayers(Triangle& first, Triangle& second);

  const Settings _Settings;
  ZEOQDPolyORMMesh& _Mesh;
  const ZEOMapOfPtrToPtr& _MergedNodes;
  GroupOfTag& _GroupOfTag;
  ZEOQDPolyORMFaceKeys& _Keys;

  ZEOPolyRawVector<ZEOMathPoint> _Positions = {ZEOMathPoint()};  // By number, from 1.
  ZEOMapOfPtrToInt _NumberOf;                                    // Of nodes and other iso-nodes.
  ZEOPolyRawVector<int> _NumberOfPlain;                          // Of the vertices of plain cuts.
  ZEOPolyRawVector<Triangle> _Triangles;
  std::vector<int> _MayBeTwice;  // Positions of triangles.
  bool _HasDoubles = false;
  std::set<std::pair<int, int>> _OpenPairs;
};
