#include "Scene/SceneImageEffectLayer.h"

#include <algorithm>
#include <tuple>

#include "Scene/TargetNames.h"
#include "Shader/SceneMetalProgram.h"
#include "Utils/Log.h"

namespace zadaradud {
namespace {

// The buffer that a swap goes through is named after its target, but is none of the two.
bool IsInput(std::string_view name) { return name.starts_with(kEffectInputPrefix) && !name.ends_with("_swap"); }
bool IsOutput(std::string_view name) { return name.starts_with(kEffectOutputPrefix) || name == kOutputTarget; }
bool IsWired(std::string_view name) { return IsInput(name) || IsOutput(name); }

using Materials = std::vector<std::shared_ptr<SceneMaterial>>;

const Materials& MaterialsOf(const SceneImageEffectNode& pass) {
  static const Materials none;
  return pass.node && pass.node->mesh ? pass.node->mesh->materials : none;
}

SceneMaterial* MaterialOf(const SceneImageEffectNode& pass) {
  return pass.node && pass.node->mesh ? pass.node->mesh->FirstMaterial().get() : nullptr;
}

bool Reads(const SceneMaterial& material, std::string_view uniform) {
  const SceneMetalProgram* const program = material.shader ? material.shader->metalProgram.get() : nullptr;
  if (!program) return false;
  const std::string_view reflection = program->reflection;
  const std::size_t list = std::min(reflection.find("\"read_uniforms\""), reflection.size());
  const std::string_view names = reflection.substr(list, reflection.find(']', list) - list);
  return names.find('"' + std::string(uniform) + '"') != std::string_view::npos;
}

bool ReadsTint(const SceneImageEffect& effect) {
  return std::ranges::any_of(effect.passes, [&](const SceneImageEffectNode& pass) {
    const SceneMaterial* const material = pass.tinted ? MaterialOf(pass) : nullptr;
    const auto reads = [&](std::string_view uniform) { return material && Reads(*material, uniform); };
    return reads("g_Color4") || reads("g_Color") || reads("g_Alpha") || (reads("g_UserAlpha") && !effect.ownAlpha);
  });
}

// Whether the layer's tint changes a picture at all.
bool Colours(const SceneImageEffect& effect) {
  return std::ranges::any_of(effect.passes, [](const SceneImageEffectNode& pass) {
    const SceneMaterial* const material = pass.tinted ? MaterialOf(pass) : nullptr;
    const auto tint = material ? material->constants.find("g_Color4") : ShaderValueMap::const_iterator();
    if (!material || tint == material->constants.end()) return false;
    const ShaderValue& colour = tint->second;
    for (std::size_t i = 0; i < colour.size(); ++i)
      if (colour[i] != 1) return true;
    return false;
  });
}

bool IsShown(const std::shared_ptr<SceneImageEffect>& effect) { return effect && effect->visible && !effect->fallback; }

void Place(SceneNode& node, const SceneNode& like) {
  node.SetTranslate(like.Translate());
  node.SetScale(like.Scale());
  node.SetRotation(like.Rotation());
  node.renderOverride = like.renderOverride;
}

}  // namespace

SceneImageEffectLayer::SceneImageEffectLayer(std::string firstTarget, std::string secondTarget)
    : firstTarget_(std::move(firstTarget)),
      secondTarget_(std::move(secondTarget)),
      finalMesh_(std::make_unique<SceneMesh>(MeshUpdate::Static)),
      finalNode_(std::make_unique<SceneNode>()) {}

void SceneImageEffectLayer::SetFinalMeshDynamic(MeshUpdate mode) {
  auto mesh = std::make_unique<SceneMesh>(mode, finalMesh_->submeshes);
  if (const std::shared_ptr<SceneMaterial> material = finalMesh_->FirstMaterial())
    mesh->AddMaterial(SceneMaterial(*material));
  finalMesh_ = std::move(mesh);
}

void SceneImageEffectLayer::ResolveEffect(const SceneMesh& quad, std::string_view camera) {
  RestoreAuthoredNames();
  ChooseActiveEffects();
  SceneImageEffectNode* const last = WireActiveEffects(quad, camera);
  if (last) MakeFinalDraw(*last);
  resolvedFinalRenderNode_ = last ? last->node.get() : nullptr;
}

void SceneImageEffectLayer::RestoreAuthoredNames() {
  for (const std::shared_ptr<SceneImageEffect>& effect : effects_) {
    if (!effect) continue;
    for (SceneImageEffect::Command& command : effect->commands) {
      if (command.namesSaved) {
        command.destination = command.savedDestination;
        command.source = command.savedSource;
      } else {
        command.savedDestination = command.destination;
        command.savedSource = command.source;
        command.namesSaved = true;
      }
    }
    for (SceneImageEffectNode& pass : effect->passes) {
      const Materials& materials = MaterialsOf(pass);
      if (!pass.namesSaved) {
        pass.savedTarget = pass.target;
        for (const auto& material : materials)
          pass.savedTextures.push_back(material ? material->textures : std::vector<std::string>());
        pass.namesSaved = true;
        continue;
      }
      // Names that somebody gave a pass since then stay; only what was wired here is undone.
      if (IsWired(pass.savedTarget)) pass.target = pass.savedTarget;
      for (std::size_t m = 0; m < std::min(pass.savedTextures.size(), materials.size()); ++m) {
        if (!materials[m]) continue;
        const std::vector<std::string>& saved = pass.savedTextures[m];
        std::vector<std::string>& textures = materials[m]->textures;
        for (std::size_t i = 0; i < std::min(saved.size(), textures.size()); ++i)
          if (IsWired(saved[i])) textures[i] = saved[i];
      }
    }
  }
}

bool SceneImageEffectLayer::IsColoured() const {
  return std::ranges::any_of(effects_,
                             [](const auto& effect) { return effect && effect->fallback && Colours(*effect); });
}

bool SceneImageEffectLayer::ShowsEffects() const { return std::ranges::any_of(effects_, IsShown); }

void SceneImageEffectLayer::ChooseActiveEffects() {
  const auto tints = [](const auto& effect) { return IsShown(effect) && ReadsTint(*effect); };
  coloured_ = IsColoured();
  const bool needsFallback = !ShowsEffects() || (coloured_ && std::ranges::none_of(effects_, tints));
  for (const std::shared_ptr<SceneImageEffect>& effect : effects_)
    if (effect) effect->active = effect->fallback ? needsFallback : effect->visible;
}

SceneImageEffectNode* SceneImageEffectLayer::WireActiveEffects(const SceneMesh& quad, std::string_view camera) {
  static const SceneNode unmoved;
  SceneImageEffectNode* last = nullptr;
  const std::string *input = &firstTarget_, *output = &secondTarget_;
  for (const std::shared_ptr<SceneImageEffect>& effect : effects_) {
    if (!effect || !effect->active) continue;
    for (SceneImageEffect::Command& command : effect->commands) {
      if (IsInput(command.destination)) command.destination = *input;
      if (IsInput(command.source)) command.source = *input;
    }
    for (SceneImageEffectNode& pass : effect->passes) {
      SceneMaterial* const material = MaterialOf(pass);
      if (!material) {
        if (!warnedMissingMaterial_) ZLOG_ERROR("An effect pass has no material; the pass is skipped");
        warnedMissingMaterial_ = true;
        continue;
      }
      if (IsOutput(pass.target)) pass.target = *output;
      for (const auto& each : MaterialsOf(pass)) {
        if (!each) continue;
        for (std::string& texture : each->textures)
          if (IsInput(texture)) texture = *input;
      }
      if (pass.target == *output) last = &pass;

      pass.node->mesh->submeshes = quad.submeshes;
      Place(*pass.node, unmoved);
      pass.node->SetCamera(camera);
      material->blendMode = BlendMode::Normal;
    }
    std::swap(input, output);
  }
  return last;
}

void SceneImageEffectLayer::MakeFinalDraw(SceneImageEffectNode& pass) {
  SceneNode& node = *pass.node;
  pass.target = kOutputTarget;
  if (node.mesh->update != finalMesh_->update) {
    Materials materials = std::move(node.mesh->materials);
    node.mesh = std::make_shared<SceneMesh>(finalMesh_->update);
    node.mesh->materials = std::move(materials);
  }
  node.mesh->submeshes = finalMesh_->submeshes;
  Place(node, *finalNode_);
  node.SetCamera(finalCamera);

  const Materials& materials = node.mesh->materials;
  std::vector<bool> paintsMask(materials.size());
  for (const SceneMesh::Submesh& submesh : *node.mesh->submeshes)
    if (const auto slot = static_cast<std::size_t>(submesh.materialIndex); slot < materials.size())
      paintsMask[slot] = !submesh.target.empty();
  for (std::size_t slot = 0; slot < materials.size(); ++slot) {
    if (!materials[slot] || paintsMask[slot]) continue;
    SceneMaterial& material = *materials[slot];
    material.blendMode = finalBlend_;
    if (finalDepthOverride) std::tie(material.depthTest, material.depthWrite) = *finalDepthOverride;
    if (finalDepthTestOverride) material.depthTest = *finalDepthTestOverride;
  }
}

}  // namespace zadaradud
