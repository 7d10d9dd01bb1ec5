#include "Scene/Host/SceneZadaradud.h"

#include <algorithm>
#include <utility>

#include "Scene/Host/HostCallbacks.h"
#include "Scene/Host/HostMessages.h"
#include "Scene/Host/MainHandler.h"
#include "Scene/Host/RenderHandler.h"
#include "Scene/Parse/Shaders/VideoPlaneVariants.h"

namespace zadaradud {

using looper::Message;

SceneZadaradud::SceneZadaradud() : main_(std::make_shared<MainHandler>()) {}

SceneZadaradud::~SceneZadaradud() { shutdown(); }

bool SceneZadaradud::init() { return main_->init(); }

bool SceneZadaradud::inited() const { return main_->inited(); }

void SceneZadaradud::shutdown() {
  main_->shutdown();
  ShutdownSceneMetalVariants();
}

void SceneZadaradud::setLogScope(std::uint64_t scope) { main_->setLogScope(scope); }

bool SceneZadaradud::applyConfig(const SceneZadaradudConfig& config) {
  return PostCommand(main_, MainCommand::ApplyConfig, [&](Message& message) {
           message.setObject("config", std::make_shared<SceneZadaradudConfig>(config));
         }) == 0;
}

bool SceneZadaradud::setPaused(bool paused) {
  return PostCommand(main_, MainCommand::Stop, [paused](Message& message) { message.setBool("paused", paused); }) == 0;
}

bool SceneZadaradud::setProperty(const std::string& name, const std::function<void(Message&)>& fill) {
  return PostCommand(main_, MainCommand::SetProperty, [&](Message& message) {
           message.setString("property", name);
           fill(message);
         }) == 0;
}

bool SceneZadaradud::setPropertyBool(const std::string& name, bool value) {
  return setProperty(name, [value](Message& message) { message.setBool("value", value); });
}

bool SceneZadaradud::setPropertyInt32(const std::string& name, std::int32_t value) {
  return setProperty(name, [value](Message& message) { message.setInt32("value", value); });
}

bool SceneZadaradud::setPropertyFloat(const std::string& name, float value) {
  return setProperty(name, [value](Message& message) { message.setFloat("value", value); });
}

bool SceneZadaradud::setPropertyString(const std::string& name, std::string value) {
  return setProperty(name, [&](Message& message) { message.setString("value", std::move(value)); });
}

bool SceneZadaradud::setPropertyObject(const std::string& name, std::shared_ptr<void> value) {
  if (setProperty(name, [&](Message& message) { message.setObject("value", value); })) return true;
  return name == "first_frame_callback" && value &&
         main_->setFirstFrameCallback(*static_cast<const HostCallbacks::FirstFrame*>(value.get()));
}

bool SceneZadaradud::setFraming(const ZadaradudFraming& framing) {
  const ZadaradudFraming kept{FramingOrMiddle(framing.panX), FramingOrMiddle(framing.panY)};
  return setPropertyObject("framing", std::make_shared<ZadaradudFraming>(kept));
}

bool SceneZadaradud::initSurface(const RenderInitInfo& info) {
  return PostCommand(main_->renderHandler(), RenderCommand::InitSurface,
                     [&](Message& message) { message.setObject("info", std::make_shared<RenderInitInfo>(info)); }) == 0;
}

bool SceneZadaradud::beginSurfaceReconfigure() { return main_->runSurfaceCommand(true, nullptr); }

bool SceneZadaradud::finishSurfaceReconfigure(const RenderInitInfo& info) {
  return main_->runSurfaceCommand(false, std::make_shared<RenderInitInfo>(info));
}

bool SceneZadaradud::setDisplayId(std::uint32_t id) {
  return PostCommand(main_->renderHandler(), RenderCommand::SetDisplayId,
                     [id](Message& message) { message.setInt32("value", static_cast<std::int32_t>(id)); }) == 0;
}

bool SceneZadaradud::applySystemMediaArtwork(std::uint32_t width, std::uint32_t height, const std::uint8_t* pixels,
                                             std::size_t length) {
  const bool none = width == 0 && height == 0 && length == 0;
  const bool whole = width != 0 && height != 0 && width < (1u << 31) && height < (1u << 31) && pixels &&
                     length == std::uint64_t(width) * height * 4;
  if (!none && !whole) return false;
  auto artwork = std::make_shared<ArtworkPayload>(ArtworkPayload{width, height, {}});
  if (whole) artwork->pixels.assign(pixels, pixels + length);
  return PostCommand(main_->renderHandler(), RenderCommand::SystemMediaArtwork,
                     [&](Message& message) { message.setObject("artwork", std::move(artwork)); }) == 0;
}

void SceneZadaradud::mouseInput(double x, double y) {
  main_->renderHandler()->pointer.move(x, y);
  main_->renderHandler()->pointerChanged();
}

void SceneZadaradud::mouseButton(std::int32_t button, bool down) {
  if (main_->renderHandler()->pointer.press(button, down)) main_->renderHandler()->pointerChanged();
}

void SceneZadaradud::mouseButtonBaseline(std::uint32_t mask) { main_->renderHandler()->pointer.setHeld(mask); }

void SceneZadaradud::mouseEnter(bool inside) {
  main_->renderHandler()->pointer.enter(inside);
  main_->renderHandler()->pointerChanged();
}

std::uint8_t SceneZadaradud::sceneUpdateKind() const { return status().updateKind; }
std::uint32_t SceneZadaradud::sceneDemandReasons() const { return status().demandReasons; }
std::uint8_t SceneZadaradud::sceneVideoPath() const { return status().videoPath; }
bool SceneZadaradud::sceneOptimizationApplied() const { return status().optimizationApplied(); }
SceneSurfaceHealth SceneZadaradud::surfaceHealth() const { return status().surfaceHealth(); }
SceneBackendSelection SceneZadaradud::sceneBackendSelection() const { return status().backendSelection(); }
const RenderStatus& SceneZadaradud::status() const { return main_->renderHandler()->status(); }

std::optional<SceneQuality> SceneZadaradud::qualityInForce() const { return main_->qualityInForce(); }

std::size_t SceneZadaradud::counters(std::uint64_t* out, std::size_t count) const {
  if (!out) return 0;
  count = std::min<std::size_t>(count, RendererCounters::kCount);
  for (std::size_t i = 0; i < count; ++i) out[i] = main_->renderHandler()->counters.Get(i);
  return count;
}

}  // namespace zadaradud
