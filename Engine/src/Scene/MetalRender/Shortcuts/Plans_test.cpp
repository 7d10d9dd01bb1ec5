#include <gmock/gmock.h>

#include <sstream>

#include "Scene/MetalRender/Shortcuts/TargetSharing.h"
#include "Scene/MetalRender/Shortcuts/TradePlan.h"
#include "Scene/SceneNode.h"

namespace zadaradud::metal {
namespace {

using ::testing::ElementsAre;
using ::testing::IsEmpty;
using ::testing::Pair;

// Passes in a few letters, one word each. Targets are single letters, and the scene's picture is O:
//   A=BC  a draw that clears A and reads B and C      A+B  one that loads A      A?B  one that does not care
//   A<B   a copy of B into A
class Passes {
 public:
  explicit Passes(const std::string& text) {
    std::istringstream words(text);
    for (std::string word; words >> word;) {
      ScenePassDescription& pass = graph.passes.emplace_back();
      pass.kind = word[1] == '<' ? MetalPassKind::Copy : MetalPassKind::Draw;
      pass.target = word.substr(0, 1);
      pass.loadAction = word[1] == '=' ? gpu::Load::Clear : word[1] == '+' ? gpu::Load::Load : gpu::Load::DontCare;
      for (const char read : word.substr(2)) (word[1] == '<' ? pass.source : pass.textures.emplace_back()) = read;
      list.elided.push_back(false);
      for (const char letter : word) list.targets[{letter}];
    }
  }

  void runAs(std::vector<std::size_t> order) {
    graph.steps.resize(order.size());
    for (std::size_t step = 0; step < order.size(); ++step) graph.steps[order[step]] = step;
    graph.order = std::move(order);
  }

  TradePlan plan() const {
    TradePlan plan;
    PlanFeedbackSwaps(list, plan);
    PlanPooledTrades(list, plan);
    PlanCopyTrades(list, plan);
    return plan;
  }

  // What becomes of the copies that are not made.
  std::string trades() const {
    const TradePlan planned = plan();
    std::string text;
    for (const FeedbackSwap& swap : planned.swaps) {
      text += (text.empty() ? "" : ", ") + swap.destination;
      if (swap.pool)
        text += " in a pool of " + std::to_string(planned.pools[*swap.pool].spares + 1);
      else
        text += swap.copyTrade ? " after step " + std::to_string(swap.tradeSlot) : " swaps";
      if (swap.settleNeeded) text += " and settles";
    }
    return text;
  }

  CompiledGraph graph;
  PassList list{graph, "O"};
};

TEST(TargetSharing, GivesOneTextureToTargetsWhoseTimesDoNotMeet) {
  EXPECT_THAT(PlanTargetSharing(Passes("A= O=A B= O+B C= O+C").list),
              ::testing::UnorderedElementsAre(Pair("B", "A"), Pair("C", "A")));
  for (const char* passes : {"A= B=A O=B", "A= O=A B+ O+B", "A= O=A B? O+B", "A= O=A O+B B=", "A= O=A B= C<B O+C"})
    EXPECT_THAT(PlanTargetSharing(Passes(passes).list), IsEmpty()) << passes;

  const std::function<void(TargetFacts&)> reasons[] = {
      [](TargetFacts& b) { b.pinned = true; },   [](TargetFacts& b) { b.persistent = true; },
      [](TargetFacts& b) { b.hasDepth = true; }, [](TargetFacts& b) { b.shape.levels = 2; },
      [](TargetFacts& b) { b.shape.width = 2; }, [](TargetFacts& b) { b.shape.format = gpu::Format::R8; }};
  for (const auto& reason : reasons) {
    Passes passes("A= O=A B= O+B");
    reason(passes.list.targets["B"]);
    EXPECT_THAT(PlanTargetSharing(passes.list), IsEmpty()) << &reason - reasons;
  }
}

TEST(TargetSharing, FollowsTheOrderInWhichPassesRunAndMayComeToRun) {
  Passes passes("A= O=A B= O+B");
  passes.runAs({0, 2, 1, 3});
  EXPECT_THAT(PlanTargetSharing(passes.list), IsEmpty());

  SceneNode first, second;
  passes.runAs({2, 3, 0, 1});
  passes.graph.layersMove = true;
  for (std::size_t i = 0; i < 4; ++i) passes.graph.passes[i].owner = i < 2 ? &first : &second;
  EXPECT_THAT(PlanTargetSharing(passes.list), ElementsAre(Pair("A", "B")));
  passes.graph.passes[3].owner = &first;
  EXPECT_THAT(PlanTargetSharing(passes.list), IsEmpty()) << "two layers use B, and others may come between them";
}

TEST(TradePlan, ReplacesACopyWhereNobodyCouldTell) {
  const std::pair<const char*, const char*> cases[] = {
      {"O= D<O O+D", "D in a pool of 2"},
      {"O= D<O O+D E<O O+E", "D in a pool of 2, E in a pool of 2"},
      {"O= D<O O+ E<O O+DE", "D in a pool of 3, E in a pool of 3"},
      {"O= D<O O+ E<O O+", "D in a pool of 2, E in a pool of 2"},  // nobody reads them
      {"O=D D<O O+", "D swaps"},                                   // it is read in the next frame
      {"O= D<O O+D D+ O+D", "D swaps"},
      {"S= D<S O=S O+S O+D S=", "D after step 3"},
      {"S= D<S O=D O+S S=", ""},
      {"S= D<S O=SD", ""},
      {"S= D<S E<S O=DE", "E after step 2"},
      {"S= D<S D+ S+ O=DS", ""},
      {"S=D D<S O=D", "D after step 1"},
      {"S?D D<S O=D", "D after step 1 and settles"},
      {"S?D D<S D+ O=D", ""},
      {"O=S S? D<S O+D", ""},  // the next frame looks at the source first
      {"O=D D<O", ""},
      {"S? D<S E<D D= O=E", "E in a pool of 2"}};
  for (const auto& [passes, expected] : cases) EXPECT_EQ(Passes(passes).trades(), expected) << passes;
}

TEST(TradePlan, LeavesAloneWhatOthersCountOn) {
  const std::function<void(TargetFacts&)> reasons[] = {
      [](TargetFacts& d) { d.cacheable = true; }, [](TargetFacts& d) { d.alone = false; },
      [](TargetFacts& d) { d.shape.width = 2; }, [](TargetFacts& d) { d.shape.levels = 2; }};
  for (const char* text : {"O= D<O O+D", "S=D D<S O=D"}) {
    for (const auto& reason : reasons) {
      Passes passes(text);
      reason(passes.list.targets["D"]);
      EXPECT_EQ(passes.trades(), "") << text << ", " << &reason - reasons;
    }
  }
}

TEST(TradePlan, KnowsWhenAnotherOrderForbidsAnExchange) {
  Passes passes("O= D<O O+D A=O");
  TradePlan plan = passes.plan();
  ASSERT_EQ(plan.swaps.at(0).nextWriter, 2u);
  passes.runAs({0, 1, 3, 2});
  RefreshTradeOrder(passes.graph, plan);
  EXPECT_EQ(plan.swaps[0].nextWriter, std::nullopt);
  EXPECT_EQ(plan.swaps[0].lastRead, 3u);
}

}  // namespace
}  // namespace zadaradud::metal
