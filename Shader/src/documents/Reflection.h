// What a stage, or a whole program, needs from the host, and what is proved about it. The pipeline merges the
// reflections of the stages and hands the document to the renderer.
#pragma once

#include <array>
#include <compare>
#include <cstdint>
#include <optional>
#include <set>
#include <string>
#include <string_view>
#include <variant>
#include <vector>

#include "base/Result.h"

namespace xlat::reflection {

struct StageMask {
  bool vertex = false;
  bool fragment = false;
  bool operator==(const StageMask&) const = default;
};

enum class DescriptorKind : std::uint8_t { SampledImage, Sampler, UniformBuffer };
enum class Dimension : std::uint8_t { Plain2D, D3, D2Multisampled, Depth2D, Other };

struct DescriptorBinding {
  std::string name;
  std::uint32_t set = 0;
  std::uint32_t binding = 0;
  std::uint32_t count = 1;  // 0 for an array without a fixed size
  StageMask stages;
  bool comparison = false;
  DescriptorKind descriptor = DescriptorKind::SampledImage;
  Dimension dimension = Dimension::Plain2D;
  bool operator==(const DescriptorBinding&) const = default;
};

struct BlockMember {
  std::string name;
  std::uint32_t offset = 0;
  std::uint32_t size = 0;
  std::uint32_t element_count = 0;  // numbers in one element; 0 for a structure
  std::uint32_t array_count = 0;    // 0 when it is no array
  std::uint32_t array_stride = 0;
  bool operator==(const BlockMember&) const = default;
};

struct UniformBlock {
  std::string name;
  std::uint32_t set = 0;
  std::uint32_t binding = 0;
  std::uint32_t size = 0;
  std::vector<BlockMember> members;
  bool operator==(const UniformBlock&) const = default;
};

class VertexFormat {
 public:
  enum class Scalar : std::uint8_t { Float, Uint, Sint };

  // Nothing unless there are 1 to 4 components.
  static std::optional<VertexFormat> make(Scalar scalar, std::uint32_t components);
  // Such as "r32g32b32_sfloat".
  std::string name() const;
  bool operator==(const VertexFormat&) const = default;

 private:
  VertexFormat(Scalar scalar, std::uint32_t components) : scalar_(scalar), components_(components) {}
  Scalar scalar_;
  std::uint32_t components_;
};

struct VertexInput {
  std::string name;
  std::uint32_t location = 0;
  VertexFormat format;
  bool operator==(const VertexInput&) const = default;
};

// The clip position is this input's x, y and z with w = 1, multiplied by the matrix if there is one.
struct PositionSource {
  std::string input;
  std::optional<std::string> matrix;
  bool operator==(const PositionSource&) const = default;
};

struct UniformComponent {
  std::string uniform;
  std::uint32_t component = 0;
  bool operator==(const UniformComponent&) const = default;
};
// The bits of a constant float, or a number in the uniform block.
using ColourFactor = std::variant<std::uint32_t, UniformComponent>;
using ColourProduct = std::vector<ColourFactor>;
// Red, green, blue and alpha, each the product of its factors; nothing where it is not known.
using FragmentColour = std::array<std::optional<ColourProduct>, 4>;

struct ReflectionError {
  bool is_conflicting_block = false;  // the stages disagree about a uniform block
  std::string message;
  bool operator==(const ReflectionError&) const = default;
};

struct Reflection {
  std::vector<DescriptorBinding> descriptor_bindings;
  std::vector<UniformBlock> uniform_blocks;
  std::vector<VertexInput> vertex_inputs;
  std::set<std::uint8_t> active_texture_slots;
  std::optional<PositionSource> vertex_position;
  // The fragment stage colours every pixel that it is run for.
  bool fragment_always_writes = false;
  // The block members that can change what is drawn; absent when that is not known.
  std::optional<std::set<std::string>> read_uniforms;
  std::optional<FragmentColour> fragment_colour;

  static Result<Reflection, ReflectionError> merge(const std::vector<Reflection>& stages);
  std::optional<ReflectionError> check_limits() const;
  std::string to_json() const;
  bool operator==(const Reflection&) const = default;
};

// The slot that a texture of this name is bound to, or none for a texture that is not bound by slot.
Result<std::optional<std::uint8_t>, ReflectionError> active_slot_for_texture(std::string_view name);

}  // namespace xlat::reflection
