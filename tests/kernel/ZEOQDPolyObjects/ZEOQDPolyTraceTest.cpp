/*
 * Checks that trace macros write only up to the active level and indent the contents of open
 * blocks, by redirecting the output into a string.
 */
#include "ZEOQDPolyObjects/ZEOQDPolyTrace.h"

#include <gmock/gmock.h>

#include "ZEOMathStream/ZEOKVXOutput.h"
#include "ZEOQDPolyObjects/ZEOQDPolyVars.h"
#include "ZEOSysTS/ZEOUnicodeString.h"

using namespace testing;

TEST(ZEOQDPolyTrace, IndentsBlocksOfItsLevel) {
  const struct {
    int level;
    const char* text;
  } cases[] = {
      {0, "always\n"},
      {1, "run 7\n  a\n  always\n  b, c\ndone\nlast\n"},
      {2, "run 7\n  a\n  detail\n    fine\n  always\n  b, c\ndone\nlast\n"},
  };
  for (const auto& test : cases) {
    ZEOUnicodeString text;
    ZEOKVXOutput::Redirect(&text);
    ZEOQDPolyVars::qdpolytracesactive = test.level;
    QDPOLYSTA("run %d", 7);
    QDPOLYTRA("a\n");
    // This block belongs to level 2, so at level 1 it must neither write nor indent what follows.
    QDPOLYSTA(2, "detail");
    QDPOLYTRA(2, "fine\n");
    QDPOLYEND(2);
    QDPOLYTRA(0, "always\n");
    QDPOLYTRA("b");
    QDPOLYTRANI(", %s\n", "c");
    QDPOLYEND("done");
    QDPOLYEND();
    QDPOLYTRA("last\n");
    // The level is a static variable, so it is reset for later tests.
    ZEOQDPolyVars::qdpolytracesactive = 0;
    ZEOKVXOutput::Redirect(nullptr);
    EXPECT_STREQ(text.CStr(), test.text) << test.level;
  }
}
