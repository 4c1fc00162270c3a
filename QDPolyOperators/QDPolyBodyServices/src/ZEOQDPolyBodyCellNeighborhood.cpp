/*
 * Collects, for the edges and vertices of a topology, the faces and edges that meet there. The
 * build lists the domains to scan, then a builder visits their cells and finds or creates one
 * neighbourhood for each finite edge and vertex it meets, adding a use each time a face or wire
 * edge touches it. The queries then read these uses to give bounded cells, valences and the cells
 * to show in a report. The neighbourhoods are allocated on the heap and handed to the caller in
 * raw lists, so they must be released with the matching removal method. The search for
 * non-manifold edges goes through the whole cycle of build, query and removal.
 */
#include "QDPolyBodyServices/ZEOQDPolyBodyCellNeighborhood.h"

#include <algorithm>

#include "ZEOPolyhedralMathematics/ZEOHTable.h"
#include "ZEOQDModelInterfaces/ZEOTopology.h"
#include "ZEOTopologicalObjects/ZEOFetchAhead.h"

// ---------------------------------------------------------------------------------------------------------------------
// Edges

void ZEOQDPolyBodyEdgeNeighborhood::AddBoundedShellFace(ZEOFace& face, short side, ZEODomain& shell,
                                                        short orientation) {
  _Uses.push_back({&face, &shell, side, orientation});
}

// The lists run in parallel: entry i of each belongs to the same use. A face that meets the edge
// twice is listed twice, so the size counts uses, not distinct faces.
ZEOListPtrZEOFace ZEOQDPolyBodyEdgeNeighborhood::GetBoundedFaces(ZEORawCollint* sides, ZEOListPtrZEODomain* shells,
                                                                 ZEORawCollint* orientations) const {
  if (sides) sides->RemoveAll();
  if (shells) shells->RemoveAll();
  if (orientations) orientations->RemoveAll();
  ZEOListPtrZEOFace faces;
  for (const Use& use : _Uses) {
    faces.Append(use.face);
    if (sides) sides->Append(use.side);
    if (shells) shells->Append(use.shell);
    if (orientations) orientations->Append(use.orientation);
  }
  return faces;
}

ZEOCell* ZEOQDPolyBodyEdgeNeighborhood::GetCell() const { return &_Edge; }

void ZEOQDPolyBodyEdgeNeighborhood::GetParentsForReporting(ZEOListPtrZEOGeometry& parents) const {
  parents.RemoveAll();
  if (IsCandidateForReporting()) {
    parents.Append(&_Edge);
    return;
  }
  for (const Use& use : _Uses) parents.Append(use.face);
  // A face can touch the edge more than once, but is to be shown once.
  parents.RemoveDuplicates();
}

void ZEOQDPolyBodyEdgeNeighborhood::GetBoundedCells(ZEOListPtrZEOCell& cells, ZEORawCollint* orientations) const {
  // What goes out as orientations here are the sides of the faces, with 0 for a face that holds
  // the edge in its inside.
  cells = ZEOListPtrZEOCell(GetBoundedFaces(orientations));
}

// ---------------------------------------------------------------------------------------------------------------------
// Vertices

ZEOListPtrZEOEdge ZEOQDPolyBodyVertexNeighborhood::GetBoundedEdgesInContext(ZEOListPtrZEOFace& faces) const {
  faces.RemoveAll();
  ZEOListPtrZEOEdge edges;
  // Both lists get an entry for each use, so they stay parallel, and either entry can be null: a
  // wire edge has no face, and a vertex alone in a face has no edge.
  for (const Use& use : _Uses) {
    edges.Append(use.edge);
    faces.Append(use.face);
  }
  return edges;
}

ZEOCell* ZEOQDPolyBodyVertexNeighborhood::GetCell() const { return &_Vertex; }

// True if the vertex is isolated, the end of a single wire edge, or isolated in a single face.
unsigned char ZEOQDPolyBodyVertexNeighborhood::IsCandidateForReporting() const {
  return _Uses.empty() || (_Uses.size() == 1 && !(_Uses[0].edge && _Uses[0].face));
}

void ZEOQDPolyBodyVertexNeighborhood::GetParentsForReporting(ZEOListPtrZEOGeometry& parents) const {
  parents.RemoveAll();
  if (IsCandidateForReporting()) {
    parents.Append(&_Vertex);
    return;
  }
  // The faces must be counted for all uses before the second loop can tell a free border edge from
  // a shared one.
  ZEOMapOfPtrToInt nbFacesOf;  // by edge that borders faces
  for (const Use& use : _Uses) {
    if (!use.edge) parents.Append(use.face);
    if (!use.face) parents.Append(use.edge);
    if (use.edge && use.face) nbFacesOf.Set(use.edge, nbFacesOf.Get(use.edge) + 1);
  }
  // A free border edge shows the position better than its face.
  for (const Use& use : _Uses) {
    if (!use.edge || !use.face) continue;
    // At the corner of a single square face, both edges count 1 and are reported instead of the
    // face. At the corner of a closed box there are six uses, each of the three edges counts 2,
    // and the three faces remain once duplicates are removed.
    const bool isFreeBorder = nbFacesOf.Get(use.edge) == 1;
    parents.Append(isFreeBorder ? static_cast<ZEOGeometry*>(use.edge) : use.face);
  }
  parents.RemoveDuplicates();
}

// Counts entries of GetBoundedCells: 3 at the corner of a box, where each edge is used by two
// faces, and 2 for a wire edge that closes at this vertex.
int ZEOQDPolyBodyVertexNeighborhood::GetValence() const {
  ZEOListPtrZEOCell cells;
  GetBoundedCells(cells, nullptr);
  return cells.Size();
}

void ZEOQDPolyBodyVertexNeighborhood::GetBoundedCells(ZEOListPtrZEOCell& cells, ZEORawCollint* orientations) const {
  cells.RemoveAll();
  if (orientations) orientations->RemoveAll();
  ZEOSetOfPtr listed;
  for (const Use& use : _Uses) {
    const bool isListed = listed.Insert(use.edge) == S_FALSE;
    // Faces that share an edge repeat it, so only its first use counts. A use without a face comes
    // from a wire, where a second one is the other end of a closed edge and is kept.
    if (isListed && use.face) continue;
    // For a vertex alone in a face this entry is null, with orientation 2.
    cells.Append(use.edge);
    if (!orientations) continue;
    const bool isStart = use.edge && use.edge->GetStartVertex() == &_Vertex;
    const bool isEnd = use.edge && use.edge->GetEndVertex() == &_Vertex;
    // The start is tested first, so an edge that both starts and ends here gets 1.
    orientations->Append(isStart ? 1 : isEnd ? -1 : 2);
  }
}

// ---------------------------------------------------------------------------------------------------------------------
// All neighbourhoods of a topology

namespace {

struct ScannedDomain {
  ZEODomain* domain;
  ZEOVolume* volumeWithFullCells;  // null unless the domain lies in its matter
};

// Returns the domain itself, or the domains of a body. Lumps are replaced by the domains that bound their volumes.
std::vector<ScannedDomain> GetDomainsToScan(ZEOTopology& topology) {
  ZEOListPtrZEODomain domains;
  // A topology that is neither a domain nor a body leaves the list empty, which makes the build
  // fail.
  if (auto* domain = ZEOKVXCast<ZEODomain>(&topology)) domains.Append(domain);
  if (auto* body = ZEOKVXCast<ZEOBody>(&topology)) body->GetDomains(domains);
  std::vector<ScannedDomain> scanned;
  for (ZEODomain* domain : domains) {
    if (!ZEOKVXCast<ZEOLump>(domain)) {
      scanned.push_back({domain, nullptr});
      continue;
    }
    for (ZEOVolume* volume : domain->GetOrientedCells<ZEOVolume>()) {
      for (const auto& [bound, location] : volume->GetLocatedDomains()) {
        // Only a domain inside the volume's matter keeps the volume. For the others, null stops
        // the builder from marking their cells as full.
        scanned.push_back({bound, location == ZEOLocationInside ? volume : nullptr});
      }
    }
  }
  return scanned;
}

// Finds or creates the neighbourhoods while the cells are visited.
class Builder {
 public:
  Builder(ZEORawCollPV& vertices, ZEORawCollPV& edges, ZEOMapOfPtrToPtr& vertexMap, ZEOMapOfPtrToPtr& edgeMap)
      : _vertices(vertices), _edges(edges), _vertexMap(vertexMap), _edgeMap(edgeMap) {}

  // Adds the cells of the domain to the neighbourhoods of their edges and vertices, and appends them to the lists.
  void AddDomain(const ScannedDomain& scanned, ZEOListPtrZEOCell& cells, ZEORawCollint& orientations) {
    // The lists count from 1 and already hold the cells of earlier domains: after 6 cells, this
    // domain starts at 7. All its cells are appended before any is visited, so the fetch ahead
    // finds them in the list.
    const int first = cells.Size() + 1;
    for (int i = 1; i <= scanned.domain->GetNbCells(); ++i) {
      short orientation = 2;
      cells.Append(scanned.domain->GetCell(i, &orientation));
      orientations.Append(orientation);
    }
    for (int i = first; i <= cells.Size(); ++i) {
      ZEOFetchAhead(cells, i, ZEOFetched::BordersAndTheirCells);
      ZEOCell* cell = cells[i];
      // An infinite cell stays in the lists, so they remain parallel, but it gives no
      // neighbourhood.
      if (cell->IsInfinite()) continue;
      if (auto* face = ZEOKVXCast<ZEOFace>(cell)) AddFace(*face, *scanned.domain, static_cast<short>(orientations[i]));
      if (auto* edge = ZEOKVXCast<ZEOEdge>(cell)) AddWireEdge(*edge, scanned.volumeWithFullCells);
      if (auto* vertex = ZEOKVXCast<ZEOVertex>(cell)) AddLoneVertex(*vertex, scanned.volumeWithFullCells);
    }
  }

 private:
  void AddFace(ZEOFace& face, ZEODomain& shell, short orientation) {
    for (const ZEODomain* bound : face.GetDomains()) {
      for (const auto& [cell, inLoop] : bound->GetOrientedCells()) {
        if (auto* edge = ZEOKVXCast<ZEOEdge>(cell)) {
          // Orientation 2 marks an edge inside the face, with the face on both sides. It is stored
          // as side 0, which RetrieveNonManifoldEdgesInTopo later counts as two sides.
          const bool isInside = inLoop == 2;
          At(*edge).AddBoundedShellFace(face, isInside ? 0 : inLoop, shell, orientation);
          AddEnds(*edge, &face);
          // The second pass stands for the other side of the face. The edge then counts 2 at its
          // vertices, so GetParentsForReporting doesn't take it for a free border.
          if (isInside) AddEnds(*edge, &face);
        } else if (auto* vertex = ZEOKVXCast<ZEOVertex>(cell)) {
          At(*vertex).AddVertexInFace(face);
        }
      }
    }
  }
  // The edge gets a neighbourhood but no use, since no face is involved. Its vertices get a use
  // with a null face, by which they recognise a wire edge.
  void AddWireEdge(ZEOEdge& edge, ZEOVolume* volumeWithFullCells) {
    ZEOQDPolyBodyEdgeNeighborhood& around = At(edge);
    if (volumeWithFullCells) around.SetVolumeWithFullCell(volumeWithFullCells);
    AddEnds(edge, nullptr);
  }
  void AddLoneVertex(ZEOVertex& vertex, ZEOVolume* volumeWithFullCells) {
    // Asking for the neighbourhood creates it. Without further uses it stays empty, which marks
    // the vertex as isolated.
    ZEOQDPolyBodyVertexNeighborhood& around = At(vertex);
    if (volumeWithFullCells) around.SetVolumeWithFullCell(volumeWithFullCells);
  }
  void AddEnds(ZEOEdge& edge, ZEOFace* face) {
    // A closed edge has the same vertex at both ends and so adds two uses to it. An edge without
    // vertices adds none.
    for (ZEOVertex* vertex : {edge.GetStartVertex(), edge.GetEndVertex()}) {
      if (vertex) At(*vertex).AddBoundedEdge(edge, face);
    }
  }
  ZEOQDPolyBodyEdgeNeighborhood& At(ZEOEdge& edge) {
    return FindOrMake<ZEOQDPolyBodyEdgeNeighborhood>(edge, _edges, _edgeMap);
  }
  ZEOQDPolyBodyVertexNeighborhood& At(ZEOVertex& vertex) {
    return FindOrMake<ZEOQDPolyBodyVertexNeighborhood>(vertex, _vertices, _vertexMap);
  }
  // The list holds the neighbourhoods for later deletion, and the map only finds them again. Both
  // must get each new object, or it would leak or be created twice.
  template <class Neighborhood, class Cell>
  static Neighborhood& FindOrMake(Cell& cell, ZEORawCollPV& all, ZEOMapOfPtrToPtr& map) {
    Neighborhood* neighborhood = nullptr;
    if (!map.Locate(&cell, neighborhood)) {
      neighborhood = new Neighborhood(cell);
      all.Append(neighborhood);
      map.Insert(&cell, neighborhood);
    }
    return *neighborhood;
  }

  ZEORawCollPV& _vertices;
  ZEORawCollPV& _edges;
  ZEOMapOfPtrToPtr& _vertexMap;
  ZEOMapOfPtrToPtr& _edgeMap;
};

}  // namespace

HRESULT ZEOQDPolyBodyCellNeighborhood::BuildBodyCellNeighborhoods(
    ZEOTopology& topology, ZEOListPtrZEOCell& cells, ZEORawCollint& orientations, ZEORawCollPV& vertexNeighborhoods,
    ZEORawCollPV& edgeNeighborhoods, ZEOMapOfPtrToPtr* vertexMap, ZEOMapOfPtrToPtr* edgeMap) {
  // The builder needs the maps to find neighbourhoods again, so local ones serve when the caller
  // wants none.
  ZEOMapOfPtrToPtr ownVertexMap, ownEdgeMap;
  if (!vertexMap) vertexMap = &ownVertexMap;
  if (!edgeMap) edgeMap = &ownEdgeMap;
  cells.RemoveAll();
  orientations.RemoveAll();
  // This forgets the pointers without deleting what they point to. Neighbourhoods from an earlier
  // build must be released before the lists are used again.
  vertexNeighborhoods.RemoveAll();
  edgeNeighborhoods.RemoveAll();
  vertexMap->RemoveAll();
  edgeMap->RemoveAll();

  const std::vector<ScannedDomain> scanned = GetDomainsToScan(topology);
  if (scanned.empty()) return E_FAIL;
  Builder builder(vertexNeighborhoods, edgeNeighborhoods, *vertexMap, *edgeMap);
  for (const ScannedDomain& entry : scanned) builder.AddDomain(entry, cells, orientations);
  return S_OK;
}

HRESULT ZEOQDPolyBodyCellNeighborhood::BuildBodyCellNeighborhoods(ZEOTopology& topology, ZEOListPtrZEOCell& cells,
                                                                  ZEORawCollPV& vertexNeighborhoods,
                                                                  ZEORawCollPV& edgeNeighborhoods,
                                                                  ZEOMapOfPtrToPtr* vertexMap,
                                                                  ZEOMapOfPtrToPtr* edgeMap) {
  ZEORawCollint orientations;
  return BuildBodyCellNeighborhoods(topology, cells, orientations, vertexNeighborhoods, edgeNeighborhoods, vertexMap,
                                    edgeMap);
}

void ZEOQDPolyBodyCellNeighborhood::RemoveBodyCellNeigborhoods(ZEORawCollPV& neighborhoods, ZEOMapOfPtrToPtr* map) {
  // The map points to the same objects, so it is emptied along with them and keeps no dangling
  // pointers.
  if (map) map->RemoveAll();
  for (void* neighborhood : neighborhoods) delete static_cast<ZEOQDPolyBodyCellNeighborhood*>(neighborhood);
  neighborhoods.RemoveAll();
}

HRESULT ZEOQDPolyBodyCellNeighborhood::RetrieveNonManifoldEdgesInTopo(ZEOTopology& topology,
                                                                      std::vector<NonManifoldEdge>& edges) {
  edges.clear();
  ZEOListPtrZEOCell cells;
  ZEORawCollPV vertexNeighborhoods, edgeNeighborhoods;
  const HRESULT status = BuildBodyCellNeighborhoods(topology, cells, vertexNeighborhoods, edgeNeighborhoods);
  for (const void* neighborhood : edgeNeighborhoods) {
    const auto& around = *static_cast<const ZEOQDPolyBodyEdgeNeighborhood*>(neighborhood);
    ZEORawCollint sides, orientations;
    ZEOListPtrZEODomain shells;
    const ZEOListPtrZEOFace faces = around.GetBoundedFaces(&sides, &shells, &orientations);
    NonManifoldEdge found{around.GetEdge(), {}};
    for (int i = 1; i <= faces.Size(); ++i) {
      for (const int side : {1, -1}) {
        // A face on side 1 or -1 adds one entry, and one with side 0 adds two. The last value is 1
        // if the side agrees with the face's orientation in its shell: side 1 with orientation -1
        // gives -1.
        if (sides[i] != -side) found.sides.push_back({faces[i], shells[i], side == orientations[i] ? 1 : -1});
      }
    }
    // Two sides are the normal case, either two faces or one face around an inner edge. Three
    // faces give 3, and an inner edge that also borders another face gives 2 + 1 = 3.
    if (found.sides.size() > 2) edges.push_back(std::move(found));
  }
  RemoveBodyCellNeigborhoods(vertexNeighborhoods);
  RemoveBodyCellNeigborhoods(edgeNeighborhoods);
  return status;
}
