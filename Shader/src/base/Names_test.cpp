#include "base/Names.h"

#include <gtest/gtest.h>

namespace xlat::names {
namespace {

TEST(Names, SlotNamesAreDecimalWithoutLeadingZeros) {
  const struct {
    const char* name;
    SlotName answer;
  } cases[] = {
      {"g_Texture0", 0u},
      {"g_Texture31", 31u},
      {"g_Texture00", LeadingZero{}},
      {"g_Texture01", LeadingZero{}},
      {"g_Texture", NoSlotName{}},
      {"g_TextureA", NoSlotName{}},
      {"g_Texture1a", NoSlotName{}},
      {"_we_VideoChroma1", NoSlotName{}},
      {"g_Texture4294967295", 4294967295u},
      {"g_Texture99999999999", 4294967295u},
  };
  for (const auto& [name, answer] : cases) EXPECT_EQ(classify_slot_name(name), answer) << name;
}

TEST(Names, ResourceNamesAreIdentifiersJoinedByDots) {
  for (const char* name : {"a", "_a1", "a.b_c", "A.b.c"}) EXPECT_TRUE(is_valid_resource_name(name)) << name;
  for (const char* name : {"", ".", "a..b", ".a", "a.", "1a", "a.1", "a b", "ä"})
    EXPECT_FALSE(is_valid_resource_name(name)) << name;
}

}  // namespace
}  // namespace xlat::names
