#include "Scene/Parse/UserChoices.h"

#include <gtest/gtest.h>

#include <nlohmann/json.hpp>

namespace zadaradud {
namespace {

using nlohmann::json;

TEST(UserChoices, BecomeThePlainValuesOfSettingsThatFollowThem) {
  const PropertyMap choices{{"on", RuntimeScalarValue::Bool(true)},
                            {"size", RuntimeScalarValue::Float(2.5f)},
                            {"option", RuntimeScalarValue::String("3")},
                            {"word", RuntimeScalarValue::String("left")}};
  const struct {
    json user, written, value;
  } cases[] = {{"on", false, true},
               {"size", 1, 2.5},
               {"option", 1, 3.0},
               {"option", "1", "3"},
               {"word", "right", "left"},
               {"size", "1 1 1", 2.5},
               {"option", true, false},
               {{{"name", "option"}, {"condition", "3"}}, false, true},
               {{{"name", "option"}, {"condition", "2"}}, true, false},
               {"nowhere", 7, 7}};
  for (const auto& row : cases) {
    SCOPED_TRACE(row.user.dump() + row.written.dump());
    json document{{"objects", {{{"member", {{"user", row.user}, {"value", row.written}}}}}}};
    TakeUserChoices(document, choices);
    EXPECT_EQ(document["objects"][0]["member"]["value"], row.value);
  }
}

}  // namespace
}  // namespace zadaradud
