// Where pictures go: a layer hands out drawables, and its screen shows them at the display's pace.
//
// A screen is a monitor without glass: it keeps time and remembers the picture on show, which picture() reads back.
// Window.h puts glass on it.
#pragma once
#include "Platform/Gpu/Gpu.h"

namespace gpu {

enum class ColorSpace : uint8_t { None, sRGB, ExtendedLinearSRGB };

struct LayerOutput {
  Format format = Format::BGRA8;
  ColorSpace space{};
  bool extendedRange = false;
  bool operator==(const LayerOutput&) const = default;
};

struct Layer : Object {
  virtual Ref<Device> device() const = 0;  // none until somebody sets one, and after it was lost
  virtual void setDevice(const Ref<Device>&) = 0;

  virtual LayerOutput output() const = 0;
  virtual void setOutput(const LayerOutput&) = 0;  // main thread; drawables already handed out keep their format
  virtual void setFramebufferOnly(bool) = 0;

  virtual std::array<double, 2> drawableSize() const = 0;
  virtual void setDrawableSize(std::array<double, 2>) = 0;

  // One of three. None when all are in use for longer than a bounded wait: the frame is then simply not shown.
  virtual Ref<Drawable> nextDrawable() = 0;
  // Those that are being drawn, on their way to the screen, or on show: with one, the newest picture is on show.
  virtual size_t drawablesInUse() const = 0;

  std::shared_ptr<void> lease;  // main thread; whoever attaches it may be gone before the layer
};

struct DisplayInfo {
  uint32_t id = 0;
  double refreshHz = 60;
  float headroom = 1, potentialHeadroom = 1;  // brightest white, as a multiple of plain white: now, and at best
  bool operator==(const DisplayInfo&) const = default;
};

// What setInfo posts to the process's notification centre, on the main thread.
inline constexpr std::string_view kScreenParametersChanged = "screen-parameters-changed";

struct Screen {
  virtual ~Screen() = default;
  virtual DisplayInfo info() const = 0;
  virtual void setInfo(const DisplayInfo&) = 0;
  // What is on show goes on the glass once more: something that covered the window is gone.
  virtual void repaint() = 0;
  // The layer's picture on show: tight rows, top first, in the format of its drawable. Empty before the first.
  virtual std::vector<std::byte> picture(const Layer&, uint32_t& width, uint32_t& height) const = 0;
};

Ref<Screen> makeScreen(const DisplayInfo&);
Ref<Screen> screen(uint32_t displayId);  // none for an unknown id

// Width and height are in points of `scale` pixels each. Without a screen its pictures are never shown.
Ref<Layer> makeLayer(const Ref<Screen>&, uint32_t width, uint32_t height, double scale);
// A layer's own address, as it passes through interfaces of plain pointers. None when no living layer is there.
Ref<Layer> layerFrom(void* handle);

}  // namespace gpu
