#include "Runtime/Texts/FitTextCard.h"

#include <algorithm>
#include <cmath>

#include "Runtime/Layers/EffectCards.h"
#include "Runtime/Layers/FitPictures.h"
#include "Runtime/SceneChanges.h"
#include "Runtime/SceneRuntimeContext.h"
#include "Scene/Scene.h"
#include "Scene/SceneCamera.h"
#include "Scene/SceneImageEffectLayer.h"
#include "Scene/Text/TextMesh.h"

namespace zadaradud {
namespace {

bool Within(const Vector2f& a, const Vector2f& b, float tolerance) {
  return std::abs(a.x() - b.x()) <= tolerance && std::abs(a.y() - b.y()) <= tolerance;
}

void ResizeChainTargets(SceneRuntimeContext& context, const SceneImageEffectLayer& chain, const Vector2f& size) {
  const Vector2f card = TextCardTexelExtent(size).Cast<float>();
  const auto texels = [&card](double scale) {
    return TextCardTexelExtent(
        {std::round(static_cast<float>(scale * card.x())), std::round(static_cast<float>(scale * card.y()))});
  };
  for (auto& [name, target] : context.scene->renderTargets) {
    if (name == chain.FirstTarget() || name == chain.SecondTarget())
      FitTarget(context, target, texels(1));
    else if (target.relativeTo == chain.FirstTarget())
      FitTarget(context, target, texels(target.scale));
  }
}

}  // namespace

void FrameTextCamera(SceneCamera& camera, const TextLayerRenderFrame& frame) {
  if (!camera.Node()) return;
  camera.Node()->SetTranslate({frame.center.x(), frame.center.y(), 0});
  FitCamera(camera, frame.size);
}

void FitTextLayerComposite(SceneRuntimeContext& context, const SceneNode& node, const TextLayerRenderFrame& frame) {
  SceneCamera* const camera = FitComposite(context, node, frame.size, TextCardTexelExtent(frame.size));
  if (camera) FrameTextCamera(*camera, frame);
}

void RefitCardMesh(SceneRuntimeContext& context, SceneMesh& mesh, const TextLayerRenderFrame& frame) {
  if (mesh.submeshes->empty() || mesh.submeshes->front().vertexArrays.empty()) return;
  const SceneVertexArray& corners = mesh.submeshes->front().vertexArrays.front();
  if (corners.VertexCount() < 4) return;
  const float *const first = corners.Data().data(), *const last = first + 3 * corners.Stride();
  const Vector2f low{first[0], first[1]}, high{last[0], last[1]};
  if (Within(high - low, frame.size, 1) && Within((low + high) * 0.5f, frame.center, 0.001f)) return;
  if (RewriteCardQuad(mesh, frame.bounds) && mesh.update == MeshUpdate::Static)
    context.changes->MarkSceneGraphMutated("text-card-mesh");
}

void ResizeEffectChain(SceneRuntimeContext& context, EffectCardLink& link, std::string_view camera,
                       const TextLayerRenderFrame& frame) {
  SceneImageEffectLayer& chain = *link.effectLayer;
  chain.area = {frame.center, frame.size};
  if (Scene* const scene = context.scene) {
    if (!Within(frame.size, link.renderFrame.size, 0.5f)) ResizeChainTargets(context, chain, frame.size);
    // Also while the text is drawn directly: an effect may be shown at any time.
    if (SceneCamera* const found = scene->FindCamera(camera)) FrameTextCamera(*found, frame);
  }

  // The last pass shares the vertices of the final mesh, but counts its changes itself.
  RewriteCardQuad(chain.FinalMesh(), frame.bounds);
  if (const SceneNode* const pass = chain.ResolvedFinalRenderNode(); pass && pass->mesh)
    RewriteCardQuad(*pass->mesh, frame.bounds);
  link.renderFrame = frame;
}

}  // namespace zadaradud
