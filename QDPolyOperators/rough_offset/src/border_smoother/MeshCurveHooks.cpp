#include "MeshCurveHooks.h"

#include <algorithm>
#include <cmath>
#include <vector>

namespace {

class HookRemover {
 public:
  HookRemover(MeshCurves& curves, MeshCurve& curve) : _Curves(curves), _Curve(curve) {}
  bool Run();

 private:
  // A part of the curve between two of its points, and how much longer it is than the direct path.
  struct Hook {
    std::size_t first, last;
    double excess = 0;
  };

  double GetDistance(int a, int b) const { return _Curves.points[a].position.DistanceTo(_Curves.points[b].position); }
  void BeginFarFromHooks();
  Hook FindHook(std::size_t first) const;
  Hook FindNextHook(std::size_t first) const;
  bool AppendDirectWay(const Hook& hook, MeshCurve& straight);

  MeshCurves& _Curves;
  MeshCurve& _Curve;
};

bool HookRemover::Run() {
  BeginFarFromHooks();
  MeshCurve straight = {_Curve.front()};
  bool isChanged = false;
  for (std::size_t k = 0; k + 1 < _Curve.size();) {
    const Hook hook = FindNextHook(k);
    while (k < hook.first) straight.push_back(_Curve[++k]);
    if (hook.excess > 0 && AppendDirectWay(hook, straight)) {
      k = hook.last;
      isChanged = true;
    } else {
      straight.push_back(_Curve[++k]);
    }
  }
  if (isChanged) _Curve = std::move(straight);
  return isChanged;
}

// Makes a closed curve begin after its longest bar.
void HookRemover::BeginFarFromHooks() {
  if (_Curve.front() != _Curve.back()) return;
  std::size_t longest = 1;
  for (std::size_t k = 2; k < _Curve.size(); ++k) {
    if (GetDistance(_Curve[k - 1], _Curve[k]) > GetDistance(_Curve[longest - 1], _Curve[longest])) longest = k;
  }
  _Curve.pop_back();
  std::ranges::rotate(_Curve, _Curve.begin() + static_cast<std::ptrdiff_t>(longest % _Curve.size()));
  _Curve.push_back(_Curve.front());
}

// Returns the worst hook among those that begin within the first one.
HookRemover::Hook HookRemover::FindNextHook(std::size_t first) const {
  Hook worst = FindHook(first);
  for (std::size_t next = first + 1; next < worst.last; ++next) {
    const Hook hook = FindHook(next);
    if (hook.excess > worst.excess) worst = hook;
  }
  return worst;
}

// Corners and small holes of the border aren't hooks: the border makes the same detour below them. Because the offset
// is rough, both detours are never exactly equal. So small detours are kept, and also long ones, which lead around
// holes.
HookRemover::Hook HookRemover::FindHook(std::size_t first) const {
  constexpr double MostVoxels = 8, LeastDetour = 1.5;
  Hook hook{first, first};
  const MCPoint& start = _Curves.points[_Curve[first]];
  if (start.border < 0) return hook;
  const double least = _Curves.tolerance.ResolutionForLengthTest();
  const ZEOMathPoint below = _Curves.GetPlaceOnBorder(start);
  double length = 0, lengthBelow = 0, along = start.along;
  for (std::size_t last = first + 1; last < _Curve.size(); ++last) {
    length += GetDistance(_Curve[last - 1], _Curve[last]);
    if (length > MostVoxels * _Curves.voxelSize) break;
    const MCPoint& end = _Curves.points[_Curve[last]];
    if (end.border != start.border) continue;
    lengthBelow += _Curves.borders[start.border].GetWay(along, end.along);
    along = end.along;
    const double direct = start.position.DistanceTo(end.position);
    if (length <= LeastDetour * direct || length - direct <= hook.excess) continue;
    const double directBelow = below.DistanceTo(_Curves.GetPlaceOnBorder(end));
    const double detour = length / (direct + least);
    const double detourBelow = std::max(1.0, (std::abs(lengthBelow) + least) / (directBelow + least));
    if (detour > LeastDetour * detourBelow) hook = {first, last, length - direct};
  }
  return hook;
}

bool HookRemover::AppendDirectWay(const Hook& hook, MeshCurve& straight) {
  const int from = _Curve[hook.first], to = _Curve[hook.last];
  const MCPoint &start = _Curves.points[from], &end = _Curves.points[to];
  MeshCurve path;
  if (_Curves.AppendPath(from, to, _Curves.borders[start.border].GetWay(start.along, end.along), path) < 0)
    return false;
  path.push_back(to);
  for (const int point : path) _Curves.AppendWithVertices(point, straight);
  return true;
}

}  // namespace

bool RemoveHooks(MeshCurves& curves) {
  bool isChanged = false;
  for (MeshCurve& curve : curves.curves) isChanged = HookRemover(curves, curve).Run() || isChanged;
  return isChanged;
}
