#include "Player.h"

#include <chrono>
#include <cstdlib>
#include <filesystem>
#include <future>

#include "Choices.h"
#include "EngineLog.h"
#include "StorageFolder.h"

namespace host {
namespace {

constexpr int kNoRenderer = 2;  // of the stages at which a wallpaper may fail

EngineLog engineLog;

void Hear(int level, const char*, int, const char* message) { engineLog.hear(level, message); }

std::string CacheFolder() {
  const char* caches = std::getenv("XDG_CACHE_HOME");
  const char* home = std::getenv("HOME");
  if (caches && *caches) return (std::filesystem::path(caches) / "zorvane").string();
  return home && *home ? (std::filesystem::path(home) / ".cache/zorvane").string() : std::string();
}

// Calls that wait for the render thread, which a script may hold for good.
void Await(const std::function<void()>& call, const std::function<void()>& meanwhile) {
  const std::future<void> done = std::async(std::launch::async, call);
  while (done.wait_for(std::chrono::milliseconds(50)) != std::future_status::ready) meanwhile();
}

}  // namespace

Player::Player() {
  engineLog.clear();
  tev_set_log_callback(Hear);
}

Player::~Player() {
  scene_.reset();
  tev_set_log_callback(nullptr);
}

bool Player::play(const std::string& source, const Options& options, const gpu::Ref<gpu::Layer>& layer,
                  std::uint32_t displayId, std::string& error, bool paused) {
  const std::optional<std::string> choices = ChoicesJson(source, options, error);
  if (!choices) return false;
  tev_set_scene_on_demand_enabled(true);
  tev_set_scene_video_plane_sampling_enabled(true);
  tev_scene_zadaradud* made = nullptr;
  int failed = tev_scene_zadaradud_new(&made);
  scene_.reset(made);

  const auto onFirstFrame = [](void* player) { static_cast<Player*>(player)->firstFrame_ = true; };
  // Each step is taken only while all went well, so that the first reason is the one that is told.
  const auto then = [&](auto&& step) {
    if (!failed) failed = step(made);
  };
  then([&](auto* scene) { return tev_scene_zadaradud_set_display_id(scene, displayId); });
  then([&](auto* scene) { return tev_scene_zadaradud_set_display_hdr_output_allowed(scene, false); });
  then([&](auto* scene) { return tev_scene_zadaradud_set_first_frame_callback(scene, onFirstFrame, this, nullptr); });
  then([&](auto* scene) { return tev_scene_zadaradud_init(scene); });
  then([&](auto* scene) {
    return tev_scene_zadaradud_set_property_int32(scene, tev_property_scaling_mode(), options.scaling);
  });
  then([&](auto* scene) {
    return tev_scene_zadaradud_set_storage(scene, StorageFolder(source).c_str(), "main", false);
  });
  then([&](auto* scene) {
    const auto [width, height] = layer->drawableSize();
    return tev_scene_zadaradud_init_metal(scene, layer.get(), static_cast<std::uint32_t>(width),
                                          static_cast<std::uint32_t>(height), 0, 0, 1);
  });
  then([&](auto* scene) {
    return tev_scene_zadaradud_apply_config(scene, source.c_str(), options.assets.c_str(), CacheFolder().c_str(),
                                            options.fps, paused, options.mute, false, 1, choices->c_str());
  });
  if (failed) error = tev_last_error();
  return !failed;
}

void Player::resize(const gpu::Ref<gpu::Layer>& layer, Size size, const std::function<void()>& meanwhile) {
  Await([&] { tev_scene_zadaradud_begin_surface_reconfigure(scene()); }, meanwhile);
  layer->setDrawableSize({double(size.width), double(size.height)});
  Await([&] { tev_scene_zadaradud_finish_surface_reconfigure(scene(), layer.get(), size.width, size.height, 0, 0, 1); },
        meanwhile);
}

bool Player::settled() const {
  // In this order: a wallpaper that fails shows its preview afterwards.
  const bool shows = firstFrame_;
  if (!failure().empty()) return true;
  if (shows) engineLog.wallpaperPlays();
  return shows;
}

bool Player::pictureFinished() const {
  return (tev_scene_zadaradud_demand_reasons(scene_.get()) & TEV_PICTURE_UNFINISHED) == 0;
}

std::uint64_t Player::picturesShown() const {
  tev_surface_health health{};
  tev_scene_zadaradud_surface_health(scene_.get(), &health);
  return health.framesPresented;
}

std::string Player::failure() const {
  if (std::string reason = engineLog.loadFailure(); !reason.empty()) return reason;
  const int stage = tev_scene_zadaradud_backend_failure(scene_.get());
  if (stage == 0) return {};
  std::string reason(tev_scene_zadaradud_backend_failure_reason(scene_.get(), nullptr, 0) + 1, 0);
  tev_scene_zadaradud_backend_failure_reason(scene_.get(), reason.data(), reason.size());
  reason.resize(std::char_traits<char>::length(reason.c_str()));
  return stage == kNoRenderer ? "Vulkan cannot be used here: " + reason : engineLog.explain(reason);
}

}  // namespace host
