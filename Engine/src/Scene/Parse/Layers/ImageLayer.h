// A layer that shows a picture, on its way from the document into the scene. LoadImageEntry takes it through the steps
// that are declared here, in this order.
#pragma once

#include <nlohmann/json_fwd.hpp>
#include <optional>
#include <string>

#include "Scene/Parse/Effects/UtilityEffects.h"
#include "Scene/Parse/Layers/ImagePuppet.h"
#include "Scene/Parse/Materials/LayerTint.h"
#include "Scene/Parse/Materials/LoadMaterial.h"
#include "Scene/Parse/wpscene/WPImageObject.h"
#include "Utils/Linalg.h"

namespace zadaradud {

namespace wpscene {
struct WPSceneGeneral;
}
class SceneNode;
struct EntryPlan;
struct ParseContext;
struct ParsedLayer;

struct ImageLayer {
  const nlohmann::json& json;  // the object, as written
  const EntryPlan& plan;
  wpscene::WPImageObject object;  // its effects are those that may ever show

  // What follows from the object.
  bool compose = false;          // has no picture of its own, but shows and changes what lies behind it
  bool showsBackground = false;  // its own picture is what lies behind it; its place tells the shader where to look
  bool readByOthers = false;     // other layers show its picture
  bool keepsChain = false;       // its children are drawn into its chain of effects
  bool needsChain = false;       // it is drawn through a chain of effects
  bool compositeOnly = false;    // it is seen only in other layers
  bool handlesCursor = false;    // some script of the layer looks at the cursor
  Vector2f size;
  Vector2i pixelSize;             // of what the effects work on
  std::string perspectiveCamera;  // empty for a layer seen straight on
  std::optional<ImagePuppet> puppet;

  // Passes that the engine adds to the object's own effects.
  std::optional<wpscene::WPImageEffect> colourBlend;  // with what lies behind
  std::optional<wpscene::WPImageEffect> fogComposite;
  std::optional<wpscene::WPMaterial> litMaterial;  // puts the light on the finished picture

  // How it is drawn.
  SceneMaterial material;
  LoadedMaterial loaded;
  BlendMode blendMode = BlendMode::Normal;  // of the layer as a whole
  LayerMaterials materials;                 // all that follow the layer's colour and alpha

  // Shows what lies behind it, and its children with that.
  bool passesOn() const { return compose || object.passthrough; }
  bool blendsColours() const { return NeedsColorBlendEffect(object.colorBlendMode); }
  bool hasEffects() const { return !object.effects.empty() || colourBlend; }
  bool hasPuppetPass() const { return puppet && puppet->passMaterial; }
};

// Reads the object and works out what kind of layer it is. False when it can't be built; the log says why, unless only
// the engine's material for blending colours is missing.
bool DescribeImageLayer(ParseContext& ctx, ImageLayer& layer);

// Loads the layer's material. When light falls on a layer with effects, that is left to a pass after them.
bool LoadImageLayerMaterial(ParseContext& ctx, ImageLayer& layer);

void PlaceImageLayer(ParseContext& ctx, const ImageLayer& layer, SceneNode& node);

// Gives the node its mesh, with the layer's material.
void AddImageLayerMesh(ParseContext& ctx, ImageLayer& layer, const std::shared_ptr<SceneNode>& node);

// Makes the chain of effects that the layer is drawn through, and the camera that leads there. False when the layer's
// light can't be drawn.
bool BuildEffectChain(ParseContext& ctx, ImageLayer& layer, const wpscene::WPSceneGeneral& general,
                      ParsedLayer& parsed);

// Lets only the visible parts of the picture take the cursor, for a layer whose scripts care.
void RegisterCursorHitMask(ParseContext& ctx, const ImageLayer& layer);

// The picture of a layer that isn't as large as the screen: its size in pixels, and how much of the layer's plane it
// shows. One that is hardly there gets as many pixels as the scene, since it is often scaled up; one without a size
// shows as much, for the sake of what it holds.
Vector2i LayerPixelSize(const ParseContext& ctx, const Vector2f& size);
Vector2f LayerPictureArea(const ParseContext& ctx, const Vector2f& size);

// Half of each side of the layer's quad.
Vector2f QuadHalfExtents(const Vector2f& size);

}  // namespace zadaradud
