// The working record of one build of a scene, or of a piece of it. Passed by reference to every layer builder, and gone
// when the build ends. It never moves: queued work refers to it.
#pragma once

#include <array>
#include <cstdint>
#include <deque>
#include <functional>
#include <memory>
#include <nlohmann/json_fwd.hpp>
#include <string>
#include <unordered_map>
#include <unordered_set>
#include <utility>
#include <vector>

#include "Scene/Image.h"
#include "Scene/Parse/ParsedLayer.h"
#include "Scene/Puppet/WPPuppetLayer.h"
#include "Shader/ShaderValue.h"
#include "Utils/Linalg.h"
#include "Utils/StringMap.h"

namespace zadaradud {

namespace audio {
class SoundManager;
}
namespace fs {
class VFS;
}
class FontFiles;
class ParticleLayerImageSource;
class ParticleSubSystem;
class Scene;
class SceneMesh;
class SceneNode;
class WPShaderValueUpdater;
struct LazyParseInputs;

struct PassthroughCardShape {
  float halfWidth = 0, halfHeight = 0;      // in the node's units
  float canvasWidth = 1, canvasHeight = 1;  // that positions are measured against
  bool ndcPositions = false;                // vertices lie in the clip space, not in the node's units
  bool throughCamera = false;               // the scene's camera decides where the card lies on the picture
};

struct ParseContext {
  // A quad whose vertices follow where the layer lies on the screen.
  struct PassthroughCard {
    std::shared_ptr<SceneNode> node;
    std::shared_ptr<SceneMesh> mesh;
    PassthroughCardShape shape;
  };

  // A layer that particles collide with, or come from.
  struct ParticleLinkTarget {
    struct Box {
      Vector3d halfExtents;
      Matrix4d transform = Matrix4d::Identity();
      std::int32_t bone = -1;  // of the puppet; -1 for none
    };

    std::weak_ptr<SceneNode> node;
    std::vector<Box> boxes;
    WPPuppetLayer puppet;
    bool boxesOnBones = false;
    std::shared_ptr<ParticleLayerImageSource> imageSource;  // null for a layer without a picture
  };

  std::shared_ptr<Scene> scene;
  WPShaderValueUpdater* shaderValueUpdater = nullptr;  // the scene's; null for none
  fs::VFS* vfs = nullptr;                              // never null while builders run
  const nlohmann::json* objects = nullptr;             // the document's; null in a run-time build
  audio::SoundManager* sounds = nullptr;               // null in a run-time build
  std::int32_t canvasWidth = 0, canvasHeight = 0;
  bool runtimeBuild = false;  // the scene runs already

  // What is built.
  std::deque<ParsedLayer> layers;  // in the order built; references to them stay good
  std::shared_ptr<SceneNode> effectCameraNode;
  std::shared_ptr<SceneNode> globalCameraNode;
  std::shared_ptr<SceneNode> perspectiveCameraNode;
  ShaderValueMap globalShaderValues;  // every material gets them
  StringMap<ImageHeader> imageHeaders;

  // What is done later, in the order queued.
  std::vector<std::function<void()>> deferredWork;  // once all layers and the volumetric light are there
  std::vector<std::function<void()>> finishWork;    // at the very end
  std::vector<ParticleSubSystem*> prewarmQueue;
  std::vector<PassthroughCard> passthroughCards;

  // What layers need of one another.
  std::unordered_map<std::int32_t, ParticleLinkTarget> particleLinkTargets;  // by object id
  std::unordered_set<std::int32_t> emitterImageIds;                          // layers that particles come from
  std::unordered_set<std::int32_t> dependencyIds;                            // and those that they collide with
  StringMap<std::string> lastEffectBuffers;  // by all that effects say of a buffer: the target that one drew into last

  // Layers whose picture others read. The materials that read it tell so when they are loaded. That is too late for a
  // composition without effects and a layer without width, which are built otherwise for their readers' sake: so the
  // documents are asked beforehand.
  std::unordered_set<std::int32_t> linkedLayers;          // as materials tell
  std::unordered_set<std::int32_t> textureReferencedIds;  // as documents tell
  bool IsReadByOthers(std::int32_t layer) const {
    return layer != 0 && (textureReferencedIds.contains(layer) || linkedLayers.contains(layer));
  }

  // What holds for the whole scene.
  bool orthographic = true;
  bool orthographicSized = true;
  bool legacyScene = true;
  bool scripted = false;               // some setting has a script
  bool getEffectUsed = false;          // some script asks for effects
  bool multisampledModels = false;     // the output needs a depth buffer for models; builders of models set it too
  bool shadowsActive = false;          // lights may cast shadows: materials keep a variant for them
  bool shadowCasting = false;          // and some do already
  bool buildingShadowVariant = false;  // this build makes such a variant
  std::shared_ptr<LazyParseInputs> shadowInputs;  // made when first needed

  std::shared_ptr<FontFiles> fontFiles;  // made for the scene's first text layer
};

}  // namespace zadaradud
