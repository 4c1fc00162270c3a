#include "ZEOPolyhedralBodyOperators/ZEOPolyBodyRayCastingOper.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <tuple>

#include "ZEOPolyhedralMathematics/ZEOHTable.h"
#include "ZEOPolyhedralMathematics/ZEOPolyExactArithmetic.h"
#include "ZEOPolyhedralMathematics/ZEOPolyParallel.h"

namespace {

// A ray in the frame of a tree, along one axis after a shear (the method of Woop, Benthin and Wald). Each point is
// sheared independently, so triangles agree on the bars and vertices that they share.
class ShearedRay {
 public:
  ShearedRay(const ZEOMathPoint& origin, const ZEOMathVector& direction) : _origin(origin), _direction(direction) {
    for (int axis = 0; axis < 3; ++axis) {
      if (std::abs(direction.GetCoord(axis)) > std::abs(direction.GetCoord(_along))) _along = axis;
    }
    _x = (_along + 1) % 3;
    _y = (_along + 2) % 3;
  }

  // Also returns true for boxes that the half-line misses by no more than rounding.
  bool Meets(const ZEOMathBox& box) const {
    const double margin =
        1e-12 * std::max({_origin.GetMagnitude(), box.GetLow().GetMagnitude(), box.GetHigh().GetMagnitude()});
    double first = 0, last = HUGE_VAL;
    for (int axis = 0; axis < 3; ++axis) {
      const double low = box.GetLow().GetCoord(axis) - margin - _origin.GetCoord(axis);
      const double high = box.GetHigh().GetCoord(axis) + margin - _origin.GetCoord(axis);
      const double speed = _direction.GetCoord(axis);
      if (speed == 0.0) {
        if (low > 0 || high < 0) return false;
        continue;
      }
      const double one = low / speed, other = high / speed;
      first = std::max(first, std::min(one, other));
      last = std::min(last, std::max(one, other));
    }
    return first <= last * (1 + 1e-12);
  }

  // Where the ray passes through a triangle. `ends` are the end points of the bar, or the vertex, through which it
  // passes; none inside the triangle.
  struct Crossing {
    double param;  // distance from the origin, in lengths of the direction
    int nbEnds = 0;
    std::array<ZEOMathPoint, 2> ends;
  };
  bool Cross(const ZEOMathPoint (&p)[3], Crossing& crossing) const {
    ZEOMathPoint2D q[3];
    for (int k = 0; k < 3; ++k) {
      const ZEOMathVector offset = p[k] - _origin;
      const double steps = offset.GetCoord(_along) / _direction.GetCoord(_along);
      q[k].SetCoord(offset.GetCoord(_x) - steps * _direction.GetCoord(_x),
                    offset.GetCoord(_y) - steps * _direction.GetCoord(_y));
    }
    // The side on which the ray passes the bar opposite to each corner.
    const ZEOMathPoint2D ray(0, 0);
    int turn[3], nbLeft = 0, nbRight = 0;
    for (int k = 0; k < 3; ++k) {
      turn[k] = _arithmetic.Orient2D(q[(k + 1) % 3], q[(k + 2) % 3], ray);
      nbLeft += turn[k] > 0;
      nbRight += turn[k] < 0;
    }
    if ((nbLeft > 0) == (nbRight > 0)) return false;  // the ray passes beside the triangle, or along it

    double weights[3], sum = 0, along = 0;
    for (int k = 0; k < 3; ++k) {
      const ZEOMathPoint2D &a = q[(k + 1) % 3], &b = q[(k + 2) % 3];
      weights[k] = turn[k] ? std::abs(a.GetX() * b.GetY() - a.GetY() * b.GetX()) : 0;
      sum += weights[k];
      along += weights[k] * (p[k].GetCoord(_along) - _origin.GetCoord(_along));
    }
    if (!(sum > 0)) return false;
    crossing.param = along / (sum * _direction.GetCoord(_along));
    // The corners with a weight say where the hit lies: inside, on a bar or at a vertex.
    const int nbCorners = nbLeft + nbRight;
    for (int k = 0; k < 3 && nbCorners < 3; ++k) {
      if (turn[k]) crossing.ends[crossing.nbEnds++] = p[k];
    }
    return true;
  }

 private:
  const ZEOPolyExactArithmetic _arithmetic{2};
  const ZEOMathPoint _origin;
  const ZEOMathVector _direction;
  int _along = 0, _x, _y;
};

auto ToTuple(const ZEOMathPoint& point) { return std::tuple(point.GetX(), point.GetY(), point.GetZ()); }

}  // namespace

std::unique_ptr<ZEOPolyBodyRayCastingIntersection> ZEOPolyBodyRayCastingOper::Cast(const ZEOMathPoint& origin,
                                                                                   const ZEOMathVector& direction,
                                                                                   double length) const {
  if (!(direction.SquareNorm() > 0)) return nullptr;
  const ZEOMathDirection unit(direction);
  auto answer = std::make_unique<ZEOPolyBodyRayCastingIntersection>();
  for (int k = 1; k <= _trees->GetNbTrees(); ++k) {
    const int id = _trees->GetTreeId(k);
    const ZEOBVHTree& tree = *_trees->GetTree(id);
    ZEOMathTransformation inverse;
    const ZEOMathTransformation* moved = _trees->GetTransformation(id);
    if (moved && moved->ComputeInverse(inverse) < 0) continue;
    const ShearedRay ray(moved ? inverse * origin : origin, moved ? inverse * ZEOMathVector(unit) : unit);

    struct Found {
      ShearedRay::Crossing crossing;
      int rank, triangle;
      // Hits on what several triangles share are sorted next to each other, the lowest triangle first.
      auto GetKey() const {
        const bool isReversed = crossing.nbEnds == 2 && ToTuple(crossing.ends[1]) < ToTuple(crossing.ends[0]);
        return std::tuple(crossing.nbEnds, ToTuple(crossing.ends[isReversed]), ToTuple(crossing.ends[!isReversed]));
      }
    };
    std::vector<Found> found;
    const auto visit = [&](int place) {
      const ZEOBVHTree::Element& element = tree.GetElement(place);
      ShearedRay::Crossing crossing;
      if (element.kind != ZEOBVHTree::Triangle || !ray.Cross(element.p, crossing)) return;
      if (crossing.param < _resolution || (length >= 0 && crossing.param > length)) return;
      found.push_back({crossing, tree.GetRank(place), element.index});
    };
    tree.GetBoxes().ForEach([&ray](const ZEOMathBox& box) { return ray.Meets(box); }, visit);

    std::ranges::sort(found, [](const Found& a, const Found& b) {
      return std::tuple(a.GetKey(), a.rank) < std::tuple(b.GetKey(), b.rank);
    });
    for (std::size_t i = 0; i < found.size(); ++i) {
      const bool isCommon = i > 0 && found[i].crossing.nbEnds > 0 && found[i].GetKey() == found[i - 1].GetKey();
      const double distance = found[i].crossing.param;
      if (!isCommon) answer->_hits.push_back({id, found[i].triangle, distance, origin + distance * unit});
    }
  }
  if (answer->_hits.empty()) return nullptr;
  std::ranges::stable_sort(answer->_hits, {}, &Hit::distance);
  return answer;
}

HRESULT ZEOPolyBodyRayCastingOper::CastRay(const ZEOMathPoint& origin, const ZEOMathVector& direction,
                                           ZEOPolyBodyRayCastingIntersection*& hits, double length, int) const {
  hits = nullptr;
  if (!_trees) return E_FAIL;
  hits = Cast(origin, direction, length).release();
  return S_OK;
}

HRESULT ZEOPolyBodyRayCastingOper::CastMultipleRays(const ZEOMathSetOfPoints& origins,
                                                    const ZEOMathSetOfVectors& directions,
                                                    ZEOPolyBodyRayCastingIntersections*& hits, double length,
                                                    int nbThreads) const {
  hits = nullptr;
  if (!_trees || origins.GetSize() != directions.GetSize()) return E_FAIL;
  auto answers = std::make_unique<ZEOPolyBodyRayCastingIntersections>();
  answers->_answers.resize(origins.GetSize());
  const int most = std::min(ZEOPolyGetThreadCount(_nbThreads), ZEOPolyGetThreadCount(nbThreads));
  Parallel::RunOnThreads(most, [&] {
    Parallel::ForEach(origins.GetSize(), 16, [&](int ray) {
      answers->_answers[ray] = Cast(origins.GetPoint(ray), directions.GetVector(ray), length);
    });
  });
  hits = answers.release();
  return S_OK;
}
