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

// Cuts a mesh into parts that hang together over bars and have one value. No triangle is cut. Bars with more than two
// triangles also part what lies around them; a part that would come back to such a bar is divided, so that no face
// branches.
class ZEO_KERNEL_API ZEOPolySurfaceSubdividor {
 public:
  // Chooses where edges between the parts are cut into several ones. Cuts are positions in the list of mesh vertices,
  // from 1, and the list may hold one already.
  class ZEO_KERNEL_API EdgesVtxManager {
   public:
    virtual ~EdgesVtxManager();
    // The last vertex repeats the first. By default there are two cuts, half a turn apart.
    virtual void GetVerticesIdxAmongClosedEdge(const ZEORawCollint& vertices,
                                               const ZEOIPolySurfaceVertexPositionConstLayer& positions,
                                               ZEORawCollint& cuts);
    // By default no cut.
    virtual void GetVerticesIdxAmongOpenEdge(const ZEORawCollint& vertices,
                                             const ZEOIPolySurfaceVertexPositionConstLayer& positions,
                                             ZEORawCollint& cuts);
  };

  // Both must live as long as this object.
  ZEOPolySurfaceSubdividor(ZEOIPolyMesh& mesh, ZEOPolyTrianglePartitionDefiner& partition)
      : _mesh(mesh), _partition(partition) {}

  // Without it a bar with more than two triangles makes the run fail.
  void AllowNonManifoldPolyBody() { _allowNonManifold = true; }
  // Mesh vertices that get a polyhedral vertex where an edge passes them.
  void SetListOfSurfVtxLinkedToPolyVtx(const ZEORawCollint& vertices);
  // Not owned; null for the default.
  void SetEdgesVtxManager(EdgesVtxManager* manager) { _manager = manager; }

  // Both arguments may be null. The body receives a face for each part, on its sub-mesh and in the order of the parts;
  // edges between faces and along bars with more than two triangles; and vertices at their ends. Free borders get no
  // edge. The map receives every face with its value.
  HRESULT Run(ZEOPolyBody* body, ZEOMapOfPtrToInt* faceValues);

  // Counted from 1, by the lowest triangle number.
  int GetNbSubMeshes() const { return static_cast<int>(_parts.size()); }
  ZEOPolySubMesh* GetSubMesh(int i) const;
  int GetSubMeshValue(int i) const;

  // The longest chains of mesh vertices between two parts. They end at the free border and where more parts meet; a
  // closed one repeats its first vertex. Counted from 1.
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
