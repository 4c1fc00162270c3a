#include "FaceCheck.h"

#include <algorithm>
#include <atomic>
#include <optional>
#include <utility>

#include "ZEOPolyhedralBodyOperators/src/arrangement/Parallel.h"
#include "ZEOPolyhedralInterfaces/ZEOIPolyMesh.h"
#include "ZEOPolyhedralObjects/ZEOPolyBodyDiagnosis.h"
#include "ZEOPolyhedralObjects/ZEOPolyBodyIterators.h"
#include "ZEOPolyhedralObjects/ZEOPolyMeshBars.h"
#include "ZEOPolyhedralObjects/ZEOPolyMeshTools.h"
#include "ZEOPolyhedralObjects/ZEOPolySubMesh.h"
#include "ZEOPolyhedralObjects/ZEOPolySurfaceVertex.h"
#include "ZEOPolyhedralObjects/ZEOPolySurfaceVertexLine.h"

namespace Checks {

namespace {

using Diagnosis = ZEOPolyBodyDiagnosis;

class FaceChecker {
 public:
  explicit FaceChecker(ZEOPolyFace& face)
      : _face(face),
        _mesh(*face.GetSurface()->GetMesh()),
        _bars(GetKnownBars(_mesh) ? *GetKnownBars(_mesh) : _ownBars.emplace(_mesh)) {}

  FaceReport Run() {
    if (_bars.GetNbTriangles() == 0) {
      Add(Diagnosis::eBadFace_BadTriangles, &_face);
      _report.hasFreeBorder = true;
      return std::move(_report);
    }
    CheckBars();
    CheckParts();
    FindBorder();
    for (ZEOPolyFaceCellIterator it(&_face); !it.End(); ++it) {
      if (it.GetEdge())
        AddEdge(*it.GetEdge(), *it.GetSurfaceVertexLine());
      else
        AddIsolatedVertex(*it.GetVertex(), it.GetSurfaceVertex()->GetVertexId());
    }
    CheckPlaces();
    CheckCover();
    return std::move(_report);
  }

 private:
  static const ZEOPolyMeshBars* GetKnownBars(const ZEOIPolyMesh& mesh) {
    const auto* part = dynamic_cast<const ZEOPolySubMesh*>(&mesh);
    return part ? part->GetBars() : nullptr;
  }

  void Add(unsigned int error, ZEOPolyCell* cell) { _report.findings.push_back({error, cell}); }

  void CheckBars() {
    std::atomic<bool> isTurned = false, isDoubled = false;
    Arrangement::ForEach(_bars.GetNbTriangles(), Arrangement::LongBlock, [&](int triangle) {
      const std::array<int, 3>& corners = _bars.GetCorners(triangle);
      for (int side = 0; side < 3; ++side) {
        // The half-bars of a bar are linked in ascending order, so each pair is seen once.
        for (int last = 3 * triangle + side, next; (next = _bars.GetAround(last)) > last; last = next) {
          const int other = ZEOPolyMeshBars::TriangleOf(next), otherSide = next - 3 * other;
          const std::array<int, 3>& otherCorners = _bars.GetCorners(other);
          if (otherCorners[(otherSide + 2) % 3] == corners[(side + 2) % 3]) isDoubled = true;
          if (otherCorners[otherSide] == corners[side] && _bars.CountAround(next) == 2) isTurned = true;
        }
      }
    });
    if (_bars.IsBranched()) Add(Diagnosis::eBadFace_NonManifoldSurface, &_face);
    if (isTurned) Add(Diagnosis::eBadFace_NonConsistentOrientation, &_face);
    if (isDoubled) Add(Diagnosis::eBadFace_DuplicateTriangles, &_face);
  }

  // All triangles must be connected by bars.
  void CheckParts() {
    if (_bars.CountParts() > 1) Add(Diagnosis::eBadFace_NonContiguousSurface, &_face);
  }

  // ---- Edges on the mesh ----

  // A bar on the border of the mesh, in the direction of its triangle.
  struct BorderBar {
    int start, end;
    bool isCovered = false;

    bool operator<(const BorderBar& other) const {
      return start != other.start ? start < other.start : end < other.end;
    }
  };

  void FindBorder() {
    for (int half = 0; half < _bars.GetNbHalves(); ++half)
      if (_bars.IsBorder(half)) _border.push_back({_bars.GetStart(half), _bars.GetEnd(half)});
    std::sort(_border.begin(), _border.end());
  }
  BorderBar* FindBorderBar(int start, int end) {
    const auto found = std::lower_bound(_border.begin(), _border.end(), BorderBar{start, end});
    return found != _border.end() && found->start == start && found->end == end ? &*found : nullptr;
  }

  // Checks the line of an edge on the mesh. It must follow the border from end to end, with the face on one side, or
  // lie inside the face.
  void AddEdge(ZEOPolyEdge& edge, const ZEOPolySurfaceVertexLine& line) {
    const int count = line.GetNbVertices(), use = _nbUses++;
    _places.push_back({line.GetVertexId(1), use, Place::End, edge.GetStartVertex()});
    _places.push_back({line.GetVertexId(count), use, Place::End, edge.GetEndVertex()});
    int side = 0;
    bool isOnMesh = true, isCoveredTwice = false;
    for (int rank = 1; rank < count; ++rank) {
      const int start = line.GetVertexId(rank), end = line.GetVertexId(rank + 1);
      if (rank > 1) _places.push_back({start, use, Place::Passage, &edge});
      BorderBar* bar = FindBorderBar(start, end);
      int sideHere = bar ? 1 : 0;
      if (!bar && (bar = FindBorderBar(end, start))) sideHere = -1;
      if (!bar && !IsBar(start, end)) {
        isOnMesh = false;
        if (!IsUsed(start) || !IsUsed(end)) return Add(Diagnosis::eBadEdge_InvalidSurfaceVertex, &edge);
      }
      if (bar) isCoveredTwice |= std::exchange(bar->isCovered, true);
      if (rank == 1) side = sideHere;
      isOnMesh &= side == sideHere;
    }
    if (!isOnMesh || isCoveredTwice)
      Add(Diagnosis::eBadFace_NonMatchingSurfaceVertexLine, &_face);
    else
      _report.uses.push_back({edge.GetCellTag(), _face.GetCellTag(), side});
  }

  void AddIsolatedVertex(ZEOPolyVertex& vertex, int place) {
    _places.push_back({place, _nbUses++, Place::Isolated, &vertex});
    if (!IsUsed(place)) Add(Diagnosis::eBadFace_UnreferencedVertices, &_face);
  }

  // Creates the neighbourhood at the first call. It is only needed away from the border, so few faces have one.
  const ZEOIPolySurfaceVertexFacetNeighborhood& GetNeighborhood() {
    if (!_neighborhood) _mesh.GetVertexFacetNeighborhood(_neighborhood.Out());
    return *_neighborhood;
  }
  bool IsBar(int start, int end) {
    ZEORawCollint triangles;
    return ZEOPolyMeshGetFacetNeighborsOfBar(_mesh, GetNeighborhood(), start, end, triangles) == S_OK;
  }
  bool IsUsed(int vertex) {
    ZEORawCollint triangles;
    return GetNeighborhood().GetTrianglesAroundVertex(vertex, triangles) == S_OK;
  }

  // ---- Cells at mesh vertices ----

  // What a mesh vertex is for a cell: the end of an edge, an isolated vertex, or a vertex that an edge passes.
  struct Place {
    enum Kind { End, Isolated, Passage };

    int meshVertex;
    int use;  // number of the line or vertex that put the cell here; an edge on a seam has two
    Kind kind;
    ZEOPolyCell* cell;
  };

  // At a mesh vertex, there may either be one vertex cell, at which all edges there end, or one edge that passes.
  void CheckPlaces() {
    std::stable_sort(_places.begin(), _places.end(), [](const Place& one, const Place& two) {
      return one.meshVertex != two.meshVertex ? one.meshVertex < two.meshVertex : one.kind < two.kind;
    });
    for (auto first = _places.begin(), place = first; place != _places.end(); ++place) {
      if (place->meshVertex != first->meshVertex) first = place;
      if (place != first) CheckPlace(*first, *place);
    }
  }
  void CheckPlace(const Place& first, const Place& other) {
    if (other.kind != Place::Passage) {
      if (other.cell != first.cell) Add(Diagnosis::eBadVertex_OnVertex, other.cell);
    } else if (first.kind == Place::End) {
      Add(Diagnosis::eBadEdge_OnVertex, other.cell);
    } else if (first.kind == Place::Isolated) {
      Add(Diagnosis::eBadVertex_OnEdge, first.cell);
    } else if (other.cell != first.cell || other.use == first.use) {
      Add(Diagnosis::eBadEdge_SelfIntersecting, other.cell);
    }
  }

  void CheckCover() {
    _report.hasFreeBorder =
        std::any_of(_border.begin(), _border.end(), [](const BorderBar& bar) { return !bar.isCovered; });
    if (_report.hasFreeBorder) Add(Diagnosis::eBadFace_WithoutBoundingEdges, &_face);
  }

  ZEOPolyFace& _face;
  const ZEOIPolyMesh& _mesh;
  std::optional<ZEOPolyMeshBars> _ownBars;  // empty if the mesh has them already
  const ZEOPolyMeshBars& _bars;
  ZEORef<ZEOIPolySurfaceVertexFacetNeighborhood> _neighborhood;
  std::vector<BorderBar> _border;  // sorted
  std::vector<Place> _places;
  int _nbUses = 0;
  FaceReport _report;
};

}  // namespace

FaceReport CheckFace(ZEOPolyFace& face) { return FaceChecker(face).Run(); }

}  // namespace Checks
