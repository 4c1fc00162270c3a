#pragma once

#include "support/OperatorTest.h"

// For tests that also use the operator's cell tracker.
class TrackerTest : public support::OperatorTest {
 protected:
  ZEOBody* RunWithTracker(ZEOQDPolyTopOperator* oper, const std::function<void()>& read = nullptr) {
    if (oper) oper->EnableCellTracker();
    return Run(oper, [&] {
      _Tracker.Reset(oper->CreateCellTracker());
      if (read) read();
    });
  }

  // Returns whether the tracker finds an origin in `operand` for a cell of the last result.
  bool HasOrigin(ZEOCell* cell, ZEOBody* operand, ZEOBody* result) const {
    ZEOListPtrZEOCell origins;
    return _Tracker->GetOrigins(cell, operand, result, origins) == S_OK;
  }

 private:
  ZEORef<ZEOKVXCellTracker> _Tracker;
};
