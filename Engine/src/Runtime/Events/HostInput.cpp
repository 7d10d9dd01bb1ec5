#include "Runtime/Events/HostInput.h"

#include <algorithm>
#include <cctype>
#include <cmath>
#include <utility>

#include "Runtime/Events/CursorEvents.h"
#include "Runtime/Layers/NodeRegistry.h"
#include "Runtime/SceneRuntimeContext.h"
#include "Runtime/Texts/TextScreenAnchor.h"
#include "Scene/DrawnPlace.h"
#include "Scene/Scene.h"
#include "Scene/SceneCamera.h"
#include "Scene/SceneNode.h"

namespace zadaradud {

namespace {

float ToUnit(float value) { return std::isfinite(value) ? std::clamp(value, 0.0f, 1.0f) : 0.0f; }

// What the camera of the canvas shows of it, from the upper left corner; all of it without a camera.
struct CanvasView {
  Vector2d corner, size;
};
CanvasView ViewOfCanvas(const SceneCamera* camera, const Vector2d& canvas) {
  if (!camera) return {{0, canvas.y()}, canvas};
  const SceneCamera::Projection& projection = camera->projection;
  const double zoom = std::isfinite(projection.zoom) && projection.zoom > 0 ? projection.zoom : 1;
  const Vector3d centre = camera->GetPosition();
  const Vector2d size{projection.width / zoom, projection.height / zoom};
  return {{centre.x() - size.x() / 2, centre.y() + size.y() / 2}, size};
}

// The line straight through a point of the canvas.
LineOfSight StraightThrough(const Vector2d& point) {
  constexpr double kFar = 1e6;
  return {{point.x(), point.y(), kFar}, {0, 0, -2 * kFar}};
}

void KeepToScreen(LayerRecord& layer, const PresentedMargins& margins) {
  const Vector2f offset = TextScreenAnchorOffset(layer.alignment.screenAnchor, margins);
  const bool anchored = layer.alignment.screenAnchor != TextScreenAnchor::None;
  layer.node->KeepToScreen(anchored ? std::optional(Vector3f{offset.x(), offset.y(), 0}) : std::nullopt);
}

}  // namespace

// Until the host says more, the surface shows exactly the canvas, with the cursor in its middle.
HostInput::HostInput(SceneRuntimeContext& context, std::int32_t canvasWidth, std::int32_t canvasHeight)
    : context_(context) {
  const Vector2f canvas{static_cast<float>(std::max(canvasWidth, 0)), static_cast<float>(std::max(canvasHeight, 0))};
  hostContext_.canvasSize = canvas;
  hostContext_.screenResolution = canvas;
  pointer_.inScene = hostContext_.cursorWorldPosition = {canvas.x() / 2, canvas.y() / 2, 0};
  pointer_.line = StraightThrough({canvas.x() / 2, canvas.y() / 2});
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

void HostInput::UpdatePresentedMargins() {
  const Scene* const scene = context_.scene;
  const Vector2d canvas = hostContext_.canvasSize.Cast<double>();
  PresentedMargins margins;
  if (scene && canvas.x() > 0 && canvas.y() > 0 && !scene->usesPerspectiveCamera) {
    const auto [corner, size] = ViewOfCanvas(scene->FindCamera("global"), canvas);
    const Vector2d from = scene->surface.ShownFrom(), to = scene->surface.ShownTo();
    margins = {.left = static_cast<float>(corner.x() + from.x() * size.x()),
               .top = static_cast<float>(canvas.y() - corner.y() + from.y() * size.y()),
               .right = static_cast<float>(canvas.x() - corner.x() - to.x() * size.x()),
               .bottom = static_cast<float>(corner.y() - to.y() * size.y())};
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
  if (!linalg::AllFinite(resolution) || resolution.x() <= 0 || resolution.y() <= 0) return;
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
  hostContext_.cursorPosition = {ToUnit(x), ToUnit(y)};
  const Scene* const scene = context_.scene;
  const Vector2d share = (scene ? scene->surface : SurfaceView{}).InPicture(hostContext_.cursorPosition);
  const Vector2d canvas = hostContext_.canvasSize.Cast<double>();
  ScenePointer pointer{.inPicture = {2 * share.x() - 1, 1 - 2 * share.y()},
                       .line = StraightThrough({share.x() * canvas.x(), (1 - share.y()) * canvas.y()})};
  if (const SceneCamera* const camera = scene ? scene->FindCamera("global") : nullptr)
    pointer.line = LookThrough(*camera, pointer.inPicture).value_or(pointer.line);
  if (const auto onCanvas = MeetPlane(pointer.line, Matrix4d::Identity()))
    pointer.inScene = {static_cast<float>(onCanvas->x()), static_cast<float>(onCanvas->y()), 0};

  if (scene && scene->usesPerspectiveCamera && scene->mainCamera) {
    const Vector2d& at = pointer.inPicture;
    if (const auto point = UnprojectNdcAtDepth(*scene->mainCamera, at.x(), at.y(), DistanceLookedAt(*scene)))
      pointer.inScene = point->Cast<float>();
  }
  PutCursor(pointer);
}

void HostInput::SetCursorWorldPosition(const Vector3f& position) {
  const Vector2d point{position.x(), position.y()}, canvas = hostContext_.canvasSize.Cast<double>();
  PutCursor({.inPicture = {2 * point.x() / canvas.x() - 1, 2 * point.y() / canvas.y() - 1},
             .line = StraightThrough(point),
             .inScene = position});
}

void HostInput::PutCursor(const ScenePointer& pointer) {
  pointer_ = pointer;
  hostContext_.cursorWorldPosition = pointer.inScene;
  if (context_.scene) context_.scene->pointer = pointer;
  context_.cursor->ForgetCursorBlocker();
}

bool HostInput::CursorInPicture() const {
  return std::abs(pointer_.inPicture.x()) <= 1 && std::abs(pointer_.inPicture.y()) <= 1;
}

std::optional<LineOfSight> HostInput::CursorLine(const SceneCamera* camera) const {
  const bool showsCanvas =
      !camera || (!camera->projection.perspective && camera != context_.scene->FindCamera(kScreenCamera));
  return showsCanvas ? pointer_.line : LookThrough(*camera, pointer_.inPicture);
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

}  // namespace zadaradud
