#pragma once

#include <functional>

namespace zadaradud::metal {

// Which of its savings a renderer uses. None of them changes the picture; they are turned off to find a fault, or to
// measure what one is worth. Each has an environment variable, ZORVANE_ and the name beside it, that "0" turns off.
struct RendererSwitches {
  bool storeElision = true;          // ATTACHMENT_STORE_ELISION: depth and samples that nobody reads are not kept
  bool presentFeedback = true;       // PRESENT_FEEDBACK: the counters tell how regularly pictures are shown
  bool vsyncPacing = true;           // VSYNC_PACING: each picture stays on the screen for its time
  bool videoReuse = true;            // VIDEO_REUSE: what shows a video is kept until that has a new picture
  bool audioReuse = true;            // AUDIO_REUSE: what follows the sound is kept while that stays the same
  bool overwriteLoadElision = true;  // OVERWRITE_LOAD_ELISION: what a draw covers wholly is not loaded
  bool skipNoopDraws = true;         // SKIP_NOOP_DRAWS: what leaves no trace on its target is not drawn
  bool hiddenLayerWork = true;       // HIDDEN_LAYER_WORK: what nobody sees is not drawn
  bool targetSharing = true;         // METAL_TARGET_SHARING: targets take turns in one texture
  bool copyTrades = true;            // COPY_TRADES: a source that is read again still changes textures with its copy
  // FEEDBACK_COPIES, the other way round: anything but "" and "0" forbids feedback swaps and their pools.
  bool feedbackCopies = false;
};

// `variable` answers like getenv.
RendererSwitches ReadRendererSwitches(const std::function<const char*(const char* name)>& variable);
// Those of this process, read once.
const RendererSwitches& RendererSwitchesOfEnvironment();

}  // namespace zadaradud::metal
