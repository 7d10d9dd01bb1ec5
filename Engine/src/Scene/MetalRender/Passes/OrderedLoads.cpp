#include "Scene/MetalRender/Passes/OrderedLoads.h"

#include <algorithm>

#include "Scene/RenderCommon/TargetContents.h"
#include "Scene/Scene.h"
#include "Scene/TargetNames.h"

namespace zadaradud::metal {
namespace {

class Decision {
 public:
  Decision(const Scene& scene, CompiledGraph& graph, const SceneTargets& targets, bool outputLoadsOnFirstDraw)
      : scene_(scene),
        graph_(graph),
        targets_(targets),
        output_(scene.ResolveRenderTargetName(kOutputTarget)),
        outputLoadsOnFirstDraw_(outputLoadsOnFirstDraw) {}

  void run() {
    const bool early = outputIsReadEarly();
    for (ScenePassDescription& pass : graph_.passes) {
      if (pass.conditional) pass.enabled = early;
      pass.generateMipmaps = false;
    }
    for (const std::size_t index : graph_.order)
      if (graph_.passes[index].enabled) decide(index);
    for (const auto& [target, writer] : mipmapWriters_) writer->generateMipmaps = true;
  }

 private:
  static bool reads(const ScenePassDescription& pass, std::string_view name) {
    return pass.source == name || std::ranges::find(pass.textures, name) != pass.textures.end();
  }

  bool outputIsReadEarly() const {
    for (const std::size_t index : graph_.order) {
      const ScenePassDescription& pass = graph_.passes[index];
      if (pass.conditional) continue;
      if (reads(pass, output_)) return true;
      if (pass.target == output_ && pass.kind != MetalPassKind::Virtual) return false;
    }
    return false;
  }

  void decide(std::size_t index) {
    ScenePassDescription& pass = graph_.passes[index];
    wantMipmaps(pass.source);
    for (const std::string& texture : pass.textures) wantMipmaps(texture);
    if (pass.target.empty()) return;

    const SceneRenderTarget* record = scene_.FindRenderTarget(pass.target);
    TargetHistory& history = histories_[pass.target];
    if (pass.kind == MetalPassKind::Draw && !pass.depthOnly) {
      decideDraw(pass, record, history);
      choosePipeline(index);
    } else if (pass.kind == MetalPassKind::Copy) {
      history = {true, false, true};
    } else if (pass.kind == MetalPassKind::Clear) {
      const std::uint32_t samples = targets_.sampleCount(pass.target);
      const bool special = isPicture(pass.target);
      history = {true, !pass.clearToSceneColor && pass.clearColor.w() == 0, samples < 2 || !special};
      pass.sampleCount = special ? samples : 1;
    }
    if (record && record->mipLevels > 1) mipmapWriters_[pass.target] = &pass;
  }

  void decideDraw(ScenePassDescription& pass, const SceneRenderTarget* record, TargetHistory& history) const {
    const bool picture = isPicture(pass.target);
    NextDraw next{.target = record,
                  .picture = picture,
                  .loadsPicture = pass.target == kReflectionTarget || outputLoadsOnFirstDraw_,
                  .beginsEffect = pass.beginsEffect,
                  .samples = pass.singleSampleOnly ? 1 : targets_.sampleCount(pass.target)};
    pass.loadAction = BeginDraw(scene_, next, history);
    pass.sampleCount = next.samples;
    pass.clearToSceneColor = picture && pass.loadAction == gpu::Load::Clear;
    if (pass.clearToSceneColor)
      pass.clearColor = {scene_.clearColor.x(), scene_.clearColor.y(), scene_.clearColor.z(), 1};
  }

  void choosePipeline(std::size_t index) {
    if (index >= graph_.prepared.size()) return;
    PreparedPass& prepared = graph_.prepared[index];
    const auto found = prepared.pipelinesBySampleCount.find(graph_.passes[index].sampleCount);
    if (found != prepared.pipelinesBySampleCount.end()) prepared.pipeline = found->second;
  }

  // The scene's picture and its mirror image begin with the scene's own colour.
  bool isPicture(std::string_view target) const { return target == output_ || target == kReflectionTarget; }

  void wantMipmaps(const std::string& name) {
    const auto writer = name.empty() ? mipmapWriters_.end() : mipmapWriters_.find(name);
    if (writer == mipmapWriters_.end()) return;
    writer->second->generateMipmaps = true;
    mipmapWriters_.erase(writer);
  }

  const Scene& scene_;
  CompiledGraph& graph_;
  const SceneTargets& targets_;
  const std::string_view output_;
  const bool outputLoadsOnFirstDraw_;
  StringMap<TargetHistory> histories_;
  StringMap<ScenePassDescription*> mipmapWriters_;  // nobody has read the target since
};

}  // namespace

void DecideOrderedLoads(const Scene& scene, CompiledGraph& graph, const SceneTargets& targets,
                        bool outputLoadsOnFirstDraw) {
  if (!graph.order.empty()) Decision(scene, graph, targets, outputLoadsOnFirstDraw).run();
}

}  // namespace zadaradud::metal
