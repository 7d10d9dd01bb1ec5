#include "Runtime/Events/HostInput.h"

#include <algorithm>
#include <cctype>
#include <cmath>
#include <initializer_list>
#include <utility>

#include "Runtime/Events/CursorEvents.h"
#include "Runtime/Layers/NodeRegistry.h"
#include "Runtime/SceneRuntimeContext.h"
#include "Runtime/Texts/TextScreenAnchor.h"
#include "Scene/Scene.h"
#include "Scene/SceneCamera.h"
#include "Scene/SceneNode.h"

namespace zadaradud {

namespace {

bool AllFinite(std::initializer_list<Vector2f> vectors) {
  return std::ranges::all_of(vectors, [](const Vector2f& v) { return std::isfinite(v.x()) && std::isfinite(v.y()); });
}

float ToUnit(float value) { return std::isfinite(value) ? std::clamp(value, 0.0f, 1.0f) : 0.0f; }

void KeepToScreen(LayerRecord& layer, const PresentedMargins& margins) {
  const Vector2f offset = TextScreenAnchorOffset(layer.alignment.screenAnchor, margins);
  layer.alignment.screenAnchorOffset = offset;
  layer.node->drawOffset = {offset.x(), offset.y(), 0};
}

}  // namespace

// Until the host says more, the surface shows exactly the canvas, with the cursor in its middle.
HostInput::HostInput(SceneRuntimeContext& context, std::int32_t canvasWidth, std::int32_t canvasHeight)
    : context_(context) {
  const Vector2f canvas{static_cast<float>(std::max(canvasWidth, 0)), static_cast<float>(std::max(canvasHeight, 0))};
  hostContext_.canvasSize = canvas;
  hostContext_.screenResolution = canvas;
  viewport_.presentedSize = canvas;
  viewport_.viewSize = canvas;
  cursorScenePosition_ = {canvas.x() / 2, canvas.y() / 2, 0};
  hostContext_.cursorWorldPosition = cursorScenePosition_;
}

void HostInput::AdvanceTime(double step) {
  hostContext_.frameTime = step;
  hostContext_.runTime += step;
}

void HostInput::BeginFrame() {
  hostContext_.buttonsPressed = 0;
  hostContext_.buttonsReleased = 0;
}

bool HostInput::TakeResize() { return std::exchange(resizePending_, false); }
bool HostInput::TakeLanguageChange() { return std::exchange(languageChanged_, false); }

void HostInput::SetCursorViewport(const CursorViewport& viewport) {
  if (!AllFinite({viewport.presentedOrigin, viewport.presentedSize, viewport.viewOrigin, viewport.viewSize}) ||
      viewport.presentedSize.x() == 0 || viewport.presentedSize.y() == 0)
    return;
  viewport_ = viewport;
  UpdatePresentedMargins();
}

void HostInput::UpdatePresentedMargins() {
  const Vector2f& canvas = hostContext_.canvasSize;
  const Vector2f &origin = viewport_.presentedOrigin, &size = viewport_.presentedSize;
  PresentedMargins margins;
  if (canvas.x() > 0 && canvas.y() > 0 && !(context_.scene && context_.scene->usesPerspectiveCamera)) {
    margins = {.left = origin.x(),
               .top = canvas.y() - (origin.y() + size.y()),
               .right = canvas.x() - (origin.x() + size.x()),
               .bottom = origin.y()};
  }
  if (margins == margins_) return;
  margins_ = margins;
  for (auto& [name, layer] : context_.nodes->layers())
    if (layer.node && layer.alignment.screenAnchor != TextScreenAnchor{}) KeepToScreen(layer, margins_);
}

void HostInput::ApplyScreenAnchor(std::string_view layer) {
  LayerRecord* record = context_.nodes->FindLayer(layer);
  if (record && record->node) KeepToScreen(*record, margins_);
}

void HostInput::SetScreenResolution(const Vector2f& resolution) {
  if (!AllFinite({resolution}) || resolution.x() <= 0 || resolution.y() <= 0) return;
  const Vector2f& before = hostContext_.screenResolution;
  if (std::abs(resolution.x() - before.x()) > 0.5f || std::abs(resolution.y() - before.y()) > 0.5f)
    resizePending_ = true;
  hostContext_.screenResolution = resolution;
}

void HostInput::SetLanguage(std::string_view tag) {
  std::string language(tag.empty() ? std::string_view("en-us") : tag);
  for (char& c : language) c = c == '_' ? '-' : static_cast<char>(std::tolower(static_cast<unsigned char>(c)));
  if (language == hostContext_.language) return;
  hostContext_.language = std::move(language);
  languageChanged_ = true;
}

void HostInput::SetCursorInput(float x, float y) {
  const Vector2f cursor{ToUnit(x), ToUnit(y)};
  hostContext_.cursorPosition = cursor;
  cursorScenePosition_ = {viewport_.presentedOrigin.x() + viewport_.presentedSize.x() * cursor.x(),
                          viewport_.presentedOrigin.y() + viewport_.presentedSize.y() * (1 - cursor.y()), 0};
  const Vector3f world = hostContext_.cursorWorldPosition = ScriptCursorWorldPosition();
  context_.cursor->ForgetCursorBlocker();
  if (context_.scene) context_.scene->cursorInScene = Vector2f{world.x(), world.y()};
}

void HostInput::SetCursorWorldPosition(const Vector3f& position) {
  cursorScenePosition_ = position;
  hostContext_.cursorWorldPosition = position;
  context_.cursor->ForgetCursorBlocker();
}

Vector3f HostInput::ScriptCursorWorldPosition() const {
  const Scene* const scene = context_.scene;
  if (!scene || !scene->usesPerspectiveCamera || !scene->mainCamera || !scene->mainCamera->projection.perspective)
    return cursorScenePosition_;
  const Vector2d ndc = CursorWorldToNdc(viewport_, cursorScenePosition_);
  // As far away as what the scene's camera was made to look at, which the camera of its layers was told.
  const SceneCamera* const layers = scene->FindCamera("global_perspective_layer");
  const double depth = layers ? layers->projection.viewDistanceBias : 0;
  const auto point = UnprojectNdcAtDepth(*scene->mainCamera, ndc.x(), ndc.y(), depth);
  if (!point) return cursorScenePosition_;
  return {static_cast<float>(point->x()), static_cast<float>(point->y()), static_cast<float>(point->z())};
}

void HostInput::SetCursorEnter(bool inside) { hostContext_.inWindow = inside; }

void HostInput::SetCursorButton(int button, bool down) {
  if (button < 0 || button > 31) return;
  const std::uint32_t bit = std::uint32_t{1} << button;
  if (((hostContext_.buttonsDown & bit) != 0) == down) return;
  hostContext_.buttonsDown ^= bit;
  (down ? hostContext_.buttonsPressed : hostContext_.buttonsReleased) |= bit;
}

void HostInput::SetCursorButtons(std::uint32_t down, std::uint32_t pressed, std::uint32_t released) {
  hostContext_.buttonsDown = down;
  hostContext_.buttonsPressed = pressed;
  hostContext_.buttonsReleased = released;
}

Vector2d CursorWorldToNdc(const CursorViewport& viewport, const Vector3f& point) {
  const Vector2f &origin = viewport.viewOrigin, &size = viewport.viewSize;
  if (size.x() == 0 || size.y() == 0) return {};
  return {2 * (static_cast<double>(point.x()) - origin.x()) / size.x() - 1,
          2 * (static_cast<double>(point.y()) - origin.y()) / size.y() - 1};
}

}  // namespace zadaradud
