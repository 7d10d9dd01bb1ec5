#include "source/Facts.h"

#include <algorithm>
#include <charconv>

namespace xlat::facts {
namespace {

using lexer::Operator;
using lexer::Token;
using lexer::TokenKind;

bool opens(const Token& token) {
  return token.is(Operator::LParen) || token.is(Operator::LBracket) || token.is(TokenKind::LBrace);
}

bool closes(const Token& token) {
  return token.is(Operator::RParen) || token.is(Operator::RBracket) || token.is(TokenKind::RBrace);
}

bool is_parameter_qualifier(const Token& token) {
  static constexpr std::string_view kWords[] = {"in", "out", "inout", "const", "lowp", "mediump", "highp"};
  return std::ranges::find(kWords, token.text) != std::end(kWords);
}

// The first name behind the parameter's type, outside of brackets, as a place in `listed`.
std::size_t name_place(Tokens tokens, std::span<const std::size_t> listed, std::size_t type) {
  int depth = 0;
  for (std::size_t i = type + 1; i < listed.size(); ++i) {
    const Token& token = tokens[listed[i]];
    if (token.is(Operator::LBracket)) ++depth;
    if (token.is(Operator::RBracket)) depth = std::max(0, depth - 1);
    if (token.is(TokenKind::Ident) && depth == 0) return i;
  }
  return listed.size();
}

// Whether the name at `place` is followed by one size in brackets, and by nothing else.
bool has_array_size(Tokens tokens, std::span<const std::size_t> listed, std::size_t place) {
  if (place + 4 != listed.size()) return false;
  const Token& size = tokens[listed[place + 2]];
  return tokens[listed[place + 1]].is(Operator::LBracket) && tokens[listed[place + 3]].is(Operator::RBracket) &&
         (size.is(TokenKind::Number) || size.is(TokenKind::Ident));
}

}  // namespace

bool is_whole_line(const Token& token) { return token.is(TokenKind::Annotation) || token.is(TokenKind::Directive); }

std::vector<std::uint32_t> delimiter_table(Tokens tokens) {
  std::vector<std::uint32_t> table(tokens.size(), kNoCloser);
  std::vector<std::size_t> parentheses, brackets, braces;
  for (std::size_t i = 0; i < tokens.size(); ++i) {
    const Token& token = tokens[i];
    if (!opens(token) && !closes(token)) continue;
    const bool round = token.is(Operator::LParen) || token.is(Operator::RParen);
    std::vector<std::size_t>& open = round ? parentheses : token.is(TokenKind::Op) ? brackets : braces;
    if (opens(token)) {
      open.push_back(i);
    } else if (!open.empty()) {
      table[open.back()] = static_cast<std::uint32_t>(i);
      open.pop_back();
    }
  }
  return table;
}

std::vector<Segment> top_level_segments(Tokens tokens, std::size_t first, std::size_t end) {
  std::vector<Segment> segments;
  int depth = 0;
  std::size_t start = first;
  for (std::size_t i = first; i < end; ++i) {
    if (opens(tokens[i])) ++depth;
    if (closes(tokens[i])) depth = std::max(0, depth - 1);
    if (depth > 0 || !tokens[i].is(TokenKind::Comma)) continue;
    segments.push_back({start, i});
    start = i + 1;
  }
  segments.push_back({start, std::max(start, end)});
  return segments;
}

std::vector<ParameterFact> parameter_facts(Tokens tokens, std::size_t open, std::size_t close) {
  std::vector<ParameterFact> facts;
  std::vector<std::size_t> listed;
  for (const Segment& segment : top_level_segments(tokens, open + 1, close)) {
    listed.clear();
    for (std::size_t i = segment.first; i < segment.end; ++i)
      if (!is_whole_line(tokens[i])) listed.push_back(i);
    const auto type =
        std::ranges::find_if_not(listed, [&](std::size_t i) { return is_parameter_qualifier(tokens[i]); });
    if (type == listed.end()) continue;
    ParameterFact& fact = facts.emplace_back();
    fact.type_name = tokens[*type].text;
    fact.first_token = listed.front();
    fact.end_token = listed.back() + 1;
    fact.span_start = tokens[listed.front()].start;
    fact.span_end = tokens[listed.back()].end;
    const std::size_t place = name_place(tokens, listed, type - listed.begin());
    if (place == listed.size()) continue;
    fact.name = tokens[listed[place]].text;
    if (has_array_size(tokens, listed, place)) fact.array_name = fact.name;
  }
  const bool is_void = facts.size() == 1 && facts[0].type_name == "void" && !facts[0].name &&
                       facts[0].end_token - facts[0].first_token == 1;
  if (is_void) facts.clear();
  return facts;
}

std::optional<std::uint32_t> layout_field(Tokens tokens, std::size_t first, std::size_t end, std::string_view key) {
  for (std::size_t i = first; i + 2 < end; ++i)
    if (tokens[i].is_ident(key) && tokens[i + 1].is(Operator::Assign) && tokens[i + 2].is(TokenKind::Number))
      return plain_unsigned(tokens[i + 2].text);
  return std::nullopt;
}

std::optional<std::uint32_t> plain_unsigned(std::string_view text) {
  std::uint32_t number = 0;
  const auto [end, error] = std::from_chars(text.data(), text.data() + text.size(), number);
  if (error != std::errc{} || end != text.data() + text.size()) return std::nullopt;
  return number;
}

}  // namespace xlat::facts
