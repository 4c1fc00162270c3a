/*
 * An error object takes and hands out lists of diagnoses here, and the reference counts show that
 * it holds its own reference to each.
 */
#include "ZEOQDModelInterfaces/ZEOTopOpInError.h"

#include <gmock/gmock.h>

#include "ZEOQDModelInterfaces/ZEOKVXDiagnosis.h"

TEST(ZEOTopOpInError, KeepsItsDiagnosesAlive) {
  auto* first = new ZEOKVXDiagnosis("TopOpInNoIntersection", "ZEOTopologicalOperators");
  auto* second = new ZEOKVXDiagnosis("TopOpInNoIntersection", "ZEOTopologicalOperators");
  ZEORef<ZEOTopOpInError> error(new ZEOTopOpInError("TopOpInNoIntersection", "ZEOTopologicalOperators"));
  error->SetDiagnosisList({first, nullptr, second});
  first->Release();
  EXPECT_THAT(error->GetDiagnosisList(), testing::ElementsAre(first, second));

  // The error holds the last reference to `first` here, so the new list must be referenced before
  // the old one is released.
  error->SetDiagnosisList(error->GetDiagnosisList());
  error->SetDiagnosisList({second});
  EXPECT_EQ(second->Release(), 1u);
  EXPECT_THAT(error->GetDiagnosisList(), testing::ElementsAre(second));
}
