#pragma once

#include <array>
#include <cstdint>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "Scene/Parse/PostProcessing/SceneTargetChanges.h"
#include "Shader/ShaderValue.h"

namespace zadaradud {

namespace wpscene {
struct WPSceneGeneral;
}
struct SceneMaterial;

// Where the bloom gets bright enough and how softly it begins, as its first shader wants it.
ShaderValue BloomBlendParams(float threshold, float feather);
// Every level adds its share of light; this keeps their sum the same.
float NormalisedHdrStrength(float strength, float scatter, std::int32_t levels);

// The settings of bloom as they are now, and the materials of the chain in force, which follow them. Used by the thread
// that owns the scene.
struct BloomBindings {
  explicit BloomBindings(const wpscene::WPSceneGeneral& general);

  float strength, threshold;
  float hdrStrength, hdrScatter, hdrThreshold, hdrFeather;
  std::array<float, 3> tint;

  bool hdr = false;         // what the chain in force is for
  std::int32_t levels = 1;  // of that chain, in high dynamic range
  std::weak_ptr<SceneMaterial> material;
  std::vector<std::weak_ptr<SceneMaterial>> scatterMaterials;

  PreviousTargets previousTargets;  // as they were before the first bloom of the scene

  // Takes over a new value of a general setting, such as "bloomstrength"; others are ignored.
  void Set(std::string_view setting, const ShaderValue& value);
  void CopyTo(wpscene::WPSceneGeneral& general) const;
  void CopyFrom(const wpscene::WPSceneGeneral& general);

  // These bring the materials in line; nothing happens without a chain.
  void Write(const std::string& uniform, const ShaderValue& value) const;
  void Blend() const;
  void Scatter() const;
};

}  // namespace zadaradud
