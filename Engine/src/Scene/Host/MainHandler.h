// The "main" thread of a wallpaper: what is loaded, and what the host hears.
#pragma once

#include <atomic>
#include <cstdint>
#include <functional>
#include <memory>
#include <mutex>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "Audio/SoundManager.h"
#include "Looper/Handler.h"
#include "Looper/Looper.h"
#include "Project/RuntimeScalarValue.h"
#include "Scene/Host/HostCallbacks.h"
#include "Scene/Host/RenderInitInfo.h"
#include "Scene/Host/SceneHostRecords.h"
#include "Scene/Host/SceneLoading.h"
#include "Scene/Host/SurfaceTicket.h"

namespace zadaradud {

class RenderHandler;
class Scene;

// The core of one scene wallpaper. Owns both loopers, the sounds and the render handler; SceneZadaradud owns it.
// Messages and all that they lead to, loading included, run on the "main" thread. Nothing runs before init().
class MainHandler final : public looper::Handler {
 public:
  MainHandler();
  ~MainHandler() override;

  // Any thread.
  bool init();
  bool inited() const { return initialised_; }
  void shutdown();
  void setLogScope(std::uint64_t scope);
  // Waits until the render thread has given the surface away, or taken the new one.
  bool runSurfaceCommand(bool begin, std::shared_ptr<RenderInitInfo> info);
  std::optional<SceneQuality> qualityInForce() const;
  const std::shared_ptr<RenderHandler>& renderHandler() const { return render_; }
  // Keeps a callback for the next start. False while threads run: then it has to come as a message.
  bool setFirstFrameCallback(const HostCallbacks::FirstFrame& callback);

  void onMessageReceived(const std::shared_ptr<looper::Message>& message) override;

  // Reports of the render thread; each becomes a message to this handler.
  void sendCmdLoadScene(std::uint64_t surfaceEpoch);
  void sendFirstFrameOk();
  void sendPointerInputCapability(bool accepts);
  void sendUserShortcut(std::string_view property, std::string_view value);
  void sendAudioRequirement(std::uint64_t generation, bool needed);
  void sendRenderFailure();
  // For the scene's runtime, which may call it on any of its threads, also after this handler is gone.
  std::function<void()> audioRequirementReporter(std::uint64_t generation);
  void setQualityInForce(const Scene& scene);

 private:
  bool applyConfig(const SceneZadaradudConfig& config);
  void loadScene();
  void setPaused(bool paused);
  void reportPointerInput(const looper::Message& message);
  void reportUserShortcut(const looper::Message& message) const;
  void reportAudioRequirement(const looper::Message& message);

  // PropertyCommands.cpp
  void setProperty(const looper::Message& message);
  void setUserOptions(const std::shared_ptr<WeUserOptions>& options);
  void setQuality(const SceneQuality& quality);
  void setSavedChoices(std::string choices);
  void previewProjectProperties(const std::string& json);
  void sendPreview();

  std::atomic<bool> initialised_ = false;
  std::mutex stateMutex_;  // guards the next two; never held while posting or waiting
  bool running_ = false;
  std::vector<std::shared_ptr<SurfaceTicket>> waitingTickets_;

  mutable std::mutex qualityMutex_;
  std::optional<SceneQuality> qualityInForce_;  // of the last scene that was parsed or built

  // The "main" thread's own.
  SceneLoadSettings settings_;
  std::uint64_t loadedEpoch_ = 0;       // the surface that the last load was for
  bool choicesWait_ = false;            // a command to load the scene with them is on its way
  std::optional<PropertyMap> preview_;  // the choices that are shown, or will be, until others are saved
  bool forceShaderRefresh_ = false;
  bool audioResponseEnabled_ = false;
  bool mediaIntegrationEnabled_ = false;
  HostCallbacks callbacks_;
  bool acceptsPointerInput_ = true;
  std::uint64_t audioGeneration_ = 0;
  bool requiresAudio_ = false;

  audio::SoundManager sounds_;
  const std::shared_ptr<looper::Looper> mainLooper_;
  const std::shared_ptr<looper::Looper> renderLooper_;
  const std::shared_ptr<RenderHandler> render_;
};

}  // namespace zadaradud
