// What a host's pointer to a wallpaper points to.
#pragma once

#include <array>
#include <cstdint>
#include <memory>

#include "Api/LastError.h"
#include "Api/Registration.h"
#include "Scene/Host/SceneZadaradud.h"

namespace zadaradud::api {

// In the order in which they are closed.
enum class Callback { FirstFrame, PointerInput, UserShortcut, AudioRequirement, RenderFailure };

}  // namespace zadaradud::api

struct tev_scene_zadaradud {
  void closeRegistrations() {
    for (const auto& registration : registrations)
      if (registration) registration->close();
  }

  zadaradud::SceneZadaradud engine;
  bool hdrOutputAllowed = true;  // both enter every later surface
  std::uint32_t displayId = 0;
  std::array<std::shared_ptr<zadaradud::api::AnyRegistration>, 5> registrations;  // by Callback
};
