#include "backend/SpirvEdits.h"

#include <algorithm>
#include <array>
#include <string>
#include <unordered_map>

namespace xlat::spirv {
namespace {

using moduleir::Id;
using moduleir::Instruction;
using moduleir::Module;

constexpr std::size_t kHeaderWords = 5;
constexpr std::size_t kBoundWord = 3;
constexpr std::uint32_t kLocations = 32;

spv::Op op_of(std::uint32_t word) { return static_cast<spv::Op>(word & 0xFFFF); }
std::uint32_t first_word(spv::Op op, std::uint32_t count) { return count << 16 | static_cast<std::uint32_t>(op); }

// Calls `each` with the span of every instruction, opcode word included.
template <class Each>
void for_each_instruction(const Words& words, Each each) {
  const std::span<const std::uint32_t> all(words);
  for (std::size_t at = kHeaderWords; at < all.size(); at += all[at] >> 16) each(all.subspan(at, all[at] >> 16));
}

bool declares_type(spv::Op op) {
  return (op >= spv::Op::OpTypeVoid && op <= spv::Op::OpTypeStruct) || op == spv::Op::OpTypePointer;
}

struct Varying {
  Id id = 0;
  std::uint32_t location = 0;
  std::uint32_t locations = 1;
  std::uint32_t components = 4;
  Id scalar = 0;  // only values of one scalar type may share a location
};

Varying varying_of(const Module& module, const moduleir::Global& global, std::uint32_t location) {
  Varying varying{.id = global.id, .location = location, .scalar = global.type};
  const auto type = [&]() -> const Instruction& { return module.definition(varying.scalar); };
  const auto enter = [&](std::uint32_t count) {
    // No more than one beyond the table matters.
    varying.locations = std::min<std::uint64_t>(std::uint64_t{varying.locations} * count, kLocations + 1);
    varying.scalar = type()[0];
  };
  while (type().op == spv::Op::OpTypeArray) enter(module.constant(type()[1]).value_or(1));
  const bool is_matrix = type().op == spv::Op::OpTypeMatrix;
  if (is_matrix) enter(type()[1]);
  varying.components = 1;
  if (type().op == spv::Op::OpTypeVector) {
    varying.components = type()[1];
    varying.scalar = type()[0];
  }
  if (is_matrix) varying.components = 4;  // its columns cannot start inside a location
  return varying;
}

// Interpolation is the fragment stage's own affair, so it cannot decide where a varying goes, only refuse the place.
std::string interpolation_of(const Module& module, Id id) {
  std::string words;
  for (const auto decoration :
       {spv::Decoration::Flat, spv::Decoration::NoPerspective, spv::Decoration::Centroid, spv::Decoration::Sample})
    words += module.decoration(id, decoration) ? '1' : '0';
  return words;
}

class LocationTable {
 public:
  struct Place {
    std::uint32_t location = 0;
    std::uint32_t component = 0;
  };

  std::optional<Place> find(const Varying& varying) const {
    for (Place place; place.location + varying.locations <= kLocations; ++place.location) {
      place.component = 0;
      for (std::uint32_t i = 0; i < varying.locations; ++i)
        place.component = std::max(place.component, rows_[place.location + i].used);
      const auto takes = [&](const Row& row) { return row.owners.empty() || row.scalar == varying.scalar; };
      if (place.component + varying.components <= 4 &&
          std::all_of(&rows_[place.location], &rows_[place.location] + varying.locations, takes))
        return place;
    }
    return std::nullopt;
  }

  void take(const Varying& varying, Place place) {
    for (std::uint32_t i = place.location; i < place.location + varying.locations; ++i) {
      rows_[i].used = place.component + varying.components;
      rows_[i].scalar = varying.scalar;
      rows_[i].owners.push_back(varying.id);
    }
  }

  const std::vector<Id>& owners(std::uint32_t location) const { return rows_[location].owners; }

 private:
  struct Row {
    std::uint32_t used = 0;  // components, from the first on
    Id scalar = 0;
    std::vector<Id> owners;
  };

  std::array<Row, kLocations> rows_;
};

using Places = std::unordered_map<Id, LocationTable::Place>;

// Built-in outputs take some components as well, so the last two locations are only for what finds no other place.
bool fits(const Varying& varying) { return varying.location + varying.locations <= kLocations - 2; }

// What goes to the next stage or comes from the last one, by location.
std::vector<Varying> varyings_of(const Module& module, request::StageKind stage) {
  const auto storage = stage == request::StageKind::Vertex ? spv::StorageClass::Output : spv::StorageClass::Input;
  std::vector<Varying> varyings;
  for (const moduleir::Global& global : module.globals())
    if (const auto location = module.decoration(global.id, spv::Decoration::Location);
        location && global.storage == storage)
      varyings.push_back(varying_of(module, global, *location));
  std::ranges::stable_sort(varyings, {}, &Varying::location);
  return varyings;
}

// New places for those that do not fit, or nothing when one finds none.
std::optional<Places> find_places(const Module& module, const std::vector<Varying>& varyings,
                                  request::StageKind stage) {
  LocationTable table;
  Places places;
  for (const Varying& varying : varyings)
    if (fits(varying)) table.take(varying, {varying.location, 0});
  for (const Varying& varying : varyings) {
    if (fits(varying)) continue;
    const auto place = table.find(varying);
    if (!place) return std::nullopt;
    if (stage == request::StageKind::Fragment)
      for (std::uint32_t i = place->location; i < place->location + varying.locations; ++i)
        for (const Id owner : table.owners(i))
          if (interpolation_of(module, owner) != interpolation_of(module, varying.id)) return std::nullopt;
    table.take(varying, *place);
    places[varying.id] = *place;
  }
  return places;
}

Words move_locations(const Words& words, const Places& places) {
  Words result(words.begin(), words.begin() + kHeaderWords);
  for_each_instruction(words, [&](std::span<const std::uint32_t> instruction) {
    result.insert(result.end(), instruction.begin(), instruction.end());
    if (op_of(instruction[0]) != spv::Op::OpDecorate ||
        static_cast<spv::Decoration>(instruction[2]) != spv::Decoration::Location)
      return;
    const auto place = places.find(instruction[1]);
    if (place == places.end()) return;
    result.back() = place->second.location;
    if (place->second.component != 0)
      result.insert(result.end(), {first_word(spv::Op::OpDecorate, 4), instruction[1],
                                   static_cast<std::uint32_t>(spv::Decoration::Component), place->second.component});
  });
  return result;
}

}  // namespace

Words zero_variables(const Words& words) {
  struct Pointer {
    spv::StorageClass storage;
    Id content;
  };
  std::unordered_map<Id, Pointer> pointers;
  std::vector<Id> built_in_blocks;
  std::unordered_map<Id, Id> zeros;  // by type, the id of its zero
  std::uint32_t bound = words[kBoundWord];

  const auto starts_undefined = [&](std::span<const std::uint32_t> variable) {
    constexpr std::size_t kWordsWithoutInitialiser = 4;
    if (op_of(variable[0]) != spv::Op::OpVariable || variable.size() != kWordsWithoutInitialiser) return false;
    const Pointer& pointer = pointers.at(variable[1]);
    return (pointer.storage == spv::StorageClass::Private || pointer.storage == spv::StorageClass::Function ||
            pointer.storage == spv::StorageClass::Output) &&
           std::ranges::find(built_in_blocks, pointer.content) == built_in_blocks.end();
  };
  for_each_instruction(words, [&](std::span<const std::uint32_t> instruction) {
    const spv::Op op = op_of(instruction[0]);
    if (op == spv::Op::OpMemberDecorate && static_cast<spv::Decoration>(instruction[3]) == spv::Decoration::BuiltIn)
      built_in_blocks.push_back(instruction[1]);
    else if (op == spv::Op::OpTypePointer)
      pointers[instruction[1]] = {static_cast<spv::StorageClass>(instruction[2]), instruction[3]};
    else if (starts_undefined(instruction) && zeros.try_emplace(pointers[instruction[1]].content, bound).second)
      ++bound;
  });

  Words result(words.begin(), words.begin() + kHeaderWords);
  result.reserve(words.size() + zeros.size() * 4);
  result[kBoundWord] = bound;
  for_each_instruction(words, [&](std::span<const std::uint32_t> instruction) {
    result.insert(result.end(), instruction.begin(), instruction.end());
    if (starts_undefined(instruction)) {
      result[result.size() - instruction.size()] = first_word(spv::Op::OpVariable, 5);
      result.push_back(zeros.at(pointers[instruction[1]].content));
    } else if (declares_type(op_of(instruction[0]))) {
      const auto zero = zeros.find(instruction[1]);
      if (zero != zeros.end())
        result.insert(result.end(), {first_word(spv::Op::OpConstantNull, 3), zero->first, zero->second});
    }
  });
  return result;
}

Words sign_remainders(Words words) {
  for (std::size_t at = kHeaderWords; at < words.size(); at += words[at] >> 16)
    if (op_of(words[at]) == spv::Op::OpSMod) words[at] = first_word(spv::Op::OpSRem, words[at] >> 16);
  return words;
}

std::uint32_t descriptor_set(request::StageKind stage) { return stage == request::StageKind::Vertex ? 0 : 1; }

Words move_bindings(Words words, request::StageKind stage, std::span<const GpuBinding> bindings) {
  for (std::size_t at = kHeaderWords; at < words.size(); at += words[at] >> 16) {
    if (op_of(words[at]) != spv::Op::OpDecorate) continue;
    const auto moved = std::ranges::find(bindings, words[at + 1], &GpuBinding::variable);
    if (moved == bindings.end()) continue;
    const auto decoration = static_cast<spv::Decoration>(words[at + 2]);
    if (decoration == spv::Decoration::Binding) words[at + 3] = moved->binding;
    if (decoration == spv::Decoration::DescriptorSet) words[at + 3] = descriptor_set(stage);
  }
  return words;
}

std::optional<Words> pack_varyings(const Words& words, request::StageKind stage) {
  const Module module(words, {});
  const std::vector<Varying> varyings = varyings_of(module, stage);
  if (std::ranges::all_of(varyings, fits)) return words;
  const auto places = find_places(module, varyings, stage);
  return places ? std::optional(move_locations(words, *places)) : std::nullopt;
}

}  // namespace xlat::spirv
