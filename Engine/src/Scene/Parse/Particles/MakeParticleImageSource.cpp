#include "Scene/Parse/Particles/MakeParticleImageSource.h"

#include <algorithm>
#include <utility>
#include <vector>

#include "Runtime/Layers/LayerTransforms.h"
#include "Runtime/SceneRuntimeContext.h"
#include "Scene/DrawnPlace.h"
#include "Scene/IImageParser.h"
#include "Scene/Parse/Materials/MaterialTextures.h"
#include "Scene/Parse/Models/WPMdl.h"
#include "Scene/Parse/ParseContext.h"
#include "Scene/Particle/Pictures/ParticleLayerImageSource.h"
#include "Scene/Scene.h"
#include "Scene/SceneNode.h"
#include "Scene/TargetNames.h"

namespace zadaradud {
namespace {

constexpr std::uint32_t kTexCoordBit = 8;

// A picture that is published while the scene runs, and so fetched anew at every step.
struct LivePicture {
  std::size_t surface;
  std::shared_ptr<const Image> ParticleImageSurface::*place;
  std::string name;
};

std::vector<ParticleImageSurface::Triangle> TrianglesOf(const WPMdl::Mesh& mesh) {
  const auto uvs = std::ranges::find(mesh.streams, kTexCoordBit, &WPMdl::Mesh::Stream::bit);
  if (uvs == mesh.streams.end() || uvs->components < 2) return {};
  const auto vertexAt = [&](std::size_t i) {
    ParticleImageVertex vertex{mesh.positions[i], {uvs->data[i * uvs->components], uvs->data[i * uvs->components + 1]}};
    if (i < mesh.blendIndices.size()) std::ranges::copy(mesh.blendIndices[i], vertex.bones.begin());
    if (i < mesh.blendWeights.size()) std::ranges::copy(mesh.blendWeights[i].data, vertex.weights.begin());
    return vertex;
  };
  const std::size_t vertices = std::min(mesh.positions.size(), uvs->data.size() / uvs->components);
  std::vector<ParticleImageSurface::Triangle> triangles;
  for (const auto& [a, b, c] : mesh.triangles)
    if (std::max({a, b, c}) < vertices) triangles.push_back({vertexAt(a), vertexAt(b), vertexAt(c)});
  return triangles;
}

ParticleImageSurface SurfaceOf(ParseContext& ctx, const SceneMaterial& material, std::size_t index,
                               std::vector<LivePicture>& live) {
  ParticleImageSurface surface;
  IImageParser* const images = ctx.scene->imageSource.get();
  const auto load = [&](const std::string& name, std::shared_ptr<const Image> ParticleImageSurface::*place) {
    if (!images || name.empty() || NamesRenderTarget(name) || TextureHeaderOf(ctx, name).isClip) return;
    surface.*place = images->Parse(name);
    if (images->PublishedRevision(name)) live.push_back({index, place, name});
  };
  load(material.textures[0], &ParticleImageSurface::image);
  surface.playsSheet = std::ranges::count(material.defines, "SPRITESHEET") != 0;
  if (material.textures.size() > 1 && std::ranges::count(material.defines, "OPACITYMASK") != 0)
    load(material.textures[1], &ParticleImageSurface::mask);
  return surface;
}

struct FollowLayer {
  void operator()(ParticleLayerImageSource& source) const {
    const std::shared_ptr<SceneNode> layer = node.lock();
    source.enabled = layer != nullptr;
    if (!layer) return;
    source.transform = PlaceInWorld(scene, *layer);
    source.drawnAside = DrawnAside(scene, *layer);
    source.size = normalised ? Vector2d{1, 1} : size;
    const Vector2d now = scene.runtime ? scene.runtime->layers->NodeSize(name).Cast<double>() : Vector2d{};
    const bool sized = now.x() > 0 && now.y() > 0;
    for (ParticleImageSurface& surface : source.surfaces) surface.size = (sized ? now : size).Cast<int>();
    if (sized) {
      const Vector2d centre = scene.runtime->layers->NodeBoxCentre(name).Cast<double>();
      source.centre = normalised ? Vector2d{centre.x() / now.x(), centre.y() / now.y()} : centre;
      if (!normalised) source.size = now;
    }
    for (const LivePicture& picture : live)
      source.surfaces[picture.surface].*picture.place = scene.imageSource->Parse(picture.name);
  }

  const Scene& scene;
  std::weak_ptr<SceneNode> node;
  std::string name;
  Vector2d size;
  bool normalised;
  std::vector<LivePicture> live;
};

}  // namespace

std::shared_ptr<ParticleLayerImageSource> MakeParticleImageSource(ParseContext& ctx,
                                                                  const std::shared_ptr<SceneNode>& node,
                                                                  const std::string& name, const Vector2d& size,
                                                                  const WPMdl* model, const WPPuppetLayer& puppet,
                                                                  bool normalised) {
  const auto source = std::make_shared<ParticleLayerImageSource>();
  FollowLayer follow{*ctx.scene, node, name, size, normalised};
  const auto& materials = node->mesh->materials;
  const std::size_t meshes = model ? model->meshes.size() : 0;
  for (std::size_t part = 0; !materials.empty() && part < std::max<std::size_t>(meshes, 1); ++part) {
    const SceneMaterial* const material = materials[part < materials.size() ? part : 0].get();
    if (!material || material->textures.empty()) continue;
    source->surfaces.push_back(SurfaceOf(ctx, *material, source->surfaces.size(), follow.live));
    if (part < meshes) source->surfaces.back().triangles = TrianglesOf(model->meshes[part]);
  }
  if (puppet) source->boneTransforms = [puppet] { return puppet.lastFrame(); };
  source->update = std::move(follow);
  return source;
}

}  // namespace zadaradud
