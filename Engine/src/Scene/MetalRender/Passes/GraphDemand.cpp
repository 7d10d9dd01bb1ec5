#include "Scene/MetalRender/Passes/GraphDemand.h"

#include <algorithm>
#include <string_view>
#include <unordered_map>
#include <unordered_set>
#include <utility>

#include "Scene/IImageParser.h"
#include "Scene/IShaderValueUpdater.h"
#include "Scene/Scene.h"
#include "Scene/SceneNode.h"
#include "Scene/TargetNames.h"

namespace zadaradud::metal {
namespace {

// From what the updater tells about a draw's uniforms. Without one, they may depend on anything.
std::uint32_t UniformInputs(IShaderValueUpdater* updater, const ScenePassDescription& pass) {
  const std::uint32_t varying =
      updater ? updater->FrameVaryingUniforms(pass.node, pass.materialIndex, pass.camera) : 63;
  std::uint32_t inputs = 0;
  if (varying & (1 | 2)) inputs |= shader_input::kTime;
  if (varying & (4 | 8)) inputs |= shader_input::kPointer;
  if (varying & 16) inputs |= shader_input::kPuppet;
  if (varying & 32) inputs |= shader_input::kAudioSpectrum;
  return inputs;
}

bool ShowsPublishedImage(IImageParser& images, const ScenePassDescription& pass) {
  return std::ranges::any_of(pass.textures, [&](const std::string& name) {
    return !name.empty() && images.PublishedRevision(name).has_value();
  });
}

// They ask for frames themselves while any of them lives, and show no sheet when none does.
bool DrawsParticles(const SceneMesh& mesh) {
  if (mesh.submeshes->empty() || mesh.submeshes->front().vertexArrays.empty()) return false;
  const SceneVertexArray& vertices = mesh.submeshes->front().vertexArrays.front();
  return vertices.GetOption("PRENDER_SPRITE") || vertices.GetOption("PRENDER_ROPE");
}

// Layers that show each other would pass on a change for ever.
constexpr std::uint32_t kLongestLag = 10;

}  // namespace

std::uint32_t DrawDemandReasons(const Scene& scene, const ScenePassDescription& pass, const PreparedPass& prepared) {
  std::uint32_t inputs = UniformInputs(scene.shaderValueUpdater.get(), pass);
  const bool covered = std::ranges::any_of(pass.coverImages, [](const std::string& name) { return !name.empty(); });
  if (scene.imageSource && (covered || ShowsPublishedImage(*scene.imageSource, pass)))
    inputs |= shader_input::kRuntimeImage;
  const bool animated =
      std::ranges::any_of(prepared.spriteAnimations, [](const auto& slot) { return slot.second.frames.size() > 1; });
  if (animated && !DrawsParticles(*pass.node->mesh)) inputs |= shader_input::kSpriteSheet;
  const MeshUpdate update = pass.node->mesh->update;
  if (update == MeshUpdate::Growing)
    inputs |= shader_input::kGrowingMesh;
  else if (update != MeshUpdate::Static)
    inputs |= shader_input::kDynamicMesh;
  return inputs;
}

// Plays frames after one that changed everything, and notes for each target how many frames behind its picture is. What
// a pass reads before it is drawn comes from the frame before.
std::uint32_t CountFramesUntilSettled(const CompiledGraph& graph) {
  std::unordered_map<std::string_view, std::uint32_t> lags;
  for (const ScenePassDescription& pass : graph.passes)
    if (pass.enabled && !pass.target.empty()) lags.try_emplace(pass.target, 0);

  std::uint32_t longest = 0;
  for (bool grows = true; std::exchange(grows, false) && longest < kLongestLag;) {
    std::unordered_set<std::string_view> drawn;
    for (std::size_t step = 0; step < graph.passes.size(); ++step) {
      const ScenePassDescription& pass = graph.passes[graph.passAt(step)];
      if (!pass.enabled || pass.target.empty()) continue;
      std::uint32_t& lag = lags[pass.target];
      const auto read = [&](std::string_view name) {
        if (!NamesRenderTarget(name) || name == pass.target) return;
        const auto source = lags.find(name);
        if (source == lags.end()) return;
        const std::uint32_t behind = source->second + (drawn.contains(name) ? 0 : 1);
        grows |= behind > lag;
        lag = std::max(lag, behind);
      };
      read(pass.source);
      for (const std::string& name : pass.textures) read(name);
      longest = std::max(longest, lag);
      drawn.insert(pass.target);
    }
  }
  return std::min(longest, kLongestLag);
}

}  // namespace zadaradud::metal
