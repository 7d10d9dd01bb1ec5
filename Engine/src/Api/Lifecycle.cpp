#include <cstdlib>
#include <memory>

#include "Api/SceneHandle.h"
#include "Utils/Log.h"

using namespace zadaradud;
using namespace zadaradud::api;

int tev_scene_zadaradud_new(tev_scene_zadaradud** out) {
  return Report([&] {
    if (!out) return Fail("the output scene pointer is NULL");
    *out = std::make_unique<tev_scene_zadaradud>().release();
    return 0;
  });
}

int tev_scene_zadaradud_init(tev_scene_zadaradud* scene) {
  return ReportFor(scene,
                   [&] { return scene->engine.init() ? 0 : Fail("the scene host could not start its threads"); });
}

int tev_scene_zadaradud_set_log_scope(tev_scene_zadaradud* scene, uint64_t scope) {
  return ReportFor(scene, [&] {
    if (scene->engine.inited()) return Fail("the log scope must be set before the scene host is initialised");
    scene->engine.setLogScope(scope);
    return 0;
  });
}

int tev_scene_zadaradud_shutdown(tev_scene_zadaradud* scene) {
  return Report([&] {
    if (scene) scene->engine.shutdown();
    return 0;
  });
}

int tev_scene_zadaradud_delete(tev_scene_zadaradud* scene) {
  if (tev_scene_zadaradud_shutdown(scene) == 0 && scene) scene->closeRegistrations();
  Report([&] {
    delete scene;
    return 0;
  });
  ClearLastError();
  return 0;
}

void tev_free_string(void* text) { std::free(text); }

void tev_set_log_callback(tev_log_callback callback) { SetZadaradudLogCallback(callback); }

uint64_t tev_current_log_scope(void) { return ZadaradudLogScope(); }
