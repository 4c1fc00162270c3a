/*
 * Builds the body in a fixed order of steps, as each reads members that earlier ones have filled.
 * The layout is made anew from the choice while MergeThinEnds returns true, and then stays. Edge
 * ends and free vertices are picked from it, triangles are counted and gathered by face, and cells
 * are made before volumes. The check at the end decides whether the caller gets the body.
 */
#include "BodyBuilder.h"

#include <algorithm>

#include "ZEOPolyhedralObjects/ZEOPolyBody.h"

// The steps: the rule's Choice, its Layout, then the cells. They are made in BodyBuilderMeshes.cpp, …Cells.cpp and
// …Volumes.cpp. BodyBuilderReport.cpp reports them to the observer.
namespace Arrangement {

BodyBuilder::BodyBuilder(const ZEOPolyArrangement& arrangement, const ZEOPolyArrangement::Core& core,
                         const ZEOPolyArrangementRule& rule)
    : _arrangement(arrangement), _core(core), _rule(rule), _mesh(*core.mesh), _choice(arrangement, core, rule) {}

HRESULT BodyBuilder::Run(ZEOPolyBody*& result, ZEOPolyBodyNaryObserver* observer) {
  do _layout.emplace(_arrangement, _core, _rule, _choice);
  while (MergeThinEnds());
  ChooseVertices();
  // Returning here leaves the caller's `result` untouched. From the next line on it is null, and
  // it is set again only after Certify has accepted the body.
  if (_layout->faces.empty() && _layout->edges.empty() && _vertex.empty()) return S_FALSE;
  _result = ZEORef<ZEOPolyBody>(std::exchange(result, nullptr));
  // Must come before MakeCells, which asks `_choice` for the number of volumes to pick the kind of
  // a new body.
  DropVolumesWithoutFaces();
  CountTriangles();
  FindCopies();
  GatherTriangles();
  MakeCells();
  MakeVolumes();
  SetType();
  if (!_core.Certify(*_result, GetKeptSheets())) return E_FAIL;
  if (observer) Report(*observer);
  result = _result.Detach();
  return S_OK;
}

std::vector<bool> BodyBuilder::GetKeptSheets() const {
  std::vector<bool> isKept;
  for (int face : _layout->faceOf) isKept.push_back(face >= 0);
  return isKept;
}

// If all matter was thin, nothing may be left of its skin.
void BodyBuilder::DropVolumesWithoutFaces() {
  const auto boundsVolume = [](const Face& face) { return face.volume[0] != 0 || face.volume[1] != 0; };
  if (std::ranges::any_of(_layout->faces, boundsVolume)) return;
  _choice.DropVolumes();
}

void BodyBuilder::ChooseVertices() {
  std::vector<int> vertices;
  for (const Edge& edge : _layout->edges) vertices.insert(vertices.end(), {edge.vertex.front(), edge.vertex.back()});
  // Free vertices lie on no kept bar or face.
  std::vector<int> candidates, used;
  for (const auto& mark : _core.vertexMark) candidates.push_back(mark.vertex);
  const Band& band = _mesh.band;
  for (int i = 0; i < band.GetNbVertices(); ++i)
    if (band.shared[i] && band.mergedInto[i] == i) candidates.push_back(_mesh.GetBandVertex(i));
  std::sort(candidates.begin(), candidates.end());
  candidates.erase(std::unique(candidates.begin(), candidates.end()), candidates.end());
  std::erase_if(candidates, [&](int vertex) { return !_rule.KeepVertex(_arrangement, vertex); });
  if (!candidates.empty()) {
    for (const Edge& edge : _layout->edges) used.insert(used.end(), edge.vertex.begin(), edge.vertex.end());
    for (const BarUse& use : _core.regions.use)
      if (_choice.Get(use).sense != 0)
        for (int v : _mesh.GetVertices(use.triangle)) used.push_back(v);
    std::sort(used.begin(), used.end());
    // Both lists must be sorted here. With candidates 3, 5, 8 and used 5, 5, 9, vertices 3 and 8
    // are added.
    std::set_difference(candidates.begin(), candidates.end(), used.begin(), used.end(), std::back_inserter(vertices));
  }
  SortByKey(vertices, [](int vertex) { return vertex; });
  // Edges that meet, or one that is closed, bring the same end several times, but a vertex must
  // have one entry and one cell.
  vertices.erase(std::unique(vertices.begin(), vertices.end()), vertices.end());
  for (int vertex : vertices) _vertex.emplace_back(vertex, nullptr);
}

}  // namespace Arrangement
