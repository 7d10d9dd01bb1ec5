// Makes the stages of a program legal: from prepared texts in the dialect to GLSL 450 texts that the shader-language
// library accepts, with one uniform block, separate textures and samplers, and explicit locations and bindings. Beside
// the texts it tells how the program is laid out.
//
// Any thread; nothing is kept between calls.
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "base/Diagnostic.h"
#include "base/Result.h"
#include "dialect/convert/Names.h"
#include "documents/Request.h"
#include "legalize/Block.h"
#include "legalize/Collect.h"
#include "legalize/Interface.h"
#include "legalize/LegalizeError.h"
#include "legalize/Planes.h"

namespace xlat::legalize {

struct LegalizeInput {
  std::optional<std::string_view> vertex;  // at least one stage
  std::optional<std::string_view> fragment;
  std::vector<std::uint8_t> planar_slots;         // hold videos in two planes
  std::vector<std::uint8_t> single_sample_slots;  // hold pictures with one sample per pixel, whatever the shader says
  bool high_bindings = false;                     // a program may use bindings above 31
  bool back_buffer_ms = false;
};

namespace stage {

struct LegalStage {
  std::string text;
  diagnostic::Diagnostics diagnostics;
  std::vector<std::uint8_t> sampled_planes;  // ascending
  request::StageKind kind = request::StageKind::Vertex;
  // From the name in the text to the shader's own, for the members of the uniform block where they differ. The host
  // knows the latter.
  dialect::convert::Renames member_names;
};

}  // namespace stage

struct TexturePlan {
  std::string name;
  std::string sampler;
  bindings::TextureBinding binding;
  bool vertex = false;  // the stage declares it
  bool fragment = false;
  collect::TextureKind kind = collect::TextureKind::D2;
};

// A sampler that stayed as its author wrote it.
using KeptResource = collect::KeptDecl;

struct BlockPlan {
  std::vector<block::BlockMemberPlan> members;
  std::uint32_t binding = 0;
};

struct ProgramLayout {
  std::vector<TexturePlan> textures;
  std::vector<PlanePlan> planes;
  std::vector<KeptResource> kept;
  std::vector<interface::InterfacePlan> inputs;   // of the vertex stage
  std::vector<interface::InterfacePlan> outputs;  // of the fragment stage
  std::vector<interface::VaryingPlan> varyings;
  std::optional<BlockPlan> block;
};

struct LegalProgram {
  ProgramLayout layout;
  std::optional<stage::LegalStage> vertex;
  std::optional<stage::LegalStage> fragment;
};

Result<LegalProgram, error::LegalizeError> legalize(const LegalizeInput& input);

// A stage without a program around it.
Result<std::pair<stage::LegalStage, ProgramLayout>, error::LegalizeError> legalize_stage(request::StageKind kind,
                                                                                         std::string_view source);

}  // namespace xlat::legalize
