#pragma once

#include <array>
#include <utility>
#include <vector>

#include "ZEOMathStream/ZEOBarOfRun.h"
#include "ZEOPolyhedralObjects/ZEOPolyBodyBoundingEdgesCreator.h"
#include "ZEOPolyhedralObjects/ZEOPolyCompactMeshConst.h"
#include "ZEOPolyhedralObjects/ZEOPolySurfaceSubdividor.h"

class ZEOKVXOrmModel;
class ZEOQDPolyRecord;

// Small services that the density-field operators share.

// Returns 0 for points in line.
double ZEOQDPolyORMTriangleArea(const ZEOMathPoint& a, const ZEOMathPoint& b, const ZEOMathPoint& c);

// Lets the user interrupt a loop over elements, at some of its steps.
inline void ZEOQDPolyORMCheckForInterruption(std::size_t step) {
  if (step % 16384 == 16383) ZEOBarOfRun::CheckForCancel();
}

// Creates a mesh. Vertices are numbered by their position in the list, from 1, and triangles name them in `corners`.
template <class Triangles>
ZEORef<ZEOPolyCompactMeshConst> ZEOQDPolyORMMakeMesh(ZEOPolyRawVector<ZEOMathPoint> positions,
                                                     const Triangles& triangles) {
  ZEORef<ZEOPolyCompactMeshConst> mesh(ZEOPolyCompactMeshConst::New());
  mesh->Initialize(1, 0, 0, 0, 0);
  ZEOPolyRawVector<std::array<int, 3>> corners(triangles.size() + 1);
  corners[0] = {};
  for (std::size_t k = 0; k < triangles.size(); ++k) corners[k + 1] = triangles[k].corners;
  mesh->Fill(std::move(positions), std::move(corners));
  return mesh;
}

// Returns the path of a file in the folder for debug captures. The return value is false if there is no such folder.
bool ZEOQDPolyORMGetDebugFilePath(const ZEOUnicodeString& name, ZEOUnicodeString& path);
// Writes a model into a record, or reads it, scaled to the size of the replay. A replay keeps the model until its end.
void ZEOQDPolyORMRecordModel(ZEOQDPolyRecord& record, ZEORef<ZEOKVXOrmModel>& model);
// Saves a model for debugging.
void ZEOQDPolyORMSaveModel(const ZEOKVXOrmModel& model, const char* name);

// Selects the mesh vertices at which the creator of border edges creates vertices. Each thread has one instance. The
// caller sets the list, and passes null at the end of the run.
class ZEOQDPolyORMBoundingEdgesVertexCreator : public ZEOPolyBodyBoundingEdgesCreator::VertexCreator {
 public:
  static ZEOQDPolyORMBoundingEdgesVertexCreator& GetInstance(const ZEORawCollint* meshVertices);
  unsigned char IsVertexToCreate(ZEOPolyBody* body, ZEOPolyFace* face, int meshVertex) override;

 private:
  ZEOHTable_D _MeshVertices;
};

// Cuts closed edges at their sharpest corner, and about halfway around from there: at a corner, if there is one.
class ZEOQDPolyORMEdgesVtxManager : public ZEOPolySurfaceSubdividor::EdgesVtxManager {
 public:
  void GetVerticesIdxAmongClosedEdge(const ZEORawCollint& vertices,
                                     const ZEOIPolySurfaceVertexPositionConstLayer& positions,
                                     ZEORawCollint& cuts) override;
};

// Divides a mesh into the faces of a new body, by the values of its triangles. The body belongs to the caller.
// `faceValues` receives the value of each face. `linkedVertices` lists mesh vertices that become vertices of the edges
// that pass them.
HRESULT ZEOQDPolyORMSubdivideSurface(ZEOIPolyMesh& mesh, ZEOPolyTrianglePartitionDefiner& partition, ZEOPolyBody*& body,
                                     ZEOMapOfPtrToInt* faceValues, const ZEORawCollint* linkedVertices = nullptr);
