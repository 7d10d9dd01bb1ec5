#include "Scene/MetalRender/Passes/PassDescriptions.h"

#include <algorithm>

#include "Scene/MetalRender/Passes/DepthSharing.h"
#include "Scene/MetalRender/Passes/PlacedClears.h"
#include "Scene/RenderCommon/SceneToRenderGraph.h"
#include "Scene/RenderGraph/ClearPass.h"
#include "Scene/RenderGraph/CopyPass.h"
#include "Scene/RenderGraph/RenderGraph.h"
#include "Scene/Scene.h"
#include "Scene/SceneNode.h"
#include "Scene/TargetNames.h"

namespace zadaradud::metal {
namespace {

constexpr std::string_view kAlias = "_alias_";

gpu::Compare CompareOf(rg::DrawPass::DepthCompare compare) {
  switch (compare) {
    case rg::DrawPass::DepthCompare::GreaterOrEqual:
      return gpu::Compare::GreaterEqual;
    case rg::DrawPass::DepthCompare::Greater:
      return gpu::Compare::Greater;
    default:
      return gpu::Compare::LessEqual;
  }
}

gpu::Cull CullOf(CullMode mode) {
  switch (mode) {
    case CullMode::Back:
      return gpu::Cull::Back;
    case CullMode::Front:
      return gpu::Cull::Front;
    default:
      return gpu::Cull::None;
  }
}

class Builder {
 public:
  Builder(Scene& scene, std::string& error)
      : scene_(scene), error_(error), output_(scene.ResolveRenderTargetName(kOutputTarget)) {}

  bool addDraw(const rg::DrawPass::Desc& step, ScenePassDescription& pass) {
    const SceneMesh* const mesh = step.node ? step.node->mesh.get() : nullptr;
    if (!mesh) return fail("a draw step has no mesh");
    if (step.submesh >= mesh->submeshes->size()) return fail("a draw step names a submesh that does not exist");
    const SceneMaterial* const material =
        step.material < mesh->materials.size() ? mesh->materials[step.material].get() : nullptr;
    if (!material) return fail("a draw step has no material");

    pass.name = material->name;
    pass.node = step.node;
    pass.layerNode = step.layerNode ? step.layerNode : step.node;
    pass.composition = step.composition;
    pass.materialIndex = step.material;
    pass.submeshIndex = step.submesh;
    pass.camera = step.camera;
    pass.blendMode = step.blendOverride.value_or(material->blendMode);
    pass.alphaBlendRule = step.alphaBlendRule;
    pass.sampleCount = step.sampleCount;
    pass.singleSampleOnly = step.singleSample;
    pass.beginsEffect = step.beginsEffect;
    pass.writesAlpha = step.writesAlpha;
    pass.cullMode = CullOf(step.cullOverride.value_or(material->cull));
    pass.viewport = step.viewport;
    pass.loadAction = step.clearsTarget ? gpu::Load::Clear : step.loadsTarget ? gpu::Load::Load : gpu::Load::DontCare;
    if (!setTarget(pass, step.target)) return fail("a draw step targets an image with no size");
    if (pass.target == output_) clearToSceneColour(pass);
    setDepth(step, *material, pass);
    setTextures(step, *material, pass);
    return true;
  }

  bool addClear(const rg::ClearPass::Desc& step, ScenePassDescription& pass) {
    pass.loadAction = gpu::Load::Clear;
    if (!step.transparent) clearToSceneColour(pass);
    return setTarget(pass, step.target) || fail("a clear step targets an image with no size");
  }

  bool addCopy(const rg::CopyPass::Desc& step, ScenePassDescription& pass) {
    pass.source = scene_.ResolveRenderTargetName(step.source);
    const SceneRenderTarget* const source = sized(pass.source);
    if (!source) return fail("a copy step reads an image with no size");
    pass.sourceWidth = source->width;
    pass.sourceHeight = source->height;

    const std::string target(scene_.ResolveRenderTargetName(step.destination));
    if (!target.empty() && !scene_.renderTargets.contains(target)) {
      SceneRenderTarget declared = *source;
      declared.clearOnFirstUse = true;
      scene_.renderTargets.emplace(target, std::move(declared));
    }
    return setTarget(pass, target) || fail("a copy step targets an image with no size");
  }

 private:
  bool fail(const char* text) {
    error_ = text;
    return false;
  }

  const SceneRenderTarget* sized(std::string_view name) const {
    const SceneRenderTarget* const target = Find(scene_.renderTargets, name);
    return target && target->width > 0 && target->height > 0 ? target : nullptr;
  }

  bool setTarget(ScenePassDescription& pass, std::string_view name) const {
    pass.target = scene_.ResolveRenderTargetName(name);
    const SceneRenderTarget* const target = sized(pass.target);
    if (!target) return false;
    pass.targetWidth = target->width;
    pass.targetHeight = target->height;
    return true;
  }

  void clearToSceneColour(ScenePassDescription& pass) const {
    const Vector3f& colour = scene_.clearColor;
    pass.clearToSceneColor = true;
    pass.clearColor = {colour[0], colour[1], colour[2], 1};
  }

  void setDepth(const rg::DrawPass::Desc& step, const SceneMaterial& material, ScenePassDescription& pass) const {
    if (step.depthOverride) {
      pass.depthTest = step.depthOverride->test;
      pass.depthWrite = step.depthOverride->write;
      pass.depthCompare = CompareOf(step.depthOverride->compare);
    } else {
      pass.depthTest = material.depthTest && scene_.renderTargets.find(pass.target)->second.hasDepth;
      // What shows through must not hide what is drawn later behind it.
      const bool showsThrough = pass.blendMode == BlendMode::Translucent || pass.blendMode == BlendMode::Additive;
      pass.depthWrite = pass.depthTest && material.depthWrite && !showsThrough;
    }
    pass.depthOnly = step.depthOnly;
    pass.depthSlopeScale = step.depthBias.slopeScale;
    pass.depthBiasClamp = step.depthBias.clamp;
    if (!step.depthOnly) return;
    pass.blendMode = BlendMode::None;
    pass.writesAlpha = false;
    pass.clearDepth = step.clearDepth;
    pass.loadAction = step.clearsDepth ? gpu::Load::Clear : gpu::Load::Load;
  }

  void setTextures(const rg::DrawPass::Desc& step, const SceneMaterial& material, ScenePassDescription& pass) const {
    pass.hardPixels = material.hardPixels;
    for (const std::string& name : step.textures) pass.textures.emplace_back(scene_.ResolveRenderTargetName(name));
    if (!material.systemTextures.empty()) {
      pass.coverImages = material.systemTextures;
      pass.coverImages.resize(pass.textures.size());
    }
    for (std::size_t slot = 0; slot < std::min(material.textures.size(), pass.textures.size()); ++slot) {
      const std::string& name = material.textures[slot];
      if (!name.starts_with(kAlias)) continue;
      pass.aliasSlots.resize(pass.textures.size());
      pass.aliasSlots[slot] = true;
      if (!scene_.shadows.cookiesUsed || name != kLightCookieAlias || slot >= 32) continue;
      pass.lightCookieSlots |= 1u << slot;
      pass.textures[slot] = kLightCookieAlias;
    }
  }

  Scene& scene_;
  std::string& error_;
  const std::string output_;
};

bool AddStep(Builder& builder, const rg::PassNode& node, const rg::Pass& step, ScenePassDescription& pass,
             std::string& error) {
  const auto take = [&](const auto* typed, MetalPassKind kind, const char* otherwise, auto add) {
    if (!typed) {
      error = otherwise;
      return false;
    }
    pass.kind = kind;
    pass.name = node.name;
    pass.owner = typed->desc.owner;
    pass.reflectionCamera = typed->desc.reflection;
    return (builder.*add)(typed->desc, pass);
  };
  switch (node.type) {
    case rg::PassNode::Type::Draw:
      return take(dynamic_cast<const rg::DrawPass*>(&step), MetalPassKind::Draw, "a draw step has an unexpected shape",
                  &Builder::addDraw);
    case rg::PassNode::Type::Copy:
      return take(dynamic_cast<const rg::CopyPass*>(&step), MetalPassKind::Copy, "a copy step has an unexpected shape",
                  &Builder::addCopy);
    case rg::PassNode::Type::Clear:
      return take(dynamic_cast<const rg::ClearPass*>(&step), MetalPassKind::Clear,
                  "a clear step has an unexpected shape", &Builder::addClear);
    default:
      error = "the render graph contains a step the native renderer does not recognise";
      return false;
  }
}

// Volumetric lights read the depth of the whole scene, so all draws of its picture write it.
void MarkSceneDepth(const Scene& scene, std::vector<ScenePassDescription>& passes) {
  const std::string_view output = scene.ResolveRenderTargetName(kOutputTarget);
  const SceneRenderTarget* const target = Find(scene.renderTargets, output);
  if (!target || !target->hasDepth || !Find(scene.renderTargets, kVolumetricsDepthTarget)) return;
  for (ScenePassDescription& pass : passes) {
    const bool draws = pass.kind == MetalPassKind::Draw || pass.kind == MetalPassKind::Clear;
    pass.writesSceneDepth = draws && pass.target == output && !pass.depthOnly && !pass.singleSampleOnly;
    pass.readsVolumetricsDepth = std::ranges::find(pass.textures, kVolumetricsDepthTarget) != pass.textures.end();
  }
}

}  // namespace

bool BuildScenePassDescriptions(Scene& scene, const rg::RenderGraph& graph, std::vector<ScenePassDescription>& passes,
                                std::string& error) {
  passes.clear();
  Builder builder(scene, error);
  for (const std::size_t id : graph.topologicalOrder()) {
    const rg::PassNode* const node = graph.getPassNode(id);
    const rg::Pass* const step = graph.getPass(id);
    if (node && node->type == rg::PassNode::Type::Virtual) continue;
    if (!node || !step) {
      error = "the render graph contains a step with no pass";
      return false;
    }
    ScenePassDescription pass;
    if (!AddStep(builder, *node, *step, pass, error)) return false;
    passes.push_back(std::move(pass));
  }

  if (passes.empty()) {
    if (!AddClearOfEmptyScene(scene, passes)) {
      error = "the empty scene has no output target";
      return false;
    }
  }
  ClearSceneBeforeAnEarlyRead(scene, passes);
  MarkSceneDepth(scene, passes);
  PlaceMipmapGeneration(scene, passes);
  if (ScenePassMergeEnabled()) ShareDepthAttachments(passes, scene.transparentSorting);
  return true;
}

}  // namespace zadaradud::metal
