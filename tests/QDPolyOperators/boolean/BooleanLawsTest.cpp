// Laws that hold for any operands, tried on random ones. Operands on a lattice touch in every way. Half of the runs
// rotate the lattice.

#include <numbers>
#include <random>
#include <set>

#include "ZEOMathematics/ZEOMathPlane.h"
#include "ZEOQDPolyObjects/ZEOQDPolyTopoTools.h"
#include "public/ZEOQDPolyBodyBooleanTopOper.h"
#include "public/ZEOQDPolyBodyChecker.h"
#include "public/ZEOQDPolyBodyCloseTopOper.h"
#include "public/ZEOQDPolyMassProperties3DGeoOper.h"
#include "support/ExactBodies.h"
#include "support/OperatorTest.h"

using namespace support;

namespace {

constexpr int NbTries = 12;

// Each test passes its law to `Try`, which sets up the random numbers and the rotation of a run.
// The law picks operands, combines them with `Combine` or `Clip`, which also check each result,
// and compares what `Measure` returns.
class BooleanLaws : public OperatorTest {
 protected:
  template <class Law>
  void Try(Law law) {
    // Seeding again for each run makes it repeatable on its own, whatever ran before. A failed
    // `ASSERT` only leaves the law, so the next seed is still tried.
    for (int seed = 0; seed < NbTries; ++seed) {
      SCOPED_TRACE(testing::Message() << "seed " << seed);
      _random.seed(seed);
      // The last coordinate is 1, so the axis can't be a null vector.
      _axis = ZEOMathVector(Pick(-1, 1), Pick(-1, 1), 1);
      _angle = seed % 2 ? Pick(0, 3) : 0.0;
      law();
    }
  }

  // The generator gives whole numbers below 2^32, so the quotient is at least 0 and less than 1.
  // For `Pick(-1, 1)`, 2147483648 gives 0.5 and thus 0.
  double Pick(double low, double high) { return low + (high - low) * (_random() / 4294967296.0); }
  // Both ends are included: for 1 and 4 the remainder is 0 to 3 and the result 1 to 4. `high` must
  // not be less than `low`.
  double PickWhole(int low, int high) { return low + static_cast<int>(_random() % (high - low + 1)); }
  // Everything on the lattice has to pass through here. The rotation is the same within a run, so
  // operands still touch after it.
  Triangles Place(Triangles mesh) const { return std::move(mesh.Turn(_axis, _angle)); }

  Triangles PickLatticeBox() {
    const ZEOMathPoint low{PickWhole(0, 3), PickWhole(0, 3), PickWhole(0, 3)};
    // The sizes are at least 1, so no box is flat, and all corners lie between 0 and 7 before the
    // rotation.
    return Place(MakeBox(low, low + ZEOMathVector{PickWhole(1, 4), PickWhole(1, 4), PickWhole(1, 4)}));
  }
  Triangles PickShape() {
    const Triangles shapes[] = {MakeCube(4), MakeCylinder(2, 5, 12), MakeSphere(3, 200), MakeTorus(3, 1, 12, 8),
                                MakeCube(5).Append(MakeSphere(2, 60)).Append(MakeCube(1))};
    // A copy, because `Turn` changes the mesh itself. Its rotation is drawn for each shape and has
    // nothing to do with `Place`.
    Triangles shape = shapes[_random() % std::size(shapes)];
    shape.Turn(ZEOMathVector{Pick(-1, 1), Pick(-1, 1), 1}, Pick(0, 3));
    return shape.Move(Pick(0, 2), 0, 0);
  }

  using Option = void (ZEOQDPolyBodyBooleanTopOper::*)();
  ZEOBody* Combine(ZEODynBooleanType type, ZEOBody* first, ZEOBody* second, Option option = nullptr) {
    auto* oper = ZEOCreatePolyBooleanTopOper(factory.Get(), NewTopData(), type, first, second);
    // Options are member functions without arguments and must be called before the run. Null keeps
    // the defaults.
    if (option) (oper->*option)();
    return RunChecked(oper, *first, *second);
  }
  ZEOBody* Clip(short side, ZEOBody* body, ZEOBody* tool) {
    return RunChecked(ZEOCreatePolyClippingTopOper(factory.Get(), NewTopData(), side, body, tool), *body, *tool);
  }

  // Runs the operator. Checks that the result is sound, and that each of its faces belongs to an operand or comes from
  // one.
  ZEOBody* RunChecked(ZEOQDPolyTopOperator* oper, const ZEOBody& first, const ZEOBody& second) {
    ZEOBody* result = Run(oper);
    // The message is only read if the check fails, so a successful run needs no error object.
    EXPECT_GE(code, 0) << error->GetNLSMessage().CStr();
    // A missing result isn't a failure by itself: an intersection may be empty. `Measure` counts
    // it as 0.
    if (!result) return nullptr;
    const std::unique_ptr<ZEOQDPolyBodyChecker> checker(ZEOCreateQDPolyBodyChecker(factory.Get(), nullptr, result));
    ZEOQDPolyTopoTools::SetBodyGeoLabel(*result, 0);
    EXPECT_EQ(checker->Run(), 0);
    std::set<const ZEOGeometry*> ofOperands;
    for (const ZEOBody* operand : {&first, &second})
      for (const ZEOCell* face : operand->GetCells(2)) ofOperands.insert(face);
    for (const ZEOCell* face : result->GetCells(2)) {
      // Sources must be faces of these two operands. For a body that is itself the result of a
      // union, the faces of the earlier boxes don't count.
      const ZEOListPtrZEOGeometry sources = journal->GetFirsts(*face, ZEOKVXJournal::OrItself);
      EXPECT_TRUE(sources.Size() > 0 || ofOperands.contains(face));
      for (const ZEOGeometry* source : sources) EXPECT_TRUE(ofOperands.contains(source));
    }
    return result;
  }

  // Returns the volume of a solid, or the area of a surface.
  double Measure(ZEOBody* body) const {
    if (!body) return 0.0;
    const std::unique_ptr<ZEOQDPolyMassProperties3DGeoOper> mass(
        ZEOCreatePolyMassProperties3DGeoOper(factory.Get(), nullptr, body));
    return body->GetDimension() == 3 ? mass->GetVolume() : mass->GetWetArea();
  }

  void ExpectVolumesAddUp(ZEOBody* first, ZEOBody* second, double tolerance, Option option = nullptr) {
    // Needs no known volumes. If two cubes of 8 share 1, the union has 15 and 15 + 1 = 8 + 8,
    // while the removal leaves 7 and 7 + 1 = 8. Neither operand may be null.
    const double common = Measure(Combine(ZEOBoolIntersection, first, second, option));
    const double all = Measure(Combine(ZEOBoolUnion, first, second, option));
    EXPECT_NEAR(all + common, Measure(first) + Measure(second), tolerance);
    EXPECT_NEAR(Measure(Combine(ZEOBoolRemoval, first, second, option)) + common, Measure(first), tolerance);
  }

  // Returns the union of boxes on the lattice.
  ZEOBody* PickLatticeBody(Option option = nullptr) {
    ZEOBody* body = MakeBody(factory, PickLatticeBox());
    // Adds two more boxes to the first, and stops if a union gives nothing, since `Combine` needs
    // both bodies.
    for (int i = 0; i < 2 && body; ++i) body = Combine(ZEOBoolUnion, body, MakeBody(factory, PickLatticeBox()), option);
    return body;
  }
  ZEOBody* PickLatticePlane() {
    // Turns in steps of 45 degrees, so the plane can run along the faces of the boxes or cut them
    // diagonally.
    const Triangles frame = Place(MakeSquare(1).Turn({1, 0, 0}, PickWhole(0, 7) * std::numbers::pi / 4).Move(0, 3, 3));
    const auto& [a, b, c] = frame.corners[0];
    // Calculated from the placed triangle, so that the normal follows the rotation of the run.
    const ZEOMathDirection normal((frame.points[b] - frame.points[a]) ^ (frame.points[c] - frame.points[a]));
    return MakeInfinitePlane(ZEOMathPlane(frame.points[0], normal));
  }

 private:
  std::mt19937 _random;
  ZEOMathVector _axis;
  double _angle = 0;
};

TEST_F(BooleanLaws, TurnedShapes) {
  Try([&] {
    const Triangles first = PickShape(), second = PickShape();
    // The tolerance grows with the area, because a small shift of a surface changes the volume by
    // about the area times the shift.
    ExpectVolumesAddUp(MakeBody(factory, first), MakeBody(factory, second),
                       0.001 * (first.GetArea() + second.GetArea()));
  });
}

TEST_F(BooleanLaws, NearCopies) {
  Try([&] {
    const Triangles shape = PickShape();
    // The exponent is drawn evenly, so tiny offsets are as frequent as large ones: -3 gives 0.001.
    // It serves as both angle and distance.
    const double offset = std::pow(10.0, Pick(-9, -1));
    const Triangles copy = Triangles(shape).Turn({1, 2, 3}, offset).Move(offset, 0, 0);
    ExpectVolumesAddUp(MakeBody(factory, shape), MakeBody(factory, copy), 0.002 * shape.GetArea());
  });
}

TEST_F(BooleanLaws, OperandsThatShareCells) {
  Try([&] {
    ZEOBody* body = PickLatticeBody();
    // A body with itself: union and intersection are the body, and the removal is empty.
    ExpectVolumesAddUp(body, body, 1e-6);
    ExpectVolumesAddUp(body, Combine(ZEOBoolUnion, body, MakeBody(factory, PickLatticeBox())), 1e-6);
  });
}

TEST_F(BooleanLaws, DividedOperandsWithEveryOption) {
  Try([&] {
    ZEOBody* first = PickLatticeBody(&ZEOQDPolyBodyBooleanTopOper::ForcePartitioningMode);
    ZEOBody* second = PickLatticeBody(&ZEOQDPolyBodyBooleanTopOper::ForcePartitioningMode);
    // The operands are dereferenced below, so the law can't go on without them.
    ASSERT_TRUE(first && second);
    ExpectVolumesAddUp(first, second, 1e-6);
    ExpectVolumesAddUp(first, second, 1e-6, &ZEOQDPolyBodyBooleanTopOper::DisableSimplifyMode);
    ExpectVolumesAddUp(first, second, 1e-6, &ZEOQDPolyBodyBooleanTopOper::ForcePartitioningMode);
  });
}

TEST_F(BooleanLaws, BothSidesOfAClippingMakeTheWhole) {
  Try([&] {
    ZEOBody* solid = PickLatticeBody();
    // Lies at a whole height, so it may coincide with a face of a tool. The area there must be
    // counted on exactly one side.
    ZEOBody* sheet = MakeBody(factory, Place(MakeSquare(6, 6, 3).Move(0, 0, 3)), Kind::Skin);
    ZEOBody* tools[] = {PickLatticeBody(), MakeExactBody(factory, PickLatticeBox()), PickLatticePlane()};
    for (ZEOBody* body : {solid, sheet}) {
      // A reference, because the trace below finds the index from the address of the element.
      for (ZEOBody*& tool : tools) {
        SCOPED_TRACE(testing::Message() << "dimension " << body->GetDimension() << ", tool " << &tool - tools);
        EXPECT_NEAR(Measure(Clip(1, body, tool)) + Measure(Clip(-1, body, tool)), Measure(body), 1e-6);
      }
    }
  });
}

TEST_F(BooleanLaws, AClippedSkinClosesToTheClippedSolid) {
  Try([&] {
    const Triangles shape = PickShape();
    const ZEOMathDirection normal(Pick(-1, 1), Pick(-1, 1), 1);
    ZEOBody* plane = MakeInfinitePlane(ZEOMathPlane({Pick(0, 2), 0, 0}, normal));
    ZEOBody* open = Clip(1, MakeBody(factory, shape, Kind::Skin), plane);
    ASSERT_TRUE(open);
    ZEOBody* closed = Run(ZEOCreatePolyBodyCloseTopOper(factory.Get(), NewTopData(), open));
    ASSERT_TRUE(closed);
    // Closing the clipped skin and clipping the solid are two ways to the same body, so no volume
    // has to be known in advance.
    EXPECT_NEAR(Measure(closed), Measure(Clip(1, MakeBody(factory, shape), plane)), 0.001 * shape.GetArea());
  });
}

}  // namespace
