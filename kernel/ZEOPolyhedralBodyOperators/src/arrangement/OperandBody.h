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

// A polyhedral body as one flat mesh, whose faces are joined along their edges, with the cells that it comes from. If
// the body is a single face without a seam, its mesh is read in place. All others are copied.
class OperandBody {
 public:
  OperandBody(ZEOPolyBody& body, const ZEOMathTransformation* transformation,
              ZEOPolyArrangement::Kind kind = ZEOPolyArrangement::AsTyped);

  struct Face {
    ZEOPolyFace* face;
    ZEOPolyMeshView view;
    int begin;  // its first triangle in the flat mesh; triangle i of the view stands at begin + i
    ZEOPolyVertexValues<int> vertexOf;  // by mesh vertex: its flat vertex; empty if the numbers are equal
    std::vector<int> marks{};           // mesh vertices at vertices of the body inside the face
    int GetVertex(int meshVertex) const { return vertexOf.IsEmpty() ? meshVertex : vertexOf[meshVertex]; }
  };
  struct Edge {
    ZEOPolyEdge* edge;
    std::vector<int> vertex;  // flat vertices along it
    bool isFree = true;       // lies on no face
    int nbBorders = 0;        // number of face borders on it; 0 if it is free or inside a face
    int lump = 0;             // of the faces on which it lies
  };

  // Makes the body a skin, and each face a lump of its own.
  void LetFacesMeet();

  const ZEOMathTransformation* GetMove() const { return move ? &*move : nullptr; }
  // Returns whether the body is mirrored. The last two corners of each triangle are swapped then, so that the matter
  // stays behind the triangle.
  bool IsMirrored() const { return move && move->GetMatrix().GetDeterminant() < 0; }

  ZEORef<ZEOPolyBody> body;
  bool isSolid;
  int nbVolumes = 0;                          // 0 for a skin; a solid without volumes has 1
  std::optional<ZEOMathTransformation> move;  // none for the identity
  std::vector<Face> face;
  std::vector<Edge> edge;                              // in the order of the body
  std::vector<std::pair<int, ZEOPolyVertex*>> vertex;  // flat vertex and cell, sorted by vertex
  std::vector<ZEOPolyCell*> cell;                      // by cell of the flat operand
  Operand flat;

 private:
  void SetVolumes();
  void FindLumps();
  bool CanReadThrough() const;
  void NumberEdges();
  void CopyFaces();
  void SeparateFans(const Face& meshFace, const std::vector<int>& pinches);
  void AddFreeCells();
  void FindBareBorders();
  // Adds a vertex with a node of its own. Returns its number.
  int AddVertex(const ZEOMathPoint& position) {
    _position.push_back(position);
    _nodeOf.push_back(flat.nbNodes++);
    return static_cast<int>(_position.size()) - 1;
  }

  RawVector<ZEOMathPoint> _position;  // empty if the mesh is read in place
  RawVector<std::array<int, 3>> _corner, _node;
  RawVector<int> _nodeOf;
  std::vector<std::array<int, 2>> _bareBorder;  // bars at which surfaces end without an edge
};

}  // namespace Arrangement
