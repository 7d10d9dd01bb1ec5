#include "Scene/MetalRender/Surface/MetalBackdrop.h"

#include <algorithm>

#include "BackdropBlur.frag.h"
#include "BackdropReduce.frag.h"
#include "BackdropStretch.frag.h"
#include "BackdropStretchDecode.frag.h"
#include "BackdropStretchEncode.frag.h"
#include "BackdropStretchLinear.frag.h"
#include "Present.vert.h"
#include "Scene/MetalRender/Surface/PictureQuad.h"

namespace zadaradud::metal {
namespace {

constexpr char kReduction8[] = "Backdrop reduction (8-bit)", kReduction[] = "Backdrop reduction";

// As the shaders declare them.
struct ReduceParams {
  float inverseWidth, inverseHeight;
  std::uint32_t tapsX, tapsY;
};
struct BlurParams {
  // A Gaussian with a standard deviation of three pixels.
  std::array<float, 12> weights{0.133176f,   0.1259791f,   0.106639f,    0.08077533f,  0.054750286f,
                                0.03320773f, 0.018023411f, 0.008753463f, 0.003804239f, 0.0014794517f};
  std::array<float, 4> stride{};
};
struct StretchParams {
  float imageWidth, imageHeight;
  float brightness = 0.7f, unused = 0;
};

template <class Params>
gpu::Bytes BytesOf(const Params& params) {
  return std::as_bytes(std::span(&params, 1));
}

gpu::LibrarySource LibrarySource() {
  using enum gpu::Stage;
  return {.text = "backdrop",
          .entries = {{"backdrop_vertex", Vertex, ShaderWords(Present_vert)},
                      {"backdrop_reduce", Fragment, ShaderWords(BackdropReduce_frag)},
                      {"backdrop_blur", Fragment, ShaderWords(BackdropBlur_frag)},
                      {"backdrop_stretch", Fragment, ShaderWords(BackdropStretch_frag)},
                      {"backdrop_stretch_encode", Fragment, ShaderWords(BackdropStretchEncode_frag)},
                      {"backdrop_stretch_linear", Fragment, ShaderWords(BackdropStretchLinear_frag)},
                      {"backdrop_stretch_decode", Fragment, ShaderWords(BackdropStretchDecode_frag)}}};
}

const char* StretchFor(gpu::Format drawable, bool linear) {
  if (IsLinearFormat(drawable)) return linear ? "backdrop_stretch_linear" : "backdrop_stretch_decode";
  return linear ? "backdrop_stretch_encode" : "backdrop_stretch";
}

}  // namespace

bool MetalBackdrop::buildPipelines(const gpu::Ref<gpu::Device>& device, gpu::Format drawable, bool linear) {
  if (!device || (device != device_ && !build(device))) return false;
  Pipeline& stretch = stretchPipelines_[{drawable, linear}];
  if (!stretch) stretch = makePipeline(*device, StretchFor(drawable, linear), drawable, "Backdrop stretch");
  if (!stretch) return false;
  if (linear != linear_) releaseImages();  // their formats depend on it
  stretch_ = stretch;
  format_ = drawable;
  linear_ = linear;
  lastError_.clear();
  return true;
}

bool MetalBackdrop::build(const gpu::Ref<gpu::Device>& device) {
  release();
  std::string reason;
  library_ = device->makeLibrary(LibrarySource(), reason);
  if (!library_) {
    lastError_ = "the backdrop shaders failed to compile: " + OrUnknown(std::move(reason));
    return false;
  }
  sampler_ = device->makeSampler({});
  if (!sampler_) lastError_ = "the backdrop sampler could not be created";
  reduce8_ = makePipeline(*device, "backdrop_reduce", gpu::Format::RGBA8, kReduction8);
  reduceFloat_ = makePipeline(*device, "backdrop_reduce", gpu::Format::RGBA16F, kReduction);
  blur_ = makePipeline(*device, "backdrop_blur", gpu::Format::RGBA16F, "Backdrop blur");
  if (sampler_ && reduce8_ && reduceFloat_ && blur_) device_ = device;
  return device_ != nullptr;
}

MetalBackdrop::Pipeline MetalBackdrop::makePipeline(gpu::Device& device, std::string_view fragment, gpu::Format format,
                                                    const std::string& label) {
  std::string reason;
  Pipeline made = device.makePipeline({.vertex = library_->function("backdrop_vertex"),
                                       .fragment = library_->function(fragment),
                                       .color = format,
                                       .label = label},
                                      reason);
  if (!made) lastError_ = "the backdrop pipeline " + label + " failed to build: " + OrUnknown(std::move(reason));
  return made;
}

bool MetalBackdrop::makeImages(std::uint32_t width, std::uint32_t height) {
  if (scratch_ && width == madeWidth_ && height == madeHeight_) return true;
  releaseImages();
  const auto make = [&](const BackdropReductionStep& step, std::string_view label) {
    Texture image = device_->makeTexture({.format = step.eighth ? gpu::Format::RGBA8 : gpu::Format::RGBA16F,
                                          .width = step.width,
                                          .height = step.height,
                                          .usage = gpu::Read | gpu::Target,
                                          .storage = gpu::Storage::Private});
    if (image) image->setLabel(label);
    return image;
  };
  plan_ = PlanBackdropReduction(width, height);
  for (BackdropReductionStep& step : plan_) {
    step.eighth = step.eighth && !linear_;  // eight bits are too few for linear light
    images_.push_back(make(step, step.eighth ? "Backdrop eighth" : "Backdrop small image"));
  }
  scratch_ = make(plan_.back(), "Backdrop blur scratch");
  madeWidth_ = width;
  madeHeight_ = height;
  if (scratch_ && std::ranges::find(images_, nullptr) == images_.end()) return true;
  releaseImages();
  lastError_ = "the backdrop images could not be allocated";
  return false;
}

bool MetalBackdrop::encodeMaking(gpu::CommandBuffer& commands, const Texture& picture) {
  if (!device_ || !picture || !makeImages(picture->desc().width, picture->desc().height)) return false;
  commands.pushGroup("Fit with blurred backdrop");
  const bool encoded = encodeSteps(commands, picture);
  commands.popGroup();
  if (!encoded) lastError_ = "a render pass could not be started";
  return encoded;
}

bool MetalBackdrop::encodeSteps(gpu::CommandBuffer& commands, const Texture& picture) const {
  for (std::size_t i = 0; i < plan_.size(); ++i) {
    const BackdropReductionStep& step = plan_[i];
    const ReduceParams params{1 / float(step.width), 1 / float(step.height), step.tapsX, step.tapsY};
    if (!encodeStep(commands, step.eighth ? reduce8_ : reduceFloat_, i == 0 ? picture : images_[i - 1], images_[i],
                    BytesOf(params), step.eighth ? kReduction8 : kReduction))
      return false;
  }
  const BlurParams across{.stride = {1 / float(plan_.back().width), 0}};
  const BlurParams down{.stride = {0, 1 / float(plan_.back().height)}};
  return encodeStep(commands, blur_, images_.back(), scratch_, BytesOf(across), "Backdrop blur, horizontal") &&
         encodeStep(commands, blur_, scratch_, images_.back(), BytesOf(down), "Backdrop blur, vertical");
}

bool MetalBackdrop::encodeStep(gpu::CommandBuffer& commands, const Pipeline& pipeline, const Texture& from,
                               const Texture& to, gpu::Bytes parameters, std::string_view label) const {
  const auto encoder = commands.render({.color = {.texture = to}});
  if (!encoder) return false;
  encoder->setLabel(label);
  encoder->setPipeline(pipeline);
  encoder->setBytes(gpu::Stage::Vertex, BytesOf(kPresentVertices), 0);
  encoder->setBytes(gpu::Stage::Fragment, parameters, 0);
  encoder->setTexture(gpu::Stage::Fragment, from, 0);
  encoder->setSampler(gpu::Stage::Fragment, sampler_, 0);
  encoder->draw(gpu::Prim::TriangleStrip, 0, 4);
  encoder->end();
  return true;
}

void MetalBackdrop::encodeBands(gpu::RenderEncoder& encoder, const SurroundBands& bands, const PixelRect& cover,
                                const gpu::TextureDesc& target, bool mirrored) const {
  if (!stretch_ || images_.empty() || bands.count == 0) return;
  encoder.pushGroup("Fit with blurred backdrop: bands");
  SetVisiblePart(
      encoder,
      {double(cover.x), double(cover.y), double(std::max(cover.width, 1)), double(std::max(cover.height, 1)), mirrored},
      target);
  encoder.setPipeline(stretch_);
  encoder.setBytes(gpu::Stage::Fragment, BytesOf(StretchParams{float(plan_.back().width), float(plan_.back().height)}),
                   0);
  encoder.setTexture(gpu::Stage::Fragment, images_.back(), 0);
  encoder.setSampler(gpu::Stage::Fragment, sampler_, 0);
  for (const PixelRect& band : bands.all()) {
    encoder.setScissor(std::uint32_t(band.x), std::uint32_t(band.y), std::uint32_t(band.width),
                       std::uint32_t(band.height));
    encoder.draw(gpu::Prim::TriangleStrip, 0, 4);
  }
  encoder.popGroup();
}

void MetalBackdrop::releaseImages() {
  plan_.clear();
  images_.clear();
  scratch_ = nullptr;
}

void MetalBackdrop::release() {
  std::string error = std::move(lastError_);
  *this = {};
  lastError_ = std::move(error);
}

std::uint64_t MetalBackdrop::allocatedBytes() const {
  std::uint64_t bytes = scratch_ ? scratch_->allocatedBytes() : 0;
  for (const Texture& image : images_) bytes += image->allocatedBytes();
  return bytes;
}

}  // namespace zadaradud::metal
