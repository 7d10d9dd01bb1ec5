// The puppet of an image layer: a mesh that bones bend, in place of the layer's quad.
//
// Without effects the layer draws it directly, with a material for each mesh and mask. With effects, these work on the
// flat picture, and a last pass of the chain puts what they made on the puppet, part by part and through its masks.
#pragma once

#include <cstddef>
#include <memory>
#include <optional>
#include <vector>

#include "Scene/Parse/Materials/LayerTint.h"
#include "Scene/Parse/Materials/LoadMaterial.h"
#include "Scene/Parse/Models/WPMdl.h"
#include "Scene/Parse/wpscene/WPMaterial.h"
#include "Scene/SceneMesh.h"

namespace zadaradud {

class WPPuppetLayer;
class SceneNode;
struct EffectOptions;
struct EffectOwner;
struct ImageLayer;
struct ParseContext;

// What a material of the puppet's mesh was made from.
struct PuppetSlot {
  wpscene::WPMaterial record;
  LoadedMaterial loaded;
  bool readsInput = false;  // shows what the effects made, in the layer's colour and opacity
};

struct ImagePuppet {
  WPMdl model;
  std::vector<WPMdl::Mesh> channelMeshes;           // taken out of the model: patches that are painted over the picture
  std::size_t animatedChannels = 0;                 // up to the last one that an animation shows
  std::optional<wpscene::WPMaterial> passMaterial;  // of its own pass; nothing when it is drawn directly
  std::vector<PuppetSlot> slots;                    // empty when one material draws all of it
  bool fadesAsOne = false;  // it has parts that may lie over each other: see Scene/PuppetParts.h
  bool fadesLast = false;   // what is drawn last has the layer's opacity, once all is painted
  float opacity = 1;        // of such a layer
  LayerMaterials fading;    // the materials of that
};

// Reads the puppet that the layer's model names, decides how it is drawn, and changes the layer to suit. A puppet that
// can't be used is logged, and the layer stays a plain picture.
void LoadImagePuppet(ParseContext& ctx, ImageLayer& layer);

// The mesh of a puppet that is drawn directly. It has no materials when the puppet's own can't be loaded.
std::shared_ptr<SceneMesh> LoadPuppetSlots(ParseContext& ctx, ImageLayer& layer);

// Gives the last pass of a chain the puppet's parts and masks, if it has several. They read what the effects made; a
// part with a picture of its own keeps that.
void AddPuppetParts(ParseContext& ctx, ImageLayer& layer, const EffectOwner& owner, SceneNode& pass,
                    const EffectOptions& options);

// Fills the mesh with the whole puppet, for one material.
void GenPlainPuppetMesh(SceneMesh& mesh, const WPMdl& model);

// Has the patches painted into the chain's input, right after the layer's picture. `texture` is that picture's name.
void AddTextureChannelPainters(ParseContext& ctx, const ImageLayer& layer, const EffectOwner& owner,
                               const std::string& texture, const WPPuppetLayer& puppet);

}  // namespace zadaradud
