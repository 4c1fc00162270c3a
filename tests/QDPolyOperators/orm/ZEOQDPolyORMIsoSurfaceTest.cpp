#include <cmath>
#include <numbers>

#include "Models.h"
#include "public/ZEOPolyhedralORMIsoSurface.h"
#include "support/OperatorTest.h"

namespace {

using namespace support;

double GetDistanceFromCentre(const ZEOMathPoint& p) { return p.DistanceTo({5, 5, 5}); }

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
  const auto ball = [](const ZEOMathPoint& p) { return 0.5 + 0.05 * (3.5 - GetDistanceFromCentre(p)); };
  const double exact = 4.0 / 3.0 * std::numbers::pi * std::pow(3.5, 3);
  for (const auto& [nbNodes, error] : {std::pair{11, 7.19}, {21, 1.82}, {41, 0.46}}) {
    EXPECT_NEAR(exact - GetVolumeAt(MakeBlockModel(nbNodes, Filling::Tetrahedra, ball), 0.5), error, 0.3) << nbNodes;
  }
}

TEST_F(IsoSurface, AllKindsOfElementsGiveTheSameHalfSpace) {
  const auto rising = [](const ZEOMathPoint& p) { return p.GetX() / 10; };
  for (const Filling filling :
       {Filling::Tetrahedra, Filling::Pyramids, Filling::Prisms, Filling::Hexahedra, Filling::Mixed}) {
    const ZEORef<ZEOKVXOrmModel> model = MakeBlockModel(11, filling, rising);
    EXPECT_NEAR(GetVolumeAt(model, 0.37), 630, 1e-3);
    EXPECT_NEAR(GetVolumeAt(model, -0.1), 1000, 1e-6);
    EXPECT_EQ(GetVolumeAt(model, 1.1), 0.0);
    EXPECT_EQ(code, E_FAIL);
  }
}

}  // namespace
