#include "Scene/Host/MainHandler.h"

#include <algorithm>
#include <utility>

#include "Runtime/Events/AudioResponse.h"
#include "Runtime/Events/MediaEvents.h"
#include "Runtime/SceneRuntimeContext.h"
#include "Scene/Host/HostMessages.h"
#include "Scene/Host/RenderHandler.h"
#include "Scene/Scene.h"
#include "Utils/Log.h"

namespace zadaradud {

using looper::Message;

MainHandler::MainHandler()
    : mainLooper_(std::make_shared<looper::Looper>()),
      renderLooper_(std::make_shared<looper::Looper>()),
      render_(std::make_shared<RenderHandler>(*this)) {
  sounds_.Play();
}

MainHandler::~MainHandler() = default;

bool MainHandler::init() {
  if (initialised_) return true;
  mainLooper_->setName("main");
  renderLooper_->setName("render");
  const auto self = shared_from_this();
  if (mainLooper_->registerHandler(self) == 0) return false;
  if (renderLooper_->registerHandler(render_) == 0) {
    mainLooper_->unregisterHandler(id());
    return false;
  }
  // One message serves all frames, so that posting it allocates nothing.
  render_->frameTimer.SetCallback([frame = MakeCommand(render_, RenderCommand::Frame)] { frame->post(); });
  render_->frameTimer.SetRequiredFps(30);
  if (mainLooper_->start() != 0 || renderLooper_->start() != 0) {
    mainLooper_->stop();
    renderLooper_->stop();
    mainLooper_->unregisterHandler(id());
    renderLooper_->unregisterHandler(render_->id());
    return false;
  }
  const std::lock_guard lock(stateMutex_);
  running_ = initialised_ = true;
  return true;
}

void MainHandler::shutdown() {
  {
    const std::lock_guard lock(stateMutex_);
    if (!initialised_) return;
    running_ = initialised_ = false;
  }
  renderLooper_->stop();
  render_->frameTimer.Stop();
  render_->destroyRenderer();
  mainLooper_->stop();
  mainLooper_->unregisterHandler(id());
  renderLooper_->unregisterHandler(render_->id());
  // The commands for what still waits are lost.
  render_->forgetWaiting();
  choicesWait_ = false;
  preview_.reset();
  sounds_.Pause();
  sounds_.UnMountAll();

  std::vector<std::shared_ptr<SurfaceTicket>> tickets;
  {
    const std::lock_guard lock(stateMutex_);
    tickets = waitingTickets_;
  }
  for (const auto& ticket : tickets) ticket->complete(false);
}

void MainHandler::setLogScope(std::uint64_t scope) {
  mainLooper_->setLogScope(scope);
  renderLooper_->setLogScope(scope);
}

bool MainHandler::runSurfaceCommand(bool begin, std::shared_ptr<RenderInitInfo> info) {
  if (!begin && !info) return false;
  const auto ticket = std::make_shared<SurfaceTicket>();
  {
    const std::lock_guard lock(stateMutex_);
    if (!running_) return false;
    waitingTickets_.push_back(ticket);
  }
  const auto command = begin ? RenderCommand::BeginSurfaceReconfigure : RenderCommand::FinishSurfaceReconfigure;
  const int posted = PostCommand(render_, command, [&](Message& message) {
    message.setObject("ticket", ticket);
    if (info) message.setObject("info", std::move(info));
  });
  const bool ok = posted == 0 && ticket->wait();
  const std::lock_guard lock(stateMutex_);
  std::erase(waitingTickets_, ticket);
  return ok;
}

std::optional<SceneQuality> MainHandler::qualityInForce() const {
  const std::lock_guard lock(qualityMutex_);
  return qualityInForce_;
}

void MainHandler::setQualityInForce(const Scene& scene) {
  SceneQuality quality;
  quality.msaa = scene.msaa;
  quality.shadows = scene.shadows.views.empty() ? 0 : static_cast<std::uint32_t>(scene.shadowQuality);
  quality.volumetrics = scene.volumetricLights.empty() ? 0 : static_cast<std::uint32_t>(scene.volumetricsQuality);
  quality.reflection = scene.reflectionEnabled;
  quality.postProcessing = static_cast<std::uint32_t>(scene.postProcessingLevel);
  const std::lock_guard lock(qualityMutex_);
  qualityInForce_ = quality;
}

bool MainHandler::setFirstFrameCallback(const HostCallbacks::FirstFrame& callback) {
  if (initialised_) return false;
  callbacks_.firstFrame = callback;
  return true;
}

void MainHandler::onMessageReceived(const std::shared_ptr<Message>& received) {
  const Message& message = *received;
  std::int32_t command = -1;
  if (!message.findInt32("cmd", &command)) return;
  switch (static_cast<MainCommand>(command)) {
    case MainCommand::LoadScene: {
      std::shared_ptr<std::uint64_t> epoch;
      message.findObject("epoch", &epoch);
      if (epoch ? *epoch > loadedEpoch_ : choicesWait_) loadScene();
      break;
    }
    case MainCommand::ApplyConfig: {
      std::shared_ptr<SceneZadaradudConfig> config;
      if (message.findObject("config", &config) && config && applyConfig(*config)) loadScene();
      break;
    }
    case MainCommand::SetProperty:
      setProperty(message);
      break;
    case MainCommand::Stop: {
      bool paused = false;
      if (message.findBool("paused", &paused)) setPaused(paused);
      break;
    }
    case MainCommand::FirstFrame:
      if (callbacks_.firstFrame) callbacks_.firstFrame();
      break;
    case MainCommand::PointerInputChanged:
      reportPointerInput(message);
      break;
    case MainCommand::UserShortcut:
      reportUserShortcut(message);
      break;
    case MainCommand::AudioRequirementChanged:
      reportAudioRequirement(message);
      break;
    case MainCommand::RenderFailed:
      if (callbacks_.renderFailure) callbacks_.renderFailure();
      break;
  }
}

// True when the scene has to be loaded again.
bool MainHandler::applyConfig(const SceneZadaradudConfig& config) {
  if (config.source.empty() || config.fps == 0) return false;
  const std::string choices = config.hasPropertyOverride ? config.propertyOverrideJson : std::string();
  const bool others = settings_.source != config.source || settings_.savedChoices != choices;
  const bool changed = others || settings_.assetsPath != config.assetsPath || settings_.cachePath != config.cachePath;
  if (others) preview_.reset();
  // Turning the refresh off loads once more, so that what is drawn comes from the caches again.
  const bool refresh = config.forceShaderRefresh || forceShaderRefresh_;
  if (settings_.source != config.source) ZLOG_INFO("scene source: %s", config.source.c_str());

  settings_.source = config.source;
  settings_.assetsPath = config.assetsPath;
  settings_.cachePath = config.cachePath;
  settings_.savedChoices = choices;
  forceShaderRefresh_ = config.forceShaderRefresh;
  render_->frameTimer.SetRequiredFps(static_cast<std::uint16_t>(std::min<std::uint32_t>(config.fps, 65535)));
  sounds_.SetVolume(config.volume);
  sounds_.SetMuted(config.muted);
  setPaused(config.paused);
  return changed || refresh;
}

void MainHandler::loadScene() {
  choicesWait_ = false;
  if (settings_.source.empty() || !render_->surfaceInitialised()) return;
  loadedEpoch_ = render_->surfaceEpoch();
  ZLOG_INFO("loading scene: %s", settings_.source.c_str());

  std::string error;
  std::shared_ptr<Scene> scene = LoadScene(settings_, sounds_, error);
  if (!scene) {
    ZLOG_ERROR("scene not loaded, %s", error.c_str());
    return sendPreview();  // to the one that plays on
  }
  setQualityInForce(*scene);
  if (scene->runtime) {
    scene->runtime->audio->SetAudioResponseEnabled(audioResponseEnabled_);
    scene->runtime->media->SetMediaIntegrationEnabled(mediaIntegrationEnabled_);
  }
  if (render_->handOver(std::move(scene), settings_.cachePath)) PostCommand(render_, RenderCommand::SetScene);
  sendPreview();
  PostCommand(render_, RenderCommand::Frame);
}

void MainHandler::setPaused(bool paused) {
  if (paused) {
    sounds_.Pause();
  } else {
    sounds_.Play();
  }
  PostCommand(render_, RenderCommand::Stop, [paused](Message& message) { message.setBool("paused", paused); });
}

void MainHandler::reportPointerInput(const Message& message) {
  if (!message.findBool("accepts_pointer_input", &acceptsPointerInput_)) return;
  if (callbacks_.pointerInput) callbacks_.pointerInput(acceptsPointerInput_);
}

void MainHandler::reportUserShortcut(const Message& message) const {
  std::string name, value;
  const bool hasName = message.findString("property_name", &name);
  const bool valid = message.findString("property_value", &value) && hasName;
  ZLOG_INFO("user shortcut reported: request=%d callback=%d name=%s value=\"%s\"", valid,
            static_cast<bool>(callbacks_.userShortcut), name.c_str(), value.c_str());
  if (valid && callbacks_.userShortcut) callbacks_.userShortcut(name, value);
}

void MainHandler::reportAudioRequirement(const Message& message) {
  std::shared_ptr<std::uint64_t> generation;
  bool needed = false;
  if (!message.findObject("generation", &generation) || !generation) return;
  if (!message.findBool("requires_audio", &needed) || *generation < audioGeneration_) return;
  // Within one scene the need can only arise.
  if (*generation == audioGeneration_) needed |= requiresAudio_;
  audioGeneration_ = *generation;
  if (std::exchange(requiresAudio_, needed) != needed && callbacks_.audioRequirement)
    callbacks_.audioRequirement(needed);
}

void MainHandler::sendCmdLoadScene(std::uint64_t surfaceEpoch) {
  PostCommand(shared_from_this(), MainCommand::LoadScene, [surfaceEpoch](Message& message) {
    message.setObject("epoch", std::make_shared<std::uint64_t>(surfaceEpoch));
  });
}

void MainHandler::sendFirstFrameOk() { PostCommand(shared_from_this(), MainCommand::FirstFrame); }

void MainHandler::sendPointerInputCapability(bool accepts) {
  PostCommand(shared_from_this(), MainCommand::PointerInputChanged,
              [accepts](Message& message) { message.setBool("accepts_pointer_input", accepts); });
}

void MainHandler::sendUserShortcut(std::string_view property, std::string_view value) {
  PostCommand(shared_from_this(), MainCommand::UserShortcut, [&](Message& message) {
    message.setString("property_name", std::string(property));
    message.setString("property_value", std::string(value));
  });
}

void MainHandler::sendAudioRequirement(std::uint64_t generation, bool needed) {
  PostCommand(shared_from_this(), MainCommand::AudioRequirementChanged, [&](Message& message) {
    message.setObject("generation", std::make_shared<std::uint64_t>(generation));
    message.setBool("requires_audio", needed);
  });
}

void MainHandler::sendRenderFailure() { PostCommand(shared_from_this(), MainCommand::RenderFailed); }

std::function<void()> MainHandler::audioRequirementReporter(std::uint64_t generation) {
  return [weak = weak_from_this(), generation] {
    if (const auto self = weak.lock())
      std::static_pointer_cast<MainHandler>(self)->sendAudioRequirement(generation, true);
  };
}

}  // namespace zadaradud
