#pragma once

#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

#include "Platform/Gpu/Types.h"
#include "Scene/RenderGraph/DrawPass.h"
#include "Scene/SceneMaterial.h"
#include "Utils/Linalg.h"

namespace zadaradud::metal {

enum class MetalPassKind : std::uint8_t {
  Unknown = 0,
  Draw = 1,
  Copy = 2,
  Clear = 3,
  Virtual = 4,
};

// One pass that the renderer runs, with all that is decided before a frame. The list is made from the render graph at
// each compilation, and everything about passes is indexed by a pass's place in it. The planners after that change a
// few fields: load action, sample count, `enabled`, `generateMipmaps` and `keepsSharedDepth`.
struct ScenePassDescription {
  MetalPassKind kind = MetalPassKind::Unknown;
  std::string name;  // for GPU labels
  SceneNode* owner = nullptr;
  bool reflectionCamera = false;
  bool conditional = false;  // runs only in some orders of the layers, which decide `enabled`
  bool enabled = true;
  bool writesSceneDepth = false;  // its depth is what volumetric lights read
  bool readsVolumetricsDepth = false;
  bool keepsSharedDepth = false;  // has its target's depth attached without testing it

  std::string target;
  std::int32_t targetWidth = 0, targetHeight = 0;
  gpu::Load loadAction = gpu::Load::DontCare;
  Vector4f clearColor;
  bool clearToSceneColor = false;  // `clearColor` follows the scene's

  // Of a copy.
  std::string source;
  std::int32_t sourceWidth = 0, sourceHeight = 0;

  bool generateMipmaps = false;  // of the target, after the pass

  // Of a draw, from here on.
  SceneNode* node = nullptr;               // its mesh is drawn
  SceneNode* layerNode = nullptr;          // its visibility counts
  const SceneNode* composition = nullptr;  // above that layer, whose picture gets the draw
  std::uint32_t materialIndex = 0;
  std::size_t submeshIndex = 0;
  std::string camera;  // "" is the node's own
  BlendMode blendMode = BlendMode::None;
  AlphaBlendRule alphaBlendRule = AlphaBlendRule::Blend;
  std::uint32_t sampleCount = 1;
  bool singleSampleOnly = false;
  bool beginsEffect = false;  // the first draw of an effect into that target
  bool writesAlpha = true;
  bool depthTest = false;
  bool depthWrite = false;
  gpu::Compare depthCompare = gpu::Compare::LessEqual;
  bool depthOnly = false;  // no colour attachment
  float depthSlopeScale = 0;
  float depthBiasClamp = 0;
  float clearDepth = 0;
  rg::DrawPass::Viewport viewport;
  gpu::Cull cullMode = gpu::Cull::None;

  // One entry per texture slot.
  std::vector<std::string> textures;     // "" where nothing is bound
  std::vector<std::string> coverImages;  // runtime images that are shown in place of the texture; may be empty
  std::vector<bool> aliasSlots;          // the material names an alias there; may be empty
  bool hardPixels = false;               // the first slot's picture is not smoothed
  std::uint32_t lightCookieSlots = 0;    // a bit for each slot that takes the scene's light cookie
};

}  // namespace zadaradud::metal
