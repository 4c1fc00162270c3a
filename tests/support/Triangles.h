#pragma once

#include <array>
#include <vector>

#include "ZEOMathematics/ZEOMathPoint.h"
#include "ZEOMathematics/ZEOMathTransformation.h"

namespace support {

// A mesh in a simple form for tests and files. Corners count from 0. The triangles of solids face out of the matter.
// Connected triangles of one group become one face.
struct Triangles {
  std::vector<ZEOMathPoint> points;
  std::vector<std::array<int, 3>> corners;
  std::vector<int> groups;  // by triangle

  int AddPoint(const ZEOMathPoint& point);
  void AddTriangle(int a, int b, int c, int group);
  // Adds the quadrangle a, b, c, d, with this orientation.
  void AddQuad(int a, int b, int c, int d, int group);

  // Adds another mesh, with separate groups.
  Triangles& Append(const Triangles& other);
  // A reflection also reverses the triangles, so that they still face out of the matter.
  Triangles& Move(const ZEOMathTransformation& transformation);
  Triangles& Move(double x, double y, double z);
  Triangles& Turn(const ZEOMathVector& axis, double angle);
  Triangles& Invert();

  // Returns a normal whose length is twice the area of the triangle.
  ZEOMathVector GetNormal(std::size_t triangle) const;
  double GetVolume() const;
  double GetArea() const;
  // Returns whether the triangles around every bar cancel.
  bool IsClosed() const;
};

// Closed shapes with one face for each side.
Triangles MakeBox(const ZEOMathPoint& low, const ZEOMathPoint& high);
Triangles MakeCube(double size);  // centred at the origin
// Makes a prism over a counter-clockwise outline in z = 0. The whole outline has to be visible from its first point.
Triangles MakePrism(const std::vector<ZEOMathPoint>& outline, double height);
// Along z, from z = 0.
Triangles MakeCylinder(double radius, double height, int segments);
// Shapes with a single face. The sphere has 2 * segments * (rings - 1) triangles.
Triangles MakeSphere(double radius, int rings, int segments);
// Makes a sphere with about this number of triangles.
Triangles MakeSphere(double radius, int nbTriangles);
Triangles MakeTorus(double mainRadius, double secondRadius, int segments, int secondSegments);
// Makes a flat square in z = 0 that faces up, with `divisions` squares along each side. Each tile of `tile` x `tile`
// squares is a face; with 0, there is a single face.
Triangles MakeSquare(double size, int divisions = 1, int tile = 0);
// Makes a cube whose sides are such squares, for bodies with any number of faces.
Triangles MakeTiledCube(double size, int divisions, int tile);

}  // namespace support
