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

// 0 for points in line.
double ZEOQDPolyORMTriangleArea(const ZEOMathPoint& a, const ZEOMathPoint& b, const ZEOMathPoint& c);

// Lets the user stop a loop over elements at some of its steps.
inline void ZEOQDPolyORMAskNowAndThen(std::size_t step) {
  if (step % 16384 == 16383) ZEOBarOfRun::Ask();
}

// Vertices have the numbers of their positions, from 1; triangles have them as corners.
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

// A file in the folder for debug captures. No when there is none.
bool ZEOQDPolyORMGetDebugFilePath(const ZEOUnicodeString& name, ZEOUnicodeString& path);
// Writes a model into a record, or reads it in the size of the replay. A replay keeps it alive until its end.
void ZEOQDPolyORMRecordModel(ZEOQDPolyRecord& record, ZEORef<ZEOKVXOrmModel>& model);
// Saves a model for debugging.
void ZEOQDPolyORMSaveModel(const ZEOKVXOrmModel& model, const char* name);

// Tells the creator of border edges where vertices must stand. Each thread has one; the list is the caller's, who gives
// null when the run ends.
class ZEOQDPolyORMBoundingEdgesVertexCreator : public ZEOPolyBodyBoundingEdgesCreator::VertexCreator {
 public:
  static ZEOQDPolyORMBoundingEdgesVertexCreator& GetInstance(const ZEORawCollint* meshVertices);
  unsigned char IsVertexToCreate(ZEOPolyBody* body, ZEOPolyFace* face, int meshVertex) override;

 private:
  ZEOHTable_D _MeshVertices;
};

// Cuts closed edges at their sharpest corner and near the middle of the way back to it, where there is a corner too.
class ZEOQDPolyORMEdgesVtxManager : public ZEOPolySurfaceSubdividor::EdgesVtxManager {
 public:
  void GetVerticesIdxAmongClosedEdge(const ZEORawCollint& vertices,
                                     const ZEOIPolySurfaceVertexPositionConstLayer& positions,
                                     ZEORawCollint& cuts) override;
};

// Cuts a mesh by the values of its triangles into the faces of a new body, which belongs to the caller. The map
// receives the value of each face. Mesh vertices may be listed that become vertices of the edges that pass them.
HRESULT ZEOQDPolyORMSubdivideSurface(ZEOIPolyMesh& mesh, ZEOPolyTrianglePartitionDefiner& partition, ZEOPolyBody*& body,
                                     ZEOMapOfPtrToInt* faceValues, const ZEORawCollint* linkedVertices = nullptr);
