// Layers that scripts make and destroy while the scene runs. A new one is a copy of a template, which the parser builds
// when it is first asked for.
//
// Built so far: what was taken out of the scene is kept for as long as the renderer may draw it (RetiredLayers.cpp).
// The rest is only declared.
#pragma once

#include <cstdint>
#include <functional>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "Runtime/Layers/LayerRestorers.h"
#include "Utils/Linalg.h"

namespace zadaradud {

class SceneNode;
class SceneRuntimeContext;

class RuntimeLayers {
 public:
  // Builds the layer outside the scene and registers it as a template; false when it can't.
  using TemplateLoader = std::function<bool(std::string_view path)>;

  explicit RuntimeLayers(SceneRuntimeContext& context) : context_(context) {}

  void SetLayerTemplateLoader(TemplateLoader loader);
  void RegisterLayerTemplate(std::string path, std::shared_ptr<SceneNode> node, const Vector2f& size);
  void ReportUnsupportedLayerTemplate(std::string_view path);

  // The new layer's name; empty when it can't be made.
  std::string CreateLayerFromTemplate(std::string_view path, std::string_view creator, std::string_view workshopId);
  // Only layers made at run time. Appends the names of all layers that went with it.
  bool DestroyLayer(std::string_view name, std::vector<std::string>* removed);
  // Keeps what was taken out of the scene until the renderer no longer draws it.
  void RetireLayer(std::shared_ptr<SceneNode> root);
  void RetireImage(std::string name);
  void ReleaseRetiredLayers();

  // For the other makers of layers: notes that scripts may destroy it, and numbers what is made.
  void NoteGeneratedLayer(std::string name);
  std::uint64_t NextGeneratedLayerNumber();
  std::int32_t NextGeneratedNodeId();

  // For LayerRegistration.
  void ForgetLayer(std::string_view layer);
  void SaveLayer(std::string_view layer, LayerRestorers& restorers);

 private:
  SceneRuntimeContext& context_;
  std::vector<std::shared_ptr<SceneNode>> retiredLayers_;
  std::vector<std::string> retiredImages_;
};

}  // namespace zadaradud
