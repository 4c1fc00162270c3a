#pragma once

#include <span>

#include "WQ2CLAMP/ZEOSmallVector.h"
#include "ZEOPolyhedralInterfaces/ZEOIPolyMesh.h"
#include "ZEOPolyhedralInterfaces/ZEOIPolySurfaceVertexLine.h"

// A curve along the bars of a mesh. It may be filled before its mesh is; in the end, consecutive vertices must be
// connected by bars.
class ZEO_KERNEL_API ZEOPolySurfaceVertexLine : public ZEOIPolySurfaceVertexLine {
 public:
  static ZEOPolySurfaceVertexLine* New(ZEOIPolyMesh* mesh, int = 0, int = 0);
  // Creates the line with all its vertices at once.
  static ZEOPolySurfaceVertexLine* NewThrough(ZEOIPolyMesh* mesh, std::span<const int> vertices);

  HRESULT Append(int vertex) override;
  int GetVertexId(int rank) const override;
  std::span<const int> GetVertexIds() const { return _vertices; }
  HRESULT GetTriangles(ZEORawCollint* left, ZEORawCollint* right) const override;

  int GetNbVertices() const override { return static_cast<int>(_vertices.size()); }
  HRESULT GetVertexPosition(int rank, ZEOMathPoint& position) const override;
  ZEOIPolyMesh* GetMesh() const override { return _mesh.Get(); }
  ZEOPolySurfaceVertexLine* CastToSurfaceVertexLine() override { return this; }

 private:
  explicit ZEOPolySurfaceVertexLine(ZEOIPolyMesh* mesh);

  ZEORef<ZEOIPolyMesh> _mesh;
  ZEOSmallVector<int, 4> _vertices;
};
