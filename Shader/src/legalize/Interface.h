// The inputs and outputs of the stages: every one gets a location, and the two stages of a program are matched by name.
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <vector>

#include "base/Result.h"
#include "legalize/Collect.h"
#include "legalize/LegalizeError.h"

namespace xlat::legalize::interface {

struct Placed {
  collect::IfaceDecl decl;
  std::uint32_t location = 0;
  bool zero = false;  // made because the fragment stage reads what the vertex stage never declared

  std::string declaration() const;     // a line
  std::string zero_statement() const;  // without a line end
};

// In the order of the stage's text.
using StageInterface = std::vector<Placed>;

// What goes from the vertex to the fragment stage.
struct VaryingPlan {
  std::string name;
  std::string type;
  std::optional<std::string> vertex_name;  // of an output that the vertex stage got for it
  std::optional<std::uint32_t> count;      // of an array
  std::uint32_t location = 0;
  bool in_vertex = false;
  bool in_fragment = false;
};

// A vertex input or a fragment output.
struct InterfacePlan {
  std::string name;      // as the author wrote it
  std::string declared;  // as the legal text has it
  std::string type;
  std::optional<std::uint32_t> count;
  std::uint32_t location = 0;
};

struct ProgramInterfaces {
  StageInterface vertex;
  StageInterface fragment;
  std::vector<VaryingPlan> varyings;
};

Result<StageInterface, error::LegalizeError> assign_standalone(const collect::StageDecls& decls);
// Adds the names of new outputs to the vertex stage's.
Result<ProgramInterfaces, error::LegalizeError> assign_program(collect::StageDecls& vertex,
                                                               const collect::StageDecls& fragment);

// What a GPU can carry from stage to stage.
constexpr std::uint32_t kMostComponents = 124;
std::optional<error::LegalizeError> check_component_budget(const std::vector<collect::IfaceDecl>& fragment_inputs);

InterfacePlan plan_of(const Placed& placed);
std::vector<InterfacePlan> input_plans(const StageInterface& interface);
std::vector<InterfacePlan> output_plans(const StageInterface& interface);

}  // namespace xlat::legalize::interface
