#include "Scene/Parse/Materials/LayerTextureRef.h"

#include <algorithm>
#include <nlohmann/json.hpp>
#include <utility>

#include "Platform/Dispatch/Numbers.h"
#include "Scene/Parse/Textures/LooseFile.h"
#include "Scene/TargetNames.h"
#include "Utils/RefusalDetail.h"

namespace zadaradud {
namespace {

constexpr const char* kNoSuchLayer = "a texture names a layer that does not exist";
constexpr const char* kIdNotUnique = "a texture names a layer whose id is not unique";
constexpr const char* kNameNotUnique = "a texture names a layer whose name is not unique";

std::size_t CountOf(const LayerObjectIndex& index, std::int32_t id) {
  const auto found = index.idCounts.find(id);
  return found == index.idCounts.end() ? 0 : found->second;
}

const char* FaultOf(const LayerObjectIndex& index, std::int32_t id) {
  const std::size_t count = CountOf(index, id);
  return count == 0 ? kNoSuchLayer : count > 1 ? kIdNotUnique : "";
}

bool IsTextureFile(const fs::VFS* vfs, const std::string& name) {
  return vfs && (vfs->Locate("/assets/materials/" + name + ".tex") || vfs->Locate("/assets/" + name + ".tex") ||
                 ResolveLooseFile(vfs, name));
}

const nlohmann::json* ArrayMember(const nlohmann::json& object, const char* key) {
  const auto found = object.find(key);
  return found != object.end() && found->is_array() ? &*found : nullptr;
}

class TextureHarvest {
 public:
  TextureHarvest(const LayerObjectIndex& index, const fs::VFS* vfs, std::vector<LayerTextureRef>& refs)
      : index_(index), vfs_(vfs), refs_(refs) {}

  void Gather(const nlohmann::json& value, std::int32_t holder, bool insideEffects = false) {
    if (value.is_array()) {
      for (const nlohmann::json& element : value) Gather(element, holder, insideEffects);
      return;
    }
    if (!value.is_object()) return;
    if (const auto* textures = ArrayMember(value, "textures"))
      for (const nlohmann::json& texture : *textures)
        if (texture.is_string()) AddTexture(texture.get_ref<const std::string&>(), holder, insideEffects);
    if (const auto* dependencies = ArrayMember(value, "dependencies"))
      for (const nlohmann::json& dependency : *dependencies) AddDependency(dependency, holder);
    for (const auto& [key, member] : value.items()) Gather(member, holder, insideEffects || key == "effects");
  }

 private:
  void AddTexture(const std::string& name, std::int32_t holder, bool insideEffects) {
    if (insideEffects && IsOwnEffectChainInput(name, holder)) return;
    const LayerTextureResolution resolution = ResolveLayerTextureName(name, index_, vfs_);
    if (!resolution.namesLayer || resolution.layerId == 0) return;
    LayerTextureRef ref{holder, resolution.layerId};
    ParseImageLayerCompositeId(name, &ref.slot);
    refs_.push_back(ref);
  }

  void AddDependency(const nlohmann::json& dependency, std::int32_t holder) {
    const std::int32_t layer = dependency.is_number_integer() ? dependency.get<std::int32_t>() : 0;
    if (layer != 0 && layer != holder) refs_.push_back({holder, layer});
  }

  const LayerObjectIndex& index_;
  const fs::VFS* const vfs_;
  std::vector<LayerTextureRef>& refs_;
};

}  // namespace

std::int32_t LayerIdOf(const nlohmann::json& object) {
  if (!object.is_object()) return 0;
  const auto id = object.find("id");
  return id != object.end() && id->is_number_integer() ? id->get<std::int32_t>() : 0;
}

std::optional<std::int32_t> ParseImageLayerCompositeId(std::string_view name, LayerCompositeSlot* slot) {
  if (slot) *slot = LayerCompositeSlot::None;
  if (!name.starts_with(kLayerCompositePrefix)) return std::nullopt;
  name.remove_prefix(kLayerCompositePrefix.size());

  LayerCompositeSlot named = LayerCompositeSlot::First;
  if (name.size() >= 2 && name[name.size() - 2] == '_') {
    const char letter = name.back();
    if (letter != 'a' && letter != 'A' && letter != 'b' && letter != 'B') return std::nullopt;
    if (letter == 'b' || letter == 'B') named = LayerCompositeSlot::Second;
    name.remove_suffix(2);
  }
  if (name.empty() || !std::ranges::all_of(name, [](char c) { return c >= '0' && c <= '9'; })) return std::nullopt;
  const auto id = dispatch::readNumber<std::int32_t>(name);
  if (id && slot) *slot = named;
  return id;
}

bool IsOwnEffectChainInput(std::string_view name, std::int32_t layerId) {
  return layerId != 0 && ParseImageLayerCompositeId(name) == layerId;
}

LayerTextureResolution ResolveLayerTextureName(std::string name, const LayerObjectIndex& index, const fs::VFS* vfs) {
  if (const auto id = ParseImageLayerCompositeId(name)) return {GenLinkTex(*id), *id, FaultOf(index, *id), true};

  LayerTextureResolution resolution{std::move(name)};
  const std::string& plain = resolution.name;
  if (NamesRenderTarget(plain) || plain.find_first_of("/.") != std::string::npos) return resolution;
  // Most names are no layer's, so that no file is asked for.
  const auto* const ids = Find(index.idsByName, plain);
  if (!ids || IsTextureFile(vfs, plain)) return resolution;

  resolution.namesLayer = true;
  if (ids->size() > 1) {
    resolution.error = kNameNotUnique;
    return resolution;
  }
  resolution.layerId = ids->front();
  if (CountOf(index, resolution.layerId) > 1)
    resolution.error = kIdNotUnique;
  else
    resolution.name = GenLinkTex(resolution.layerId);
  return resolution;
}

std::vector<LayerTextureRef> CollectLayerTextureRefs(const nlohmann::json& objects, const LayerObjectIndex& index,
                                                     const fs::VFS* vfs) {
  std::vector<LayerTextureRef> refs;
  TextureHarvest harvest(index, vfs, refs);
  if (objects.is_array())
    for (const nlohmann::json& object : objects) harvest.Gather(object, LayerIdOf(object));
  return refs;
}

std::string ClassifyLayerTextureReferences(const std::vector<LayerTextureRef>& refs, const LayerObjectIndex& index) {
  for (const LayerTextureRef& ref : refs) {
    const std::string fault = ref.layer != 0 ? FaultOf(index, ref.layer) : "";
    if (fault.empty()) continue;
    LogRefusalDetail("id " + std::to_string(ref.layer) + ", named by object " + std::to_string(ref.holder));
    return fault;
  }
  return {};
}

}  // namespace zadaradud
