/*
 * Exercises operators through the published interfaces and converts a body by the kernel's own
 * functions. The fixture gets the builder from the dictionary by name and makes a ball and a wire
 * as inputs. One test follows a single operator through several of its interfaces, another goes
 * through a table of creation calls with valid and with null inputs. The last turns the ball into
 * a ZEOPolyBody and back and compares volumes.
 */
#include <functional>

#include "ZEOGeometricObjects/ZEOKVXOrmModel.h"
#include "ZEOMathematics/ZEOMathPlane.h"
#include "ZEOPolyhedralObjects/ZEOPolyBody.h"
#include "ZEOQDOperatorsInterfaces/ZEOIPQDQDPolyOperItfBldr1.h"
#include "ZEOQDOperatorsInterfaces/ZEOPublishedInterfaces.h"
#include "ZEOQDOperatorsInterfaces/ZEOSystemDoors.h"
#include "support/ExactBodies.h"
#include "support/OperatorTest.h"

namespace {

using namespace support;

class PublishedInterfaces : public OperatorTest {
 protected:
  // Holds the builder for the life of the fixture. _Builder is only a reference into this object,
  // so _Object has to be declared, and thus initialised, before it.
  const ZEORef<ZEOBaseUnknown> _Object{
      ZEOFillDictionary::CreateInterface("ZEOKVXObjectBuilder", "ZEOIPQDQDPolyOperItfBldr1")};
  // A cast to a reference throws std::bad_cast if the object lacks the interface, so a wrong
  // registration shows in the fixture and not later in a test.
  ZEOIPQDQDPolyOperItfBldr1& _Builder = dynamic_cast<ZEOIPQDQDPolyOperItfBldr1&>(*_Object);
  ZEOBody* const _Ball = MakeBody(factory, MakeSphere(10, 2000));
  ZEOBody* const _Wire = MakeWire(factory, {{0, 0, 0}, {5, 1, 0}, {9, 5, 0}});
};

}  // namespace

// Adapters pass on options, results and errors. An operator has one adapter for each of its interfaces, and is deleted
// with the last one.
TEST_F(PublishedInterfaces, WorkAsTheirOperatorDoes) {
  ZEORef<ZEOIPQDPolyhedralBodyDecimator> decimator(
      _Builder.CreatePolyhedralBodyDecimator(factory.Get(), nullptr, _Ball));
  // Set through this adapter, but the run below goes through another one: the option has to live
  // in the operator they share.
  decimator->SetChordalDeviation(1.0);
  ZEORef<ZEOKVXVirtualItf> older(decimator->QueryInterface("ZEOIKVXPolyhedralBodyDecimator"));
  ZEORef<ZEOKVXVirtualItf> common(decimator->QueryInterface("ZEOIPQDPolyTopOperator"));
  ASSERT_TRUE(older && common);
  // The operator doesn't have this interface, so the query gives null instead of an adapter.
  EXPECT_FALSE(decimator->QueryInterface("ZEOIPQDPolyhedralRoughOffset"));
  // Drops one of three adapters before the run. The two that remain must keep the operator alive
  // together with its deviation.
  decimator.Reset();

  ZEOBody* result = nullptr;
  ZEORef<ZEOError> error;
  ASSERT_EQ(dynamic_cast<ZEOIPQDPolyTopOperator&>(*common).RunAndGetResult(result, error.Out()), S_OK);
  EXPECT_LT(GetTriangles(*result).corners.size(), 500u);
  // The topological view of an adapter is that adapter itself, not the operator behind it, hence
  // the comparison of pointers.
  EXPECT_EQ(dynamic_cast<ZEOIKVXPolyhedralBodyDecimator&>(*older).IsTopological(), older.Get());
}

TEST_F(PublishedInterfaces, BuilderCreatesEveryOperator) {
  ZEOBody* const skin = MakeBody(factory, MakeSquare(4, 2, 1), Kind::Skin);
  ZEOBody* const exact = MakeExactBody(factory, MakeCube(2));
  // The references keep both models until the end of the test. The iso curves take the model
  // created with 2, the other ORM operators the one created with 3.
  const ZEORef model(ZEOKVXOrmModel::Create(3)), flatModel(ZEOKVXOrmModel::Create(2));
  const ZEOMathDirection up(0, 0, 1);
  ZEOMathPlane ground({0, 0, 0}, up);
  using Create = std::function<ZEOIPQDOperator*(ZEOGeoFactory*, ZEOBody * ball, ZEOBody * wire)>;
  // The ball and the wire come in as arguments rather than by capture, so that the loop can call
  // each entry a second time with null.
  const Create operations[] = {
      [&](auto* f, auto* ball, auto*) { return _Builder.CreateConverterToPolyhedralBody(f, nullptr, ball); },
      [&](auto* f, auto* ball, auto*) { return _Builder.CreateConverterPolyToExactBody(f, nullptr, ball); },
      [&](auto* f, auto* ball, auto*) {
        // This operator needs an exact body, so the ball only serves as a switch here: null for
        // the ball means null for the real input. The entries with a skin or a model do the same.
        return _Builder.CreateConverterToGeoPolyBody(f, nullptr, ball ? exact : nullptr);
      },
      [&](auto* f, auto*, auto* wire) { return _Builder.CreatePolyhedralSweepDraft(f, nullptr, wire, ground); },
      [&](auto* f, auto*, auto* wire) { return _Builder.CreatePolyhedralSweepDraft(f, nullptr, wire, up); },
      [&](auto* f, auto*, auto* wire) { return _Builder.CreatePolyhedralSweepDraftKVX(f, nullptr, wire, up); },
      [&](auto* f, auto* ball, auto*) {
        return _Builder.CreatePolyhedralSweepPadPartition(f, nullptr, ball ? skin : nullptr, up);
      },
      [&](auto* f, auto*, auto* wire) { return _Builder.CreatePolyhedralFillSweepRibbon(f, nullptr, wire); },
      [&](auto* f, auto*, auto* wire) { return _Builder.CreatePlanarPolyWireBodyReducer(f, nullptr, wire); },
      [&](auto* f, auto*, auto* wire) { return _Builder.CreatePlanarPolyWireSmoother(f, nullptr, wire); },
      [&](auto* f, auto*, auto* wire) {
        // With a null wire, the list isn't empty but holds one null pointer, and that has to be
        // refused as well.
        return _Builder.CreatePolyhedralPlanarProjection(f, nullptr, ZEOListPtrZEOBody{wire}, ground);
      },
      [&](auto* f, auto* ball, auto*) {
        return _Builder.CreateTopBasicEnclosureOper(f, nullptr, ZEOListPtrZEOBody{ball});
      },
      [&](auto* f, auto*, auto* wire) { return _Builder.CreateAdvancedBoundingBoxWireOper(f, nullptr, wire); },
      [&](auto* f, auto* ball, auto*) { return _Builder.CreatePolyhedralSculptingOper(f, nullptr, ball); },
      [&](auto* f, auto* ball, auto*) { return _Builder.CreatePolyhedralSculptingOper(f, nullptr, ball, skin, 1); },
      [&](auto* f, auto* ball, auto*) { return _Builder.CreatePolyhedralRoughOffset(f, nullptr, ball); },
      [&](auto* f, auto* ball, auto*) { return _Builder.CreatePolyhedralRoughOffsetKVX(f, nullptr, ball); },
      [&](auto* f, auto* ball, auto*) { return _Builder.CreatePolyhedralBodyDecimator(f, nullptr, ball); },
      [&](auto* f, auto* ball, auto*) { return _Builder.CreatePolyhedralBodyDecimatorKVX(f, nullptr, ball); },
      [&](auto* f, auto* ball, auto*) {
        return _Builder.CreatePolyhedralORMIsoCurves(f, nullptr, ball ? flatModel.Get() : nullptr);
      },
      [&](auto* f, auto* ball, auto*) {
        return _Builder.CreatePolyhedralORMIsoSurface(f, nullptr, ball ? model.Get() : nullptr);
      },
      [&](auto* f, auto* ball, auto*) {
        return _Builder.CreatePolyhedralORMModelEditor(f, nullptr, ball ? model.Get() : nullptr, 0);
      },
      [&](auto* f, auto* ball, auto*) {
        return _Builder.CreatePolyhedralORMAnalyzer(f, nullptr, ball ? model.Get() : nullptr);
      }};
  int number = 0;
  for (const Create& create : operations) {
    // Adds the position in the table, counted from 1, to the message of a failure, since the
    // entries have no names.
    SCOPED_TRACE(++number);
    // Releases the operator at the end of each pass, after the refusal has been checked too.
    const ZEORef oper(create(factory.Get(), _Ball, _Wire));
    ASSERT_TRUE(oper);
    EXPECT_EQ(oper->GetFactory(), factory.Get());
    // Null inputs must give null and not an exception. The result needs no owner, as a pass means
    // that there is none.
    EXPECT_FALSE(create(factory.Get(), nullptr, nullptr));
  }
}

// The kernel calls the conversions of this library through functions of its own.
TEST_F(PublishedInterfaces, KernelConvertsBodies) {
  const std::unique_ptr<ZEOPQDPolyBodyAdapter> adapter(ZEOPQDCreatePolyBodyAdapter(_Ball, nullptr));
  ASSERT_TRUE(adapter);
  // Declared before the importer that reads it, so it is destroyed after the importer.
  ZEORef<ZEOPolyBody> image;
  ASSERT_EQ(adapter->Run(image.Out(), 1), S_OK);
  const std::unique_ptr<ZEOPQDPolyBodyImporter> importer(
      ZEOPQDCreatePolyBodyImporter(factory.Get(), nullptr, image.Get()));
  ASSERT_TRUE(importer);
  ZEOBody* result = nullptr;
  ASSERT_EQ(importer->Run(result), S_OK);
  // Both conversions together must keep shape and orientation well enough for the volumes to agree
  // within a few units in the last place.
  EXPECT_DOUBLE_EQ(GetTriangles(*result).GetVolume(), GetTriangles(*_Ball).GetVolume());
}
