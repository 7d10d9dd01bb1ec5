#include "dialect/Ty.h"

#include <array>
#include <utility>

namespace xlat::dialect::ty {
namespace {

constexpr std::array<std::string_view, 4> kScalarNames{"bool", "int", "uint", "float"};
constexpr std::array<std::array<std::string_view, 3>, 4> kVectorNames{{
    {"bvec2", "bvec3", "bvec4"},
    {"ivec2", "ivec3", "ivec4"},
    {"uvec2", "uvec3", "uvec4"},
    {"vec2", "vec3", "vec4"},
}};
constexpr std::array<std::array<std::string_view, 3>, 3> kMatrixNames{{
    {"mat2", "mat2x3", "mat2x4"},
    {"mat3x2", "mat3", "mat3x4"},
    {"mat4x2", "mat4x3", "mat4"},
}};
constexpr std::array<std::string_view, 6> kSamplerNames{
    "sampler2D", "sampler3D", "sampler2DArray", "samplerCube", "sampler2DShadow", "sampler2DMS",
};

bool is_size(char c) { return c >= '2' && c <= '4'; }

// Reads what stands after `vec`: a number with an optional plus sign and any leading zeros.
std::optional<std::uint8_t> width_of(std::string_view digits) {
  if (digits.starts_with('+')) digits.remove_prefix(1);
  while (digits.size() > 1 && digits.front() == '0') digits.remove_prefix(1);
  if (digits.size() != 1 || !is_size(digits.front())) return std::nullopt;
  return static_cast<std::uint8_t>(digits.front() - '0');
}

std::optional<Ty> vector_type(std::string_view word) {
  constexpr std::pair<std::string_view, ScalarKind> kPrefixes[] = {
      {"vec", ScalarKind::Float},
      {"ivec", ScalarKind::Int},
      {"uvec", ScalarKind::Uint},
      {"bvec", ScalarKind::Bool},
  };
  for (auto [prefix, kind] : kPrefixes) {
    if (!word.starts_with(prefix)) continue;
    if (auto width = width_of(word.substr(prefix.size()))) return Ty::Vector(kind, *width);
    return std::nullopt;
  }
  return std::nullopt;
}

std::optional<Ty> matrix_type(std::string_view word) {
  if (!word.starts_with("mat")) return std::nullopt;
  auto size = [&](std::size_t at) { return static_cast<std::uint8_t>(word[at] - '0'); };
  if (word.size() == 4 && is_size(word[3])) return Ty::Matrix(size(3), size(3));
  if (word.size() == 6 && is_size(word[3]) && word[4] == 'x' && is_size(word[5])) return Ty::Matrix(size(3), size(5));
  return std::nullopt;
}

// `float`, `float1`, `int3`, ...
std::optional<Ty> scalar_family_type(std::string_view word) {
  for (std::size_t kind = 0; kind < kScalarNames.size(); ++kind) {
    if (!word.starts_with(kScalarNames[kind])) continue;
    const auto scalar = static_cast<ScalarKind>(kind);
    const std::string_view rest = word.substr(kScalarNames[kind].size());
    if (rest.empty() || (rest == "1" && scalar == ScalarKind::Float)) return Ty::Scalar(scalar);
    if (rest.size() == 1 && is_size(rest.front())) {
      return Ty::Vector(scalar, static_cast<std::uint8_t>(rest.front() - '0'));
    }
    return std::nullopt;
  }
  return std::nullopt;
}

std::optional<Ty> sampler_type(std::string_view word) {
  if (word == "sampler2DComparison") return Ty::Sampler(SamplerKind::Sampler2DShadow);
  for (std::size_t kind = 0; kind < kSamplerNames.size(); ++kind) {
    if (word == kSamplerNames[kind]) return Ty::Sampler(static_cast<SamplerKind>(kind));
  }
  return std::nullopt;
}

}  // namespace

Ty Ty::Scalar(ScalarKind kind) {
  Ty ty(Tag::Scalar);
  ty.kind = kind;
  return ty;
}

Ty Ty::Vector(ScalarKind kind, std::uint8_t width) {
  Ty ty(Tag::Vector);
  ty.kind = kind;
  ty.width = width;
  return ty;
}

Ty Ty::Matrix(std::uint8_t cols, std::uint8_t rows) {
  Ty ty(Tag::Matrix);
  ty.cols = cols;
  ty.rows = rows;
  return ty;
}

Ty Ty::Array(Ty element, std::optional<std::uint32_t> length) {
  Ty ty(Tag::Array);
  ty.element = std::make_shared<const Ty>(std::move(element));
  ty.length = length;
  return ty;
}

Ty Ty::Struct(std::uint32_t index) {
  Ty ty(Tag::Struct);
  ty.index = index;
  return ty;
}

Ty Ty::Sampler(SamplerKind kind) {
  Ty ty(Tag::Sampler);
  ty.sampler = kind;
  return ty;
}

std::optional<std::string_view> Ty::glsl_name() const {
  switch (tag) {
    case Tag::Void:
      return "void";
    case Tag::Scalar:
      return kScalarNames[static_cast<std::size_t>(kind)];
    case Tag::Vector:
      return kVectorNames[static_cast<std::size_t>(kind)][width - 2u];
    case Tag::Matrix:
      return kMatrixNames[cols - 2u][rows - 2u];
    case Tag::Sampler:
      return kSamplerNames[static_cast<std::size_t>(sampler)];
    case Tag::Array:
    case Tag::Struct:
    case Tag::Unknown:
      break;
  }
  return std::nullopt;
}

Ty Ty::with_kind(ScalarKind new_kind) const {
  Ty ty = *this;
  if (tag == Tag::Scalar || tag == Tag::Vector) ty.kind = new_kind;
  return ty;
}

bool operator==(const Ty& a, const Ty& b) {
  const bool same = a.tag == b.tag && a.kind == b.kind && a.width == b.width && a.cols == b.cols && a.rows == b.rows &&
                    a.sampler == b.sampler && a.index == b.index && a.length == b.length;
  if (!same || a.element == b.element) return same;
  return *a.element == *b.element;
}

std::optional<Ty> builtin_type(std::string_view word) {
  if (word.size() < 3) return std::nullopt;
  // The first letter decides which family a word can belong to; most words that are asked about belong to none.
  switch (word.front()) {
    case 'v':
      return word == "void" ? Ty::Void() : vector_type(word);
    case 'm':
      return matrix_type(word);
    case 's':
      return sampler_type(word);
    case 'f':
      return scalar_family_type(word);
    case 'b':
    case 'i':
    case 'u':
      return word[1] == 'v' ? vector_type(word) : scalar_family_type(word);
    default:
      return std::nullopt;
  }
}

const Spelling* other_spelling(std::string_view word) {
  static constexpr Spelling kSpellings[] = {
      {"float1", "float"}, {"float2", "vec2"}, {"float3", "vec3"}, {"float4", "vec4"},
      {"mat2x2", "mat2"},  {"mat3x3", "mat3"}, {"mat4x4", "mat4"},
  };
  for (const Spelling& spelling : kSpellings)
    if (word == spelling.word) return &spelling;
  return nullptr;
}

std::string_view canonical_type_name(std::string_view word) {
  const Spelling* spelling = other_spelling(word);
  return spelling ? spelling->canonical : word;
}

}  // namespace xlat::dialect::ty
