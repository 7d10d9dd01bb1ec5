// Which texture versions hold the pictures of layers, and who wants to read them.
#pragma once

#include <cstddef>
#include <cstdint>
#include <memory_resource>
#include <string>
#include <unordered_map>
#include <unordered_set>
#include <vector>

#include "Scene/RenderGraph/TexNode.h"

namespace zadaradud {

class GraphRecorder;
class Scene;

// A draw whose material reads another layer's picture. Its texture slot stays empty until the links are resolved.
struct LinkUse {
  std::size_t pass = 0;
  std::size_t slot = 0;
  std::int32_t linkedLayer = 0;
  std::int32_t usingLayer = 0;
};

struct LayerPictures {
  using ByLayer = std::pmr::unordered_map<std::int32_t, rg::TexNode*>;

  // The version that holds the layer's picture now; null for a layer that drew none.
  rg::TexNode* picture(const Scene& scene, std::int32_t layer) const;

  // Pictures of the next view are drawn anew; its layers begin on what this one left in the composites.
  void beginNextView();

  std::pmr::monotonic_buffer_resource memory;              // of the tables with an entry for nearly every layer
  ByLayer composites;                                      // drawn for other layers' sake
  ByLayer outputs{&memory};                                // the first draw into the scene's output
  ByLayer cards{&memory};                                  // the layer itself, before its effects
  ByLayer startingComposites;                              // what the composites hold when the view begins
  std::pmr::unordered_set<std::int32_t> chained{&memory};  // layers with effects: their cards are no finished pictures
  std::unordered_set<std::string> directKeys;              // composites that are read without a copy
  std::vector<LinkUse> uses;
};

// Binds every use to a version that holds the picture: the layer's composite itself, or a copy of its picture, or,
// where waiting for the picture would turn in a circle, what the last frame left. Empties nothing.
void ResolveLinks(Scene& scene, GraphRecorder& recorder, LayerPictures& pictures);

}  // namespace zadaradud
