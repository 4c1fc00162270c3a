/*
 * Draws random operands for operators under test: bodies by kind, wires and vertices that fit a
 * given body, and models with densities. A request by kind goes through Take, which looks among
 * the results stored by Add and falls back to Make, while _taken keeps a body from being handed
 * out twice until StartStep clears it. The draws share one seeded generator, so adding, removing
 * or reordering one shifts the later ones for the same seed. With an even seed, Make builds blocks
 * on a grid and puts them in place with _description; with an odd one, it builds freely sized and
 * turned meshes.
 */
#include "Hand.h"

#include <algorithm>
#include <cmath>
#include <memory>
#include <numbers>

#include "Blocks.h"
#include "QDPolyOperators/orm/Models.h"
#include "ZEOQDModelInterfaces/ZEOTopology.h"
#include "ZEOQDOperatorsInterfaces/ZEOExactSolids.h"
#include "ZEOTopologicalObjects/ZEOTopTools.h"
#include "public/ZEOQDPolyBodyIntersectTopOper.h"
#include "public/ZEOQDPolyLayDownTopOper.h"
#include "support/Bars.h"
#include "support/ExactBodies.h"
#include "support/InnerCells.h"

namespace support {

namespace {

ZEOMathPoint GetInnerPoint(const ZEOCell& cell) {
  ZEOMathPoint point;
  cell.GetInnerPoint(point);
  return point;
}

// The error is dropped, so a null result is the only sign of failure that callers get.
ZEOBody* GetResult(ZEOQDPolyTopOperator& oper) {
  ZEOBody* result = nullptr;
  ZEORef<ZEOError> error;
  oper.RunAndGetResult(result, error.Out());
  return result;
}

// Removes each triangle that shares its group with the last one, and closes the gaps in place. The
// mesh must not be empty. Callers first check that the first and last groups differ, since a mesh
// with a single group would lose all its triangles.
void DropLastFace(Triangles& mesh) {
  const int last = mesh.groups.back();
  std::size_t nbLeft = 0;
  for (std::size_t t = 0; t < mesh.corners.size(); ++t) {
    if (mesh.groups[t] == last) continue;
    mesh.corners[nbLeft] = mesh.corners[t];
    mesh.groups[nbLeft++] = mesh.groups[t];
  }
  mesh.corners.resize(nbLeft);
  mesh.groups.resize(nbLeft);
}

}  // namespace

double Hand::Number(double low, double high) {
  const double number = std::uniform_real_distribution(low, high)(_random);
  // Rounds to halves: 2.3 becomes 4.6, then 5, then 2.5. The clamp matters where a bound is not a
  // half itself: with a low bound of 0.1, a draw of 0.2 would otherwise round to 0.
  if (_isAligned) return std::clamp(std::round(2 * number) / 2, low, high);
  return Flip() ? std::clamp(std::round(number), low, high) : number;
}

ZEOMathDirection Hand::Direction() {
  if (_isAligned || Flip()) {
    return ZEOMathDirection(_description.place * ZEOMathVector(OneOf({ZEOMathI, ZEOMathJ, ZEOMathK})));
  }
  // The last component is at least 0.1, even after rounding, so the vector cannot have zero
  // length.
  return {Number(-1, 1), Number(-1, 1), Number(0.1, 1)};
}

// Files a result under the highest dimension in which it is homogeneous, for Take to find later. A
// result that fails for all of 3 to 0 is left out.
void Hand::Add(ZEOBody& result) {
  constexpr int enough = 5000;  // triangles; with more, later steps take too long
  int kind = 3;
  while (kind >= 0 && !result.IsHomogeneous(kind)) --kind;
  if (kind < 0) return;
  if (!ZEOTopTools::IsAKVXPolyhedralTopology(&result)) {
    // Bodies that are not polyhedral share one kind whether they are skins or solids. Such wires
    // and points are not kept.
    if (kind >= 2) _bodies.emplace_back(&result, ExactKind);
  } else if (GetTriangles(result).corners.size() <= enough) {
    _bodies.emplace_back(&result, kind);
  }
}

// Also true when nothing is stored, as there is then no latest result to use.
bool Hand::HasTakenLatest() const {
  return _bodies.empty() || std::ranges::find(_taken, _bodies.back().first) != _taken.end();
}

// Searches from the newest result back. The body is marked as taken even if it was just made, but
// only Add puts it among the stored ones.
ZEOBody* Hand::Take(int kind) {
  ZEOBody* taken = nullptr;
  for (auto next = _bodies.rbegin(); !taken && next != _bodies.rend(); ++next) {
    const bool isFree = std::ranges::find(_taken, next->first) == _taken.end();
    // A fitting body is passed over one time in four, so the newest is taken with a chance of 3/4
    // and the next with 3/16. The draw comes last in the condition and is made for fitting bodies
    // only.
    if (next->second == kind && isFree && Count(1, 4) > 1) taken = next->first;
  }
  if (!taken) taken = Make(kind);
  _taken.push_back(taken);
  return taken;
}

ZEOBody* Hand::Make(int kind) {
  if (kind == 0) return MakeLoneVertices(_factory, {Point(), Point()});
  if (kind == 1) {
    std::vector<ZEOMathPoint> points;
    for (int k = Count(2, 5); k > 0; --k) {
      // Aligned wires go 1 to 4 units along an axis at each step. Direction returns no opposite
      // axes for the same place, so the wire does not fold back onto itself.
      points.push_back(_isAligned && !points.empty() ? points.back() + Count(1, 4) * Direction() : Point());
    }
    if (points.size() > 2 && Flip()) points.push_back(points[0]);
    return MakeWire(_factory, points);
  }

  if (_isAligned) {
    Triangles blocks = MakeBlocks(kind == ExactKind ? 1 : Count(1, 3));
    if (kind == 3 && Count(0, 2) == 0) blocks = MakeTouchingBlocks();
    // The other aligned meshes are moved by the Make overload that takes triangles. This one
    // bypasses it and has to be moved here.
    if (kind == ExactKind) return MakeExactBody(_factory, blocks.Move(_description.place));
    while (kind == 2 && blocks.groups.front() != blocks.groups.back() && Count(0, 2) > 0) DropLastFace(blocks);
    return Make(blocks, kind == 3 ? Kind::Solid : Kind::Skin);
  }
  // From here on, the shapes use neither the place nor the tiling of the description.
  const double size = Number(3, 8);
  const ZEOMathPoint place(Number(0, 6), Number(0, 6), Number(0, 6));
  if (kind == ExactKind && Flip()) {
    return GetResultOf(ZEOPQDTopCreateSolidCylinder(&_factory, nullptr, place, place + size * Direction(),
                                                    place + ZEOMathVector(0.1, 0.2, 0.3) * size));
  }
  Triangles mesh = MakeMesh(kind, size);
  if (Flip()) mesh.Turn(Direction(), Number(0, 3));
  mesh.Move(place.GetX(), place.GetY(), place.GetZ());
  if (kind == ExactKind) return MakeExactBody(_factory, mesh);
  if (kind == 2 && mesh.groups.front() != mesh.groups.back() && Flip()) DropLastFace(mesh);
  return MakeBody(_factory, mesh, kind == 3 ? Kind::Solid : Kind::Skin);
}

// Repeats until no edge has more than two faces, so that the blocks are one solid.
Triangles Hand::MakeBlocks(int nbBlocks) {
  while (true) {
    Blocks blocks;
    for (int block = 0; block < nbBlocks; ++block) {
      Blocks::Corner low, high;
      for (int axis = 0; axis < 3; ++axis) {
        low[axis] = Count(Blocks::Low, Blocks::High - 2);
        high[axis] = Count(low[axis] + 1, Blocks::High);
      }
      // The first block is filled, as there is nothing to carve from yet. Later ones add or remove
      // material with equal chance.
      blocks.Put(low, high, block == 0 || Flip());
    }
    const Triangles skin = blocks.MakeSkin(_description);
    if (IsSolid(skin)) return skin;
  }
}

// Stops at the first edge that does not have exactly two halves. A skin without edges, as when
// later blocks carve everything away, does not count as solid.
bool Hand::IsSolid(const Triangles& skin) {
  const Bars bars(skin);
  int nbGood = 0;
  while (nbGood < bars.GetCount() && bars.CountHalves(nbGood) == 2) ++nbGood;
  return nbGood > 0 && nbGood == bars.GetCount();
}

// The walls are one unit thick. Doors and windows are one unit wide, or as large as the wall.
ZEOBody* Hand::Housing() {
  constexpr int Last = Blocks::High - 1;  // where the room ends
  while (true) {
    Blocks blocks;
    blocks.Put({Blocks::Low, Blocks::Low, Blocks::Low}, {Blocks::High, Last, Last}, true);
    blocks.Put({2, 2, 2}, {Last, Last - 1, Last - 1}, false);
    for (int nbOpenings = Count(1, 4); nbOpenings > 0; --nbOpenings) {
      // An opening lies in one of the two walls across the x axis and reaches from x to x + 1,
      // right through it. The limits for y and z keep it within the outline of the room.
      const int x = OneOf({Blocks::Low, Last}), y = Count(2, Last - 2), z = Count(2, Last - 2);
      if (Count(0, 3) == 0) {
        blocks.Put({x, 2, 2}, {x + 1, Last - 1, Last - 1}, false);
      } else {
        blocks.Put({x, y, z}, {x + 1, y + 1, Count(z + 1, Last - 1)}, false);
      }
    }
    const Triangles skin = blocks.MakeSkin(_description);
    // Two openings that meet only along an edge, such as at (y, z) and (y + 1, z + 1), give that
    // edge four faces. The whole housing is then drawn again.
    if (IsSolid(skin)) return Make(skin);
  }
}

// Makes two solids of one block each, which share a side or a part of it.
Triangles Hand::MakeTouchingBlocks() {
  const int axis = Count(0, 2);
  Blocks::Corner low, high;
  for (int k = 0; k < 3; ++k) {
    low[k] = Count(Blocks::Low, Blocks::High - 2);
    // Along the chosen axis, the first block ends at least one unit early to leave room for the
    // second.
    high[k] = Count(low[k] + 1, Blocks::High - (k == axis));
  }
  Blocks one, other;
  one.Put(low, high, true);
  for (int k = 0; k < 3; ++k) {
    // Along the axis, the second block starts where the first ends. Across it, it starts at least
    // one unit before the first ends: if that spans 2 to 5, the second starts at 2, 3 or 4. So
    // they share an area, not just an edge or a corner.
    low[k] = k == axis ? high[k] : Count(low[k], high[k] - 1);
    high[k] = Count(low[k] + 1, Blocks::High);
  }
  other.Put(low, high, true);
  Triangles second = other.MakeSkin(_description);
  // Both skins come with their own group numbers. The offset keeps faces of different blocks from
  // falling into one group after the meshes are joined.
  for (int& group : second.groups) group += 1000;
  return one.MakeSkin(_description).Append(second);
}

ZEOBody* Hand::Make(Triangles mesh, Kind kind) {
  mesh.Move(_description.place);
  // Tiling gives each two successive triangles a group of their own: 0 and 1 get group 0, 2 and 3
  // get group 1. This replaces the groups of the original faces.
  for (std::size_t t = 0; _description.isTiled && t < mesh.groups.size(); ++t) mesh.groups[t] = static_cast<int>(t / 2);
  return MakeBody(_factory, mesh, kind);
}

Triangles Hand::MakeMesh(int kind, double size) {
  switch (kind == ExactKind ? 0 : Count(0, 5)) {
    case 0:
      return MakeBox({0, 0, 0}, {size, Number(1, 8), Number(1, 8)});
    case 1:
      // An L with arms 2 and 1 wide. It needs a size above 2, or the outline would collapse or
      // cross itself; Make passes at least 3.
      return MakePrism({{0, 0, 0}, {size, 0, 0}, {size, 2, 0}, {1, 2, 0}, {1, size, 0}, {0, size, 0}}, Number(1, 8));
    case 2:
      return MakeCylinder(size / 2, Number(1, 8), Count(5, 20));
    case 3:
      return MakeSphere(size / 2, Count(20, 300));
    default:
      return kind == 2 ? MakeSquare(2 * size, 4, 2) : MakeTiledCube(size, 2, 1);
  }
}

ZEOBody* Hand::Flawed() { return Make(MakeCube(Number(2, 5)).Append(MakeCube(4).Move(Number(1, 3), 1, 1))); }

ZEOBody* Hand::Sheet() {
  ZEOBody* skin = Skin();
  const auto* shell = static_cast<ZEOShell*>(skin->GetDomain(1));
  // The square replaces a skin that is closed or has several domains. That skin still counts as
  // taken.
  return skin->GetDomains().Size() == 1 && !shell->IsClosed() ? skin : Make(MakeSquare(8, 4, 2), Kind::Skin);
}

ZEOBody* Hand::Plate() { return Make(MakeSquare(Number(2, 8), 4, 2).Move(Number(0, 4), Number(0, 4), 0), Kind::Skin); }

ZEOBody* Hand::Outline() {
  std::vector<ZEOMathPoint> points;
  const double radius = Number(2, 6);
  const int nbCorners = Count(3, 7);
  for (int k = 0; k < nbCorners; ++k) {
    const double angle = 2 * std::numbers::pi * k / nbCorners;
    points.emplace_back(5 + radius * std::cos(angle), 5 + radius * std::sin(angle), 0);
  }
  if (_isAligned) {
    const double x = Count(2, 6), y = Count(2, 6);
    // For x = 3 and y = 4, this is a block of 3 by 4 with a foot of 1 by 1 beside it. As y is at
    // least 2, the step at height 1 does not vanish.
    points = {{0, 0, 0}, {x + 1, 0, 0}, {x + 1, 1, 0}, {x, 1, 0}, {x, y, 0}, {0, y, 0}};
  }
  for (ZEOMathPoint& point : points) point = At(point);
  // Repeating the first point closes the wire.
  points.push_back(points[0]);
  return MakeWire(_factory, points);
}

Hand::Guide Hand::OpenWire() {
  ZEOBody* body = Wire();
  auto* wire = static_cast<ZEOWire*>(body->GetDomain(1));
  if (wire->IsClosed()) {
    body = MakeWire(_factory, {Point(), Point(), Point()});
    wire = static_cast<ZEOWire*>(body->GetDomain(1));
  }
  // Vertices count from 0, so a wire with two edges starts at vertex 0 and ends at vertex 2.
  return {body, wire->GetVertex(0), wire->GetVertex(wire->GetCells(1).Size())};
}

ZEOBody* Hand::WireOn(ZEOBody& skin) {
  // The cutting skin comes from Make, not Take, so it uses up no stored result.
  const std::unique_ptr<ZEOQDPolyBodyIntersectTopOper> section(
      ZEOCreatePolyBodyIntersectTopOper(&_factory, nullptr, &skin, Make(2)));
  section->SetLyingOnOperand(1, 1);
  if (ZEOBody* wire = GetResult(*section)) return wire;
  ZEOBody* beside = Wire();
  if (Sense() < 0) {  // sections run the other way in a mirror, so that their left stays the same
    for (ZEODomain* domain : beside->GetDomains(1)) static_cast<ZEOWire*>(domain)->Invert();
  }
  return beside;
}

ZEOBody* Hand::WireIn(ZEOBody& skin) {
  // The skin must have a face, since OneCell returns null without one.
  const ZEOCell& face = *OneCell(skin, 2);
  const ZEOListPtrZEOCell corners = face.GetCells(0);
  if (corners.Size() == 0) return Wire();
  ZEOMathPoint corner;
  static_cast<ZEOVertex*>(corners[1])->GetPoint(corner);
  const ZEOMathPoint inner = GetInnerPoint(face);
  // Covers 10 to 90 percent of the way to the corner, so the wire ends short of it.
  ZEOBody* wire = MakeWire(_factory, {inner, inner + Number(0.1, 0.9) * (corner - inner)});
  const std::unique_ptr<ZEOQDPolyLayDownTopOper> lay(ZEOCreatePolyLayDownTopOper(&_factory, nullptr, wire, &skin));
  lay->SetDuplicationMode(0);
  GetResult(*lay);
  return wire;
}

ZEOBody* Hand::PointOn(const ZEOCell& cell) { return MakeLoneVertices(_factory, {GetInnerPoint(cell)}); }

ZEOBody* Hand::WireFrom(const ZEOCell& cell, const ZEOMathDirection& direction) {
  const ZEOMathPoint start = GetInnerPoint(cell);
  return MakeWire(_factory, {start, start + Number(1, 5) * direction});
}

ZEOBody* Hand::WireAcross(const ZEOCell& cell) {
  const ZEOMathPoint inner = GetInnerPoint(cell);
  const ZEOMathVector way = Number(1, 5) * Direction();
  // The inner point is the middle: the wire runs equally far to both sides and is twice as long as
  // the drawn number.
  return MakeWire(_factory, {inner - way, inner + way});
}

ZEORef<ZEOKVXOrmModel> Hand::Solids() {
  const ZEOMathPlane slope({Number(0, 8), Number(0, 8), Number(0, 8)},
                           ZEOMathDirection(Number(-1, 1), Number(-1, 1), 1));
  const Filling filling =
      OneOf({Filling::Tetrahedra, Filling::Pyramids, Filling::Prisms, Filling::Hexahedra, Filling::Mixed});
  return Describe(MakeBlockModel(Count(2, 4), filling, [&](const ZEOMathPoint& point) {
    // The sloped field is 0.5 on the plane and changes evenly with distance: 2 units to either
    // side give 0.7 and 0.3. Aligned models get an independent density at each point instead.
    return _isAligned ? Number(0, 1) : 0.5 + 0.1 * slope.GetSignedDistance(point);
  }));
}

ZEORef<ZEOKVXOrmModel> Hand::Plates() {
  ZEORef<ZEOKVXOrmModel> model(ZEOKVXOrmModel::Create(2));
  const double xyz[] = {0, 0, 0, 1, 0, 0, 2, 0, 0, 0, 1, 0, 1, 1, 0, 2, 1, 0};
  float densities[6];
  for (float& density : densities) density = static_cast<float>(Number(0, 1));
  // Four nodes for each element, counted from 1. The two squares share the edge between nodes 2
  // and 5.
  const int ids[] = {1, 2}, nodes[] = {1, 2, 5, 4, 2, 3, 6, 5};
  model->AddNodes(6, 1, xyz, densities);
  model->AddElements(2, 5, ids, nodes, nullptr);
  return Describe(model);
}

ZEORef<ZEOKVXOrmModel> Hand::Describe(ZEORef<ZEOKVXOrmModel> model) const {
  if (_description.hasOtherDiagonals) model = NumberOtherwise(*model);
  model->Transform(_description.place);
  return model;
}

// Draws with repetition and keeps each cell once, so the list can be shorter than asked for: four
// draws from two faces give at most two. The flag is set even if the body has no such cells, and
// it stays set.
ZEOListPtrZEOCell Hand::PickCells(const ZEOBody& body, int dimension, int number) {
  const ZEOListPtrZEOCell all = body.GetCells(dimension);
  _hasNamedCells = true;
  ZEOListPtrZEOCell picked;
  while (all.Size() > 0 && number-- > 0) picked.AppendOnce(all[Count(1, all.Size())]);
  return picked;
}

}  // namespace support
