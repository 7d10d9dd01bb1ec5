#pragma once

#include <cstdint>
#include <span>
#include <string>
#include <vector>

namespace zadaradud::render {

// One pass as the cache sees it.
struct StaticPassDesc {
  std::string target;  // "" for a pass whose result cannot be kept
  // The targets that it samples, and its own when it draws over what that held before the frame.
  std::vector<std::string> reads;
  std::uint32_t flags = 0;  // why its picture changes by itself; 0 when it does not
};

// What a pass's picture depends on this frame, apart from the targets that it reads.
struct StaticPassSample {
  std::uint64_t hash = 0;
  std::uint8_t state = 0;
};

// Tells, frame by frame, which passes need not run because their target still holds the picture they would draw.
//
// Each renderer has one and uses it on the render thread: Compile with every new pass list, SetExecutionOrder whenever
// passes change places, SetTargetPinned for the targets whose textures nobody else uses, and Plan in each frame.
class StaticSubgraphCache {
 public:
  static constexpr std::int64_t kNoTarget = -1;

  struct Target {
    std::string name;
    bool cacheable = false;  // nothing that its picture depends on changes by itself
    // A pass needs what the target holds halfway through, which is gone if its writers are left out.
    bool readBetweenWrites = false;
    bool pinned = false;  // its texture keeps its content between frames
    bool valid = false;   // and that content belongs to the last signature
    std::uint64_t pinnedBytes = 0;
  };

  void Reset();
  void Compile(std::span<const StaticPassDesc> passes);

  // The passes in the order they run in. Ignored unless it names each pass once.
  void SetExecutionOrder(std::span<const std::size_t> order);
  void SetTargetPinned(std::size_t target, bool pinned, std::uint64_t bytes);
  // Every pass runs in the next frame.
  void InvalidateAll();

  // Writes 1 for each pass that may be left out this frame and 0 for the others. With fewer samples or skip bytes than
  // there are passes, none is left out. Allocates nothing.
  void Plan(std::span<const StaticPassSample> samples, std::span<std::uint8_t> skip);

  // Only passes with a cacheable target need a real sample.
  const std::vector<Target>& targets() const { return targets_; }
  std::int64_t passTarget(std::size_t pass) const { return pass < passTarget_.size() ? passTarget_[pass] : kNoTarget; }

  std::uint64_t executedPasses() const { return executedPasses_; }
  std::uint64_t skippedPasses() const { return skippedPasses_; }
  std::uint64_t pinnedBytes() const { return pinnedBytes_; }

 private:
  struct Read {
    std::size_t pass;
    std::size_t source;             // the target read
    std::size_t writersBefore = 0;  // of the source, that run before this pass; with none it sees the last frame's
  };
  struct Range {
    std::size_t begin = 0, end = 0;
  };

  void collectWritersAndReads(std::span<const StaticPassDesc> passes);
  void findCacheableTargets(std::span<const StaticPassDesc> passes);
  void applyOrder();
  std::uint64_t sign(std::size_t target, std::span<const StaticPassSample> samples) const;
  bool holdsItsPicture(std::size_t target) const;

  std::vector<Target> targets_;
  std::vector<std::int64_t> passTarget_;
  std::vector<std::size_t> position_;  // by pass, when it runs

  // Flat lists, grouped by target: who writes it, in the order of running, and what these passes read. The reads of
  // passes without a target stand after the last group.
  std::vector<std::size_t> writers_;
  std::vector<Range> writersOf_;
  std::vector<Read> reads_;
  std::vector<Range> readsOf_;

  std::vector<std::size_t> signingOrder_;  // the cacheable targets, each after those that it reads
  // By target. The shape tells which version of what each writer sees: all that depends on the order of the passes.
  std::vector<std::uint64_t> shape_;
  std::vector<std::uint64_t> signature_;
  std::vector<std::uint64_t> storedSignature_;

  std::uint64_t executedPasses_ = 0;
  std::uint64_t skippedPasses_ = 0;
  std::uint64_t pinnedBytes_ = 0;
};

}  // namespace zadaradud::render
