#pragma once
#include "Platform/Gpu/DisplayClock.h"
#include "Platform/Gpu/Layer.h"

namespace gpu {

class DisplayScreen final : public Screen {
 public:
  DisplayScreen(const DisplayInfo& info, std::unique_ptr<Painter> painter)
      : info_(info), clock(info.refreshHz, std::move(painter)) {}
  static Ref<Screen> make(const DisplayInfo&, std::unique_ptr<Painter>);

  DisplayInfo info() const override;
  void setInfo(const DisplayInfo&) override;
  void repaint() override { clock.repaint(); }
  std::vector<std::byte> picture(const Layer&, uint32_t& width, uint32_t& height) const override;

 private:
  mutable std::mutex mutex_;
  DisplayInfo info_;

 public:
  DisplayClock clock;
};

}  // namespace gpu
