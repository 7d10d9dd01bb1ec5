#include "dialect/convert/Names.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

namespace xlat::dialect::convert {
namespace {

using ::testing::ElementsAre;
using ::testing::Pair;

TEST(Names, ThePrefixIsTheFirstThatNoNameOfTheShaderHas) {
  EXPECT_EQ(Names({}).prefix(), "_zv_");
  EXPECT_EQ(Names({"_zv_x"}).prefix(), "_zv1_");
  EXPECT_EQ(Names({"_zv1_y", "_zv_x"}).prefix(), "_zv2_");
  EXPECT_EQ(Names({"_zv1_y", "_zv3_z", "_zv02_z"}).prefix(), "_zv_");
  EXPECT_EQ(Names({"_zv_", "_zv1", "_zv01_", "_zv99999999999999999999_"}).prefix(), "_zv1_");
}

TEST(Names, ReservedWordsGetTheirOwnFreeName) {
  Names names({"input", "input_zv", "smooth", "color"});
  EXPECT_EQ(names.emit_name("color"), "color");
  EXPECT_EQ(names.emit_name("input"), "input_zv1");
  EXPECT_EQ(names.emit_name("smooth"), "smooth_zv");  // reserved by the shader-language library alone
  EXPECT_EQ(names.emit_name("input"), "input_zv1");

  EXPECT_EQ(names.source_name("input_zv1"), "input");
  EXPECT_EQ(names.source_name("input_zv"), "input_zv");
  EXPECT_THAT(names.renames(), ElementsAre(Pair("input_zv1", "input"), Pair("smooth_zv", "smooth")));
}

TEST(Names, ReservedNamesStayTaken) {
  Names names({"blur_zv1"});
  EXPECT_EQ(names.reserve("blur_zv1"), "blur_zv1_");
  EXPECT_EQ(names.reserve("blur_zv1"), "blur_zv1__");
}

}  // namespace
}  // namespace xlat::dialect::convert
