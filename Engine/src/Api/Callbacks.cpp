#include <memory>
#include <string_view>

#include "Api/SceneHandle.h"
#include "Scene/Host/HostCallbacks.h"

using namespace zadaradud;
using namespace zadaradud::api;

namespace {

// `Callable` is what the engine calls; it keeps the registration alive for as long as it exists itself.
template <class Callable, class Function>
int Register(tev_scene_zadaradud* scene, Callback slot, const char* property, Function function, void* userData,
             tev_release release) {
  return ReportFor(scene, [&] {
    if (slot != Callback::FirstFrame && !scene->engine.inited()) return Fail(kNotInitialised);
    const auto registration = std::make_shared<Registration<Function>>(function, userData, release);
    const auto callable =
        std::make_shared<Callable>([registration](auto... arguments) { registration->call(arguments...); });
    if (!scene->engine.setPropertyObject(property, callable)) return Fail(kNotInitialised);
    registration->activate();
    scene->registrations[static_cast<std::size_t>(slot)] = registration;
    return 0;
  });
}

}  // namespace

int tev_scene_zadaradud_set_first_frame_callback(tev_scene_zadaradud* scene, void (*function)(void*), void* user_data,
                                                 tev_release release) {
  return Register<HostCallbacks::FirstFrame>(scene, Callback::FirstFrame, "first_frame_callback", function, user_data,
                                             release);
}

int tev_scene_zadaradud_set_pointer_input_callback(tev_scene_zadaradud* scene, void (*function)(void*, bool),
                                                   void* user_data, tev_release release) {
  return Register<HostCallbacks::PointerInput>(scene, Callback::PointerInput, "pointer_input_callback", function,
                                               user_data, release);
}

int tev_scene_zadaradud_set_user_shortcut_callback(tev_scene_zadaradud* scene,
                                                   void (*function)(void*, const char*, const char*), void* user_data,
                                                   tev_release release) {
  return Register<HostCallbacks::UserShortcut>(scene, Callback::UserShortcut, "user_shortcut_callback", function,
                                               user_data, release);
}

int tev_scene_zadaradud_set_audio_requirement_callback(tev_scene_zadaradud* scene, void (*function)(void*, bool),
                                                       void* user_data, tev_release release) {
  return Register<HostCallbacks::AudioRequirement>(scene, Callback::AudioRequirement, "audio_requirement_callback",
                                                   function, user_data, release);
}

int tev_scene_zadaradud_set_render_failure_callback(tev_scene_zadaradud* scene, void (*function)(void*),
                                                    void* user_data, tev_release release) {
  return Register<HostCallbacks::RenderFailure>(scene, Callback::RenderFailure, "render_failure_callback", function,
                                                user_data, release);
}
