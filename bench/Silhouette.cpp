// Makes the shadow of a ball with bumps. Column "xClipper6" says how many times as fast this is as Clipper's union of
// the contours, which are the loops where the ball turns away from the viewer. The time to find them isn't included.

#include <cmath>
#include <memory>
#include <unordered_map>

#include "WQ2CLAMP/ZEOError.h"
#include "ZEOGeometricObjects/ZEOGeoFactory.h"
#include "ZEOMathStream/ZEOKVXOutput.h"
#include "ZEOMathematics/ZEOMathPlane.h"
#include "ZEOQDModelInterfaces/ZEOTopology.h"
#include "common/Timing.h"
#include "common/Yardstick.h"
#include "public/ZEOQDPolySilhouetteTopOper.h"

using namespace bench;

namespace {

support::Triangles MakeBumpyBall(int nbTriangles) {
  support::Triangles ball = support::MakeSphere(10, nbTriangles);
  for (ZEOMathPoint& point : ball.points) {
    const double bump = std::sin(2 * point.GetX()) * std::sin(2 * point.GetY()) * std::sin(2 * point.GetZ());
    point = ZEOMathPoint() + (1 + 0.05 * bump) * ZEOMathVector(point);
  }
  return ball;
}

// Returns the loops around the triangles that face the viewer.
Loops FindContours(const support::Triangles& mesh) {
  std::unordered_multimap<int, int> next;
  for (const auto& [a, b, c] : mesh.corners) {
    const ZEOMathPoint &p = mesh.points[a], &q = mesh.points[b], &r = mesh.points[c];
    if (((q - p) ^ (r - p)).GetZ() <= 0) continue;
    for (const auto& [from, to] : {std::pair(a, b), {b, c}, {c, a}}) {
      const auto [begin, end] = next.equal_range(to);
      const auto back = std::find_if(begin, end, [&](const auto& bar) { return bar.second == from; });
      back == end ? void(next.emplace(from, to)) : void(next.erase(back));
    }
  }
  Loops loops;
  while (!next.empty()) {
    std::vector<ZEOMathPoint2D>& loop = loops.emplace_back();
    for (auto bar = next.begin(); bar != next.end();) {
      const int to = bar->second;
      loop.emplace_back(mesh.points[to].GetX(), mesh.points[to].GetY());
      next.erase(bar);
      bar = next.find(to);
    }
  }
  return loops;
}

double TimeShadow(const support::Factory& factory, ZEOBody* body) {
  ZEOBody* shadow = nullptr;
  const double time = Measure([&] {
    const std::unique_ptr<ZEOQDPolySilhouetteTopOper> oper(
        ZEOCreatePolySilhouetteTopOper(factory.Get(), nullptr, body));
    oper->SetProjectionScreenForShadows(ZEOMathPlane({0, 0, -20}, ZEOMathK), 1);
    ZEORef<ZEOError> error;
    oper->RunAndGetResult(shadow, error.Out());
  });
  if (!shadow) throw std::runtime_error("no shadow");
  factory->Remove(shadow);
  return time;
}

void Shadow(benchmark::State& state) {
  ZEOUnicodeString traces;  // keeps traces out of the table of results
  ZEOKVXOutput::Redirect(&traces);
  const support::Factory factory;
  const support::Triangles ball = MakeBumpyBall(static_cast<int>(state.range(0)));
  ZEOBody* body = MakeBody(factory, ball);
  const double time = ReportMedian(state, [&] { return TimeShadow(factory, body); });
  state.counters["xClipper6"] = GetClipperTime(FindContours(ball)) / time;
  ZEOKVXOutput::Redirect(nullptr);
}
BENCHMARK(Shadow)->Arg(30000)->Arg(100000)->Arg(300000)->Arg(1000000)->Apply(TimeByMedian);

}  // namespace

BENCHMARK_MAIN();
