#include "Scene/RenderGraph/RenderGraph.h"

#define XXH_INLINE_ALL
#include <xxhash.h>

#include <boost/graph/adjacency_list.hpp>
#include <boost/graph/topological_sort.hpp>

#include "Scene/RenderGraph/PassOrder.h"
#include "Scene/RenderGraph/RenderGraphBuilder.h"
#include "Scene/RenderGraph/StaticHash.h"
#include "Tests/SideBySide/SideBySide.h"

namespace zadaradud::rg {
namespace {

// Each layer runs two effects over buffers that all layers share, and then draws onto the screen.
void recordLayers(RenderGraph& graph, int layers) {
  const auto draw = [&](const std::string& source, TexNode::Type sourceType, const std::string& target) {
    PassNode* const pass = graph.createPassNode("draw", PassNode::Type::Draw);
    RenderGraphBuilder builder(graph);
    builder.setWorkPassNode(pass);
    builder.read(builder.createTexNode({source, source, sourceType}, false));
    builder.write(builder.createTexNode({target, target}, true));
  };
  for (int layer = 0; layer < layers; ++layer) {
    draw("picture " + std::to_string(layer), TexNode::Type::Texture, "_rt_a");
    draw("_rt_a", TexNode::Type::RenderTarget, "_rt_b");
    draw("_rt_b", TexNode::Type::RenderTarget, "_rt_default");
  }
}

// As the scene host does it: the new graph takes the place of the one on show.
void rebuild(RenderGraph& shown, int layers) {
  RenderGraph graph;
  recordLayers(graph, layers);
  side_by_side::keep(graph.topologicalOrder());
  shown = std::move(graph);
}

// One large scene against ten small ones: the work should grow with the layers and no faster.
SIDE_BY_SIDE("graph-growth") {
  RenderGraph large, small;
  side_by_side::compare([&] { rebuild(large, 1000); },
                        [&] {
                          for (int i = 0; i < 10; ++i) rebuild(small, 100);
                        });
}

SIDE_BY_SIDE("graph-order") {
  RenderGraph graph;
  recordLayers(graph, 3000);
  const DependencyGraph& dependencies = graph.dependencies();
  boost::adjacency_list<boost::vecS, boost::vecS, boost::directedS> same(dependencies.NodeCount());
  for (std::size_t from = 0; from < dependencies.NodeCount(); ++from) {
    for (const std::size_t to : dependencies.GetNodeOut(from)) boost::add_edge(from, to, same);
  }
  side_by_side::compare([&] { side_by_side::keep(orderPasses(graph)); },
                        [&] {
                          std::vector<std::size_t> order;
                          boost::topological_sort(same, std::back_inserter(order));
                          side_by_side::keep(order);
                        });
}

void compareHashes(std::size_t size, int times) {
  const std::vector<unsigned char> bytes(size, 0x5a);
  side_by_side::compare(
      [&] {
        std::uint64_t hash = 0;
        for (int i = 0; i < times; ++i) hash = render::StaticHashBytes(hash, bytes.data(), size);
        side_by_side::keep(hash);
      },
      [&] {
        std::uint64_t hash = 0;
        for (int i = 0; i < times; ++i) hash = XXH64(bytes.data(), size, hash);
        side_by_side::keep(hash);
      });
}

SIDE_BY_SIDE("static-hash-128b") { compareHashes(128, 100000); }
SIDE_BY_SIDE("static-hash-1mb") { compareHashes(1 << 20, 10); }

}  // namespace
}  // namespace zadaradud::rg
