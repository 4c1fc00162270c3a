#include "MeshCurves.h"

#include <algorithm>
#include <memory>

#include "ZEOFuzzyPolyOper/ZEOPolySubMeshInclusionTree.h"
#include "ZEOPolyhedralObjects/ZEOPolySurfaceBorderLoopsExtractor.h"

int MeshCurves::AddPointBetween(int a, int b, const ZEOMathPoint& position, int triangle) {
  const MCPoint &start = points[a], &end = points[b];
  MCPoint point;
  point.position = position;
  if (offset.ConstructMeshPointDefOnSegment(start.place, end.place, position, point.place, triangle) < 0) return -1;
  if (start.border == end.border && start.border >= 0) {
    const double length = borders[start.border].along.back();
    const double toStart = position.DistanceTo(start.position), toEnd = position.DistanceTo(end.position);
    double way = end.along - start.along;
    if (way > length / 2) way -= length;  // The shorter way round.
    if (way < -length / 2) way += length;
    point.border = start.border;
    point.along = start.along + (toStart + toEnd > 0 ? toStart / (toStart + toEnd) * way : 0);
    if (point.along < 0) point.along += length;
    if (point.along >= length) point.along -= length;
  }
  points.push_back(point);
  return static_cast<int>(points.size()) - 1;
}

ZEOMathPoint MeshCurves::GetPlaceOnBorder(const MCPoint& point) const {
  const InputBorder& border = borders[point.border];
  const std::size_t bar = std::ranges::upper_bound(border.along, point.along) - border.along.begin() - 1;
  const double ratio = (point.along - border.along[bar]) / (border.along[bar + 1] - border.along[bar]);
  const int start = border.vertices[bar], end = border.vertices[(bar + 1) % border.vertices.size()];
  return (1 - ratio) * input.GetPosition(start) + ratio * input.GetPosition(end);
}

void MeshCurves::ExtractBorderLoops() {
  subMeshes.clear();
  const std::unique_ptr<ZEOPolySubMeshInclusionTree> pieces(ZEOCreatePolySubMeshInclusionTree(&_OffsetMesh, tolerance));
  pieces->GenerateSubmeshes();
  for (int k = 0; k < pieces->GetNbSubMeshes(); ++k) {
    OffsetSubMesh& piece = subMeshes.emplace_back();
    piece.mesh = ZEORef<ZEOIPolyMesh>::Share(&pieces->GetSubMesh(k));
    ZEOPolySurfaceBorderLoopsExtractor extractor(piece.mesh.Get());
    extractor.Run();  // Borders that cannot be closed are left out.
    for (ZEOPolySurfaceBorderLoopsExtractor::LoopIterator loop(extractor); !loop.End(); ++loop) {
      std::vector<int>& vertices = piece.borderLoops.emplace_back();
      for (ZEOPolySurfaceBorderLoopsExtractor::LoopVertexIterator vertex(loop); !vertex.End(); ++vertex) {
        vertices.push_back(vertex.GetVertexId());
      }
    }
    piece.isUseful = piece.IsClosed();
  }
}
