#pragma once

#include <initializer_list>
#include <random>
#include <utility>
#include <vector>

#include "Description.h"
#include "WQ2CLAMP/ZEOColl.h"
#include "ZEOGeometricObjects/ZEOKVXOrmModel.h"
#include "ZEOMathematics/ZEOMathPlane.h"
#include "support/Bodies.h"

namespace support {

// Supplies an operator in a test with random numbers and bodies. In a chain, these are mostly results of earlier steps.
// No operator gets a body twice.
class Hand {
 public:
  // With an even seed, all numbers are round, as people type them, and directions follow the axes. Descriptions only
  // work with these.
  Hand(ZEOGeoFactory& factory, unsigned seed, const Description& description = {})
      : _factory(factory), _random(seed), _description(description), _isAligned(seed % 2 == 0) {}

  ZEOBody* Solid() { return Take(3); }
  ZEOBody* Skin() { return Take(2); }
  ZEOBody* Wire() { return Take(1); }
  ZEOBody* Points() { return Take(0); }
  ZEOBody* Body() { return Take(OneOf({3, 2, 1})); }
  ZEOBody* SkinOrSolid() { return Take(OneOf({3, 2})); }
  ZEOListPtrZEOBody Several(int dimension) { return {Take(dimension), Take(dimension), Take(dimension)}; }
  ZEOBody* Exact() { return Take(ExactKind); }
  ZEOBody* Flawed();   // solids that cross each other
  ZEOBody* Sheet();    // one open shell
  ZEOBody* Housing();  // a room with doors and windows
  ZEOBody* Plate();    // a face in the plane z = 0
  ZEOBody* Outline();  // a closed wire there
  struct Guide {
    ZEOBody* wire;
    ZEOVertex *start, *end;
  };
  Guide OpenWire();

  // These make bodies that fit another one: wires where something cuts the skin, if anything does; a short wire that
  // lies in one of its faces; a vertex, and straight wires, at an inner point of a cell.
  ZEOBody* WireOn(ZEOBody& skin);
  ZEOBody* WireIn(ZEOBody& skin);
  ZEOBody* PointOn(const ZEOCell& cell);
  ZEOBody* WireFrom(const ZEOCell& cell, const ZEOMathDirection& direction);
  ZEOBody* WireAcross(const ZEOCell& cell);

  ZEORef<ZEOKVXOrmModel> Solids();  // density fields
  ZEORef<ZEOKVXOrmModel> Plates();

  // Return one cell and some cells of a body, or null and an empty list if it has none.
  template <class Cell = ZEOCell>
  Cell* OneCell(const ZEOBody& body, int dimension) {
    return static_cast<Cell*>(PickCells(body, dimension, 1).Get(1));
  }
  template <class Cell = ZEOCell>
  ZEOColl<Cell*> Cells(const ZEOBody& body, int dimension) {
    ZEOColl<Cell*> cells;
    for (ZEOCell* cell : PickCells(body, dimension, Count(1, 4))) cells.Append(static_cast<Cell*>(cell));
    return cells;
  }

  // Returns a length or coordinate. Half of them are whole numbers, so that bodies often touch.
  double Number(double low, double high);
  int Count(int low, int high) { return std::uniform_int_distribution(low, high)(_random); }
  bool Flip() { return Count(0, 1) == 1; }
  short Side() { return Flip() ? 1 : -1; }
  template <class T>
  T OneOf(std::initializer_list<T> choices) {
    return choices.begin()[Count(0, static_cast<int>(choices.size()) - 1)];
  }
  ZEOMathPoint At(const ZEOMathPoint& point) const { return _description.place * point; }
  ZEOMathPoint Point() { return At({Number(0, 8), Number(0, 8), Number(0, 8)}); }
  ZEOMathDirection Up() const { return ZEOMathDirection(_description.place * ZEOMathVector(0, 0, 1)); }
  ZEOMathPlane Ground() const { return {At({0, 0, 0}), Up()}; }
  // Returns -1 if left and right are exchanged.
  int Sense() const { return _description.place.GetMatrix().GetDeterminant() < 0 ? -1 : 1; }
  ZEOMathDirection Direction();
  ZEOMathPlane Plane() { return {Point(), Direction()}; }

  ZEOBody* Make(Triangles mesh, Kind kind = Kind::Solid);
  // Returns whether single cells were picked. Other cells would be other operands.
  bool HasNamedCells() const { return _hasNamedCells; }

  // For the chain itself.
  void Add(ZEOBody& result);
  void StartStep() { _taken.clear(); }
  bool HasTakenLatest() const;

 private:
  // The kind of a body is the dimension of all its domains, or `ExactKind` for exact bodies with faces.
  static constexpr int ExactKind = 4;
  ZEOBody* Take(int kind);
  ZEOBody* Make(int kind);
  Triangles MakeMesh(int kind, double size);
  Triangles MakeBlocks(int nbBlocks);
  Triangles MakeTouchingBlocks();
  static bool IsSolid(const Triangles& skin);
  ZEORef<ZEOKVXOrmModel> Describe(ZEORef<ZEOKVXOrmModel> model) const;
  ZEOListPtrZEOCell PickCells(const ZEOBody& body, int dimension, int number);

  ZEOGeoFactory& _factory;
  std::mt19937 _random;
  const Description _description;
  const bool _isAligned;
  bool _hasNamedCells = false;
  std::vector<std::pair<ZEOBody*, int>> _bodies;  // with their kinds
  std::vector<ZEOBody*> _taken;
};

}  // namespace support
