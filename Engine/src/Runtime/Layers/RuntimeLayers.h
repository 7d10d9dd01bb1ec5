// Layers that scripts make and destroy while the scene runs. A new picture is a copy of a template, which the parser
// builds when it is first asked for; what a copy can't show, the parser builds anew each time. A destroyed layer is
// gone for scripts at once, and is kept for as long as the renderer may draw it (RetiredLayers.cpp).
#pragma once

#include <cstddef>
#include <cstdint>
#include <functional>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "Runtime/Layers/HiddenLayers.h"
#include "Runtime/Layers/LayerRestorers.h"
#include "Runtime/Layers/LayerTemplates.h"
#include "Utils/Linalg.h"
#include "Utils/StringMap.h"

namespace zadaradud {

class SceneNode;
class SceneRuntimeContext;

inline constexpr std::string_view kTemplateLayerPrefix = "__we_template_";  // and the path: the name of a template

class RuntimeLayers {
 public:
  using TemplateLoader = LayerTemplates::Loader;
  using LayerFactory = std::function<std::shared_ptr<SceneNode>(const std::string& model, std::string_view description,
                                                                std::string name, std::int32_t id)>;

  explicit RuntimeLayers(SceneRuntimeContext& context) : context_(context) {}

  void SetLayerTemplateLoader(TemplateLoader loader) { templates_.SetLoader(std::move(loader)); }
  void SetLayerFactory(LayerFactory factory) { layerFactory_ = std::move(factory); }
  void RegisterLayerTemplate(std::string path, std::shared_ptr<SceneNode> node, const Vector2f& size);
  void ReportUnsupportedLayerTemplate(std::string_view path) { templates_.ReportUnsupported(path); }

  // The new layer's name; empty when it can't be made. A description, in the words of a scene file, makes more of it
  // than a copy.
  std::string CreateLayerFromTemplate(std::string_view path, std::string_view creator, std::string_view workshopId,
                                      std::string_view description = {});
  bool TemplateCanBeCopied(std::string_view path, std::string_view creator, std::string_view workshopId);
  // Only layers made at run time, with all that hangs on them. Appends the names of those that went.
  bool DestroyLayer(std::string_view name, std::vector<std::string>* removed);
  // False for a node outside the scene, and for one that is being destroyed: the last handlers of its scripts must hang
  // nothing on it, and can't take it away.
  bool Stays(const SceneNode& node) const;

  std::size_t TargetBytesOf(std::string_view layer) const;  // of the pictures that its effects work on

  // Keeps what was taken out of the scene until the renderer no longer draws it.
  void RetireLayer(std::shared_ptr<SceneNode> root);
  void RetireImage(std::string name);
  void ReleaseRetiredLayers();  // between frames, when no script runs

  // For the other makers of layers. A new one hangs beside its creator; the context must have its scene.
  SceneNode& ParentForNewLayer(std::string_view creator) const;
  void NoteGeneratedLayer(std::string name) { generatedLayers_.insert(std::move(name)); }  // scripts may destroy it
  std::uint64_t NextGeneratedLayerNumber() { return generatedLayerCounter_++; }
  std::int32_t NextGeneratedNodeId() { return static_cast<std::int32_t>(generatedNodeIdCounter_++); }

  HiddenLayers hidden;

  // For LayerRegistration.
  void ForgetLayer(std::string_view layer);
  void SaveLayer(std::string_view layer, LayerRestorers& restorers);

 private:
  const LayerTemplates::LayerTemplate* ChooseTemplate(std::string_view path, std::string_view creator,
                                                      std::string_view workshopId);
  bool CanBeCopied(const SceneNode& original) const;
  std::shared_ptr<SceneNode> Build(const std::string& path, std::string_view description, std::string name);
  void CopyRecords(const SceneNode& original, SceneNode& copy);
  std::vector<std::string> LayersBelow(const SceneNode& root) const;
  void EndLayer(const std::string& name);

  SceneRuntimeContext& context_;
  LayerTemplates templates_;
  LayerFactory layerFactory_;
  StringMap<std::string> layerTemplatePaths_;  // of templates, and of their copies
  StringSet generatedLayers_;
  std::uint64_t generatedLayerCounter_ = 1;
  std::uint32_t generatedNodeIdCounter_ = 0x50000000;  // apart from the ids of documents
  std::vector<const SceneNode*> going_;                // a handler of one may destroy another

  std::vector<std::shared_ptr<SceneNode>> retiredLayers_;
  std::vector<std::string> retiredImages_;
};

}  // namespace zadaradud
