// One scene wallpaper, as the plain functions see it.
#pragma once

#include <cstddef>
#include <cstdint>
#include <functional>
#include <memory>
#include <optional>
#include <string>

#include "Looper/Message.h"
#include "Scene/Host/RenderInitInfo.h"
#include "Scene/Host/SceneHostRecords.h"
#include "Scene/MetalRender/Surface/ScalingLayout.h"
#include "Scene/SceneBackendSelection.h"
#include "Scene/SceneQuality.h"
#include "Scene/WeUserOptions.h"

namespace zadaradud {

class MainHandler;
class RenderStatus;

// Every operation may be called on any thread. init, shutdown and the two reconfigurations wait for other threads; the
// rest returns at once. Setters answer whether the wallpaper's threads will hear of it: they do between init and
// shutdown.
class SceneZadaradud {
 public:
  SceneZadaradud();
  ~SceneZadaradud();
  SceneZadaradud(const SceneZadaradud&) = delete;
  SceneZadaradud& operator=(const SceneZadaradud&) = delete;

  bool init();
  bool inited() const;
  void shutdown();
  void setLogScope(std::uint64_t scope);  // for threads that start after this

  bool applyConfig(const SceneZadaradudConfig& config);
  bool setPaused(bool paused);
  bool setPropertyBool(const std::string& name, bool value);
  bool setPropertyInt32(const std::string& name, std::int32_t value);
  bool setPropertyFloat(const std::string& name, float value);
  bool setPropertyString(const std::string& name, std::string value);
  // A record or a callback, of the type that the property takes. "first_frame_callback" may be set before init, too.
  bool setPropertyObject(const std::string& name, std::shared_ptr<void> value);
  bool setFraming(const ZadaradudFraming& framing);

  bool initSurface(const RenderInitInfo& info);
  bool beginSurfaceReconfigure();
  bool finishSurfaceReconfigure(const RenderInitInfo& info);
  bool setDisplayId(std::uint32_t id);
  bool applySystemMediaArtwork(std::uint32_t width, std::uint32_t height, const std::uint8_t* pixels,
                               std::size_t length);

  void mouseInput(double x, double y);  // in the unit square, from the top left
  void mouseButton(std::int32_t button, bool down);
  void mouseButtonBaseline(std::uint32_t mask);
  void mouseEnter(bool inside);

  std::uint8_t sceneUpdateKind() const;
  std::uint32_t sceneDemandReasons() const;
  std::uint8_t sceneVideoPath() const;
  bool sceneOptimizationApplied() const;
  SceneSurfaceHealth surfaceHealth() const;
  SceneBackendSelection sceneBackendSelection() const;
  std::optional<SceneQuality> qualityInForce() const;
  std::size_t counters(std::uint64_t* out, std::size_t count) const;

 private:
  bool setProperty(const std::string& name, const std::function<void(looper::Message&)>& fill);
  const RenderStatus& status() const;

  const std::shared_ptr<MainHandler> main_;
};

}  // namespace zadaradud
