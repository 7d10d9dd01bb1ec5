#pragma once

#include <string>

namespace zadaradud {

namespace audio {
class SoundManager;
}
namespace fs {
class VFS;
}
namespace wpscene {
struct WPSoundObject;
}
class SceneRuntimeContext;

class WPSoundParser {
 public:
  // Opens the object's files and mounts their stream; nothing when none of them can be read. With a runtime context
  // the stream becomes the layer's sound and its volume follows its setting.
  static void Parse(const wpscene::WPSoundObject& object, fs::VFS& vfs, audio::SoundManager& manager,
                    SceneRuntimeContext* runtime, const std::string& layerName);
};

}  // namespace zadaradud
