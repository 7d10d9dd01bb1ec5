// The scene's text layers. A thread of its own lays texts out and draws their glyphs; the render thread queues a copy
// of what changed, and takes finished layouts over once per frame.
//
// Not built yet: what others call already does nothing, and the rest is only declared.
#pragma once

#include <functional>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <utility>

#include "Runtime/Layers/LayerRestorers.h"
#include "Utils/Linalg.h"

namespace zadaradud {

class DynamicValue;
class OwnTextWrite;
class SceneRuntimeContext;
class TextLayer;
struct TextLayerLayout;
struct TextLayerState;

class TextLayers {
 public:
  explicit TextLayers(SceneRuntimeContext& context) : context_(context) {}

  void RegisterTextLayer(std::string name, TextLayerState state);  // measures it first
  void RegisterTextLayer(std::string name, TextLayerState state, const TextLayerLayout& layout);
  TextLayer* FindTextLayer(std::string_view name);                       // null for none
  std::optional<Vector2f> TextLayerCentre(std::string_view name) const;  // of its card, from the layer's origin
  void RegisterTextValue(std::string name, std::unique_ptr<DynamicValue> value, bool writeNow);
  void ApplyTextValueBindings();
  bool HasScriptedText() const;
  bool SetNodeText(std::string_view name, std::string text);
  std::string NodeText(std::string_view name) const;

  void PumpTextLayerCache();
  bool TextLayoutInFlight() const;
  bool TextLayerIsBeingPrepared(std::string_view name) const;
  void WaitForTextLayout();
  // Called by the worker after each layout. An empty one removes it.
  void SetContentWakeHandler(std::function<void()> handler);
  void StopTextWorker();

  // For LayerRegistration.
  void ForgetLayer(std::string_view layer);
  void SaveLayer(std::string_view layer, LayerRestorers& restorers);

 private:
  friend class OwnTextWrite;

  SceneRuntimeContext& context_;
  OwnTextWrite* ownTextWriteTop_ = nullptr;  // the innermost one
};

// Stands around a call of the script that computes a layer's text. What the script assigns to that text meanwhile is
// noted here, so that the result of the call doesn't undo it. Guards nest.
class OwnTextWrite {
 public:
  OwnTextWrite(SceneRuntimeContext& context, const DynamicValue& value);
  ~OwnTextWrite();
  OwnTextWrite(const OwnTextWrite&) = delete;
  OwnTextWrite& operator=(const OwnTextWrite&) = delete;

  const std::optional<std::string>& writtenText() const { return writtenText_; }
  // Called with every text that a script assigns, and the live value of the text that it was assigned to.
  void NoteWrite(const DynamicValue& written, std::string text) {
    if (&written == &value_) writtenText_ = std::move(text);
  }

 private:
  SceneRuntimeContext& context_;
  const DynamicValue& value_;
  OwnTextWrite* outer_ = nullptr;
  std::optional<std::string> writtenText_;
};

}  // namespace zadaradud
