// Which way a text layer takes to the screen, and with which materials: straight into the scene, or through its chain
// of effects while one of them shows. The layer's builder fills it, and TextCards keeps it.
#pragma once

#include <array>
#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "Scene/Text/TextAtlasImages.h"

namespace zadaradud {

class SceneImageEffectLayer;
class SceneNode;
struct SceneImageEffect;
struct TextLayerState;

// What tells one set of text materials from another.
struct TextMaterialKey {
  bool distanceField = false;
  bool outline = false;
  bool blur = false;
  bool dropShadow = false;
  bool depthTest = false;
  bool opaqueBackground = false;

  friend bool operator==(const TextMaterialKey&, const TextMaterialKey&) = default;
};

TextMaterialKey TextMaterialKeyOf(const TextLayerState& state, bool depthTestAllowed);

struct TextMaterialSet {
  std::shared_ptr<SceneMaterial> glyphMaterial;
  std::shared_ptr<SceneMaterial> colorGlyphMaterial;
  std::shared_ptr<SceneMaterial> backgroundFillMaterial;  // null without an opaque background
};

struct TextEffectGate {
  bool paddingInUse = false;    // even while no effect shows
  bool forceComposite = false;  // through the chain, whatever its effects do
  bool linked = false;          // particles rise from it, so it is kept up to date while hidden
  bool alwaysPadded = false;
  bool depthTestAllowed = false;
  bool additiveGlyphs = false;  // when drawn directly

  TextMaterialKey currentKey;
  TextMaterialKey stagedKey;
  std::optional<TextMaterialSet> stagedMaterials;  // wait for glyphs of their kind

  std::vector<std::shared_ptr<SceneImageEffect>> effects;  // the author's
  SceneImageEffectLayer* effectLayer = nullptr;            // null without effects
  SceneNode* textNode = nullptr;
  std::string compositeCamera;
  std::string directCamera;

  std::shared_ptr<SceneMaterial> backgroundCompositeMaterial;  // what the chain begins with, under the glyphs
  std::shared_ptr<SceneMaterial> backgroundFillMaterial;       // null until the layer has a background
  std::array<std::shared_ptr<SceneMaterial>, 2> glyphMaterials;
  PublishedAtlases publishedAtlases;

  bool AnyEffectVisible() const;
};

// Sets camera, card and blending for one of the two ways.
void ApplyTextDrawMode(const TextEffectGate& gate, bool composite);

// Gives the background's colour to the materials of both ways. Its brightness counts only in high dynamic range.
void PaintTextBackground(const TextEffectGate& gate, const TextLayerState& state, bool hdr);

}  // namespace zadaradud
