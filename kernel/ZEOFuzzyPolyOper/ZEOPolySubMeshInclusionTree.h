#pragma once

#include <vector>

#include "WQ2CLAMP/ZEOKVXUnknown.h"
#include "ZEOMathematics/ZEOTolerance.h"
#include "ZEOPolyhedralInterfaces/ZEOIPolyMesh.h"
#include "ZEOSysTS/ZEOExport.h"

// The pieces of a mesh that hang together over bars, and how they lie inside each other. Other meshes can be nested
// with them as references. Everything counts from 0.
//
// First the pieces are made; then they can be replaced and removed, and references added; then all are nested.
class ZEO_KERNEL_API ZEOPolySubMeshInclusionTree {
 public:
  // In the order of their first triangles. E_FAIL when they are there already.
  HRESULT GenerateSubmeshes();

  int GetNbSubMeshes() const { return static_cast<int>(_pieces.size()); }
  // Until it is replaced, a piece is a view with the numbers of the whole mesh.
  ZEOIPolyMesh& GetSubMesh(int piece) const { return *_pieces[piece]; }
  // What a closed piece encloses; below 0 when it faces inwards, as the border of a void does.
  double GetSubMeshVolume(int piece) const;

  // Both, and references, only before everything is nested. The numbers of later pieces move down.
  void ReplaceSubMesh(int piece, ZEORef<ZEOIPolyMesh> mesh);
  void RemoveSubMesh(int piece);
  void AddReferenceMesh(ZEORef<ZEOIPolyMesh> mesh);

  // E_FAIL without pieces made, and the second time.
  HRESULT GenerateInclusionTree();
  // The innermost piece around it, whatever references lie between; -1 for none.
  int GetSubMeshAround(int piece) const;
  // The references right inside a piece, or right outside: nothing lies between.
  std::vector<int> GetReferencesBeside(int piece, bool inside) const;
  // Does each reference lie in a piece?
  unsigned char AreReferencesInside() const;

 private:
  friend ZEO_KERNEL_API ZEOPolySubMeshInclusionTree* ZEOCreatePolySubMeshInclusionTree(ZEOIPolyMesh*,
                                                                                       const ZEOTolerance&, int);
  ZEOPolySubMeshInclusionTree(ZEOIPolyMesh& mesh, const ZEOTolerance& tolerance);

  int GetPieceAround(int node) const;

  const ZEORef<ZEOIPolyMesh> _mesh;
  const double _resolution;
  std::vector<ZEORef<ZEOIPolyMesh>> _pieces, _references;
  std::vector<int> _parents;  // Of the pieces, then of the references: the innermost closed one of both, or -1.
  bool _hasPieces = false, _hasTree = false;
};

// Null without mesh. The caller deletes the tree.
ZEO_KERNEL_API ZEOPolySubMeshInclusionTree* ZEOCreatePolySubMeshInclusionTree(ZEOIPolyMesh* mesh,
                                                                              const ZEOTolerance& tolerance, int = 0);
