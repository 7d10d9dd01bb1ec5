// Turns a node's mesh, or a layer with its chain of effects, into passes.
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <unordered_set>
#include <vector>

#include "Scene/RenderCommon/GraphRecorder.h"
#include "Scene/RenderCommon/LayerPictures.h"
#include "Scene/RenderCommon/SceneTree.h"

namespace zadaradud {

struct SceneMaterial;

// What a draw is to its layer.
enum class DrawRole : std::uint8_t {
  Auxiliary,  // a pass of an effect, a step of post-processing
  Layer,      // a layer without effects
  Card,       // a layer's own picture, on which its effects begin
  Patch,      // painted over that picture
  Final,      // the effect pass that finishes the layer
};

// What to draw, and where.
struct DrawSource {
  SceneNode* node = nullptr;       // its mesh is drawn
  SceneNode* layerNode = nullptr;  // whose visibility counts
  std::int32_t layerId = 0;        // whose picture this is; 0 for nobody's
  std::string target;
  SceneNode* parent = nullptr;  // a layer above it may want the draw for its own composite
  std::string camera;           // empty for the node's own
  DrawRole role = DrawRole::Auxiliary;
  std::string background;     // of a card that shows what lies behind its layer: who holds that
  bool onBackground = false;  // of such a card: it covers what the one before has shown
  bool weighed = false;       // the target gets colours times opacity
  bool beginsEffect = false;  // the first draw of an effect into that target
};

class DrawEmitter {
 public:
  DrawEmitter(Scene& scene, const SceneTree& tree, GraphRecorder& recorder, LayerPictures& pictures);

  void drawNode(const DrawSource& source);

  // A layer with effects: its card or an empty input, then the chain.
  void drawCard(SceneNode& node, SceneImageEffectLayer& layer, bool ownComposite);
  void clearChainInput(SceneImageEffectLayer& layer);
  void clearComposition(const SceneNode& node);  // one that begins with nothing, before its children are drawn
  void drawChain(SceneNode& node, SceneImageEffectLayer& layer);

  // The next view clears the input of every chain anew.
  void beginNextView() { clearedChainInputs_.clear(); }

  std::int32_t groupDepth = 0;       // above 0 within groups of layers that blend as one
  bool singleSample = false;         // of all draws from now on
  bool readsMipMappedFrame = false;  // some draw does

 private:
  struct Route {
    std::string target;
    std::string camera;
    bool fromSubmesh = false;
    const SceneNode* composition = nullptr;  // above the layer, that shows the draw through its own effects
    bool weighed = false;                    // the target gets colours times opacity, and is divided when it is whole
  };

  // A picture in which something lies behind a layer, and the camera that finds the layer's place there.
  struct Background {
    std::string target;
    std::string camera;
  };

  void drawCardOfParts(DrawSource source, const SceneImageEffectLayer& layer);
  void drawParts(const DrawSource& source);
  Route routeOfParts(const DrawSource& source, const Route& route);
  void emitDraw(const DrawSource& source, std::size_t submesh, std::size_t material);
  void emitPart(const DrawSource& source, std::size_t index, const Route& route, bool first);
  void emitRoute(const DrawSource& source, const Route& route, bool first, std::size_t submesh, std::size_t slot);
  Route defaultRoute(const DrawSource& source) const;
  Route routeInto(const SceneNode& composition, const DrawSource& source) const;
  void drawForOthers(const DrawSource& source, std::vector<Route>& routes) const;
  bool isShownElsewhere(const DrawSource& source) const;
  bool isGathered(const DrawSource& source) const;
  std::vector<Route> routesOf(const DrawSource& source);
  std::string cameraFor(const DrawSource& source, const Route& route) const;
  bool writesAlpha(const Route& route, const SceneMaterial& material) const;
  static bool isWholePicture(const DrawSource& source);
  AlphaBlendRule alphaRule(const DrawSource& source, const Route& route) const;
  std::vector<LinkUse> bindTextures(const SceneMaterial& material, const DrawSource& source, const Route& route,
                                    rg::DrawPass::Desc& desc);
  bool isWeighed(const SceneNode& composition) const;
  std::string pictureOf(const SceneNode& composition) const;
  bool isAbsent(const SceneNode& layer) const;
  const SceneNode* compositionAbove(const SceneNode* parent) const;
  std::string cameraShowing(const SceneNode& layer) const;
  std::vector<Background> backgroundsOf(const SceneNode& layer) const;
  rg::TexNode* divide(const std::string& weighed, const std::string& target, SceneNode& layer);
  std::string targetBehind(const DrawSource& source, const Route& route);
  void snapshotTarget(rg::DrawPass::Desc& desc);
  void rememberPicture(const DrawSource& source, const Route& route, bool first, rg::TexNode* written);
  void runCommand(const std::string& source, const std::string& destination);
  void ensureUnboundTexture();

  Scene& scene_;
  const SceneTree& tree_;
  GraphRecorder& recorder_;
  LayerPictures& pictures_;
  std::string mainCameraName_;
  SceneNode* const divider_;  // null without one: then colours stay weighed
  std::uint64_t snapshots_ = 0;
  std::optional<std::string> behindParts_;  // while a layer is drawn in parts: what lies behind all of them, once taken
  std::unordered_set<const SceneImageEffectLayer*> clearedChainInputs_;
};

// Gives the scene a target for the layer composite of that name, like the scene's output.
void EnsureCompositeTarget(Scene& scene, const std::string& name);

}  // namespace zadaradud
