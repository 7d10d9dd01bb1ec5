#include "Platform/Gpu/ScreenLayer.h"

#include <algorithm>
#include <map>
#include <utility>

#include "Platform/Gpu/Failures.h"

namespace gpu {
namespace {

constexpr std::chrono::seconds kLongestWait{1};

struct Layers {
  std::mutex mutex;
  std::map<const void*, std::weak_ptr<Layer>> living;
};
Layers& layers() {
  static auto* all = new Layers;
  return *all;
}

class LayerDrawable final : public Labelled<ShownPicture>, public std::enable_shared_from_this<LayerDrawable> {
 public:
  LayerDrawable(Ref<Texture> texture, Ref<DrawablePool> pool, std::weak_ptr<PictureQueue> pictures,
                std::weak_ptr<DisplayScreen> screen)
      : texture_(std::move(texture)),
        pool_(std::move(pool)),
        pictures_(std::move(pictures)),
        screen_(std::move(screen)) {}
  ~LayerDrawable() override { pool_->giveBack(std::move(texture_)); }

  Ref<Texture> texture() override { return texture_; }
  void onPresented(std::function<void(double)> handler) override { handlers_.push_back(std::move(handler)); }

  void show(double minimumSeconds) override {
    const auto pictures = pictures_.lock();
    const auto screen = screen_.lock();
    if (!pictures || !screen) return neverShown();
    pictures->add(shared_from_this(), minimumSeconds);
    screen->clock.wake();
  }
  void shown(double seconds) override {
    for (const auto& handler : std::exchange(handlers_, {})) handler(seconds);
  }
  void neverShown() override { shown(0); }

 private:
  Ref<Texture> texture_;
  const Ref<DrawablePool> pool_;
  const std::weak_ptr<PictureQueue> pictures_;
  const std::weak_ptr<DisplayScreen> screen_;
  std::vector<std::function<void(double)>> handlers_;
};

}  // namespace

Ref<Texture> DrawablePool::take(Device& device, const TextureDesc& desc) {
  std::unique_lock lock(mutex_);
  if (!returned_.wait_for(lock, kLongestWait, [&] { return taken_ < kMost; })) return nullptr;
  std::erase_if(free_, [&](const Ref<Texture>& each) { return each->desc() != desc; });
  Ref<Texture> texture;
  if (free_.empty()) {
    texture = device.makeTexture(desc);
    if (!texture) return nullptr;
  } else {
    texture = std::move(free_.back());
    free_.pop_back();
  }
  ++taken_;
  return texture;
}

size_t DrawablePool::taken() const {
  std::lock_guard lock(mutex_);
  return taken_;
}

void DrawablePool::giveBack(Ref<Texture> texture) {
  {
    std::lock_guard lock(mutex_);
    free_.push_back(std::move(texture));
    --taken_;
  }
  returned_.notify_one();
}

ScreenLayer::ScreenLayer(Ref<DisplayScreen> screen, std::array<double, 2> size)
    : screen_(std::move(screen)), size_(size) {
  if (screen_) screen_->clock.add(pictures_);
}

ScreenLayer::~ScreenLayer() {
  std::lock_guard lock(layers().mutex);
  layers().living.erase(static_cast<Layer*>(this));
}

Ref<Layer> makeLayer(const Ref<Screen>& screen, uint32_t width, uint32_t height, double scale) {
  const auto layer = std::make_shared<ScreenLayer>(std::static_pointer_cast<DisplayScreen>(screen),
                                                   std::array{width * scale, height * scale});
  std::lock_guard lock(layers().mutex);
  layers().living[static_cast<Layer*>(layer.get())] = layer;
  return layer;
}

Ref<Layer> layerFrom(void* handle) {
  std::lock_guard lock(layers().mutex);
  const auto found = layers().living.find(handle);
  return found == layers().living.end() ? nullptr : found->second.lock();
}

Ref<Device> ScreenLayer::device() const {
  std::lock_guard lock(mutex_);
  return device_ && device_->lost() ? nullptr : device_;
}

void ScreenLayer::setDevice(const Ref<Device>& device) {
  std::lock_guard lock(mutex_);
  if (device_ != device) pool_ = std::make_shared<DrawablePool>();
  device_ = device;
}

LayerOutput ScreenLayer::output() const {
  std::lock_guard lock(mutex_);
  return output_;
}

void ScreenLayer::setOutput(const LayerOutput& output) {
  std::lock_guard lock(mutex_);
  output_ = output;
}

void ScreenLayer::setFramebufferOnly(bool only) {
  std::lock_guard lock(mutex_);
  framebufferOnly_ = only;
}

std::array<double, 2> ScreenLayer::drawableSize() const {
  std::lock_guard lock(mutex_);
  return size_;
}

void ScreenLayer::setDrawableSize(std::array<double, 2> size) {
  std::lock_guard lock(mutex_);
  size_ = size;
}

size_t ScreenLayer::drawablesInUse() const {
  std::lock_guard lock(mutex_);
  return pool_->taken();
}

Ref<Drawable> ScreenLayer::nextDrawable() {
  if (fails(Fail::Drawable)) return nullptr;
  Ref<Device> device;
  Ref<DrawablePool> pool;
  TextureDesc desc{.storage = Storage::Private};
  {
    std::lock_guard lock(mutex_);
    if (!device_) return nullptr;
    device = device_;
    pool = pool_;
    const double side = device->maxTextureSide();
    const auto pixels = [&](double size) { return uint32_t(size >= 1 ? std::min(size, side) : 1); };
    desc.format = output_.format == Format::Invalid ? Format::BGRA8 : output_.format;
    desc.width = pixels(size_[0]);
    desc.height = pixels(size_[1]);
    desc.usage = framebufferOnly_ ? Target : Target | Read;
  }
  auto texture = pool->take(*device, desc);
  return texture ? std::make_shared<LayerDrawable>(std::move(texture), pool, pictures_, screen_) : nullptr;
}

}  // namespace gpu
