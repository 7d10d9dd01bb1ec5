// Splits the tokens of a stage into its top-level items without parsing them: enough to read the settings, uniforms
// and annotations of a shader, also in branches that are switched off.
//
// Called by the preparation of a program. Texts in the items are views of the text that was lexed.
#pragma once

#include <cstdint>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <variant>
#include <vector>

#include "base/Result.h"
#include "preprocess/DirectiveLine.h"
#include "source/Facts.h"
#include "source/Lexer.h"

namespace xlat::items {

enum class Storage : std::uint8_t { Uniform, Attribute, Varying, In, Out };

struct ArraySuffix {
  std::string_view text;                      // with its brackets
  std::optional<std::string_view> size_name;  // of `[COUNT]`
  std::optional<std::uint32_t> size;          // of `[4]`
};

// A variable that a stage shares with the outside.
struct DeclarationItem {
  Storage storage = Storage::Uniform;
  std::optional<std::string_view> type_name;
  std::optional<std::string_view> name;
  std::uint32_t name_index = 0;  // of the name's token, when there is one
  std::optional<ArraySuffix> array;
  std::optional<std::uint32_t> set;
  std::optional<std::uint32_t> binding;
};

// All positions are bytes of the stage's text, `name_index` apart.
struct FunctionItem {
  std::string_view return_type;
  std::string_view name;
  std::string_view params_text;
  std::vector<facts::ParameterFact> params;
  std::uint32_t name_index = 0;
  std::uint32_t name_start = 0, name_end = 0;
  std::uint32_t params_start = 0, params_end = 0;
  std::uint32_t close_paren_end = 0;
  std::uint32_t start = 0;
  std::uint32_t body_start = 0, body_end = 0;
};

// Any other declaration has no head, only its range.
struct Declaration {
  std::unique_ptr<const DeclarationItem> head;
};
struct Comment {
  std::string_view text;  // an annotation, from its `//`
};
struct Directive {
  std::string_view text;  // `directive_kind` reads it
};
struct Struct {
  std::optional<std::string_view> name;
};
struct Function {
  std::unique_ptr<const FunctionItem> item;
};
struct Stray {};  // one token that begins nothing known
using ItemKind = std::variant<Declaration, Comment, Directive, Struct, Function, Stray>;

struct Item {
  ItemKind kind;
  std::uint32_t first_token = 0;
  std::uint32_t end_token = 0;
  std::uint32_t span_start = 0;  // bytes of the stage's text
  std::uint32_t span_end = 0;
};

// A bracket that is never closed.
struct ScanError {
  std::uint32_t start = 0;
  std::uint32_t end = 0;
  std::uint32_t token = 0;

  static constexpr std::string_view text() { return "unbalanced shader delimiter"; }
};

// With `has_conditionals` the text still holds all branches of its conditionals, which may open and close blocks
// differently.
Result<std::vector<Item>, ScanError> scan_items(facts::Tokens tokens, std::string_view text, bool has_conditionals);

enum class ConditionalKind : std::uint8_t { If, Ifdef, Ifndef, Elif, Else, Endif };
struct IncludeKind {
  std::string path;
};
struct OtherKind {};
using DirectiveKind = std::variant<OtherKind, IncludeKind, preprocess::Definition, ConditionalKind>;

struct DirectiveRecord {
  std::string word;
  std::string argument;
  DirectiveKind kind;
};

DirectiveRecord directive_kind(std::string_view text);

}  // namespace xlat::items
