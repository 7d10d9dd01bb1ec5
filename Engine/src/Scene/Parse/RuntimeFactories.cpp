#include "Scene/Parse/RuntimeFactories.h"

#include <nlohmann/json.hpp>
#include <string>
#include <utility>

#include "Runtime/GeneralSettings.h"
#include "Runtime/Layers/RuntimeLayers.h"
#include "Runtime/SceneRuntimeContext.h"
#include "Scene/Parse/Layers/BuildCreatedLayer.h"
#include "Scene/Parse/Layers/EntryPlan.h"
#include "Scene/Parse/Layers/KeepHiddenLayers.h"
#include "Scene/Parse/Layers/LoadLayerTemplate.h"
#include "Scene/Parse/LazyParseContext.h"
#include "Scene/Parse/Models/ModelDataFactories.h"
#include "Scene/Parse/PostProcessing/SceneGeneralFactory.h"
#include "Scene/Parse/Texts/TextFactories.h"
#include "Scene/Parse/WPSceneParser.h"
#include "Scene/Parse/wpscene/AssetJson.h"
#include "Scene/Scene.h"

namespace zadaradud {

void InstallRuntimeFactories(const ParseContext& ctx, const SceneParseRequest& request, const LayerObjectIndex& index,
                             const wpscene::WPSceneGeneral& general, const std::vector<EntryPlan>& plans,
                             std::shared_ptr<BloomBindings> bloom) {
  if (!ctx.scene->runtime) return;
  SceneRuntimeContext& runtime = *ctx.scene->runtime;
  const LazyBuildSource source{ctx.scene, ctx.vfs,
                               std::make_shared<const LazyParseInputs>(LazyParseInputs{
                                   ctx.globalShaderValues, index, ctx.orthographic, ctx.orthographicSized,
                                   ctx.legacyScene, ctx.getEffectUsed, ctx.multisampledModels, general})};

  runtime.runtimeLayers->SetLayerTemplateLoader(
      [source](std::string_view path) { return LoadLayerTemplate(source, path); });
  runtime.runtimeLayers->SetLayerFactory(
      [source](const std::string& model, std::string_view description, std::string name, std::int32_t id) {
        const EntryPlan plan{.kind = EntryKind::Image, .mode = EntryMode::Build, .id = id, .name = std::move(name)};
        nlohmann::json object;
        if (!description.empty() && !wpscene::ParseBoundedJson(description, object))
          return std::shared_ptr<SceneNode>();
        object["image"] = model;
        return BuildCreatedLayer(source, std::move(object), plan, nullptr);
      });

  InstallModelDataFactories(*runtime.modelData, source, request.sampleCountChooser);

  runtime.general->SetSceneGeneralFactory(SceneGeneralFactory{source, std::move(bloom), !ctx.objects->empty()});

  InstallTextFactories(runtime, source, ctx.fontFiles);
  if (ctx.scripted) KeepHiddenLayers(ctx, plans, source);
}

}  // namespace zadaradud
