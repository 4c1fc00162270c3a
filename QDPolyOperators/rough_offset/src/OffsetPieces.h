#pragma once

#include <vector>

#include "WQ2CLAMP/ZEOKVXUnknown.h"
#include "ZEOPolyhedralInterfaces/ZEOIPolyMesh.h"

class ZEOPolyMeshBars;

// The triangles that hang together over bars, in the order of the first ones.
std::vector<ZEORawCollint> FindPartsOfMesh(const ZEOPolyMeshBars& bars);

// The closed pieces of an offset mesh, nested with each other and with the shells that were offset. All meshes face out
// of the matter.
class OffsetPieces {
 public:
  // Leaves out pieces below the volume.
  OffsetPieces(const ZEOIPolyMesh& offset, double minVolume, double resolution);
  // Counts from 0. All shells come before Nest.
  void AddShell(ZEORef<ZEOIPolyMesh> mesh);
  void Nest();

  int GetNbPieces() const { return _NbPieces; }
  ZEOIPolyMesh& GetMesh(int piece) const { return *_Nodes[piece].mesh; }
  bool IsVoid(int piece) const { return _Nodes[piece].volume < 0; }
  // The innermost piece around it; -1 for none.
  int GetPieceAround(int piece) const;
  // The shells on that side of the piece, with nothing in between.
  std::vector<int> GetShellsBeside(int piece, bool onMatterSide) const;
  // Does each shell lie in a piece?
  bool HoldsAllShells() const;

 private:
  struct Node {
    ZEORef<ZEOIPolyMesh> mesh;
    double volume = 0;
    int parent = -1;  // The innermost closed one around it.
  };
  bool IsPiece(int node) const { return node < _NbPieces; }

  const double _Resolution;
  std::vector<Node> _Nodes;  // The pieces, then the shells.
  int _NbPieces = 0;
};
