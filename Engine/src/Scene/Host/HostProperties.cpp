#include "Scene/Host/HostProperties.h"

#include <algorithm>
#include <cmath>
#include <optional>
#include <string>
#include <string_view>
#include <utility>

#include "Scene/Host/HostMessages.h"
#include "Scene/Host/MainHandler.h"
#include "Scene/Host/RenderHandler.h"

namespace zadaradud {
namespace {

using looper::Message;

template <class T>
std::optional<T> Read(const Message& message, bool (Message::*find)(std::string_view, T*) const) {
  T value{};
  return (message.*find)("value", &value) ? std::optional(std::move(value)) : std::nullopt;
}

template <class T>
std::shared_ptr<T> Object(const Message& message) {
  std::shared_ptr<T> object;
  message.findObject("value", &object);
  return object;
}

template <class Callback>
bool Replace(Callback& callback, const Message& message) {
  const auto given = Object<Callback>(message);
  if (given) callback = *given;
  return given && callback;
}

}  // namespace

void HostProperties::Apply(MainHandler& h, const Message& message) {
  std::string name;
  if (!message.findString("property", &name)) return;

  const auto flag = [&] { return Read(message, &Message::findBool); };
  const auto integer = [&] { return Read(message, &Message::findInt32); };
  const auto number = [&] { return Read(message, &Message::findFloat); };
  const auto text = [&] { return Read(message, &Message::findString); };
  // Hands the value on as it came.
  const auto forward = [&](RenderCommand command) {
    PostCommand(h.render_, command, [&](Message& out) {
      if (const auto value = flag()) out.setBool("value", *value);
      if (const auto value = integer()) out.setInt32("value", *value);
      if (const auto value = number()) out.setFloat("value", *value);
      if (const auto value = text()) out.setString("value", *value);
      if (const auto* value = message.findStoredObject("value")) out.setObject("value", *value);
    });
  };

  if (name == "source") {
    if (auto value = text()) h.settings_.source = std::move(*value), h.loadScene();
  } else if (name == "assets") {
    if (auto value = text()) h.settings_.assetsPath = std::move(*value), h.loadScene();
  } else if (name == "cache_path") {
    if (auto value = text()) h.settings_.cachePath = std::move(*value);
  } else if (name == "fps") {
    if (const auto value = integer(); value && *value > 0)
      h.render_->frameTimer.SetRequiredFps(static_cast<std::uint16_t>(std::min(*value, 65535)));
  } else if (name == "volume") {
    if (const auto value = number(); value && std::isfinite(*value)) h.sounds_.SetVolume(*value);
  } else if (name == "muted") {
    if (const auto value = flag()) h.sounds_.SetMuted(*value);
  } else if (name == "fillmode") {
    if (integer()) forward(RenderCommand::SetCameraFillMode);
  } else if (name == "scalingmode") {
    if (integer()) forward(RenderCommand::SetScalingMode);
  } else if (name == "scalingfactor") {
    if (number()) forward(RenderCommand::SetScalingFactor);
  } else if (name == "framing") {
    if (Object<ZadaradudFraming>(message)) forward(RenderCommand::SetFraming);
  } else if (name == "render_scale") {
    if (number()) forward(RenderCommand::SetRenderScale);
  } else if (name == "horizontal_flip") {
    if (flag()) forward(RenderCommand::SetHorizontalFlip);
  } else if (name == "speed") {
    if (number()) forward(RenderCommand::SetVideoPlaybackRate);
  } else if (name == "we_user_options") {
    if (const auto value = Object<WeUserOptions>(message)) h.setUserOptions(value);
  } else if (name == "scene_quality") {
    if (const auto value = Object<SceneQuality>(message)) h.setQuality(*value);
  } else if (name == "scene_storage") {
    if (const auto value = Object<SceneScriptStorageConfig>(message)) h.settings_.storage = *value;
  } else if (name == "audio_response_enabled") {
    if (const auto value = flag()) {
      h.audioResponseEnabled_ = *value;
      forward(RenderCommand::SetAudioResponseEnabled);
    }
  } else if (name == "media_integration_enabled") {
    if (const auto value = flag()) {
      h.mediaIntegrationEnabled_ = *value;
      forward(RenderCommand::SetMediaIntegrationEnabled);
    }
  } else if (name == "media_event_json") {
    if (text() && h.mediaIntegrationEnabled_) forward(RenderCommand::MediaEventJson);
  } else if (name == "project_property_override_json") {
    if (auto value = text()) h.setSavedChoices(std::move(*value));
  } else if (name == "project_property_reset") {
    if (flag().value_or(false)) h.setSavedChoices("");
  } else if (name == "project_property_preview_json") {
    if (const auto value = text()) h.previewProjectProperties(*value);
  } else if (name == "force_shader_refresh") {
    if (const auto value = flag()) h.forceShaderRefresh_ = *value;
  } else if (name == "first_frame_callback") {
    Replace(h.callbacks_.firstFrame, message);
  } else if (name == "pointer_input_callback") {
    if (Replace(h.callbacks_.pointerInput, message)) h.callbacks_.pointerInput(h.acceptsPointerInput_);
  } else if (name == "user_shortcut_callback") {
    Replace(h.callbacks_.userShortcut, message);
  } else if (name == "audio_requirement_callback") {
    if (Replace(h.callbacks_.audioRequirement, message)) h.callbacks_.audioRequirement(h.requiresAudio_);
  } else if (name == "render_failure_callback") {
    Replace(h.callbacks_.renderFailure, message);
  }
}

}  // namespace zadaradud
