#include "Scene/RenderCommon/TargetContents.h"

#include <algorithm>

#include "Scene/RenderCommon/GraphRecorder.h"
#include "Scene/RenderGraph/ClearPass.h"
#include "Scene/RenderGraph/CopyPass.h"
#include "Scene/Scene.h"
#include "Scene/TargetNames.h"

namespace zadaradud {
namespace {

const rg::CopyPass* FindCopyInto(const rg::RenderGraph& graph, const std::string& destination) {
  for (const std::size_t id : graph.topologicalOrder()) {
    if (graph.getPassNode(id)->type != rg::PassNode::Type::Copy) continue;
    const auto* copy = static_cast<const rg::CopyPass*>(graph.getPass(id));
    if (copy->desc.destination == destination) return copy;
  }
  return nullptr;
}

void DecideDraw(const Scene& scene, rg::DrawPass::Desc& draw, TargetHistory& history, bool hiddenMeshBeforeOutput) {
  NextDraw next{.target = scene.FindRenderTarget(draw.target),
                .picture = draw.target == kOutputTarget || draw.target == kReflectionTarget,
                .loadsPicture = hiddenMeshBeforeOutput || draw.reflection,
                .beginsEffect = draw.beginsEffect};
  if (next.target && !draw.singleSample) next.samples = rg::NormalizeSampleCount(next.target->sampleCount);
  const gpu::Load load = BeginDraw(scene, next, history);
  draw.clearsTarget = load == gpu::Load::Clear;
  draw.loadsTarget = load == gpu::Load::Load;
  draw.sampleCount = next.samples;
}

}  // namespace

gpu::Load BeginDraw(const Scene& scene, NextDraw& draw, TargetHistory& history) {
  const bool emptied = draw.target && draw.target->clearOnFirstUse;
  const bool remembers = draw.target && draw.target->persistent;
  gpu::Load load = gpu::Load::Load;
  if (draw.picture) {
    if (!history.written && (scene.clearEnabled || !draw.loadsPicture))
      load = scene.clearEnabled ? gpu::Load::Clear : gpu::Load::DontCare;
  } else if (!history.written || (draw.beginsEffect && emptied)) {
    load = emptied ? gpu::Load::Clear : remembers ? gpu::Load::Load : gpu::Load::DontCare;
  } else if (history.cleared) {
    load = gpu::Load::Clear;
  }
  if (history.written && history.singleSampled) draw.samples = 1;
  history = {true, false, draw.samples == 1};
  return load;
}

void KeepCarriedOverTargets(Scene& scene, const GraphRecorder& recorder,
                            const std::unordered_set<std::string>& directKeys) {
  const rg::RenderGraph& graph = *recorder.graph;
  const std::string output = recorder.resolve(kOutputTarget);
  for (const std::string& key : graph.getCarriedOverKeys(graph.topologicalOrder())) {
    const std::string name = recorder.resolve(key);
    if (name == output) continue;
    if (SceneRenderTarget* target = scene.FindRenderTarget(key)) {
      target->persistent = true;
      if (!directKeys.contains(name)) target->clearOnFirstUse = false;
    } else if (key.starts_with(kLinkPrefix)) {
      const rg::CopyPass* copy = FindCopyInto(graph, key);
      const SceneRenderTarget* source = copy ? scene.FindRenderTarget(copy->desc.source) : nullptr;
      if (!source) continue;
      SceneRenderTarget link = *source;
      link.clearOnFirstUse = false;
      link.persistent = true;
      scene.renderTargets.insert_or_assign(key, std::move(link));
    }
  }
}

void DecideLoadActions(const Scene& scene, const GraphRecorder& recorder, bool hiddenMeshBeforeOutput) {
  const rg::RenderGraph& graph = *recorder.graph;
  std::vector<TargetHistory> histories(graph.dependencies().NodeCount());  // by the id of a target's first version
  for (const std::size_t id : graph.topologicalOrder()) {
    rg::Pass* const pass = graph.getPass(id);
    const rg::PassNode& node = *graph.getPassNode(id);
    TargetHistory& history = histories[node.outputs.front()->firstVersion];
    switch (node.type) {
      case rg::PassNode::Type::Clear: {
        const auto& clear = static_cast<rg::ClearPass*>(pass)->desc;
        const SceneRenderTarget* target = scene.FindRenderTarget(clear.target);
        const bool multisampled = clear.target == kOutputTarget && target && target->sampleCount >= 2;
        history = {true, clear.transparent, !multisampled};
        break;
      }
      case rg::PassNode::Type::Copy:
        history = {true, false, true};
        break;
      case rg::PassNode::Type::Draw: {
        auto& draw = static_cast<rg::DrawPass*>(pass)->desc;
        if (draw.depthOnly) {
          history.written = true;
        } else {
          DecideDraw(scene, draw, history, hiddenMeshBeforeOutput);
        }
        break;
      }
      case rg::PassNode::Type::Virtual:
        break;
    }
  }
}

}  // namespace zadaradud
