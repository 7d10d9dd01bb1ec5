#pragma once

#include <cstdint>
#include <nlohmann/json.hpp>
#include <string>
#include <vector>

namespace zadaradud::wpscene {

struct WPSoundObject {
  std::string name;
  std::vector<std::string> sounds;  // files
  std::string playbackmode = "loop";
  float mintime = 0;  // seconds between two sounds
  float maxtime = 10;
  float volume = 1;
  std::string volumeUserProperty;  // that the volume follows
  bool muted = false;
  bool startsilent = false;
  bool visible = true;
  bool muteineditor = false;
  bool spatialization = false;
  float attenuation = 0;
  float mindistance = 0;
  std::vector<std::int32_t> dependencies;
  nlohmann::json fieldBindings;  // every member that something changes while the scene runs, by key

  // False when the object has no list of sounds.
  bool FromJson(const nlohmann::json& json);
};

}  // namespace zadaradud::wpscene
