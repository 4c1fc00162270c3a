#include "public/ZEOQDPolyMultiBodyTessOper.h"

#include <memory>

#include "ZEOGeometricObjects/ZEOGeoPolyCurve.h"
#include "ZEOGeometricObjects/ZEOKVXReplay.h"
#include "ZEOGeometricObjects/ZEOKVXStream.h"
#include "ZEOGeometricObjects/ZEOPoint.h"
#include "ZEOGeometricObjects/ZEOSurface.h"
#include "ZEOPolyhedralInterfaces/ZEOIPolyCurve.h"
#include "ZEOQDOperatorsInterfaces/ZEOExactOperators.h"
#include "ZEOQDOperatorsInterfaces/ZEOKVXConvertMultiBodyToPoly.h"
#include "conversion/ZEOQDPolyMultiBodyTessExt.h"
#include "support/ExactBodies.h"
#include "support/OperatorTest.h"

using namespace testing;
using namespace support;

extern "C" ZEOKVXOperator* ZEOLoadPolyMultiBodyTessOper(ZEOKVXStream& stream, short level, short version);

namespace {

using Oper = ZEOQDPolyMultiBodyTessOper;

class MultiBodyTessellation : public OperatorTest {
 protected:
  std::unique_ptr<Oper> Create(const ZEOListPtrZEOIKVXObject& topologies) {
    std::unique_ptr<Oper> oper(ZEOCreatePolyMultiBodyTessOper(factory.Get(), nullptr));
    ZEOListPtrZEOIKVXObject added = topologies;
    oper->AddTopologyList(added);
    return oper;
  }
  // Makes a skin of the faces.
  ZEOBody* MakeSkin(const ZEOListPtrZEOCell& faces) {
    ZEOShell* shell = factory->CreateShell();
    for (ZEOCell* face : faces) shell->AddCell(*face, -1);
    ZEOBody* body = factory->CreateBody();
    body->AddDomain(*shell);
    return body;
  }
  ZEOListPtrZEOBody GetBodies() const {
    ZEOListPtrZEOIKVXObject objects;
    factory->GetObjects(objects);
    ZEOListPtrZEOBody bodies;
    for (ZEOIKVXObject* object : objects) {
      if (auto* body = ZEOKVXCast<ZEOBody>(object)) bodies.Append(body);
    }
    return bodies;
  }
  ZEOBody* MakeCylinder() {
    return GetResultOf(ZEOPQDTopCreateSolidCylinder(factory.Get(), nullptr, {0, 0, 0}, {0, 0, 3}, {1, 0, 0}));
  }
};

}  // namespace

// A face is added alone and as a part of two bodies. It has one image, which belongs to the images of both bodies,
// whatever the order.
TEST_F(MultiBodyTessellation, SharedCellsHaveOneImage) {
  for (const bool isFaceFirst : {false, true}) {
    ZEOBody* solid = MakeCylinder();
    const ZEOListPtrZEOCell faces = solid->GetCells(2);
    ZEOBody* skin = MakeSkin({faces[1], faces[2]});
    ZEOListPtrZEOBody bodies = GetBodies();
    const std::unique_ptr<Oper> oper =
        Create(isFaceFirst ? ZEOListPtrZEOIKVXObject{faces[1], skin, solid, skin, nullptr}
                           : ZEOListPtrZEOIKVXObject{solid, skin, solid, faces[1]});
    ASSERT_EQ(oper->Run(), 0);
    const auto *ofSolid = ZEOKVXCast<ZEOBody>(oper->ReadImage(solid)),
               *ofSkin = ZEOKVXCast<ZEOBody>(oper->ReadImage(skin));
    ASSERT_TRUE(ofSolid && ofSkin);
    EXPECT_TRUE(GetTriangles(*ofSolid).IsClosed());
    for (const int dimension : {0, 1, 2}) {
      for (ZEOCell* cell : skin->GetCells(dimension)) {
        const auto* image = ZEOKVXCast<ZEOCell>(oper->ReadImage(cell));
        ASSERT_TRUE(image);
        EXPECT_TRUE(ofSolid->IsHolding(*image) && ofSkin->IsHolding(*image));
      }
    }
    // The temporary body of the single face was removed.
    EXPECT_EQ(GetBodies().Size(), bodies.Size() + 2);
  }
}

// The sides of a thin tube cross until they are meshed more finely. A cylinder has the same outer faces. Both images
// are valid, in either order.
TEST_F(MultiBodyTessellation, BodiesWithFinerFaces) {
  for (const bool isTubeFirst : {true, false}) {
    ZEOBody *tube = MakeCylinder(), *plug = factory->CreateBody();
    const ZEOListPtrZEOCell outerFaces = tube->GetCells(2);
    const auto addShell = [&](ZEOBody& body, const ZEOListPtrZEOCell& faces, short orientation, int location) {
      ZEOShell* shell = factory->CreateShell();
      for (ZEOCell* face : faces) shell->AddCell(*face, orientation);
      static_cast<ZEOVolume*>(body.GetCells(3)[1])->AddDomain(*shell, location);
    };
    const ZEOBody* hole = GetResultOf(
        ZEOPQDTopCreateSolidCylinder(factory.Get(), nullptr, {0, 0, 1}, {0, 0, 2}, {0.8 * 0.99, 0.6 * 0.99, 1}));
    ZEOLump* lump = factory->CreateLump();
    lump->AddCell(*factory->CreateVolume(), 1);
    plug->AddDomain(*lump);
    addShell(*plug, outerFaces, -1, 1);
    addShell(*tube, hole->GetCells(2), 1, -1);

    const std::unique_ptr<Oper> oper =
        Create(isTubeFirst ? ZEOListPtrZEOIKVXObject{tube, plug} : ZEOListPtrZEOIKVXObject{plug, tube});
    oper->SetSag(0.1);
    ASSERT_EQ(oper->Run(), 0);
    for (ZEOBody* body : {tube, plug}) {
      const auto* image = ZEOKVXCast<ZEOBody>(oper->ReadImage(body));
      ASSERT_TRUE(image);
      const Triangles mesh = GetTriangles(*image);
      EXPECT_TRUE(mesh.IsClosed());
      EXPECT_NEAR(mesh.GetVolume(), ZEOPI * (body == tube ? 3 - 0.99 * 0.99 : 3), 1.0);
    }
  }
}

TEST_F(MultiBodyTessellation, SingleCellsAndDomains) {
  ZEOBody* wire = MakeExactWire(factory, {{0, 0, 0}, {1, 0, 0}, {1, 1, 0}});
  ZEOBody* solid = MakeCylinder();
  for (const bool keeps : {false, true}) {
    const int nbBodies = GetBodies().Size();
    const ZEOListPtrZEOIKVXObject topologies = {wire->GetCells(0)[1], wire->GetCells(1)[2], wire->GetDomain(1),
                                                solid->GetCells(3)[1]};
    const std::unique_ptr<Oper> oper = Create(topologies);
    oper->KeepTemporaryTopology(keeps);
    ASSERT_EQ(oper->Run(), 0);
    for (ZEOIKVXObject* topology : topologies) {
      const ZEOIKVXObject* image = oper->ReadImage(topology);
      ASSERT_TRUE(image);
      EXPECT_EQ(image->GetKind(), topology->GetKind());
      EXPECT_FALSE(image->IsRemoved());
    }
    EXPECT_EQ(GetBodies().Size(), nbBodies + (keeps ? 8 : 0));
  }
}

// An invalid body has no image, unless invalid results are allowed. The second run doesn't keep the image of the first
// one.
TEST_F(MultiBodyTessellation, InvalidBodies) {
  ZEOBody* good = MakeCylinder();
  const ZEOListPtrZEOCell faces = good->GetCells(2);
  ZEOBody* open = factory->CreateBody();  // a volume that lacks a face
  open->AddDomain(*factory->CreateLump());
  ZEOVolume* volume = factory->CreateVolume();
  static_cast<ZEODomain*>(open->GetDomain(1))->AddCell(*volume, 1);
  volume->AddDomain(*MakeSkin({faces[1], faces[2], faces[3]})->GetDomain(1), ZEOLocationOuter);
  const std::unique_ptr<Oper> oper = Create({open, good});
  for (const bool allows : {true, false}) {
    oper->AllowInvalidResults(allows);
    EXPECT_EQ(oper->Run(), 0);
    EXPECT_EQ(oper->ReadImage(open) != nullptr, allows);
    EXPECT_TRUE(oper->ReadImage(good));
    for (ZEOCell* face : faces) {
      EXPECT_TRUE(ZEOKVXCast<ZEOBody>(oper->ReadImage(good))->IsHolding(*ZEOKVXCast<ZEOCell>(oper->ReadImage(face))));
    }
  }
}

TEST_F(MultiBodyTessellation, TakesOtherTopologiesAndLayers) {
  ZEOBody* bodies[] = {MakeCylinder(), MakeExactWire(factory, {{0, 0, 0}, {1, 0, 0}})};
  const std::unique_ptr<Oper> oper = Create({});
  for (ZEOBody* body : bodies) {
    const bool isFirst = body == bodies[0];
    oper->ClearTopologyList();
    oper->AddTopology(*body);
    oper->EnableVertexTangentsLayer(isFirst);
    oper->SetLevelOfReferenceToExactCurves(isFirst);
    ASSERT_EQ(oper->Run(), 0);
    for (ZEOBody* source : bodies) EXPECT_EQ(oper->ReadImage(source) != nullptr, source == body);
    const auto* edge = ZEOKVXCast<ZEOEdge>(oper->ReadImage(body->GetCells(1)[1]));
    ASSERT_TRUE(edge);
    EXPECT_EQ(edge->GetPolyCurve()->GetPolyCurve()->HasVertexTangents(), isFirst);
    EXPECT_EQ(edge->GetPolyCurve()->GetReferenceCurve() != nullptr, isFirst);
  }
}

// The image of a single face isn't in a body afterwards. It stays if a body with that face fails.
TEST_F(MultiBodyTessellation, ImagesOutliveLaterFailures) {
  const ZEOListPtrZEOCell faces = MakeCylinder()->GetCells(2);
  ZEOCell* unknown = MakeCylinder()->GetCells(2)[1];
  unknown->SetGeometry(factory->CreateTorus(ZEOMathOIJK, 3, 0, 2 * ZEOPI, 1, 0, 2 * ZEOPI));
  ZEOBody* impossible = MakeSkin({faces[1], unknown});
  const std::unique_ptr<Oper> oper = Create({faces[1], impossible});
  ASSERT_EQ(oper->Run(), 0);
  EXPECT_FALSE(oper->ReadImage(impossible));
  ASSERT_TRUE(oper->ReadImage(faces[1]));
  EXPECT_FALSE(oper->ReadImage(faces[1])->IsRemoved());
}

// The images, and the surfaces to which they refer, are created in the operator's factory. This also holds for replays.
TEST_F(MultiBodyTessellation, AcrossFactories) {
  ZEOBody* solid = MakeCylinder();
  const Factory other;
  for (const bool isSame : {true, false}) {
    const std::unique_ptr<Oper> oper(ZEOCreatePolyMultiBodyTessOper((isSame ? factory : other).Get(), nullptr));
    oper->AddTopology(*solid);
    oper->SetSag(0.004);
    const auto run = [](Oper& oper, ZEOIKVXObject* source, bool isSame) {
      EXPECT_EQ(oper.Run(), 0);
      const auto* image = ZEOKVXCast<ZEOBody>(oper.ReadImage(source));
      EXPECT_TRUE(image);
      EXPECT_EQ(image->GetContainer() == source->GetContainer(), isSame);
      for (const ZEOCell* face : image->GetCells(2)) {
        EXPECT_EQ(face->GetGeometry()->GetBaseGeometry()->GetContainer(), image->GetContainer());
      }
      return GetTriangles(*image).corners.size();
    };
    const std::size_t nbTriangles = run(*oper, solid, isSame);

    ZEOKVXStream stream;
    const ZEORef replay(new ZEOExtKVXReplay);
    ASSERT_EQ(replay->WriteOperator(stream, *oper), S_OK);
    stream.Rewind();
    const std::unique_ptr<Oper> loaded(static_cast<Oper*>(replay->ReadOperator(stream)));
    ASSERT_TRUE(loaded);
    const auto& extension = static_cast<const ZEOQDPolyMultiBodyTessExt&>(loaded->GetPolyOperExtension());
    EXPECT_EQ(run(*loaded, extension.GetInputs().topologies[1], isSame), nbTriangles);
  }
}

TEST_F(MultiBodyTessellation, OldRecord) {
  ZEOKVXStream stream;
  ZEOIKVXObject* wire = MakeExactWire(factory, {{0, 0, 0}, {1, 0, 0}});
  stream.WriteLong("NbTopo", 1);
  stream.WriteGeometryK2(&wire, 1, "AllObjects");
  stream.WriteBoolean("_IsCrossFactory", 0);
  stream.WriteDouble("_Sag", 0.5);
  stream.WriteBoolean("_AllowInvalidResults", 1);
  NewTopData()->Stream(nullptr, stream);
  for (const short version : {1, 3}) {
    stream.Rewind();
    const std::unique_ptr<Oper> loaded(static_cast<Oper*>(ZEOLoadPolyMultiBodyTessOper(stream, 1, version)));
    ASSERT_EQ(loaded != nullptr, version == 1);
    if (!loaded) continue;
    const auto& inputs = static_cast<const ZEOQDPolyMultiBodyTessExt&>(loaded->GetPolyOperExtension()).GetInputs();
    EXPECT_TRUE(inputs.options._InputSAG.isGiven && inputs._AllowInvalidResults);
    EXPECT_EQ(inputs.options._InputSAG.value, 0.5);
    EXPECT_EQ(inputs.options._ExactSurfRefLevel, 0);
  }
}

TEST_F(MultiBodyTessellation, BridgeAnswersImages) {
  const std::unique_ptr<ZEOKVXConvertMultiBodyToPoly> bridge(
      ZEOCreateConvertMultiBodyToPolyBridge(factory.Get(), nullptr));
  ZEOBody* solid = MakeCylinder();
  bridge->AddTopology(*solid);
  EXPECT_EQ(bridge->ConvertTopologies(), 0);
  EXPECT_TRUE(bridge->ReadImage(solid));
  EXPECT_FALSE(ZEOCreateConvertMultiBodyToPolyBridge(nullptr, nullptr));
}
