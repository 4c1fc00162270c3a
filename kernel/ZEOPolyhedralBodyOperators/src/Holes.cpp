#include "Holes.h"

#include <algorithm>
#include <array>
#include <map>
#include <vector>

#include "ZEOMathematics/ZEOMathPlane.h"
#include "ZEOPolygonalTools/ZEOPolyOutline2D.h"
#include "ZEOPolyhedralObjects/ZEOPolyBody.h"
#include "ZEOPolyhedralObjects/ZEOPolyCompactMeshConst.h"
#include "ZEOPolyhedralOperators/ZEOPolyMeshNormalComputer.h"
#include "arrangement/OperandBody.h"

namespace Arrangement {

namespace {

// A bar on the border of a hole, in the direction of the face that fills the hole.
struct HoleBar {
  int from, to;
  int cell;  // the face beyond the bar
  friend auto operator<=>(const HoleBar&, const HoleBar&) = default;
};

// Triangulates a flat loop. The triangles have the orientation of the loop. Returns false if the loop intersects
// itself.
bool TriangulateFlat(const std::vector<ZEOMathPoint>& corners, std::vector<std::array<int, 3>>& triangles) {
  ZEOMathVector normal;
  for (std::size_t i = 1; i + 1 < corners.size(); ++i)
    normal = normal + ((corners[i] - corners[0]) ^ (corners[i + 1] - corners[0]));
  if (normal.SquareNorm() == 0) return false;
  const ZEOMathPlane plane(corners[0], ZEOMathDirection(normal));
  ZEOPolyOutline2D outline;
  const int count = static_cast<int>(corners.size());
  for (int i = 0; i < count; ++i) {
    double u, v;
    plane.Project(corners[i], u, v);
    outline.places.emplace_back(u, v);
    outline.bars.push_back({i, (i + 1) % count, true});
  }
  return ZEOPolyTriangulateOutline(outline, triangles);
}

class HoleFiller {
 public:
  explicit HoleFiller(ZEOPolyBody& body) : _body(body), _operand(body, nullptr, ZEOPolyArrangement::Solid) {}

  void Run() {
    FindBars();
    std::vector<unsigned char> isDone(_bar.size());
    for (std::size_t i = 0; i < _bar.size(); ++i)
      if (!isDone[i]) Walk(static_cast<int>(i), isDone);
  }

 private:
  // Finds the bars around which the orientations of the triangles don't cancel. Together they form closed loops.
  void FindBars() {
    struct Use {
      Bar bar;
      int sense, cell;
    };
    std::vector<Use> uses;
    const Operand& flat = _operand.flat;
    for (int i = 0; i < flat.nbTriangles; ++i) {
      const auto& corner = flat.corner[i];
      const int cell = flat.GetCell(i), step = flat.cell[cell].GetStep();
      for (int k = 0; k < 3 && corner[2] >= 0 && step != 0; ++k) {
        const int from = corner[k], to = corner[(k + 1) % 3];
        uses.push_back({Bar(from, to), from < to ? step : -step, cell});
      }
    }
    std::stable_sort(uses.begin(), uses.end(), [](const Use& one, const Use& two) { return one.bar < two.bar; });
    for (std::size_t i = 0, next; i < uses.size(); i = next) {
      int sum = 0;
      for (next = i; next < uses.size() && uses[next].bar == uses[i].bar; ++next) sum += uses[next].sense;
      const auto [a, b] = uses[i].bar;
      for (; sum > 0; --sum) _bar.push_back({b, a, uses[i].cell});
      for (; sum < 0; ++sum) _bar.push_back({a, b, uses[i].cell});
    }
    std::sort(_bar.begin(), _bar.end());
  }

  // Follows the bars. Whenever the path returns to a vertex, a loop is complete.
  void Walk(int first, std::vector<unsigned char>& isDone) {
    std::vector<int> way;
    std::map<int, std::size_t> placeOf;  // by vertex: its position on the path
    for (int bar = first; bar >= 0;) {
      isDone[bar] = 1;
      placeOf.emplace(_bar[bar].from, way.size());
      way.push_back(bar);
      const int vertex = _bar[bar].to;
      if (const auto start = placeOf.find(vertex); start != placeOf.end()) {
        const std::vector<int> loop(way.begin() + static_cast<std::ptrdiff_t>(start->second), way.end());
        for (int done : loop) placeOf.erase(_bar[done].from);
        way.resize(way.size() - loop.size());
        Fill(loop);
      }
      bar = FindNext(vertex, isDone);
    }
  }

  int FindNext(int vertex, const std::vector<unsigned char>& isDone) const {
    auto next = std::lower_bound(_bar.begin(), _bar.end(), HoleBar{vertex, -1, -1});
    for (; next != _bar.end() && next->from == vertex; ++next)
      if (const auto number = next - _bar.begin(); !isDone[number]) return static_cast<int>(number);
    return -1;
  }

  void Fill(const std::vector<int>& loop) {
    if (loop.size() < 3) return;
    ZEORef mesh(ZEOPolyCompactMeshConst::New());
    const int count = static_cast<int>(loop.size());
    mesh->Initialize(1, count + 1, count, 1, 0);
    std::vector<ZEOMathPoint> corners;
    for (int bar : loop) corners.push_back(_operand.flat.position[_bar[bar].from]);
    for (const ZEOMathPoint& corner : corners) mesh->AddVertex(corner);
    std::vector<std::array<int, 3>> triangles;
    if (!TriangulateFlat(corners, triangles)) {
      // Connect all corners to the middle instead. If that gives folds, they are removed when the body is arranged with
      // itself.
      ZEOMathPoint sum;
      for (const ZEOMathPoint& corner : corners) sum = sum + corner;
      mesh->AddVertex(1.0 / count * sum);
      triangles.clear();
      for (int i = 0; i < count; ++i) triangles.push_back({i, (i + 1) % count, count});
    }
    for (const auto& [a, b, c] : triangles) mesh->AddTriangle(a + 1, b + 1, c + 1);
    ZEOPolyMeshNormalComputer::ComputeVertexNormals(mesh.Get());
    ZEOPolyFace* face = _body.MakeFace(mesh.Get());
    const int cell = _bar[loop[0]].cell, behind = _operand.flat.cell[cell].GetStep() > 0 ? 1 : 0;
    if (ZEOPolyVolume* volume = _body.GetVolume(_operand.flat.cell[cell].volume[behind]))
      _body.VolumeAddFace(volume, face, 1, 1);
  }

  ZEOPolyBody& _body;
  const OperandBody _operand;  // the body before any hole was filled
  std::vector<HoleBar> _bar;   // sorted
};

}  // namespace

void FillHoles(ZEOPolyBody& body) { HoleFiller(body).Run(); }

}  // namespace Arrangement
