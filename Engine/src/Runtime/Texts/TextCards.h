// How text layers are drawn: their cards, their materials, and whether they go through a chain of effects.
//
// Not built yet: what others call already does nothing, and the rest is only declared.
#pragma once

#include <cstdint>
#include <functional>
#include <memory>
#include <optional>
#include <string>
#include <string_view>

#include "Runtime/Layers/LayerRestorers.h"
#include "Utils/Linalg.h"

namespace zadaradud {

class SceneNode;
class SceneRuntimeContext;
struct Image;
struct SceneImageEffect;
struct SceneMaterial;
struct TextEffectGate;
struct TextLayerRenderFrame;
struct TextStyle;
struct TextStyleUniforms;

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

struct TextMaterialSet {
  std::shared_ptr<SceneMaterial> glyphMaterial;
  std::shared_ptr<SceneMaterial> colorGlyphMaterial;
  std::shared_ptr<SceneMaterial> backgroundFillMaterial;  // null without an opaque background
};

class TextCards {
 public:
  using MaterialFactory = std::function<std::optional<TextMaterialSet>(
      std::string_view layer, const TextMaterialKey& key, const TextStyleUniforms& style)>;
  using BackgroundAlphaBinding = std::function<void(std::shared_ptr<SceneMaterial> material, bool attach)>;

  explicit TextCards(SceneRuntimeContext& context) : context_(context) {}

  void SetTextMaterialFactory(MaterialFactory factory);
  bool PrepareTextMaterials(std::string_view layer, const TextMaterialKey& key, const TextStyleUniforms& style);
  void CommitTextMaterials(const std::string& layer, bool distanceField);

  void RegisterTextEffectGate(std::string layer, TextEffectGate gate);
  void RefreshTextEffectGate(const std::string& layer);
  void RefreshTextEffectGates(const SceneImageEffect& effect);  // of all layers that have the effect
  void SetTextBackgroundAlphaBinding(std::string_view layer, BackgroundAlphaBinding binding);

  void EditTextStyleUniforms(std::string_view layer, const std::function<void(TextStyle&)>& edit);
  void SetTextBackgroundColor(std::string_view layer, const Vector3f& colour);
  void SetTextBackgroundBrightness(std::string_view layer, float brightness);

  // For particles that leave a text.
  std::optional<TextLayerRenderFrame> TextEmissionFrame(std::string_view layer) const;
  std::shared_ptr<Image> BuildTextEmissionImage(std::string_view layer, std::uint32_t width, std::uint32_t height);

  // For LayerRegistration.
  void ForgetLayer(std::string_view layer);
  void SaveLayer(std::string_view layer, LayerRestorers& restorers);

 private:
  SceneRuntimeContext& context_;
};

}  // namespace zadaradud
