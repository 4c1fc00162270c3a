#pragma once

#include <array>
#include <vector>

#include "ZEOMathematics/ZEOMathPoint.h"
#include "ZEOMathematics/ZEOMathTransformation.h"

namespace support {

// A mesh as tests and files give it. Corners count from 0, the triangles of solids are wound to point out of the
// matter. Triangles of one group that hang together become one face.
struct Triangles {
  std::vector<ZEOMathPoint> points;
  std::vector<std::array<int, 3>> corners;
  std::vector<int> groups;  // One for each triangle.

  int AddPoint(const ZEOMathPoint& point);
  void AddTriangle(int a, int b, int c, int group);
  // The quadrangle a, b, c, d in this sense.
  void AddQuad(int a, int b, int c, int d, int group);

  // Puts the other mesh beside this one, with groups of its own.
  Triangles& Append(const Triangles& other);
  // A mirror turns the triangles round, so that they still point out of the matter.
  Triangles& Move(const ZEOMathTransformation& transformation);
  Triangles& Move(double x, double y, double z);
  Triangles& Turn(const ZEOMathVector& axis, double angle);
  Triangles& Invert();

  double GetVolume() const;
  double GetArea() const;
  // Around every bar the triangles cancel.
  bool IsClosed() const;
};

// Closed shapes with one face a side.
Triangles MakeBox(const ZEOMathPoint& low, const ZEOMathPoint& high);
Triangles MakeCube(double size);  // Centred at the origin.
// Over a counter-clockwise outline in z = 0, which must be seen whole from its first point.
Triangles MakePrism(const std::vector<ZEOMathPoint>& outline, double height);
// Along z, from z = 0.
Triangles MakeCylinder(double radius, double height, int segments);
// Faces of one group each. Rings and segments: 2 * segments * (rings - 1) triangles.
Triangles MakeSphere(double radius, int rings, int segments);
// A sphere of about so many triangles.
Triangles MakeSphere(double radius, int nbTriangles);
Triangles MakeTorus(double mainRadius, double secondRadius, int segments, int secondSegments);
// A flat square in z = 0 that points up, with `divisions` squares a side, one face for each tile of `tile` x `tile`
// squares; 0 = one face in all.
Triangles MakeSquare(double size, int divisions = 1, int tile = 0);
// A cube whose sides are such squares: as many faces as one likes.
Triangles MakeTiledCube(double size, int divisions, int tile);

}  // namespace support
