#include "Scene/Text/TextLayer.h"

#include <cmath>
#include <functional>
#include <tuple>
#include <utility>

#include "Platform/Dispatch/Numbers.h"
#include "Scene/Text/MeasureText.h"

namespace zadaradud {
namespace {

std::string IdentityKey(const TextLayerState& s) {
  const auto number = [](float value) { return dispatch::writeFixed(value, 6); };
  const auto pair = [&](const Vector2f& v) { return number(v.x()) + "," + number(v.y()); };
  const auto letter = [](bool on, char c) { return on ? c : '-'; };

  std::string fit = number(s.fontFit.sizeScale);
  if (const auto& m = s.fontFit.metrics)
    fit += ":" + std::to_string(m->unitsPerEm) + "/" + std::to_string(m->ascender) + "/" +
           std::to_string(m->descender) + "/" + std::to_string(m->lineGap);
  const std::string switches{letter(s.limitWidth, 'w'),       letter(s.limitRows, 'r'),
                             letter(s.limitUseEllipsis, 'e'), letter(s.blockAlign, 'b'),
                             letter(s.style.outline, 'o'),    letter(s.style.blur, 'u'),
                             letter(s.style.dropShadow, 's'), letter(s.distanceField, 'm')};
  std::string key;
  for (const std::string& item : {s.layerName, s.text, s.font, s.fontSource, s.fontFamily, s.fontPath, s.fontFaceName,
                                  fit, number(s.pointSize), number(s.maxWidth), std::to_string(s.maxRows), switches,
                                  pair(s.appliedPadding), pair(s.padding), pair(s.spacing)})
    key.append(item).push_back('\x1f');
  return key;
}

// All but the bytes, which a file that is read again has anew.
auto Naming(const TextFont& f) {
  return std::tie(f.font, f.fontSource, f.fontFamily, f.fontPath, f.fontFaceName, f.fontFit);
}

}  // namespace

TextLayer::TextLayer(TextLayerState state, const TextLayerLayout& layout) : state_(std::move(state)), layout_(layout) {
  if (state_.fontFamily.empty()) state_.fontFamily = state_.font;
  if (state_.fontSource.empty()) state_.fontSource = "system";
  EnsureCacheIdentity();
  state_.dirty = false;
  MarkCacheDirty();
}

TextLayer::TextLayer(const TextLayerState& state) : TextLayer(state, {}) { Relayout(); }

template <class Field>
void TextLayer::Change(Field& field, Field value) {
  if (field == value) return;
  field = std::move(value);
  RequestLayout();
}

template <class Field>
void TextLayer::ChangeLook(Field& field, const Field& value) {
  const auto kindOfGlyphs = [this] { return std::pair(TextUsesDistanceField(state_), TextShowsOverlaps(state_)); };
  const auto before = kindOfGlyphs();
  field = value;
  if (kindOfGlyphs() != before) RequestLayout();
}

void TextLayer::SetText(std::string text) { Change(state_.text, std::move(text)); }

void TextLayer::SetPointSize(float pointSize) {
  if (std::isfinite(pointSize) && pointSize > 0) Change(state_.pointSize, pointSize);
}

void TextLayer::SetFont(TextFont font) {
  if (Naming(font) == Naming(state_)) return;
  static_cast<TextFont&>(state_) = std::move(font);
  RequestLayout();
}

void TextLayer::SetAlignment(std::string horizontal, std::string vertical) {
  if (horizontal == state_.horizontalAlign && vertical == state_.verticalAlign) return;
  state_.horizontalAlign = std::move(horizontal);
  state_.verticalAlign = std::move(vertical);
  RequestLayout();
}

void TextLayer::SetPaddingApplies(bool applies) {
  if (applies == state_.paddingApplies) return;
  state_.paddingApplies = applies;
  state_.appliedPadding = applies ? state_.padding : Vector2f{};
  RequestLayout();
}

void TextLayer::SetPadding(const Vector2f& padding) {
  if (!linalg::AllFinite(padding) || padding == state_.padding) return;
  state_.padding = padding;
  if (!state_.paddingApplies) return;
  state_.appliedPadding = padding;
  RequestLayout();
}

void TextLayer::SetSpacing(const Vector2f& spacing) {
  if (linalg::AllFinite(spacing)) Change(state_.spacing, spacing);
}

void TextLayer::SetLimits(const TextLimits& limits) {
  if (std::isfinite(limits.maxWidth)) Change<TextLimits>(state_, limits);
}

void TextLayer::SetTranslucent(bool on) { Change(state_.translucent, on); }

void TextLayer::SetDistanceField(bool on) { ChangeLook(state_.distanceField, on); }

void TextLayer::SetStyle(const TextStyle& style) { ChangeLook(state_.style, style); }

void TextLayer::SetStyleUniformValues(TextStyle style) {
  style.outline = state_.style.outline;
  style.blur = state_.style.blur;
  style.dropShadow = state_.style.dropShadow;
  state_.style = style;
}

void TextLayer::SetBackground(bool opaque, const Vector3f& color, float brightness) {
  state_.opaqueBackground = opaque;
  state_.backgroundColor = color;
  state_.backgroundBrightness = brightness;
}

bool TextLayer::ApplyPreparedLayout(std::uint64_t preparedRevision, const TextLayerLayout& layout) {
  if (preparedRevision <= appliedRevision_ || preparedRevision > state_.revision) return false;
  appliedRevision_ = preparedRevision;
  layout_ = layout;
  state_.layoutPending = preparedRevision != state_.revision;
  return true;
}

void TextLayer::ClearDirty() { state_.dirty = state_.glyphsDirty = false; }

void TextLayer::RequestLayout() {
  state_.dirty = state_.layoutPending = true;
  MarkCacheDirty();
}

void TextLayer::MarkCacheDirty() {
  state_.glyphsDirty = true;
  ++state_.revision;
}

void TextLayer::Relayout() {
  layout_ = MeasureTextLayerLayout(state_);
  state_.layoutPending = false;
}

void TextLayer::EnsureCacheIdentity() {
  if (state_.cacheIdentity.empty())
    state_.cacheIdentity = "textcache:" + std::to_string(std::hash<std::string>()(IdentityKey(state_)));
}

}  // namespace zadaradud
