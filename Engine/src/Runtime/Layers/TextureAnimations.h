// The sprite sheets of layers, as scripts play them. The commands wait in the node until it is drawn next.
#pragma once

#include <cstddef>
#include <optional>
#include <string>
#include <string_view>

namespace zadaradud {

class SceneRuntimeContext;

struct TextureAnimationInfo {
  std::string texture;
  std::size_t frameCount = 0;
  double duration = 0;  // seconds
  double fps = 0;
};

class TextureAnimations {
 public:
  explicit TextureAnimations(SceneRuntimeContext& context) : context_(context) {}

  std::optional<TextureAnimationInfo> NodeTextureAnimation(std::string_view name) const;
  double NodeTextureAnimationFrame(std::string_view name) const;
  bool SetNodeTextureFrame(std::string_view name, double frame);
  bool PlayNodeTextureAnimation(std::string_view name);
  bool PauseNodeTextureAnimation(std::string_view name);
  bool StopNodeTextureAnimation(std::string_view name);
  bool JoinNodeTextureAnimation(std::string_view name);  // back to the scene's clock
  bool NodeTextureAnimationPlaying(std::string_view name) const;
  double NodeTextureAnimationRate(std::string_view name) const;
  bool SetNodeTextureAnimationRate(std::string_view name, double rate);

 private:
  SceneRuntimeContext& context_;
};

}  // namespace zadaradud
