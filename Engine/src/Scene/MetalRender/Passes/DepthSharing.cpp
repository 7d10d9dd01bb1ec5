#include "Scene/MetalRender/Passes/DepthSharing.h"

#include <string_view>
#include <unordered_map>

namespace zadaradud::metal {
namespace {

// From the first to the last draw into one target that tests depth.
struct DepthSpan {
  bool singleSample = true;
  bool hasDepth = false;
  std::size_t first = 0;
  std::size_t last = 0;
};

bool drawsColour(const ScenePassDescription& pass) {
  return pass.kind == MetalPassKind::Draw && !pass.depthOnly && !pass.target.empty();
}

}  // namespace

void ShareDepthAttachments(std::span<ScenePassDescription> passes, bool transparentSorting) {
  if (transparentSorting) return;

  std::unordered_map<std::string_view, DepthSpan> spans;
  for (std::size_t i = 0; i < passes.size(); ++i) {
    if (!drawsColour(passes[i])) continue;
    DepthSpan& span = spans[passes[i].target];
    span.singleSample &= passes[i].sampleCount == 1;
    if (!passes[i].depthTest) continue;
    if (!span.hasDepth) span.first = i;
    span.last = i;
    span.hasDepth = true;
  }

  for (std::size_t begin = 0, end = 0; begin < passes.size(); begin = end) {
    end = begin + 1;
    if (!drawsColour(passes[begin])) continue;
    bool testsDepth = passes[begin].depthTest;
    for (; end < passes.size() && drawsColour(passes[end]) && passes[end].target == passes[begin].target; ++end) {
      testsDepth |= passes[end].depthTest;
    }
    const DepthSpan& span = spans.at(passes[begin].target);
    if (!span.hasDepth || !span.singleSample) continue;
    for (std::size_t i = begin; i < end; ++i) {
      if (passes[i].depthTest || passes[i].writesSceneDepth) continue;
      passes[i].keepsSharedDepth = testsDepth && span.first < i && i < span.last;
    }
  }
}

}  // namespace zadaradud::metal
