/*
 * Checks how errors travel as pointers with a reference count, how their numbers and texts come
 * about, and how ZEORef keeps the count. A counting subclass makes leaks and early deletions
 * visible: `alive` must be back at 0 once a test has given up its references. Texts are looked up
 * by catalog name and message id.
 */
#include "WQ2CLAMP/ZEOError.h"

#include <gtest/gtest.h>

#include "WQ2CLAMP/ZEOMsgCatalog.h"

namespace {

// An error that counts how many of its kind exist.
class CountedError : public ZEOError {
 public:
  static inline int alive = 0;
  CountedError() : ZEOError("TopOpInNoIntersection", "ZEOTopologicalOperators") { ++alive; }

 protected:
  ~CountedError() override { --alive; }
};

}  // namespace

TEST(ZEOError, TravelsWithOneReference) {
  auto* thrown = new CountedError;
  ZEOError* held = nullptr;
  try {
    ZEOError::Throw(thrown, __FILE__, __LINE__);
  } catch (ZEOError* error) {
    held = error;
  }
  ZEOError* received = nullptr;
  try {
    ZEOError::Throw(held, __FILE__, __LINE__);
  } catch (ZEOError* error) {
    received = error;
  }
  EXPECT_EQ(received, thrown);
  EXPECT_NE(dynamic_cast<CountedError*>(received), nullptr);
  // AddRef returns the new count. A 2 here shows that both throws together left a single
  // reference, which the catcher owns.
  EXPECT_EQ(received->AddRef(), 2u);
  received->Release();
  ZEOError::Flush(received);
  EXPECT_EQ(received, nullptr);
  EXPECT_EQ(CountedError::alive, 0);
}

TEST(ZEOError, SlotOwnsWhatItHolds) {
  ZEOError* slot = nullptr;
  ZEOError::Replace(slot, new CountedError);
  auto* second = new CountedError;
  ZEOError::Replace(slot, second);
  EXPECT_EQ(CountedError::alive, 1);
  // Storing the error that the slot already holds must neither delete it nor add a reference;
  // otherwise the last Replace would not bring `alive` to 0.
  ZEOError::Replace(slot, second);
  EXPECT_EQ(CountedError::alive, 1);
  ZEOError::Replace(slot, nullptr);
  EXPECT_EQ(CountedError::alive, 0);
}

TEST(ZEOError, NumberFromTheMessageId) {
  struct Case {
    int given;
    const char* messageId;
    int number;
  };
  // A given number other than 0 wins: 7 stays 7 despite ERR_7418. With 0, the digits after ERR_
  // count, as 6601 in the first id. Digits at the front, as in 12Monkeys, or too many for an int
  // give 0.
  for (const Case& c : {Case{0, "TopOpInHybOpBodyNotIntersecting_ERR_6601", 6601},
                        {25, "TopOpInProfileParallelToDirection", 25},
                        {7, "TopOpInCavityExtract_ERR_7418", 7},
                        {0, "TopOpInNoIntersection", 0},
                        {0, "12Monkeys", 0},
                        {0, "ERR_99999999999999999999", 0},
                        {0, "", 0}}) {
    ZEORef<ZEOError> error(new ZEOError(c.given, c.messageId, "ZEOTopologicalOperators"));
    EXPECT_EQ(error->GetId(), c.number) << c.messageId;
  }
}

TEST(ZEOError, MessageForTheUser) {
  ZEORef<ZEOError> error(new ZEOError("QDPolyInPolyRoughOffsetOffsetValue_ERR_9225", "QDPolyOperators"));
  EXPECT_EQ(error->GetNLSMessage(), "The offset value gives no result. Nearest possible value:");
  // The request is put before the message and the diagnostic behind it.
  error->SetNLSRequestParams(ZEOMsgCatalog::BuildMessage("QDPolyOperators", "QDPolyInPolyBodyRoughOffset_ERR_9207"));
  error->SetNLSDiagnosticParams("2.5");
  EXPECT_EQ(error->GetNLSMessage(),
            "Rough offset failed: The offset value gives no result. Nearest possible value: 2.5");
}

TEST(ZEOError, TextsOfUnknownMessages) {
  EXPECT_EQ(ZEOMsgCatalog::BuildMessage("QDPolyOperators", "Unheard"), "Unheard");
  EXPECT_EQ(ZEOMsgCatalog::BuildMessage("Unheard", "TopOpIntNotImplemented", "default"), "default");
}

TEST(ZEOError, NullIsFatalAndInterruptsAreKnown) {
  ZEORef<ZEOError> error;
  try {
    ZEOError::Throw(nullptr, __FILE__, __LINE__);
  } catch (ZEOError* thrown) {
    error.Reset(thrown);
  }
  ASSERT_TRUE(error);
  EXPECT_EQ(error->GetMsgId(), "KVXNullState");
  EXPECT_FALSE(ZEOKVXIsInterruptError(error.Get()));
  EXPECT_FALSE(ZEOKVXIsInterruptError(nullptr));
  error.Reset(ZEOKVXInterruptCreation());
  EXPECT_TRUE(ZEOKVXIsInterruptError(error.Get()));
}

TEST(ZEORef, EveryWayOutReleases) {
  auto* error = new CountedError;
  {
    ZEORef<CountedError> taken(error);
    ZEORef<CountedError> copy = taken;
    ZEORef<CountedError> shared = ZEORef<CountedError>::Share(taken.Get());
    EXPECT_EQ(error->AddRef(), 4u);
    EXPECT_EQ(error->Release(), 3u);
    // The move releases the reference that `copy` had and empties `taken`, so two of the three
    // remain.
    copy = std::move(taken);
    EXPECT_FALSE(taken);
    shared = *&shared;
    // Detach hands over its reference without releasing it, while Out must release what `shared`
    // held before. One reference is left, and the end of the scope drops it.
    shared.Out() = copy.Detach();
  }
  EXPECT_EQ(CountedError::alive, 0);
}
