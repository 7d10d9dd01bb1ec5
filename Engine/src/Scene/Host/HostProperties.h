#pragma once

#include "Looper/Message.h"

namespace zadaradud {

class MainHandler;

// The named settings that the host may change while a wallpaper plays: what each one does. On the "main" thread.
struct HostProperties {
  // A name that is not known and a value of another kind do nothing.
  static void Apply(MainHandler& handler, const looper::Message& message);
};

}  // namespace zadaradud
