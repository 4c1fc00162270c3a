#pragma once

#include <vector>

#include "WQ2CLAMP/ZEOColl.h"
#include "WQ2CLAMP/ZEOKVXUnknown.h"
#include "ZEOPolyhedralMathematics/ZEOHTable.h"
#include "ZEOPolyhedralObjects/ZEOPolySubMesh.h"
#include "ZEOSysTS/ZEOExport.h"

class ZEOIPolySurfaceVertexPositionConstLayer;
class ZEOPolyBody;
class ZEOPolyMeshBars;
class ZEOPolyTrianglePartitionDefiner;
struct ZEOPolyBarChain;

// Divides a mesh into parts whose triangles have the same value and are connected through bars. No triangle is split.
// Bars with more than two triangles also separate parts. A part that would meet itself at such a bar is divided, so
// that no face is branched.
class ZEO_KERNEL_API ZEOPolySurfaceSubdividor {
 public:
  // Selects where edges between the parts are split. Cuts are positions in the list of mesh vertices, from 1; the list
  // may already contain one.
  class ZEO_KERNEL_API EdgesVtxManager {
   public:
    virtual ~EdgesVtxManager();
    // The last vertex repeats the first. By default there are two cuts, half of the vertices apart.
    virtual void GetVerticesIdxAmongClosedEdge(const ZEORawCollint& vertices,
                                               const ZEOIPolySurfaceVertexPositionConstLayer& positions,
                                               ZEORawCollint& cuts);
    // By default there are no cuts.
    virtual void GetVerticesIdxAmongOpenEdge(const ZEORawCollint& vertices,
                                             const ZEOIPolySurfaceVertexPositionConstLayer& positions,
                                             ZEORawCollint& cuts);
  };

  // Both arguments must exist as long as this object.
  ZEOPolySurfaceSubdividor(ZEOIPolyMesh& mesh, ZEOPolyTrianglePartitionDefiner& partition)
      : _mesh(mesh), _partition(partition) {}

  // By default, a bar with more than two triangles makes the run fail.
  void AllowNonManifoldPolyBody() { _allowNonManifold = true; }
  // Sets the mesh vertices that get a polyhedral vertex where an edge passes them.
  void SetListOfSurfVtxLinkedToPolyVtx(const ZEORawCollint& vertices);
  // Not owned; null for the default.
  void SetEdgesVtxManager(EdgesVtxManager* manager) { _manager = manager; }

  // Both arguments may be null. The body receives a face for each part, with its sub-mesh and in the order of the
  // parts; edges between faces and along bars with more than two triangles; and vertices at the ends of these. Free
  // borders get no edges. The map receives the value of every face.
  HRESULT Run(ZEOPolyBody* body, ZEOMapOfPtrToInt* faceValues);

  // Counted from 1, sorted by their lowest triangle numbers.
  int GetNbSubMeshes() const { return static_cast<int>(_parts.size()); }
  ZEOPolySubMesh* GetSubMesh(int i) const;
  int GetSubMeshValue(int i) const;

  // Returns the longest chains of mesh vertices between two parts. They end at the free border and where more parts
  // meet; a closed chain repeats its first vertex. Counted from 1.
  int GetNbSplitEdges() const { return _splitEdges.Size(); }
  const ZEORawCollint& GetSplitEdge(int i) const { return _splitEdges[i]; }

 private:
  struct Part {
    ZEORef<ZEOPolySubMesh> mesh;
    int value;
  };

  std::vector<int> MakeParts(const ZEOPolyMeshBars& bars);
  static std::vector<ZEOPolyBarChain> FindChains(const ZEOPolyMeshBars& bars, const std::vector<int>& partOf);
  void BuildBody(ZEOPolyBody& body, const std::vector<ZEOPolyBarChain>& chains, ZEOMapOfPtrToInt* faceValues) const;
  ZEORawCollint GetCuts(const ZEOPolyBarChain& chain) const;

  ZEOIPolyMesh& _mesh;
  ZEOPolyTrianglePartitionDefiner& _partition;
  EdgesVtxManager* _manager = nullptr;
  ZEOHTable_D _linkedVertices;
  bool _allowNonManifold = false;

  std::vector<Part> _parts;
  ZEOColl<ZEORawCollint> _splitEdges;
};
