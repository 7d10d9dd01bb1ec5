#include "Scene/RenderGraph/CopyElision.h"

#include <unordered_map>

namespace zadaradud::render {
namespace {

// When a name is used, by place in the order of the passes.
struct NameUse {
  bool read = false;
  std::size_t firstRead = 0;
  std::size_t writes = 0;
  std::size_t lastWrite = 0;
};

}  // namespace

std::vector<CopyPlan> PlanCopyElision(std::span<const ElisionPassDesc> passes) {
  std::unordered_map<std::string_view, NameUse> uses;
  for (std::size_t i = 0; i < passes.size(); ++i) {
    for (const std::string& name : passes[i].reads) {
      NameUse& use = uses[name];
      if (!use.read) use.firstRead = i;
      use.read = true;
    }
    if (passes[i].target.empty()) continue;
    NameUse& use = uses[passes[i].target];
    ++use.writes;
    use.lastWrite = i;
  }

  std::vector<CopyPlan> plan(passes.size(), CopyPlan::Keep);
  for (std::size_t i = 0; i < passes.size(); ++i) {
    const ElisionPassDesc& pass = passes[i];
    if (pass.kind != ElisionPassDesc::Kind::Copy || pass.reads.size() != 1) continue;
    if (pass.target.empty() || pass.target == pass.reads.front()) continue;
    const NameUse& copy = uses[pass.target];
    const NameUse& source = uses[pass.reads.front()];
    if (!copy.read) {
      plan[i] = CopyPlan::Drop;
    } else if (copy.firstRead > i && copy.writes == 1 && (source.writes == 0 || source.lastWrite < i) &&
               pass.aliasable && !pass.noAlias) {
      plan[i] = CopyPlan::Alias;
    }
  }
  return plan;
}

std::string_view ResolveCopyAliasKey(const CopyAliases& aliases, std::string_view name) {
  // One step more than there are aliases is enough for any chain, and ends a circle.
  for (std::size_t step = 0; step <= aliases.size(); ++step) {
    const auto alias = aliases.find(name);
    if (alias == aliases.end()) break;
    name = alias->second;
  }
  return name;
}

}  // namespace zadaradud::render
