#pragma once

#include <cstdint>
#include <functional>
#include <memory>
#include <optional>

#include "Runtime/Texts/TextLayerRenderFrame.h"

namespace zadaradud {

class Scene;
class SceneNode;
struct Image;
struct ParticleLayerImageSource;

using TextFrameOf = std::function<std::optional<TextLayerRenderFrame>()>;
using TextImageOf = std::function<std::shared_ptr<Image>(std::uint32_t width, std::uint32_t height)>;

// Lets particles rise from a text. Its picture is drawn whenever the emitters take new samples, and dropped after.
// The scene outlives the source.
std::shared_ptr<ParticleLayerImageSource> MakeParticleTextImageSource(const Scene& scene, std::weak_ptr<SceneNode> node,
                                                                      TextFrameOf frameOf, TextImageOf imageOf);

}  // namespace zadaradud
