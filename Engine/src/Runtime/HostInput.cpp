#include "Runtime/HostInput.h"

#include <algorithm>

namespace zadaradud {

// Until the host says more, the surface shows exactly the canvas, with the cursor in its middle.
HostInput::HostInput(SceneRuntimeContext& context, std::int32_t canvasWidth, std::int32_t canvasHeight)
    : context_(context) {
  const Vector2f canvas{static_cast<float>(std::max(canvasWidth, 0)), static_cast<float>(std::max(canvasHeight, 0))};
  hostContext_.canvasSize = canvas;
  hostContext_.screenResolution = canvas;
  hostContext_.cursorWorldPosition = {canvas.x() / 2, canvas.y() / 2, 0};
  viewport_.presentedSize = canvas;
  viewport_.viewSize = canvas;
}

}  // namespace zadaradud
