#include "documents/Reflection.h"

#include <algorithm>
#include <functional>
#include <map>
#include <tuple>
#include <utility>

#include "base/Json.h"
#include "base/Names.h"
#include "base/Text.h"

namespace xlat::reflection {
namespace {

constexpr std::uint32_t kHighestTextureSlot = 31;
constexpr std::uint32_t kHighestSet = 3;
constexpr std::uint32_t kHighestBinding = 31;
constexpr std::uint32_t kHighestInputLocation = 30;

ReflectionError error(std::string message) { return {false, text::sanitize(message)}; }

std::optional<ReflectionError> check_name(std::string_view what, std::string_view name) {
  if (names::is_valid_resource_name(name)) return std::nullopt;
  return error(std::string(what) + " name " + text::quote(name) +
               " is not a usable symbol: it must be a non-empty ASCII identifier");
}

std::optional<ReflectionError> check_place(std::string_view name, std::uint32_t set, std::uint32_t binding) {
  const std::string start = "reflected resource metadata is outside shader model limits: resource " + text::quote(name);
  if (set > kHighestSet)
    return error(start + " is in set " + std::to_string(set) + ", above the highest set " +
                 std::to_string(kHighestSet));
  if (binding > kHighestBinding)
    return error(start + " in set " + std::to_string(set) + " has index " + std::to_string(binding) +
                 ", above the highest index " + std::to_string(kHighestBinding));
  return std::nullopt;
}

std::string_view descriptor_name(DescriptorKind kind) {
  switch (kind) {
    case DescriptorKind::SampledImage:
      return "sampled_image";
    case DescriptorKind::Sampler:
      return "sampler";
    case DescriptorKind::UniformBuffer:
      break;
  }
  return "uniform_buffer";
}

std::string_view dimension_name(Dimension dimension) {
  switch (dimension) {
    case Dimension::D3:
      return "3d";
    case Dimension::D2Multisampled:
      return "2d_ms";
    case Dimension::Depth2D:
      return "depth_2d";
    default:
      return "other";
  }
}

using Members = std::vector<std::pair<std::string_view, std::string>>;

std::string write_binding(const DescriptorBinding& binding) {
  std::vector<std::string> stages;
  if (binding.stages.vertex) stages.push_back(json::string("vertex"));
  if (binding.stages.fragment) stages.push_back(json::string("fragment"));
  Members members = {{"name", json::string(binding.name)},
                     {"set", std::to_string(binding.set)},
                     {"binding", std::to_string(binding.binding)},
                     {"descriptor", json::string(descriptor_name(binding.descriptor))},
                     {"stages", json::array(stages, std::identity())},
                     {"count", std::to_string(binding.count)}};
  if (binding.dimension != Dimension::Plain2D)
    members.emplace_back("dimension", json::string(dimension_name(binding.dimension)));
  if (binding.comparison) members.emplace_back("comparison", json::boolean(true));
  return json::object(members);
}

std::string write_member(const BlockMember& member) {
  return json::object({{"name", json::string(member.name)},
                       {"offset", std::to_string(member.offset)},
                       {"size", std::to_string(member.size)},
                       {"element_count", std::to_string(member.element_count)},
                       {"array_count", std::to_string(member.array_count)},
                       {"array_stride", std::to_string(member.array_stride)}});
}

std::string write_block(const UniformBlock& block) {
  return json::object({{"name", json::string(block.name)},
                       {"set", std::to_string(block.set)},
                       {"binding", std::to_string(block.binding)},
                       {"size", std::to_string(block.size)},
                       {"members", json::array(block.members, write_member)}});
}

std::string write_input(const VertexInput& input) {
  return json::object({{"name", json::string(input.name)},
                       {"location", std::to_string(input.location)},
                       {"format", json::string(input.format.name())}});
}

std::string write_factor(const ColourFactor& factor) {
  if (const auto* bits = std::get_if<std::uint32_t>(&factor))
    return json::object({{"constant_bits", std::to_string(*bits)}});
  const auto& [uniform, component] = std::get<UniformComponent>(factor);
  return json::object({{"uniform", json::string(uniform)}, {"component", std::to_string(component)}});
}

}  // namespace

std::optional<VertexFormat> VertexFormat::make(Scalar scalar, std::uint32_t components) {
  if (components < 1 || components > 4) return std::nullopt;
  return VertexFormat(scalar, components);
}

std::string VertexFormat::name() const {
  constexpr std::string_view channels = "r32g32b32a32";
  const char* scalar = scalar_ == Scalar::Float ? "_sfloat" : scalar_ == Scalar::Uint ? "_uint" : "_sint";
  return std::string(channels.substr(0, components_ * 3)) + scalar;
}

Result<std::optional<std::uint8_t>, ReflectionError> active_slot_for_texture(std::string_view name) {
  const names::SlotName slot_name = names::classify_slot_name(name);
  if (std::holds_alternative<names::LeadingZero>(slot_name))
    return error(text::quote(name) + " is not a canonical g_TextureN binding name");
  const auto* slot = std::get_if<std::uint32_t>(&slot_name);
  if (!slot) return std::optional<std::uint8_t>();
  if (*slot > 255)
    return error("texture " + text::quote(name) + " has an invalid slot suffix: the number does not fit a byte");
  if (*slot > kHighestTextureSlot)
    return error("texture " + text::quote(name) + " names slot " + std::to_string(*slot) +
                 ", outside shader model limits (slots 0 to 31)");
  return std::optional(static_cast<std::uint8_t>(*slot));
}

std::optional<ReflectionError> Reflection::check_limits() const {
  for (const DescriptorBinding& binding : descriptor_bindings) {
    if (auto wrong = check_name("descriptor", binding.name)) return wrong;
    if (auto wrong = check_place(binding.name, binding.set, binding.binding)) return wrong;
  }
  for (const UniformBlock& block : uniform_blocks) {
    if (auto wrong = check_name("uniform block", block.name)) return wrong;
    for (const BlockMember& member : block.members)
      if (auto wrong = check_name("block member", member.name)) return wrong;
    if (auto wrong = check_place(block.name, block.set, block.binding)) return wrong;
  }
  for (const VertexInput& input : vertex_inputs)
    if (auto wrong = check_name("vertex input", input.name)) return wrong;
  for (const VertexInput& input : vertex_inputs)
    if (input.location > kHighestInputLocation)
      return error("vertex input " + text::quote(input.name) + " has location index " + std::to_string(input.location) +
                   ", which is out of range (the highest location is " + std::to_string(kHighestInputLocation) + ")");
  return std::nullopt;
}

Result<Reflection, ReflectionError> Reflection::merge(const std::vector<Reflection>& stages) {
  std::map<std::tuple<std::uint32_t, std::uint32_t, DescriptorKind, std::string>, DescriptorBinding> bindings;
  std::map<std::tuple<std::uint32_t, std::uint32_t, std::string>, UniformBlock> blocks;
  std::map<std::uint32_t, VertexInput> inputs;
  Reflection merged;
  if (!stages.empty()) merged.read_uniforms.emplace();

  for (const Reflection& stage : stages) {
    if (!merged.vertex_position) merged.vertex_position = stage.vertex_position;
    if (!merged.fragment_colour) merged.fragment_colour = stage.fragment_colour;
    merged.fragment_always_writes |= stage.fragment_always_writes;
    if (!stage.read_uniforms)
      merged.read_uniforms.reset();
    else if (merged.read_uniforms)
      merged.read_uniforms->insert(stage.read_uniforms->begin(), stage.read_uniforms->end());
    merged.active_texture_slots.insert(stage.active_texture_slots.begin(), stage.active_texture_slots.end());

    for (const DescriptorBinding& binding : stage.descriptor_bindings) {
      const auto [kept, is_new] =
          bindings.try_emplace({binding.set, binding.binding, binding.descriptor, binding.name}, binding);
      kept->second.stages.vertex |= binding.stages.vertex;
      kept->second.stages.fragment |= binding.stages.fragment;
      kept->second.count = std::max(kept->second.count, binding.count);
    }
    for (const UniformBlock& block : stage.uniform_blocks) {
      const auto [kept, is_new] = blocks.try_emplace({block.set, block.binding, block.name}, block);
      if (kept->second != block)
        return ReflectionError{true, text::sanitize("conflicting reflected uniform block layout for " +
                                                    text::quote(block.name) + " (set " + std::to_string(block.set) +
                                                    ", binding " + std::to_string(block.binding) + ")")};
    }
    for (const VertexInput& input : stage.vertex_inputs) inputs.try_emplace(input.location, input);
  }

  for (auto& [key, binding] : bindings) merged.descriptor_bindings.push_back(std::move(binding));
  for (auto& [key, block] : blocks) merged.uniform_blocks.push_back(std::move(block));
  for (auto& [location, input] : inputs) merged.vertex_inputs.push_back(std::move(input));
  if (auto wrong = merged.check_limits()) return *std::move(wrong);
  return merged;
}

std::string Reflection::to_json() const {
  Members members = {{"descriptor_bindings", json::array(descriptor_bindings, write_binding)},
                     {"uniform_blocks", json::array(uniform_blocks, write_block)},
                     {"vertex_inputs", json::array(vertex_inputs, write_input)},
                     {"active_texture_slots",
                      json::array(active_texture_slots, [](std::uint8_t slot) { return std::to_string(slot); })}};
  if (vertex_position) {
    Members position = {{"input", json::string(vertex_position->input)}};
    if (vertex_position->matrix) position.emplace_back("matrix", json::string(*vertex_position->matrix));
    members.emplace_back("vertex_position", json::object(position));
  }
  if (fragment_always_writes) members.emplace_back("fragment_always_writes", json::boolean(true));
  if (read_uniforms) members.emplace_back("read_uniforms", json::array(*read_uniforms, json::string));
  if (fragment_colour)
    members.emplace_back("fragment_colour",
                         json::array(*fragment_colour, [](const std::optional<ColourProduct>& product) {
                           return product ? json::array(*product, write_factor) : json::null();
                         }));
  return json::object(members);
}

}  // namespace xlat::reflection
