#pragma once

#include <array>
#include <cstdint>
#include <functional>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <unordered_map>
#include <unordered_set>
#include <vector>

#include "Scene/SceneLight.h"
#include "Scene/SceneMesh.h"
#include "Scene/SceneMissingFile.h"
#include "Scene/SceneReflection.h"
#include "Scene/SceneRenderTarget.h"
#include "Scene/SceneShadowState.h"
#include "Scene/SceneSwitches.h"
#include "Scene/SceneTexture.h"
#include "Scene/SceneVolumetricLight.h"
#include "Scene/SurfaceView.h"
#include "Utils/Linalg.h"
#include "Utils/StringMap.h"

namespace zadaradud {

namespace fs {
class VFS;
}
class IImageParser;
class IShaderValueUpdater;
class ParticleSystem;
class SceneCamera;
class SceneNode;
class SceneRuntimeContext;
struct SceneMetalProgram;
struct ScenePostProcess;

// A loaded scene wallpaper: the tree that is drawn, what it is drawn with, and the services that belong to it alone.
// The parser builds it on the "main" thread; from then on the "render" thread alone ticks and draws it. It takes no
// lock. Whoever lets go of it last destroys it, on whichever thread.
//
// Its members are destroyed from the last to the first, and each may use those above it while it goes.
class Scene {
 public:
  Scene();
  ~Scene();
  Scene(const Scene&) = delete;
  Scene& operator=(const Scene&) = delete;

  // Fits the cameras "global" and "global_perspective" to the canvas. The offset is counted from the canvas's centre.
  void FrameCanvas(double zoom, const Vector2f& offset);
  // Gives the projection of the named camera to those that are linked with it.
  void UpdateLinkedCamera(std::string_view name);
  SceneCamera* FindCamera(std::string_view name) const;

  // Render targets may have aliases; one step leads from an alias to the target. The result of Resolve lives as long
  // as the name given and the alias.
  std::string_view ResolveRenderTargetName(std::string_view name) const;
  SceneRenderTarget* FindRenderTarget(std::string_view name);
  const SceneRenderTarget* FindRenderTarget(std::string_view name) const;

  // What is drawn with what.
  StringMap<SceneTexture> textures;
  StringMap<SceneRenderTarget> renderTargets;
  StringMap<std::string> renderTargetAliases;
  std::vector<std::string> snapshotTargets;  // copies of targets that a draw reads and writes; the render graph's own
  StringMap<std::shared_ptr<SceneCamera>> cameras;
  StringMap<std::vector<std::string>> linkedCameras;  // a camera, and those that copy its projection

  // Light.
  std::vector<std::unique_ptr<SceneLight>> lights;
  std::vector<SceneVolumetricLight> volumetricLights;
  std::shared_ptr<ScenePostProcess> volumetricsPostProcess;  // blurs the volumetric light and adds it to the picture
  bool volumetricsDirty = false;                             // build volumetricLights anew before the next render graph
  std::uint64_t volumetricLightCount = 0;                    // lights that cast volumetric light, hidden ones too
  std::function<bool()> volumetricsRebuild;                  // false: gave up, and so must the render graph
  SceneLightConfig lightConfig;
  SceneShadowState shadows;

  std::shared_ptr<SceneNode> sceneGraph;  // the root of the drawn tree
  std::vector<std::shared_ptr<ScenePostProcess>> postProcess;

  // The services.
  std::unique_ptr<IShaderValueUpdater> shaderValueUpdater;
  std::unique_ptr<IImageParser> imageSource;
  std::unique_ptr<SceneRuntimeContext> runtime;  // null for a scene without live settings and scripts
  std::unique_ptr<fs::VFS> vfs;                  // what the scene was read from, for what is loaded later

  std::vector<std::shared_ptr<SceneMetalProgram>> variantPrograms;  // may get a variant that samples video planes
  std::string sceneId = "unknown_id";                               // the wallpaper's folder name
  std::string sourcePath;

  // What loading found out.
  std::string nativeRefusal;  // why the renderer must refuse the scene; empty when it need not
  std::vector<SceneMissingFile> missingFiles;
  std::vector<std::string> shaderFailures;
  std::unordered_set<std::int32_t> compositeLayers;  // ids of layers whose picture other layers use

  bool firstFramePresented = false;
  bool acceptsPointerInput = true;
  std::optional<ScenePointer> pointer;  // as the frame began; none before the first

  SceneMesh quad{MeshUpdate::Static};  // covers the whole target
  // The scene alone owns it. A shared pointer brings the destructor along, which this folder could not link to.
  std::shared_ptr<ParticleSystem> particles;
  SceneCamera* mainCamera = nullptr;  // one of the cameras

  // Size and view.
  std::array<std::int32_t, 2> canvasSize{1920, 1080};  // as the document has it; 0 x 0 when it doesn't say
  std::array<std::uint32_t, 2> sceneSize{1920, 1080};  // the same, each side at least 1
  bool followsSurface = false;                         // the document leaves the canvas to the surface
  bool usesPerspectiveCamera = false;

  // Order of drawing.
  bool transparentSorting = false;                                // layers are sorted by depth, back to front
  std::vector<std::weak_ptr<SceneNode>> transparentOrder;         // the sorted layers; refilled with the render graph
  std::vector<std::weak_ptr<SceneNode>> omittedNodes;             // left out of the render graph while hidden
  std::unordered_map<const SceneNode*, Vector3f> sortingOrigins;  // instead of the node's place; without a runtime only

  // Colour.
  Vector3f clearColor;
  bool clearEnabled = true;
  Vector3f borderColor;                           // around a picture that is smaller than the surface
  bool hdr = false;                               // layers are drawn in high dynamic range
  bool extendedDynamicRange = false;              // and the display is asked to show it
  bool hdrOutput = false;                         // the last step of post-processing writes linear, extended colour
  float headroom = 1.0f;                          // of the display; 1 until the renderer follows it
  std::weak_ptr<SceneMaterial> headroomMaterial;  // its "g_RenderVar0" receives the headroom
  bool fogDistanceEnabled = false;
  bool fogHeightEnabled = false;
  bool colourAdjusted = false;  // the user's sliders change the picture
  std::string imageFilter;      // the user's colour lookup table; empty for none

  // The quality that the scene was built with.
  std::uint32_t requestedMsaa = 0;
  std::int32_t shadowQuality = 2;
  std::int32_t volumetricsQuality = 2;
  bool reflectionContent = true;  // the reflection shows the scene's objects
  std::int32_t postProcessingLevel = 2;
  std::uint32_t msaa = 0;  // samples in force, written by the renderer
  bool reflectionEnabled = true;

  SceneReflection reflection;

  // How the renderer lays the picture out.
  SurfaceView surface;       // as the frame began
  double renderScale = 1.0;  // 0.25 to 1
  SceneResolution resolution = CurrentSceneResolution();
  bool framed = false;                             // only the part in rasterWindow is drawn
  std::array<double, 4> rasterWindow{1, 1, 0, 0};  // scale x, scale y, offset x, offset y in clip space
  std::uint64_t rasterWindowStamp = 0;             // changes with rasterWindow

  // A clear that a script asked for.
  struct EffectClear {
    std::string target;
    Vector4f colour;
  };
  std::vector<EffectClear> effectClears;  // carried out and emptied by the next frame

  // Time, in seconds.
  double runTime = 0;    // sum of the steps of all drawn frames
  double frameTime = 0;  // the last step
  std::uint32_t requiredFps = 0;
};

}  // namespace zadaradud
