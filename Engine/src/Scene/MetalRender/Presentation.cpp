#include "Scene/MetalRender/Presentation.h"

#include <algorithm>
#include <cmath>

#include "Present.frag.h"
#include "Present.vert.h"
#include "PresentDecode.frag.h"
#include "PresentEncode.frag.h"
#include "Scene/MetalRender/GpuLabels.h"
#include "Scene/Scene.h"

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

// The part of a side that lies on the target, as [0, 1] of the picture.
struct VisibleSpan {
  double from = 0, to = 1;
};
VisibleSpan Visible(double origin, double extent, std::uint32_t limit) {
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

PicturePlacement PlacePicture(const SurfaceState& surface, const Scene& scene, const render::SceneRasterWindow& window,
                              std::uint32_t targetWidth, std::uint32_t targetHeight) {
  const ZadaradudScalingLayout layout = SceneScalingLayout(surface, scene, targetWidth, targetHeight);
  PixelRect output = layout.output;
  double x = layout.picture.x, y = layout.picture.y;
  double width = layout.picture.width, height = layout.picture.height;

  if (scene.framed && window.cropped()) {
    const double scaleX = width / window.fullWidth, scaleY = height / window.fullHeight;
    x = surface.horizontalFlip ? x + width - (double(window.x) + window.width) * scaleX : x + window.x * scaleX;
    y += window.y * scaleY;
    width = window.width * scaleX;
    height = window.height * scaleY;
  } else if (scene.framed) {
    // The scene was drawn for the whole surface; its cameras have put the picture where it belongs.
    const auto clip = [](std::int64_t edge, std::uint32_t limit) {
      return static_cast<std::int32_t>(std::clamp<std::int64_t>(edge, 0, limit));
    };
    const PixelRect& picture = layout.picture;
    output.x = clip(picture.x, targetWidth);
    output.y = clip(picture.y, targetHeight);
    output.width = clip(std::int64_t(picture.x) + picture.width, targetWidth) - output.x;
    output.height = clip(std::int64_t(picture.y) + picture.height, targetHeight) - output.y;
    x = y = 0;
    width = targetWidth;
    height = targetHeight;
  }

  const auto limited = [](std::int32_t side, std::uint32_t limit) {
    return std::min(limit, static_cast<std::uint32_t>(std::max(side, 0)));
  };
  return {.x = x,
          .y = y,
          .width = std::max(width, 1.0),
          .height = std::max(height, 1.0),
          .scissorX = limited(output.x, targetWidth),
          .scissorY = limited(output.y, targetHeight),
          .scissorWidth = limited(output.width, targetWidth),
          .scissorHeight = limited(output.height, targetHeight)};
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
  sampler_ = gpu_.device->makeSampler({});
  if (!sampler_) error = "presentation sampler could not be created";
  return sampler_ != nullptr;
}

void Presentation::releaseSurface() {
  library_ = nullptr;
  corners_ = flippedCorners_ = nullptr;
  sampler_ = nullptr;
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
  encoder->setSampler(gpu::Stage::Fragment, sampler_, 0);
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
                                     const gpu::Ref<gpu::Texture>& picture, const Scene& scene,
                                     const SurfaceState& surface, const render::SceneRasterWindow& window,
                                     std::string& error) {
  if (!target || !picture || !corners_) return false;
  const gpu::TextureDesc& desc = target->desc();
  const PresentTransfer transfer = ChoosePresentTransfer(scene.hdrOutput, desc.format);
  if (!ensurePipeline(desc.format, transfer, error)) return false;

  Vector3f border;
  if (surface.scalingMode != ZadaradudScalingMode::FitOverBackdrop)
    border = IsLinearFormat(desc.format) ? linearBorder(scene.borderColor) : scene.borderColor;
  const auto encoder = commands.render({.color = {.texture = target,
                                                  .load = gpu::Load::Clear,
                                                  .store = gpu::Store::Store,
                                                  .clear = {border[0], border[1], border[2], 1}}});
  if (!encoder) return false;
  if (GpuLabelsOn()) {
    encoder->setLabel("composition " + SizeText(picture->desc()) + " -> " + SizeText(desc) + " " +
                      PixelFormatLabel(desc.format));
  }
  encoder->setPipeline(pipeline(desc.format, transfer));
  encoder->setTexture(gpu::Stage::Fragment, picture, 0);
  encoder->setSampler(gpu::Stage::Fragment, sampler_, 0);
  drawPicture(*encoder, PlacePicture(surface, scene, window, desc.width, desc.height), desc, surface.horizontalFlip);
  encoder->end();
  return true;
}

void Presentation::drawPicture(gpu::RenderEncoder& encoder, const PicturePlacement& place,
                               const gpu::TextureDesc& target, bool flipped) const {
  encoder.setScissor(place.scissorX, place.scissorY, place.scissorWidth, place.scissorHeight);
  const double limit = gpu_.device->maxTextureSide();
  const bool drawable = place.width <= limit && place.height <= limit && place.x >= -limit && place.y >= -limit;
  if (drawable) {
    encoder.setViewport(place.x, place.y, place.width, place.height);
    encoder.setBuffer(gpu::Stage::Vertex, flipped ? flippedCorners_ : corners_, 0, 0);
  } else {
    // Larger than a GPU can draw: what shows of it is a picture of its own.
    const VisibleSpan across = Visible(place.x, place.width, target.width);
    const VisibleSpan down = Visible(place.y, place.height, target.height);
    encoder.setViewport(place.x + across.from * place.width, place.y + down.from * place.height,
                        (across.to - across.from) * place.width, (down.to - down.from) * place.height);
    Corners corners = flipped ? kFlippedCorners : kCorners;
    for (std::size_t i = 0; i < corners.size(); i += 4) {
      const VisibleSpan u = flipped ? VisibleSpan{1 - across.to, 1 - across.from} : across;
      corners[i + 2] = static_cast<float>(corners[i + 2] == 0 ? u.from : u.to);
      corners[i + 3] = static_cast<float>(corners[i + 3] == 0 ? down.from : down.to);
    }
    encoder.setBytes(gpu::Stage::Vertex, std::as_bytes(std::span(corners)), 0);
  }
  encoder.draw(gpu::Prim::TriangleStrip, 0, 4);
}

}  // namespace zadaradud::metal
