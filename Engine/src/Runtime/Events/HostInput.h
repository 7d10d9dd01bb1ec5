// What the host tells the scene in each frame: cursor, buttons, screen and language.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>

#include "Scripting/ScriptHostContext.h"
#include "Utils/Linalg.h"

namespace zadaradud {

class SceneRuntimeContext;

// How the surface and the camera's view lie over the scene, in scene units with y upwards.
struct CursorViewport {
  Vector2f presentedOrigin;
  Vector2f presentedSize;
  Vector2f viewOrigin;
  Vector2f viewSize;
};

// How far the canvas reaches beyond the surface on each side; below 0 where the surface shows more.
struct PresentedMargins {
  float left = 0, top = 0, right = 0, bottom = 0;

  friend bool operator==(const PresentedMargins&, const PresentedMargins&) = default;
};

class HostInput {
 public:
  HostInput(SceneRuntimeContext& context, std::int32_t canvasWidth, std::int32_t canvasHeight);

  const ScriptHostContext& hostContext() const { return hostContext_; }
  void AdvanceTime(double step);  // seconds
  void BeginFrame();              // forgets which buttons went down or up

  // Whether scripts must be told, once per change.
  bool TakeResize();
  bool TakeLanguageChange();

  void SetCursorViewport(const CursorViewport& viewport);
  const CursorViewport& cursorViewport() const { return viewport_; }
  void UpdatePresentedMargins();
  const PresentedMargins& presentedMargins() const { return margins_; }
  void ApplyScreenAnchor(std::string_view layer);

  void SetScreenResolution(const Vector2f& resolution);
  void SetLanguage(std::string_view tag);
  const std::string& Language() const { return hostContext_.language; }

  void SetCursorInput(float x, float y);  // in the unit square, from the top
  void SetCursorWorldPosition(const Vector3f& position);
  const Vector3f& cursorScenePosition() const { return cursorScenePosition_; }
  Vector3f ScriptCursorWorldPosition() const;
  void SetCursorEnter(bool inside);
  void SetCursorButton(int button, bool down);
  void SetCursorButtons(std::uint32_t down, std::uint32_t pressed, std::uint32_t released);
  void SetEventButton(int button) { hostContext_.eventButton = button; }  // of the event that scripts get next

 private:
  SceneRuntimeContext& context_;
  ScriptHostContext hostContext_;
  CursorViewport viewport_;
  PresentedMargins margins_;
  Vector3f cursorScenePosition_;  // on the canvas, also where scripts see a point in the depth of the scene
  bool resizePending_ = false;
  bool languageChanged_ = false;
};

// From -1 to 1 over the camera's view.
Vector2d CursorWorldToNdc(const CursorViewport& viewport, const Vector3f& point);

}  // namespace zadaradud
