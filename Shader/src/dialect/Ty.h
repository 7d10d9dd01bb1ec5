// The types that the converter gives to expressions, and the tables of the dialect's type words.
#pragma once

#include <cstdint>
#include <memory>
#include <optional>
#include <string_view>

namespace xlat::dialect::ty {

enum class ScalarKind : std::uint8_t { Bool, Int, Uint, Float };

enum class SamplerKind : std::uint8_t {
  Sampler2D,
  Sampler3D,
  Sampler2DArray,
  SamplerCube,
  Sampler2DShadow,
  Sampler2DMS,
};

// A small value, cheap to copy: arrays share their element type, which never changes. Made by the functions that are
// named like its variants: `Ty::Vector(ScalarKind::Float, 3)`.
struct Ty {
  enum class Tag : std::uint8_t { Void, Scalar, Vector, Matrix, Array, Struct, Sampler, Unknown };

  static Ty Void() { return Ty(Tag::Void); }
  static Ty Scalar(ScalarKind kind);
  static Ty Vector(ScalarKind kind, std::uint8_t width);
  static Ty Matrix(std::uint8_t cols, std::uint8_t rows);  // always of floats; `mat2x3` has 2 columns of 3 rows
  static Ty Array(Ty element, std::optional<std::uint32_t> length);  // without a length: unsized
  static Ty Struct(std::uint32_t index);                             // the structure's place in the converter's table
  static Ty Sampler(SamplerKind kind);
  static Ty Unknown() { return Ty(Tag::Unknown); }  // whatever the converter does not track

  Ty() = default;  // Unknown

  bool is(Tag wanted) const { return tag == wanted; }
  bool is_scalar(ScalarKind wanted) const { return tag == Tag::Scalar && kind == wanted; }
  bool is_vector(ScalarKind wanted) const { return tag == Tag::Vector && kind == wanted; }
  // A scalar or a vector, of bools as well; and the same of ints or uints, or of floats, alone.
  bool is_numeric() const { return tag == Tag::Scalar || tag == Tag::Vector; }
  bool is_integer() const { return is_numeric() && (kind == ScalarKind::Int || kind == ScalarKind::Uint); }
  bool is_float() const { return is_numeric() && kind == ScalarKind::Float; }

  // The type's GLSL word. Arrays, structures and unknown types have none.
  std::optional<std::string_view> glsl_name() const;

  // A scalar or vector with this kind instead of its own; any other type unchanged.
  Ty with_kind(ScalarKind kind) const;

  friend bool operator==(const Ty& a, const Ty& b);

  // Only the fields of the type's own variant mean something; the others keep these values.
  Tag tag = Tag::Unknown;
  ScalarKind kind = ScalarKind::Float;           // Scalar, Vector
  std::uint8_t width = 0;                        // Vector: 2 to 4
  std::uint8_t cols = 0;                         // Matrix: 2 to 4
  std::uint8_t rows = 0;                         // Matrix: 2 to 4
  SamplerKind sampler = SamplerKind::Sampler2D;  // Sampler
  std::uint32_t index = 0;                       // Struct
  std::optional<std::uint32_t> length;           // Array
  std::shared_ptr<const Ty> element;             // Array

 private:
  explicit Ty(Tag tag) : tag(tag) {}
};

// The type that a word of the dialect or of GLSL denotes, or nothing. `half`, `double` and `float4x4` are no types
// here: shaders that use them bring macros for them.
std::optional<Ty> builtin_type(std::string_view word);

// A word that GLSL spells differently. Both texts live forever and end with a NUL.
struct Spelling {
  std::string_view word;
  std::string_view canonical;
};
const Spelling* other_spelling(std::string_view word);

// The GLSL spelling of the words that differ only in spelling (`float3` is `vec3`, `mat4x4` is `mat4`); any other word
// as it is. The result is a view of `word` or of a text that lives forever.
std::string_view canonical_type_name(std::string_view word);

}  // namespace xlat::dialect::ty
