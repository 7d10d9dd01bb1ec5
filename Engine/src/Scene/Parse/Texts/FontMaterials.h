// The materials that texts are drawn with. Loaded on the thread that builds the scene, or restyles one of its texts.
#pragma once

#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "Runtime/Texts/TextEffectGate.h"
#include "Scene/Parse/Materials/LoadMaterial.h"
#include "Scene/Text/TextStyle.h"

namespace zadaradud {

struct TextMaterial {
  std::shared_ptr<SceneMaterial> material;  // null when it could not be loaded
  LoadedMaterial loaded;
};

struct FontMaterials {
  TextMaterial glyphs, colorGlyphs, background;

  bool hasGlyphs() const { return glyphs.material && colorGlyphs.material; }
};

// "/assets/materials/fonts/<name>.json" with these textures. The style may be null.
TextMaterial LoadFontMaterial(ParseContext& ctx, const std::string& name, const TextStyleUniforms* style,
                              std::vector<std::string> textures);

// Those that the key asks for, up to the first that fails. The layer's atlases have been published.
FontMaterials LoadFontMaterials(ParseContext& ctx, std::string_view layer, const TextMaterialKey& key,
                                const TextStyleUniforms& style);

// Begins the picture that a text's effects work on: with its background, or transparent in the colours of what lies
// behind it, so that a blur brings no dark fringe.
TextMaterial LoadSeedMaterial(ParseContext& ctx);

}  // namespace zadaradud
