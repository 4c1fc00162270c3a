#pragma once

#include <vector>

#include "WQ2CLAMP/ZEOKVXUnknown.h"
#include "ZEOMathematics/ZEOTolerance.h"
#include "ZEOPolyhedralInterfaces/ZEOIPolyMesh.h"
#include "ZEOSysTS/ZEOExport.h"

// The parts of a mesh that are connected through bars, and how they are nested. Other meshes can be nested with them as
// references. All numbers are counted from 0.
//
// First the pieces are generated. Then they can be replaced and removed, and references can be added. Finally the tree
// is generated.
class ZEO_KERNEL_API ZEOPolySubMeshInclusionTree {
 public:
  // Generates the pieces, in the order of their first triangles. Returns E_FAIL if this was done before.
  HRESULT GenerateSubmeshes();

  int GetNbSubMeshes() const { return static_cast<int>(_pieces.size()); }
  // Unless it was replaced, a piece is a view with the numbers of the whole mesh.
  ZEOIPolyMesh& GetSubMesh(int piece) const { return *_pieces[piece]; }
  // Returns the volume of a closed piece; negative if it faces inwards, as the border of a void does.
  double GetSubMeshVolume(int piece) const;

  // These functions may only be called before `GenerateInclusionTree`. Removing a piece decreases the numbers of later
  // ones.
  void ReplaceSubMesh(int piece, ZEORef<ZEOIPolyMesh> mesh);
  void RemoveSubMesh(int piece);
  void AddReferenceMesh(ZEORef<ZEOIPolyMesh> mesh);

  // Returns E_FAIL if there are no pieces yet, and if it is called again.
  HRESULT GenerateInclusionTree();
  // Returns the innermost piece around this one, whatever references lie in between; -1 if there is none.
  int GetSubMeshAround(int piece) const;
  // Returns the references directly inside a piece, or directly outside, with nothing in between.
  std::vector<int> GetReferencesBeside(int piece, bool inside) const;
  // Returns whether each reference lies in a piece.
  unsigned char AreReferencesInside() const;

 private:
  friend ZEO_KERNEL_API ZEOPolySubMeshInclusionTree* ZEOCreatePolySubMeshInclusionTree(ZEOIPolyMesh*,
                                                                                       const ZEOTolerance&, int);
  ZEOPolySubMeshInclusionTree(ZEOIPolyMesh& mesh, const ZEOTolerance& tolerance);

  int GetPieceAround(int node) const;

  const ZEORef<ZEOIPolyMesh> _mesh;
  const double _resolution;
  std::vector<ZEORef<ZEOIPolyMesh>> _pieces, _references;
  // For the pieces, then for the references: the innermost closed piece or reference around it, or -1.
  std::vector<int> _parents;
  bool _hasPieces = false, _hasTree = false;
};

// Returns null without a mesh. The caller deletes the tree.
ZEO_KERNEL_API ZEOPolySubMeshInclusionTree* ZEOCreatePolySubMeshInclusionTree(ZEOIPolyMesh* mesh,
                                                                              const ZEOTolerance& tolerance, int = 0);
