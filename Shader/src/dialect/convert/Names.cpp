#include "dialect/convert/Names.h"

#include <algorithm>
#include <cstdint>
#include <utility>

#include "backend/ReservedWords.h"
#include "dialect/Builtins.h"
#include "source/Characters.h"

namespace xlat::dialect::convert {
namespace {

// The shader-language library lists the names that it refuses. These are kept free besides, for other compilers.
bool is_reserved(std::string_view name) {
  for (const std::string_view word : {"and", "or", "xor", "not", "row_major"})
    if (name == word) return true;
  return language::is_reserved_word(name);
}

// n of a name that begins with "_zv{n}_", where nothing stands for 0; nothing for any other name.
std::optional<std::uint32_t> prefix_number(std::string_view name) {
  constexpr std::string_view kStart = "_zv";
  if (!name.starts_with(kStart)) return std::nullopt;
  name.remove_prefix(kStart.size());

  std::uint32_t number = 0;
  std::size_t digits = 0;
  while (digits < name.size() && characters::is_digit(name[digits])) {
    number = number * 10 + static_cast<std::uint32_t>(name[digits] - '0');
    ++digits;
  }
  // No text is long enough to hold all prefixes up to one of ten digits, so none of those is ever tried.
  const bool tried = digits == 0 || (digits < 10 && name.front() != '0');
  return tried && digits < name.size() && name[digits] == '_' ? std::optional(number) : std::nullopt;
}

std::string free_prefix(const Identifiers& used) {
  std::vector<std::uint32_t> taken;
  for (const std::string& name : used)
    if (const auto number = prefix_number(name)) taken.push_back(*number);
  std::sort(taken.begin(), taken.end());

  std::uint32_t free = 0;
  for (const std::uint32_t number : taken) free += number == free;
  return free == 0 ? "_zv_" : "_zv" + std::to_string(free) + "_";
}

}  // namespace

Identifiers collect_identifiers(std::string_view source, const std::vector<lexer::Token>& tokens) {
  using lexer::TokenKind;
  Identifiers names;
  if (source.find("zv") == source.npos) return names;  // underscores are too common to search for
  for (const lexer::Token& token : tokens)
    if (token.is(TokenKind::Ident) && token.text.find("_zv") != token.text.npos) names.emplace(token.text);
  return names;
}

Names::Names(Identifiers used) : used_(std::move(used)), prefix_(free_prefix(used_)) {}

// A variable called `mix` would hide the function that the dialect's `lerp` becomes, and GLSL refuses a second
// `inverse`.
std::string Names::emit_name(std::string_view name) {
  return is_reserved(name) || builtins::is_glsl_function(name) ? renamed(name) : std::string(name);
}

// GLSL takes `x.length` for the beginning of a call, whatever `x` is.
std::string Names::emit_field(std::string_view name) {
  return is_reserved(name) || name == "length" ? renamed(name) : std::string(name);
}

std::string Names::renamed(std::string_view name) {
  if (const auto known = emitted_.find(name); known != emitted_.end()) return known->second;

  const std::string base = std::string(name) + "_zv";
  std::string candidate = base;
  for (int counter = 1; used_.contains(candidate); ++counter) candidate = base + std::to_string(counter);
  used_.insert(candidate);
  emitted_.emplace(name, candidate);
  renames_.emplace(candidate, name);
  return candidate;
}

std::string_view Names::source_name(std::string_view emitted) const {
  const auto renamed = renames_.find(emitted);
  return renamed == renames_.end() ? emitted : std::string_view(renamed->second);
}

std::string Names::reserve(std::string name) {
  while (used_.contains(name)) name += '_';
  used_.insert(name);
  return name;
}

}  // namespace xlat::dialect::convert
