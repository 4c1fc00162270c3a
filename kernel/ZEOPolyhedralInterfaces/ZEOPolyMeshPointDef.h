#pragma once

#include "WQ2CLAMP/ZEOTypes.h"

// A position on a mesh: at a vertex (v, 0, 0), on a bar (a, b, 0) or inside a triangle (a, b, c). Weight k belongs to
// vertex k.
class ZEOPolyMeshPointDef {
 public:
  // Returns 0 if there is no position, 1 at a vertex, 2 on a bar, 3 inside a triangle.
  int GetType() const { return (_vertex[0] != 0) + (_vertex[1] != 0) + (_vertex[2] != 0); }

  void SetVertex(int v) { *this = ZEOPolyMeshPointDef(v, 0, 0, 1.0, 0.0, 0.0); }
  void SetBar(int a, int b, double weightA, double weightB) {
    *this = ZEOPolyMeshPointDef(a, b, 0, weightA, weightB, 0.0);
  }
  void SetTriangle(int triangle, const int vertices[3], const double weights[3]) {
    *this = ZEOPolyMeshPointDef(vertices[0], vertices[1], vertices[2], weights[0], weights[1], weights[2]);
    _triangle = triangle;
  }
  // Returns the simplest form of a position in a triangle: at a vertex, on a bar or inside, depending on which weights
  // are 0. The triangle is stored in any case.
  static ZEOPolyMeshPointDef InTriangle(int triangle, const int vertices[3], const double weights[3]) {
    int used[3], count = 0;
    for (int k = 0; k < 3; ++k) {
      if (weights[k] != 0) used[count++] = k;
    }
    ZEOPolyMeshPointDef place;
    if (count == 1) place.SetVertex(vertices[used[0]]);
    if (count == 2) place.SetBar(vertices[used[0]], vertices[used[1]], weights[used[0]], weights[used[1]]);
    if (count == 3) place.SetTriangle(triangle, vertices, weights);
    place.SetTriangleId(triangle);
    return place;
  }
  // The triangle can also be set for a position at a vertex or on a bar; 0 if unknown.
  void SetTriangleId(int triangle) { _triangle = triangle; }

  int GetVertexId(int k) const { return _vertex[Checked(k)]; }
  double GetWeight(int k) const { return _weight[Checked(k)]; }
  int GetTriangleId() const { return _triangle; }

  ZEOPolyMeshPointDef() = default;

 private:
  ZEOPolyMeshPointDef(int a, int b, int c, double weightA, double weightB, double weightC)
      : _vertex{a, b, c}, _weight{weightA, weightB, weightC} {}
  static int Checked(int k) {
    if (k < 0 || k > 2) ZEOKVXOutOfRange();
    return k;
  }

  int _vertex[3] = {0, 0, 0};
  int _triangle = 0;
  double _weight[3] = {0.0, 0.0, 0.0};
};
