/*
 * Adds edges to a body along the borders of its face meshes where there are none yet. Faces are
 * grouped by the position array of their meshes, because vertex numbers can be compared only
 * within such a group. For each group, border bars without an edge are gathered, joined into
 * chains that stop at known or requested vertices, and turned into edges shared by the faces of
 * the group.
 */
#include "ZEOPolyhedralObjects/ZEOPolyBodyBoundingEdgesCreator.h"

#include <algorithm>
#include <utility>
#include <vector>

#include "ZEOPolyhedralObjects/ZEOPolyBarChains.h"
#include "ZEOPolyhedralObjects/ZEOPolyBodyIterators.h"
#include "ZEOPolyhedralObjects/ZEOPolyMeshBars.h"
#include "ZEOPolyhedralObjects/ZEOPolySurfaceVertex.h"
#include "ZEOPolyhedralObjects/ZEOPolySurfaceVertexLine.h"

ZEOPolyBodyBoundingEdgesCreator::VertexCreator::~VertexCreator() = default;

namespace {

// Faces with common vertex numbers, since their meshes are parts of the same mesh.
struct Group {
  // Identifies the group: meshes that return the same position array number their vertices alike.
  const ZEOMathPoint* positions;
  std::vector<ZEOPolyFace*> faces;
  std::vector<ZEOPolyBarSide> missing;  // border bars without an edge; `face` is the position in `faces`
  ZEOMapOfIntToPtr vertexAt;            // from mesh vertex to vertex
};

std::vector<Group> GroupFaces(const ZEOPolyBody& body) {
  std::vector<Group> groups;
  ZEOMapOfPtrToInt groupOf;
  for (int i = 1; i <= body.GetNbFaces(); ++i) {
    ZEOPolyFace* face = body.GetFace(i);
    const ZEOMathPoint* positions = face->GetSurface()->GetMesh()->GetView().position;
    int group = static_cast<int>(groups.size());
    // Insert returns S_OK only for a new array. For a known one the old entry stays, and the face
    // joins that group.
    if (groupOf.Insert(positions, group) == S_OK) {
      groups.push_back({positions, {}, {}, {}});
    } else {
      group = groupOf.Get(positions);
    }
    groups[group].faces.push_back(face);
  }
  return groups;
}

// Adds the vertices of the face to the map. Returns the bars on its edges, lower vertex first, sorted.
std::vector<std::pair<int, int>> ReadCells(const ZEOPolyFace& face, ZEOMapOfIntToPtr& vertexAt) {
  std::vector<std::pair<int, int>> bars;
  for (ZEOPolyFaceCellIterator it(&face); !it.End(); ++it) {
    if (it.GetVertex()) {
      vertexAt.Insert(it.GetSurfaceVertex()->GetVertexId(), it.GetVertex());
      continue;
    }
    const ZEOPolySurfaceVertexLine& line = *it.GetSurfaceVertexLine();
    const int last = line.GetNbVertices();
    vertexAt.Insert(line.GetVertexId(1), it.GetEdge()->GetStartVertex());
    vertexAt.Insert(line.GetVertexId(last), it.GetEdge()->GetEndVertex());
    for (int rank = 1; rank < last; ++rank) {
      // Only neighbours on the line make a bar: mesh vertices 4, 7, 9 give (4, 7) and (7, 9).
      bars.push_back(std::minmax({line.GetVertexId(rank), line.GetVertexId(rank + 1)}));
    }
  }
  std::sort(bars.begin(), bars.end());
  return bars;
}

void FindMissing(Group& group) {
  for (std::size_t i = 0; i < group.faces.size(); ++i) {
    // Reading the cells also fills vertexAt, so after the loop the map holds the vertices of all
    // faces in the group.
    const std::vector<std::pair<int, int>> covered = ReadCells(*group.faces[i], group.vertexAt);
    const ZEOPolyMeshBars bars(*group.faces[i]->GetSurface()->GetMesh());
    for (int half = 0; half < bars.GetNbHalves(); ++half) {
      if (!bars.IsBorder(half)) continue;
      const int start = bars.GetStart(half), end = bars.GetEnd(half);
      const std::pair<int, int> bar = std::minmax({start, end});
      if (!std::binary_search(covered.begin(), covered.end(), bar)) {
        // Keeps the direction of the half bar, while the ordered pair above serves only the
        // lookup.
        group.missing.push_back({start, end, static_cast<int>(i)});
      }
    }
  }
}

}  // namespace

HRESULT ZEOPolyBodyBoundingEdgesCreator::Run(ZEOPolyBody* body, VertexCreator* creator, void*) {
  if (!body) return E_FAIL;
  for (Group& group : GroupFaces(*body)) {
    FindMissing(group);
    // Chains have to stop where the body already has a vertex, and also where the creator asks for
    // one. Without a creator, only existing vertices count.
    ZEOHTable_D ends;
    for (ZEOMapOfIntToPtr::Iterator it(group.vertexAt); !it.End(); ++it) ends.Insert(it.GetKey());
    for (const ZEOPolyBarSide& side : group.missing) {
      if (creator && creator->IsVertexToCreate(body, group.faces[side.face], side.start)) ends.Insert(side.start);
    }
    for (const ZEOPolyBarChain& chain : ZEOPolyJoinBars(group.missing, ends)) {
      ZEORawCollint cuts;
      // A chain without ends is a closed loop with no vertex to start from, so it is cut at two
      // places. With 9 entries in chain.vertices, the cuts are 1 and (9 + 1) / 2 = 5.
      if (!chain.hasEnds) cuts = {1, (chain.vertices.Size() + 1) / 2};
      ZEOPolyMakeEdges(*body, chain, cuts, group.faces, group.vertexAt);
    }
  }
  return S_OK;
}
