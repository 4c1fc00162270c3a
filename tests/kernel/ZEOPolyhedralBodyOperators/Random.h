#pragma once

#include <cmath>
#include <cstdlib>
#include <random>

#include "support/Triangles.h"

// Returns `few`, or `many` if the environment variable ZEO_LONG_TESTS is set.
inline int GetNbCases(int few, int many) { return std::getenv("ZEO_LONG_TESTS") ? many : few; }

// Random numbers and shapes, the same in every run.
class Random {
 public:
  explicit Random(int seed) : _engine(seed) {}
  int Int(int below) { return static_cast<int>(_engine() % below); }
  double Real(double from, double to) { return from + (to - from) * (_engine() / 4294967296.0); }
  ZEOMathVector Direction() { return {Real(-1, 1), Real(-1, 1), Real(0.1, 1)}; }

  // Returns a closed shape around the origin, mostly turned and moved.
  support::Triangles Shape() {
    support::Triangles shape;
    switch (Int(4)) {
      case 0:
        shape = support::MakeBox({-Real(1, 8), -Real(1, 8), -Real(0.001, 8)}, {Real(1, 8), Real(1, 8), Real(1, 8)});
        break;
      case 1:
        shape = support::MakeSphere(Real(3, 9), 3 + Int(20), 4 + Int(30));
        break;
      case 2:
        shape = support::MakeTorus(Real(5, 9), Real(1, 4), 8 + Int(30), 5 + Int(20));
        break;
      default:
        shape = support::MakeCylinder(Real(2, 8), Real(1, 9), 3 + Int(30));
    }
    if (Int(2)) shape.Turn(Direction(), Real(0, 6));
    if (Int(4)) shape.Move(Real(-4, 4), Real(-4, 4), Real(-4, 4));
    return shape;
  }

  // Returns a wavy sheet around the origin, near the plane z = 0, with bars of some fifty resolutions.
  support::Triangles WavySheet(double size) {
    support::Triangles sheet = support::MakeSquare(size, static_cast<int>(20 * size)).Move(-size / 2, -size / 2, 0);
    const double height = Real(0.1, 1), x = Real(0.5, 3), y = Real(0.5, 3), startX = Real(0, 6), startY = Real(0, 6);
    for (ZEOMathPoint& point : sheet.points)
      point = ZEOMathPoint(point.GetX(), point.GetY(),
                           height * std::sin(x * point.GetX() + startX) * std::cos(y * point.GetY() + startY));
    return sheet;
  }

 private:
  std::mt19937 _engine;
};
