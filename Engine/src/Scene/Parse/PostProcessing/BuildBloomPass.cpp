#include "Scene/Parse/PostProcessing/BuildBloomPass.h"

#include <utility>

#include "Scene/Parse/Layers/QuadMesh.h"
#include "Scene/Parse/Materials/LoadMaterial.h"
#include "Scene/Parse/Materials/UtilityMaterial.h"
#include "Scene/Parse/ParseContext.h"
#include "Scene/SceneNode.h"
#include "Scene/Uniforms/WPShaderValueUpdater.h"
#include "Utils/Log.h"

namespace zadaradud {

std::optional<ScenePostProcessPass> BuildBloomPass(ParseContext& ctx, const std::string& material,
                                                   const std::vector<std::string>& inputs, const std::string& output,
                                                   float texelStep,
                                                   const std::vector<std::pair<std::string, ShaderValue>>& constants,
                                                   std::shared_ptr<SceneMaterial>* made,
                                                   const std::map<std::string, int>& combos, UndoList* undo) {
  std::optional<wpscene::WPMaterial> record = ReadUtilityMaterial(*ctx.vfs, material);
  SceneMaterial drawn;
  LoadedMaterial loaded;
  if (record) {
    record->textures = inputs;
    for (const auto& [name, value] : combos) record->combos[name] = value;
  }
  if (!record || !LoadMaterial(ctx, *record, drawn, loaded)) {
    ZLOG_ERROR("cannot load bloom material %s", material.c_str());
    return std::nullopt;
  }
  for (const auto& [name, value] : constants) drawn.constants[name] = value;

  const auto node = std::make_shared<SceneNode>("__bloom_" + record->shader);
  node->SetCamera("effect");
  node->AddMesh(MakeQuadMesh(kFullQuadPositions, kFullQuadCoordinates, MeshUpdate::Static));
  node->mesh->AddMaterial(std::move(drawn));
  if (WPShaderValueUpdater* const updater = ctx.shaderValueUpdater) {
    WPShaderValueData data;
    data.textureBindings.assign(loaded.targetBindings.begin(), loaded.targetBindings.end());
    updater->SetNodeData(node.get(), data);
    if (undo) undo->push_back([updater, node] { updater->ForgetNode(node.get()); });
  }
  if (made) *made = node->mesh->FirstMaterial();
  return ScenePostProcessPass{node, output, texelStep};
}

}  // namespace zadaradud
