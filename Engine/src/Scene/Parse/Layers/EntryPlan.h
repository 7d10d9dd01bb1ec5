#pragma once

#include <cstdint>
#include <string>

namespace zadaradud {

enum class EntryKind : std::int32_t {
  None = 0,  // never built
  Plain = 1,
  Image = 2,
  Particle = 3,
  Sound = 4,
  Light = 5,
  Text = 6,
  Model = 7,
  Camera = 8,
  Shape = 9,
};

// A stand-in is the node of a hidden layer that nothing needs so far, without all that would make it show.
enum class EntryMode : std::int32_t { Skip = 0, NodeOnly = 1, Build = 2, StandIn = 3 };

// What becomes of one object of the scene's document.
struct EntryPlan {
  EntryKind kind = EntryKind::None;
  EntryMode mode = EntryMode::Skip;
  std::int32_t id = 0;
  bool referenced = false;  // other layers hang on it
  bool nodeFirst = false;   // the node is made before the builder of its kind runs, which takes it over
  std::string name;         // unique in the scene
  std::int32_t lightIndex = 0;
};

}  // namespace zadaradud
