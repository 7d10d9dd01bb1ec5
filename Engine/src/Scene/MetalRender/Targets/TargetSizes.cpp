#include "Scene/MetalRender/Targets/TargetSizes.h"

#include <algorithm>
#include <bit>
#include <cmath>
#include <optional>
#include <unordered_map>

#include "Scene/MetalRender/Targets/SceneRaster.h"
#include "Scene/Scene.h"
#include "Scene/TargetNames.h"

namespace zadaradud::render {
namespace {

struct Size {
  std::int32_t width = 0, height = 0;
  bool rooted = false;  // it comes from the output, which has the render scale in it already
};

// Each target once, whatever follows it.
class Resolver {
 public:
  explicit Resolver(StringMap<SceneRenderTarget>& targets) : targets_(targets) { sizes_.reserve(targets.size()); }

  // Nothing for a target whose size depends on itself or on a target that isn't there.
  std::optional<Size> resolve(const std::string& name, SceneRenderTarget& target) {
    const auto [known, isNew] = sizes_.try_emplace(&target);
    if (!isNew) return known->second;
    const std::optional<Size> size = work(name, target);
    sizes_[&target] = size;
    return size;
  }

 private:
  std::optional<Size> work(const std::string& name, SceneRenderTarget& target) {
    if (name != kOutputTarget && !target.fixedResolution) {
      if (!target.screenBound) {
        if (target.baseWidth < 1 || target.baseHeight < 1) {
          target.baseWidth = target.width;
          target.baseHeight = target.height;
        }
        return Size{Side(target.baseWidth, 1), Side(target.baseHeight, 1), false};
      }
      if (!target.screenRoot) {
        const auto source = targets_.find(target.relativeTo);
        if (source == targets_.end()) return std::nullopt;
        const std::optional<Size> of = resolve(source->first, source->second);
        if (!of) return std::nullopt;
        return Size{Side(of->width, target.scale), Side(of->height, target.scale), of->rooted};
      }
    }
    return Size{std::max(target.width, 1), std::max(target.height, 1), true};
  }

  static std::int32_t Side(std::int32_t side, double scale) {
    return static_cast<std::int32_t>(ScaledSide(static_cast<std::uint32_t>(std::max(side, 0)), scale));
  }

  StringMap<SceneRenderTarget>& targets_;
  std::unordered_map<const SceneRenderTarget*, std::optional<Size>> sizes_;  // nothing while it is worked out
};

// The smallest level keeps at least 8 pixels a side.
std::uint32_t MipLevels(const SceneRenderTarget& target) {
  const auto side = static_cast<std::uint32_t>(std::max(std::min(target.width, target.height), 1));
  return std::max<std::uint32_t>(std::bit_width(side), 4) - 3;
}

}  // namespace

void ResolveTargetSizes(Scene& scene) {
  const double renderScale = ClampedRenderScale(scene);
  Resolver resolver(scene.renderTargets);
  for (auto& [name, target] : scene.renderTargets) resolver.resolve(name, target);
  for (auto& [name, target] : scene.renderTargets) {
    const std::optional<Size> size = resolver.resolve(name, target);
    if (!size) continue;
    target.width = size->width;
    target.height = size->height;
    if (size->rooted) continue;
    target.baseWidth = size->width;
    target.baseHeight = size->height;
    target.width = static_cast<std::int32_t>(ScaledSide(static_cast<std::uint32_t>(size->width), renderScale));
    target.height = static_cast<std::int32_t>(ScaledSide(static_cast<std::uint32_t>(size->height), renderScale));
  }
  for (auto& [name, target] : scene.renderTargets) {
    if (target.mipmapped) target.mipLevels = MipLevels(target);
  }
}

}  // namespace zadaradud::render
