#pragma once

#include <limits>

// Base of boxes in space and in a plane: limits along the axes, or none at all. An empty box contains nothing, meets
// nothing and adds nothing. The box of a single point isn't empty.
template <class Point, int Dimension>
class ZEOMathBoxBase {
 public:
  constexpr ZEOMathBoxBase() {
    constexpr double none = std::numeric_limits<double>::infinity();
    for (int i = 0; i < Dimension; ++i) SetLimits(i, none, -none);
  }

  constexpr unsigned char IsEmpty() const { return !(_low.GetCoord(0) <= _high.GetCoord(0)); }

  // For an empty box, these are plus and minus infinity, so that unions and comparisons need no special case.
  constexpr const Point& GetLow() const { return _low; }
  constexpr const Point& GetHigh() const { return _high; }

  constexpr void Add(const Point& point) { Add(point, point); }
  constexpr void Add(const ZEOMathBoxBase& box) { Add(box._low, box._high); }
  // Reduces the box to what it has in common with the other one.
  constexpr void Clip(const ZEOMathBoxBase& box);
  // Moves every side outward by d. A negative d that leaves nothing makes the box empty.
  constexpr void Inflate(double d);

  // The border belongs to the box.
  constexpr unsigned char IsContaining(const Point& point, double tolerance = 0.0) const {
    return IsMeeting(point, point, tolerance);
  }
  constexpr unsigned char IsContaining(const ZEOMathBoxBase& box, double tolerance = 0.0) const {
    return !box.IsEmpty() && IsContaining(box._low, tolerance) && IsContaining(box._high, tolerance);
  }
  constexpr unsigned char IsIntersecting(const ZEOMathBoxBase& box, double tolerance = 0.0) const {
    return IsMeeting(box._low, box._high, tolerance);
  }

  // Return 0 inside and on the border, and infinity for an empty box.
  constexpr double SquareDistanceTo(const Point& point) const { return SquareGap(point, point); }
  constexpr double SquareDistanceTo(const ZEOMathBoxBase& box) const { return SquareGap(box._low, box._high); }

 protected:
  constexpr void SetLimits(int axis, double low, double high) {
    _low.SetCoord(axis, low);
    _high.SetCoord(axis, high);
  }
  constexpr void EmptyIfInverted();

  Point _low, _high;

 private:
  static constexpr double Min(double a, double b) { return b < a ? b : a; }
  static constexpr double Max(double a, double b) { return a < b ? b : a; }
  constexpr void Add(const Point& low, const Point& high);
  constexpr unsigned char IsMeeting(const Point& low, const Point& high, double tolerance) const;
  constexpr double SquareGap(const Point& low, const Point& high) const;
};

template <class Point, int Dimension>
constexpr void ZEOMathBoxBase<Point, Dimension>::Add(const Point& low, const Point& high) {
  const auto add = [&](int i) {
    SetLimits(i, Min(_low.GetCoord(i), low.GetCoord(i)), Max(_high.GetCoord(i), high.GetCoord(i)));
  };
  // Without a loop, the box can stay in registers, which is several times as fast.
  add(0);
  add(1);
  if constexpr (Dimension > 2) add(2);
}

template <class Point, int Dimension>
constexpr void ZEOMathBoxBase<Point, Dimension>::Clip(const ZEOMathBoxBase& box) {
  for (int i = 0; i < Dimension; ++i) {
    SetLimits(i, Max(_low.GetCoord(i), box._low.GetCoord(i)), Min(_high.GetCoord(i), box._high.GetCoord(i)));
  }
  EmptyIfInverted();
}

template <class Point, int Dimension>
constexpr void ZEOMathBoxBase<Point, Dimension>::Inflate(double d) {
  for (int i = 0; i < Dimension; ++i) SetLimits(i, _low.GetCoord(i) - d, _high.GetCoord(i) + d);
  EmptyIfInverted();
}

template <class Point, int Dimension>
constexpr unsigned char ZEOMathBoxBase<Point, Dimension>::IsMeeting(const Point& low, const Point& high,
                                                                    double tolerance) const {
  for (int i = 0; i < Dimension; ++i) {
    if (!(_low.GetCoord(i) - tolerance <= high.GetCoord(i))) return 0;
    if (!(low.GetCoord(i) - tolerance <= _high.GetCoord(i))) return 0;
  }
  return 1;
}

template <class Point, int Dimension>
constexpr double ZEOMathBoxBase<Point, Dimension>::SquareGap(const Point& low, const Point& high) const {
  double sum = 0;
  for (int i = 0; i < Dimension; ++i) {
    const double gap = Max(Max(_low.GetCoord(i) - high.GetCoord(i), 0.0), low.GetCoord(i) - _high.GetCoord(i));
    sum += gap * gap;
  }
  return sum;
}

template <class Point, int Dimension>
constexpr void ZEOMathBoxBase<Point, Dimension>::EmptyIfInverted() {
  for (int i = 0; i < Dimension; ++i) {
    if (!(_low.GetCoord(i) <= _high.GetCoord(i))) {
      *this = ZEOMathBoxBase();
      return;
    }
  }
}
