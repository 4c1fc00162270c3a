#include "planar/ZEOQDPolyBentSheet.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "ZEOMathematics/ZEOMathArea.h"
#include "ZEOPolyhedralMathematics/ZEOPolyMathGeoDistanceUtil.h"

namespace {

// Returns two sizes of an unrolled border: the part of its bounding rectangle that lies outside it, in multiples of
// `step`, below which differences are meaningless, and the area that it encloses.
std::pair<double, double> GetSizes(const std::vector<ZEOMathPoint2D>& unrolled, double step) {
  const double area = std::abs(ZEOMathGetArea(unrolled));
  const auto [left, right] = std::ranges::minmax(unrolled, {}, &ZEOMathPoint2D::GetX);
  const auto [lowest, highest] = std::ranges::minmax(unrolled, {}, &ZEOMathPoint2D::GetY);
  const double around = (right.GetX() - left.GetX()) * (highest.GetY() - lowest.GetY());
  return {std::round((around - area) / step), area};
}

}  // namespace

std::optional<ZEOQDPolyBentSheet> ZEOQDPolyBentSheet::FindInside(std::span<const ZEOMathPoint> border,
                                                                 double resolution) {
  const ZEOMathVector area = ZEOMathGetArea(border);
  double length = 0;
  for (std::size_t k = 1; k < border.size(); ++k) length += border[k].DistanceTo(border[k - 1]);

  std::optional<ZEOQDPolyBentSheet> found;
  std::pair<double, double> least;
  for (std::size_t k = 1, start = 0; k < border.size(); ++k) {
    const ZEOMathVector leg = border[k] - border[start];
    if (k + 1 < border.size() && leg.IsParallel(border[k + 1] - border[k])) continue;
    start = k;
    // Legs that are much shorter than the width of the sheet don't determine its folds.
    if (100 * leg.Norm() * length <= area.Norm()) continue;
    // As seen along its folds, the sheet is a line, and its border encloses no area.
    if (std::abs(area * leg) > resolution * length * leg.Norm()) continue;
    ZEOQDPolyBentSheet sheet(border[0], ZEOMathDirection(leg));
    const Places unrolled = sheet.Unroll(border, resolution);
    if (!sheet.SetCorners(border, unrolled, resolution)) continue;
    if (sheet.IsFlat(resolution)) return {};  // it is then flat for all other legs, too
    const std::pair<double, double> sizes = GetSizes(unrolled, resolution * length);
    if (found && sizes >= least) continue;
    found = sheet;
    least = sizes;
  }
  return found;
}

// Returns the distance over the sheet and the height along its folds. At an end of the sheet, the border turns back
// over the same corners. Short bars of round corners are added up until they leave the fold.
ZEOQDPolyBentSheet::Places ZEOQDPolyBentSheet::Unroll(std::span<const ZEOMathPoint> border, double resolution) const {
  Places unrolled = {{0, _AcrossFolds.GetSignedDistance(border[0])}};
  ZEOMathPoint2D last = _AcrossFolds.Project(border[0]);
  ZEOMathVector2D before;
  int sense = 1;
  for (std::size_t k = 1; k < border.size(); ++k) {
    double length = unrolled.back().GetX();
    const ZEOMathVector2D leg = _AcrossFolds.Project(border[k]) - last;
    if (leg.Norm() > resolution) {
      if (before * leg < 0 && std::abs(before ^ leg) <= resolution * before.Norm()) sense = -sense;
      length += sense * leg.Norm();
      before = leg;
      last = last + leg;
    }
    unrolled.emplace_back(length, _AcrossFolds.GetSignedDistance(border[k]));
  }
  return unrolled;
}

// Returns false if the border doesn't return to its start, or if the distance between two of its points differs from
// that over the sheet: the points then lie on different sheets.
bool ZEOQDPolyBentSheet::SetCorners(std::span<const ZEOMathPoint> border, const Places& unrolled, double resolution) {
  if (std::abs(unrolled.back().GetX()) > resolution) return false;
  for (std::size_t k = 0; k < border.size(); ++k) {
    if (k > 0 && unrolled[k].GetX() == unrolled[k - 1].GetX()) continue;  // on the same fold
    _Corners.push_back({unrolled[k].GetX(), border[k] - unrolled[k].GetY() * _AcrossFolds.GetNormal()});
  }
  std::ranges::sort(_Corners, {}, &Corner::length);
  std::vector<ZEOMathBox> boxes;
  for (std::size_t k = 1; k < _Corners.size(); ++k) {
    const Corner &from = _Corners[k - 1], &to = _Corners[k];
    if (std::abs(from.place.DistanceTo(to.place) - (to.length - from.length)) > resolution) return false;
    boxes.emplace_back(from.place, to.place);
  }
  _Bars = _Boxes.Build(boxes);
  const auto [lowest, highest] = std::ranges::minmax(unrolled, {}, &ZEOMathPoint2D::GetY);
  _Stretch = std::max(1.0, (highest.GetY() - lowest.GetY()) / resolution);
  return true;
}

// The sheet counts as flat if the distance of all its points from a plane in its middle is within the resolution.
bool ZEOQDPolyBentSheet::IsFlat(double resolution) const {
  const ZEOMathPoint& first = _Corners.front().place;
  const ZEOMathVector across = _Corners.back().place - first;
  double lowest = 0, highest = 0;  // multiplied by the width
  for (const Corner& corner : _Corners) {
    const double height = (across ^ (corner.place - first)) * _AcrossFolds.GetNormal();
    lowest = std::min(lowest, height);
    highest = std::max(highest, height);
  }
  return highest - lowest <= 2 * resolution * across.Norm();
}

ZEOMathPoint2D ZEOQDPolyBentSheet::GetPlace(const ZEOMathPoint& point, double* distance) const {
  const double height = _AcrossFolds.GetSignedDistance(point);
  const ZEOMathPoint place = point - height * _AcrossFolds.GetNormal();
  double length = 0, nearest = HUGE_VAL;  // squared
  _Boxes.FindSmallest(
      nearest, [&](const ZEOMathBox& box) { return box.SquareDistanceTo(place); },
      [&](int k) {
        const Corner &from = _Corners[_Bars[k]], &to = _Corners[_Bars[k] + 1];
        ZEOMathPoint foot;
        const double square =
            ZEOPolyMathGeoDistanceUtil::SqDistanceMin_PointSegment(place, from.place, to.place, 0, &foot);
        if (square >= nearest) return;
        nearest = square;
        length = from.length + from.place.DistanceTo(foot);
      });
  if (distance) *distance = std::sqrt(nearest);
  return {_Stretch * length, height};
}
