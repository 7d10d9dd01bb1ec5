#include "Scene/RenderCommon/SceneToRenderGraph.h"

#include <algorithm>
#include <atomic>
#include <unordered_map>

#include "Runtime/Layers/LayerOrder.h"
#include "Runtime/SceneRuntimeContext.h"
#include "Scene/Lighting/PlanarReflection.h"
#include "Scene/Lighting/ShadowPlanning.h"
#include "Scene/RenderCommon/LightPasses.h"
#include "Scene/RenderCommon/SceneWalk.h"
#include "Scene/RenderCommon/TargetContents.h"
#include "Scene/Scene.h"
#include "Scene/SceneCamera.h"
#include "Scene/SceneImageEffectLayer.h"
#include "Scene/SceneNode.h"
#include "Scene/ScenePostProcess.h"
#include "Scene/ShownTarget.h"
#include "Utils/EnvironmentSwitch.h"

namespace zadaradud {
namespace {

std::atomic<bool>& PassMergeSwitch() {
  static std::atomic<bool> on = SwitchedOnByEnvironment("ZORVANE_SCENE_PASS_MERGE");
  return on;
}

// Glows read the shadows, so they are built anew with them.
bool RefreshLights(Scene& scene) {
  if (scene.shadows.topologyChanged && scene.volumetricLightCount != 0) scene.volumetricsDirty = true;
  RefreshSceneShadows(scene);
  return !scene.volumetricsDirty || !scene.volumetricsRebuild || scene.volumetricsRebuild();
}

bool ReflectionRequested(const SceneTree& tree) {
  return std::ranges::any_of(tree.nodes(), [](const SceneNode* node) { return IsMirror(*node); });
}

// What the last build left in the scene and this one makes anew.
void ForgetLastBuild(Scene& scene) {
  for (const std::weak_ptr<SceneNode>& sorted : scene.transparentOrder)
    if (const auto node = sorted.lock()) node->drawFlags.positionWatched = false;
  scene.omittedNodes.clear();
  for (const std::string& snapshot : scene.snapshotTargets) scene.renderTargets.erase(snapshot);
  scene.snapshotTargets.clear();
}

// While none of its effects shows, a layer that only has those leaves its place to what is there, unless others want
// its picture.
void LetLayersRestWithoutEffects(const Scene& scene) {
  const auto chainOf = [](const SceneCamera* camera) {
    return camera && camera->effectLayer && camera->effectLayer->onlyEffects ? camera->effectLayer.get() : nullptr;
  };
  if (std::ranges::none_of(scene.cameras, [&](const auto& named) { return chainOf(named.second.get()); })) return;
  const SceneTree tree(scene);
  for (SceneNode* const node : tree.nodes())
    if (SceneImageEffectLayer* const chain = node->camera.empty() ? nullptr : chainOf(scene.FindCamera(node->camera)))
      node->suppressOwnDraw = chain->bypassed = !IsShownByOthers(scene, *node) && !chain->ShowsEffects();
}

class GraphBuilder {
 public:
  GraphBuilder(Scene& scene, const SceneTree& tree)
      : scene_(scene),
        customSorting_(scene.runtime && scene.runtime->order->customSortActive && !scene.transparentSorting),
        trackOwners_(scene.transparentSorting || !scene.compositeLayers.empty() || scene.reflection.active),
        tree_(tree),
        recorder_(scene),
        emitter_(scene, tree_, recorder_, pictures_),
        walk_(scene, tree_, recorder_, emitter_, customSorting_, trackOwners_) {}

  std::unique_ptr<rg::RenderGraph> build() {
    if (trackOwners_) noteStartingComposites();
    AddShadowPasses(scene_, tree_, recorder_);
    if (scene_.reflection.active) {
      drawReflection();
    } else {
      firstWalkPass_ = recorder_.passes.size();
    }
    walk_.walkScene();
    copyMipMappedFrame();
    if (scene_.transparentSorting) scene_.transparentOrder = std::move(walk_.transparentOrder);

    emitter_.singleSample = true;
    if (!scene_.volumetricLights.empty()) keepPicture(false);
    AddVolumetricPasses(scene_, recorder_, emitter_);
    drawPostProcess();

    ResolveLinks(scene_, recorder_, pictures_);
    keepLayersInOrder();
    KeepCarriedOverTargets(scene_, recorder_, pictures_.directKeys);
    DecideLoadActions(scene_, recorder_, walk_.hiddenMeshBeforeOutput || ShownTargetOf(scene_) == kShownTarget);
    return std::move(recorder_.graph);
  }

 private:
  void noteStartingComposites() {
    std::vector<std::int32_t> layers(scene_.compositeLayers.begin(), scene_.compositeLayers.end());
    std::ranges::sort(layers);
    for (const std::int32_t layer : layers) {
      const std::string name = LayerCompositeTargetKey(layer);
      EnsureCompositeTarget(scene_, name);
      pictures_.startingComposites[layer] = recorder_.startingVersion(name);
    }
  }

  void drawReflection() {
    recorder_.reflectionMode = true;
    if (scene_.clearEnabled || !scene_.reflectionContent) recorder_.clearTarget(std::string(kReflectionTarget), false);
    firstWalkPass_ = recorder_.passes.size();
    if (scene_.reflectionContent) walk_.walkScene();
    ResolveLinks(scene_, recorder_, pictures_);

    pictures_.beginNextView();
    emitter_.beginNextView();
    walk_.hiddenMeshBeforeOutput = false;
    recorder_.outputWritten = false;
    recorder_.reflectionMode = false;
  }

  void copyMipMappedFrame() {
    if (emitter_.readsMipMappedFrame && scene_.reflectionContent)
      recorder_.copyTarget(kOutputTarget, kMipMappedFrameTarget);
  }

  // Before post-processing changes the picture. A frame that isn't cleared begins with the one before it, as the layers
  // left that: glow upon glow would end in white.
  void keepPicture(bool overwritten) {
    const SceneRenderTarget* const output = scene_.FindRenderTarget(kOutputTarget);
    if (scene_.clearEnabled || ShownTargetOf(scene_) == kShownTarget || !output) return;
    SceneRenderTarget shown = *output;
    shown.sampleCount = 1;
    shown.hasDepth = false;
    scene_.renderTargets.insert_or_assign(std::string(kShownTarget), std::move(shown));
    scene_.snapshotTargets.emplace_back(kShownTarget);
    if (!overwritten) recorder_.addCopy(std::string(kOutputTarget), std::string(kShownTarget));
  }

  void drawPostProcess() {
    for (const auto& process : scene_.postProcess) {
      for (const auto& step : process->steps) {
        if (const auto* copy = std::get_if<ScenePostProcessCopy>(&step)) {
          if (copy->source.empty() || copy->destination.empty()) {
            recorder_.report("a post-process copy lacks an endpoint");
          } else {
            if (recorder_.resolve(copy->destination) == kOutputTarget) keepPicture(true);
            recorder_.copyTarget(copy->source, copy->destination);
          }
          continue;
        }
        const auto& [node, output, texelStep] = std::get<ScenePostProcessPass>(step);
        if (!node || !node->mesh || node->suppressOwnDraw) continue;
        if (output.empty()) {
          recorder_.report("a post-process step has no output");
        } else {
          if (recorder_.resolve(output) == kOutputTarget) keepPicture(false);
          emitter_.drawNode({node.get(), node.get(), node->id, recorder_.resolve(output), node->Parent()});
        }
      }
    }
  }

  // Chains the passes layer by layer, so that a translucent layer covers what was drawn before it. Without sorting by
  // depth the reads and writes are order enough, and leave the renderer free to draw passes together.
  void keepLayersInOrder() {
    if (recorder_.mainOwners.empty() && recorder_.reflectionOwners.empty()) return;
    if (!scene_.transparentSorting && ScenePassMergeEnabled()) return;

    using Passes = std::vector<std::size_t>;
    std::unordered_map<const SceneNode*, Passes> ofMainOwner, ofReflectionOwner;
    Passes chain, free;
    for (std::size_t i = 0; i < recorder_.passes.size(); ++i) {
      const auto& [pass, owner, reflection] = recorder_.passes[i];
      Passes& list = i < firstWalkPass_ ? chain : !owner ? free : (reflection ? ofReflectionOwner : ofMainOwner)[owner];
      list.push_back(pass);
    }
    const auto append = [&chain](const Passes& passes) { chain.insert(chain.end(), passes.begin(), passes.end()); };
    for (const SceneNode* owner : recorder_.reflectionOwners) append(ofReflectionOwner[owner]);
    for (const SceneNode* owner : recorder_.mainOwners) append(ofMainOwner[owner]);
    append(free);
    for (std::size_t i = 1; i < chain.size(); ++i) recorder_.graph->orderBefore(chain[i - 1], chain[i]);
  }

  Scene& scene_;
  const bool customSorting_;
  const bool trackOwners_;  // passes remember the layer that they belong to
  const SceneTree& tree_;
  GraphRecorder recorder_;
  LayerPictures pictures_;
  DrawEmitter emitter_;
  SceneWalk walk_;
  std::size_t firstWalkPass_ = 0;
};

}  // namespace

bool ScenePassMergeEnabled() { return PassMergeSwitch().load(); }

bool SetScenePassMergeForTests(bool on) { return PassMergeSwitch().exchange(on); }

std::unique_ptr<rg::RenderGraph> sceneToRenderGraph(Scene& scene) {
  if (!RefreshLights(scene)) return nullptr;
  ForgetLastBuild(scene);
  LetLayersRestWithoutEffects(scene);
  const SceneTree tree(scene);
  PrepareSceneReflection(scene, ReflectionRequested(tree));
  return GraphBuilder(scene, tree).build();
}

}  // namespace zadaradud
