// The videos that layers of a scene show, as textures. It opens them when a graph is compiled, keeps them in step with
// the scene's clocks, and takes the pictures that are due into each frame. On the render thread alone.
#pragma once

#include <array>
#include <cstdint>
#include <functional>
#include <map>
#include <memory>
#include <optional>
#include <span>
#include <string>
#include <string_view>

#include "Scene/MetalRender/GpuContext.h"
#include "Scene/MetalRender/Videos/VideoPath.h"

namespace zadaradud {
class RendererCounters;
class Scene;
struct Image;
namespace video {
class VideoTextureSource;
}
}  // namespace zadaradud

namespace zadaradud::metal {

struct VideoTexturePlanes;

class MetalVideoTextures {
 public:
  using Demands = std::map<std::string, VideoConsumerDemand, std::less<>>;
  using SourceFactory =
      std::function<std::shared_ptr<video::VideoTextureSource>(std::shared_ptr<const Image>, std::string* error)>;

  MetalVideoTextures();
  explicit MetalVideoTextures(SourceFactory makeSource);  // for tests
  ~MetalVideoTextures();

  // Another device closes every video.
  void configure(const gpu::Ref<gpu::Device>& device);
  // Opens these videos and waits for their first pictures. A name that is no clip is passed over.
  bool prepare(Scene& scene, std::span<const std::string> names, std::string& error);

  // Around a new graph of the same scene: what is held and then prepared again plays on without being opened.
  void hold();
  void closeHeld();
  void release();  // closes what is not held

  void setPaused(bool paused);
  void setRate(float rate);
  void setCounters(RendererCounters* counters);
  void setDemand(Demands demands);  // a video that is not named is converted
  // One that nothing reads in the frames to come stands still and costs nothing. It then goes on where its clock is.
  void setRead(std::string_view name, bool read);

  // Takes the pictures that are due into the frame.
  bool beginFrame(Scene& scene, gpu::CommandBuffer& commands, std::string& error);
  bool frameChanged() const;  // the last beginFrame took a new picture: its commands must run
  void undoFrame();           // they did not

  bool owns(std::string_view name) const;
  bool empty() const;
  bool advancesOnItsOwn() const;

  // All of these say "none" until a frame has begun.
  gpu::Ref<gpu::Texture> texture(std::string_view name) const;
  const VideoTexturePlanes* planes(std::string_view name) const;  // valid until the next beginFrame
  std::optional<std::array<std::uint32_t, 2>> frameSize(std::string_view name) const;
  std::uint64_t importSerial(std::string_view name) const;  // another one with each of its pictures
  VideoImportPath path(std::string_view name) const;
  VideoImportPath path() const;  // of all together

 private:
  struct State;
  const std::unique_ptr<State> state_;
};

}  // namespace zadaradud::metal
