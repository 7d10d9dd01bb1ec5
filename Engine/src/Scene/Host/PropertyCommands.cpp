#include <algorithm>
#include <cmath>
#include <optional>
#include <string>
#include <string_view>
#include <utility>

#include "Project/ProjectProperties.h"
#include "Scene/Host/HostMessages.h"
#include "Scene/Host/MainHandler.h"
#include "Scene/Host/RenderHandler.h"
#include "Scene/Parse/PostProcessing/ColourOptions.h"
#include "Utils/Log.h"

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

// The named settings that the host may change while a wallpaper plays: what each one does. A name that is not known and
// a value of another kind do nothing.
void MainHandler::setProperty(const Message& message) {
  std::string name;
  if (!message.findString("property", &name)) return;

  const auto flag = [&] { return Read(message, &Message::findBool); };
  const auto integer = [&] { return Read(message, &Message::findInt32); };
  const auto number = [&] { return Read(message, &Message::findFloat); };
  const auto text = [&] { return Read(message, &Message::findString); };
  // Hands the value on as it came.
  const auto forward = [&](RenderCommand command) {
    PostCommand(render_, command, [&](Message& out) {
      if (const auto value = flag()) out.setBool("value", *value);
      if (const auto value = integer()) out.setInt32("value", *value);
      if (const auto value = number()) out.setFloat("value", *value);
      if (const auto value = text()) out.setString("value", *value);
      if (const auto* value = message.findStoredObject("value")) out.setObject("value", *value);
    });
  };

  if (name == "source") {
    if (auto value = text()) {
      settings_.source = std::move(*value);
      loadScene();
    }
  } else if (name == "assets") {
    if (auto value = text()) {
      settings_.assetsPath = std::move(*value);
      loadScene();
    }
  } else if (name == "cache_path") {
    if (auto value = text()) settings_.cachePath = std::move(*value);
  } else if (name == "fps") {
    if (const auto value = integer(); value && *value > 0)
      render_->frameTimer.SetRequiredFps(static_cast<std::uint16_t>(std::min(*value, 65535)));
  } else if (name == "volume") {
    if (const auto value = number(); value && std::isfinite(*value)) sounds_.SetVolume(*value);
  } else if (name == "muted") {
    if (const auto value = flag()) sounds_.SetMuted(*value);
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
    if (const auto value = Object<WeUserOptions>(message)) setUserOptions(value);
  } else if (name == "scene_quality") {
    if (const auto value = Object<SceneQuality>(message)) setQuality(*value);
  } else if (name == "scene_storage") {
    if (const auto value = Object<SceneScriptStorageConfig>(message)) settings_.storage = *value;
  } else if (name == "audio_response_enabled") {
    if (const auto value = flag()) {
      audioResponseEnabled_ = *value;
      forward(RenderCommand::SetAudioResponseEnabled);
    }
  } else if (name == "media_integration_enabled") {
    if (const auto value = flag()) {
      mediaIntegrationEnabled_ = *value;
      forward(RenderCommand::SetMediaIntegrationEnabled);
    }
  } else if (name == "media_event_json") {
    if (text() && mediaIntegrationEnabled_) forward(RenderCommand::MediaEventJson);
  } else if (name == "project_property_override_json") {
    if (auto value = text()) setSavedChoices(std::move(*value));
  } else if (name == "project_property_reset") {
    if (flag().value_or(false)) setSavedChoices("");
  } else if (name == "project_property_preview_json") {
    if (const auto value = text()) previewProjectProperties(*value);
  } else if (name == "force_shader_refresh") {
    if (const auto value = flag()) forceShaderRefresh_ = *value;
  } else if (name == "first_frame_callback") {
    Replace(callbacks_.firstFrame, message);
  } else if (name == "pointer_input_callback") {
    if (Replace(callbacks_.pointerInput, message)) callbacks_.pointerInput(acceptsPointerInput_);
  } else if (name == "user_shortcut_callback") {
    Replace(callbacks_.userShortcut, message);
  } else if (name == "audio_requirement_callback") {
    if (Replace(callbacks_.audioRequirement, message)) callbacks_.audioRequirement(requiresAudio_);
  } else if (name == "render_failure_callback") {
    Replace(callbacks_.renderFailure, message);
  }
}

void MainHandler::setUserOptions(const std::shared_ptr<WeUserOptions>& options) {
  const bool sameShape = ColourPassShapeOf(*options) == ColourPassShapeOf(settings_.userOptions);
  settings_.userOptions = *options;
  PostCommand(render_, RenderCommand::SetHorizontalFlip,
              [&](Message& message) { message.setBool("value", options->flipHorizontal); });
  const float rate = options->playbackRate / 100;
  PostCommand(render_, RenderCommand::SetVideoPlaybackRate,
              [rate](Message& message) { message.setFloat("value", std::isfinite(rate) ? std::max(rate, 0.1f) : 1); });
  if (!sameShape && qualityInForce()) loadScene();
  PostCommand(render_, RenderCommand::SetUserOptions, [&](Message& message) { message.setObject("value", options); });
}

void MainHandler::setQuality(const SceneQuality& quality) {
  if (quality == settings_.quality) return;
  settings_.quality = quality;
  if (qualityInForce()) loadScene();
}

void MainHandler::setSavedChoices(std::string choices) {
  if (choices == settings_.savedChoices) return;
  settings_.savedChoices = std::move(choices);
  preview_.reset();
  // A slider that is dragged sends them faster than scenes load: all that wait already come before this command.
  if (!std::exchange(choicesWait_, true)) PostCommand(shared_from_this(), MainCommand::LoadScene);
}

void MainHandler::previewProjectProperties(const std::string& json) {
  PropertyMap choices;
  std::string error;
  if (!ParseFlatProjectPropertyOverrideJson(json, &choices, &error)) {
    ZLOG_ERROR("property preview ignored: %s", error.c_str());
    return;
  }
  preview_ = std::move(choices);
  if (!choicesWait_) sendPreview();
}

// Each scene that is loaded gets it anew. While one preview waits for the render thread, a newer one takes its place.
void MainHandler::sendPreview() {
  if (preview_ && render_->previewProperties(*preview_)) PostCommand(render_, RenderCommand::ApplyProjectProperties);
}

}  // namespace zadaradud
