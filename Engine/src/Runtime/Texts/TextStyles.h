// Texts in the hands of scripts: their styles by the words of the scene format, and new text layers.
// Every value goes as text: numbers with a point, vectors with blanks, switches as "0" or "1".
#pragma once

#include <cstdint>
#include <functional>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <utility>

namespace zadaradud {

class SceneNode;
class SceneRuntimeContext;
struct TextLayerLayout;
struct TextLayerState;

inline std::string CreatedTextLayerName(std::int32_t id) { return "__we_text_" + std::to_string(id); }

class TextStyles {
 public:
  using FontResolver = std::function<void(TextLayerState& state, std::string_view font)>;
  using LayerFactory = std::function<std::shared_ptr<SceneNode>(std::string_view json, std::int32_t id)>;

  explicit TextStyles(SceneRuntimeContext& context) : context_(context) {}

  void SetTextFontResolver(FontResolver resolver) { fontResolver_ = std::move(resolver); }
  void SetTextLayerFactory(LayerFactory factory) { layerFactory_ = std::move(factory); }

  // Nothing, or false, for an unknown layer or member; a value that can't be used changes nothing.
  std::optional<std::string> NodeTextStyle(std::string_view layer, std::string_view member) const;
  bool SetNodeTextStyle(std::string_view layer, std::string_view member, std::string_view value);

  std::optional<TextLayerState> NodeTextState(std::string_view layer) const;
  std::optional<TextLayerLayout> NodeTextLayout(std::string_view layer) const;
  bool NodeTextDirty(std::string_view layer) const;
  bool ClearNodeTextDirty(std::string_view layer);

  // The new layer's name; empty when it can't be made.
  std::string CreateTextLayer(std::string_view json, std::string_view creator);

 private:
  SceneRuntimeContext& context_;
  FontResolver fontResolver_;
  LayerFactory layerFactory_;
  std::int32_t createdTextLayerCount_ = 0x40000000;  // their ids begin far from those of any document
};

}  // namespace zadaradud
