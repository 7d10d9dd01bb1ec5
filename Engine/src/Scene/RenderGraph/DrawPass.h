#pragma once

#include <cstdint>
#include <map>
#include <optional>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "Scene/RenderGraph/Pass.h"
#include "Scene/SpriteAnimation.h"

namespace zadaradud {

enum class BlendMode : std::int32_t;
enum class CullMode : std::int32_t;

// What a draw does to its target's alpha.
enum class AlphaBlendRule : std::uint8_t {
  Blend = 0,       // blended like the colours
  Accumulate = 1,  // a translucent draw adds its whole alpha: a layer's picture that is blended once more later
  Maximum = 2,     // the greater one stays: draws within a group of layers
  Weigh = 3,       // so do the colours: parts of a picture that is divided by its alpha once it is whole
};

}  // namespace zadaradud

namespace zadaradud::rg {

// Draws one submesh of one node with its material.
struct DrawPass final : Pass {
  enum class DepthCompare : std::uint8_t { LessOrEqual = 0, GreaterOrEqual = 1, Greater = 2 };
  struct DepthState {
    bool test = false;
    bool write = false;
    DepthCompare compare = DepthCompare::LessOrEqual;
  };
  struct DepthBias {
    float slopeScale = 0;
    float clamp = 0;
  };
  struct Viewport {  // as shares of the target's size
    float x = 0, y = 0, width = 1, height = 1;
  };

  struct Desc : Origin {
    SceneNode* node = nullptr;               // its mesh is drawn
    SceneNode* layerNode = nullptr;          // stands in for `node` when visibility is asked for; null means `node`
    const SceneNode* composition = nullptr;  // above that layer, whose picture gets the draw; null for any other target
    std::vector<std::string> textures;       // one name per texture slot of the material, "" where nothing is bound
    std::string target;
    std::string camera;  // "" is the node's own
    std::size_t submesh = 0;
    std::uint32_t material = 0;

    // What becomes of the target's old content. Known once the passes are in order: see topologicalOrder.
    bool beginsEffect = false;  // the first draw of an effect into that target
    bool clearsTarget = false;
    bool loadsTarget = false;
    std::uint32_t sampleCount = 1;
    bool singleSample = false;  // whatever the target's sample count

    bool writesAlpha = true;
    AlphaBlendRule alphaBlendRule = AlphaBlendRule::Blend;
    Viewport viewport;

    // A draw that renders depth alone. It clears by its own two fields and ignores those of the colour target.
    bool depthOnly = false;
    bool clearsDepth = false;
    float clearDepth = 0;
    DepthBias depthBias;

    // In place of the material's.
    std::optional<DepthState> depthOverride;
    std::optional<CullMode> cullOverride;
    std::optional<BlendMode> blendOverride;

    std::map<std::size_t, SpriteAnimation> spriteAnimations;  // by texture slot
  };

  explicit DrawPass(Desc d) : desc(std::move(d)) {}

  // Binds another texture once a link to a layer is resolved. A slot that the draw lacks is ignored.
  void setDescTex(std::size_t slot, std::string_view name) {
    if (slot < desc.textures.size()) desc.textures[slot] = name;
  }

  Desc desc;
};

// The sample counts that a target can have; anything else means one sample.
constexpr std::uint32_t NormalizeSampleCount(std::uint32_t count) {
  const bool powerOfTwo = (count & (count - 1)) == 0;
  return powerOfTwo && count >= 2 && count <= 64 ? count : 1;
}

}  // namespace zadaradud::rg
