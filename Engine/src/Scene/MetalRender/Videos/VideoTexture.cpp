#include "Scene/MetalRender/Videos/VideoTexture.h"

#include <algorithm>

#include "Media/Error.h"

namespace zadaradud::metal {
namespace {

using media::Fail;

bool Ensure(gpu::Device& device, gpu::Ref<gpu::Texture>& texture, const gpu::TextureDesc& desc) {
  if (!texture || texture->desc() != desc) texture = device.makeTexture(desc);
  return texture != nullptr;
}

bool UploadPlane(gpu::Device& device, const ::media::PixelBuffer& buffer, std::size_t index, gpu::Format format,
                 gpu::Ref<gpu::Texture>& texture) {
  if (index >= buffer.planes.size()) return false;
  const ::media::PixelPlane& plane = buffer.planes[index];
  if (!Ensure(device, texture, {.format = format, .width = plane.width, .height = plane.height})) return false;
  texture->write({.width = plane.width, .height = plane.height}, 0, plane.bytes.data(), plane.rowBytes, 0);
  return true;
}

VideoImportPath PathOf(PixelKind kind, VideoConsumerDemand demand) {
  using enum VideoImportPath;
  if (kind != PixelKind::Nv12) return kind == PixelKind::Bgra ? Bgra : TenBit;
  return !demand.converted ? Planes : demand.planes ? Mixed : Converted;
}

}  // namespace

std::string VideoTextureCalled(const std::string& name) { return "video texture \"" + name + "\""; }

std::string DescribePixelFormat(std::uint32_t code) {
  std::string text;
  for (; code >> 24 != 0; code <<= 8) text += static_cast<char>(code >> 24);
  return text;
}

bool VideoTexture::Fits(const gpu::Device& device, const video::VideoTextureFrame& picture, const std::string& name,
                        std::string& error) {
  const std::uint32_t side = std::max({picture.width, picture.height, picture.displayWidth(), picture.displayHeight()});
  return side <= device.maxTextureSide() ||
         Fail(&error, VideoTextureCalled(name) + " has a side of " + std::to_string(side) +
                          " pixels, and this device holds " + std::to_string(device.maxTextureSide()));
}

bool VideoTexture::import(Frame& frame, const video::VideoTextureFrame& picture, VideoConsumerDemand demand,
                          const std::string& name, std::string& error) {
  current_ = false;
  const auto kind = PixelKindOf(picture.pixelFormat);
  if (!kind) {
    return Fail(&error, VideoTextureCalled(name) + " changed to the unsupported pixel format " +
                            DescribePixelFormat(picture.pixelFormat));
  }
  if (!picture.pixelBuffer->surfaceBacked)
    return Fail(&error, VideoTextureCalled(name) + " produced a frame that is not IOSurface-backed");
  if (!Fits(frame.device, picture, name, error)) return false;
  if (picture.serial != serial_ && !upload(frame.device, picture, *kind)) {
    constexpr const char* kWhat[] = {"BGRA frame", "NV12 planes", "10-bit planes"};
    return Fail(&error, std::string("failed to import the ") + kWhat[static_cast<int>(*kind)] + " of " +
                            VideoTextureCalled(name));
  }

  const VideoImportPath path = PathOf(*kind, demand);
  if (path == VideoImportPath::Planes) {
    shown_ = destination_ = nullptr;
  } else if (path == VideoImportPath::Bgra && !picture.needsDisplayTransform()) {
    shown_ = planes_.luma;
  } else if (!convert(frame, demand, name, error)) {
    return false;
  }
  path_ = path;
  demand_ = demand;
  return current_ = true;
}

bool VideoTexture::upload(gpu::Device& device, const video::VideoTextureFrame& picture, PixelKind kind) {
  using enum gpu::Format;
  const ::media::PixelBuffer& buffer = *picture.pixelBuffer;
  const bool tenBit = kind == PixelKind::TenBit;
  if (kind == PixelKind::Bgra) {
    if (!UploadPlane(device, buffer, 0, BGRA8, planes_.luma)) return false;
  } else {
    if (!UploadPlane(device, buffer, 0, tenBit ? R16 : R8, planes_.luma) ||
        !UploadPlane(device, buffer, 1, tenBit ? RG16 : RG8, planes_.chroma))
      return false;
    const video::YuvColorDescription colour = video::VideoFrameColorDescription(picture);
    if (tenBit) video::ReportTenBitColor(colour);
    planes_.yuvParams = video::MakeYuvColorParams(colour);
    hdrParams_ = video::MakeHdrConversionParams(colour);
  }
  kind_ = kind;
  planes_.display = picture.display;
  size_ = {picture.displayWidth(), picture.displayHeight()};
  serial_ = picture.serial;
  return true;
}

bool VideoTexture::convert(Frame& frame, VideoConsumerDemand demand, const std::string& name, std::string& error) {
  // Of the eight-bit formats, only this one can be written by a compute pass on every device.
  const gpu::TextureDesc desc{.format = gpu::Format::RGBA8,
                              .width = size_[0],
                              .height = size_[1],
                              .usage = gpu::Read | gpu::Write,
                              .storage = gpu::Storage::Private};
  if (!Ensure(frame.device, destination_, desc))
    return Fail(&error, "no memory for the converted picture of " + VideoTextureCalled(name));
  const PixelKind kind = demand.thrown && kind_ == PixelKind::Nv12 ? PixelKind::ThrownNv12 : kind_;
  if (!frame.conversion.convert(frame.commands, frame.encoder, kind, planes_, hdrParams_, destination_, error))
    return false;
  shown_ = destination_;
  ++frame.conversions;
  return true;
}

}  // namespace zadaradud::metal
