#pragma once

namespace support {

// Of the random chains and hands. With two numbers the program takes these in place of the few that it takes as a test,
// and chains tell what comes out of each step. So one looks for faults:
//
//     build/bin/test_all_operators 1000 2000 --gtest_filter=*Matter
//     build/bin/test_all_operators 1000 2000 --gtest_filter=Descriptions*PolyBoolean*
struct Seeds {
  unsigned first = 1, last = 20;
  bool areGiven = false;
};
extern Seeds seeds;

}  // namespace support
