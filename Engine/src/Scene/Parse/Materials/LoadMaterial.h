// Turns a material of a document into one that can be drawn: its textures, its program with the combos that the scene
// calls for, its state and its constants. Every builder gets its materials here, on the thread that builds the scene.
//
//   SceneMaterial material;
//   LoadedMaterial loaded;
//   if (!LoadMaterial(ctx, record, material, loaded)) return false;
//   mesh->AddMaterial(std::move(material));
//   RegisterDrivenMaterialConstants(ctx, mesh->FirstMaterial(), record, loaded.info, layerName);
#pragma once

#include <cstddef>
#include <memory>
#include <optional>
#include <string>
#include <utility>
#include <vector>

#include "Scene/SceneMaterial.h"
#include "Shader/WPShaderInfo.h"

namespace zadaradud {

namespace wpscene {
struct WPMaterial;
}
struct ParseContext;

// What a builder wants beyond what the material itself says.
struct MaterialLoadOptions {
  bool deferFog = false;     // the layer draws its fog in a pass of its own, or stands in none
  std::string firstTexture;  // takes the place of the texture in slot 0; empty for the material's own
  bool spriteSheet = false;  // slot 0 may be played as a sprite sheet
  std::optional<bool> reverseDepth;
  std::shared_ptr<const WPPointGeometryShader> pointGeometry;  // turns points into triangles; null for none
  std::string vertexSource, fragmentSource;                    // when both are given, no shader file is read
};

struct LoadedMaterial {
  WPShaderInfo info;
  // Slot and name of every render target or picture of a layer that the material reads, for the node's
  // WPShaderValueData.
  std::vector<std::pair<std::size_t, std::string>> targetBindings;
};

// False when there is no program to draw with; the log says why, and `material` and `loaded` stay as they were.
// Constants that the material has already are kept unless the record names them.
bool LoadMaterial(ParseContext& ctx, const wpscene::WPMaterial& record, SceneMaterial& material, LoadedMaterial& loaded,
                  const MaterialLoadOptions& options = {});

}  // namespace zadaradud
