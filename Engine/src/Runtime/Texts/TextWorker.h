// The thread that lays a scene's texts out and draws their glyphs, so that no frame waits for it. It begins with the
// first job. All calls come from the thread that owns the scene; the worker sees nothing but the copies in its jobs.
#pragma once

#include <condition_variable>
#include <cstdint>
#include <deque>
#include <functional>
#include <mutex>
#include <optional>
#include <string>
#include <string_view>
#include <thread>
#include <vector>

#include "Scene/Text/TextGlyphBuild.h"
#include "Scene/Text/TextLayerState.h"

namespace zadaradud {

struct FinishedTextLayout {
  std::string layer;
  std::string cacheIdentity;
  std::uint64_t revision = 0;
  std::optional<TextGlyphBuild> glyphs;  // none when the build failed
};

class TextWorker {
 public:
  using GlyphBuilder = std::function<TextGlyphBuild(const TextLayerState&)>;

  explicit TextWorker(GlyphBuilder build) : build_(std::move(build)) {}
  ~TextWorker() { Stop(); }

  // A layer has one job waiting and one result at most: a newer one takes the place of the older.
  void Queue(std::string layer, TextLayerState state, bool wakes = true);
  std::vector<FinishedTextLayout> TakeFinished();
  // Nothing more comes of what was queued for the layer.
  void Forget(std::string_view layer);

  void WaitUntilBuilt();
  // Called on the worker after each result whose job wakes.
  void SetWakeHandler(std::function<void()> handler);
  // For good. Waits for the job in hand, and drops it.
  void Stop();

 private:
  struct Job {
    std::string layer;
    TextLayerState state;
    bool wakes;
  };

  void Run();
  std::optional<Job> AwaitJob();
  FinishedTextLayout Build(const Job& job) const;
  void Publish(FinishedTextLayout result, bool wakes);

  const GlyphBuilder build_;
  std::mutex mutex_;  // guards what follows; never held while building or waking
  std::condition_variable changed_;
  std::deque<Job> pending_;
  std::optional<std::string> inHand_;  // the layer that is being built
  bool inHandForgotten_ = false;
  std::vector<FinishedTextLayout> finished_;
  std::function<void()> wake_;
  bool stopping_ = false;
  std::thread thread_;
};

}  // namespace zadaradud
