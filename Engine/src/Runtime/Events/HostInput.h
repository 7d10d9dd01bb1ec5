// What the host tells the scene in each frame: cursor, buttons, screen and language.
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

#include "Scene/SurfaceView.h"
#include "Scripting/ScriptHostContext.h"

namespace zadaradud {

class SceneCamera;
class SceneRuntimeContext;

// How far the canvas reaches beyond the part of the picture that shows; below 0 where the camera shows more than the
// canvas.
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

  void UpdatePresentedMargins();  // from the scene's surface and camera
  const PresentedMargins& presentedMargins() const { return margins_; }
  void ApplyScreenAnchor(std::string_view layer);

  void SetScreenResolution(const Vector2f& resolution);
  void SetLanguage(std::string_view tag);
  const std::string& Language() const { return hostContext_.language; }

  void SetCursorInput(float x, float y);                  // a point of the scene's surface
  void SetCursorWorldPosition(const Vector3f& position);  // a point of the flat canvas
  const ScenePointer& pointer() const { return pointer_; }
  bool CursorInPicture() const;  // and not over a bar beside it
  // What lies under the cursor for one of the scene's cameras. All flat ones share the canvas, but for the one that
  // shows what covers the screen.
  std::optional<LineOfSight> CursorLine(const SceneCamera* camera) const;
  void SetCursorEnter(bool inside);
  void SetCursorButton(int button, bool down);
  void SetCursorButtons(std::uint32_t down, std::uint32_t pressed, std::uint32_t released);
  void SetEventButton(int button) { hostContext_.eventButton = button; }  // of the event that scripts get next

 private:
  void PutCursor(const ScenePointer& pointer);

  SceneRuntimeContext& context_;
  ScriptHostContext hostContext_;
  PresentedMargins margins_;
  ScenePointer pointer_;
  bool resizePending_ = false;
  bool languageChanged_ = false;
};

}  // namespace zadaradud
