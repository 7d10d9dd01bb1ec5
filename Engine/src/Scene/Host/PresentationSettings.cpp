#include <algorithm>
#include <cmath>

#include "Runtime/Events/AudioResponse.h"
#include "Runtime/Events/MediaEvents.h"
#include "Runtime/SceneRuntimeContext.h"
#include "Scene/Host/RenderHandler.h"
#include "Scene/MetalRender/Surface/DisplayRefreshPeriod.h"
#include "Scene/Scene.h"

namespace zadaradud {

void RenderHandler::setPresentation(RenderCommand command, const looper::Message& message) {
  std::int32_t integer = 0;
  float number = 0;
  bool flag = false;
  const bool hasInteger = message.findInt32("value", &integer);
  const bool hasNumber = message.findFloat("value", &number);
  const bool hasFlag = message.findBool("value", &flag);

  switch (command) {
    case RenderCommand::SetCameraFillMode:
      if (!hasInteger || integer < 0 || integer > 2) break;
      presentation_.fillMode = static_cast<FillMode>(integer);
      if (scene_ && renderer_) renderer_->UpdateCameraFillMode(*scene_, *presentation_.fillMode);
      break;
    case RenderCommand::SetScalingMode: {
      const auto mode = hasInteger ? ZadaradudScalingModeFromValue(integer) : std::nullopt;
      if (!mode) break;
      presentation_.scalingMode = *mode;
      if (renderer_ && renderer_->SetZadaradudScalingMode(*mode) && renderer_->inited()) rebuildRenderGraph();
      break;
    }
    case RenderCommand::SetScalingFactor:
      if (!hasNumber) break;
      presentation_.scalingFactor = number;
      if (renderer_) renderer_->SetZadaradudScalingFactor(number);
      break;
    case RenderCommand::SetFraming: {
      std::shared_ptr<ZadaradudFraming> framing;
      if (!message.findObject("value", &framing) || !framing) break;
      presentation_.framing = {FramingOrMiddle(framing->panX), FramingOrMiddle(framing->panY)};
      if (rendererReady()) renderer_->SetZadaradudFraming(presentation_.framing);
      break;
    }
    case RenderCommand::SetRenderScale:
      if (!hasNumber || !std::isfinite(number) || number <= 0) break;
      presentation_.renderScale = std::clamp(number, 0.25f, 1.0f);
      if (!scene_) break;
      if (graph_ && !framesStopped_ && rendererReady()) {
        if (!renderer_->ApplyRenderScale(*scene_, *graph_, presentation_.renderScale, CurrentSceneResolution()))
          rebuildRenderGraph();
      } else {
        scene_->renderScale = presentation_.renderScale;
        scene_->resolution = CurrentSceneResolution();
      }
      break;
    case RenderCommand::SetHorizontalFlip:
      if (!hasFlag) break;
      presentation_.horizontalFlip = flag;
      if (rendererReady()) renderer_->SetZadaradudHorizontalFlip(flag);
      break;
    case RenderCommand::SetAudioResponseEnabled:
      if (hasFlag && scene_ && scene_->runtime) scene_->runtime->audio->SetAudioResponseEnabled(flag);
      break;
    case RenderCommand::SetMediaIntegrationEnabled:
      if (!hasFlag) break;
      media_.setEnabled(flag);
      if (scene_ && scene_->runtime) scene_->runtime->media->SetMediaIntegrationEnabled(flag);
      break;
    case RenderCommand::SetVideoPlaybackRate:
      if (!hasNumber || !std::isfinite(number)) break;
      presentation_.playbackRate = number;
      if (renderer_) renderer_->SetVideoPlaybackRate(number);
      refreshFrameDemand();
      break;
    case RenderCommand::SetUserOptions: {
      std::shared_ptr<WeUserOptions> options;
      if (!message.findObject("value", &options) || !options) break;
      presentation_.options = *options;
      applyUserOptions(true);
      break;
    }
    case RenderCommand::SetDisplayId: {
      if (!hasInteger) break;
      const auto display = static_cast<std::uint32_t>(integer);
      if (surface_) surface_->displayId = display;
      if (renderer_) renderer_->SetDisplayId(display);
      frameTimer.SetDisplayRefreshPeriod(metal::DisplayRefreshPeriod(display));
      break;
    }
    default:
      break;
  }
}

}  // namespace zadaradud
