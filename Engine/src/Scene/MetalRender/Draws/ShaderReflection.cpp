#include "Scene/MetalRender/Draws/ShaderReflection.h"

#include <cmath>
#include <limits>
#include <nlohmann/json.hpp>
#include <stdexcept>
#include <utility>

namespace zadaradud::metal {
namespace {

using Json = nlohmann::json;
using Kind = MetalDescriptorBinding::Kind;
using Image = MetalDescriptorBinding::Image;

constexpr auto kMaxUnsigned = std::numeric_limits<std::uint32_t>::max();

// A document that is well formed but asks for something the renderer does not have.
struct Unsupported : std::runtime_error {
  using runtime_error::runtime_error;
};

std::uint32_t toUnsigned(const Json& value) {
  if (value.is_number_float()) {
    const double number = std::trunc(value.get<double>());
    if (!(number >= 0 && number <= kMaxUnsigned)) throw std::out_of_range("a number is out of range");
  }
  return value.get<std::uint32_t>();
}

std::uint32_t unsignedOr(const Json& object, const char* key, std::uint32_t fallback) {
  return object.contains(key) ? toUnsigned(object[key]) : fallback;
}

// The entries of a list that may be missing.
const Json& list(const Json& object, const char* key) {
  static const Json none;
  const auto found = object.find(key);
  return found == object.end() ? none : *found;
}

Kind readKind(const std::string& text) {
  if (text == "uniform_buffer") return Kind::UniformBuffer;
  if (text == "sampled_image") return Kind::SampledImage;
  if (text == "combined_image_sampler") return Kind::CombinedImageSampler;
  if (text == "sampler") return Kind::Sampler;
  throw Unsupported("the shader binds an unsupported resource kind: " + text);
}

Image readImage(const std::string& text) {
  if (text == "2d") return Image::D2;
  if (text == "3d") return Image::D3;
  if (text == "2d_ms") return Image::D2Multisample;
  if (text == "depth_2d") return Image::Depth;
  return Image::Other;
}

MetalDescriptorBinding readBinding(const Json& entry) {
  if (unsignedOr(entry, "set", 0) != 0) throw Unsupported("the shader binds a resource outside descriptor set 0");
  if (unsignedOr(entry, "count", 1) != 1) throw Unsupported("the shader binds a descriptor array");
  MetalDescriptorBinding binding;
  binding.kind = readKind(entry.at("descriptor").get<std::string>());
  binding.image = readImage(entry.value("dimension", "2d"));
  binding.name = entry.at("name").get<std::string>();
  binding.binding = toUnsigned(entry.at("binding"));
  binding.comparison = entry.value("comparison", false);
  return binding;
}

MetalUniformBlock readBlock(const Json& entry) {
  MetalUniformBlock block;
  block.name = entry.at("name").get<std::string>();
  block.size = toUnsigned(entry.at("size"));
  block.binding = unsignedOr(entry, "binding", 0);
  for (const Json& member : list(entry, "members")) {
    block.members.insert_or_assign(member.at("name").get<std::string>(),
                                   MetalUniformMember{
                                       .offset = toUnsigned(member.at("offset")),
                                       .size = toUnsigned(member.at("size")),
                                       .elementCount = unsignedOr(member, "element_count", 1),
                                       .arrayCount = unsignedOr(member, "array_count", 0),
                                       .arrayStride = unsignedOr(member, "array_stride", 0),
                                   });
  }
  return block;
}

MetalVertexInput readInput(const Json& entry) {
  return {entry.at("name").get<std::string>(), toUnsigned(entry.at("location")), entry.at("format").get<std::string>()};
}

// The translator's findings only save work. One that is not understood counts as not found.

std::optional<MetalVertexPosition> readPosition(const Json& found) {
  if (!found.is_object() || !found.contains("input") || !found["input"].is_string()) return std::nullopt;
  if (!found.contains("matrix")) return MetalVertexPosition{found["input"], ""};
  if (!found["matrix"].is_string()) return std::nullopt;
  return MetalVertexPosition{found["input"], found["matrix"]};
}

std::optional<StringSet> readNames(const Json& found) {
  if (!found.is_array()) return std::nullopt;
  StringSet names;
  for (const Json& name : found) {
    if (!name.is_string()) return std::nullopt;
    names.insert(name.get<std::string>());
  }
  return names;
}

std::optional<MetalColourFactor> readFactor(const Json& found) {
  if (!found.is_object()) return std::nullopt;
  const auto number = [&](const char* key, std::uint64_t highest) -> std::optional<std::uint32_t> {
    const Json& value = list(found, key);
    if (!value.is_number_unsigned() || value.get<std::uint64_t>() > highest) return std::nullopt;
    return value.get<std::uint32_t>();
  };
  const Json& uniform = list(found, "uniform");
  if (const auto component = number("component", 3); component && uniform.is_string()) {
    return MetalColourFactor{.uniform = uniform, .component = *component};
  }
  if (const auto bits = number("constant_bits", kMaxUnsigned)) return MetalColourFactor{.constantBits = *bits};
  return std::nullopt;
}

std::optional<std::vector<MetalColourFactor>> readFactors(const Json& found) {
  if (!found.is_array() || found.empty()) return std::nullopt;
  std::vector<MetalColourFactor> factors;
  for (const Json& entry : found) {
    const auto factor = readFactor(entry);
    if (!factor) return std::nullopt;
    factors.push_back(*factor);
  }
  return factors;
}

void readDocument(const Json& document, MetalShaderReflection& reflection) {
  if (!document.is_object()) throw std::invalid_argument("the document is not an object");
  for (const Json& entry : list(document, "descriptor_bindings")) {
    reflection.descriptorBindings.push_back(readBinding(entry));
  }
  for (const Json& entry : list(document, "uniform_blocks")) reflection.uniformBlocks.push_back(readBlock(entry));
  for (const Json& entry : list(document, "vertex_inputs")) reflection.vertexInputs.push_back(readInput(entry));
  for (const Json& slot : list(document, "active_texture_slots")) {
    reflection.activeTextureSlots.push_back(toUnsigned(slot));
  }

  reflection.vertexPosition = readPosition(list(document, "vertex_position"));
  reflection.fragmentAlwaysWrites = list(document, "fragment_always_writes") == Json(true);
  reflection.readUniforms = readNames(list(document, "read_uniforms"));
  const Json& colour = list(document, "fragment_colour");
  if (!colour.is_array() || colour.size() != reflection.fragmentColour.size()) return;
  for (std::size_t i = 0; i < colour.size(); ++i) reflection.fragmentColour[i] = readFactors(colour[i]);
}

}  // namespace

const MetalUniformMember* MetalShaderReflection::member(std::string_view name) const {
  return uniformBlocks.empty() ? nullptr : Find(uniformBlocks.front().members, name);
}

bool MetalShaderReflection::readsMember(std::string_view name) const {
  return member(name) && (!readUniforms || readUniforms->contains(name));
}

bool ParseMetalShaderReflection(std::string_view text, MetalShaderReflection& reflection, std::string* error) {
  reflection = {};
  const auto fail = [&](std::string reason) {
    if (error) *error = std::move(reason);
    return false;
  };
  if (text.empty()) return fail("the shader reported no reflection data");
  try {
    readDocument(Json::parse(text), reflection);
    return true;
  } catch (const Json::parse_error& parser) {
    return fail(std::string("unreadable shader reflection: ") + parser.what());
  } catch (const Unsupported& unsupported) {
    return fail(unsupported.what());
  } catch (const std::exception& unexpected) {
    return fail(std::string("unexpected shader reflection contents: ") + unexpected.what());
  }
}

}  // namespace zadaradud::metal
