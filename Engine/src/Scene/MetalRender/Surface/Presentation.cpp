#include "Scene/MetalRender/Surface/Presentation.h"

#include <algorithm>
#include <cmath>

#include "Present.frag.h"
#include "Present.vert.h"
#include "PresentDecode.frag.h"
#include "PresentEncode.frag.h"
#include "Scene/MetalRender/GpuLabels.h"

namespace zadaradud::metal {
namespace {

// x and y in clip space, then the place in the picture: bottom left, top left, bottom right, top right.
using Corners = std::array<float, 16>;
constexpr Corners kCorners{-1, -1, 0, 1, -1, 1, 0, 0, 1, -1, 1, 1, 1, 1, 1, 0};
constexpr Corners kFlippedCorners{-1, -1, 1, 1, -1, 1, 1, 0, 1, -1, 0, 1, 1, 1, 0, 0};

template <std::size_t N>
std::vector<std::uint32_t> Words(const std::uint32_t (&code)[N]) {
  return {code, code + N};
}

gpu::LibrarySource LibrarySource() {
  return {.text = "presentation",
          .entries = {{"tev_present_vertex", gpu::Stage::Vertex, Words(Present_vert)},
                      {"tev_present_fragment", gpu::Stage::Fragment, Words(Present_frag)},
                      {"tev_present_encode", gpu::Stage::Fragment, Words(PresentEncode_frag)},
                      {"tev_present_decode", gpu::Stage::Fragment, Words(PresentDecode_frag)}}};
}

const char* FragmentFor(PresentTransfer transfer) {
  switch (transfer) {
    case PresentTransfer::EncodeSrgb:
      return "tev_present_encode";
    case PresentTransfer::DecodeSrgb:
      return "tev_present_decode";
    default:
      return "tev_present_fragment";
  }
}

std::string OrUnknown(std::string error) { return error.empty() ? "unknown error" : std::move(error); }

std::string SizeText(const gpu::TextureDesc& desc) {
  return std::to_string(desc.width) + "x" + std::to_string(desc.height);
}

// Whether every pixel of the target gets one of the picture's.
bool Covers(const Composition& plan, const gpu::TextureDesc& target) {
  return plan.x <= 0 && plan.y <= 0 && plan.x + plan.width >= target.width && plan.y + plan.height >= target.height &&
         plan.scissorX == 0 && plan.scissorY == 0 && plan.scissorWidth == target.width &&
         plan.scissorHeight == target.height;
}

bool ShowsPixelByPixel(const Composition& plan, const gpu::TextureDesc& picture) {
  return plan.width == picture.width && plan.height == picture.height && std::round(plan.x) == plan.x &&
         std::round(plan.y) == plan.y;
}

// What of a side of the picture lies on the target, from 0 to 1.
struct Share {
  double from = 0, to = 1;
};
Share VisibleShare(double origin, double extent, std::uint32_t limit) {
  const double from = std::clamp(-origin / extent, 0.0, 1.0);
  return {from, std::clamp((limit - origin) / extent, from, 1.0)};
}

}  // namespace

bool IsLinearFormat(gpu::Format format) {
  return format == gpu::Format::RGBA8_sRGB || format == gpu::Format::BGRA8_sRGB || format == gpu::Format::RGBA16F;
}

PresentTransfer ChoosePresentTransfer(bool pictureIsLinear, gpu::Format target) {
  if (pictureIsLinear == IsLinearFormat(target)) return PresentTransfer::Copy;
  return pictureIsLinear ? PresentTransfer::EncodeSrgb : PresentTransfer::DecodeSrgb;
}

Vector3f DecodeSrgb(const Vector3f& encoded) {
  Vector3f linear;
  for (int i = 0; i < 3; ++i) {
    const float c = std::max(encoded[i], 0.0f);
    linear[i] = c <= 0.04045f ? c / 12.92f : std::pow((c + 0.055f) / 1.055f, 2.4f);
  }
  return linear;
}

bool Presentation::build(gpu::Format drawable, std::string& error) {
  std::string reason;
  library_ = gpu_.device->makeLibrary(LibrarySource(), reason);
  if (!library_) {
    error = "presentation shader failed to compile: " + OrUnknown(std::move(reason));
    return false;
  }
  if (!ensurePipeline(drawable, PresentTransfer::Copy, error)) return false;
  corners_ = gpu_.device->makeBuffer(sizeof kCorners, kCorners.data());
  flippedCorners_ = gpu_.device->makeBuffer(sizeof kFlippedCorners, kFlippedCorners.data());
  if (!corners_ || !flippedCorners_) {
    error = "presentation vertices could not be allocated";
    return false;
  }
  smooth_ = gpu_.device->makeSampler({});
  exact_ = gpu_.device->makeSampler({.magLinear = false, .minLinear = false});
  if (smooth_ && exact_) return true;
  error = "presentation sampler could not be created";
  return false;
}

void Presentation::releaseSurface() {
  library_ = nullptr;
  corners_ = flippedCorners_ = nullptr;
  smooth_ = exact_ = nullptr;
}

void Presentation::releaseAll() {
  releaseSurface();
  pipelines_.clear();
}

gpu::Ref<gpu::RenderPipeline> Presentation::pipeline(gpu::Format format, PresentTransfer transfer) const {
  const auto it = pipelines_.find({format, transfer});
  return it == pipelines_.end() ? nullptr : it->second;
}

bool Presentation::ensurePipeline(gpu::Format format, PresentTransfer transfer, std::string& error) {
  if (pipeline(format, transfer)) return true;
  if (!library_) {
    error = "the presentation shader is not available";
    return false;
  }
  std::string reason;
  auto made = gpu_.device->makePipeline({.vertex = library_->function("tev_present_vertex"),
                                         .fragment = library_->function(FragmentFor(transfer)),
                                         .color = format},
                                        reason);
  if (!made) {
    error = "presentation pipeline failed to build: " + OrUnknown(std::move(reason));
    return false;
  }
  pipelines_[{format, transfer}] = std::move(made);
  return true;
}

bool Presentation::encodeScaledCopy(gpu::CommandBuffer& commands, const gpu::Ref<gpu::Texture>& source,
                                    const gpu::Ref<gpu::Texture>& destination, std::string_view label) const {
  const auto pipeline = destination ? this->pipeline(destination->desc().format, PresentTransfer::Copy) : nullptr;
  if (!source || !pipeline || !corners_) return false;
  const auto encoder = commands.render({.color = {.texture = destination}});
  if (!encoder) return false;
  if (!label.empty()) encoder->setLabel(label);
  encoder->setPipeline(pipeline);
  encoder->setBuffer(gpu::Stage::Vertex, corners_, 0, 0);
  encoder->setTexture(gpu::Stage::Fragment, source, 0);
  encoder->setSampler(gpu::Stage::Fragment, smooth_, 0);
  encoder->draw(gpu::Prim::TriangleStrip, 0, 4);
  encoder->end();
  return true;
}

const Vector3f& Presentation::linearBorder(const Vector3f& encoded) {
  if (encoded != border_) {
    border_ = encoded;
    linearBorder_ = DecodeSrgb(encoded);
  }
  return linearBorder_;
}

bool Presentation::encodeComposition(gpu::CommandBuffer& commands, const gpu::Ref<gpu::Texture>& target,
                                     const gpu::Ref<gpu::Texture>& picture, const Composition& plan,
                                     std::string& error) {
  if (!target || !picture || !corners_) return false;
  const gpu::TextureDesc& desc = target->desc();
  const PresentTransfer transfer = ChoosePresentTransfer(plan.linear, desc.format);
  if (!ensurePipeline(desc.format, transfer, error)) return false;

  const Vector3f border = IsLinearFormat(desc.format) ? linearBorder(plan.border) : plan.border;
  const auto encoder = commands.render({.color = {.texture = target,
                                                  .load = Covers(plan, desc) ? gpu::Load::DontCare : gpu::Load::Clear,
                                                  .store = gpu::Store::Store,
                                                  .clear = {border[0], border[1], border[2], 1}}});
  if (!encoder) return false;
  if (GpuLabelsOn()) {
    encoder->setLabel("composition " + SizeText(picture->desc()) + " -> " + SizeText(desc) + " " +
                      PixelFormatLabel(desc.format));
  }
  encoder->setPipeline(pipeline(desc.format, transfer));
  encoder->setTexture(gpu::Stage::Fragment, picture, 0);
  // Where the CPU does the GPU's work, smoothing takes half the time of a quiet frame.
  encoder->setSampler(gpu::Stage::Fragment, ShowsPixelByPixel(plan, picture->desc()) ? exact_ : smooth_, 0);
  drawPicture(*encoder, plan, desc);
  encoder->end();
  return true;
}

void Presentation::drawPicture(gpu::RenderEncoder& encoder, const Composition& plan,
                               const gpu::TextureDesc& target) const {
  encoder.setScissor(plan.scissorX, plan.scissorY, plan.scissorWidth, plan.scissorHeight);
  const double limit = gpu_.device->maxTextureSide();
  if (plan.width <= limit && plan.height <= limit && plan.x >= -limit && plan.y >= -limit) {
    encoder.setViewport(plan.x, plan.y, plan.width, plan.height);
    encoder.setBuffer(gpu::Stage::Vertex, plan.flipped ? flippedCorners_ : corners_, 0, 0);
  } else {
    // Larger than a GPU can draw: what shows of it is drawn as a picture of its own.
    const Share across = VisibleShare(plan.x, plan.width, target.width);
    const Share down = VisibleShare(plan.y, plan.height, target.height);
    encoder.setViewport(plan.x + across.from * plan.width, plan.y + down.from * plan.height,
                        (across.to - across.from) * plan.width, (down.to - down.from) * plan.height);
    Corners corners = kCorners;
    for (std::size_t i = 0; i < corners.size(); i += 4) {
      const double u = corners[i + 2] == 0 ? across.from : across.to;
      corners[i + 2] = static_cast<float>(plan.flipped ? 1 - u : u);
      corners[i + 3] = static_cast<float>(corners[i + 3] == 0 ? down.from : down.to);
    }
    encoder.setBytes(gpu::Stage::Vertex, std::as_bytes(std::span(corners)), 0);
  }
  encoder.draw(gpu::Prim::TriangleStrip, 0, 4);
}

}  // namespace zadaradud::metal
