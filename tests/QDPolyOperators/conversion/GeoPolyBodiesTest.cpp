/*
 * Checks how bodies, polyhedral bodies and meshes become a ZEOGeoPolyBody, and when an earlier
 * result is used again. A last argument of 0 lets the converter and the builder answer what they
 * made before for the same source, and 1 forces a new one. Reuse shows in equal pointers from
 * GetPolyBody, and the geometry is checked by volume or area. Null and empty sources have to give
 * null.
 */
#include "ZEOGeometricObjects/ZEOGeoPolySurface.h"
#include "ZEOPolyhedralObjects/ZEOPolyBody.h"
#include "ZEOPolyhedralObjects/ZEOPolyCompactMeshConst.h"
#include "ZEOQDModelInterfaces/ZEOTopology.h"
#include "conversion/ZEOConvertBodyToGeoPolyBody.h"
#include "conversion/ZEOGeoPolyBodyBuilder.h"
#include "support/ExactBodies.h"
#include "support/OperatorTest.h"

using namespace testing;
using namespace support;

namespace {

using GeoPolyBodies = OperatorTest;

// Makes a mesh of one triangle that can still be changed.
ZEORef<ZEOPolyCompactMeshConst> MakeTriangle() {
  ZEORef<ZEOPolyCompactMeshConst> mesh(ZEOPolyCompactMeshConst::New());
  mesh->Initialize(1, 3, 1, 0, 0);
  // The order in which the three AddVertex calls run is open, so a test must not rely on vertex
  // numbers. The area is 2 * 2 / 2 = 2 in any case.
  mesh->AddTriangle(mesh->AddVertex({0, 0, 0}), mesh->AddVertex({2, 0, 0}), mesh->AddVertex({0, 2, 0}));
  return mesh;
}

}  // namespace

// Exact bodies are tessellated. Each body is converted only once, unless a new conversion is forced.
TEST_F(GeoPolyBodies, OfBodies) {
  const std::unique_ptr<ZEOConvertBodyToGeoPolyBody> converter(
      ZEOCreateConvertBodyToGeoPolyBody(factory.Get(), nullptr));
  for (ZEOBody* body : {MakeBody(factory, MakeCube(2)), MakeExactBody(factory, MakeCube(2))}) {
    const int nbObjects = factory->GetNbObjects();
    const ZEOGeoPolyBody* first = converter->ConvertBody(body, nullptr, 0);
    const ZEOGeoPolyBody* second = converter->ConvertBody(body, nullptr, 0);
    const ZEOGeoPolyBody* anew = converter->ConvertBody(body, nullptr, 1);
    ASSERT_TRUE(first && second && anew);
    EXPECT_EQ(factory->GetNbObjects(), nbObjects + 3);
    EXPECT_EQ(first->GetPolyBody(), second->GetPolyBody());
    EXPECT_NE(first->GetPolyBody(), anew->GetPolyBody());
    // A cube with sides of 2 has a volume of 8.
    EXPECT_NEAR(GetTriangles(*first->GetPolyBody()).GetVolume(), 8, 1e-9);
  }
  EXPECT_EQ(converter->ConvertBody(nullptr, nullptr, 0), nullptr);
  EXPECT_EQ(converter->ConvertBody(factory->CreateBody(), nullptr, 0), nullptr);
}

// Bodies and meshes that the factory can't use directly are copied, each only once.
TEST_F(GeoPolyBodies, OfPolyhedralBodiesAndMeshes) {
  const std::unique_ptr<ZEOGeoPolyBodyBuilder> builder(ZEOCreateGeoPolyBodyBuilder(factory.Get(), nullptr));
  const ZEORef<ZEOPolyBody> native = MakePolyBody(MakeCube(2)), foreign(ZEOPolyBody::New(0));
  // A native body is wrapped as it is, while the foreign one below has to be copied.
  EXPECT_EQ(builder->CreateFromPolyBody(native.Get(), nullptr, 0)->GetPolyBody(), native.Get());

  const ZEORef<ZEOPolyCompactMeshConst> open = MakeTriangle(), fixed = MakeTriangle();
  // The mesh is finalized before it becomes the surface of a face; `open` stays editable for the
  // loop below.
  fixed->Finalize();
  foreign->MakeFace(fixed.Get());
  const ZEOPolyBody* copy = builder->CreateFromPolyBody(foreign.Get(), nullptr, 0)->GetPolyBody();
  EXPECT_NE(copy, foreign.Get());
  EXPECT_EQ(copy, builder->CreateFromPolyBody(foreign.Get(), nullptr, 0)->GetPolyBody());
  EXPECT_NE(copy, builder->CreateFromPolyBody(foreign.Get(), nullptr, 1)->GetPolyBody());

  for (const bool isOpen : {true, false}) {
    ZEOPolyCompactMeshConst* mesh = isOpen ? open.Get() : fixed.Get();
    const ZEOPolyBody* body = builder->CreateFromSurface(mesh, nullptr, 0)->GetPolyBody();
    // A finalized mesh can be shared with the new body. An editable one is copied, and stays
    // editable itself, so later changes to it don't reach the body.
    EXPECT_EQ(body->GetFace(1)->GetSurface() == mesh, !isOpen);
    EXPECT_EQ(mesh->IsEditable(), isOpen);
    EXPECT_EQ(body, builder->CreateFromSurface(mesh, nullptr, 0)->GetPolyBody());
    EXPECT_NEAR(GetTriangles(*body).GetArea(), 2, 1e-9);
  }
  // This mesh has neither vertices nor triangles.
  const ZEORef empty(ZEOPolyCompactMeshConst::New());
  EXPECT_EQ(builder->CreateFromSurface(empty.Get(), nullptr, 0), nullptr);
  EXPECT_EQ(builder->CreateFromPolyBody(nullptr, nullptr, 0), nullptr);
}
