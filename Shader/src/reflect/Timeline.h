// When things happen in a stage: which instructions run exactly once, in which order, and what a variable holds at a
// point. The prover asks; every answer is certain or missing.
#pragma once

#include <compare>
#include <cstdint>
#include <map>
#include <optional>
#include <span>
#include <unordered_map>
#include <vector>

#include "backend/Module.h"

namespace xlat::reflect::coverage {

// A variable, or one member of the block that holds the built-in outputs.
struct Variable {
  static constexpr std::uint32_t kWhole = ~0u;

  moduleir::Id id = 0;
  std::uint32_t member = kWhole;
  auto operator<=>(const Variable&) const = default;
};

class Timeline {
 public:
  // Nothing for a module with effects that are not followed, such as atomic operations.
  static std::optional<Timeline> of(const moduleir::Module& module, moduleir::Id entry_function);

  // The variable that the pointer is, rather than leads into; nothing for a parameter or what the host supplies.
  std::optional<Variable> variable(moduleir::Id pointer) const;

  bool is_written(Variable variable) const { return writes_.contains(variable); }

  // The value that the variable holds when this load runs, or when the stage ends.
  std::optional<moduleir::Id> at_load(moduleir::Id load, Variable variable) const;
  std::optional<moduleir::Id> at_end(Variable variable) const;

 private:
  // A place in a function. Statements outside every branch and loop have places of their own; those inside share the
  // place of the outermost branch or loop around them.
  struct Place {
    moduleir::Id function = 0;
    std::uint32_t index = 0;
    bool is_top_level = false;
  };
  struct Write {
    Place place;
    moduleir::Id value = 0;  // 0 when only a part is written, or somewhere in a function that was called
  };

  // Where a pointer leads, and whether it covers all of that variable.
  struct Target {
    Variable variable;
    bool is_whole = false;
  };

  Timeline(const moduleir::Module& module, moduleir::Id entry_function) : module_(&module), entry_(entry_function) {}

  bool record(const moduleir::Function& function);
  bool record(const moduleir::Instruction& instruction, Place place);
  bool record_passed(std::span<const moduleir::Id> arguments, Place place);
  bool record_write(moduleir::Id pointer, moduleir::Id value, Place place);
  std::optional<Target> target_of(moduleir::Id pointer) const;
  bool reached(Place place) const;
  std::optional<Place> single_call(moduleir::Id function) const;
  std::optional<moduleir::Id> stored(Place point, Variable variable) const;

  const moduleir::Module* module_;
  moduleir::Id entry_;
  std::map<Variable, std::vector<Write>> writes_;
  std::unordered_map<moduleir::Id, std::vector<Place>> calls_;   // by called function
  std::unordered_map<moduleir::Id, std::uint32_t> first_exits_;  // by function: the first place that may leave it
  std::unordered_map<moduleir::Id, Place> loads_;
};

}  // namespace xlat::reflect::coverage
