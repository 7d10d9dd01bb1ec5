#include "Scene/Particle/Vertices/ParticleRenderer.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "Scene/IsSeen.h"
#include "Scene/SceneMesh.h"
#include "Utils/Log.h"

namespace zadaradud {

ParticleRenderer::ParticleRenderer(ParticleMesh mesh, std::weak_ptr<SceneNode> node, const ParticleRenderScale& scale)
    : mesh_(std::move(mesh)), node_(std::move(node)), scale_(scale) {}

void ParticleRenderer::SetRopeUv(RopeUv uv, std::uint32_t trailSamples) {
  if (!(uv.scale > 0) || std::isinf(uv.scale)) uv.scale = 1;
  scale_.uv = uv;
  Invalidate();
  if (ShaderValue* const repeats = Constant("g_RopeRepeats")) *repeats = uv.scale;
  ShaderValue* const constant = Constant("g_RenderVar0");
  if (!constant || trailSamples == 0) return;
  const auto pieces = static_cast<float>(mesh_.Layout().PiecesPerGap() * trailSamples);
  (*constant)[0] = uv.scrolling ? pieces - 1 : static_cast<float>(trailSamples);
  (*constant)[3] = uv.scrolling ? (pieces - 1) / uv.scale : pieces - 0.5f;
}

void ParticleRenderer::PlaceAt(const Matrix4d& transform) {
  if (const std::shared_ptr<SceneNode> node = node_.lock())
    node->renderOverride = particle_maths::Shifted(transform, particle_maths::Wide(node->drawOffset));
}

void ParticleRenderer::Generate(ParticleInstances instances, float trailFraction) {
  if (meshCurrent_ || Hidden()) return;
  scale_.trailFraction = trailFraction;
  const auto write = [&] { return WPParticleRawGener::GenGLData(instances, mesh_.Layout(), scale_, mesh_.Storage()); };
  const std::size_t needed = write();
  if (needed > mesh_.Capacity() && mesh_.Grow(needed)) write();
  mesh_.Show(std::min(needed, mesh_.Capacity()));
  ReportOverflow(needed);
  if (needed != 0) TellShader();
  meshCurrent_ = true;
}

bool ParticleRenderer::Hidden() const {
  const std::shared_ptr<SceneNode> node = node_.lock();
  return node && !node->updateWhileHidden && !IsSeen(*node);
}

void ParticleRenderer::TellShader() {
  if (mesh_.Layout().kind == ParticleRendererKind::RopeTrail)
    if (ShaderValue* const trail = Constant("g_RenderVar0")) (*trail)[2] = scale_.trailFraction;
  if (mesh_.Layout().kind == ParticleRendererKind::Rope)
    if (ShaderValue* const pieces = Constant("g_RopePieces"))
      *pieces = scale_.FlowLifetime() > 0 ? 0.0f : static_cast<float>(mesh_.Layout().PiecesPerGap());
}

ShaderValue* ParticleRenderer::Constant(const char* name) const {
  const std::shared_ptr<SceneMaterial> material = mesh_.Mesh()->FirstMaterial();
  if (!mesh_.Layout().IsRope() || !material) return nullptr;
  const auto found = material->constants.find(name);
  return found != material->constants.end() ? &found->second : nullptr;
}

void ParticleRenderer::ReportOverflow(std::size_t needed) {
  const std::size_t capacity = mesh_.Capacity();
  if (std::exchange(overflowLogged_, needed > capacity) || needed <= capacity) return;
  if (mesh_.Layout().IsRope())
    ZLOG_ERROR("rope needs %zu pieces but its mesh holds %zu; the rest are not drawn", needed, capacity);
  else
    ZLOG_ERROR("particles need %zu quads but the mesh holds %zu; the rest are not drawn", needed, capacity);
}

}  // namespace zadaradud
