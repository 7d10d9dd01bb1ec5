#pragma once
#include <condition_variable>

#include "Platform/Gpu/DisplayScreen.h"
#include "Platform/Gpu/Layer.h"
#include "Platform/Gpu/PictureQueue.h"
#include "Platform/Gpu/Vulkan/Object.h"

namespace gpu {

// The textures that a layer's drawables take in turn. It outlives the layer while drawables are about.
class DrawablePool {
 public:
  static constexpr size_t kMost = 3;

  // None when all are in use for too long, or when the device has no memory.
  Ref<Texture> take(Device&, const TextureDesc&);
  void giveBack(Ref<Texture>);
  size_t taken() const;

 private:
  mutable std::mutex mutex_;
  std::condition_variable returned_;
  std::vector<Ref<Texture>> free_;
  size_t taken_ = 0;
};

class ScreenLayer final : public Labelled<Layer> {
 public:
  ScreenLayer(Ref<DisplayScreen>, std::array<double, 2> size);
  ~ScreenLayer() override;

  Ref<Device> device() const override;
  void setDevice(const Ref<Device>&) override;
  LayerOutput output() const override;
  void setOutput(const LayerOutput&) override;
  void setFramebufferOnly(bool) override;
  std::array<double, 2> drawableSize() const override;
  void setDrawableSize(std::array<double, 2>) override;
  Ref<Drawable> nextDrawable() override;
  size_t drawablesInUse() const override;

  const PictureQueue& pictures() const { return *pictures_; }

 private:
  const Ref<DisplayScreen> screen_;
  const Ref<PictureQueue> pictures_ = std::make_shared<PictureQueue>();

  mutable std::mutex mutex_;
  Ref<Device> device_;
  Ref<DrawablePool> pool_ = std::make_shared<DrawablePool>();  // its textures are of this device
  LayerOutput output_;
  bool framebufferOnly_ = true;
  std::array<double, 2> size_;
};

}  // namespace gpu
