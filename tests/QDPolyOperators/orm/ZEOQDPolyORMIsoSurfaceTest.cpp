#include <cmath>
#include <map>
#include <numbers>

#include "Models.h"
#include "QDPolyBodyServices/ZEOQDPolyBasicToolKit.h"
#include "public/ZEOPolyhedralORMIsoSurface.h"
#include "support/OperatorTest.h"

namespace {

using namespace support;

double GetDistanceFromCentre(const ZEOMathPoint& p) { return p.DistanceTo({5, 5, 5}); }

double Ball(const ZEOMathPoint& p) { return 0.5 + 0.05 * (3.5 - GetDistanceFromCentre(p)); }
double Rising(const ZEOMathPoint& p) { return p.GetX() / 10; }

class IsoSurface : public OperatorTest {
 protected:
  ZEOPolyhedralORMIsoSurface* Create(const ZEORef<ZEOKVXOrmModel>& model, double iso) {
    ZEOPolyhedralORMIsoSurface* oper = ZEOCreatePolyhedralORMIsoSurface(factory.Get(), NewTopData(), model.Get());
    oper->SetIsoValue(iso);
    return oper;
  }
  double GetVolumeAt(const ZEORef<ZEOKVXOrmModel>& model, double iso) {
    const ZEOBody* body = Run(Create(model, iso));
    return body ? GetTriangles(*body).GetVolume() : 0.0;
  }
};

TEST_F(IsoSurface, ABallComesNearerToItsVolume) {
  const double exact = 4.0 / 3.0 * std::numbers::pi * std::pow(3.5, 3);
  for (const auto& [nbNodes, error] : {std::pair{11, 7.19}, {21, 1.82}, {41, 0.46}}) {
    EXPECT_NEAR(exact - GetVolumeAt(MakeBlockModel(nbNodes, Filling::Tetrahedra, Ball), 0.5), error, 0.3) << nbNodes;
  }
}

TEST_F(IsoSurface, AllKindsOfElementsGiveTheSameHalfSpace) {
  for (const Filling filling :
       {Filling::Tetrahedra, Filling::Pyramids, Filling::Prisms, Filling::Hexahedra, Filling::Mixed}) {
    const ZEORef<ZEOKVXOrmModel> model = MakeBlockModel(11, filling, Rising);
    EXPECT_NEAR(GetVolumeAt(model, 0.37), 630, 1e-3);
    EXPECT_NEAR(GetVolumeAt(model, -0.1), 1000, 1e-6);
    EXPECT_EQ(GetVolumeAt(model, 1.1), 0.0);
    EXPECT_EQ(code, E_FAIL);
  }
}

TEST_F(IsoSurface, BothSidesMakeTheWhole) {
  for (const double iso : {0.4, 0.5, 0.6}) {
    const ZEORef<ZEOKVXOrmModel> model = MakeBlockModel(15, Filling::Mixed, Ball);
    const double above = GetVolumeAt(model, iso);
    ZEOPolyhedralORMIsoSurface* oper = Create(model, iso);
    oper->SetReverseIsoSurface(1);
    EXPECT_NEAR(above + GetTriangles(*Run(oper)).GetVolume(), 1000, 1e-3);
  }
}

TEST_F(IsoSurface, RunsAlongALayerOfNodes) {
  for (const bool merges : {true, false}) {
    for (const Filling filling : {Filling::Tetrahedra, Filling::Hexahedra, Filling::Mixed}) {
      ZEOPolyhedralORMIsoSurface* oper = Create(MakeBlockModel(11, filling, Rising), 0.5);
      oper->SetMergeOfIsoNodes(merges);
      const ZEOBody* body = Run(oper);
      ASSERT_TRUE(body);
      const Triangles triangles = GetTriangles(*body);
      EXPECT_NEAR(triangles.GetVolume(), 500, 0.01);
      double shortest = 1e9;
      for (const auto& corners : triangles.corners) {
        for (int k = 0; k < 3; ++k) {
          shortest =
              std::min(shortest, triangles.points[corners[k]].DistanceTo(triangles.points[corners[(k + 1) % 3]]));
        }
      }
      EXPECT_GT(shortest, 0.1);
    }
  }
}

// The ball in a block of two halves, frozen below z = 2 and not optimised above z = 8.
class Partition : public IsoSurface {
 protected:
  Partition() : model(MakeBlockModel(21, Filling::Hexahedra, Ball)) { LinkToOrigin(*model, origin); }
  ZEOPolyhedralORMIsoSurface* Create(int mode, bool partitions) {
    ZEOPolyhedralORMIsoSurface* oper = IsoSurface::Create(model, 0.5);
    oper->SetOriginContext({origin.body}, {});
    oper->SetVolumesToOptimize({origin.low[0], origin.low[1]});
    for (const int half : {0, 1}) oper->AddMergedFaces(origin.GetFrontFaces(half));
    oper->SetOrmBoundaryExtraction(mode);
    oper->SetVolumePartitionMode(partitions);
    return oper;
  }
  double GetVolume(ZEOCell* volume) {
    return GetTriangles(*ZEOQDPolyBasicToolKit(*ZEOGeoPolyFactory::GetPolyFactory(factory.Get()), nullptr)
                             .CreateBodyFromListOfCells({volume}, nullptr, nullptr, 1, 0))
        .GetVolume();
  }

  BlockOrigin origin{factory};
  ZEORef<ZEOKVXOrmModel> model;
};

TEST_F(Partition, TellsTypesAndOrigins) {
  ZEOPolyhedralORMIsoSurface* oper = Create(0, true);
  const ZEOBody* body = Run(oper, [&] {
    for (const int half : {0, 1}) {
      ZEOListPtrZEOCell images;
      ZEORawCollint types;
      ASSERT_EQ(oper->GetOriginVolumeImages(origin.low[half], images, types), S_OK);
      ASSERT_EQ(images.Size(), 4);
      for (int k = 1; k <= 4; ++k) {
        const std::map<int, double> expected = {{1, 100}, {2, 86.4}, {3, 213.6}, {4, 100}};
        EXPECT_NEAR(GetVolume(images[k]), expected.at(types[k]), 0.01) << types[k];
        int type = 0;
        ZEOListPtrZEOCell origins;
        EXPECT_EQ(oper->GetVolumeFiliation(static_cast<ZEOVolume*>(images[k]), type, origins), S_OK);
        EXPECT_EQ(type, types[k]);
        EXPECT_THAT(std::vector<ZEOCell*>(origins.begin(), origins.end()),
                    testing::UnorderedElementsAre(origin.low[half], origin.high[half]));
      }
    }
  });
  ASSERT_TRUE(body);
  EXPECT_EQ(body->GetCells(3).Size(), 8);
  std::map<const ZEOGeometry*, int> nbItems;
  for (const Item& item : GetItems()) ++nbItems[item.lasts[1]];
  for (const ZEOCell* face : body->GetCells(2)) EXPECT_EQ(nbItems[face], 1);
}

TEST_F(Partition, BordersEncloseTheirParts) {
  for (const bool partitions : {false, true}) {
    for (const auto& [mode, volume] : {std::pair{1, 1000}, {2, 600}, {3, 400}}) {
      const ZEOBody* body = Run(Create(mode, partitions));
      ASSERT_TRUE(body) << mode << partitions;
      double sum = 0;
      for (ZEOCell* cell : body->GetCells(3)) sum += GetVolume(cell);
      EXPECT_NEAR(sum, volume, 1e-3) << mode << partitions;
    }
  }
}

}  // namespace
