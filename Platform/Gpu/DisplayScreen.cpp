#include "Platform/Gpu/DisplayScreen.h"

#include <map>

#include "Platform/Dispatch/MainQueue.h"
#include "Platform/Dispatch/NotificationCentre.h"
#include "Platform/Gpu/ScreenLayer.h"
#include "Platform/Gpu/Vulkan/Formats.h"

namespace gpu {
namespace {

struct Screens {
  std::mutex mutex;
  std::map<uint32_t, std::weak_ptr<Screen>> byId;
};
Screens& screens() {
  static auto* all = new Screens;
  return *all;
}

}  // namespace

Ref<Screen> DisplayScreen::make(const DisplayInfo& info, std::unique_ptr<Painter> painter) {
  auto made = std::make_shared<DisplayScreen>(info, std::move(painter));
  std::lock_guard lock(screens().mutex);
  screens().byId[info.id] = made;
  return made;
}

Ref<Screen> makeScreen(const DisplayInfo& info) { return DisplayScreen::make(info, nullptr); }

Ref<Screen> screen(uint32_t displayId) {
  std::lock_guard lock(screens().mutex);
  const auto found = screens().byId.find(displayId);
  return found == screens().byId.end() ? nullptr : found->second.lock();
}

DisplayInfo DisplayScreen::info() const {
  std::lock_guard lock(mutex_);
  return info_;
}

void DisplayScreen::setInfo(const DisplayInfo& info) {
  {
    std::lock_guard lock(mutex_);
    const uint32_t id = info_.id;  // stays what the screen is known by
    info_ = info;
    info_.id = id;
  }
  clock.setRefresh(info.refreshHz);
  dispatch::mainQueue().runOrPost([] { dispatch::notificationCentre().post(kScreenParametersChanged); });
}

std::vector<std::byte> DisplayScreen::picture(const Layer& layer, uint32_t& width, uint32_t& height) const {
  width = height = 0;
  const auto shown = static_cast<const ScreenLayer&>(layer).pictures().onShow();
  if (!shown) return {};
  const auto texture = shown->texture();
  const TextureDesc& desc = texture->desc();
  const size_t rowBytes = size_t(desc.width) * factsOf(desc.format).blockBytes;
  std::vector<std::byte> bytes(rowBytes * desc.height);
  if (!texture->read({.width = desc.width, .height = desc.height}, 0, bytes.data(), rowBytes, 0)) return {};
  width = desc.width;
  height = desc.height;
  return bytes;
}

}  // namespace gpu
