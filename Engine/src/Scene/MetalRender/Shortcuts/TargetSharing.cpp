#include "Scene/MetalRender/Shortcuts/TargetSharing.h"

#include <algorithm>
#include <map>

#include "Scene/TargetNames.h"

namespace zadaradud::metal {
namespace {

// The steps in which a target is in use.
struct Span {
  std::string_view name;
  std::size_t first = 0, last = 0;
  bool freshStart = false;  // nothing of what its texture held before is ever seen
};

// By their first step, then by name.
std::vector<Span> SpansOf(const CompiledGraph& graph) {
  std::map<std::string_view, Span> byName;
  for (std::size_t step = 0; step < graph.passes.size(); ++step) {
    const auto touch = [&](std::string_view name, bool fresh) -> Span& {
      Span& span = byName.try_emplace(name, Span{name, step, step, fresh}).first->second;
      span.last = step;
      return span;
    };
    const ScenePassDescription& pass = graph.passes[graph.passAt(step)];
    if (pass.kind == MetalPassKind::Copy) {
      // The ends of a copy are left to trades and aliases.
      touch(pass.source, false).freshStart = false;
      touch(pass.target, false).freshStart = false;
      continue;
    }
    for (const std::string& name : pass.textures) touch(name, false);
    touch(pass.target, PassClears(graph, graph.passAt(step)));
  }
  std::vector<Span> spans;
  for (const auto& [name, span] : byName) spans.push_back(span);
  std::ranges::stable_sort(spans, {}, &Span::first);
  return spans;
}

bool MayShare(const PassList& list, const Span& span) {
  const TargetFacts* const facts = list.facts(span.name);
  if (!span.freshStart || !facts || span.name == list.output || span.name.starts_with(kLayerCompositePrefix))
    return false;
  return facts->shape.format != gpu::Format::D32F && !facts->aliased && !facts->pinned && !facts->hasDepth &&
         !facts->persistent &&
         OwnerLocalTarget(list.graph, span.name, list.graph.passes[list.graph.passAt(span.first)]);
}

}  // namespace

StringMap<std::string> PlanTargetSharing(const PassList& list) {
  StringMap<std::string> guests;
  std::vector<Span> hosts;  // each until its latest guest is done
  for (const Span& span : SpansOf(list.graph)) {
    if (!MayShare(list, span)) continue;
    const auto host = std::ranges::find_if(hosts, [&](const Span& each) {
      return each.last < span.first && list.facts(each.name)->shape == list.facts(span.name)->shape;
    });
    if (host == hosts.end()) {
      hosts.push_back(span);
    } else {
      host->last = span.last;
      guests.emplace(span.name, host->name);
    }
  }
  return guests;
}

}  // namespace zadaradud::metal
