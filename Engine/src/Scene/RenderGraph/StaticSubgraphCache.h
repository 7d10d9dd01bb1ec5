#pragma once

#include <cstdint>
#include <span>
#include <string>
#include <vector>

namespace zadaradud::render {

// One pass as the cache sees it.
struct StaticPassDesc {
  std::string target;              // "" for a pass that changes no picture
  std::vector<std::string> reads;  // the targets that it samples
  std::uint32_t flags = 0;         // why its picture changes by itself; 0 when it does not
  // Passes after it find nothing of what the target held before the frame: all of them, or, when it runs only while a
  // layer shows, those of that layer.
  bool begins = false;
  const void* layer = nullptr;
  // More than the colours of the target counts, such as depth: all that is drawn there is needed.
  bool allNeeded = false;
};

enum class PassEffect : std::uint8_t {
  None,  // the target stays as it is
  DrawsOver,
  Begins,  // draws over what this frame drew, while older pictures are of no account
  Replaces,
};

// What a pass comes to in one frame, and all that its picture depends on apart from the targets that it reads.
struct StaticPassSample {
  std::uint64_t hash = 0;
  PassEffect effect = PassEffect::Replaces;
  bool operator==(const StaticPassSample&) const = default;
};

// Tells, frame by frame, whether the frame differs from the one before, and which passes need not run: their target
// still holds the picture that they would draw, or nobody looks at it.
//
// It never judges why something moves. It follows each target's picture through the frame, as a number made of all that
// went into it. A frame that ends with the numbers that it began with changes nothing, and neither would the next one;
// a picture that builds up from frame to frame never comes to that.
//
// Each renderer has one and uses it on the render thread: Compile with every new pass list, SetExecutionOrder whenever
// passes change places, SetTargetPinned for the targets whose textures nobody else uses, and Plan in each frame.
class StaticSubgraphCache {
 public:
  static constexpr std::int64_t kNoTarget = -1;

  struct Target {
    std::string name;
    bool cacheable = false;  // nothing that its pictures depend on changes by itself: worth a texture of its own
    bool passesOn = false;   // unless all that looks at it is what the next picture in it comes from
    bool pinned = false;     // its texture keeps its content between frames
    std::uint64_t pinnedBytes = 0;
  };

  enum Skip : std::uint8_t {
    kRuns = 0,
    kKept = 1,    // what it would draw is there, or those who show it keep their pictures
    kUnseen = 2,  // nobody looks at it before something else takes its place
  };

  void Reset() { *this = {}; }
  // `shown` is the target that is looked at between frames.
  void Compile(std::span<const StaticPassDesc> passes, std::string_view shown);

  // The passes in the order they run in. Ignored unless it names each pass once.
  void SetExecutionOrder(std::span<const std::size_t> order);
  void SetTargetPinned(std::size_t target, bool pinned, std::uint64_t bytes);
  // The next frame differs, whatever its samples say.
  void InvalidateAll();

  // Writes for each pass whether it may be left out, and answers whether the frame differs from the last one. When it
  // does not, no pass has to run. With fewer samples or skip bytes than there are passes, none is left out. Allocates
  // nothing.
  bool Plan(std::span<const StaticPassSample> samples, std::span<std::uint8_t> skip);

  const std::vector<Target>& targets() const { return targets_; }
  std::int64_t passTarget(std::size_t pass) const { return pass < passes_.size() ? passes_[pass].target : kNoTarget; }
  std::uint64_t pinnedBytes() const { return pinnedBytes_; }

 private:
  struct Pass {
    std::int64_t target = kNoTarget;
    std::size_t firstRead = 0, endOfReads = 0;
    bool begins = false;
    const void* layer = nullptr;
  };
  struct Picture {
    std::uint64_t now = 0, before = 0;  // at this point of the frame, and at its start
    std::uint64_t held = 0;             // what a pinned texture really holds; 0 when that is not known
    bool outlivesFrame = false;         // somebody may look at it before it is drawn anew
    bool allNeeded = false;
    // Of one frame, from its start on ...
    bool drawn = false;
    // ... and from its end back.
    bool seen = false, wanted = false, ran = false, leftOut = false;
    bool kept = false;           // it is to go on holding its last picture,
    bool neededEarlier = false;  // but a pass needs the one before that,
    bool neededHalfway = false;  // which is drawn in this frame, too
    bool endsWhole = false;      // all that it holds in the end was drawn
  };

  std::span<const std::size_t> readsOf(const Pass& pass) const {
    return std::span(reads_).subspan(pass.firstRead, pass.endOfReads - pass.firstRead);
  }
  void findCacheableTargets(std::span<const StaticPassDesc> passes);
  void findWhatOutlivesFrames();
  void follow(std::size_t pass, const StaticPassSample& sample);
  bool judgeAll(std::span<const StaticPassSample> samples, std::span<std::uint8_t> skip, bool changed);
  Skip judge(const Pass& pass, const StaticPassSample& sample, bool changed);

  std::vector<Target> targets_;
  std::vector<Picture> pictures_;  // by target
  std::vector<Pass> passes_;
  std::vector<std::size_t> reads_;  // targets, grouped by pass
  std::vector<std::size_t> order_;
  std::int64_t shown_ = kNoTarget;
  std::uint64_t pinnedBytes_ = 0;
  std::uint64_t invalidations_ = 0;
};

}  // namespace zadaradud::render
