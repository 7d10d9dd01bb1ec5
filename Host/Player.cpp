#include "Player.h"

#include <cstdio>
#include <cstdlib>
#include <filesystem>
#include <mutex>
#include <nlohmann/json.hpp>
#include <string_view>
#include <vector>

namespace host {
namespace {

// The engine tells in its log alone why it did not load a wallpaper, and what it leaves out of one that it plays. An
// author wants to hear the second too, but not beside a failure, which is told in one line.
class EngineLog {
 public:
  void clear() {
    const std::lock_guard lock(mutex_);
    failure_.clear();
    complaints_.clear();
    plays_ = false;
  }

  void hear(std::string_view line) {
    constexpr std::string_view kNotLoaded = "scene not loaded, ", kNoScene = "the parse produced no scene";
    const std::lock_guard lock(mutex_);
    if (line.starts_with(kNotLoaded)) {
      failure_ = line.substr(kNotLoaded.size());
      if (failure_.starts_with(kNoScene) && !complaints_.empty()) failure_ += ": " + complaints_.front();
    } else if (plays_) {
      tell(line);
    } else {
      complaints_.emplace_back(line);
    }
  }

  void wallpaperPlays() {
    const std::lock_guard lock(mutex_);
    plays_ = true;
    for (const std::string& complaint : complaints_) tell(complaint);
    complaints_.clear();
  }

  std::string failure() const {
    const std::lock_guard lock(mutex_);
    return failure_;
  }

 private:
  static void tell(std::string_view line) {
    std::fprintf(stderr, "zorvane: %.*s\n", static_cast<int>(line.size()), line.data());
  }

  mutable std::mutex mutex_;
  std::string failure_;
  std::vector<std::string> complaints_;  // while the wallpaper loads
  bool plays_ = false;
};

constexpr int kNoRenderer = 2;  // of the stages at which a wallpaper may fail

EngineLog engineLog;

void Hear(int level, const char*, int, const char* message) {
  const std::string_view line = message;
  if (level != 0 || line.starts_with("the wallpaper has no property ")) engineLog.hear(line);
}

std::string CacheFolder() {
  const char* caches = std::getenv("XDG_CACHE_HOME");
  const char* home = std::getenv("HOME");
  if (caches && *caches) return (std::filesystem::path(caches) / "zorvane").string();
  return home && *home ? (std::filesystem::path(home) / ".cache/zorvane").string() : std::string();
}

std::string ChoicesJson(const Options& options) {
  nlohmann::json choices = nlohmann::json::object();
  for (const auto& [name, value] : options.properties) {
    if (value == "true" || value == "false") {
      choices[name] = value == "true";
    } else {
      choices[name] = value;  // the engine reads numbers from texts
    }
  }
  return choices.dump(-1, ' ', false, nlohmann::json::error_handler_t::replace);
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
  tev_set_scene_on_demand_enabled(true);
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
    const auto [width, height] = layer->drawableSize();
    return tev_scene_zadaradud_init_metal(scene, layer.get(), static_cast<std::uint32_t>(width),
                                          static_cast<std::uint32_t>(height), 0, 0, 1);
  });
  then([&](auto* scene) {
    return tev_scene_zadaradud_apply_config(scene, source.c_str(), options.assets.c_str(), CacheFolder().c_str(),
                                            options.fps, paused, options.mute, false, 1, ChoicesJson(options).c_str());
  });
  if (failed) error = tev_last_error();
  return !failed;
}

void Player::resize(const gpu::Ref<gpu::Layer>& layer, Size size) {
  tev_scene_zadaradud_begin_surface_reconfigure(scene_.get());
  layer->setDrawableSize({double(size.width), double(size.height)});
  tev_scene_zadaradud_finish_surface_reconfigure(scene_.get(), layer.get(), size.width, size.height, 0, 0, 1);
}

bool Player::settled() const {
  // In this order: a wallpaper that fails shows its preview afterwards.
  const bool shows = firstFrame_;
  if (!failure().empty()) return true;
  if (shows) engineLog.wallpaperPlays();
  return shows;
}

std::string Player::failure() const {
  if (std::string reason = engineLog.failure(); !reason.empty()) return reason;
  const int stage = tev_scene_zadaradud_backend_failure(scene_.get());
  if (stage == 0) return {};
  std::string reason(tev_scene_zadaradud_backend_failure_reason(scene_.get(), nullptr, 0) + 1, 0);
  tev_scene_zadaradud_backend_failure_reason(scene_.get(), reason.data(), reason.size());
  reason.resize(std::char_traits<char>::length(reason.c_str()));
  return stage == kNoRenderer ? "Vulkan cannot be used here: " + reason : reason;
}

}  // namespace host
