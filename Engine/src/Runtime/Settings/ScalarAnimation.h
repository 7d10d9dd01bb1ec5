// Keyframe curves, and how they are played.
#pragma once

#include <cstddef>
#include <cstdint>
#include <nlohmann/json_fwd.hpp>
#include <optional>
#include <string>
#include <utility>
#include <vector>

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
  float baseValue = 0;  // where there is no curve to read, and before a curve that is played once
  double fps = 0;       // a curve without speed stands still
  double length = 0;    // in frames; 0 for up to the last keyframe
  ScalarAnimationMode mode = ScalarAnimationMode::Single;
  std::string name;
  bool startPaused = false;
  std::vector<ScalarAnimationKeyframe> keyframes;  // by frame
  std::vector<ScalarAnimationEvent> events;        // by frame

  float Evaluate(double seconds) const;
  float EvaluateFrame(double frame) const { return Evaluate(fps > 0 ? frame / fps : 0); }
  double FrameCount() const;  // the length in force
  bool Wraps() const { return mode != ScalarAnimationMode::Single && FrameCount() > 0; }
};

// A curve at a moment. Shared by the runtime context, which advances it once per frame, and by all that read it.
class ScalarAnimationPlayback {
 public:
  explicit ScalarAnimationPlayback(ScalarAnimation curve)
      : animation(std::move(curve)), playing(!animation.startPaused && animation.fps > 0) {}

  // Moves on by a time in seconds and notes the events that it passes.
  void Advance(double dt);
  void Play();  // a curve that is played once starts anew from where it ended
  void Stop();  // back to the start
  void SetFrame(double newFrame);
  float Value() const;

  ScalarAnimation animation;
  double frame = 0;
  double rate = 1.0;  // below 0 it plays backwards
  bool playing = false;
  bool reversed = false;                            // on the way back of a mirrored curve
  std::vector<ScalarAnimationEvent> pendingEvents;  // crossed since the owner of the playback last took them
};

// The curve of one component of a setting, 0 to 3, if it has one.
std::optional<ScalarAnimation> ResolveScalarAnimation(const nlohmann::json& setting, std::size_t lane);

}  // namespace zadaradud
