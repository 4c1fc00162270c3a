/*
 * Builds exact bodies from a few numbers and points: a rectangular skin on a plane, or a solid
 * cuboid, cylinder or sphere. The create functions at the end just store their input in an
 * operator; the body is made when Run calls MakeResult. MakeResult checks the input and returns 1
 * before it creates anything in the factory. Then it makes vertices, edges between them and faces
 * whose loops share those edges, and hands the faces to MakeSkin or MakeSolid. The loops must run
 * in the sense that fits the surface normals.
 */
#include "ZEOQDOperatorsInterfaces/ZEOExactSolids.h"

#include <algorithm>
#include <array>

#include "ZEOExactTopOperator.h"
#include "ZEOGeometricObjects/ZEOGeoFactory.h"
#include "ZEOGeometricObjects/ZEOGeometryObjects.h"
#include "ZEOGeometricObjects/ZEOKVXJournal.h"
#include "ZEOGeometricObjects/ZEOKVXOperator.h"
#include "ZEOMathematics/ZEOMathConstants.h"
#include "ZEOQDModelInterfaces/ZEOTopology.h"
#include "ZEOQDOperatorsInterfaces/ZEOExactCellBuilder.h"

namespace {

// The normals of the surfaces point out of the solids, so their faces are reversed in the shells.
constexpr short TurnedIntoMatter = -1;

class MadeFromNumbers : public ZEOExactTopOperator<> {
 protected:
  using ZEOExactTopOperator::ZEOExactTopOperator;

  // The comparison is strict, so a length equal to the resolution passes. So does a length that
  // isn't a number, which callers must exclude themselves.
  bool IsTooShort(double length) const { return length < _Factory.GetTolerance().ResolutionForLengthTest(); }
  // Returns whether coordinates are still precise enough at the points. Infinite planes extend beyond the model. But
  // much farther away, different points may have the same coordinates.
  template <class Points>
  bool AreInReach(const Points& points) const {
    const double reach = 4 * _Factory.GetTolerance().ModelInfinite();
    return std::ranges::all_of(points, [&](const ZEOMathPoint& point) { return point.DistanceTo({}) <= reach; });
  }

  ZEOBody* MakeSkin(const std::vector<ZEOFace*>& faces, short orientation) {
    ZEOBody* body = _Factory.CreateBody();
    body->AddDomain(MakeShell(faces, orientation));
    return body;
  }
  // Nests the shell in a volume, the volume in a lump and the lump in the body. The shell is the
  // volume's outer boundary.
  ZEOBody* MakeSolid(const std::vector<ZEOFace*>& faces) {
    ZEOVolume* volume = _Factory.CreateVolume();
    volume->AddDomain(MakeShell(faces, TurnedIntoMatter), ZEOLocationOuter);
    ZEOLump* lump = _Factory.CreateLump();
    lump->AddCell(*volume, 1);
    ZEOBody* body = _Factory.CreateBody();
    body->AddDomain(*lump);
    return body;
  }

 private:
  ZEOShell& MakeShell(const std::vector<ZEOFace*>& faces, short orientation) {
    ZEOShell* shell = _Factory.CreateShell();
    ZEOKVXJournalList* journal = GetJournal();
    for (ZEOFace* face : faces) {
      shell->AddCell(*face, orientation);
      // The empty list says that the face stems from no other object.
      if (journal) journal->ReportCreation({}, face);
    }
    return *shell;
  }
};

class Skin : public MadeFromNumbers {
 public:
  // Sorts the limits, so a caller may give them in either order: u from 5 to 2 becomes 2 to 5.
  // MakeResult relies on this when it tests the differences as lengths.
  Skin(ZEOGeoFactory& factory, const ZEOTopData* topData, ZEOPlane& plane, const ZEOSurLimits& limits)
      : MadeFromNumbers(factory, topData),
        _Plane(plane),
        _Limits{std::min(limits.umin, limits.umax), std::max(limits.umin, limits.umax),
                std::min(limits.vmin, limits.vmax), std::max(limits.vmin, limits.vmax)} {}

 protected:
  int MakeResult(ZEOBody*& result) override {
    const auto [umin, umax, vmin, vmax] = _Limits;
    // Counter-clockwise in the parameters of the plane, so the edges enter the loop with
    // orientation 1 and the skin keeps the plane's normal.
    const double corners[4][2] = {{umin, vmin}, {umax, vmin}, {umax, vmax}, {umin, vmax}};
    ZEOMathPoint points[4];
    for (int k = 0; k < 4; ++k) _Plane.GetPlane().EvalPoint(corners[k][0], corners[k][1], points[k]);
    if (IsTooShort(umax - umin) || IsTooShort(vmax - vmin) || !AreInReach(points)) return 1;
    // Comes after the checks, so a refused run leaves the caller's plane as it was.
    if (!ZEOKVXOperator::IsAnyRunning()) _Plane.KeepForCaller();
    ZEOExactCellBuilder builder(_Factory);
    ZEOVertex* vertices[4];
    for (ZEOVertex*& vertex : vertices) vertex = builder.CreateVertex();
    ZEOExactCellBuilder::Loop loop;
    for (int k = 0; k < 4; ++k) {
      const int next = (k + 1) % 4;
      loop.emplace_back(builder.CreateEdge(points[k], points[next], *vertices[k], *vertices[next]), 1);
    }
    result = MakeSkin({builder.CreateFace(_Plane, _Limits, {loop})}, 1);
    return 0;
  }

 private:
  ZEOPlane& _Plane;
  const ZEOSurLimits _Limits;
};

// Builds the solid spanned by three sides from one corner. The sides needn't be perpendicular;
// input is refused if a side is too short or the solid is too flat.
class SolidCuboid : public MadeFromNumbers {
 public:
  SolidCuboid(ZEOGeoFactory& factory, const ZEOTopData* topData, const ZEOMathPoint& corner,
              const std::array<ZEOMathPoint, 3>& neighbours)
      : MadeFromNumbers(factory, topData), _Corner(corner), _Neighbours(neighbours) {}

 protected:
  int MakeResult(ZEOBody*& result) override {
    if (!AreInReach(std::array{_Corner, _Neighbours[0], _Neighbours[1], _Neighbours[2]})) return 1;
    for (int axis = 0; axis < 3; ++axis) _Sides[axis] = _Neighbours[axis] - _Corner;
    // The sign tells the handedness of the sides. Sides of 2, 3 and 4 along x, y and z give 24;
    // swapping two of them gives -24.
    const double volume = (_Sides[0] ^ _Sides[1]) * _Sides[2];
    double largestArea = 0;
    for (int axis = 0; axis < 3; ++axis) {
      if (IsTooShort(_Sides[axis].Norm())) return 1;
      largestArea = std::max(largestArea, (_Sides[axis] ^ _Sides[(axis + 1) % 3]).Norm());
    }
    // Volume divided by the largest face area is the smallest distance between opposite faces: 24
    // / 12 = 2 for sides of 2, 3 and 4. The zero test must come first, because 0 / 0 would pass
    // IsTooShort.
    if (largestArea == 0 || IsTooShort(std::abs(volume) / largestArea)) return 1;

    MakeCorners();
    MakeEdges();
    std::vector<ZEOFace*> faces;
    for (int axis = 0; axis < 3; ++axis) {
      // The second and third side turn counter-clockwise about the first one in a right-handed corner.
      const int second = 1 << (axis + 1) % 3, third = 1 << (axis + 2) % 3;
      const std::array<int, 4> corners = {0, second, second + third, third};
      // Offset 0 gives the face at the corner, the other offset the opposite face. In a
      // right-handed corner the opposite one keeps the order of its corners, for axis 0 these are
      // 1, 3, 7, 5, and the near one is reversed. A left-handed corner swaps the two cases.
      for (const int offset : {0, 1 << axis}) faces.push_back(MakeFace(corners, offset, (offset > 0) == (volume > 0)));
    }
    result = MakeSolid(faces);
    return 0;
  }

 private:
  // Makes the eight corners. Bit k of a corner's number is set if the corner lies at the far end of side k.
  void MakeCorners() {
    for (int corner = 0; corner < 8; ++corner) {
      _Points[corner] = _Corner;
      for (int axis = 0; axis < 3; ++axis) {
        // The given neighbours are taken as they are, since corner plus side could differ by
        // rounding. Other corners are sums: corner 5 is _Corner plus sides 0 and 2.
        if (corner >> axis & 1)
          _Points[corner] = corner == 1 << axis ? _Neighbours[axis] : _Points[corner] + _Sides[axis];
      }
      _Vertices[corner] = _Builder.CreateVertex();
    }
  }
  void MakeEdges() {
    for (int from = 0; from < 8; ++from) {
      for (int axis = 0; axis < 3; ++axis) {
        const int to = from | 1 << axis;
        // The corner already lies at the far end of this side, so the edge is made from the other
        // end. This leaves 12 edges, and their entries in _Edges belong to the smaller corner
        // number.
        if (to == from) continue;
        _Edges[from][axis] = _Builder.CreateEdge(_Points[from], _Points[to], *_Vertices[from], *_Vertices[to]);
      }
    }
  }

  ZEOFace* MakeFace(std::array<int, 4> corners, int offset, bool inThisSense) {
    if (!inThisSense) std::reverse(corners.begin(), corners.end());
    for (int& corner : corners) corner += offset;
    ZEOExactCellBuilder::Loop loop;
    for (int k = 0; k < 4; ++k) {
      const int from = corners[k], to = corners[(k + 1) % 4];
      const int axis = (from ^ to) >> 1;  // 1, 2 and 4 give 0, 1 and 2
      // Edges run from the smaller to the larger corner number. Going from 6 to 4 thus uses
      // _Edges[4][1] backwards.
      loop.emplace_back(_Edges[std::min(from, to)][axis], from < to ? 1 : -1);
    }
    ZEOMathPlane plane;
    // The first corner and its two neighbours in the loop define the plane, so reversing the
    // corners also reverses the normal.
    plane.Set(_Points[corners[0]], _Points[corners[1]], _Points[corners[3]]);
    ZEOSurLimits limits;
    for (const int corner : corners) {
      double u, v;
      plane.Project(_Points[corner], u, v);
      limits = {std::min(limits.umin, u), std::max(limits.umax, u), std::min(limits.vmin, v), std::max(limits.vmax, v)};
    }
    return _Builder.CreateFace(*_Factory.CreatePlane(plane), limits, {loop});
  }

  const ZEOMathPoint _Corner;
  const std::array<ZEOMathPoint, 3> _Neighbours;
  ZEOExactCellBuilder _Builder{_Factory};
  ZEOMathVector _Sides[3];
  ZEOMathPoint _Points[8];
  ZEOVertex* _Vertices[8];
  ZEOEdge* _Edges[8][3];  // from a corner along a side
};

class SolidCylinder : public MadeFromNumbers {
 public:
  SolidCylinder(ZEOGeoFactory& factory, const ZEOTopData* topData, const ZEOMathPoint& start, const ZEOMathPoint& end,
                const ZEOMathPoint& onCircle)
      : MadeFromNumbers(factory, topData), _Start(start), _End(end), _OnCircle(onCircle) {}

 protected:
  int MakeResult(ZEOBody*& result) override {
    const double height = _Start.DistanceTo(_End);
    if (IsTooShort(height) || !AreInReach(std::array{_Start, _End, _OnCircle})) return 1;
    const ZEOMathDirection up(_End - _Start);
    const ZEOMathVector toCircle = _OnCircle - _Start;
    // Removes the part along the axis, so the third point may lie at any height. With the axis
    // from (0, 0, 0) to (0, 0, 10), the point (3, 0, 4) gives the radius 3.
    const ZEOMathVector radial = toCircle - (toCircle * up) * up;
    const double radius = radial.Norm();
    if (IsTooShort(radius)) return 1;

    const ZEOMathVector side = up ^ radial;
    ZEOMathAxis axis;
    axis.Set(_Start, radial, side, up);
    const ZEOMathPlane bottom(_Start, radial, side), top(_End, radial, side);
    // Both circles use the same directions, so equal parameters lie above each other and the lines
    // between them are parallel to the axis.
    ZEOCircle* circles[] = {_Factory.CreateCircle(bottom, radius), _Factory.CreateCircle(top, radius)};
    ZEOExactCellBuilder builder(_Factory);
    ZEOVertex* vertices[2][2];
    ZEOEdge* arcs[2][2];  // at the bottom and at the top; each from 0 to pi, then from pi to 2 pi
    ZEOEdge* lines[2];    // at 0 and at pi, upwards
    for (int end = 0; end < 2; ++end) {
      for (ZEOVertex*& vertex : vertices[end]) vertex = builder.CreateVertex();
      for (int half = 0; half < 2; ++half) {
        // The second half runs back to the first vertex, so two arcs close the circle and neither
        // arc starts and ends at the same vertex.
        arcs[end][half] = builder.CreateEdge(*circles[end], half * ZEOPI, (half + 1) * ZEOPI, *vertices[end][half],
                                             *vertices[end][1 - half]);
      }
    }
    for (int half = 0; half < 2; ++half) {
      lines[half] = builder.CreateEdge(circles[0]->PointAt(half * ZEOPI), circles[1]->PointAt(half * ZEOPI),
                                       *vertices[0][half], *vertices[1][half]);
    }

    ZEOCylinder* cylinder = _Factory.CreateCylinder(axis, radius, 0, height, 0, 2 * ZEOPI);
    std::vector<ZEOFace*> faces;
    for (int half = 0; half < 2; ++half) {
      const ZEOSurLimits limits = {half * ZEOPI, (half + 1) * ZEOPI, 0, height};
      // Goes along the bottom arc, up the line at its end, back along the top arc and down the
      // line at its start. For the second half, the line at 2 pi is the one at 0.
      faces.push_back(builder.CreateFace(
          *cylinder, limits, {{{arcs[0][half], 1}, {lines[1 - half], 1}, {arcs[1][half], -1}, {lines[half], -1}}}));
    }
    const ZEOSurLimits around = {-radius, radius, -radius, radius};
    ZEOMathPlane down = bottom;
    down.Reverse();
    // The reversed plane looks down, so the arcs are taken backwards: from 2 pi to pi, then from
    // pi to 0.
    faces.push_back(builder.CreateFace(*_Factory.CreatePlane(down), around, {{{arcs[0][1], -1}, {arcs[0][0], -1}}}));
    faces.push_back(builder.CreateFace(*_Factory.CreatePlane(top), around, {{{arcs[1][0], 1}, {arcs[1][1], 1}}}));
    result = MakeSolid(faces);
    return 0;
  }

 private:
  const ZEOMathPoint _Start, _End, _OnCircle;
};

class SolidSphere : public MadeFromNumbers {
 public:
  SolidSphere(ZEOGeoFactory& factory, const ZEOTopData* topData, const ZEOMathPoint& centre, double radius)
      : MadeFromNumbers(factory, topData), _Centre(centre), _Radius(radius) {}

 protected:
  int MakeResult(ZEOBody*& result) override {
    // The negated comparison also refuses a radius that isn't a number. The radius is checked for
    // reach as if it were a point on the x axis.
    if (!(_Radius > 0) || IsTooShort(_Radius) || !AreInReach(std::array{_Centre, ZEOMathPoint(_Radius, 0, 0)}))
      return 1;
    ZEOMathAxis axis;
    axis.Set(_Centre, ZEOMathI, ZEOMathJ, ZEOMathK);
    ZEOExactCellBuilder builder(_Factory);
    ZEOVertex* south = builder.CreateVertex();
    ZEOVertex* north = builder.CreateVertex();
    ZEOEdge* meridians[2];  // at 0 and at pi, from south to north
    for (int half = 0; half < 2; ++half) {
      const ZEOMathPlane plane(_Centre, -ZEOMathK, half == 0 ? ZEOMathVector(ZEOMathI) : -ZEOMathI);
      meridians[half] = builder.CreateEdge(*_Factory.CreateCircle(plane, _Radius), 0, ZEOPI, *south, *north);
    }
    ZEOSphere* sphere = _Factory.CreateSphere(axis, _Radius);
    std::vector<ZEOFace*> faces;
    for (int half = 0; half < 2; ++half) {
      const ZEOSurLimits limits = {half * ZEOPI, (half + 1) * ZEOPI, -ZEOPIBY2, ZEOPIBY2};
      // Two meridians suffice for the loop, because at the poles the border of the parameter range
      // shrinks to a vertex.
      faces.push_back(builder.CreateFace(*sphere, limits, {{{meridians[1 - half], 1}, {meridians[half], -1}}}));
    }
    result = MakeSolid(faces);
    return 0;
  }

 private:
  const ZEOMathPoint _Centre;
  const double _Radius;
};

}  // namespace

ZEOIPQDTopOperator* ZEOPQDCreateSkin(ZEOGeoFactory* factory, ZEOTopData* topData, ZEOSurface* surface,
                                     const ZEOSurLimits& limits) {
  // Any surface other than a plane gives a null operator.
  auto* plane = ZEOKVXCast<ZEOPlane>(surface);
  return factory && plane ? new Skin(*factory, topData, *plane, limits) : nullptr;
}

// The sides run from p0 to p1, p2 and p3. Their order may be left-handed, as MakeResult turns the
// faces accordingly.
ZEOIPQDTopOperator* ZEOPQDCreateSolidCuboid(ZEOGeoFactory* factory, ZEOTopData* topData, const ZEOMathPoint& p0,
                                            const ZEOMathPoint& p1, const ZEOMathPoint& p2, const ZEOMathPoint& p3) {
  return factory ? new SolidCuboid(*factory, topData, p0, {p1, p2, p3}) : nullptr;
}

ZEOIPQDTopOperator* ZEOPQDTopCreateSolidCylinder(ZEOGeoFactory* factory, ZEOTopData* topData, const ZEOMathPoint& a,
                                                 const ZEOMathPoint& b, const ZEOMathPoint& c) {
  return factory ? new SolidCylinder(*factory, topData, a, b, c) : nullptr;
}

// The radius isn't checked here; a bad one makes Run return 1.
ZEOIPQDTopOperator* ZEOPQDTopCreateSolidSphere(ZEOGeoFactory* factory, ZEOTopData* topData, const ZEOMathPoint& centre,
                                               double radius) {
  return factory ? new SolidSphere(*factory, topData, centre, radius) : nullptr;
}
