// What an operator makes of bodies doesn't depend on how they are described.

#include <gmock/gmock.h>

#include <algorithm>
#include <cmath>
#include <memory>
#include <ostream>
#include <string>
#include <vector>

#include "Operators.h"
#include "QDPolyBasicOper/ZEOQDPolyTopOperator.h"
#include "Seeds.h"
#include "WQ2CLAMP/ZEOError.h"
#include "ZEOGeometricObjects/ZEOKVXJournal.h"
#include "ZEOQDModelInterfaces/ZEOTopology.h"
#include "public/ZEOQDPolyMassProperties3DGeoOper.h"

namespace {

using namespace support;

// The columns are the images of the axes. With J, K and I, the point (1, 2, 3) turns to (3, 1, 2),
// and the shift takes it to (103, -36, 14).
ZEOMathTransformation MoveAxes(const ZEOMathVector& x, const ZEOMathVector& y, const ZEOMathVector& z) {
  ZEOMath3x3Matrix matrix;
  matrix.SetFirstColumn(x);
  matrix.SetSecondColumn(y);
  matrix.SetThirdColumn(z);
  return {matrix, {100, -37, 12}};
}

const struct {
  const char* name;
  Description description;
} Others[] = {
    {"turned and moved", {.place = MoveAxes(ZEOMathJ, ZEOMathK, ZEOMathI)}},
    {"mirrored", {.place = MoveAxes(-1 * ZEOMathI, ZEOMathJ, ZEOMathK)}},
    {"in finer triangles", {.isFine = true}},
    {"in tiles", {.isFine = true, .isTiled = true}},
    {"with other diagonals", {.hasOtherDiagonals = true}},
};

// The measures of a result, or only a text if there is none.
struct Outcome {
  // Tells apart the ways in which a run can end, so a failure never equals a result that measures
  // zero.
  std::string text;
  std::vector<double> sizes;

  // Errors of the resolution add up over the area of large bodies.
  bool operator==(const Outcome& other) const {
    // The tolerance grows with the value: 0.011 at 10, but 0.51 at 5000. Lists of different
    // lengths are never equal.
    const auto isSame = [](double a, double b) { return std::abs(a - b) < 0.01 + 1e-4 * std::abs(a); };
    return text == other.text && std::ranges::equal(sizes, other.sizes, isSame);
  }
};
void PrintTo(const Outcome& outcome, std::ostream* out) {
  *out << outcome.text;
  for (const double size : outcome.sizes) *out << " " << size;
}

// One run of an operator.
class Trial {
 public:
  // Creating the operator already draws its input from the hand. The same seed is meant to give
  // the same bodies, described in another way.
  Trial(const OperatorCase& tried, unsigned seed, const Description& description = {})
      : _tried(tried), _hand(_factory, seed, description), _oper(tried.create(_factory.Get(), &_topData, _hand)) {}

  // Returns whether the operator got single cells. In other descriptions, other cells have their numbers.
  bool HasNamedCells() const { return _hand.HasNamedCells(); }

  Outcome Run() {
    auto* oper = dynamic_cast<ZEOQDPolyTopOperator*>(_oper.get());
    if (!oper) return {};
    ZEOBody* result = nullptr;
    ZEORef<ZEOError> error;
    // The kind of error isn't compared, only that the operator fails in both descriptions.
    if (oper->RunAndGetResult(result, error.Out()) < 0) return {"failed", {}};
    if (!result) return {"nothing", {}};
    const auto all = Measure(result);
    if (!all) return {"a body", {}};
    Outcome outcome = {"volume, area, length, area from each operand:",
                       {all->GetVolume(), all->GetWetArea(), all->GetLength()}};
    // Without a kept journal, the list of operands is empty and the outcome has just the three
    // total measures.
    for (ZEOBody* operand : _tried.keepsJournal ? oper->GetInputBodies() : ZEOListPtrZEOBody()) {
      outcome.sizes.push_back(GetAreaFrom(*operand, *result));
    }
    return outcome;
  }

 private:
  template <class Object>
  std::unique_ptr<ZEOQDPolyMassProperties3DGeoOper> Measure(Object* object) {
    return std::unique_ptr<ZEOQDPolyMassProperties3DGeoOper>(
        ZEOCreatePolyMassProperties3DGeoOper(_factory.Get(), nullptr, object));
  }

  // Returns the area of the faces that the journal leads back to the operand, or that are the operand's own.
  double GetAreaFrom(const ZEOBody& operand, const ZEOBody& result) {
    double area = 0;
    for (ZEOCell* face : result.GetCells(2)) {
      ZEOListPtrZEOGeometry sources;
      _journal->FindFirsts(face, sources, 2);
      // An operand's face can reach the result unchanged, so the face counts as its own source,
      // too. A face that leads back to two operands adds its area to both.
      sources.Append(face);
      const auto isOfOperand = [&](ZEOGeometry* source) { return operand.IsHolding(*ZEOKVXCast<ZEOCell>(source)); };
      if (std::ranges::any_of(sources, isOfOperand)) area += Measure(static_cast<ZEOFace*>(face))->GetWetArea();
    }
    return area;
  }

  // Members are built in this order: the data needs the journal, and the operator needs the
  // factory, the data and the hand. It is destroyed before them.
  const OperatorCase& _tried;
  const Factory _factory;
  const ZEORef<ZEOKVXJournalList> _journal{new ZEOKVXJournalList(nullptr)};
  ZEOTopData _topData{nullptr, _journal.Get()};
  Hand _hand;
  const std::unique_ptr<ZEOKVXOperator> _oper;
};

class Descriptions : public testing::TestWithParam<Maker> {};
INSTANTIATE_TEST_SUITE_P(, Descriptions, testing::ValuesIn(FindMakers()), testing::PrintToStringParamName());

TEST_P(Descriptions, ChangeNoResult) {
  const auto& [tried, name] = GetParam();
  if (tried->isRough) return;
  // Takes even seeds only: a first seed of 5 is raised to 6, followed by 8 and 10.
  for (unsigned seed = seeds.first + seeds.first % 2; seed <= seeds.last; seed += 2) {
    Trial trial(*tried, seed);
    // This is known before the run, because the constructor has already given the operator its
    // input. Numbers of cells would mean other cells in another description.
    if (trial.HasNamedCells()) continue;
    const Outcome expected = trial.Run();
    for (const auto& [other, description] : Others) {
      EXPECT_EQ(Trial(*tried, seed, description).Run(), expected) << name << " " << other << ", seed " << seed;
    }
  }
}

}  // namespace
