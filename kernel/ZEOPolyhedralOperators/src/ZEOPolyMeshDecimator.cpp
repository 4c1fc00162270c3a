#include "ZEOPolyhedralOperators/ZEOPolyMeshDecimator.h"

#include <tbb/parallel_for.h>

#include <algorithm>
#include <utility>

#include "ZEOPolyhedralMathematics/ZEOPolyMathGeoDistanceUtil.h"
#include "decimation/Collapser.h"

namespace {

using Distance = ZEOPolyMathGeoDistanceUtil;

// Chooses the points of an edge. Between two kept ones, the old points lie near the new bar.
class EdgeThinner {
 public:
  EdgeThinner(const ZEOPolyMeshComplex& mesh, double deviation, double maxAngle)
      : _mesh(mesh), _squareDeviation(deviation * deviation), _maxAngle(maxAngle) {}

  void Choose(const std::vector<int>& edge, std::vector<char>& isKept) const {
    const int last = static_cast<int>(edge.size()) - 1;
    // A closed edge keeps three points.
    const int reach = edge.front() == edge.back() ? std::max(last / 3, 1) : last;
    for (int from = 0; from < last;) {
      isKept[edge[from]] = 1;
      int to = from + 1;
      for (int step = 1; step > 0;) {
        const int farther = std::min({to + step, last, from + reach});
        if (farther > to && IsNear(edge, from, farther)) {
          to = farther;
          step *= 2;
        } else {
          step /= 2;
        }
      }
      from = to;
    }
    isKept[edge[last]] = 1;
  }

 private:
  const ZEOMathPoint& At(const std::vector<int>& edge, int rank) const { return _mesh.position[edge[rank]]; }

  bool IsNear(const std::vector<int>& edge, int from, int to) const {
    double turn = 0;
    for (int k = from + 1; k < to; ++k) {
      if (_mesh.isFixed[edge[k]]) return false;
      if (Distance::SqDistanceMin_PointSegment(At(edge, k), At(edge, from), At(edge, to), 0) > _squareDeviation) {
        return false;
      }
      if (_maxAngle < 0) continue;
      turn += (At(edge, k) - At(edge, k - 1)).GetAngleTo(At(edge, k + 1) - At(edge, k));
      if (turn > _maxAngle) return false;
    }
    return true;
  }

  const ZEOPolyMeshComplex& _mesh;
  const double _squareDeviation, _maxAngle;
};

// First each part by itself, then what is left between them. So the result doesn't depend on the number of threads, and
// what is near in space is near in time. Triangles that turn much make folds, so those collapses come last: rough
// surfaces need them.
void CollapsePoints(Decimation::SharedState& shared, const std::function<bool()>& continues) {
  using Decimation::Collapser;
  constexpr double LittleTurn = 0.55, LargeTurn = 1.3;
  shared.DivideIntoParts();
  shared.mark.assign(shared.mesh.position.size(), 0);
  if (shared.nbParts > 1) {
    std::vector<std::vector<int>> ofPart(shared.nbParts);
    for (const int point : shared.FindActivePoints(true)) ofPart[shared.partOf[point]].push_back(point);
    tbb::parallel_for(0, shared.nbParts,
                      [&](int part) { Collapser(shared, part, LittleTurn).Run(std::move(ofPart[part])); });
  }
  for (const double maxTurn : {LittleTurn, LargeTurn}) {
    if (continues && !continues()) return;
    std::ranges::fill(shared.mark, 0);
    Collapser(shared, -1, maxTurn).Run(shared.FindActivePoints(maxTurn == LargeTurn));
    std::ranges::fill(shared.refusals, 0);
  }
}

}  // namespace

int ZEOPolyMeshDecimator::Run(ZEOPolyMeshComplex& mesh) const {
  std::vector<char> isKept(mesh.position.size());
  const EdgeThinner thinner(mesh, _edgeDeviation, _maxAngle);
  for (const std::vector<int>& edge : mesh.edges) thinner.Choose(edge, isKept);
  const auto countGone = [&mesh] {
    return std::ranges::count_if(mesh.corner, [](const auto& corner) { return corner[0] < 0; });
  };
  const auto nbBefore = countGone();
  Decimation::SharedState shared(mesh, _faceDeviation, _leastHeight, isKept);
  CollapsePoints(shared, _continues);
  mesh.triangleOf = std::move(shared.triangleOf);
  return static_cast<int>(countGone() - nbBefore);
}
