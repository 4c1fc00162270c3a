/*
 * Walks the finished result in a fixed order: vertices, edges, faces, volumes, then the operand
 * faces in the unmet list, all between Begins and Ends. Where a cell's geometry was taken over
 * from an operand, that is announced just before the End call that closes the cell. All source
 * lists pass through one shared member, so the observer has to read each list during the call that
 * hands it over.
 */
#include <algorithm>

#include "BodyBuilder.h"
#include "ZEOPolyhedralInterfaces/ZEOIPolyPoint.h"
#include "ZEOPolyhedralObjects/ZEOPolyBody.h"
#include "ZEOPolyhedralObjects/ZEOPolyBodyIterators.h"
#include "ZEOPolyhedralObjects/ZEOPolyBodyNaryObserver.h"

// Reports the cells and their sources to the observer, which counts operands from 1.
namespace Arrangement {

// Returns an iterator over the sources. It is valid until the next call.
ZEOPolyBodyOperandCellIterator* BodyBuilder::MakeSourceIterator(const Sources& sources) const {
  _reportedSources.RemoveAll();
  for (const auto& source : sources)
    _reportedSources.Append(source.operand + 1, _core.operand[source.operand]->body.Get(), source.cell,
                            source.orientation);
  return &_reportedSources;
}

void BodyBuilder::Report(ZEOPolyBodyNaryObserver& observer) const {
  observer.Begins();
  std::vector<int> vertices;
  for (const auto& [vertex, cell] : _vertex) vertices.push_back(vertex);
  // The sources are fetched for all vertices at once, in the order of `_vertex`, so that index i
  // means the same vertex in both lists.
  std::vector<Sources> sources = _core.sources.GetSourcesOfVertices(vertices);
  for (std::size_t i = 0; i < _vertex.size(); ++i)
    ReportVertex(observer, _vertex[i].first, _vertex[i].second, sources[i]);
  for (const Edge& edge : _layout->edges) {
    // A negative edge number means that the edge copies no operand edge, so only its sources are
    // reported.
    if (const Layout::EdgeCopy& copy = edge.copy; copy.edge >= 0) {
      const OperandBody& operand = *_core.operand[copy.operand];
      observer.UneditedCurves(*edge.cell, *operand.edge[copy.edge].edge, *operand.body, copy.operand + 1,
                              copy.orientation);
    }
    observer.EndEdge(edge.cell, MakeSourceIterator(edge.sources));
  }
  for (const Face& face : _layout->faces) {
    if (face.isUnedited) {
      const OperandBody& operand = *_core.operand[face.operand];
      observer.UneditedSurface(*face.cell, *operand.face[face.face].face, *operand.body, face.operand + 1,
                               face.orientation, nullptr);
    }
    observer.EndFace(face.cell, MakeSourceIterator(face.sources));
  }
  ReportVolumes(observer);
  for (const auto& [operand, face] : _core.regions.unmet)
    observer.LeftOut(*_core.operand[operand]->face[face].face, *_core.operand[operand]->body);
  observer.Result();
  observer.Ends();
}

void BodyBuilder::ReportVertex(ZEOPolyBodyNaryObserver& observer, int vertex, ZEOPolyVertex* cell,
                               Sources& sources) const {
  // This shortens the caller's list, so the search below and EndVertex both see only the sources
  // that the rule accepts.
  std::erase_if(sources, [&](const auto& source) { return !_rule.IsSourceOfVertex(vertex, source.operand); });
  for (const auto& source : sources) {
    const OperandBody& operand = *_core.operand[source.operand];
    ZEOPolyVertex* sourceVertex = source.cell->CastToVertex();
    ZEOMathPoint place;
    // The order matters: the cast is tested for null before its points are read, and `place` is
    // compared only after it was filled. The comparison is exact, so a vertex shifted even
    // slightly doesn't count as unedited.
    if (!sourceVertex || operand.move ||
        ZEOPolyVertexPointIterator(sourceVertex).GetPoint()->GetPosition(place) != S_OK ||
        place != _mesh.GetPosition(vertex) || AreMerged(sources, source.operand))
      continue;
    observer.UneditedPoints(*cell, *sourceVertex, *operand.body, source.operand + 1);
    // One unedited source is enough, so later ones aren't announced.
    break;
  }
  observer.EndVertex(cell, MakeSourceIterator(sources));
}

// The sources of a volume are the operands' volumes that contain a part of it, except for thin parts that it took over.
void BodyBuilder::ReportVolumes(ZEOPolyBodyNaryObserver& observer) const {
  if (_volume.empty()) return;
  // Volume numbers start at 1, hence the extra entry; entry 0 is for what belongs to no volume.
  std::vector<Sources> sources(_choice.GetNbVolumes() + 1);
  for (int region = 0; region < _core.regions.nbRegions; ++region)
    if (_rule.IsSourceOfVolume(region) && !_choice.IsThin(region))
      std::ranges::copy(_core.regionSources[region], std::back_inserter(sources[_choice.GetVolume(region)]));
  // Regions are visited by number, so operands can alternate: if two regions of a volume give
  // operands 0, 1 and then 0, the sorted list has 0, 0, 1.
  for (Sources& list : sources) std::ranges::stable_sort(list, {}, &ZEOPolyArrangement::Source::operand);
  // Several volumes can carry the same number, since MakeVolumes may split one by its skins. Each
  // of them gets the whole list.
  for (const auto& [volume, number] : _volume) observer.EndVolume(volume, MakeSourceIterator(sources[number]));
}

}  // namespace Arrangement
