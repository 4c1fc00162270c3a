#include "ZEOPolyhedralOperators/ZEOPolyMeshDecimator.h"

#include <algorithm>
#include <utility>

#include "ZEOPolyhedralMathematics/ZEOPolyMathGeoDistanceUtil.h"
#include "ZEOPolyhedralMathematics/ZEOPolyParallel.h"
#include "decimation/Collapser.h"

namespace {

using Distance = ZEOPolyMathGeoDistanceUtil;

// Chooses the points to keep on an edge. The old points between two of them are near the new bar.
class EdgeThinner {
 public:
  EdgeThinner(const ZEOPolyMeshComplex& mesh, double deviation, double maxAngle)
      : _mesh(mesh), _squareDeviation(deviation * deviation), _maxAngle(maxAngle) {}

  void Choose(const std::vector<int>& edge, std::vector<char>& isKept) const {
    const int last = static_cast<int>(edge.size()) - 1;
    // A closed edge has to keep three points.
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

// Limits for the angle by which a triangle may turn. Large turns create folds, but rough surfaces need them, so these
// collapses come last.
constexpr double LittleTurn = 0.55, LargeTurn = 1.3;

// Simplifies each part separately. Thus the result doesn't depend on the number of threads, and points that are close
// in space are processed soon after each other, which suits the caches.
void CollapseParts(Decimation::SharedState& shared) {
  shared.DivideIntoParts();
  if (shared.nbParts == 1) return;
  std::vector<std::vector<int>> ofPart(shared.nbParts);
  for (const int point : shared.FindActivePoints(true)) ofPart[shared.partOf[point]].push_back(point);
  std::vector<Decimation::History> histories(shared.nbParts);
  shared.mark.assign(shared.mesh.position.size(), 0);
  Parallel::RunTasks(shared.nbParts, [&](int part) {
    histories[part].Reserve(ofPart[part].size());
    Decimation::Collapser(shared, part, LittleTurn, histories[part]).Run(std::move(ofPart[part]));
  });
  shared.history.Join(histories);
}

void Collapse(Decimation::SharedState& shared, double maxTurn, std::vector<int> points) {
  shared.mark.assign(shared.mesh.position.size(), 0);
  Decimation::Collapser(shared, -1, maxTurn, shared.history).Run(std::move(points));
  // Points that were rejected for good are only tried again once a neighbour has changed.
  shared.refusals = shared.isSettled;
}

// Checks the triangles that have changed since the last call.
Parallel::RawVector<int> FindUnwanted(const ZEOPolyMeshComplex& mesh, std::vector<std::array<int, 3>>& known,
                                      const ZEOPolyMeshDecimator::TriangleCheck& isUnwanted) {
  const auto unwanted = Parallel::Select(known.size(), Parallel::ShortBlock, [&](int t) {
    return mesh.corner[t][0] >= 0 && mesh.corner[t] != known[t] && isUnwanted(mesh, t);
  });
  known = mesh.corner;
  return unwanted;
}

}  // namespace

void ZEOPolyMeshDecimator::Run(ZEOPolyMeshComplex& mesh, const TriangleCheck& isUnwanted,
                               const MeshCheck& findTooNear) const {
  using Remedy = Decimation::SharedState::Remedy;
  constexpr int MaxHalvings = 8;
  std::vector<char> isKept(mesh.position.size());
  const EdgeThinner thinner(mesh, _edgeDeviation, _maxAngle);
  for (const std::vector<int>& edge : mesh.edges) thinner.Choose(edge, isKept);
  std::vector<std::array<int, 3>> known = mesh.corner;
  Decimation::SharedState shared(mesh, _faceDeviation, _leastHeight, isKept, !_isForVerticesOnly);
  const auto continues = [this] { return !_continues || _continues(); };

  CollapseParts(shared);
  if (continues()) Collapse(shared, LittleTurn, shared.FindActivePoints(false));
  if (continues()) Collapse(shared, LargeTurn, shared.FindActivePoints(true));
  for (int nbHalvings = 0; continues();) {
    if (!shared.TakeBack(FindUnwanted(mesh, known, isUnwanted), Remedy::OtherPoint)) {
      const Remedy remedy = ++nbHalvings > MaxHalvings ? Remedy::Nothing : Remedy::HalfDeviation;
      if (!shared.TakeBack(findTooNear(mesh), remedy)) break;
    }
    const std::vector<int> active = shared.FindActivePoints(false);
    Collapse(shared, LittleTurn, active);
    Collapse(shared, LargeTurn, active);
  }
}
