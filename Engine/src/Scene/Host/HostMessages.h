// The commands that the two threads of a wallpaper send each other, each a message with its number under "cmd".
#pragma once

#include <cstdint>
#include <functional>
#include <memory>

#include "Looper/Message.h"

namespace zadaradud {

// To the "main" thread, which decides what is loaded and calls the host.
enum class MainCommand : std::int32_t {
  LoadScene = 0,
  ApplyConfig = 1,
  SetProperty = 2,
  Stop = 3,
  FirstFrame = 4,
  PointerInputChanged = 5,
  UserShortcut = 6,
  AudioRequirementChanged = 7,
  RenderFailed = 8,
};

// To the "render" thread, which owns the scene and the renderer.
enum class RenderCommand : std::int32_t {
  InitSurface = 0,
  SetScene = 1,
  SetCameraFillMode = 2,
  SetScalingMode = 3,
  SetScalingFactor = 4,
  SetFraming = 5,
  SetRenderScale = 6,
  SetHorizontalFlip = 7,
  SetAudioResponseEnabled = 8,
  SetMediaIntegrationEnabled = 9,
  MediaEventJson = 10,
  SystemMediaArtwork = 11,
  ApplyProjectProperties = 12,
  SetVideoPlaybackRate = 13,
  SetUserOptions = 14,
  Stop = 15,
  Frame = 16,
  RefreshDisplayOutput = 17,
  SetDisplayId = 18,
  BeginSurfaceReconfigure = 19,
  FinishSurfaceReconfigure = 20,
  PosterRequest = 21,
};

// A command without fields may be posted again and again, on any thread; it does not keep the handler alive.
template <class Command>
std::shared_ptr<looper::Message> MakeCommand(const std::shared_ptr<looper::Handler>& handler, Command command) {
  auto message = looper::Message::create(0, handler);
  message->setInt32("cmd", static_cast<std::int32_t>(command));
  return message;
}

// 0 when the message is on its way; otherwise the handler belongs to no running looper.
template <class Command>
int PostCommand(const std::shared_ptr<looper::Handler>& handler, Command command,
                const std::function<void(looper::Message&)>& fill = {}) {
  const auto message = MakeCommand(handler, command);
  if (fill) fill(*message);
  return message->post();
}

}  // namespace zadaradud
