#include "Scene/RenderGraph/RenderGraph.h"

#include <gmock/gmock.h>

#include <algorithm>
#include <filesystem>
#include <fstream>
#include <map>
#include <random>
#include <sstream>

#include "Scene/RenderGraph/RenderGraphBuilder.h"
#include "Scene/RenderGraph/StaticHash.h"

namespace zadaradud::rg {
namespace {

using ::testing::ElementsAre;
using ::testing::IsEmpty;

// A graph whose passes are told by what they read and write.
struct Recorder {
  PassNode* pass(std::string_view name, std::vector<std::string> reads, std::vector<std::string> writes) {
    PassNode* const pass = graph.createPassNode(name, PassNode::Type::Draw);
    RenderGraphBuilder builder(graph);
    builder.setWorkPassNode(pass);
    for (const std::string& key : reads) builder.read(builder.createTexNode({key, key}, false));
    for (const std::string& key : writes) builder.write(builder.createTexNode({key, key}, true));
    return pass;
  }

  std::vector<std::string> order() const {
    std::vector<std::string> names;
    for (const std::size_t id : graph.topologicalOrder()) names.emplace_back(graph.getPassNode(id)->name);
    return names;
  }

  RenderGraph graph;
};

std::vector<std::size_t> ids(std::initializer_list<const DependencyGraph::Node*> nodes) {
  std::vector<std::size_t> ids;
  for (const auto* node : nodes) ids.push_back(node->id);
  return ids;
}

TEST(RenderGraph, KeepsTheOrderOfIndependentPassesButDrawsIntoOneTargetAtATime) {
  Recorder r;
  EXPECT_THAT(r.order(), IsEmpty());
  r.pass("x1", {}, {"a"});
  r.pass("y", {}, {"b"});
  r.pass("x2", {}, {"c"});
  EXPECT_THAT(r.order(), ElementsAre("x1", "y", "x2"));

  // Two versions of one target would depend on each other, so the second draw writes the first version as well.
  Recorder same;
  PassNode* const x1 = same.graph.createPassNode("x1", PassNode::Type::Draw);
  PassNode* const y = same.graph.createPassNode("y", PassNode::Type::Draw);
  PassNode* const x2 = same.graph.createPassNode("x2", PassNode::Type::Draw);
  TexNode* const a = same.graph.createTexVersion({"a", "a"});
  TexNode* const b = same.graph.createTexVersion({"b", "b"});
  x1->outputs = x2->outputs = {a};
  y->outputs = {b};
  EXPECT_THAT(same.order(), ElementsAre("y", "x1", "x2"));
}

TEST(RenderGraph, OrdersPassesByExplicitEdgesAndSurvivesCycles) {
  Recorder r;
  PassNode* const a = r.pass("a", {}, {});
  PassNode* const b = r.pass("b", {}, {});
  PassNode* const c = r.pass("c", {}, {});
  TexNode* const texture = r.graph.createTexVersion({"t", "t"});
  r.graph.orderBefore(c->id, a->id);
  EXPECT_THAT(r.order(), ElementsAre("c", "a", "b"));
  r.graph.orderBefore(a->id, a->id);
  r.graph.orderBefore(texture->id, a->id);
  r.graph.orderBefore(a->id, 99);
  EXPECT_EQ(r.graph.dependencies().EdgeCount(), 1u);
  EXPECT_TRUE(r.graph.mustPrecede(c->id, a->id));
  EXPECT_FALSE(r.graph.mustPrecede(a->id, c->id));
  EXPECT_FALSE(r.graph.mustPrecede(a->id, a->id));

  r.graph.orderBefore(a->id, b->id);
  r.graph.orderBefore(b->id, c->id);
  EXPECT_THAT(r.order(), ElementsAre("a", "b", "c"));
}

TEST(RenderGraph, NeighboursAreSortedAndUniqueInWhateverOrderTheyCome) {
  Recorder r;
  std::vector<std::size_t> sorted;
  for (int i = 0; i < 40; ++i) sorted.push_back(r.pass("pass", {}, {})->id);
  const std::size_t hub = r.pass("hub", {}, {})->id;
  std::vector<std::size_t> shuffled = sorted;
  std::ranges::shuffle(shuffled, std::mt19937(1));
  for (const std::size_t id : shuffled) {
    EXPECT_TRUE(r.graph.connect(hub, id));
    EXPECT_FALSE(r.graph.connect(hub, id));
  }
  RenderGraph shown;
  shown.createTexVersion({"t", "t"});
  shown = std::move(r.graph);
  EXPECT_THAT(shown.dependencies().GetNodeOut(hub), ::testing::ElementsAreArray(sorted));
  EXPECT_EQ(shown.getPassNode(hub)->name, "hub");
}

TEST(RenderGraph, AWriterWaitsForTheReadersOfTheVersionItReplaces) {
  Recorder r;
  PassNode* const first = r.pass("first", {}, {"t"});
  PassNode* const reader1 = r.pass("reader1", {"t"}, {"u"});
  PassNode* const reader2 = r.pass("reader2", {"t"}, {"v"});
  TexNode* const old = r.graph.latestVersion("t");
  PassNode* const second = r.pass("second", {}, {"t"});
  EXPECT_THAT(r.graph.dependencies().GetNodeIn(second->id), ElementsAre(reader1->id, reader2->id));
  EXPECT_FALSE(r.graph.dependencies().GetNodeOut(first->id).empty());
  EXPECT_EQ(r.graph.latestVersion("t")->version, 1u);

  // Reading the old version late still has to happen before it is overwritten.
  PassNode* const late = r.pass("late", {}, {"w"});
  RenderGraphBuilder builder(r.graph);
  builder.setWorkPassNode(late);
  builder.read(old);
  EXPECT_THAT(r.order(), ElementsAre("first", "reader1", "reader2", "late", "second"));
  EXPECT_TRUE(r.graph.mustPrecede(first->id, second->id));
}

TEST(RenderGraph, ATargetReadBeforeItIsWrittenHoldsTheLastFrame) {
  Recorder r;
  PassNode* const blur = r.pass("blur", {"screen"}, {"screen"});
  const TexNode* const before = blur->inputs.at(0);
  const TexNode* const after = blur->outputs.at(0);
  ASSERT_NE(before->writer, nullptr);
  EXPECT_EQ(before->writer->type, PassNode::Type::Virtual);
  EXPECT_EQ(before->nextVer, after);
  EXPECT_EQ(after->writer, blur);
  EXPECT_THAT(r.graph.dependencies().GetNodeIn(blur->id), ElementsAre(before->id, before->writer->id));
  EXPECT_THAT(r.order(), ElementsAre("blur"));

  RenderGraphBuilder builder(r.graph);
  builder.setWorkPassNode(blur);
  TexNode* const picture = builder.createTexNode({"a.png", "a.png", TexNode::Type::Texture}, false);
  builder.read(picture);
  EXPECT_EQ(picture->writer, nullptr);
  EXPECT_THAT(picture->readers, IsEmpty());
}

TEST(RenderGraph, KnowsWhichTargetsMustOutliveTheFrameAndWhereEachIsUsedLast) {
  Recorder r;
  PassNode* const trail = r.pass("trail", {"history", "only read"}, {"screen"});
  PassNode* const shown = r.pass("shown", {"screen"}, {"out"});
  PassNode* const keep = r.pass("keep", {"screen"}, {"history"});
  const auto order = ids({trail, shown, keep});
  EXPECT_THAT(r.graph.getCarriedOverKeys(order), ElementsAre("history"));
  EXPECT_THAT(r.graph.getCarriedOverKeys(ids({keep, trail})), ElementsAre("screen"));

  std::vector<std::vector<std::string>> last;
  for (const auto& textures : r.graph.getLastReadTexs(order)) {
    last.emplace_back();
    for (const TexNode* const tex : textures) last.back().emplace_back(tex->key);
  }
  EXPECT_THAT(last, ElementsAre(ElementsAre("only read"), ElementsAre("out"), ElementsAre("screen", "history")));
}

TEST(RenderGraph, RunsRandomPassListsSoThatEachPassSeesWhatItWasRecordedWith) {
  std::mt19937 random(20240611);
  const auto below = [&](int n) { return static_cast<int>(random() % n); };
  for (int round = 0; round < 500; ++round) {
    Recorder r;
    std::vector<PassNode*> passes;
    for (int i = 0, count = 1 + below(30); i < count; ++i) {
      std::vector<std::string> reads;
      for (int k = below(4); k > 0; --k) reads.push_back(std::to_string(below(8)));
      passes.push_back(r.pass("p", reads, {std::to_string(below(8))}));
      if (i > 0 && below(3) == 0) r.graph.orderBefore(passes[below(i)]->id, passes[i]->id);
    }
    // What every target holds in the end, when each pass draws over its target with what it reads.
    const auto draw = [](const std::vector<const PassNode*>& order) {
      std::map<std::string, std::uint64_t> content;
      for (const PassNode* const pass : order) {
        std::uint64_t picture = pass->id;
        for (const TexNode* const tex : pass->inputs)
          picture = render::StaticHashMix(picture, content[std::string(tex->key)]);
        std::uint64_t& target = content[std::string(pass->outputs.at(0)->key)];
        target = render::StaticHashMix(target, picture);
      }
      return content;
    };
    std::vector<const PassNode*> planned;
    std::map<std::size_t, std::size_t> place;
    for (const std::size_t id : r.graph.topologicalOrder()) {
      place[id] = planned.size();
      planned.push_back(r.graph.getPassNode(id));
    }
    ASSERT_EQ(planned.size(), passes.size());
    ASSERT_EQ(draw(planned), draw({passes.begin(), passes.end()})) << "round " << round;
    for (const PassNode* const pass : passes) {
      for (const std::size_t next : r.graph.dependencies().GetNodeOut(pass->id)) {
        if (!r.graph.getPassNode(next)) continue;
        ASSERT_LT(place.at(pass->id), place.at(next)) << "round " << round;
      }
    }
  }
}

TEST(RenderGraph, WritesAGraphvizFile) {
  Recorder r;
  r.pass("draw \"sky\"\n", {}, {"_rt_a"});
  const auto path = std::filesystem::path(::testing::TempDir()) / "render_graph.dot";
  r.graph.dependencies().ToGraphviz(path);
  std::stringstream text;
  text << std::ifstream(path).rdbuf();
  EXPECT_EQ(text.str(),
            "digraph render_graph {\n"
            "    n0 [shape=box label=\"draw \\\"sky\\\"\\n\"];\n"
            "    n1 [shape=ellipse label=\"_rt_a v0\"];\n"
            "    n0 -> n1;\n"
            "}\n");
}

}  // namespace
}  // namespace zadaradud::rg
