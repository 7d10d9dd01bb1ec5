#include "Scene/MetalRender/Videos/VideoConversion.h"

#include <span>

#include "Media/Error.h"
#include "Platform/Media/PixelBufferPool.h"
#include "VideoBgra.comp.h"
#include "VideoNv12.comp.h"
#include "VideoTenBit.comp.h"
#include "VideoThrownNv12.comp.h"

namespace zadaradud::metal {
namespace {

struct Kernel {
  const char* name;
  std::span<const std::uint32_t> words;
};

const Kernel kKernels[] = {
    {"bgra_transform", VideoBgra_comp},
    {"nv12_to_bgra", VideoNv12_comp},
    {"p010_to_bgra", VideoTenBit_comp},
    {"thrown_nv12_to_bgra", VideoThrownNv12_comp},
};

struct VideoTransform {
  std::array<float, 4> matrix;
  std::array<float, 2> offset, padding;
};

template <class Record>
gpu::Bytes BytesOf(const Record& record) {
  return std::as_bytes(std::span(&record, 1));
}

}  // namespace

std::optional<PixelKind> PixelKindOf(std::uint32_t pixelFormat) {
  if (pixelFormat == ::media::kBgra) return PixelKind::Bgra;
  if (pixelFormat == ::media::k420VideoRange || pixelFormat == ::media::k420FullRange) return PixelKind::Nv12;
  return ::media::isTenBit(pixelFormat) ? std::optional(PixelKind::TenBit) : std::nullopt;
}

bool VideoConversion::ensurePipeline(PixelKind kind, std::string& error) {
  auto& pipeline = pipelines_[static_cast<int>(kind)];
  if (pipeline) return true;
  std::string reason;
  const auto fail = [&](const char* ofEightBits, const char* ofTenBits) {
    const std::string what = kind == PixelKind::TenBit ? ofTenBits : ofEightBits;
    return media::Fail(&error, reason.empty() ? what : what + ": " + reason);
  };

  const auto& [name, words] = kKernels[static_cast<int>(kind)];
  const auto library =
      device_->makeLibrary({name, {{name, gpu::Stage::Compute, {words.begin(), words.end()}}}}, reason);
  if (!library)
    return fail("failed to compile the NV12 video conversion library", "failed to compile the 10-bit video conversion");
  if (!bilinear_) bilinear_ = device_->makeSampler({});
  if (bilinear_) pipeline = device_->makePipeline(library->function(name), reason);
  return pipeline ||
         fail("failed to create a video conversion pipeline", "failed to create the 10-bit video conversion pipeline");
}

bool VideoConversion::convert(gpu::CommandBuffer& commands, std::unique_ptr<gpu::ComputeEncoder>& encoder,
                              PixelKind kind, const VideoTexturePlanes& planes, const video::HdrConversionParams& hdr,
                              const gpu::Ref<gpu::Texture>& destination, std::string& error) {
  if (!ensurePipeline(kind, error)) return false;
  if (!encoder) {
    encoder = commands.compute();
    if (!encoder) return media::Fail(&error, "failed to create a video conversion command encoder");
    encoder->setLabel("tev video texture conversion");
  }
  encoder->setPipeline(pipelines_[static_cast<int>(kind)]);
  encoder->setTexture(planes.luma, 0);
  encoder->setTexture(planes.chroma, 1);
  encoder->setTexture(destination, 2);
  encoder->setSampler(bilinear_, 0);
  encoder->setBytes(BytesOf(planes.yuvParams), 0);
  encoder->setBytes(BytesOf(VideoTransform{planes.display.matrix, planes.display.offset, {}}), 1);
  if (kind == PixelKind::TenBit) encoder->setBytes(BytesOf(hdr), 2);
  encoder->dispatchThreads(destination->desc().width, destination->desc().height, 16, 16);
  return true;
}

}  // namespace zadaradud::metal
