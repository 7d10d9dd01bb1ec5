// What the textures of a material are, by name, and what the scene must know of them.
#pragma once

#include <string>
#include <string_view>

#include "Scene/Image.h"
#include "Utils/Linalg.h"

namespace zadaradud {

class Scene;
struct LayerObjectIndex;
struct ParseContext;

// The document's objects, which textures may name; empty when there is no document.
const LayerObjectIndex& LayerIndexOfThisBuild();

// What a texture slot is bound to. A layer's picture ("_rt_link_7") is neither a file nor a target yet.
struct ClassifiedTexture {
  std::string name;     // empty: the slot stays unbound
  bool isFile = false;  // or a picture that is published while the scene runs
  bool isRenderTarget = false;
};

// What cannot be found is logged. `shader` is the material's, and `blendModeCombo` whether its own combos have
// "BLENDMODE".
ClassifiedTexture ClassifyTexture(ParseContext& ctx, const std::string& name, std::string_view shader,
                                  bool blendModeCombo);

// Read once per build; the reference lives as long as the context.
const ImageHeader& TextureHeaderOf(ParseContext& ctx, const std::string& name);

// Tells the scene how a texture file is sampled and played, unless it knows already.
void RegisterFileTexture(ParseContext& ctx, const std::string& name, const ImageHeader& header);

struct TextureGeometry {
  Vector2f size;  // as stored, with the padding around the picture
  Vector2f pictureSize;
  Vector2f scale{1, 1};  // the picture's share of the stored size
};

TextureGeometry TextureGeometryOf(const ImageHeader& header);

// Makes the target of the planar reflection unless the scene has it.
void EnsureSceneReflectionTarget(Scene& scene, int width, int height);

}  // namespace zadaradud
