// A text layer while the scene runs: what it should show, the layout that it shows, and the revisions that tell whether
// the two agree. Used by the thread that owns the scene.
//
// Setters ignore what is invalid or unchanged. A change that needs new glyphs raises the revision and lays nothing out:
// the text worker does that from a copy of the state, and its result comes back through ApplyPreparedLayout.
#pragma once

#include <cstdint>
#include <string>

#include "Scene/Text/TextLayerLayout.h"
#include "Scene/Text/TextLayerState.h"

namespace zadaradud {

class TextLayer {
 public:
  TextLayer(TextLayerState state, const TextLayerLayout& layout);
  explicit TextLayer(const TextLayerState& state);  // measures it, and waits for the text worker to do so

  const TextLayerState& state() const { return state_; }
  const TextLayerLayout& layout() const { return layout_; }
  TextLayerRenderBounds renderBounds() const { return TextLayerRenderBoundsForLayout(layout_); }

  void SetText(std::string text);
  void SetPointSize(float pointSize);
  void SetFont(TextFont font);
  void SetAlignment(std::string horizontal, std::string vertical);
  void SetPaddingApplies(bool applies);
  void SetPadding(const Vector2f& padding);
  void SetSpacing(const Vector2f& spacing);
  void SetLimits(const TextLimits& limits);
  void SetTranslucent(bool on);
  // These need new glyphs only when the layer goes over to distance fields, or back.
  void SetDistanceField(bool on);
  void SetStyle(const TextStyle& style);

  // These never do.
  void SetStyleUniformValues(TextStyle style);  // all but its three switches
  void SetBackground(bool opaque, const Vector3f& color, float brightness);
  void SetDepthTest(bool on) { state_.depthTest = on; }
  void SetAnchor(std::string word) { state_.anchor = std::move(word); }

  // Refuses what is no newer than the layout shown, or of a revision that the layer never had.
  bool ApplyPreparedLayout(std::uint64_t preparedRevision, const TextLayerLayout& layout);
  void ClearDirty();
  void RequestLayout();
  void MarkCacheDirty();
  void Relayout();  // measures here and now

 private:
  void EnsureCacheIdentity();
  template <class Field>
  void Change(Field& field, Field value);
  template <class Field>
  void ChangeLook(Field& field, const Field& value);

  TextLayerState state_;
  TextLayerLayout layout_;
  std::uint64_t appliedRevision_ = 0;
};

}  // namespace zadaradud
