#include "Scene/MetalRender/RendererSwitches.h"

#include <cstdlib>
#include <string_view>

namespace zadaradud::metal {

RendererSwitches ReadRendererSwitches(const std::function<const char*(const char* name)>& variable) {
  const auto text = [&](const char* name) {
    const char* const value = variable(name);
    return std::string_view(value ? value : "");
  };
  const auto on = [&](const char* name) { return text(name) != "0"; };
  const std::string_view forced = text("ZORVANE_FEEDBACK_COPIES");
  return {.storeElision = on("ZORVANE_ATTACHMENT_STORE_ELISION"),
          .presentFeedback = on("ZORVANE_PRESENT_FEEDBACK"),
          .vsyncPacing = on("ZORVANE_VSYNC_PACING"),
          .videoReuse = on("ZORVANE_VIDEO_REUSE"),
          .audioReuse = on("ZORVANE_AUDIO_REUSE"),
          .overwriteLoadElision = on("ZORVANE_OVERWRITE_LOAD_ELISION"),
          .skipNoopDraws = on("ZORVANE_SKIP_NOOP_DRAWS"),
          .hiddenLayerWork = on("ZORVANE_HIDDEN_LAYER_WORK"),
          .targetSharing = on("ZORVANE_METAL_TARGET_SHARING"),
          .copyTrades = on("ZORVANE_COPY_TRADES"),
          .feedbackCopies = !forced.empty() && forced != "0"};
}

const RendererSwitches& RendererSwitchesOfEnvironment() {
  static const RendererSwitches switches = ReadRendererSwitches([](const char* name) { return std::getenv(name); });
  return switches;
}

}  // namespace zadaradud::metal
