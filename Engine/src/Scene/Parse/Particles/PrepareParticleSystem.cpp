#include "Scene/Parse/Particles/PrepareParticleSystem.h"

#include <algorithm>
#include <cinttypes>
#include <utility>

#include "Fs/VFS.h"
#include "Scene/Parse/ParseContext.h"
#include "Scene/Parse/Particles/ParticleFileFlags.h"
#include "Scene/Particle/ParticleBudget.h"
#include "Utils/Log.h"

namespace zadaradud {
namespace {

using enum ParticleRendererKind;
using wpscene::ParticleRender;

constexpr std::uint32_t kMostParticles = 20000;  // of one instance
constexpr std::uint64_t kMostInstances = std::uint64_t{1} << 32;
constexpr std::uint8_t kUpright = 2, kFixed = 3;

ParticleRendererKind KindOf(const ParticleRender& render) {
  if (render.IsRope()) return render.IsTrail() ? RopeTrail : Rope;
  return render.IsTrail() ? SpriteTrail : Sprite;
}

wpscene::WPMaterial MaterialOf(const wpscene::Particle& file, const ParticleRender& render, bool anySpriteTrail) {
  wpscene::WPMaterial material = file.material;
  auto& combos = material.combos;
  if (render.IsRope()) {
    material.shader = "genericropeparticle";
    combos["ORIENTATION"] = render.orientation - 1;
  }
  combos["THICKFORMAT"] = KindOf(render) == Rope || anySpriteTrail;
  combos["SPRITESHEETBLEND"] = !(file.flags & kParticlesWithoutFrameBlending) && file.animationmode != "randomframe";
  combos["TRAILRENDERER"] = render.IsTrail();
  if (KindOf(render) == RopeTrail && render.uvscrolling) {
    combos["TRAILSCROLLALPHA"] = 1;
    if (render.fadealpha) combos["TRAILFADEALPHA"] = 1;
    if (render.fadesize) combos["TRAILFADESIZE"] = 1;
  }
  return material;
}

// Null when the wallpaper brings none.
std::shared_ptr<const WPPointGeometryShader> GeometryStageOf(const fs::VFS& vfs, const std::string& shader,
                                                             std::uint32_t subdivision) {
  const std::string path = "/assets/shaders/" + shader + ".geom";
  const auto file = vfs.Locate(path) ? vfs.Open(path) : nullptr;
  std::string source = file ? file->ReadAllStr() : std::string();
  if (source.empty()) return nullptr;
  return std::make_shared<WPPointGeometryShader>(
      WPPointGeometryShader{std::move(source), 2 * subdivision + 4, "a_GeometryVertex"});
}

void SetFacing(const ParseContext& ctx, const ParticleRender& render, ShaderValueMap& constants) {
  if (ctx.orthographic) {
    constants["g_EyePosition"] = {static_cast<float>(ctx.canvasWidth) / 2, static_cast<float>(ctx.canvasHeight) / 2,
                                  2000};
    constants["g_OrientationUp"] = constants["g_ViewUp"] = {0, 1, 0};
    constants["g_OrientationRight"] = constants["g_ViewRight"] = {1, 0, 0};
    constants["g_OrientationForward"] = {0, 0, 1};
  }
  const auto [x, y, z] = render.axis;
  if (render.orientation == kUpright) constants["g_OrientationUp"] = {x, y, z};
  if (render.orientation != kFixed) return;
  constants["g_OrientationForward"] = {x, y, z};
  constants["g_OrientationUp"] =
      x == 0 && z == 0 ? Vector3f{0, 0, -1} : linalg::Normalized(Vector3f{-x * y, x * x + z * z, -y * z});
}

// The renderer keeps those of ropes up to date.
void SetTrailConstants(const ParticleRender& render, const ParticleLayout& layout, std::uint32_t maxCount,
                       ShaderValueMap& constants) {
  if (layout.kind == SpriteTrail)
    constants["g_RenderVar0"] = {render.length, render.maxlength, render.minlength, static_cast<float>(maxCount - 1)};
  if (layout.kind == RopeTrail) constants["g_RenderVar0"] = {0, 0, 0, 0};
  if (!layout.IsRope()) return;
  constants["g_RopePieces"] = static_cast<float>(layout.PiecesPerGap());
  constants["g_RopeRepeats"] = render.uvscale;
}

bool PrepareRenderer(ParseContext& ctx, const ParticleSystemBuild& build, std::uint64_t multiplier, bool anySpriteTrail,
                     ParticleRendererBuild& out) {
  const ParticleRender& render = *out.render;
  const auto subdivision = static_cast<std::uint32_t>(render.subdivision);
  out.material = MaterialOf(*build.particle, render, anySpriteTrail);
  MaterialLoadOptions options{.spriteSheet = true};
  if (render.IsRope()) options.pointGeometry = GeometryStageOf(*ctx.vfs, out.material.shader, subdivision);
  if (options.pointGeometry) out.material.combos["TRAILSUBDIVISION"] = static_cast<std::int32_t>(subdivision);
  if (!LoadMaterial(ctx, out.material, out.sceneMaterial, out.loaded, options)) {
    ZLOG_ERROR("particle material '%s' cannot be loaded", out.material.shader.c_str());
    return false;
  }

  // The program has the last word: a sheet makes it thick, and a fallback may have dropped its geometry stage.
  const WPShaderInfo& program = out.loaded.info;
  const auto thick = program.combos.find("THICKFORMAT");
  out.layout = {KindOf(render), thick != program.combos.end() && thick->second != "0", program.pointGeometry != nullptr,
                render.IsRope() ? subdivision + 1 : 1};
  const auto gaps = out.layout.kind == RopeTrail ? static_cast<std::uint32_t>(render.segments) : 1;
  out.mostQuads = multiplier * build.maxCount * out.layout.ropeSubdivision * gaps;
  if (out.mostQuads > ParticleBudget::kMostMeshBytes / out.layout.BytesPerQuad()) {
    ZLOG_ERROR("particle mesh of %" PRIu64 " quads is too large", out.mostQuads);
    return false;
  }
  SetFacing(ctx, render, out.sceneMaterial.constants);
  SetTrailConstants(render, out.layout, build.maxCount, out.sceneMaterial.constants);
  return true;
}

}  // namespace

bool PrepareParticleSystem(ParseContext& ctx, const wpscene::Particle& file, const wpscene::ParticleChild* child,
                           std::uint64_t multiplier, ParticleSystemBuild& build, bool& skipped) {
  build = {&file, child, std::min(file.maxcount, kMostParticles)};
  skipped = file.maxcount == 0;
  if (skipped) {
    ZLOG_INFO("particle file with a capacity of zero is skipped");
    return false;
  }

  const bool anySpriteTrail = std::ranges::count(file.renderer, SpriteTrail, KindOf) != 0;
  for (const ParticleRender& render : file.renderer) {
    build.renderers.push_back({.render = &render});
    if (!PrepareRenderer(ctx, build, multiplier, anySpriteTrail, build.renderers.back())) return false;
  }
  for (const wpscene::ParticleChild& record : file.children) {
    const std::uint64_t instances = std::min(multiplier * std::max(record.maxcount, 1), kMostInstances);
    ParticleSystemBuild prepared;
    if (bool empty = false; PrepareParticleSystem(ctx, record.particle, &record, instances, prepared, empty))
      build.children.push_back(std::move(prepared));
  }
  return true;
}

}  // namespace zadaradud
