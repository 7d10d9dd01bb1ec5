#include "dialect/Parse.h"

#include <algorithm>
#include <string_view>

#include "dialect/Parser.h"

namespace xlat::dialect::parse {
namespace {

using namespace ast;
using lexer::Keyword;
using lexer::Operator;
using lexer::Token;
using lexer::TokenKind;

char opening(const Token& token) {
  if (token.is(TokenKind::LBrace)) return '{';
  if (token.is(Operator::LParen)) return '(';
  if (token.is(Operator::LBracket)) return '[';
  return '\0';
}

// The opening bracket that this token closes.
char closing(const Token& token) {
  if (token.is(TokenKind::RBrace)) return '{';
  if (token.is(Operator::RParen)) return '(';
  if (token.is(Operator::RBracket)) return '[';
  return '\0';
}

// For each opening bracket, the index of its closing one.
Result<std::vector<std::uint32_t>, ParseError> match_brackets(std::span<const Token> tokens) {
  std::vector<std::uint32_t> closers(tokens.size());
  std::vector<std::uint32_t> open;
  auto error = [](std::string problem, const Token& at) {
    return ParseError{"unbalanced delimiters: " + problem, at.start, at.end};
  };
  auto quoted = [](const Token& token) { return '`' + std::string(token.text) + '`'; };
  for (std::uint32_t i = 0; i < tokens.size(); ++i) {
    const Token& token = tokens[i];
    if (opening(token)) {
      open.push_back(i);
    } else if (const char opener = closing(token)) {
      if (open.empty()) return error(quoted(token) + " closes nothing", token);
      const Token& top = tokens[open.back()];
      if (opening(top) != opener) return error(quoted(top) + " is not closed before " + quoted(token), top);
      closers[open.back()] = i;
      open.pop_back();
    }
  }
  if (!open.empty()) return error(quoted(tokens[open.back()]) + " is never closed", tokens[open.back()]);
  return closers;
}

// The shader-language library takes no longer name. The converter writes a name many times where the shader has it
// once.
std::optional<ParseError> find_long_name(std::span<const Token> tokens) {
  constexpr std::size_t kLongestName = 1024;
  for (const Token& token : tokens)
    if (token.text.size() > kLongestName && token.is(TokenKind::Ident))
      return ParseError{"a name is longer than " + std::to_string(kLongestName) + " characters", token.start,
                        token.end};
  return std::nullopt;
}

bool is_interface_word(const Qualifier& qualifier) {
  return std::ranges::any_of(std::initializer_list<std::string_view>{"in", "out", "uniform", "varying", "attribute"},
                             [&](std::string_view word) { return qualifier.is_word(word); });
}

bool is_param_word(const Token& token) {
  if (token.is(Keyword::Const) || token.is(Keyword::In) || token.is(Keyword::Out)) return true;
  constexpr std::string_view kWords[] = {"lowp",  "mediump",  "highp",    "precise",
                                         "inout", "restrict", "readonly", "writeonly"};
  return token.is(TokenKind::Ident) && std::ranges::find(kWords, token.text) != std::end(kWords);
}

}  // namespace

Result<Module, ParseError> parse(std::span<const Token> tokens) {
  auto closers = match_brackets(tokens);
  if (!closers) return std::move(closers).error();
  if (auto error = find_long_name(tokens)) return *std::move(error);
  return Parser(tokens, *std::move(closers)).module();
}

Result<Module, ParseError> Parser::module() {
  Module module;
  module.items.reserve(count_ahead(TokenKind::LBrace) + count_ahead(TokenKind::Annotation) +
                       count_ahead(TokenKind::Semi));
  while (!at_end()) {
    if (accept(TokenKind::Semi)) continue;
    const std::size_t first = pos_;
    auto read = item();
    if (!read) {
      if (error_) return *std::move(error_);
      overran_ = false;
      pos_ = first;
      read = Item{Item::Raw{raw_tokens_text()}};
    }
    module.items.push_back(*std::move(read));
  }
  return module;
}

std::optional<Item> Parser::item() {
  const std::size_t first = pos_;
  if (accept(TokenKind::Directive)) return Item::Directive{std::string(tokens_[first].text)};
  if (accept(TokenKind::Annotation)) return Item::Annotation{std::string(tokens_[first].text)};
  if (peek().is(Keyword::Precision)) return precision();

  auto quals = qualifiers(true);
  if (peek().is(Keyword::Struct)) {
    auto def = struct_def(std::move(quals));
    if (!def) return std::nullopt;
    return *std::move(def);
  }
  if (peek().is(TokenKind::Ident) && peek(1).is(TokenKind::LBrace)) {
    auto block = interface_block(std::move(quals), first);
    if (!block) return std::nullopt;
    return *std::move(block);
  }
  auto type = type_ref();
  if (!type || !peek().is(TokenKind::Ident)) return std::nullopt;
  if (peek(1).is(Operator::LParen)) {
    auto read = function(std::move(quals), *std::move(type), first);
    if (!read) return std::nullopt;
    return *std::move(read);
  }
  auto variable = global(std::move(quals), *std::move(type), first);
  if (!variable) return std::nullopt;
  return *std::move(variable);
}

Item Parser::precision() {
  const std::size_t first = pos_;
  while (!at_end() && !peek().is(TokenKind::Semi)) ++pos_;
  Item item{Item::Precision{joined_text(first, pos_)}};
  accept(TokenKind::Semi);
  return item;
}

std::optional<BlockDecl> Parser::interface_block(std::vector<Qualifier> quals, std::size_t first) {
  BlockDecl block;
  block.quals = std::move(quals);
  block.name = peek().text;
  pos_ += 2;
  while (!accept(TokenKind::RBrace)) {
    if (accept(TokenKind::Semi)) continue;
    auto field = field_decl();
    if (!field) return std::nullopt;
    block.fields.push_back(*std::move(field));
  }
  if (peek().is(TokenKind::Ident)) {
    auto instances = declarators(pos_);
    if (!instances) return std::nullopt;
    block.instance = std::move(instances->front());
  }
  accept(TokenKind::Semi);
  block.span = span_from(first);
  return block;
}

std::optional<Function> Parser::function(std::vector<Qualifier> quals, TypeRef&& ret, std::size_t first) {
  Function function;
  function.quals = std::move(quals);
  function.ret = std::move(ret);
  function.name = peek().text;
  function.name_span = {peek().start, peek().end};
  pos_ += 2;
  if (!params(function.params)) return std::nullopt;
  if (!accept(TokenKind::Semi)) {
    function.body = block_body();
    if (!function.body) return std::nullopt;
  }
  function.span = span_from(first);
  return function;
}

// Called after the `(`, and takes the `)`.
bool Parser::params(std::vector<Param>& params) {
  if (peek().is(Keyword::Void) && peek(1).is(Operator::RParen)) ++pos_;
  if (accept(Operator::RParen)) return true;
  params.reserve(count_ahead(TokenKind::Comma) + 1);
  do {
    auto read = param();
    if (!read) return false;
    params.push_back(*std::move(read));
  } while (accept(TokenKind::Comma));
  return accept(Operator::RParen);
}

std::optional<Param> Parser::param() {
  const std::size_t first = pos_;
  Param param;
  while (is_param_word(peek())) param.words.emplace_back(tokens_[pos_++].text);

  const bool is_sampler = peek().is_ident("DECLARE_SAMPLER2D_PARAMETER");
  const bool is_shadow_sampler = peek().is_ident("DECLARE_SAMPLER2D_COMPARE_PARAMETER");
  if ((is_sampler || is_shadow_sampler) && peek(1).is(Operator::LParen)) {
    if (!peek(2).is(TokenKind::Ident) || !peek(3).is(Operator::RParen)) return std::nullopt;
    param.ty = TypeRef::named(is_sampler ? "sampler2D" : "sampler2DShadow");
    param.name = peek(2).text;
    param.from_macro = true;
    pos_ += 4;
  } else {
    auto type = type_ref();
    if (!type) return std::nullopt;
    param.ty = *std::move(type);
    if (peek().is(TokenKind::Ident)) param.name = tokens_[pos_++].text;
    if (!dims(param.dims)) return std::nullopt;
  }
  param.span = span_from(first);
  return param;
}

std::optional<VarDecl> Parser::global(std::vector<Qualifier> quals, TypeRef&& ty, std::size_t first) {
  const bool is_interface = std::ranges::any_of(quals, is_interface_word);
  auto names = declarators(first, is_interface);
  if (!names || !accept(TokenKind::Semi)) return std::nullopt;
  return VarDecl{std::move(quals), std::move(ty), *std::move(names), span_from(first)};
}

Span Parser::span_from(std::size_t first) const {
  const std::uint32_t start = tokens_[first].start;
  return {start, std::max(start, last_end())};
}

std::size_t Parser::count_ahead(TokenKind kind) const {
  std::size_t count = 0;
  for (std::size_t at = pos_; at < tokens_.size() && !closing(tokens_[at]); ++at) {
    count += tokens_[at].is(kind);
    if (opening(tokens_[at])) at = closers_[at];
  }
  return count;
}

std::string Parser::raw_tokens_text() {
  const std::size_t first = pos_;
  int open = 0;
  while (!at_end()) {
    const Token& token = tokens_[pos_++];
    if (opening(token)) ++open;
    if (closing(token)) --open;
    if (token.is(TokenKind::RBrace) && open < 1) break;
    if (token.is(TokenKind::Semi) && open <= 0) break;
  }
  return joined_text(first, pos_);
}

std::string Parser::joined_text(std::size_t first, std::size_t end) const {
  std::string text;
  for (std::size_t i = first; i < end; ++i) append_raw(text, tokens_[i], true);
  return text;
}

void append_raw(std::string& text, const Token& token, bool spaced) {
  const bool is_directive = token.is(TokenKind::Directive);
  if (!text.empty() && text.back() != '\n') {
    if (is_directive) {
      text += '\n';
    } else if (spaced) {
      text += ' ';
    }
  }
  text += token.text;
  if (is_directive || token.is(TokenKind::Annotation)) text += '\n';
}

}  // namespace xlat::dialect::parse
