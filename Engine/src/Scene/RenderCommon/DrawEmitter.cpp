#include "Scene/RenderCommon/DrawEmitter.h"

#include <algorithm>

#include "Scene/BehindTarget.h"
#include "Scene/Divider.h"
#include "Scene/DrawnPlace.h"
#include "Scene/Lighting/PlanarReflection.h"
#include "Scene/Lighting/SelectSceneShadowMaterial.h"
#include "Scene/PuppetParts.h"
#include "Scene/Scene.h"
#include "Scene/SceneCamera.h"
#include "Scene/SceneImageEffectLayer.h"
#include "Scene/SceneNode.h"
#include "Scene/TargetNames.h"

namespace zadaradud {
namespace {

std::string FindMainCameraName(const Scene& scene) {
  const std::string* smallest = nullptr;
  for (const auto& [name, camera] : scene.cameras)
    if (scene.mainCamera && camera.get() == scene.mainCamera && (!smallest || name < *smallest)) smallest = &name;
  return smallest ? *smallest : std::string();
}

bool IsOneQuad(const SceneMesh& mesh) {
  if (mesh.update != MeshUpdate::Static || mesh.submeshes->size() != 1) return false;
  return std::ranges::all_of(mesh.submeshes->front().vertexArrays,
                             [](const SceneVertexArray& vertices) { return vertices.VertexCount() <= 4; });
}

bool ShowsBackground(const SceneNode& node) {
  return std::ranges::any_of(node.mesh->materials, [](const auto& each) { return ReadsBackground(each.get()); });
}

// Where the parts of a layer meet before their picture is shown: as large as that, whatever becomes of it.
std::string PartsTarget(Scene& scene, const std::string& composite) {
  std::string name = composite + "_parts";
  if (scene.renderTargets.contains(name)) return name;
  EnsureCompositeTarget(scene, composite);
  SceneRenderTarget parts = *scene.FindRenderTarget(composite);
  parts.screenBound = true;
  parts.screenRoot = parts.persistent = false;
  parts.relativeTo = composite;
  parts.scale = 1;
  scene.renderTargets.emplace(name, std::move(parts));
  return name;
}

}  // namespace

void EnsureCompositeTarget(Scene& scene, const std::string& name) {
  if (scene.renderTargets.contains(name)) return;
  SceneRenderTarget target;
  if (const SceneRenderTarget* output = scene.FindRenderTarget(kOutputTarget)) {
    target.width = output->width;
    target.height = output->height;
    target.format = output->format;
  } else {
    target.width = static_cast<std::int32_t>(scene.sceneSize[0]);
    target.height = static_cast<std::int32_t>(scene.sceneSize[1]);
    target.format = scene.hdr ? TextureFormat::Rgba16f : TextureFormat::Rgba8;
  }
  target.clearOnFirstUse = true;
  scene.renderTargets.emplace(name, std::move(target));
}

DrawEmitter::DrawEmitter(Scene& scene, const SceneTree& tree, GraphRecorder& recorder, LayerPictures& pictures)
    : scene_(scene),
      tree_(tree),
      recorder_(recorder),
      pictures_(pictures),
      mainCameraName_(FindMainCameraName(scene)),
      divider_(DividerOf(scene)) {}

void DrawEmitter::drawNode(const DrawSource& source) {
  if (!source.node || !source.node->mesh) return;
  if (source.target.empty()) return recorder_.report("a draw has no destination");
  if (!isGathered(source)) return drawParts(source);

  const std::string composite = LayerCompositeTargetKey(source.layerId), parts = PartsTarget(scene_, composite);
  recorder_.clearTarget(parts, true);
  drawParts(source);
  recorder_.clearTarget(composite, true);
  pictures_.composites[source.layerId] = divide(parts, composite, *source.layerNode);
}

void DrawEmitter::drawParts(const DrawSource& source) {
  const SceneMesh& mesh = *source.node->mesh;
  if (mesh.submeshes->size() <= 1) {
    if (CanDraw(mesh, 0)) emitDraw(source, 0, 0);
    return;
  }
  const auto last = static_cast<std::size_t>(mesh.submeshes->back().materialIndex);
  const bool showsParts = CanDraw(mesh, last) && ShowsPuppetParts(mesh.materials[last].get());
  const bool faded = showsParts && PuppetIsFaded(*mesh.materials[last]);
  const std::size_t parts = mesh.submeshes->size() - (showsParts ? 1 : 0);
  bool first = true;
  for (const Route& route : routesOf(source)) {
    behindParts_.emplace();
    const Route into = faded ? routeOfParts(source, route) : route;
    for (std::size_t i = 0; i < parts; ++i) emitPart(source, i, into, first);
    if (faded) emitRoute(source, route, first, parts, last);
    first = false;
  }
  behindParts_.reset();
}

// Into a picture of their own, as they are seen where the layer is drawn.
DrawEmitter::Route DrawEmitter::routeOfParts(const DrawSource& source, const Route& route) {
  Route parts = route;
  parts.target = PartsTarget(scene_, route.target);
  parts.camera = cameraFor(source, route);
  parts.fromSubmesh = parts.weighed = true;
  recorder_.clearTarget(parts.target, true);
  return parts;
}

// A mask lies where its parts are seen, so it is painted anew for each way that they go.
void DrawEmitter::emitPart(const DrawSource& source, std::size_t index, const Route& route, bool first) {
  const SceneMesh& mesh = *source.node->mesh;
  const SceneMesh::Submesh& part = (*mesh.submeshes)[index];
  const auto material = static_cast<std::size_t>(part.materialIndex);
  if (!CanDraw(mesh, material)) return;
  SelectSceneShadowMaterial(scene_, source.node, static_cast<std::uint32_t>(material));
  if (part.target.empty()) return emitRoute(source, route, first, index, material);
  const Route mask{recorder_.resolve(part.target), cameraFor(source, route), true};
  if (part.maskPass) recorder_.clearTarget(mask.target, true);
  emitRoute(source, mask, first, index, material);
}

void DrawEmitter::emitDraw(const DrawSource& source, std::size_t submesh, std::size_t material) {
  SelectSceneShadowMaterial(scene_, source.node, static_cast<std::uint32_t>(material));
  bool first = true;
  for (const Route& route : routesOf(source)) {
    emitRoute(source, route, first, submesh, material);
    first = false;
  }
}

void DrawEmitter::emitRoute(const DrawSource& source, const Route& route, bool first, std::size_t submesh,
                            std::size_t slot) {
  const SceneMaterial& material = *source.node->mesh->materials[slot];
  rg::DrawPass::Desc desc;
  desc.submesh = submesh;
  desc.material = static_cast<std::uint32_t>(slot);
  desc.node = source.node;
  desc.layerNode = source.layerNode;
  desc.composition = route.composition;
  desc.target = route.target;
  desc.camera = cameraFor(source, route);
  desc.singleSample = singleSample;
  desc.beginsEffect = source.beginsEffect;
  desc.writesAlpha = writesAlpha(route, material);
  if (source.onBackground) desc.blendOverride = BlendMode::Translucent;
  if (isWholePicture(source) && route.target.starts_with(kLayerCompositePrefix)) desc.blendOverride = BlendMode::None;
  desc.alphaBlendRule = alphaRule(source, route);

  std::vector<LinkUse> links = bindTextures(material, source, route, desc);
  if (std::ranges::find(desc.textures, desc.target) != desc.textures.end()) snapshotTarget(desc);

  const GraphRecorder::Draw draw = recorder_.addDraw(material.name, std::move(desc));
  for (LinkUse& use : links) {
    use.pass = draw.pass;
    pictures_.uses.push_back(use);
  }
  rememberPicture(source, route, first, draw.written);
}

// Where the draw goes when nothing special is asked of it: into its target, or into the composite of a layer above it.
DrawEmitter::Route DrawEmitter::defaultRoute(const DrawSource& source) const {
  Route route{source.target, source.camera};
  route.weighed = source.weighed;
  if (source.target != kOutputTarget) return route;
  if (const SceneNode* above = compositionAbove(source.parent)) return routeInto(*above, source);
  if (recorder_.reflectionMode) route.target = kReflectionTarget;
  return route;
}

DrawEmitter::Route DrawEmitter::routeInto(const SceneNode& composition, const DrawSource& source) const {
  Route route{pictureOf(composition), source.camera};
  route.composition = &composition;
  route.weighed = isWeighed(composition);
  if (!scene_.FindCamera(composition.camera)->keepDrawCamera) route.camera = composition.camera;
  return route;
}

bool DrawEmitter::isShownElsewhere(const DrawSource& source) const {
  return source.layerId != 0 && source.target == kOutputTarget && scene_.compositeLayers.contains(source.layerId);
}

// Its picture for others consists of parts that blend with each other.
bool DrawEmitter::isGathered(const DrawSource& source) const {
  const bool finished = source.role == DrawRole::Layer || source.role == DrawRole::Final;
  return divider_ && finished && !isWholePicture(source) && isShownElsewhere(source);
}

std::vector<DrawEmitter::Route> DrawEmitter::routesOf(const DrawSource& source) {
  const Route standard = defaultRoute(source);
  const bool compositeOnly = source.layerNode && source.layerNode->compositeOnly && source.target == kOutputTarget;
  std::vector<Route> routes;
  if (isShownElsewhere(source)) {
    const std::string composite = LayerCompositeTargetKey(source.layerId);
    EnsureCompositeTarget(scene_, composite);
    const std::string camera = LayerCompositeCamera(source.layerId);
    Route picture{composite, scene_.FindCamera(camera) ? camera : standard.camera};
    if (isGathered(source)) picture.target = PartsTarget(scene_, composite), picture.weighed = true;
    routes.push_back(std::move(picture));
    if (!compositeOnly && !tree_[source.layerNode].omitted) routes.push_back(standard);
  } else {
    routes.push_back(standard);
  }
  if (compositeOnly) {
    std::erase_if(routes, [](const Route& route) { return !route.target.starts_with(kLayerCompositePrefix); });
  } else if (source.target == kOutputTarget) {
    drawForOthers(source, routes);
  }
  return routes;
}

// Once more into each composition that leaves its own place to what it holds: its picture is for others.
void DrawEmitter::drawForOthers(const DrawSource& source, std::vector<Route>& routes) const {
  const SceneNode* const shows = compositionAbove(source.parent);
  for (const SceneNode* above = tree_[source.parent].composite; above != shows;
       above = tree_[above->Parent()].composite)
    if (!isAbsent(*above)) routes.push_back(routeInto(*above, source));
}

std::string DrawEmitter::cameraFor(const DrawSource& source, const Route& route) const {
  if (!recorder_.reflectionMode) return route.camera;
  const SceneCamera* camera = scene_.FindCamera(route.camera.empty() ? source.node->camera : route.camera);
  const bool mirrored = route.target == kReflectionTarget || source.background == kReflectionTarget ||
                        (camera && camera == scene_.mainCamera);
  return mirrored ? std::string(kReflectionCamera) : route.camera;
}

bool DrawEmitter::writesAlpha(const Route& route, const SceneMaterial& material) const {
  if (route.target == kReflectionTarget) return false;
  if (groupDepth > 0 || route.weighed || material.alphaWriting == AlphaWriting::Enabled) return true;
  return material.alphaWriting != AlphaWriting::Disabled && route.target != kOutputTarget;
}

// Such a draw is copied into the layer's picture. Blended over nothing, its soft edges would darken: those who show the
// picture weigh its colours with its opacity once more. Particles, glyphs and limbs lie over each other and must blend.
bool DrawEmitter::isWholePicture(const DrawSource& source) {
  const SceneMesh& mesh = *source.node->mesh;
  return (source.role == DrawRole::Final && mesh.submeshes->size() == 1) ||
         (source.role == DrawRole::Layer && IsOneQuad(mesh));
}

AlphaBlendRule DrawEmitter::alphaRule(const DrawSource& source, const Route& route) const {
  if (route.weighed) return AlphaBlendRule::Weigh;
  // What is half there must not leave the picture under it half seen.
  if (source.role == DrawRole::Patch || source.onBackground) return AlphaBlendRule::Accumulate;
  if (source.role == DrawRole::Layer && route.target.starts_with(kLayerCompositePrefix))
    return AlphaBlendRule::Accumulate;
  if (groupDepth > 0) return AlphaBlendRule::Maximum;
  // A layer that copies its background covers it again afterwards, also where a child is only half there.
  return route.composition ? AlphaBlendRule::Accumulate : AlphaBlendRule::Blend;
}

// Links to other layers' pictures leave their slots empty and are returned.
std::vector<LinkUse> DrawEmitter::bindTextures(const SceneMaterial& material, const DrawSource& source,
                                               const Route& route, rg::DrawPass::Desc& desc) {
  std::vector<LinkUse> links;
  desc.textures.resize(material.textures.size());
  for (std::size_t slot = 0; slot < material.textures.size(); ++slot) {
    const std::string& name = material.textures[slot];
    if (name.empty() || (name == kReflectionTarget && !scene_.reflection.active)) continue;
    if (name.starts_with(kLinkPrefix)) {
      links.push_back({0, slot, LayerOfLink(name), source.layerId});
      continue;
    }
    std::string bound = name == kBehindTarget        ? targetBehind(source, route)
                        : name == kPuppetPartsTarget ? PartsTarget(scene_, route.target)
                                                     : recorder_.resolve(name);
    if (recorder_.reflectionMode && name != kBehindTarget && bound == kReflectionTarget &&
        route.target == kReflectionTarget) {
      ensureUnboundTexture();
      desc.textures[slot] = kUnboundTexture;
      continue;
    }
    if (bound.starts_with(kMipMappedFrameTarget)) readsMipMappedFrame = true;
    if (!NamesRenderTarget(name)) {
      const SceneTexture* texture = Find(scene_.textures, name);
      if (texture && texture->spriteAnimated) desc.spriteAnimations.emplace(slot, texture->sprite);
    }
    desc.textures[slot] = std::move(bound);
  }
  return links;
}

// In a picture that others show, nothing lies behind a layer. Effects begin on a picture of the layer alone, but what
// it blends with lies where the layer is shown.
std::string DrawEmitter::targetBehind(const DrawSource& source, const Route& route) {
  if (!source.background.empty()) return source.background;
  if (source.role == DrawRole::Card) return backgroundsOf(*source.layerNode).back().target;
  if (!route.target.starts_with(kLayerCompositePrefix)) return route.target;
  ensureUnboundTexture();
  return std::string(kUnboundTexture);
}

// A composition that begins with nothing, for draws that may leave it half transparent.
bool DrawEmitter::isWeighed(const SceneNode& composition) const { return divider_ && composition.suppressOwnDraw; }

// What a composition holds before its effects begin. If that must be divided first, it lies in the other target.
std::string DrawEmitter::pictureOf(const SceneNode& composition) const {
  const SceneImageEffectLayer& layer = *scene_.FindCamera(composition.camera)->effectLayer;
  return recorder_.resolve(isWeighed(composition) ? layer.SecondTarget() : layer.FirstTarget());
}

// What covers the screen does not stand before a mirror. What hangs on it does.
bool DrawEmitter::isAbsent(const SceneNode& layer) const { return recorder_.reflectionMode && CoversScreen(layer); }

// The nearest one that shows in its own place what is below the parent.
const SceneNode* DrawEmitter::compositionAbove(const SceneNode* parent) const {
  const SceneNode* above = tree_[parent].composite;
  while (above && (above->compositeOnly || isAbsent(*above))) above = tree_[above->Parent()].composite;
  return above;
}

std::string DrawEmitter::cameraShowing(const SceneNode& layer) const {
  const std::string_view name = NameOfCameraShowing(scene_, layer);
  return name.empty() ? mainCameraName_ : std::string(name);
}

// The farthest first. Through a composition that began with nothing, one sees what lies behind that.
std::vector<DrawEmitter::Background> DrawEmitter::backgroundsOf(const SceneNode& layer) const {
  std::vector<Background> backgrounds;
  std::string camera = cameraShowing(layer);
  const SceneNode* above = compositionAbove(layer.Parent());
  for (; above; above = compositionAbove(above->Parent())) {
    const bool keepsCamera = scene_.FindCamera(above->camera)->keepDrawCamera;
    backgrounds.push_back({pictureOf(*above), keepsCamera ? camera : above->camera});
    if (!keepsCamera && !CoversScreen(layer)) camera = mainCameraName_;
    if (!above->suppressOwnDraw) break;
  }
  if (!above) backgrounds.push_back({recorder_.resolve(kOutputTarget), camera});
  std::ranges::reverse(backgrounds);
  return backgrounds;
}

rg::TexNode* DrawEmitter::divide(const std::string& weighed, const std::string& target, SceneNode& layer) {
  rg::DrawPass::Desc desc;
  desc.node = divider_;
  desc.layerNode = &layer;
  desc.textures = {weighed};
  desc.target = target;
  desc.singleSample = singleSample;
  return recorder_.addDraw("divide by opacity", std::move(desc)).written;
}

// A draw cannot read what it writes, so it reads a copy. The parts of a layer share one: none lies behind another.
void DrawEmitter::snapshotTarget(rg::DrawPass::Desc& desc) {
  std::string snapshot = behindParts_.value_or("");
  if (snapshot.empty()) {
    do {
      snapshot = desc.target + "_snapshot_" + std::to_string(snapshots_++);
    } while (scene_.renderTargets.contains(snapshot) || scene_.renderTargetAliases.contains(snapshot));
    scene_.snapshotTargets.push_back(snapshot);
    recorder_.addCopy(desc.target, snapshot);
    if (behindParts_) behindParts_ = snapshot;
  }
  std::ranges::replace(desc.textures, desc.target, snapshot);
}

void DrawEmitter::rememberPicture(const DrawSource& source, const Route& route, bool first, rg::TexNode* written) {
  const std::int32_t id = source.layerId;
  if (id == 0) return;
  const bool composite = scene_.compositeLayers.contains(id);
  if (route.fromSubmesh && (composite || route.target != kOutputTarget)) return;
  if (composite) {
    if (first && (source.role == DrawRole::Layer || source.role == DrawRole::Final)) pictures_.composites[id] = written;
  } else if (route.target == kOutputTarget) {
    pictures_.outputs.emplace(id, written);
  }
  if (source.role == DrawRole::Card) pictures_.cards[id] = written;
}

void DrawEmitter::ensureUnboundTexture() {
  if (scene_.textures.contains(std::string(kUnboundTexture))) return;
  SceneTexture texture;
  texture.name = kUnboundTexture;
  texture.sample.wrapS = texture.sample.wrapT = TextureWrap::Clamp;
  scene_.textures.emplace(texture.name, texture);
}

void DrawEmitter::drawCard(SceneNode& node, SceneImageEffectLayer& layer, bool ownComposite) {
  DrawSource source{&node, &node, node.id, recorder_.resolve(layer.FirstTarget()), node.Parent()};
  source.role = DrawRole::Card;
  if (ownComposite) source.camera = cameraShowing(node);
  if (ShowsBackground(node)) {
    for (Background& background : backgroundsOf(node)) {
      source.background = std::move(background.target);
      source.camera = std::move(background.camera);
      drawNode(source);
      source.onBackground = true;
    }
  } else if (divider_ && node.mesh->submeshes->size() > 1) {
    drawCardOfParts(std::move(source), layer);
  } else {
    drawNode(source);
  }
  if (ownComposite) return;
  for (const auto& extra : layer.extraNodes)
    if (extra) drawNode({extra.get(), extra.get(), node.id, source.target, node.Parent(), "", DrawRole::Patch});
}

// Effects that blur a text take in colours from where it has none. The first of its parts leaves there those of what
// lies behind it, so that its edges do not darken.
void DrawEmitter::drawCardOfParts(DrawSource source, const SceneImageEffectLayer& layer) {
  const std::string picture = source.target;
  const auto material = static_cast<std::size_t>(source.node->mesh->submeshes->front().materialIndex);
  if (CanDraw(*source.node->mesh, material)) emitDraw(source, 0, material);

  source.target = recorder_.resolve(layer.SecondTarget());
  source.weighed = true;
  recorder_.clearTarget(source.target, true);
  drawNode(source);
  divide(source.target, picture, *source.layerNode);
}

void DrawEmitter::clearChainInput(SceneImageEffectLayer& layer) {
  if (clearedChainInputs_.insert(&layer).second) recorder_.clearTarget(recorder_.resolve(layer.FirstTarget()), true);
}

void DrawEmitter::clearComposition(const SceneNode& node) { recorder_.clearTarget(pictureOf(node), true); }

void DrawEmitter::drawChain(SceneNode& node, SceneImageEffectLayer& layer) {
  if (tree_.drawsOwnComposite(&node) && isWeighed(node)) {
    clearChainInput(layer);
    divide(pictureOf(node), recorder_.resolve(layer.FirstTarget()), node);
  }
  layer.ResolveEffect(scene_.quad, "effect");
  for (std::size_t i = 0; i < layer.EffectCount(); ++i) {
    const std::shared_ptr<SceneImageEffect> effect = layer.GetEffect(i);
    if (!effect || !effect->active) continue;
    const auto passes = static_cast<std::int32_t>(effect->passes.size());
    StringSet written;  // by this effect
    for (std::int32_t before = 0; before <= passes; ++before) {
      for (const auto& command : effect->commands)
        if (command.beforePass == before) {
          runCommand(command.source, command.destination);
          written.insert(command.destination);
        }
      if (before == passes) break;

      pictures_.chained.insert(node.id);
      const SceneImageEffectNode& pass = effect->passes[before];
      if (!pass.node) continue;
      const bool final = pass.node.get() == layer.ResolvedFinalRenderNode();
      DrawSource source{pass.node.get(), &node, node.id, std::string(scene_.ResolveRenderTargetName(pass.target)),
                        node.Parent()};
      source.role = final ? DrawRole::Final : DrawRole::Auxiliary;
      source.beginsEffect = !final && written.insert(source.target).second;
      drawNode(source);
    }
  }
}

void DrawEmitter::runCommand(const std::string& source, const std::string& destination) {
  if (source.empty() || destination.empty()) return recorder_.report("an effect command lacks an endpoint");
  recorder_.copyTarget(source, destination);
}

}  // namespace zadaradud
