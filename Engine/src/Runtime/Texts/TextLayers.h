// The scene's text layers. A thread of its own lays texts out and draws their glyphs; the render thread queues a copy
// of what changed, and takes finished layouts over once per frame.
#pragma once

#include <cstdint>
#include <functional>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "Runtime/Layers/LayerRestorers.h"
#include "Runtime/Texts/TextWorker.h"
#include "Scene/Text/BuildTextGlyphs.h"
#include "Scene/Text/TextLayer.h"
#include "Utils/Linalg.h"
#include "Utils/StringMap.h"

namespace zadaradud {

class DynamicValue;
class OwnTextWrite;
class SceneRuntimeContext;

class TextLayers {
 public:
  explicit TextLayers(SceneRuntimeContext& context, TextWorker::GlyphBuilder build = BuildTextGlyphs)
      : context_(context), worker_(std::move(build)) {}

  void RegisterTextLayer(std::string name, TextLayerState state);  // measures it first
  void RegisterTextLayer(std::string name, TextLayerState state, const TextLayerLayout& layout);
  TextLayer* FindTextLayer(std::string_view name);                       // null for none
  std::optional<Vector2f> TextLayerCentre(std::string_view name) const;  // of its card, from the layer's origin

  // The layer's text follows the value from its next change on, or with writeNow at once.
  void RegisterTextValue(std::string name, std::unique_ptr<DynamicValue> value, bool writeNow);
  void ApplyTextValueBindings();
  bool HasScriptedText() const;
  bool SetNodeText(std::string_view name, std::string text);  // shows some frames later; false for no such layer
  std::string NodeText(std::string_view name) const;

  // Once per frame: shows what is finished, and queues what changed. Hidden texts are laid out as well, for scripts
  // that measure them and for the moment when they are shown.
  void PumpTextLayerCache();
  // Whether a text that is seen has changed.
  bool TextLayoutInFlight() const;
  // Until all that was queued is built; the next pump shows it.
  void WaitForTextLayout();
  // Called by the worker after each layout. An empty one removes it.
  void SetContentWakeHandler(std::function<void()> handler);
  void StopTextWorker();

  // For LayerRegistration.
  void ForgetLayer(std::string_view layer);
  void SaveLayer(std::string_view layer, LayerRestorers& restorers);

 private:
  friend class OwnTextWrite;

  struct Record {
    TextLayer layer;
    std::uint64_t queuedRevision = 0;
    std::optional<TextGlyphBuild> newGlyphs;  // wait until the layer is seen
    bool cardMoved = false;                   // since it was
    bool seen = true;                         // at the last pump
  };
  struct TextValueBinding {
    std::string layer;
    DynamicValue* value;  // of the context's values
    std::uint64_t seenVersion;
  };

  bool TextIsSeen(std::string_view name) const;  // or its picture is used
  void TakeFinishedTextLayout(FinishedTextLayout finished);
  void ShowNewGlyphs(std::string_view name, Record& record, bool wasSeen);
  void QueueTextJob(const std::string& name, Record& record);

  SceneRuntimeContext& context_;
  StringMap<Record> textLayers_;
  std::vector<TextValueBinding> textValueBindings_;  // one per layer at most
  OwnTextWrite* ownTextWriteTop_ = nullptr;          // the innermost one
  TextWorker worker_;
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
