#include "Scene/MetalRender/Surface/Presentation.h"

#include <algorithm>
#include <cmath>

#include "Present.frag.h"
#include "Present.vert.h"
#include "PresentDecode.frag.h"
#include "PresentEncode.frag.h"
#include "Scene/MetalRender/GpuLabels.h"
#include "Scene/MetalRender/Passes/WholeTextures.h"
#include "Scene/MetalRender/Surface/PictureQuad.h"
#include "Utils/Log.h"

namespace zadaradud::metal {
namespace {

gpu::LibrarySource LibrarySource() {
  return {.text = "presentation",
          .entries = {{"tev_present_vertex", gpu::Stage::Vertex, ShaderWords(Present_vert)},
                      {"tev_present_fragment", gpu::Stage::Fragment, ShaderWords(Present_frag)},
                      {"tev_present_encode", gpu::Stage::Fragment, ShaderWords(PresentEncode_frag)},
                      {"tev_present_decode", gpu::Stage::Fragment, ShaderWords(PresentDecode_frag)}}};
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

// Whether the target is to hold the picture, byte by byte.
bool ShowsNothingElse(const Composition& plan, const gpu::TextureDesc& picture, const gpu::TextureDesc& target) {
  return !plan.flipped && ShowsPixelByPixel(plan, picture) && Covers(plan, target) && picture.format == target.format &&
         picture.width == target.width && picture.height == target.height;
}

std::uint32_t UpscaledSide(std::uint32_t side, double drawnAt) {
  return static_cast<std::uint32_t>(std::clamp(std::round(side / drawnAt), 4.0, 16384.0));
}

}  // namespace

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
  corners_ = gpu_.device->makeBuffer(sizeof kPresentVertices, kPresentVertices.data());
  flippedCorners_ = gpu_.device->makeBuffer(sizeof kPresentVerticesFlipped, kPresentVerticesFlipped.data());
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
  backdrop_.release();
  upscaler_.release();
}

void Presentation::prepareBackdrop(bool wanted, gpu::Format drawable, bool linear) {
  backdropWorks_ = true;
  if (!wanted)
    backdrop_.release();
  else if (library_)
    noteBackdrop(backdrop_.buildPipelines(gpu_.device, drawable, linear));
}

bool Presentation::noteBackdrop(bool works) {
  if (std::exchange(backdropWorks_, works) && !works)
    ZLOG_ERROR("metal render: the blurred backdrop is off: %s", backdrop_.lastError().c_str());
  return works;
}

bool Presentation::makeBackdrop(gpu::CommandBuffer& commands, const gpu::Ref<gpu::Texture>& picture,
                                const Composition& plan, gpu::Format target) {
  if (plan.bands.count == 0) {
    if (plan.live) backdrop_.releaseImages();
    return false;
  }
  return noteBackdrop(backdrop_.buildPipelines(gpu_.device, target, plan.linear) &&
                      backdrop_.encodeMaking(commands, picture));
}

gpu::Ref<gpu::Texture> Presentation::upscaledPicture(gpu::CommandBuffer& commands,
                                                     const gpu::Ref<gpu::Texture>& picture, const Composition& plan) {
  const gpu::TextureDesc& drawn = picture->desc();
  const std::uint32_t width = UpscaledSide(drawn.width, plan.upscaledFrom);
  const std::uint32_t height = UpscaledSide(drawn.height, plan.upscaledFrom);
  if (plan.upscaledFrom < 1 && (drawn.width < width || drawn.height < height)) {
    const auto upscaled = upscaler_.encode(*gpu_.device, commands, picture, width, height);
    return upscaled ? upscaled : picture;
  }
  if (plan.live) upscaler_.release();
  return picture;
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

  const gpu::Ref<gpu::Texture> shown = upscaledPicture(commands, picture, plan);
  const bool backdrop = makeBackdrop(commands, picture, plan, desc.format);

  std::string label;
  if (GpuLabelsOn())
    label = (plan.live ? "composition " : "offscreen composition ") + SizeText(shown->desc()) + " -> " +
            SizeText(desc) + " " + PixelFormatLabel(desc.format);
  // Where the CPU does the GPU's work, a copy takes a tenth of the time of a draw.
  if (transfer == PresentTransfer::Copy && ShowsNothingElse(plan, shown->desc(), desc))
    return EncodeCopy(commands, shown, target, label);

  const Vector3f border = IsLinearFormat(desc.format) ? linearBorder(plan.border) : plan.border;
  const auto encoder = commands.render({.color = {.texture = target,
                                                  .load = Covers(plan, desc) ? gpu::Load::DontCare : gpu::Load::Clear,
                                                  .store = gpu::Store::Store,
                                                  .clear = {border[0], border[1], border[2], 1}}});
  if (!encoder) return false;
  if (backdrop) {
    encoder->setLabel("Zadaradud composition with blurred backdrop");
    backdrop_.encodeBands(*encoder, plan.bands, plan.cover, desc, plan.flipped);
  } else if (!label.empty()) {
    encoder->setLabel(label);
  }
  encoder->setPipeline(pipeline(desc.format, transfer));
  encoder->setTexture(gpu::Stage::Fragment, shown, 0);
  // Where the CPU does the GPU's work, smoothing takes half the time of a quiet frame.
  encoder->setSampler(gpu::Stage::Fragment, ShowsPixelByPixel(plan, shown->desc()) ? exact_ : smooth_, 0);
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
    SetVisiblePart(encoder, {plan.x, plan.y, plan.width, plan.height, plan.flipped}, target);
  }
  encoder.draw(gpu::Prim::TriangleStrip, 0, 4);
}

}  // namespace zadaradud::metal
