#include "Platform/Dispatch/Numbers.h"

#include <gtest/gtest.h>

#include <clocale>

namespace dispatch {
namespace {

TEST(Numbers, ReadWholeTexts) {
  EXPECT_EQ(readNumber("1.5"), 1.5);
  EXPECT_EQ(readNumber(" +2e3"), 2000.0);
  EXPECT_EQ(readNumber<int>("-7"), -7);
  for (const char* refused : {"", " ", "1,5", "1.5 ", "+-1", "x"}) EXPECT_FALSE(readNumber(refused)) << refused;
  EXPECT_FALSE(readNumber<int>("3000000000"));
}

TEST(Numbers, TakeOneAfterAnother) {
  std::string_view text = "1 -2.5,3";
  EXPECT_EQ(takeNumber(text), 1.0);
  EXPECT_EQ(takeNumber(text), -2.5);
  EXPECT_FALSE(takeNumber(text));
  EXPECT_EQ(text, ",3");
}

TEST(Numbers, WriteWhatReadsBack) {
  for (double value : {0.1, 1.0 / 3, 1e300, -2.5e-8}) EXPECT_EQ(readNumber(writeNumber(value)), value);
  EXPECT_EQ(writeNumber(0.1f), "0.1");
  EXPECT_EQ(writeNumber(1234567.0, 6), "1.23457e+06");
  EXPECT_EQ(writeFixed(2.0 / 3, 3), "0.667");
  EXPECT_EQ(writeFixed(1e308, 1).size(), 311u);
}

}  // namespace
}  // namespace dispatch
