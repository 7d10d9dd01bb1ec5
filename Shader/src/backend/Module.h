// A SPIR-V module, taken apart for reading: the back end asks it for the resources of a stage, the reflection for
// everything else. It owns its words; instructions, names and functions are views into them.
#pragma once

#include <cstdint>
#include <optional>
#include <span>
#include <spirv/unified1/spirv.hpp11>
#include <string_view>
#include <unordered_map>
#include <utility>
#include <vector>

#include "backend/ShaderLanguage.h"
#include "documents/Request.h"

namespace xlat::moduleir {

using Id = std::uint32_t;  // 0 is no id

struct Instruction {
  spv::Op op = spv::Op::OpNop;
  Id type = 0;
  Id result = 0;
  std::span<const std::uint32_t> operands;  // those after type and result

  std::uint32_t operator[](std::size_t operand) const { return operands[operand]; }
};

struct ResourceBinding {
  std::uint32_t set = 0;
  std::uint32_t binding = 0;
  bool operator==(const ResourceBinding&) const = default;
};

struct Global {
  Id id = 0;
  spv::StorageClass storage = spv::StorageClass::Private;
  Id type = 0;  // of the content, not the pointer to it
  std::string_view name;
  std::optional<ResourceBinding> binding;
};

struct Block {
  Id label = 0;
  std::span<const Instruction> instructions;  // without the label
};

struct Function {
  Id id = 0;
  std::vector<Id> parameters;
  std::vector<Block> blocks;
};

struct EntryPoint {
  request::StageKind stage;
  Id function = 0;
  std::string_view name;
  std::span<const Id> interface;
};

class Module {
 public:
  // `declared` gives the globals their order, and says which of them have a binding of their own.
  Module(std::vector<std::uint32_t> words, std::span<const language::Declared> declared);
  Module(Module&&) = default;
  Module& operator=(Module&&) = default;

  const std::vector<std::uint32_t>& words() const { return words_; }
  const std::vector<Global>& globals() const { return globals_; }
  const std::vector<Function>& functions() const { return functions_; }
  const std::vector<EntryPoint>& entry_points() const { return entry_points_; }

  // Ids are smaller than this.
  std::size_t bound() const { return definitions_.size(); }
  // The instruction that gives the id; an OpNop when nothing does.
  const Instruction& definition(Id id) const;
  const Function* function(Id id) const;
  const Global* global(Id id) const;

  std::string_view name(Id id) const;
  std::string_view member_name(Id structure, std::uint32_t member) const;

  // The decoration's value, 0 for one that has none.
  std::optional<std::uint32_t> decoration(Id id, spv::Decoration decoration) const;
  std::optional<std::uint32_t> member_decoration(Id structure, std::uint32_t member, spv::Decoration decoration) const;

  // The value of an integer constant.
  std::optional<std::uint32_t> constant(Id id) const;

 private:
  struct Name {
    Id id;
    std::uint32_t member;
    std::string_view text;
  };
  struct Decoration {
    Id id;
    std::uint32_t member;
    spv::Decoration decoration;
    std::uint32_t value;
  };

  void read_instructions();
  void read_globals(std::span<const language::Declared> declared);
  void read_functions();
  std::string_view find_name(Id id, std::uint32_t member) const;
  std::optional<std::uint32_t> find_decoration(Id id, std::uint32_t member, spv::Decoration decoration) const;

  std::vector<std::uint32_t> words_;
  std::vector<Instruction> instructions_;
  std::vector<std::uint32_t> definitions_;  // by id: its index in `instructions_` plus 1
  std::vector<Name> names_;                 // sorted by id and member
  std::vector<Decoration> decorations_;     // sorted by id, member and decoration
  std::vector<Global> globals_;
  std::vector<Function> functions_;
  std::unordered_map<Id, std::size_t> places_;  // in `globals_` or `functions_`
  std::vector<EntryPoint> entry_points_;
};

}  // namespace xlat::moduleir
