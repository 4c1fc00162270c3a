// What the shadow of a ball with bumps costs, beside the union of its triangles on the screen by another library.

#include <benchmark/benchmark.h>
#ifdef HAS_GEOS
#include <geos_c.h>
#endif

#include <cmath>
#include <memory>
#include <vector>

#include "WQ2CLAMP/ZEOError.h"
#include "ZEOGeometricObjects/ZEOGeoFactory.h"
#include "ZEOMathStream/ZEOKVXOutput.h"
#include "ZEOMathematics/ZEOMathPlane.h"
#include "ZEOQDModelInterfaces/ZEOTopology.h"
#include "public/ZEOQDPolyMassProperties3DGeoOper.h"
#include "public/ZEOQDPolySilhouetteTopOper.h"
#include "support/Bodies.h"

namespace {

support::Triangles MakeBumpyBall(int nbTriangles) {
  support::Triangles ball = support::MakeSphere(10, nbTriangles);
  for (ZEOMathPoint& point : ball.points) {
    const double bump = std::sin(2 * point.GetX()) * std::sin(2 * point.GetY()) * std::sin(2 * point.GetZ());
    point = ZEOMathPoint() + (1 + 0.05 * bump) * ZEOMathVector(point);
  }
  return ball;
}

void Shadow(benchmark::State& state) {
  ZEOUnicodeString traces;  // Between the results nobody could read either.
  ZEOKVXOutput::Redirect(&traces);
  const support::Factory factory;
  ZEOBody* body = MakeBody(factory, MakeBumpyBall(static_cast<int>(state.range(0))));
  for (auto _ : state) {
    const std::unique_ptr<ZEOQDPolySilhouetteTopOper> oper(
        ZEOCreatePolySilhouetteTopOper(factory.Get(), nullptr, body));
    oper->SetProjectionScreenForShadows(ZEOMathPlane({0, 0, -20}, ZEOMathK), 1);
    ZEOBody* shadow = nullptr;
    ZEORef<ZEOError> error;
    if (oper->RunAndGetResult(shadow, error.Out()) != S_OK) {
      state.SkipWithError("no shadow");
      break;
    }
    state.PauseTiming();
    const std::unique_ptr<ZEOQDPolyMassProperties3DGeoOper> measure(
        ZEOCreatePolyMassProperties3DGeoOper(factory.Get(), nullptr, shadow));
    state.counters["area"] = measure->GetWetArea();
    factory->Remove(shadow);
    state.ResumeTiming();
  }
  ZEOKVXOutput::Redirect(nullptr);
}

#ifdef HAS_GEOS
// Triangles that face away from the viewer cover nothing more.
void UnionOfTriangles(benchmark::State& state) {
  const support::Triangles ball = MakeBumpyBall(static_cast<int>(state.range(0)));
  GEOSContextHandle_t geos = GEOS_init_r();
  for (auto _ : state) {
    std::vector<GEOSGeometry*> triangles;
    for (const auto& [a, b, c] : ball.corners) {
      const ZEOMathPoint &p = ball.points[a], &q = ball.points[b], &r = ball.points[c];
      if (((q - p) ^ (r - p)).GetZ() <= 0) continue;
      const double coordinates[] = {p.GetX(), p.GetY(), q.GetX(), q.GetY(), r.GetX(), r.GetY(), p.GetX(), p.GetY()};
      GEOSCoordSequence* ring = GEOSCoordSeq_copyFromBuffer_r(geos, coordinates, 4, 0, 0);
      triangles.push_back(GEOSGeom_createPolygon_r(geos, GEOSGeom_createLinearRing_r(geos, ring), nullptr, 0));
    }
    GEOSGeometry* all = GEOSGeom_createCollection_r(geos, GEOS_MULTIPOLYGON, triangles.data(),
                                                    static_cast<unsigned int>(triangles.size()));
    GEOSGeometry* united = GEOSUnaryUnion_r(geos, all);
    double area = 0;
    if (united) GEOSArea_r(geos, united, &area);
    state.counters["area"] = area;
    GEOSGeom_destroy_r(geos, united);
    GEOSGeom_destroy_r(geos, all);
  }
  GEOS_finish_r(geos);
}

BENCHMARK(UnionOfTriangles)->Arg(100000)->Iterations(1)->Unit(benchmark::kMillisecond);
#endif

BENCHMARK(Shadow)->Arg(30000)->Arg(100000)->Arg(300000)->Arg(1000000)->Unit(benchmark::kMillisecond);

}  // namespace

BENCHMARK_MAIN();
