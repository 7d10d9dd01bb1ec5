// What one conversion knows and has produced so far, shared by everything that takes part in it, with the services that
// need nothing but this state. Converter.h tells how it is used.
#pragma once

#include <cstddef>
#include <cstdint>
#include <map>
#include <optional>
#include <set>
#include <string>
#include <string_view>
#include <unordered_map>
#include <utility>
#include <vector>

#include "base/Diagnostic.h"
#include "base/TextMap.h"
#include "dialect/Ast.h"
#include "dialect/Ty.h"
#include "dialect/convert/Helpers.h"
#include "dialect/convert/Names.h"
#include "dialect/convert/Scopes.h"
#include "documents/Request.h"

namespace xlat::dialect::convert {

// A converted expression with its type in the dialect. Ty::Unknown is the type of what the converter doesn't track; it
// is never an error by itself.
struct T {
  ast::Expr expr;
  ty::Ty ty;
};

struct ParamInfo {
  ty::Ty ty;
  ast::ParamDir dir = ast::ParamDir::In;
  bool operator==(const ParamInfo&) const = default;
};

// The signature of a function of the shader.
struct FnInfo {
  std::string name;
  std::string emit;
  std::vector<ParamInfo> params;
  ty::Ty ret;
};

// A structure, or an interface block that has an instance name.
struct StructInfo {
  struct Field {
    std::string name;
    std::string emit;
    ty::Ty ty;
  };

  std::string name;  // empty when it has none
  std::vector<Field> fields;
  std::uint64_t numbers = 0;  // as State::numbers_in counts them

  void add(Field field);
  // The first field with this source name, or null.
  const Field* member(std::string_view field) const;

 private:
  TextMap<std::size_t> index_;
};

// A function with array or sampler parameters. GLSL can't be given them as the dialect gives them, so the function has
// no place of its own in the output: every call gets a copy in which they are the globals that it passes.
struct Special {
  ast::Function function;              // as it was parsed; without a body while only a prototype is known
  std::vector<std::size_t> positions;  // of the parameters that the copies lose, ascending
  std::size_t copies = 0;              // made so far
};

struct Settings {
  request::StageKind stage = request::StageKind::Vertex;
  bool back_buffer_ms = false;  // the back buffer has several samples per pixel
  bool accept_glsl = false;     // don't refuse what only GLSL has: its vector type words, its built-ins, matrix `*`
};

struct State {
  State(Settings settings, Identifiers identifiers) : settings(settings), names(std::move(identifiers)) {}

  const Settings settings;
  Names names;
  Scopes scopes;
  Helpers helpers;
  diagnostic::Diagnostics diagnostics;  // in the order of discovery

  std::vector<StructInfo> structs;  // Ty::Struct holds an index into it
  TextMap<std::uint32_t> struct_index;
  std::vector<FnInfo> functions;
  TextMap<std::vector<std::uint32_t>> overloads;  // indices into `functions`, in the order of their declaration
  std::map<std::uint32_t, Special> specials;      // by the index into `functions`

  bool has_main = false;
  std::vector<ast::Stmt> pending;      // what `main` must do before anything else
  std::vector<ast::Item> extra_items;  // what must stand before the item that is being converted

  std::optional<ty::Ty> return_ty;     // of the function being converted; absent between functions
  std::vector<ast::VarDecl> fn_temps;  // what must be declared at the start of its body

  std::unordered_map<std::uint32_t, std::string> input_names;  // the stage's inputs: Var::id to printed name
  std::set<std::uint32_t> written;                             // those that the shader writes

  // Refuses something. The conversion goes on, to find all errors, and fails at its end.
  void error(ast::Span at, std::string message);
  // The same as "unsupported construct `{name}`: {reason}".
  void unsupported(ast::Span at, std::string_view name, std::string_view reason);
  // Reports a type word that the dialect doesn't have; `ivec4` is one for uniforms only.
  void check_type(const ast::TypeRef& type, ast::Span at, bool allow_ivec4 = false);

  // Declares a variable in the innermost scope and returns its printed name.
  std::string declare(std::string_view name, ty::Ty ty, VarKind kind, bool constant = false,
                      std::optional<std::int64_t> value = std::nullopt);
  // How many variables there have been so far.
  std::uint32_t declared() const { return next_id_; }

  // The innermost variable with this printed name, or null.
  const Var* find_emitted(std::string_view emitted) const { return scopes.find(names.source_name(emitted)); }

  // Tells that the shader changes a variable, by its source name or its printed one. Only inputs of the stage matter:
  // GLSL can't write them, so they get a copy.
  void note_write(std::string_view name) { note_write(scopes.find(name)); }
  void note_emitted_write(std::string_view emitted) { note_write(find_emitted(emitted)); }

  // The type of what is declared as `type name dims`.
  ty::Ty resolve_type(const ast::TypeRef& type, const ast::Dims& dims = {}) const;
  // The element inside one array for each dimension, the first one outermost.
  ty::Ty array_of(ty::Ty element, const ast::Dims& dims) const;

  // How many numbers a value of the type holds; kMostNumbers stands for that many and more, and for arrays without end.
  static constexpr std::uint64_t kMostNumbers = 65536;
  std::uint64_t numbers_in(const ty::Ty& ty) const;
  std::uint64_t compared_numbers = 0;  // of all arrays and structures that the shader compares

  // The value of an integer expression, where it has one before the shader runs.
  std::optional<std::int64_t> eval_const_int(const ast::Expr& expr) const;
  // Whether a converted or unconverted expression is a constant expression of GLSL.
  bool is_constant_expr(const ast::Expr& expr) const;

 private:
  void note_write(const Var* var);

  std::uint32_t next_id_ = 0;
};

// Why the dialect refuses this type word, or nothing.
std::optional<std::string_view> unsupported_type(bool accept_glsl, std::string_view name, bool allow_ivec4);

// Writes `int3` and its like as GLSL does.
void emit_type_alias(ast::TypeRef& type);

}  // namespace xlat::dialect::convert
