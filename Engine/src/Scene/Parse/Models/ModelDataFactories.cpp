#include "Scene/Parse/Models/ModelDataFactories.h"

#include <algorithm>
#include <nlohmann/json.hpp>
#include <utility>

#include "Runtime/Bindings/SceneUniforms.h"
#include "Runtime/DynamicValue.h"
#include "Runtime/Layers/LayerTransforms.h"
#include "Runtime/Layers/ModelData.h"
#include "Runtime/Layers/NodeRegistry.h"
#include "Runtime/SceneRuntimeContext.h"
#include "Scene/Lighting/ShadowPlanning.h"
#include "Scene/Parse/Layers/LinkedPictures.h"
#include "Scene/Parse/Materials/FlushPendingMetalTranslations.h"
#include "Scene/Parse/Materials/LoadMaterial.h"
#include "Scene/Parse/Models/ModelMaterials.h"
#include "Scene/Parse/Models/ShadowCasterSlots.h"
#include "Scene/Parse/PostProcessing/SceneTargetChanges.h"
#include "Scene/Parse/SceneView.h"
#include "Scene/Parse/wpscene/WPObjectSchema.h"
#include "Scene/Scene.h"
#include "Scene/SceneNode.h"
#include "Scene/TargetNames.h"
#include "Scene/Uniforms/WPShaderValueUpdater.h"
#include "Shader/SceneMetalProgram.h"

namespace zadaradud {
namespace {

using Material = std::shared_ptr<ModelDataMaterial>;
using SampleCountChooser = std::function<std::uint32_t(std::uint32_t)>;

std::uint32_t FormatBitOf(std::string_view attribute) {
  constexpr std::uint32_t kInNoFormat = 0x80000000;
  const auto* const known = std::ranges::find(kModelDataAttributes, attribute, &ModelDataAttribute::name);
  return known != std::end(kModelDataAttributes) ? known->bit : kInNoFormat;
}

std::uint32_t FormatOf(const SceneVertexArray& vertices) {
  std::uint32_t bits = 0;
  for (const auto& attribute : vertices.Attributes()) bits |= FormatBitOf(attribute.name);
  return bits;
}

std::uint32_t RequiredAttributes(const SceneShader& shader) {
  if (!shader.metalProgram) return 0;
  const auto reflection = nlohmann::json::parse(shader.metalProgram->reflection, nullptr, false);
  std::uint32_t bits = 0;
  for (const nlohmann::json& input : wpscene::ListMember(reflection, "vertex_inputs"))
    bits |= FormatBitOf(input.value("name", ""));
  return bits;
}

// Null when it doesn't load.
Material MakeModelDataMaterial(const LazyBuildSource& source, const std::string& path, bool shadow) {
  const std::shared_ptr<Scene> scene = source.scene.lock();
  if (!scene || !source.vfs) return nullptr;
  std::optional<wpscene::WPMaterial> record = ReadModelMaterial(*source.vfs, path);
  if (record && shadow) record = ShadowCasterMaterial(*source.vfs, *record);
  if (!record) return nullptr;

  const LazyShaderParseScope scope(source.inputs->layerIndex);
  ParseContext ctx = MakeLazyParseContext(scene, *source.vfs, *source.inputs);
  ctx.multisampledModels = true;
  if (shadow) ctx.shadowCasting = ctx.buildingShadowVariant = true;
  const Material made = std::make_shared<ModelDataMaterial>();
  made->sceneMaterial = std::make_shared<SceneMaterial>();
  LoadedMaterial loaded;
  if (!LoadMaterial(ctx, *record, *made->sceneMaterial, loaded)) return nullptr;
  MakeLinkedPictures(ctx);
  FlushPendingMetalTranslations(*scene);
  made->requiredAttributes = RequiredAttributes(*made->sceneMaterial->shader);

  WPShaderValueData data;
  data.textureBindings.assign(loaded.targetBindings.begin(), loaded.targetBindings.end());
  made->attachNode = [weakScene = source.scene, data](std::shared_ptr<SceneNode> node, std::uint32_t pass) {
    if (const std::shared_ptr<Scene> alive = weakScene.lock(); alive && alive->shaderValueUpdater)
      static_cast<WPShaderValueUpdater&>(*alive->shaderValueUpdater).SetNodeData(node.get(), pass, data);
  };
  if (shadow || !scene->shadows.enabled) return made;

  // All layers of the material share one caster, for as long as the lights are the same.
  made->shadowCaster = [source, path, caster = Material(), key = SceneShadowVariantKey()]() mutable {
    const std::shared_ptr<Scene> alive = source.scene.lock();
    if (!alive) return Material();
    if (!caster || key != ShadowVariantKeyOf(*alive)) caster = MakeModelDataMaterial(source, path, true);
    key = ShadowVariantKeyOf(*alive);
    return caster;
  };
  return made;
}

void AddShadowCasters(Scene& scene, const std::shared_ptr<SceneNode>& node,
                      const std::vector<std::weak_ptr<ModelDataMaterial>>& shapes) {
  SceneRuntimeContext& runtime = *scene.runtime;
  if (!node->mesh || !runtime.nodes->HasNodeNamed(node->name)) return;
  const SceneMesh& mesh = *node->mesh;
  for (std::size_t i = 0; i < std::min(shapes.size(), mesh.submeshes->size()); ++i) {
    const Material shape = shapes[i].lock();
    const SceneVertexArray& vertices = (*mesh.submeshes)[i].vertexArrays.front();
    if (!shape || !shape->shadowCaster || !mesh.materials[i]->shader) continue;
    const Material caster = shape->shadowCaster();
    if (!caster || (caster->requiredAttributes & ~FormatOf(vertices)) != 0) continue;
    const std::uint32_t pass = PutShadowCaster(*node, i, shapes.size(), *caster->sceneMaterial);
    caster->attachNode(node, pass);
    runtime.uniforms->AddSceneUniformMaterial(mesh.materials[pass]);
  }
  runtime.layers->RegisterNodeAlpha(node->name, mesh.materials, runtime.layers->NodeAlpha(node->name).value_or(1));
}

void AskForShadowCasters(const std::shared_ptr<Scene>& scene, const std::shared_ptr<SceneNode>& node,
                         const std::vector<Material>& shapes) {
  std::vector<ShadowCasterPreparation>& preparations = scene->shadows.casterPreparations;
  std::erase_if(preparations, [&node](const auto& each) { return each.node.expired() || each.node.lock() == node; });
  node->shadowSlots.clear();
  auto prepare = [weakScene = std::weak_ptr(scene), weakNode = std::weak_ptr(node),
                  weakShapes = std::vector<std::weak_ptr<ModelDataMaterial>>(shapes.begin(), shapes.end())] {
    const std::shared_ptr<Scene> aliveScene = weakScene.lock();
    const std::shared_ptr<SceneNode> aliveNode = weakNode.lock();
    if (aliveScene && aliveNode) AddShadowCasters(*aliveScene, aliveNode, weakShapes);
  };
  preparations.push_back({node, std::move(prepare), false, ShadowVariantKeyOf(*scene)});
  scene->shadows.topologyChanged = true;
}

// The scene may have had no model so far, and so neither depth nor samples.
void SetUpModelDataLayer(const LazyBuildSource& source, const SampleCountChooser& chooser,
                         const std::shared_ptr<SceneNode>& node, const std::vector<Material>& shapes) {
  const std::shared_ptr<Scene> scene = source.scene.lock();
  if (!scene || !node || !node->mesh) return;
  ParseContext ctx = MakeLazyParseContext(scene, *source.vfs, *source.inputs);
  ctx.multisampledModels = true;
  ApplyDefaultDepthTarget(ctx);
  if (SceneRenderTarget* const output = scene->FindRenderTarget(kOutputTarget))
    output->sampleCount = OutputSamples(ctx, chooser);
  if (scene->shadows.enabled) AskForShadowCasters(scene, node, shapes);
}

// Loads each material once, however many models are made of it.
class MaterialFactory {
 public:
  explicit MaterialFactory(LazyBuildSource source) : source_(std::move(source)) {}

  Material operator()(std::string_view path, std::uint32_t, std::string& error) {
    constexpr std::size_t kMostKept = 256;  // a path can be spelled in many ways
    if (const Material* const known = Find(loaded_, path)) return *known;
    const Material made = MakeModelDataMaterial(source_, std::string(path), false);
    if (!made) error = "Invalid material";
    if (made && loaded_.size() < kMostKept) loaded_.emplace(path, made);
    return made;
  }

 private:
  LazyBuildSource source_;
  StringMap<Material> loaded_;
};

}  // namespace

void InstallModelDataFactories(ModelData& models, const LazyBuildSource& source, SampleCountChooser chooser) {
  models.ConfigureModelData(MaterialFactory(source),
                            [source, chooser = std::move(chooser)](const auto& node, const auto& shapes, const auto&) {
                              SetUpModelDataLayer(source, chooser, node, shapes);
                            });
}

}  // namespace zadaradud
