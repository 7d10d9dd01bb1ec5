// The passes of a graph and their targets as the planners of shortcuts see them: plain facts, without a GPU.
#pragma once

#include <cstddef>
#include <string>
#include <string_view>
#include <vector>

#include "Scene/MetalRender/Passes/CompiledGraph.h"
#include "Utils/StringMap.h"

namespace zadaradud::metal {

// Of a target that has a texture.
struct TargetFacts {
  gpu::TextureDesc shape;
  bool persistent = false;    // its picture outlives the frame
  bool alone = true;          // no other name has its texture
  bool aliased = false;       // it is one end of a copy that was replaced by an alias
  bool cacheable = false;     // nothing that its picture depends on changes by itself
  bool pinned = false;        // and so the picture is kept from frame to frame
  bool multisampled = false;  // it has a companion with more samples
  bool hasDepth = false;      // some pass draws into it with a depth attachment

  // One level of colours. Depth is also written by passes that do not name it as their target.
  bool plain() const { return shape.levels == 1 && shape.format != gpu::Format::D32F; }
};

struct PassList {
  const CompiledGraph& graph;
  std::string output;
  StringMap<TargetFacts> targets;
  std::vector<bool> elided;  // by pass: a copy that never runs

  const TargetFacts* facts(std::string_view name) const { return Find(targets, name); }
  bool copies(std::size_t pass) const { return graph.passes[pass].kind == MetalPassKind::Copy && !elided[pass]; }
};

// Whether the pass samples that target, or copies from it.
bool Reads(const ScenePassDescription& pass, std::string_view name);

// Whether the pass begins with a clear of its target, also in frames in which it draws nothing.
bool PassClears(const CompiledGraph& graph, std::size_t pass);

// Whether all passes that use the target stay together however the layers are sorted: they are of the same layer, and
// of the same view of the scene, as this one. Always true where layers keep their places.
bool OwnerLocalTarget(const CompiledGraph& graph, std::string_view name, const ScenePassDescription& pass);

}  // namespace zadaradud::metal
