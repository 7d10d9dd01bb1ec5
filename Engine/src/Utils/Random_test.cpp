#include "Utils/Random.h"

#include <gtest/gtest.h>

#include <set>
#include <thread>

namespace zadaradud {
namespace {

TEST(Random, DrawsWithinTheBoundsInEitherOrder) {
  std::set<int> picked;
  double lowest = 5, highest = 1;
  for (int i = 0; i < 10000; ++i) {
    const double drawn = Random::get(5, 1);
    lowest = std::min(lowest, drawn);
    highest = std::max(highest, drawn);
    picked.insert(Random::pick(-1, 1));
  }
  EXPECT_GE(lowest, 1);
  EXPECT_LT(lowest, 1.1);
  EXPECT_GT(highest, 4.9);
  EXPECT_LT(highest, 5);
  EXPECT_EQ(picked, (std::set<int>{-1, 0, 1}));
}

TEST(Random, GivesEachThreadItsOwnSequence) {
  double elsewhere = 0;
  std::thread([&] { elsewhere = Random::get(0, 1); }).join();
  EXPECT_NE(Random::get(0, 1), elsewhere);
}

}  // namespace
}  // namespace zadaradud
