#include "Tests/Scripts/Performance.h"

#include <chrono>
#include <mutex>
#include <utility>

#include "Platform/Dispatch/MainQueue.h"
#include "Utils/Testing.h"

namespace scripts {
namespace {

std::mutex mutex;
std::vector<std::string> errors;
zadaradud::ScriptCallCounts callCounts;

void Hear(int level, const char*, int, const char* message) {
  if (level == 0) return;
  const std::lock_guard lock(mutex);
  errors.push_back(message);
  callCounts = zadaradud::ScriptEngine::GetCallCounts();
}

int Canvas(const puppets::Stage& stage, const char* side) {
  return stage.document["general"]["orthogonalprojection"][side];
}

}  // namespace

Performance::Performance(const puppets::Stage& stage)
    : Performance(stage.Save(), Canvas(stage, "width"), Canvas(stage, "height")) {}

Performance::Performance(const std::string& source, int width, int height, const std::string& storage)
    : screen_(gpu::makeScreen({.id = 1, .refreshHz = 240})), layer_(gpu::makeLayer(screen_, width, height, 1)) {
  errors.clear();
  tev_set_log_callback(Hear);
  tev_scene_zadaradud_new(&scene);
  tev_scene_zadaradud_init(scene);
  tev_scene_zadaradud_set_property_int32(scene, tev_property_scaling_mode(), 1);
  tev_scene_zadaradud_set_storage(scene, storage.c_str(), "main", false);
  tev_scene_zadaradud_init_metal(scene, layer_.get(), width, height, 0, 0, 1);
  tev_scene_zadaradud_apply_config(scene, source.c_str(), ZORVANE_TESTS "/../Assets", "", 60, false, true, false, 1,
                                   nullptr);
}

Performance::~Performance() {
  End();
  tev_set_log_callback(nullptr);
}

void Performance::End() { tev_scene_zadaradud_delete(std::exchange(scene, nullptr)); }

void Performance::Resize(int width, int height) {
  tev_scene_zadaradud_begin_surface_reconfigure(scene);
  layer_->setDrawableSize({double(width), double(height)});
  tev_scene_zadaradud_finish_surface_reconfigure(scene, layer_.get(), width, height, 0, 0, 1);
}

bool Performance::Await(const std::function<bool()>& holds) const {
  const auto failed = [&] { return scene && tev_scene_zadaradud_backend_failure(scene) != 0; };
  return dispatch::mainQueue().pumpUntil([&] { return holds() || failed(); }, zadaradud::testing::Patience()) &&
         !failed();
}

std::string Performance::Await(std::string_view text) const {
  std::string answer;
  Await([&] {
    answer = "instead:";
    for (const std::string& line : Errors()) {
      if (line.find(text) != line.npos) return answer = line, true;
      answer += "\n" + line;
    }
    return answer.find("script error in script ") != answer.npos;  // one that did not start will say no more
  });
  return answer;
}

wallpapers::Picture Performance::PictureAfter(unsigned frames) const {
  const auto drawn = [&] {
    tev_surface_health health{};
    tev_scene_zadaradud_surface_health(scene, &health);
    return health.framesDrawn;
  };
  Await([&, before = drawn()] {
    return (drawn() >= before + frames || tev_scene_zadaradud_update_mode(scene) == 1) && Shown().width > 0;
  });
  return Shown();
}

wallpapers::Picture Performance::Shown() const { return wallpapers::shownOn(*screen_, *layer_); }

std::vector<std::string> Performance::Errors() {
  const std::lock_guard lock(mutex);
  return errors;
}

zadaradud::ScriptCallCounts Performance::CallCounts() {
  const std::lock_guard lock(mutex);
  return callCounts;
}

}  // namespace scripts
