#pragma once

#include <cstddef>
#include <unordered_map>
#include <unordered_set>

#include "Platform/Gpu/Resources.h"

namespace zadaradud::metal {

struct CompiledGraph;
class SceneTargets;

// Until when the contents of depth and multisampled attachments matter, so that a render pass need not store what no
// later one reads. Steps are places in the order in which the passes run.
class AttachmentStores {
 public:
  void plan(const CompiledGraph& graph, const SceneTargets& targets);

  bool depthNeededAfter(const gpu::Texture* texture, std::size_t step) const;
  bool multisampledNeededAfter(const gpu::Texture* texture, std::size_t step) const;

 private:
  struct LastUse {
    std::size_t step = 0;
    bool keep = false;  // the next frame goes on with it
  };
  std::unordered_map<const gpu::Texture*, std::size_t> depthLastUse_;
  std::unordered_set<const gpu::Texture*> depthAlwaysStored_;
  std::unordered_map<const gpu::Texture*, LastUse> multisampledLastUse_;
};

}  // namespace zadaradud::metal
