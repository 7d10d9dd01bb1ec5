// Switches of image and model layers that scripts may turn.
#pragma once

#include <cstdint>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "Utils/StringMap.h"

namespace zadaradud {

class SceneNode;
class SceneRuntimeContext;
struct SceneMaterial;

struct ImageLayerFlags {
  double brightness = 1;
  std::int32_t colorBlendMode = 0;
  bool perspective = false;
  bool copyBackground = false;
  bool noInterpolation = false;
  bool clampUvs = false;
  bool ledSource = false;
  bool castShadow = false;
};

class LayerFlags {
 public:
  explicit LayerFlags(SceneRuntimeContext& context) : context_(context) {}

  // The node is that of a layer that shows what lies behind it, and null for any other. The materials follow the
  // layer's brightness.
  void RegisterImageLayerFlags(std::string name, SceneNode* node, const ImageLayerFlags& flags,
                               std::vector<std::shared_ptr<SceneMaterial>> materials);
  bool ShowsBackground(std::string_view name) const;               // whatever its switches say
  const ImageLayerFlags* ImageFlags(std::string_view name) const;  // null for none; good until the layer is forgotten
  std::optional<double> NodeLayerFlag(std::string_view name, std::string_view flag) const;
  bool SetNodeLayerFlag(std::string_view name, std::string_view flag, double value);

  void RegisterModelFlags(std::string name, bool rootMotion, bool castShadow);
  std::optional<bool> ModelFlag(std::string_view name, std::string_view flag) const;
  bool SetModelFlag(std::string_view name, std::string_view flag, bool value);

  // For LayerRegistration.
  void ForgetLayer(std::string_view layer);

 private:
  struct ImageLayerFlagBinding {
    ImageLayerFlags flags;
    SceneNode* node;
    std::vector<std::shared_ptr<SceneMaterial>> materials;
  };
  struct ModelFlags {
    bool rootMotion;
    bool castShadow;
  };

  SceneRuntimeContext& context_;
  StringMap<ImageLayerFlagBinding> imageLayerFlags_;
  StringMap<ModelFlags> modelFlags_;
};

}  // namespace zadaradud
