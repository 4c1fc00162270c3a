#include <algorithm>
#include <cmath>
#include <limits>

#include "CuttingSurface.h"
#include "MeshCurveHooks.h"
#include "PolyRoughOffsetIntersectionSolver.h"
#include "ZEOMathStream/ZEOKVXOutput.h"
#include "ZEOPolyhedralMathematics/ZEOPolyMathGeoDistanceUtil.h"
#include "rough_offset/src/RoughOffsetCapture.h"

namespace {

// Joins the curves along one border to closed ones. Each curve is connected to the start of the next one. Where the two
// pass each other, as in concave corners, they are cut at their nearest points.
class CurveJoiner {
 public:
  CurveJoiner(MeshCurves& curves, BorderCurves& border) : _Curves(curves), _Border(border) {}
  HRESULT Run();

 private:
  // A position on a curve, on the bar after its point number `bar`.
  struct Cut {
    int bar;
    ZEOMathPoint position;
  };
  struct Joint {
    Cut end, start;  // on a curve, and on the next one
    bool isOpen;     // the offset mesh ends here
  };

  void RemoveCovered();
  Joint MakeJoint(const MeshCurve& curve, const MeshCurve& next) const;
  int GetCutPoint(const MeshCurve& curve, const Cut& cut);
  HRESULT AppendPath(int from, int to, MeshCurve& joined);

  const MCPoint& GetPoint(int id) const { return _Curves.points[id]; }
  double GetReach(const MeshCurve& curve) const;
  // Returns the distance along the border between two positions on it, in its direction.
  double GetWay(double from, double to) const {
    const double length = _Curves.borders[GetPoint(_Border[0][0]).border].along.back();
    return to >= from ? to - from : to - from + length;
  }

  MeshCurves& _Curves;
  BorderCurves& _Border;
};

HRESULT CurveJoiner::Run() {
  // A curve that runs around the whole border needs no other one.
  const auto isClosed = [](const MeshCurve& curve) { return curve.front() == curve.back(); };
  const auto closed = std::ranges::find_if(_Border, isClosed);
  if (closed != _Border.end()) {
    _Curves.curves.push_back(*closed);
    return S_OK;
  }
  RemoveCovered();
  const std::size_t count = _Border.size();
  std::vector<Joint> joints;
  for (std::size_t k = 0; k < count; ++k) joints.push_back(MakeJoint(_Border[k], _Border[(k + 1) % count]));

  // Begin after a joint that stays open, if there is one.
  const auto open = std::ranges::find_if(joints, &Joint::isOpen);
  const std::size_t first = open == joints.end() ? 0 : static_cast<std::size_t>(open - joints.begin()) + 1;
  MeshCurve joined;
  for (std::size_t k = first; k < first + count; ++k) {
    const MeshCurve& curve = _Border[k % count];
    const Joint &before = joints[(k + count - 1) % count], &behind = joints[k % count];
    const int start = GetCutPoint(curve, before.start), end = GetCutPoint(curve, behind.end);
    if (start < 0 || end < 0) return E_FAIL;
    if (!joined.empty() && AppendPath(joined.back(), start, joined) < 0) return E_FAIL;
    joined.push_back(start);
    for (int inner = before.start.bar + 1; inner <= behind.end.bar; ++inner) {
      if (curve[inner] != start && curve[inner] != end) joined.push_back(curve[inner]);
    }
    joined.push_back(end);
    if (behind.isOpen) {
      TraceRoughOffset("WARNING : The cutting-Surface reached a border of the offseted mesh.");
      _Curves.curves.push_back(std::move(joined));
      joined.clear();
    }
  }
  if (joined.empty()) return S_OK;
  const int start = joined.front();
  if (AppendPath(joined.back(), start, joined) < 0) return E_FAIL;
  joined.push_back(start);
  _Curves.curves.push_back(std::move(joined));
  return S_OK;
}

// Removes curves if another one runs above the same part of the border.
void CurveJoiner::RemoveCovered() {
  std::vector<double> reaches;
  for (const MeshCurve& curve : _Border) reaches.push_back(GetReach(curve));
  const auto isCovering = [&](std::size_t outer, std::size_t inner) {
    const double start = GetPoint(_Border[outer].front()).along;
    return GetWay(start, GetPoint(_Border[inner].front()).along) + reaches[inner] <= reaches[outer];
  };
  BorderCurves kept;
  for (std::size_t k = 0; k < _Border.size(); ++k) {
    bool isCovered = false;
    for (std::size_t other = 0; other < _Border.size() && !isCovered; ++other) {
      isCovered = other != k && isCovering(other, k) && (other < k || !isCovering(k, other));
    }
    if (!isCovered) kept.push_back(_Border[k]);
  }
  _Border = std::move(kept);
}

// Returns the length of the border below a curve. This is more than the whole border for a curve that passes its own
// start.
double CurveJoiner::GetReach(const MeshCurve& curve) const {
  const InputBorder& border = _Curves.borders[GetPoint(curve.front()).border];
  double reach = 0;
  for (std::size_t k = 0; k + 1 < curve.size(); ++k) {
    reach += border.GetWay(GetPoint(curve[k]).along, GetPoint(curve[k + 1]).along);
  }
  return reach;
}

CurveJoiner::Joint CurveJoiner::MakeJoint(const MeshCurve& curve, const MeshCurve& next) const {
  const int nbBars = static_cast<int>(curve.size()) - 1, nbNextBars = static_cast<int>(next.size()) - 1;
  Joint joint{{nbBars - 1, GetPoint(curve.back()).position}, {0, GetPoint(next.front()).position}, false};
  joint.isOpen = _Curves.offset.IsElementOnBorder(GetPoint(curve.back()).place) &&
                 _Curves.offset.IsElementOnBorder(GetPoint(next.front()).place);
  if (joint.isOpen) return joint;

  // In concave corners, curves pass each other by as much as their quads slant, at most five offset distances. Curves
  // around small holes are shorter than that. If more than a quarter of them were searched, they would meet their own
  // opposite side.
  const double reach = 6 * std::abs(_Curves.offsetValue);
  const double endReach = std::min(reach, _Curves.GetLength(curve) / 4),
               startReach = std::min(reach, _Curves.GetLength(next) / 4);
  // Curves that stay farther apart than the offset deviates don't meet at all. Then each is kept up to its end.
  const double farthest = 2 * _Curves.voxelSize;
  double least = std::min(joint.end.position.SquareDistanceTo(joint.start.position), farthest * farthest);
  double passed = 0;
  for (int bar = nbBars - 1; bar >= 0; --bar) {
    const ZEOMathPoint &a = GetPoint(curve[bar]).position, &b = GetPoint(curve[bar + 1]).position;
    passed += a.DistanceTo(b);
    if (passed > endReach) break;
    double nextPassed = 0;
    for (int nextBar = 0; nextBar < nbNextBars; ++nextBar) {
      const ZEOMathPoint &c = GetPoint(next[nextBar]).position, &d = GetPoint(next[nextBar + 1]).position;
      nextPassed += c.DistanceTo(d);
      if (nextPassed > startReach) break;
      ZEOMathPoint onCurve, onNext;
      const double distance = ZEOPolyMathGeoDistanceUtil::SqDistanceMin_SegmentSegment(
          a, b, c, d, _Curves.tolerance.EpsgForLengthTest(), &onCurve, &onNext);
      if (distance < least) {
        least = distance;
        joint.end = {bar, onCurve};
        joint.start = {nextBar, onNext};
      }
    }
  }
  return joint;
}

// Returns the curve's own point if the cut is at one, otherwise adds a point.
int CurveJoiner::GetCutPoint(const MeshCurve& curve, const Cut& cut) {
  for (const int id : {curve[cut.bar], curve[cut.bar + 1]}) {
    if (GetPoint(id).position.DistanceTo(cut.position) <= _Curves.tolerance.EpsgForLengthTest()) return id;
  }
  return _Curves.AddPointBetween(curve[cut.bar], curve[cut.bar + 1], cut.position);
}

// The added points belong to the part of the border between those of both ends.
HRESULT CurveJoiner::AppendPath(int from, int to, MeshCurve& joined) {
  if (_Curves.AppendPath(from, to, GetWay(GetPoint(from).along, GetPoint(to).along), joined) < 0) {
    ZEOKVXOutput::GetOut() << "ERROR : FAILED to construct a path between 2 MeshCurves in JoinMeshCurve.\n";
    return E_FAIL;
  }
  return S_OK;
}

}  // namespace

HRESULT HealMeshCurves(MeshCurves& curves, std::vector<BorderCurves> curvesOfBorders) {
  curves.curves.clear();
  for (BorderCurves& border : curvesOfBorders) {
    if (!border.empty() && CurveJoiner(curves, border).Run() < 0) return E_FAIL;
  }
  if (curves.curves.empty()) {
    TraceRoughOffset("0 meshCurves in the healing : HealMeshCurves()");
    return S_FALSE;
  }
  TraceRoughOffset("%d MeshCurves before the intersections heal", static_cast<int>(curves.curves.size()));
  if (PolyRoughOffsetIntersectionSolver(curves).HealIntersectionsInMC() < 0) return E_FAIL;
  return RemoveHooks(curves) ? PolyRoughOffsetIntersectionSolver(curves).HealIntersectionsInMC() : S_OK;
}
