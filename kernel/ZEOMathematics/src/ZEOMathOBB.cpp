/*
 * Builds and queries oriented boxes, which are kept as a centre, three axes and three half
 * lengths. Points are first checked, then a frame is searched for them, and `DefineAlong` sorts
 * its axes, measures the points along them and stores the result. `Add` takes the same path with
 * the corners of two boxes. The containment and intersection tests compare projections on the axes
 * and leave room for rounding errors, which grow with the size of the box and its distance from
 * the origin.
 */
#include "ZEOMathematics/ZEOMathOBB.h"

#include <algorithm>

#include "ZEOMathBoxFrame.h"
#include "ZEOMathematics/ZEOMathTransformation.h"

namespace {

// One sum per point is enough: an infinite or NaN coordinate makes it infinite or NaN. Without
// points the result is false, and the array isn't read.
bool AreUsable(const ZEOMathPoint* points, int count) {
  for (int i = 0; i < count; ++i) {
    if (!std::isfinite(points[i].GetX() + points[i].GetY() + points[i].GetZ())) return false;
  }
  return count > 0;
}

// An axis and its opposite describe the same box, so one of them is picked by a fixed rule: (0.6,
// -0.8, 0) becomes (-0.6, 0.8, 0). Among equally large coordinates the first one decides.
ZEOMathDirection WithLargestCoordPositive(const ZEOMathDirection& axis) {
  int largest = 0;
  for (int i = 1; i < 3; ++i) {
    if (std::fabs(axis.GetCoord(i)) > std::fabs(axis.GetCoord(largest))) largest = i;
  }
  return axis.GetCoord(largest) < 0 ? -axis : axis;
}

// Returns the model's axes in their own order if the frame runs along them, otherwise the frame with the longest side
// of the box first.
ZEOMathBoxFrame SortAxes(const ZEOMathBoxFrame& frame, const ZEOMathBox& box) {
  constexpr double rounding = 1e-13;
  // Two axes along the model are enough, since the third is perpendicular to both.
  const bool isAlongModel =
      ZEOMathFindModelAxis(frame[0], rounding) >= 0 && ZEOMathFindModelAxis(frame[1], rounding) >= 0;
  if (isAlongModel) return ZEOMathModelFrame;

  std::array<int, 3> order = {0, 1, 2};
  // The sort is stable, so sides of equal length keep the order of the frame.
  std::stable_sort(order.begin(), order.end(), [&](int i, int j) { return box.GetSize(i) > box.GetSize(j); });
  const ZEOMathDirection first = WithLargestCoordPositive(frame[order[0]]);
  const ZEOMathDirection second = WithLargestCoordPositive(frame[order[1]]);
  // The cross product makes the frame right-handed whatever was swapped or flipped before. That is
  // why the third axis doesn't get the sign rule of the other two.
  return {first, second, ZEOMathDirection::FromUnitVector(first ^ second)};
}

}  // namespace

HRESULT ZEOMathOBBBase::GetCenter(ZEOMathPoint& centre) const {
  if (!IsDefined()) return E_FAIL;
  centre = _centre;
  return S_OK;
}

HRESULT ZEOMathOBBBase::GetCorners(ZEOListValZEOMathPoint& corners) const {
  corners.RemoveAll();
  if (!IsDefined()) return E_FAIL;
  for (int i = 0; i < 8; ++i) {
    // Each bit of the index selects a side: 4 for the first axis, 2 for the second, 1 for the
    // third. Corner 5 lies on the high side of the first and third axes and on the low side of the
    // second.
    corners.Append(_centre +
                   ((i & 4 ? 1 : -1) * _halfLengths[0] * _axes[0] + (i & 2 ? 1 : -1) * _halfLengths[1] * _axes[1] +
                    (i & 1 ? 1 : -1) * _halfLengths[2] * _axes[2]));
  }
  return S_OK;
}

HRESULT ZEOMathOBBBase::GetEnclosingBox(ZEOMathBox& box) const {
  ZEOListValZEOMathPoint corners;
  if (GetCorners(corners) != S_OK) return E_FAIL;
  box = ZEOMathBox();
  for (const ZEOMathPoint& corner : corners) box.Add(corner);
  return S_OK;
}

HRESULT ZEOMathOBBBase::ConvertToBoxAndTransformation(ZEOMathBox& box, ZEOMathTransformation& transformation) const {
  if (!IsDefined()) return E_FAIL;
  const ZEOMathPoint high(_halfLengths[0], _halfLengths[1], _halfLengths[2]);
  // The box is centred at the origin of its own frame. The transformation has the axes as columns
  // and the centre as its vector, so it takes this box to its place in the model.
  box = ZEOMathBox(-1 * high, high);
  ZEOMath3x3Matrix matrix;
  matrix.SetFirstColumn(_axes[0]);
  matrix.SetSecondColumn(_axes[1]);
  matrix.SetThirdColumn(_axes[2]);
  transformation = ZEOMathTransformation(matrix, ZEOMathVector(_centre));
  return S_OK;
}

// The former box is dropped before the points are checked, so it's also gone after a failure.
HRESULT ZEOMathOBBBase::DefineElements(const ZEOMathPoint* points, int count) {
  *this = ZEOMathOBBBase();
  if (!AreUsable(points, count)) return E_FAIL;
  DefineAlong(ZEOMathFindSmallestFrame(points, count), points, count);
  return S_OK;
}

HRESULT ZEOMathOBBBase::DefineByInertia(const ZEOMathPoint* points, int count) {
  *this = ZEOMathOBBBase();
  if (!AreUsable(points, count)) return E_FAIL;
  DefineAlong(ZEOMathFindPrincipalFrame(points, count), points, count);
  return S_OK;
}

void ZEOMathOBBBase::DefineAlong(const std::array<ZEOMathDirection, 3>& frame, const ZEOMathPoint* points, int count) {
  // The first measurement only serves to sort the axes. They may be reordered, flipped or replaced
  // by the model's, so the final extents need a second one.
  const ZEOMathBoxFrame axes = SortAxes(frame, ZEOMathMeasureBox(frame, points, count));
  const ZEOMathBox box = ZEOMathMeasureBox(axes, points, count);
  ZEOMathPoint centre;
  box.GetBoxCenter(centre);
  const double halfLengths[3] = {box.GetSize(0) / 2, box.GetSize(1) / 2, box.GetSize(2) / 2};
  // Extents are relative to the first point, so the centre is found by starting there and moving
  // along the axes.
  SetElements(points[0] + (centre.GetX() * axes[0] + centre.GetY() * axes[1] + centre.GetZ() * axes[2]), axes.data(),
              halfLengths);
  Inflate(0);  // half lengths that are only rounding errors become 0
}

void ZEOMathOBBBase::SetElements(const ZEOMathPoint& centre, const ZEOMathDirection axes[3],
                                 const double halfLengths[3]) {
  _centre = centre;
  std::copy_n(axes, 3, _axes);
  std::copy_n(halfLengths, 3, _halfLengths);
}

HRESULT ZEOMathOBBBase::Add(const ZEOMathOBBBase& other) {
  // An undefined box adds nothing. The call only fails here if both are undefined.
  if (!other.IsDefined()) return IsDefined() ? S_OK : E_FAIL;
  if (!IsDefined()) {
    *this = other;
    return S_OK;
  }
  ZEOListValZEOMathPoint corners, otherCorners;
  GetCorners(corners);
  other.GetCorners(otherCorners);
  corners.Append(otherCorners);
  // The corners are in a separate list, so they survive the reset in `DefineElements`. The new box
  // encloses both former boxes, not just the points from which they were built.
  return DefineElements(corners.Data(), corners.Size());
}

double ZEOMathOBBBase::GetRounding() const {
  // With a largest half length of 10 and a centre of magnitude 990, this is 1e-10.
  return 1e-13 * (std::max({_halfLengths[0], _halfLengths[1], _halfLengths[2]}) + _centre.GetMagnitude());
}

// A negative distance shrinks the box, and half lengths may drop below 0: 2 shrunk by 3 gives -1.
// Results within rounding of 0 become exactly 0, so that shrinking a box by its own half length
// leaves it flat instead of slightly negative.
void ZEOMathOBBBase::Inflate(double d) {
  const double rounding = GetRounding() + 1e-13 * std::fabs(d);
  for (double& half : _halfLengths) {
    half += d;
    if (std::fabs(half) <= rounding) half = 0;
  }
}

double ZEOMathOBBBase::Volume() const {
  // The absolute value is needed because two negative sides would cancel out. Half lengths -1, -1
  // and 2 give -16 in the end; -1, 0 and 2 give -1.
  const double volume = 8 * std::fabs(_halfLengths[0] * _halfLengths[1] * _halfLengths[2]);
  const double smallest = std::min({_halfLengths[0], _halfLengths[1], _halfLengths[2]});
  // Boxes that were shrunk too far have a negative volume, even if another side is 0.
  return smallest < 0 ? std::min(-volume, smallest) : volume;
}

unsigned char ZEOMathOBBBase::IsContaining(const ZEOMathPoint& point, double tolerance) const {
  if (!IsDefined()) return 0;
  const ZEOMathVector v = point - _centre;
  const double room = tolerance + GetRounding();
  for (int i = 0; i < 3; ++i) {
    if (!(std::fabs(v * _axes[i]) <= _halfLengths[i] + room)) return 0;
  }
  return 1;
}

// Separating axis test: two boxes are apart exactly if their projections are apart on a face
// normal of either box or on a common normal of two edges.
unsigned char ZEOMathOBBBase::IsIntersecting(const ZEOMathOBBBase& other, double tolerance) const {
  if (!IsDefined() || !other.IsDefined()) return 0;
  const ZEOMathVector toOther = other._centre - _centre;
  const double room = tolerance + GetRounding() + other.GetRounding();
  const auto isSeparating = [&](const ZEOMathVector& axis) {
    // The gap is the distance of the centres along the axis minus the reach of both boxes. The
    // axis must have length 1, or the gap couldn't be compared with `room`. Centres 3 apart with a
    // reach of 1 each leave a gap of 1.
    double gap = std::fabs(toOther * axis);
    for (int i = 0; i < 3; ++i) {
      gap -= _halfLengths[i] * std::fabs(_axes[i] * axis) + other._halfLengths[i] * std::fabs(other._axes[i] * axis);
    }
    return gap > room;
  };

  for (int i = 0; i < 3; ++i) {
    if (isSeparating(_axes[i]) || isSeparating(other._axes[i])) return 0;
  }
  for (const ZEOMathDirection& axis : _axes) {
    for (const ZEOMathDirection& otherAxis : other._axes) {
      // Parallel axes have no common normal.
      if (!axis.IsParallel(otherAxis) && isSeparating(ZEOMathDirection(axis ^ otherAxis))) return 0;
    }
  }
  return 1;
}

ZEOMathOBB::ZEOMathOBB(const ZEOMathBox& box) {
  ZEOMathPoint centre;
  // Without a centre, as for an empty box, the elements keep their default state.
  if (box.GetBoxCenter(centre) != S_OK) return;
  const double halfLengths[3] = {box.GetSize(0) / 2, box.GetSize(1) / 2, box.GetSize(2) / 2};
  SetElements(centre, ZEOMathModelFrame.data(), halfLengths);
}

HRESULT ZEOMathOBBCloud::GetChildren(const ZEOMathOBB*& boxes, int& count) const {
  // The pointer leads into this object's own vector, so it's only valid until the children change.
  // It's null if there are none.
  boxes = _children.empty() ? nullptr : _children.data();
  count = static_cast<int>(_children.size());
  return S_OK;
}

void ZEOMathOBBCloud::Inflate(double d) {
  for (ZEOMathOBB& child : _children) child.Inflate(d);
}
