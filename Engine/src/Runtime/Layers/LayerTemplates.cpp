#include "Runtime/Layers/LayerTemplates.h"

#include <algorithm>
#include <exception>
#include <filesystem>
#include <optional>
#include <utility>

#include "Scene/SceneNode.h"
#include "Utils/Log.h"

namespace zadaradud {
namespace {

constexpr std::string_view kWorkshop = "workshop/";

// "models/workshop/123/fx/glow.json"
struct WorkshopPath {
  std::string_view head, item, rest;
};

bool IsNumber(std::string_view text) {
  return !text.empty() && std::ranges::all_of(text, [](char c) { return c >= '0' && c <= '9'; });
}

// What stands before the first slash and after it; both empty unless there is something on either side.
std::pair<std::string_view, std::string_view> SplitFirstFolder(std::string_view path) {
  const std::size_t slash = path.find('/');
  if (slash == path.npos || slash == 0 || slash + 1 == path.size()) return {};
  return {path.substr(0, slash), path.substr(slash + 1)};
}

std::optional<WorkshopPath> SplitWorkshopPath(std::string_view path) {
  const auto [head, below] = SplitFirstFolder(path);
  if (!below.starts_with(kWorkshop)) return std::nullopt;
  const auto [item, rest] = SplitFirstFolder(below.substr(kWorkshop.size()));
  return IsNumber(item) ? std::optional(WorkshopPath{head, item, rest}) : std::nullopt;
}

// Empty where the path has no such form.
std::string InWorkshopItem(std::string_view path, std::string_view item) {
  const auto [head, rest] = SplitFirstFolder(path);
  if (!IsNumber(item) || rest.empty() || rest.starts_with(kWorkshop)) return {};
  return std::string(head).append("/").append(kWorkshop).append(item).append("/").append(rest);
}

}  // namespace

std::string NormalizeTemplatePath(std::string_view path) {
  std::string slashed(path);
  std::ranges::replace(slashed, '\\', '/');
  std::string normal = std::filesystem::path(slashed).lexically_normal().generic_string();
  return normal == "." ? std::string() : normal;
}

void LayerTemplates::SetLoader(Loader loader) {
  loader_ = std::move(loader);
  failed_.clear();
  unsupported_.clear();
}

void LayerTemplates::Register(const std::string& path, std::shared_ptr<SceneNode> node, const Vector2f& size) {
  if (const std::optional<WorkshopPath> parts = SplitWorkshopPath(path)) {
    const std::string shortPath = std::string(parts->head).append("/").append(parts->rest);
    templates_.try_emplace(shortPath, LayerTemplate{shortPath, node, size});
  }
  LayerTemplate& entry = templates_[path];
  if (entry.node) replaced_.push_back(std::move(entry.node));
  entry = {path, std::move(node), size};
}

const LayerTemplates::LayerTemplate* LayerTemplates::Choose(std::string_view asked, const Creator& creator) {
  const std::string path = NormalizeTemplatePath(asked);
  if (path.empty()) return nullptr;
  if (const std::optional<WorkshopPath> origin = SplitWorkshopPath(creator.templatePath))
    if (const LayerTemplate* const sibling = Find(templates_, InWorkshopItem(path, origin->item))) return sibling;
  const std::string ofScript = InWorkshopItem(path, creator.workshopId);
  if (const LayerTemplate* const plain = FindOrLoad(path, creator.name)) return plain;
  return ofScript.empty() ? nullptr : FindOrLoad(ofScript, creator.name);
}

const LayerTemplates::LayerTemplate* LayerTemplates::FindOrLoad(const std::string& path, std::string_view creator) {
  return templates_.contains(path) || Load(path, creator) ? Find(templates_, path) : nullptr;
}

// A script can think of new names without end, and each is remembered.
bool LayerTemplates::HasRoomFor(const std::string& path) {
  constexpr std::size_t kMostNames = 1024;
  if (templates_.size() < kMostNames && failed_.size() < kMostNames) return true;
  if (!std::exchange(limitReported_, true))
    ZLOG_ERROR("createLayer: %zu templates %s; '%s' and all further ones are refused", kMostNames,
               templates_.size() < kMostNames ? "have failed" : "are loaded", path.c_str());
  return false;
}

bool LayerTemplates::Load(const std::string& path, std::string_view creator) {
  if (!loader_ || failed_.contains(path) || !HasRoomFor(path) || !loading_.insert(path).second) return false;
  bool loaded = false;
  try {
    loaded = loader_(path);
  } catch (const std::exception& e) {
    ZLOG_ERROR("createLayer: the template of '%s' could not be built: %s", path.c_str(), e.what());
  }
  loading_.erase(path);
  if (!loaded && failed_.insert(path).second && unsupported_.contains(path))
    ZLOG_INFO("createLayer unsupported template shape: current=\"%s\" template=\"%s\"", std::string(creator).c_str(),
              path.c_str());
  return loaded;
}

}  // namespace zadaradud
