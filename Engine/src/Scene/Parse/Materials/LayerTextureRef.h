// Textures that are the picture of another layer. A document names them in three ways: by the layer's composite target
// ("_rt_imageLayerComposite_12_a"), by the layer's name, or by its id among an object's dependencies.
#pragma once

#include <cstdint>
#include <nlohmann/json_fwd.hpp>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "Fs/VFS.h"
#include "Scene/Parse/Layers/LayerObjectIndex.h"

namespace zadaradud {

// Which of a layer's two composite targets is meant.
enum class LayerCompositeSlot : std::int32_t { None = 0, First = 1, Second = 2 };

struct LayerTextureRef {
  std::int32_t holder = 0;  // the object that refers to the layer; 0 when it has no id
  std::int32_t layer = 0;
  LayerCompositeSlot slot = LayerCompositeSlot::None;  // only of a composite target's name

  friend bool operator==(const LayerTextureRef&, const LayerTextureRef&) = default;
};

struct LayerTextureResolution {
  std::string name;  // of the texture to read
  std::int32_t layerId = 0;
  std::string error;  // for a person; empty when all is well
  bool namesLayer = false;
};

// The layer of a composite target's name; nothing for any other name.
std::optional<std::int32_t> ParseImageLayerCompositeId(std::string_view name, LayerCompositeSlot* slot = nullptr);

// Whether an effect of the layer reads what the layer's effect before it has drawn.
bool IsOwnEffectChainInput(std::string_view name, std::int32_t layerId);

// What a material reads for a texture's name: the link to the layer's picture where it names a layer, else the name
// itself. A texture file wins over a layer of the same name; `vfs` may be null.
LayerTextureResolution ResolveLayerTextureName(std::string name, const LayerObjectIndex& index, const fs::VFS* vfs);

// Every reference of the document's objects, in its order. An effect's reading of its own layer is none.
std::vector<LayerTextureRef> CollectLayerTextureRefs(const nlohmann::json& objects, const LayerObjectIndex& index,
                                                     const fs::VFS* vfs);

// What is wrong with the first faulty reference; empty when all are sound.
std::string ClassifyLayerTextureReferences(const std::vector<LayerTextureRef>& refs, const LayerObjectIndex& index);

// The id of a document's object; 0 for none, and for one that isn't a whole number.
std::int32_t LayerIdOf(const nlohmann::json& object);

}  // namespace zadaradud
