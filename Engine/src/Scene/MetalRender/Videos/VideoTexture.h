// The picture of one video that is on show, in GPU memory.
//
// Its textures are written in place, picture after picture: command buffers run in order, so frames on their way still
// see the one before.
#pragma once

#include <array>
#include <cstdint>
#include <memory>
#include <string>

#include "Scene/MetalRender/Videos/VideoConversion.h"
#include "Scene/MetalRender/Videos/VideoPath.h"

namespace zadaradud::metal {

// For a person: the name of a video texture, and the characters of a pixel format.
std::string VideoTextureCalled(const std::string& name);
std::string DescribePixelFormat(std::uint32_t code);

class VideoTexture {
 public:
  // What the imports of one frame share.
  struct Frame {
    gpu::Device& device;
    VideoConversion& conversion;
    gpu::CommandBuffer& commands;
    std::unique_ptr<gpu::ComputeEncoder> encoder;
    std::uint64_t conversions = 0;
  };

  // False, with a text for a person, for a picture whose sides the device cannot hold.
  static bool Fits(const gpu::Device& device, const video::VideoTextureFrame& picture, const std::string& name,
                   std::string& error);

  bool shows(const video::VideoTextureFrame& picture, VideoConsumerDemand demand) const {
    return current_ && picture.serial == serial_ && (kind_ != PixelKind::Nv12 || demand == demand_);
  }
  // Uploads the picture unless that is done, and converts it unless all its readers take the planes.
  bool import(Frame& frame, const video::VideoTextureFrame& picture, VideoConsumerDemand demand,
              const std::string& name, std::string& error);
  // What the last import encoded never ran.
  void invalidate() { current_ = false; }

  VideoImportPath path() const { return path_; }
  std::array<std::uint32_t, 2> size() const { return size_; }  // as displayed
  // None for a picture that is only read as planes.
  const gpu::Ref<gpu::Texture>& texture() const { return shown_; }
  // Null unless the picture has two planes of eight bits.
  const VideoTexturePlanes* planes() const { return kind_ == PixelKind::Nv12 ? &planes_ : nullptr; }

 private:
  bool upload(gpu::Device& device, const video::VideoTextureFrame& picture, PixelKind kind);
  bool convert(Frame& frame, VideoConsumerDemand demand, const std::string& name, std::string& error);

  PixelKind kind_ = PixelKind::Bgra;
  VideoTexturePlanes planes_;
  video::HdrConversionParams hdrParams_;
  std::uint64_t serial_ = 0;  // of the picture in the planes
  gpu::Ref<gpu::Texture> destination_, shown_;
  std::array<std::uint32_t, 2> size_{};
  VideoConsumerDemand demand_;
  VideoImportPath path_ = VideoImportPath::None;
  bool current_ = false;
};

}  // namespace zadaradud::metal
