#include "Scene/RenderGraph/StaticSubgraphCache.h"

#include <gmock/gmock.h>

#include <algorithm>
#include <map>
#include <numeric>
#include <random>

#include "Scene/RenderGraph/CopyElision.h"
#include "Scene/RenderGraph/StaticHash.h"

namespace zadaradud::render {
namespace {

using ::testing::ElementsAre;

// The cache with all its targets pinned, and samples that a test can change.
struct Frames {
  explicit Frames(std::vector<StaticPassDesc> passes) : samples(passes.size()) {
    cache.Compile(passes);
    for (std::size_t i = 0; i < cache.targets().size(); ++i) cache.SetTargetPinned(i, true, 64);
  }

  std::vector<int> next() {
    std::vector<std::uint8_t> skip(samples.size(), 9);
    cache.Plan(samples, skip);
    return {skip.begin(), skip.end()};
  }

  StaticSubgraphCache cache;
  std::vector<StaticPassSample> samples;
};

TEST(StaticSubgraphCache, RedrawsWhatChangedAndAllThatShowsIt) {
  Frames frames({{"a", {}}, {"b", {"a"}}, {"c", {"file.png"}}, {"", {"b"}}});
  EXPECT_THAT(frames.next(), ElementsAre(0, 0, 0, 0));
  EXPECT_THAT(frames.next(), ElementsAre(1, 1, 1, 0));
  frames.samples[0].hash = 7;
  EXPECT_THAT(frames.next(), ElementsAre(0, 0, 1, 0));
  frames.samples[2].state = 1;
  EXPECT_THAT(frames.next(), ElementsAre(1, 1, 0, 0));
  frames.cache.InvalidateAll();
  EXPECT_THAT(frames.next(), ElementsAre(0, 0, 0, 0));

  frames.cache.SetTargetPinned(0, false, 0);
  EXPECT_EQ(frames.cache.pinnedBytes(), 128u);
  EXPECT_THAT(frames.next(), ElementsAre(0, 1, 1, 0));
  frames.cache.SetTargetPinned(0, true, 64);
  EXPECT_THAT(frames.next(), ElementsAre(0, 1, 1, 0));
  EXPECT_THAT(frames.next(), ElementsAre(1, 1, 1, 0));

  const auto executed = frames.cache.executedPasses();
  frames.samples.pop_back();
  EXPECT_THAT(frames.next(), ElementsAre(0, 0, 0));
  EXPECT_EQ(frames.cache.executedPasses(), executed);
}

TEST(StaticSubgraphCache, NeverKeepsWhatChangesByItselfOrFeedsBack) {
  Frames frames({{"moving", {}, 0x1}, {"shows it", {"moving"}}, {"x", {"y"}}, {"y", {"x"}}, {"self", {"self"}}});
  frames.next();
  EXPECT_THAT(frames.next(), ElementsAre(0, 0, 0, 0, 0));
}

TEST(StaticSubgraphCache, DrawsOnceMoreWhenAPassSawTheFrameBefore) {
  // The first pass shows what the second one left in the frame before: nothing at first, then a picture.
  Frames frames({{"screen", {"history"}}, {"history", {}}});
  EXPECT_THAT(frames.next(), ElementsAre(0, 0));
  EXPECT_THAT(frames.next(), ElementsAre(0, 1));
  EXPECT_THAT(frames.next(), ElementsAre(1, 1));

  frames.cache.SetExecutionOrder(std::vector<std::size_t>{1, 1});
  EXPECT_THAT(frames.next(), ElementsAre(1, 1));
  frames.cache.SetExecutionOrder(std::vector<std::size_t>{1, 0});
  EXPECT_THAT(frames.next(), ElementsAre(0, 1));
  EXPECT_THAT(frames.next(), ElementsAre(1, 1));
}

TEST(StaticSubgraphCache, KeepsDrawingATargetThatIsNeededHalfway) {
  // Two layers share one buffer, and only the second layer's picture changes.
  Frames frames({{"buffer", {}}, {"layer 1", {"buffer"}}, {"buffer", {}}, {"layer 2", {"buffer"}}});
  frames.next();
  EXPECT_THAT(frames.next(), ElementsAre(0, 1, 0, 1));
}

// Random passes, run twice: as they are, and with every saving that the planners allow. A target's picture is a number
// made of all that went into it, so any wrong saving shows.
class Simulation {
 public:
  explicit Simulation(std::uint32_t seed) : random_(seed) {
    const int names = 2 + below(6);
    const auto name = [&] { return "t" + std::to_string(below(names)); };
    for (int i = 0, count = 2 + below(12); i < count; ++i) {
      ElisionPassDesc pass;
      pass.target = below(12) == 0 ? "" : name();
      if (below(4) == 0 && !pass.target.empty()) {
        pass.kind = ElisionPassDesc::Kind::Copy;
        pass.reads = {name()};
        pass.aliasable = below(4) > 0;
      } else {
        for (int k = below(3); k > 0; --k) pass.reads.push_back(name());
      }
      passes_.push_back(pass);
      inputs_.push_back(below(4));
      changing_.push_back(below(8) == 0);
    }
    order_.resize(passes_.size());
    std::iota(order_.begin(), order_.end(), 0);
  }

  void leaveOutCopies() {
    elision_ = PlanCopyElision(passes_);
    for (std::size_t i = 0; i < passes_.size(); ++i) {
      if (elision_[i] == CopyPlan::Alias) aliases_[passes_[i].target] = passes_[i].reads.front();
    }
  }

  void compile() {
    elision_.resize(passes_.size(), CopyPlan::Keep);
    std::vector<StaticPassDesc> descs;
    for (std::size_t i = 0; i < passes_.size(); ++i) {
      StaticPassDesc desc{passes_[i].target, {}, changing_[i] ? 1u : 0u};
      for (const std::string& name : passes_[i].reads) desc.reads.emplace_back(ResolveCopyAliasKey(aliases_, name));
      descs.push_back(elision_[i] == CopyPlan::Keep ? desc : StaticPassDesc{});
    }
    cache_.Compile(descs);
    for (std::size_t i = 0; i < cache_.targets().size(); ++i) cache_.SetTargetPinned(i, below(5) > 0, 1);
  }

  void reorder() {
    std::shuffle(order_.begin(), order_.end(), random_);
    cache_.SetExecutionOrder(order_);
  }

  void runFrame() {
    for (std::size_t i = 0; i < passes_.size(); ++i) {
      if (changing_[i] || below(20) == 0) inputs_[i] = random_();
    }
    std::vector<StaticPassSample> samples;
    for (std::size_t i = 0; i < passes_.size(); ++i) samples.push_back({changing_[i] ? 0 : inputs_[i], 0});
    std::vector<std::uint8_t> skip(passes_.size());
    cache_.Plan(samples, skip);
    for (std::size_t i = 0; i < passes_.size(); ++i) skip[i] |= elision_[i] != CopyPlan::Keep;
    saved += std::count(skip.begin(), skip.end(), 1);

    draw(plain_, std::vector<std::uint8_t>(passes_.size()), {});
    draw(saving_, skip, aliases_);
  }

  // Compares all that some pass looks at, and the pictures of the passes whose target nobody keeps.
  ::testing::AssertionResult samePictures() const {
    const auto shown = [](const Pictures& pictures, std::string_view name) {
      const auto picture = pictures.find(std::string(name));
      return picture == pictures.end() ? 0 : picture->second;
    };
    for (std::size_t i = 0; i < passes_.size(); ++i) {
      std::vector<std::string> names = passes_[i].reads;
      names.push_back("#" + std::to_string(i));
      for (const std::string& name : names) {
        if (shown(plain_, name) == shown(saving_, ResolveCopyAliasKey(aliases_, name))) continue;
        return ::testing::AssertionFailure() << name << ", of pass " << i;
      }
    }
    return ::testing::AssertionSuccess();
  }

  long saved = 0;

 private:
  using Pictures = std::map<std::string, std::uint64_t>;

  int below(int n) { return static_cast<int>(random_() % n); }

  void draw(Pictures& pictures, const std::vector<std::uint8_t>& skip, const CopyAliases& aliases) const {
    std::map<std::string, bool> drawn;
    for (const std::size_t i : order_) {
      const ElisionPassDesc& pass = passes_[i];
      const std::string target = pass.target.empty() ? "#" + std::to_string(i) : pass.target;
      const bool first = !std::exchange(drawn[target], true);
      if (skip[i]) continue;
      std::uint64_t picture = inputs_[i] + 1;
      for (const std::string& name : pass.reads) {
        const std::uint64_t source = pictures[std::string(ResolveCopyAliasKey(aliases, name))];
        picture = pass.kind == ElisionPassDesc::Kind::Copy ? source : StaticHashMix(picture, source);
      }
      // The first draw of a frame clears its target, and the others draw over what is there.
      const bool replaces = first || pass.kind == ElisionPassDesc::Kind::Copy;
      pictures[target] = replaces ? picture : StaticHashMix(pictures[target], picture);
    }
  }

  std::mt19937 random_;
  std::vector<ElisionPassDesc> passes_;
  std::vector<std::uint64_t> inputs_;
  std::vector<char> changing_;
  std::vector<std::size_t> order_;
  std::vector<CopyPlan> elision_;
  CopyAliases aliases_;
  StaticSubgraphCache cache_;
  Pictures plain_, saving_;
};

TEST(StaticSubgraphCache, SavesWorkWithoutChangingAnyPicture) {
  long saved = 0;
  for (std::uint32_t seed = 0; seed < 4000; ++seed) {
    Simulation simulation(seed);
    const bool reorders = seed % 2 == 0;
    if (!reorders) simulation.leaveOutCopies();
    simulation.compile();
    for (int frame = 0; frame < 20; ++frame) {
      if (reorders && frame % 4 == 0) simulation.reorder();
      simulation.runFrame();
      ASSERT_TRUE(simulation.samePictures()) << "seed " << seed << ", frame " << frame;
    }
    saved += simulation.saved;
  }
  EXPECT_GT(saved, 10000);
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
