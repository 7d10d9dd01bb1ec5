#include "Scene/RenderGraph/StaticSubgraphCache.h"

#include <gmock/gmock.h>

#include <algorithm>
#include <array>
#include <map>
#include <numeric>
#include <random>

#include "Scene/RenderGraph/CopyElision.h"
#include "Scene/RenderGraph/StaticHash.h"

namespace zadaradud::render {
namespace {

using ::testing::ElementsAre;

constexpr int kRuns = StaticSubgraphCache::kRuns, kKept = StaticSubgraphCache::kKept,
              kUnseen = StaticSubgraphCache::kUnseen;

StaticPassDesc Clears(std::string target, std::vector<std::string> reads = {}, std::uint32_t flags = 0) {
  return {std::move(target), std::move(reads), flags, true};
}

// The cache with all targets pinned that are worth it, and samples that a test can change. "screen" is shown.
struct Frames {
  explicit Frames(std::vector<StaticPassDesc> passes) : samples(passes.size()) {
    cache.Compile(passes, "screen");
    for (std::size_t i = 0; i < cache.targets().size(); ++i)
      cache.SetTargetPinned(i, cache.targets()[i].cacheable && !cache.targets()[i].passesOn, 64);
  }

  std::vector<int> next() {
    std::vector<std::uint8_t> skip(samples.size(), 9);
    differs = cache.Plan(samples, skip);
    return {skip.begin(), skip.end()};
  }

  StaticSubgraphCache cache;
  std::vector<StaticPassSample> samples;
  bool differs = true;
};

TEST(StaticSubgraphCache, RedrawsWhatChangedAndAllThatShowsIt) {
  Frames frames({Clears("a"), Clears("b", {"a"}), Clears("c", {"file.png"}), Clears("screen", {"b", "c"})});
  EXPECT_THAT(frames.next(), ElementsAre(kRuns, kRuns, kRuns, kRuns));
  EXPECT_THAT(frames.next(), ElementsAre(kKept, kKept, kKept, kKept));
  EXPECT_FALSE(frames.differs);
  frames.samples[0].hash = 7;
  EXPECT_THAT(frames.next(), ElementsAre(kRuns, kRuns, kKept, kRuns));
  frames.samples[3].effect = PassEffect::None;
  EXPECT_FALSE((frames.next(), frames.differs)) << "the screen stays as it is";
  frames.samples[3] = {9, PassEffect::Replaces};
  EXPECT_THAT(frames.next(), ElementsAre(kKept, kKept, kKept, kRuns));
  frames.cache.InvalidateAll();
  EXPECT_THAT(frames.next(), ElementsAre(kRuns, kRuns, kRuns, kRuns));

  frames.cache.SetTargetPinned(0, false, 0);
  EXPECT_EQ(frames.cache.pinnedBytes(), 3 * 64u);
  frames.samples[3].hash = 1;
  EXPECT_THAT(frames.next(), ElementsAre(kKept, kKept, kKept, kRuns)) << "who shows it keeps its picture";

  frames.samples.pop_back();
  EXPECT_THAT(frames.next(), ElementsAre(kRuns, kRuns, kRuns));
}

TEST(StaticSubgraphCache, RestsUnderWhatReadsTheScreenButNotWhereAPictureBuildsUp) {
  Frames glow({Clears("screen"), Clears("bright", {"screen"}), {"screen", {"bright"}}});
  glow.samples[2].effect = PassEffect::DrawsOver;
  glow.next();
  EXPECT_FALSE((glow.next(), glow.differs));
  glow.samples[0].hash = 1;
  EXPECT_THAT(glow.next(), ElementsAre(kRuns, kRuns, kRuns));

  Frames trail({Clears("now", {"before"}), Clears("before", {"now"}), Clears("screen", {"now"})});
  Frames noClear({StaticPassDesc{"screen"}});
  noClear.samples[0].effect = PassEffect::DrawsOver;
  for (Frames* frames : {&trail, &noClear})
    for (int frame = 0; frame < 5; ++frame) EXPECT_TRUE((frames->next(), frames->differs));
}

TEST(StaticSubgraphCache, DrawsOnceMoreWhenAPassSawTheFrameBefore) {
  // The first pass shows what the second one left in the frame before: nothing at first, then a picture.
  Frames frames({Clears("screen", {"history"}), Clears("history")});
  EXPECT_THAT(frames.next(), ElementsAre(kRuns, kRuns));
  EXPECT_THAT(frames.next(), ElementsAre(kRuns, kKept));
  EXPECT_FALSE((frames.next(), frames.differs));

  frames.cache.SetExecutionOrder(std::vector<std::size_t>{1, 1});
  EXPECT_FALSE((frames.next(), frames.differs));
  frames.samples[1].hash = 5;
  frames.cache.SetExecutionOrder(std::vector<std::size_t>{1, 0});
  EXPECT_THAT(frames.next(), ElementsAre(kRuns, kRuns));
  EXPECT_FALSE((frames.next(), frames.differs));
}

// A layer with three effects, and something else moves.
TEST(StaticSubgraphCache, KeepsTheLastOfTwoTargetsThatEffectsTakeTurnsIn) {
  Frames frames({Clears("a"), Clears("b", {"a"}), Clears("a", {"b"}), Clears("screen", {"a"})});
  EXPECT_EQ(frames.cache.pinnedBytes(), 2 * 64u) << "nobody else looks at b";
  frames.next();
  frames.samples[3].hash = 1;
  EXPECT_THAT(frames.next(), ElementsAre(kKept, kKept, kKept, kRuns));
  frames.samples[2].hash = 1;
  EXPECT_THAT(frames.next(), ElementsAre(kRuns, kRuns, kRuns, kRuns));

  Frames moving({Clears("a"), Clears("b", {"a"}, 1), Clears("a", {"b"}), Clears("screen", {"a"})});
  EXPECT_EQ(moving.cache.pinnedBytes(), 0u);
}

// Two layers share one buffer, and something else moves.
TEST(StaticSubgraphCache, ASharedBufferIsDrawnForThoseWhoNeedIt) {
  Frames frames({Clears("buffer"), Clears("layer 1", {"buffer"}), Clears("buffer"), Clears("layer 2", {"buffer"}),
                 Clears("screen", {"layer 1", "layer 2"})});
  frames.next();
  frames.samples[4].hash = 1;
  EXPECT_THAT(frames.next(), ElementsAre(kKept, kKept, kKept, kKept, kRuns));
  frames.samples[0].hash = 1;
  EXPECT_THAT(frames.next(), ElementsAre(kRuns, kRuns, kKept, kKept, kRuns));
}

TEST(StaticSubgraphCache, LeavesOutWhatNobodySees) {
  Frames frames({Clears("shimmer", {}, 1), {"screen", {"shimmer"}}, Clears("other")});
  frames.samples[1].effect = PassEffect::None;
  EXPECT_THAT(frames.next(), ElementsAre(kUnseen, kRuns, kUnseen));
  frames.samples[0].hash = 1;
  EXPECT_THAT(frames.next(), ElementsAre(kUnseen, kRuns, kUnseen));
  EXPECT_FALSE(frames.differs);
  frames.samples[1].effect = PassEffect::DrawsOver;
  EXPECT_THAT(frames.next(), ElementsAre(kRuns, kRuns, kUnseen));
}

// Random passes of random layers, run twice: as they are, and with every saving that the planners allow. A target's
// picture is a number made of all that went into it, so any wrong saving shows.
class Simulation {
 public:
  Simulation(std::uint32_t seed, bool reorders) : random_(seed), reorders_(reorders) {
    const int names = 2 + below(6);
    const auto name = [&] { return "t" + std::to_string(below(names)); };
    for (int i = 0, count = 2 + below(12); i < count; ++i) {
      Step& step = steps_.emplace_back();
      step.pass.target = name();
      if (below(4) == 0) {
        step.pass.kind = ElisionPassDesc::Kind::Copy;
        step.pass.reads = {name()};
        step.pass.aliasable = below(4) > 0;
      } else {
        for (int k = below(3); k > 0; --k) step.pass.reads.push_back(name());
        step.effect = std::array{PassEffect::DrawsOver, PassEffect::Begins, PassEffect::Replaces}[below(3)];
        step.layer = below(4);
      }
      step.changing = below(8) == 0;
    }
    order_.resize(steps_.size());
    std::iota(order_.begin(), order_.end(), 0);
  }

  void leaveOutCopies() {
    std::vector<ElisionPassDesc> passes;
    for (const Step& step : steps_) passes.push_back(step.pass);
    passes.push_back({ElisionPassDesc::Kind::Output, {}, {"t0"}});
    elision_ = PlanCopyElision(passes);
    for (std::size_t i = 0; i < steps_.size(); ++i)
      if (elision_[i] == CopyPlan::Alias) aliases_[passes[i].target] = passes[i].reads.front();
  }

  void compile() {
    elision_.resize(steps_.size(), CopyPlan::Keep);
    std::vector<StaticPassDesc> descs;
    for (std::size_t i = 0; i < steps_.size(); ++i) {
      const Step& step = steps_[i];
      StaticPassDesc desc{.target = step.pass.target,
                          .flags = step.changing ? 1u : 0u,
                          .begins = step.effect != PassEffect::DrawsOver,
                          .layer = step.effect == PassEffect::Begins ? &hidden_[step.layer] : nullptr,
                          .allNeeded = reorders_};
      for (const std::string& name : step.pass.reads) desc.reads.emplace_back(ResolveCopyAliasKey(aliases_, name));
      descs.push_back(elision_[i] == CopyPlan::Keep ? desc : StaticPassDesc{});
    }
    cache_.Compile(descs, ResolveCopyAliasKey(aliases_, "t0"));
    for (std::size_t i = 0; i < cache_.targets().size(); ++i) cache_.SetTargetPinned(i, below(5) > 0, 1);
  }

  void reorder() {
    std::shuffle(order_.begin(), order_.end(), random_);
    cache_.SetExecutionOrder(order_);
  }

  void runFrame() {
    for (bool& hidden : hidden_) hidden ^= below(10) == 0;
    std::vector<StaticPassSample> samples;
    for (Step& step : steps_) {
      if (step.changing || below(20) == 0) step.input = random_();
      step.draws = !hidden_[step.layer] || step.pass.kind == ElisionPassDesc::Kind::Copy;
      const bool does = step.draws || step.effect == PassEffect::Replaces;  // a clear
      samples.push_back({step.draws ? step.input : 1, does ? step.effect : PassEffect::None});
    }
    std::vector<std::uint8_t> skip(steps_.size());
    differs += cache_.Plan(samples, skip);
    for (std::size_t i = 0; i < steps_.size(); ++i) skip[i] |= elision_[i] != CopyPlan::Keep;
    saved += std::ranges::count_if(skip, [](std::uint8_t how) { return how != 0; });

    draw(plain_, std::vector<std::uint8_t>(steps_.size()), {});
    draw(saving_, skip, aliases_);
  }

  bool samePicture() { return plain_["t0"] == saving_[std::string(ResolveCopyAliasKey(aliases_, "t0"))]; }

  long saved = 0, differs = 0;

 private:
  using Pictures = std::map<std::string, std::uint64_t>;
  struct Step {
    ElisionPassDesc pass;
    PassEffect effect = PassEffect::Replaces;
    int layer = 0;
    bool changing = false, draws = false;
    std::uint64_t input = 0;
  };

  int below(int n) { return static_cast<int>(random_() % n); }

  void draw(Pictures& pictures, const std::vector<std::uint8_t>& skip, const CopyAliases& aliases) const {
    std::map<std::string, bool> drawn;
    for (const std::size_t i : order_) {
      const Step& step = steps_[i];
      if (skip[i] || (!step.draws && step.effect != PassEffect::Replaces)) continue;
      std::uint64_t picture = 1;
      if (step.draws) {
        picture = step.input + 2;
        for (const std::string& name : step.pass.reads) {
          const std::uint64_t source = pictures[std::string(ResolveCopyAliasKey(aliases, name))];
          picture = step.pass.kind == ElisionPassDesc::Kind::Copy ? source : StaticHashMix(picture * 3, source);
        }
      }
      const bool replaces =
          step.effect == PassEffect::Replaces || (step.effect == PassEffect::Begins && !drawn[step.pass.target]);
      std::uint64_t& target = pictures[step.pass.target];
      target = replaces ? picture : StaticHashMix(target * 3, picture);
      drawn[step.pass.target] = true;
    }
  }

  std::mt19937 random_;
  const bool reorders_;
  std::vector<Step> steps_;
  std::array<bool, 4> hidden_{};
  std::vector<std::size_t> order_;
  std::vector<CopyPlan> elision_;
  CopyAliases aliases_;
  StaticSubgraphCache cache_;
  Pictures plain_, saving_;
};

TEST(StaticSubgraphCache, SavesWorkWithoutChangingThePicture) {
  long saved = 0, differs = 0;
  for (std::uint32_t seed = 0; seed < 4000; ++seed) {
    const bool reorders = seed % 2 == 0;
    Simulation simulation(seed, reorders);
    if (!reorders) simulation.leaveOutCopies();
    simulation.compile();
    for (int frame = 0; frame < 20; ++frame) {
      if (reorders && frame % 4 == 0) simulation.reorder();
      simulation.runFrame();
      ASSERT_TRUE(simulation.samePicture()) << "seed " << seed << ", frame " << frame;
    }
    saved += simulation.saved;
    differs += simulation.differs;
  }
  EXPECT_GT(saved, 10000);
  EXPECT_LT(differs, 4000 * 18);
}

TEST(StaticHash, TakesWholeWordsThenTheRestThenTheLength) {
  const unsigned char bytes[] = {1, 2, 3, 4, 5, 6, 7, 8, 9, 10, 11, 12};
  const std::uint64_t words = StaticHashMix(StaticHashMix(5, 0x0807060504030201), 0x0c0b0a09);
  EXPECT_EQ(StaticHashBytes(5, bytes, sizeof bytes), StaticHashMix(words, 12));
  EXPECT_EQ(StaticHashMix(0, 0), 0u);
  EXPECT_EQ(StaticHashMix(0, 1), 0x5692161d100b05e5u);
}

}  // namespace
}  // namespace zadaradud::render
