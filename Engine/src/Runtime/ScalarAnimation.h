// Keyframe curves, and how they are played.
#pragma once

#include <array>
#include <cstddef>
#include <cstdint>
#include <memory>
#include <nlohmann/json_fwd.hpp>
#include <optional>
#include <string>
#include <vector>

#include "Utils/Linalg.h"

namespace zadaradud {

struct ScalarAnimationKeyframe {
  // Bends the curve on one side of the keyframe; x in frames and y in value, from the keyframe on.
  struct Handle {
    double x = 0;
    double y = 0;
    bool enabled = false;
  };

  double frame = 0;
  float value = 0;
  Handle back;
  Handle front;
};

struct ScalarAnimationEvent {
  double frame = 0;
  std::string name;
};

enum class ScalarAnimationMode : std::int32_t { Single = 0, Loop = 1, Mirror = 2 };

struct ScalarAnimation {
  float baseValue = 0;  // where there is no curve to read
  double fps = 0;       // a curve without speed stands still
  double length = 0;    // in frames; 0 for up to the last keyframe
  ScalarAnimationMode mode = ScalarAnimationMode::Single;
  std::string name;
  bool startPaused = false;
  std::vector<ScalarAnimationKeyframe> keyframes;  // by frame
  std::vector<ScalarAnimationEvent> events;        // by frame

  float Evaluate(double seconds) const;
  double FrameCount() const;
};

// A curve at a moment. Shared by the runtime context, which advances it once per frame, and by all that read it.
class ScalarAnimationPlayback {
 public:
  explicit ScalarAnimationPlayback(ScalarAnimation curve)
      : animation(std::move(curve)), playing(!animation.startPaused && animation.fps > 0) {}

  void Advance(double dt);
  void Play();
  void Stop();
  void SetFrame(double newFrame);
  float Value() const;

  ScalarAnimation animation;
  double frame = 0;
  double rate = 1.0;  // below 0 it plays backwards
  bool playing = false;
  bool reversed = false;                            // on the way back of a mirrored curve
  std::vector<ScalarAnimationEvent> pendingEvents;  // crossed since the owner of the playback last took them
};

// Three curves with one clock, for what has an x, a y and a z.
struct NodeVec3Animation {
  std::array<std::optional<ScalarAnimation>, 3> curves;
  Vector3f base;  // where a curve is missing
  std::shared_ptr<ScalarAnimationPlayback> clock;

  Vector3f Value() const;
};

// The curve of one component of a setting, if it has one.
std::optional<ScalarAnimation> ResolveScalarAnimation(const nlohmann::json& setting, std::size_t lane);

}  // namespace zadaradud
