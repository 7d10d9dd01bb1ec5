#include "Scene/RenderGraph/PassOrder.h"

#include <algorithm>
#include <numeric>
#include <utility>

#include "Scene/RenderGraph/RenderGraph.h"

namespace zadaradud::rg {
namespace {

constexpr std::size_t kNone = static_cast<std::size_t>(-1);

// Places the passes from the end of the frame to its beginning: always the newest one whose successors are all placed,
// but staying with the target of the pass placed last as long as that target has such a pass.
class PassScheduler {
 public:
  explicit PassScheduler(const RenderGraph& graph) : graph_(graph) {
    collectPasses();
    groupByTarget();
    linkPasses();
  }

  std::vector<std::size_t> run() {
    std::vector<std::size_t> order;
    order.reserve(passes_.size());
    for (std::size_t i = passes_.size(); i-- > 0;) {
      if (pending_[i] == 0) makeReady(i);
    }
    std::size_t group = kNone;
    while (order.size() < passes_.size()) {
      const std::size_t pick = next(group);
      placed_[pick] = true;
      group = groups_[pick];
      order.push_back(passes_[pick]->id);
      for (std::size_t i = firstBefore_[pick]; i < firstBefore_[pick + 1]; ++i) {
        const std::size_t earlier = before_[i];
        if (!placed_[earlier] && --pending_[earlier] == 0) makeReady(earlier);
      }
    }
    std::reverse(order.begin(), order.end());
    return order;
  }

 private:
  // A heap of ready passes, the newest on top. A pass waits in two of them and leaves the second one late, when it
  // comes to the top there.
  struct Ready {
    void push(std::size_t pass) {
      passes.push_back(pass);
      std::push_heap(passes.begin(), passes.end());
    }
    std::size_t pop(const std::vector<char>& placed) {
      while (!passes.empty()) {
        std::pop_heap(passes.begin(), passes.end());
        const std::size_t top = passes.back();
        passes.pop_back();
        if (!placed[top]) return top;
      }
      return kNone;
    }
    std::vector<std::size_t> passes;
  };

  void collectPasses() {
    const std::size_t nodes = graph_.dependencies().NodeCount();
    numbers_.assign(nodes, kNone);
    for (std::size_t id = 0; id < nodes; ++id) {
      const PassNode* const pass = graph_.getPassNode(id);
      if (!pass || pass->type == PassNode::Type::Virtual) continue;
      numbers_[id] = passes_.size();
      passes_.push_back(pass);
    }
    placed_.assign(passes_.size(), false);
    unplaced_ = passes_.size();
  }

  void groupByTarget() {
    std::vector<std::size_t> groupOf(numbers_.size(), kNone);  // by the id of a target's first version
    std::size_t count = 0;
    groups_.reserve(passes_.size());
    for (const PassNode* const pass : passes_) {
      if (pass->outputs.empty()) {
        groups_.push_back(kNone);
        continue;
      }
      std::size_t& group = groupOf[pass->outputs.front()->firstVersion];
      if (group == kNone) group = count++;
      groups_.push_back(group);
    }
    readyInGroup_.resize(count);
  }

  // Finds the passes that must follow each pass, directly or by a texture between them. A pair may be found more than
  // once; that does no harm, because each find is counted and later taken back.
  void linkPasses() {
    const DependencyGraph& dependencies = graph_.dependencies();
    const std::size_t count = passes_.size();
    pending_.assign(count, 0);
    firstBefore_.assign(count + 1, 0);
    std::vector<std::pair<std::size_t, std::size_t>> links;
    links.reserve(dependencies.EdgeCount());
    for (std::size_t pass = 0; pass < count; ++pass) {
      const auto link = [&](std::size_t id) {
        const std::size_t later = numbers_[id];
        if (later == kNone || later == pass) return;
        links.emplace_back(pass, later);
        ++pending_[pass];
        ++firstBefore_[later + 1];
      };
      for (const std::size_t id : dependencies.GetNodeOut(passes_[pass]->id)) {
        link(id);
        if (!graph_.getTexNode(id)) continue;
        for (const std::size_t reader : dependencies.GetNodeOut(id)) link(reader);
      }
    }
    std::partial_sum(firstBefore_.begin(), firstBefore_.end(), firstBefore_.begin());
    before_.resize(links.size());
    std::vector<std::size_t> end(firstBefore_.begin(), firstBefore_.end() - 1);
    for (const auto& [pass, later] : links) before_[end[later]++] = pass;
  }

  void makeReady(std::size_t pass) {
    ready_.push(pass);
    if (groups_[pass] != kNone) readyInGroup_[groups_[pass]].push(pass);
  }

  std::size_t next(std::size_t group) {
    std::size_t pick = group == kNone ? kNone : readyInGroup_[group].pop(placed_);
    if (pick == kNone) pick = ready_.pop(placed_);
    if (pick != kNone) return pick;
    // Only a cycle leaves passes that never become ready. It is cut at its newest pass.
    do --unplaced_;
    while (placed_[unplaced_]);
    return unplaced_;
  }

  const RenderGraph& graph_;
  std::vector<const PassNode*> passes_;
  std::vector<std::size_t> numbers_;  // by node id: the pass's place in passes_
  // By pass.
  std::vector<char> placed_;
  std::vector<std::size_t> groups_;
  std::vector<std::size_t> pending_;      // successors not placed yet
  std::vector<std::size_t> firstBefore_;  // where its predecessors start in before_
  std::vector<std::size_t> before_;

  Ready ready_;
  std::vector<Ready> readyInGroup_;
  std::size_t unplaced_ = 0;  // every pass from here on is placed, once a cycle was met
};

}  // namespace

std::vector<std::size_t> orderPasses(const RenderGraph& graph) { return PassScheduler(graph).run(); }

}  // namespace zadaradud::rg
