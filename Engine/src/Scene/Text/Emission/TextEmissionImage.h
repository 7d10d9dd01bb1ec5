// A small picture of a text layer, drawn by the processor, from which particles can rise.
#pragma once

#include <cstdint>
#include <memory>

#include "Runtime/Texts/TextLayerRenderFrame.h"
#include "Scene/Text/TextStyle.h"

namespace zadaradud {

class IImageParser;
class SceneMesh;
struct Image;

// The frame of the mesh in RGBA8, as it is blended into an empty target, and filtered for a quarter of its size. The
// style holds where the materials say nothing; the background may be null. Null for a picture beyond 960 x 540.
std::shared_ptr<Image> RenderTextEmissionImage(const SceneMesh& mesh, IImageParser& images,
                                               const TextLayerRenderFrame& frame, bool distanceField,
                                               const TextStyleUniforms& style, std::uint32_t width,
                                               std::uint32_t height, const SceneMaterial* background);

}  // namespace zadaradud
