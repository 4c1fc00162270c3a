#include "ZEOMathConvexHull.h"

#include <cstdint>
#include <utility>

namespace {

// Quickhull. The hull grows from a tetrahedron: the point farthest outside a face replaces all faces that are visible
// from it. Points are rounded to a grid of 40 bits, where all side tests are exact in 128 bits. So the faces always
// form a closed convex surface, however many points lie in one plane.
using Wide = __int128;

struct GridPoint {
  std::int64_t x, y, z;
};

struct Face : ZEOMathHullTriangle {
  Wide normal[3];
  int firstOutside = -1;  // first in the list of points outside this face: the farthest one
  Wide farthest = 0;      // height of that point
  bool removed = false;
};

class HullBuilder {
 public:
  HullBuilder(const std::vector<ZEOMathPoint>& points, std::array<int, 4> start);
  std::vector<ZEOMathHullTriangle> Run();

 private:
  struct HorizonEdge {
    int from, to, outerFace;
  };

  int AddFace(int a, int b, int c);
  void Link(int face, int edge, int other);
  Wide GetHeight(const Face& face, int point) const;
  void PutOutside(int point);
  void FindHorizon(int face, int point);
  void ReplaceSeenFaces(int point);

  std::vector<GridPoint> _points;
  std::vector<int> _nextOutside;  // by point: the next in the list of the same face, -1 at its end
  std::vector<int> _faceFrom;     // by point: the newest face whose first edge starts there
  std::vector<Face> _faces;
  std::vector<int> _free;  // removed faces, which can be reused
  // Faces that may have points outside, the newest last, so that neighbours follow each other.
  std::vector<int> _pending;
  std::vector<int> _newFaces;  // faces around the point being added
  std::vector<int> _seen;      // faces that are visible from it
  std::vector<HorizonEdge> _horizon;
};

HullBuilder::HullBuilder(const std::vector<ZEOMathPoint>& points, std::array<int, 4> start)
    : _nextOutside(points.size(), -1), _faceFrom(points.size(), -1) {
  constexpr double cells = std::int64_t(1) << 39;
  _points.reserve(points.size());
  for (const ZEOMathPoint& p : points) {
    _points.push_back({std::llround(cells * p.GetX()), std::llround(cells * p.GetY()), std::llround(cells * p.GetZ())});
  }

  _faces.reserve(2 * points.size());  // the largest possible number, if all points are corners
  auto [a, b, c, d] = start;
  AddFace(a, b, c);
  if (GetHeight(_faces[0], d) > 0) {
    std::swap(b, c);
    _faces.clear();
    _newFaces.clear();
    AddFace(a, b, c);
  }
  AddFace(b, a, d);
  AddFace(c, b, d);
  AddFace(a, c, d);
  for (int k = 0; k < 3; ++k) {
    Link(0, k, k + 1);
    Link(k + 1, 1, k == 0 ? 3 : k);
  }
  for (int point = 0; point < std::ssize(_points); ++point) PutOutside(point);
  _pending = _newFaces;
}

std::vector<ZEOMathHullTriangle> HullBuilder::Run() {
  while (!_pending.empty()) {
    const int face = _pending.back(), point = _faces[face].firstOutside;
    _pending.pop_back();
    if (_faces[face].removed || point < 0) continue;
    FindHorizon(face, point);
    ReplaceSeenFaces(point);
  }

  std::vector<int> newNumber(_faces.size());
  int count = 0;
  for (std::size_t face = 0; face < _faces.size(); ++face) newNumber[face] = _faces[face].removed ? -1 : count++;
  std::vector<ZEOMathHullTriangle> triangles;
  triangles.reserve(count);
  for (const Face& face : _faces) {
    if (face.removed) continue;
    triangles.push_back(face);
    for (int& neighbour : triangles.back().neighbour) neighbour = newNumber[neighbour];
  }
  return triangles;
}

// Adds the point to the list of the first new face that it lies outside of. If there is none, it lies inside the hull.
void HullBuilder::PutOutside(int point) {
  for (const int newFace : _newFaces) {
    Face& face = _faces[newFace];
    const Wide height = GetHeight(face, point);
    if (height <= 0) continue;
    if (height > face.farthest) {
      face.farthest = height;
      _nextOutside[point] = std::exchange(face.firstOutside, point);
    } else {
      _nextOutside[point] = std::exchange(_nextOutside[face.firstOutside], point);
    }
    return;
  }
}

// Closes the hole inside the horizon with faces around the point, and distributes the points outside the old faces
// among them.
void HullBuilder::ReplaceSeenFaces(int point) {
  _newFaces.clear();
  for (const HorizonEdge& edge : _horizon) {
    _faceFrom[edge.from] = AddFace(edge.from, edge.to, point);
    Link(_faceFrom[edge.from], 0, edge.outerFace);
  }
  for (const HorizonEdge& edge : _horizon) Link(_faceFrom[edge.from], 1, _faceFrom[edge.to]);

  for (const int face : _seen) {
    for (int waiting = _faces[face].firstOutside; waiting >= 0;) {
      const int next = _nextOutside[waiting];
      if (waiting != point) PutOutside(waiting);
      waiting = next;
    }
  }
  _free.insert(_free.end(), _seen.begin(), _seen.end());
  _pending.insert(_pending.end(), _newFaces.begin(), _newFaces.end());
}

// Collects the faces that are visible from the point, starting with one of them, and the edges around them.
void HullBuilder::FindHorizon(int face, int point) {
  _seen.assign(1, face);
  _horizon.clear();
  _faces[face].removed = true;
  for (std::size_t k = 0; k < _seen.size(); ++k) {
    const Face& seen = _faces[_seen[k]];
    for (int edge = 0; edge < 3; ++edge) {
      Face& other = _faces[seen.neighbour[edge]];
      if (other.removed) continue;
      if (GetHeight(other, point) > 0) {
        other.removed = true;
        _seen.push_back(seen.neighbour[edge]);
      } else {
        _horizon.push_back({seen.corner[edge], seen.corner[(edge + 1) % 3], seen.neighbour[edge]});
      }
    }
  }
}

Wide HullBuilder::GetHeight(const Face& face, int point) const {
  const GridPoint &p = _points[point], &origin = _points[face.corner[0]];
  return face.normal[0] * (p.x - origin.x) + face.normal[1] * (p.y - origin.y) + face.normal[2] * (p.z - origin.z);
}

int HullBuilder::AddFace(int a, int b, int c) {
  const GridPoint &p = _points[a], &q = _points[b], &r = _points[c];
  const Wide qx = q.x - p.x, qy = q.y - p.y, qz = q.z - p.z;
  const Wide rx = r.x - p.x, ry = r.y - p.y, rz = r.z - p.z;
  Face face;
  face.corner = {a, b, c};
  face.normal[0] = qy * rz - qz * ry;
  face.normal[1] = qz * rx - qx * rz;
  face.normal[2] = qx * ry - qy * rx;

  int place = static_cast<int>(_faces.size());
  if (_free.empty()) {
    _faces.push_back(face);
  } else {
    place = _free.back();
    _free.pop_back();
    _faces[place] = face;
  }
  _newFaces.push_back(place);
  return place;
}

// Connects the edge of the face with the edge of the other face that runs in the opposite direction.
void HullBuilder::Link(int face, int edge, int other) {
  const int end = _faces[face].corner[(edge + 1) % 3];
  int otherEdge = 0;
  while (_faces[other].corner[otherEdge] != end) ++otherEdge;
  _faces[face].neighbour[edge] = other;
  _faces[other].neighbour[otherEdge] = face;
}

}  // namespace

std::vector<ZEOMathHullTriangle> ZEOMathComputeConvexHull(const std::vector<ZEOMathPoint>& points,
                                                          std::array<int, 4> start) {
  return HullBuilder(points, start).Run();
}
