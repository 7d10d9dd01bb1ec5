// What lives in a loaded scene: the bindings that move it, and everything that scripts can reach. One per scene, owned
// by it. The parser registers things in it on the "main" thread; from then on it is used by the "render" thread alone,
// but for what the headers of its parts call "any thread".
//
// Each concern is a class of its own, with its state and its header, and has the operations of that name:
//
//   scene.runtime->nodes->RegisterNode(name, node);
//   scene.runtime->cameras->RegisterSceneZoom(std::move(zoom));
//
// The context owns them, hands each of them itself, so that they reach one another, and runs them in order.
#pragma once

#include <cstdint>
#include <memory>
#include <optional>

#include "Project/RuntimeScalarValue.h"
#include "Scripting/IScriptEngine.h"

namespace zadaradud {

class AudioResponse;
class CameraBindings;
class CursorEvents;
class EffectCards;
class EffectObjects;
class GeneralSettings;
class HostInput;
class LayerFlags;
class LayerNames;
class LayerOrder;
class LayerParents;
class LayerRegistration;
class LayerTransforms;
class LightLayers;
class LiveValues;
class MaterialBindings;
class MediaEvents;
class ModelData;
class NodeBindings;
class NodeRegistry;
class ParticleLayers;
class LiveProperties;
class PuppetLayers;
class RuntimeCamera;
class RuntimeLayers;
class Scene;
class SceneChanges;
class SceneUniforms;
class ScriptSchedule;
class SettingClocks;
class SoundLayers;
class TextCards;
class TextLayers;
class TextStyles;
class TextureAnimations;
class VideoTextures;

struct SceneRuntimeBootstrap {
  std::int32_t width = 0;  // of the canvas
  std::int32_t height = 0;
  PropertyMap projectProperties;                 // the values in force
  std::optional<PropertyMap> defaultProperties;  // what later choices are applied over; absent: the values in force
  std::unique_ptr<IScriptEngine> scriptEngine;   // both null for a scene without scripts
  std::unique_ptr<ISceneScriptStorage> scriptStorage;
};

enum TimeAdvancingWork : std::uint32_t {
  kScriptsWork = 0x1,
  kAnimationsWork = 0x2,
  kVideosWork = 0x8,
  kPuppetsWork = 0x100,
  kScriptedTextWork = 0x400,
  kSoundsWork = 0x800,
  kBindingsWork = 0x1000,
  kTextLayoutWork = 0x8000,
};

class SceneRuntimeContext {
 public:
  explicit SceneRuntimeContext(SceneRuntimeBootstrap bootstrap);
  ~SceneRuntimeContext();
  SceneRuntimeContext(const SceneRuntimeContext&) = delete;
  SceneRuntimeContext& operator=(const SceneRuntimeContext&) = delete;

  void AttachScene(Scene* newScene) { scene = newScene; }

  // One frame: clocks, scripts, bindings, camera, poses, in their fixed order. dt in seconds; a step that is no time
  // stands for none.
  void Tick(double dt);
  // What will change the picture although nothing is asked of the scene, as bits of TimeAdvancingWork; 0 when it may
  // rest.
  std::uint32_t DescribeTimeAdvancingWork() const;

  // Ends every script while the scene is still whole. The scene's destructor calls it first.
  void TearDownScripts() noexcept;
  bool TearingDown() const { return tearingDown_; }

  // Expires when the context begins to go: who outlives it asks this before unregistering.
  std::weak_ptr<const void> livenessToken() const { return livenessToken_; }

  IScriptEngine* scriptEngine() const { return scriptEngine_.get(); }
  ISceneScriptStorage* ScriptStorage() const { return scriptStorage_.get(); }

  Scene* scene = nullptr;  // not owned; null until the scene is attached

 private:
  std::unique_ptr<IScriptEngine> scriptEngine_;  // outlives every program that a part below holds
  std::unique_ptr<ISceneScriptStorage> scriptStorage_;

 public:
  // They go from the last to the first: bindings before the values that they point to.
  const std::unique_ptr<SceneChanges> changes;
  const std::unique_ptr<HostInput> input;
  const std::unique_ptr<LiveValues> values;
  const std::unique_ptr<LiveProperties> properties;
  const std::unique_ptr<SettingClocks> clocks;

  const std::unique_ptr<NodeRegistry> nodes;
  const std::unique_ptr<LayerNames> names;
  const std::unique_ptr<LayerOrder> order;
  const std::unique_ptr<LayerRegistration> registration;
  const std::unique_ptr<RuntimeLayers> runtimeLayers;
  const std::unique_ptr<LayerParents> parents;

  const std::unique_ptr<NodeBindings> nodeBindings;
  const std::unique_ptr<MaterialBindings> materials;
  const std::unique_ptr<SceneUniforms> uniforms;
  const std::unique_ptr<CameraBindings> cameras;
  const std::unique_ptr<RuntimeCamera> runtimeCamera;
  const std::unique_ptr<EffectCards> cards;
  const std::unique_ptr<GeneralSettings> general;

  const std::unique_ptr<LayerTransforms> layers;
  const std::unique_ptr<LayerFlags> flags;
  const std::unique_ptr<LightLayers> lights;
  const std::unique_ptr<EffectObjects> effects;
  const std::unique_ptr<PuppetLayers> puppets;
  const std::unique_ptr<ParticleLayers> particles;
  const std::unique_ptr<ModelData> modelData;
  const std::unique_ptr<TextureAnimations> sprites;
  const std::unique_ptr<VideoTextures> videos;
  const std::unique_ptr<SoundLayers> sounds;
  const std::unique_ptr<TextCards> textCards;
  const std::unique_ptr<TextStyles> textStyles;

  const std::unique_ptr<MediaEvents> media;
  const std::unique_ptr<AudioResponse> audio;
  const std::unique_ptr<CursorEvents> cursor;
  const std::unique_ptr<ScriptSchedule> scripts;
  const std::unique_ptr<TextLayers> texts;  // its thread ends before anything else goes

 private:
  void TellScriptsOfHost();
  void AdvanceClocks(double step);
  void ApplyLayerBindings();
  void ApplyCameras(double step);
  void ApplyMaterials();

  bool tearingDown_ = false;
  std::shared_ptr<const void> livenessToken_;
};

}  // namespace zadaradud
