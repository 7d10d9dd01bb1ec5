// What a stage declares at global level, sorted by what legalization does with it. The module is one that was just
// parsed, for checks between the stages, or one that was converted, for the text that comes out.
#pragma once

#include <cstddef>
#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <unordered_set>
#include <utility>
#include <variant>
#include <vector>

#include "base/Result.h"
#include "base/TextMap.h"
#include "dialect/Ast.h"
#include "documents/Request.h"
#include "legalize/LegalizeError.h"

namespace xlat::legalize::collect {

// GLSL for Vulkan has the texture and its sampler apart; a call puts them together again.
enum class TextureKind : std::uint8_t { D2, D3, Shadow, Multisampled };

std::string_view texture_type(TextureKind kind);
std::string_view sampler_type(TextureKind kind);
std::string_view combined_type(TextureKind kind);

struct TextureDecl {
  std::string name;
  dialect::ast::Span span;
  TextureKind kind = TextureKind::D2;

  // The slot in a name such as g_Texture3.
  std::optional<std::uint32_t> encoded() const;
};

// A sampler of any other type, which stays as written.
struct KeptDecl {
  std::string name;
  std::optional<std::uint32_t> binding;
  std::uint32_t set = 0;
};

// The size of an array: nothing for a plain variable, a count, or the printed text of what is no count.
struct NoArray {
  bool operator==(const NoArray&) const = default;
};
using Bound = std::variant<NoArray, std::uint32_t, std::string>;

std::optional<std::uint32_t> count_of(const Bound& bound);

// A uniform outside any block.
struct UniformDecl {
  std::string name;
  std::string type;
  Bound bound;
};

// An input or output of the stage.
struct IfaceDecl {
  std::string name;       // as declared
  std::string interface;  // what the other stage and the host know it by
  std::string type;
  std::vector<std::string> interpolation;
  Bound bound;
  dialect::ast::Span span;
  std::size_t item = 0;  // its place in the module
  bool is_output = false;

  std::uint32_t location_count() const;
};

struct StageDecls {
  std::vector<TextureDecl> textures;
  std::vector<KeptDecl> kept;
  std::vector<UniformDecl> uniforms;
  std::vector<IfaceDecl> inputs;
  std::vector<IfaceDecl> outputs;
  std::vector<std::pair<std::uint32_t, std::string>> requested_bindings;  // of the block, by the uniform that asks
  std::unordered_set<std::string, TextHash, std::equal_to<>> names;       // every global one
  std::vector<bool> removed;  // by item: something generated takes its place
  request::StageKind stage = request::StageKind::Vertex;

  // Refuses an interface array whose size is no count. `source` is the stage's text, which messages quote.
  std::optional<error::LegalizeError> check_interface_bounds(std::string_view source) const;
};

// One declaration for each interface variable and uniform; other declarations stay together.
void normalize(dialect::ast::Module& module);

// Reads a normalized module.
Result<StageDecls, error::LegalizeError> collect(const dialect::ast::Module& module, request::StageKind stage);

// Of a declaration with a single name.
Bound bound_of(const dialect::ast::VarDecl& decl);

// The number behind `key =` in what stands between the parentheses of a layout.
std::optional<std::uint32_t> layout_number(std::string_view layout, std::string_view key);

}  // namespace xlat::legalize::collect
