// The blend shapes of a model, made ready for shaders: their deltas become a picture for each mesh.
// Assets/README.md says how shaders read it.
#pragma once

#include <cstddef>
#include <memory>
#include <string>
#include <string_view>

#include "Scene/Parse/Models/WPMdl.h"

namespace zadaradud {

class IImageParser;
struct Image;

// Tells the model's puppet which shapes its meshes have.
void PreparePuppetMorphMetadata(WPMdl& model);

// `imageMode` is for the puppets of image layers, whose vertices name their entries; a model has one for each vertex.
// Null when the mesh has no shapes that can be drawn.
std::shared_ptr<Image> BuildPuppetMorphImage(const WPMdl& model, std::size_t mesh, bool imageMode, std::string name);

// Publishes the pictures, once for a key, and notes their names in the model. Nothing happens unless the images are a
// RuntimeImageSource and the model has bones.
void RegisterPuppetMorphImages(WPMdl& model, IImageParser* images, std::string_view key, bool imageMode);

}  // namespace zadaradud
