#include "Scene/Parse/Layers/PassthroughCards.h"

#include <array>
#include <memory>

#include "Runtime/Layers/EffectCards.h"
#include "Runtime/SceneRuntimeContext.h"
#include "Scene/Parse/Layers/QuadMesh.h"
#include "Scene/Parse/ParseContext.h"
#include "Scene/ProjectionOf.h"
#include "Scene/Scene.h"
#include "Scene/SceneCamera.h"
#include "Scene/SceneNode.h"

namespace zadaradud {

void LayOutPassthroughCard(SceneMesh& mesh, const PassthroughCardShape& shape, const Matrix4d& world,
                           const Scene& scene) {
  if (mesh.submeshes->empty() || mesh.submeshes->front().vertexArrays.empty()) return;
  SceneVertexArray& vertices = mesh.submeshes->front().vertexArrays.front();
  if (vertices.VertexCount() < 4) return;

  const Matrix4d* const view =
      shape.throughCamera && scene.mainCamera ? &scene.mainCamera->GetViewProjectionMatrix() : nullptr;
  QuadPositions positions{};
  QuadCoordinates coordinates{};
  for (std::size_t corner = 0; corner < 4; ++corner) {
    const float x = corner < 2 ? -shape.halfWidth : shape.halfWidth;
    const float y = corner % 2 == 0 ? -shape.halfHeight : shape.halfHeight;
    const Vector4d place = world * Vector4d{x, y, 0, 1};
    const float canvasX = static_cast<float>(place.x()) / shape.canvasWidth;
    const float canvasY = static_cast<float>(place.y()) / shape.canvasHeight;
    positions[corner * 3] = shape.ndcPositions ? 2 * canvasX - 1 : x;
    positions[corner * 3 + 1] = shape.ndcPositions ? 2 * canvasY - 1 : y;
    const Vector4d seen = view ? *view * place : Vector4d{};
    const Vector2d at = seen.w() > 0 ? Vector2d{(1 + seen.x() / seen.w()) / 2, (1 - seen.y() / seen.w()) / 2}
                                     : Vector2d{canvasX, 1 - canvasY};
    const Vector2f drawn = InWindow(scene, at).Cast<float>();
    coordinates[corner * 2] = drawn.x();
    coordinates[corner * 2 + 1] = drawn.y();
  }
  vertices.SetVertex("a_Position", positions);
  vertices.SetVertex("a_TexCoord", coordinates);
  mesh.MarkChanged();
}

void LayOutPassthroughCards(ParseContext& ctx) {
  const Scene& scene = *ctx.scene;
  for (const ParseContext::PassthroughCard& card : ctx.passthroughCards) {
    const Matrix4d world = card.node->WorldTrans();
    LayOutPassthroughCard(*card.mesh, card.shape, world, scene);
    if (!scene.runtime) continue;
    // The scene owns the runtime context, which keeps the layout.
    const auto layOut = [&scene, shape = card.shape](SceneMesh& mesh, const Matrix4d& at, const Vector2f& stretch) {
      PassthroughCardShape stretched = shape;
      stretched.halfWidth *= stretch.x();
      stretched.halfHeight *= stretch.y();
      LayOutPassthroughCard(mesh, stretched, at, scene);
    };
    scene.runtime->cards->RegisterPassthroughCard(card.node, card.mesh, layOut, world);
  }
  ctx.passthroughCards.clear();
}

}  // namespace zadaradud
