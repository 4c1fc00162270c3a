/*
 * Wraps plates that have narrow gaps between them, and checks the cavity that they enclose and
 * what happens when the user stops the work. A wrap is given its bodies first, then the gap size
 * and, if wanted, a progress callback; only then is it meshed and asked for a result.
 */
#include "ZEOPolyhedralBodyOperators/ZEOMshRWTPolyPreciseWrap.h"

#include <gtest/gtest.h>

#include "Measures.h"
#include "ZEOMathStream/ZEOKVXProgressBar.h"
#include "ZEOMathStream/ZEOProgressCallbackAdapter.h"
#include "support/Bodies.h"

using support::MakeBox;

// The plates of a room, each a little away from the others.
TEST(PreciseWrap, GapsCloseBetweenBodiesAsBetweenPartsOfOne) {
  const support::Triangles plates[] = {MakeBox({-1, -1, 10.3}, {11, 11, 11}), MakeBox({-1, -1, -1}, {11, 11, -0.1}),
                                       MakeBox({-1, -1, 0}, {-0.2, 11, 10}),  MakeBox({10, -1, 0}, {11, 11, 10}),
                                       MakeBox({0, -1, 0}, {10, 0, 10}),      MakeBox({0, 10.1, 0}, {10, 11, 10})};
  support::Triangles all;
  std::vector<ZEORef<ZEOPolyBody>> bodies;
  for (const support::Triangles& plate : plates) {
    all.Append(plate);
    bodies.push_back(support::MakePolyBody(plate));
  }
  // The first round passes the plates as six bodies, the second as one body with six parts. Both
  // must give the same cavity.
  for (const auto& operands : {bodies, {support::MakePolyBody(all)}}) {
    ZEORawCollPV polyBodies;
    for (const auto& operand : operands) polyBodies.Append(operand.Get());
    ZEOMshRWTPolyPreciseWrap wrap;
    const ZEORef<ZEOSoftwareConfiguration> configuration(new ZEOSoftwareConfiguration);
    ASSERT_EQ(wrap.Init(polyBodies, configuration.Get()), S_OK);
    wrap.SetInternalGapSize(0.5);
    ASSERT_EQ(wrap.Mesh(), S_OK);
    HRESULT code = E_FAIL;
    const ZEORef<ZEOPolyBody> cavity(wrap.GetPolyBody(nullptr, code, ZEOMshRWTPolyPreciseWrap::Cavities));
    EXPECT_EQ(code, S_OK);
    // The cavity ends at the inner sides of the plates, continued across the gaps: x from -0.2 to
    // 10, y from 0 to 10.1 and z from -0.1 to 10.3. The widest gap is 0.3, less than the gap size
    // of 0.5.
    EXPECT_NEAR(GetVolume(cavity), 10.2 * 10.1 * 10.4, 1e-6);
  }
}

TEST(PreciseWrap, EndsWithoutResultWheneverTheUserStopsIt) {
  struct Bar : ZEOKVXProgressBar {
    // Answers 0 exactly once, after `nbCallsToStop` calls, and leaves the count negative from then
    // on. Later calls get a nonzero answer again, so the wrap has to remember that it was stopped.
    unsigned char SetProgress(double) override { return nbCallsToStop-- != 0; }
    int nbCallsToStop = 0;
  };
  support::Triangles plates = MakeBox({-1, -1, -1}, {11, 11, 0});
  plates.Append(MakeBox({-1, -1, 0.3}, {11, 11, 1}));
  const ZEORef<ZEOPolyBody> body = support::MakePolyBody(plates);
  const ZEORef<ZEOSoftwareConfiguration> configuration(new ZEOSoftwareConfiguration);
  int nbStops = 0;
  // Stops the work at the first call, then at the second and so on, until a run ends before its
  // stop is reached. With N calls in a full run, the loop leaves `nbStops` at N + 1, so the check
  // below asks for at least two calls.
  for (bool isStopped = true; isStopped; ++nbStops) {
    Bar bar;
    bar.nbCallsToStop = nbStops;
    const ZEORef<ZEOProgressCallbackAdapter> callback(new ZEOProgressCallbackAdapter(&bar));
    ZEORawCollPV polyBodies;
    polyBodies.Append(body.Get());
    ZEOMshRWTPolyPreciseWrap wrap;
    ASSERT_EQ(wrap.Init(polyBodies, configuration.Get()), S_OK);
    wrap.SetInternalGapSize(0.5);
    wrap.SetProgressCallback(callback.Get());
    const HRESULT code = wrap.Mesh();
    isStopped = bar.nbCallsToStop < 0;
    EXPECT_EQ(code, isStopped ? E_FAIL : S_OK);
  }
  EXPECT_GT(nbStops, 2);
}
