#include "Scene/MetalRender/Surface/DisplayFraming.h"

#include <atomic>
#include <cstdlib>
#include <optional>
#include <string_view>

namespace zadaradud::metal {
namespace {

std::atomic<bool> enabled{false};

std::optional<bool> ReadOverride() {
  const char* value = std::getenv("ZORVANE_SDR_FRAMING");
  const std::string_view text = value ? value : "";
  if (text == "1") return true;
  if (text == "0") return false;
  return std::nullopt;
}

}  // namespace

void SetMetalSceneDisplayFramingEnabled(bool on) { enabled.store(on, std::memory_order_relaxed); }
bool MetalSceneDisplayFramingEnabled() { return enabled.load(std::memory_order_relaxed); }

bool SdrDisplayFramingEnabled() {
  static const std::optional<bool> override = ReadOverride();
  return override.value_or(MetalSceneDisplayFramingEnabled());
}

}  // namespace zadaradud::metal
