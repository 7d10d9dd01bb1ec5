// How text layers are drawn: their cards, their materials, and whether they go through a chain of effects.
// Used by the thread that owns the scene. What is asked of a layer that isn't there does nothing.
#pragma once

#include <cstdint>
#include <functional>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <utility>

#include "Runtime/Layers/LayerRestorers.h"
#include "Runtime/Texts/TextEffectGate.h"
#include "Utils/Linalg.h"
#include "Utils/StringMap.h"

namespace zadaradud {

class SceneNode;
class SceneRuntimeContext;
class TextLayer;
struct Image;
struct TextGlyphBuild;
struct TextLayerRenderFrame;
struct TextStyle;
struct TextStyleUniforms;

class TextCards {
 public:
  using MaterialFactory = std::function<std::optional<TextMaterialSet>(
      std::string_view layer, const TextMaterialKey& key, const TextStyleUniforms& style)>;

  explicit TextCards(SceneRuntimeContext& context) : context_(context) {}

  // For a layout that was adopted: the card and all that is as large, then atlases, glyphs and materials.
  void ReshapeTextCard(std::string_view name, const TextLayer& layer, SceneNode* node);
  void PublishTextGlyphs(const TextLayer& layer, const TextGlyphBuild& build, SceneNode* node);

  // Materials for another style are loaded first (false when they can't be), and put in force only together with
  // glyphs of their kind: distance fields and coverage can't be drawn by each other's shaders.
  void SetTextMaterialFactory(MaterialFactory factory) { factory_ = std::move(factory); }
  bool PrepareTextMaterials(std::string_view layer, const TextMaterialKey& key, const TextStyleUniforms& style);
  void CommitTextMaterials(const std::string& layer, bool distanceField);

  void RegisterTextEffectGate(std::string layer, TextEffectGate gate);
  const TextEffectGate* FindTextEffectGate(std::string_view layer) const { return Find(gates_, layer); }
  void RefreshTextEffectGate(const std::string& layer);
  void RefreshTextEffectGates(const SceneImageEffect& effect);  // of all layers that have the effect

  bool TextIsTranslucent(std::string_view layer) const;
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
  void WriteTextBackgroundUniforms(std::string_view layer);
  void TakeBackgroundFill(const std::string& layer, TextEffectGate& gate, std::shared_ptr<SceneMaterial> staged);

  SceneRuntimeContext& context_;
  StringMap<TextEffectGate> gates_;
  MaterialFactory factory_;
};

}  // namespace zadaradud
