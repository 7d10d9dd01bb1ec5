#include "Scene/MetalRender/RendererSwitches.h"

#include <gtest/gtest.h>

#include <string_view>

namespace zadaradud::metal {
namespace {

TEST(RendererSwitches, OnlyAPlainZeroTurnsASavingOff) {
  const struct {
    const char* value;
    bool on, forced;
  } cases[] = {{nullptr, true, false}, {"", true, false}, {"0", false, false},
               {"00", true, true},     {"1", true, true}, {"false", true, true}};
  for (const auto& c : cases) {
    const RendererSwitches switches = ReadRendererSwitches([&](std::string_view name) {
      return name == "ZORVANE_METAL_TARGET_SHARING" || name == "ZORVANE_FEEDBACK_COPIES" ? c.value : nullptr;
    });
    EXPECT_EQ(switches.targetSharing, c.on) << (c.value ? c.value : "unset");
    EXPECT_EQ(switches.feedbackCopies, c.forced) << (c.value ? c.value : "unset");
    EXPECT_TRUE(switches.copyTrades);
  }
}

}  // namespace
}  // namespace zadaradud::metal
