#pragma once

#include <optional>
#include <vector>

#include "Band.h"
#include "WQ2CLAMP/ZEOKVXUnknown.h"
#include "ZEOMathematics/ZEOMathTransformation.h"
#include "ZEOPolyhedralBodyOperators/ZEOPolyArrangement.h"
#include "ZEOPolyhedralInterfaces/ZEOIPolyMesh.h"
#include "ZEOPolyhedralInterfaces/ZEOPolyVertexValues.h"

class ZEOPolyBody;
class ZEOPolyCell;
class ZEOPolyEdge;
class ZEOPolyFace;
class ZEOPolyVertex;

namespace Arrangement {

// A polyhedral body as one flat mesh, whose faces are joined along their edges, with the way back to its cells.
// A body of a single face without seam is read where it stands; all others are copied.
class OperandBody {
 public:
  OperandBody(ZEOPolyBody& body, const ZEOMathTransformation* transformation,
              ZEOPolyArrangement::Kind kind = ZEOPolyArrangement::AsTyped);

  struct Face {
    ZEOPolyFace* face;
    ZEOPolyMeshView view;
    int begin;  // its first triangle in the flat mesh; triangle i of the view stands at begin + i
    ZEOPolyVertexValues<int> vertexOf;  // flat vertex of each mesh vertex; empty: the same number
    std::vector<int> marks{};           // mesh vertices at which vertices of the body stand inside the face
    // Flat vertex of a mesh vertex.
    int GetVertex(int meshVertex) const { return vertexOf.IsEmpty() ? meshVertex : vertexOf[meshVertex]; }
  };
  struct Edge {
    ZEOPolyEdge* edge;
    std::vector<int> vertex;  // flat vertices along it
    bool isFree = true;       // lies on no face
    int nbBorders = 0;        // of faces on which it lies; without any it is free or lies inside them
    int lump = 0;             // of these faces
  };

  // It is a skin from now on, and each face a lump by itself.
  void LetFacesMeet();

  const ZEOMathTransformation* GetMove() const { return move ? &*move : nullptr; }
  // Then the triangles are turned round, so that the matter stays behind them: their last two corners change places.
  bool IsMirrored() const { return move && move->GetMatrix().GetDeterminant() < 0; }

  ZEORef<ZEOPolyBody> body;
  bool isSolid;
  int nbVolumes = 0;                          // as the faces know them
  std::optional<ZEOMathTransformation> move;  // none for the identity
  std::vector<Face> face;
  std::vector<Edge> edge;                              // in the order of the body
  std::vector<std::pair<int, ZEOPolyVertex*>> vertex;  // flat vertex and cell, sorted by the first
  std::vector<ZEOPolyCell*> cell;                      // of each cell of the flat operand
  Operand flat;

 private:
  void SetVolumes();
  void FindLumps();
  bool CanReadThrough() const;
  void NumberEdges();
  void CopyFaces();
  void SeparateFans(const Face& own, const std::vector<int>& pinches);
  void AddFreeCells();
  void FindBareBorders();
  // With a node of its own.
  int AddVertex(const ZEOMathPoint& position) {
    _position.push_back(position);
    _nodeOf.push_back(flat.nbNodes++);
    return static_cast<int>(_position.size()) - 1;
  }

  RawVector<ZEOMathPoint> _position;  // empty when the mesh is read where it stands
  RawVector<std::array<int, 3>> _corner, _node;
  RawVector<int> _nodeOf;
  std::vector<std::array<int, 2>> _bareBorder;  // bars at which surfaces end without an edge
};

}  // namespace Arrangement
