#include "Scene/MetalRender/Passes/SupportChecks.h"

#include <algorithm>
#include <vector>

#include "Scene/MetalRender/Draws/ShaderReflection.h"
#include "Scene/RenderGraph/CopyPass.h"
#include "Scene/RenderGraph/DrawPass.h"
#include "Scene/RenderGraph/RenderGraph.h"
#include "Scene/Scene.h"
#include "Scene/SceneCamera.h"
#include "Scene/SceneImageEffectLayer.h"
#include "Scene/SceneNode.h"
#include "Scene/ScenePostProcess.h"
#include "Scene/StructuralRejection.h"
#include "Scene/TargetNames.h"
#include "Shader/SceneMetalProgram.h"
#include "Utils/RefusalDetail.h"

namespace zadaradud::metal {
namespace {

constexpr const char* kUntranslated = "a shader could not be translated to Metal";
constexpr const char* kUnknownStep = "the render graph contains a step the native renderer does not recognise";

const SceneVertexArray::SceneVertexAttribute* FindAttribute(const SceneVertexArray& vertices, std::string_view name) {
  const auto it = std::ranges::find(vertices.Attributes(), name, &SceneVertexArray::SceneVertexAttribute::name);
  return it == vertices.Attributes().end() ? nullptr : &*it;
}

bool CarriesBoneWeights(const SceneVertexArray& vertices) {
  const auto* indices = FindAttribute(vertices, "a_BlendIndices");
  const auto* weights = FindAttribute(vertices, "a_BlendWeights");
  return indices && indices->type == VertexType::UInt4 && weights && weights->type == VertexType::Float4;
}

// Every submesh that is drawn with the material carries bone weights; all of them count when none names it.
bool CarriesBoneWeights(const SceneMesh& mesh, std::size_t material) {
  const auto& submeshes = *mesh.submeshes;
  const auto usesMaterial = [material](const SceneMesh::Submesh& submesh) {
    return submesh.materialIndex >= 0 && static_cast<std::size_t>(submesh.materialIndex) == material;
  };
  const bool named = std::ranges::any_of(submeshes, usesMaterial);
  return !submeshes.empty() && std::ranges::all_of(submeshes, [&](const SceneMesh::Submesh& submesh) {
    return (named && !usesMaterial(submesh)) ||
           std::ranges::any_of(submesh.vertexArrays, [](const auto& each) { return CarriesBoneWeights(each); });
  });
}

const MetalVertexInput* FindInput(const MetalShaderReflection& reflection, std::string_view name) {
  const auto it = std::find_if(reflection.vertexInputs.rbegin(), reflection.vertexInputs.rend(),
                               [name](const MetalVertexInput& input) { return input.name == name; });
  return it == reflection.vertexInputs.rend() ? nullptr : &*it;
}

std::string RejectBones(const MetalShaderReflection& reflection, const SceneMesh& mesh, std::size_t material) {
  const MetalUniformMember* bones = reflection.member("g_Bones");
  if (!bones) return {};
  if (bones->arrayCount == 0 || bones->arrayStride < 64)
    return "a puppet shader lays out its bone matrices in a way the native renderer cannot fill";
  const MetalVertexInput* indices = FindInput(reflection, "a_BlendIndices");
  const MetalVertexInput* weights = FindInput(reflection, "a_BlendWeights");
  if (!indices || !weights) return "a puppet shader does not read bone weights";
  if (indices->format != "r32g32b32a32_uint" || weights->format != "r32g32b32a32_sfloat")
    return "a puppet shader reads bone weights in a format the native renderer does not bind";
  if (!CarriesBoneWeights(mesh, material)) return "a puppet shader is bound to a mesh without bone weights";
  return {};
}

// Looks at every shader that a scene may draw with. Keeps its place on a stack of its own: scenes may be deep.
class ShaderCheck {
 public:
  explicit ShaderCheck(const Scene& scene) : scene_(scene) {}

  std::string run() {
    std::vector<Visit> open;
    for (auto process = scene_.postProcess.rbegin(); process != scene_.postProcess.rend(); ++process)
      for (auto step = (*process)->steps.rbegin(); step != (*process)->steps.rend(); ++step)
        if (const auto* pass = std::get_if<ScenePostProcessPass>(&*step)) open.push_back({pass->node.get(), nullptr});
    open.push_back({scene_.sceneGraph.get(), nullptr});

    while (!open.empty()) {
      const Visit visit = open.back();
      open.pop_back();
      if (!visit.node) continue;
      if (std::string reason = reject(visit); !reason.empty()) {
        if (!visit.node->name.empty()) LogRefusalDetail("the layer \"" + visit.node->name + "\"");
        return reason;
      }
      const auto& children = visit.node->Children();
      for (auto child = children.rbegin(); child != children.rend(); ++child) open.push_back({child->get(), nullptr});
      addEffects(*visit.node, open);
    }
    return sawProgram_ && !sawTranslation_ ? "the wallpaper was parsed without the Metal translation of its shaders"
                                           : "";
  }

 private:
  struct Visit {
    const SceneNode* node = nullptr;
    const SceneMesh* finalMesh = nullptr;  // what a layer's last effect is drawn on
  };

  std::string reject(const Visit& visit) {
    if (!visit.node->mesh) return {};
    const SceneMesh& own = *visit.node->mesh;
    const bool hasVertices =
        std::ranges::any_of(*own.submeshes, [](const auto& submesh) { return !submesh.vertexArrays.empty(); });
    const SceneMesh& mesh = hasVertices || !visit.finalMesh ? own : *visit.finalMesh;
    for (std::size_t i = 0; i < own.materials.size(); ++i) {
      if (!own.materials[i] || !own.materials[i]->shader) continue;
      sawProgram_ = true;
      const auto& program = own.materials[i]->shader->metalProgram;
      if (!program) continue;
      sawTranslation_ = true;
      MetalShaderReflection reflection;
      if (!program->error.empty() || program->stages.empty() || program->reflection.empty() ||
          !ParseMetalShaderReflection(program->reflection, reflection, nullptr))
        return kUntranslated;
      if (std::string reason = RejectBones(reflection, mesh, i); !reason.empty()) return reason;
    }
    return {};
  }

  void addEffects(const SceneNode& node, std::vector<Visit>& open) const {
    const SceneCamera* camera = node.camera.empty() ? nullptr : scene_.FindCamera(node.camera);
    if (!camera || !camera->effectLayer) return;
    const SceneImageEffectLayer& layer = *camera->effectLayer;
    const std::size_t first = open.size();
    std::size_t final = first;
    for (std::size_t i = 0; i < layer.EffectCount(); ++i) {
      if (!layer.GetEffect(i)) continue;
      for (const SceneImageEffectNode& pass : layer.GetEffect(i)->passes) {
        if (!pass.node) continue;
        open.push_back({pass.node.get(), nullptr});
        if (pass.target == kOutputTarget || pass.target.starts_with(kEffectOutputPrefix)) final = open.size();
      }
    }
    if (final > first) open[final - 1].finalMesh = &layer.FinalMesh();
    std::reverse(open.begin() + static_cast<std::ptrdiff_t>(first), open.end());
  }

  const Scene& scene_;
  bool sawProgram_ = false, sawTranslation_ = false;
};

}  // namespace

SceneBackendSelection NativeRefusal(std::string reason) {
  if (reason.empty()) reason = "the native renderer does not support this wallpaper";
  return {false, SceneFailureStage::Unsupported, std::move(reason)};
}

SceneBackendSelection EvaluateMetalSupport(const Scene& scene) {
  if (!scene.nativeRefusal.empty()) return NativeRefusal(scene.nativeRefusal);
  if (std::string reason = SceneMetalStructuralRejection(scene); !reason.empty()) return NativeRefusal(reason);
  if (std::string reason = ShaderCheck(scene).run(); !reason.empty()) return NativeRefusal(reason);
  return {};
}

std::string MetalGraphRejection(const Scene& scene, const rg::RenderGraph& graph) {
  for (const std::size_t id : graph.topologicalOrder()) {
    const rg::PassNode* node = graph.getPassNode(id);
    if (!node || !graph.getPass(id)) return kUnknownStep;
    std::string_view target;
    std::vector<std::string_view> reads;
    if (const auto* draw = dynamic_cast<const rg::DrawPass*>(graph.getPass(id))) {
      target = draw->desc.target;
      reads.assign(draw->desc.textures.begin(), draw->desc.textures.end());
    } else if (const auto* copy = dynamic_cast<const rg::CopyPass*>(graph.getPass(id))) {
      target = copy->desc.destination;
      reads = {copy->desc.source};
    } else {
      continue;
    }
    const std::string_view written = scene.ResolveRenderTargetName(target);
    if (std::ranges::any_of(reads, [&](std::string_view read) {
          return !read.empty() && scene.ResolveRenderTargetName(read) == written;
        }))
      return "an effect reads the image it is drawing into";
  }
  return {};
}

}  // namespace zadaradud::metal
