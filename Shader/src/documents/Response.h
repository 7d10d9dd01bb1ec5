// What the host gets back for a shader, beside the reflection and the diagnostics: the metadata document of the program
// and the document of each stage.
#pragma once

#include <array>
#include <cstdint>
#include <set>
#include <string>
#include <variant>
#include <vector>

#include "backend/Binding.h"
#include "base/Error.h"
#include "base/Result.h"
#include "documents/Request.h"

namespace xlat::response {

struct ComboEntry {
  std::string name;
  std::string value;
  bool operator==(const ComboEntry&) const = default;
};

// The material property that feeds a uniform.
struct AliasEntry {
  std::string material;
  std::string uniform;
  bool rad2deg = false;  // the value is converted from radians to degrees
  bool operator==(const AliasEntry&) const = default;
};

using UniformValue = std::variant<float, bool, std::array<float, 2>, std::array<float, 3>, std::array<float, 4>,
                                  std::array<float, 16>, std::string>;

struct DefaultUniform {
  std::string name;
  UniformValue value;
  bool operator==(const DefaultUniform&) const = default;
};

struct DefaultTexture {
  std::string path;
  std::uint8_t slot = 0;
  bool operator==(const DefaultTexture&) const = default;
};

struct Metadata {
  std::vector<ComboEntry> combos;
  std::vector<AliasEntry> aliases;
  std::vector<DefaultUniform> default_uniforms;
  std::vector<DefaultTexture> default_textures;
  std::set<std::uint8_t> active_texture_slots;

  // Fails on the first default that is not a finite number.
  Result<std::string, error::ShaderError> to_json() const;
  bool operator==(const Metadata&) const = default;
};

// What the generated code does on its own. Ours does none of it: the renderer's matrices account for all three.
struct Conventions {
  bool clip_space_y_flipped = false;
  bool clip_space_depth_remapped = false;
  bool texture_origin_flipped = false;

  std::string to_json() const;
  bool operator==(const Conventions&) const = default;
};

struct StagePayload {
  request::StageKind kind;
  std::string msl_source;
  std::string entry_point;
  std::vector<binding::Binding> bindings;
  std::vector<std::uint32_t> spirv;  // the same code for the GPU layer
  std::string language_version = "2.0";
  Conventions conventions;

  // The document holds neither of the two sources.
  std::string to_json() const;
};

}  // namespace xlat::response
