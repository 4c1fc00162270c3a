#pragma once

namespace support {

// The seeds of the random chains and hands. If the program gets two numbers, it runs the seeds between them instead of
// the few that it runs as a test, and chains print the result of each step. To look for faults:
//
//     build/bin/test_all_operators 1000 2000 --gtest_filter=*Matter
//     build/bin/test_all_operators 1000 2000 --gtest_filter=Descriptions*PolyBoolean*
struct Seeds {
  unsigned first = 1, last = 20;
  bool areGiven = false;
};
extern Seeds seeds;

}  // namespace support
