#include "source/Items.h"

#include <algorithm>
#include <utility>

namespace xlat::items {
namespace {

using facts::is_whole_line;
using facts::kNoCloser;
using facts::Segment;
using facts::Tokens;
using lexer::Keyword;
using lexer::Operator;
using lexer::Token;
using lexer::TokenKind;

// How many tokens a declaration may have, or a function before its parameters.
constexpr std::size_t kLookAhead = 2049;
constexpr std::size_t kStructLookAhead = 16;

bool is_word(const Token& token) {
  return token.is(TokenKind::Ident) || token.is(TokenKind::Keyword) || token.is(TokenKind::TypeName);
}
bool is_block_or_end(const Token& token) {
  return token.is(TokenKind::LBrace) || token.is(TokenKind::RBrace) || token.is(TokenKind::Semi);
}

std::optional<ConditionalKind> conditional_kind(std::string_view word) {
  static constexpr std::string_view kWords[] = {"if", "ifdef", "ifndef", "elif", "else", "endif"};
  const auto* found = std::ranges::find(kWords, word);
  if (found == std::end(kWords)) return std::nullopt;
  return static_cast<ConditionalKind>(found - kWords);
}

std::optional<Storage> storage_of(const Token& token) {
  if (!token.is(TokenKind::Keyword)) return std::nullopt;
  switch (token.keyword()) {
    case Keyword::Uniform:
      return Storage::Uniform;
    case Keyword::Attribute:
      return Storage::Attribute;
    case Keyword::Varying:
      return Storage::Varying;
    case Keyword::In:
      return Storage::In;
    case Keyword::Out:
      return Storage::Out;
    default:
      return std::nullopt;
  }
}

// For every `(` and `[` the token at which as many brackets of both kinds have closed as opened since.
std::vector<std::uint32_t> bracket_groups(Tokens tokens) {
  std::vector<std::uint32_t> ends(tokens.size(), kNoCloser);
  std::vector<std::size_t> open;
  for (std::size_t i = 0; i < tokens.size(); ++i) {
    if (tokens[i].is(Operator::LParen) || tokens[i].is(Operator::LBracket)) open.push_back(i);
    if (open.empty() || !(tokens[i].is(Operator::RParen) || tokens[i].is(Operator::RBracket))) continue;
    ends[open.back()] = static_cast<std::uint32_t>(i);
    open.pop_back();
  }
  return ends;
}

// For every token the next one, itself included, at which an item that begins there stops: one that `stops` outside of
// brackets, or one that `stops_always`. Found for all tokens at once, so that the scan takes time in proportion to the
// text.
template <class Stops, class StopsAlways>
std::vector<std::uint32_t> next_stops(Tokens tokens, const std::vector<std::uint32_t>& groups, Stops stops,
                                      StopsAlways stops_always) {
  const auto end = static_cast<std::uint32_t>(tokens.size());
  std::vector<std::uint32_t> next(tokens.size() + 1, end);
  std::uint32_t always = end;
  for (std::uint32_t i = end; i-- > 0;) {
    if (stops_always(i)) always = i;
    if (always == i || stops(tokens[i]))
      next[i] = i;
    else if (tokens[i].is(Operator::LParen) || tokens[i].is(Operator::LBracket))
      next[i] = groups[i] == kNoCloser || always < groups[i] ? always : next[groups[i] + 1];
    else
      next[i] = next[i + 1];
  }
  return next;
}

class Scanner {
 public:
  Scanner(Tokens tokens, std::string_view text, bool has_conditionals)
      : tokens_(tokens), text_(text), has_conditionals_(has_conditionals), closers_(facts::delimiter_table(tokens)) {
    const std::vector<std::uint32_t> groups = bracket_groups(tokens);
    parameter_stops_ = next_stops(
        tokens, groups, [](const Token& token) { return token.is(Operator::LParen) || is_block_or_end(token); },
        [&](std::size_t i) { return is_whole_line(tokens[i]); });
    declaration_stops_ = next_stops(tokens, groups, is_block_or_end, [&](std::size_t i) {
      return is_whole_line(tokens[i]) || (opens_bracket(i) && closers_[i] == kNoCloser);
    });
  }

  Result<std::vector<Item>, ScanError> scan() {
    std::vector<Item> items;
    for (std::size_t i = 0; i < tokens_.size(); i = items.back().end_token) {
      const Token& token = tokens_[i];
      if (token.is(TokenKind::Annotation)) {
        items.push_back(item(Comment{token.text}, i, i + 1));
      } else if (token.is(TokenKind::Directive)) {
        items.push_back(item(Directive{token.text}, i, i + 1));
      } else if (!is_word(token)) {
        items.push_back(item(Stray{}, i, i + 1));
      } else {
        std::optional<Item> found = structure(i);
        if (!found && !failure_) found = function(i);
        if (failure_) return *failure_;
        items.push_back(found ? std::move(*found) : declaration(i));
      }
    }
    return items;
  }

 private:
  bool opens_bracket(std::size_t i) const {
    return tokens_[i].is(Operator::LParen) || tokens_[i].is(Operator::LBracket);
  }

  Item item(ItemKind kind, std::size_t first, std::size_t end) const {
    return {std::move(kind), static_cast<std::uint32_t>(first), static_cast<std::uint32_t>(end), tokens_[first].start,
            tokens_[end - 1].end};
  }

  std::nullopt_t unbalanced(std::size_t at) {
    failure_ = {tokens_[at].start, tokens_[at].end, static_cast<std::uint32_t>(at)};
    return std::nullopt;
  }

  std::optional<Item> structure(std::size_t first) {
    if (!tokens_[first].is(Keyword::Struct)) return std::nullopt;
    const std::size_t limit = std::min(tokens_.size(), first + 1 + kStructLookAhead);
    std::size_t open = first + 1;
    while (open < limit && !tokens_[open].is(TokenKind::LBrace) && !tokens_[open].is(TokenKind::Semi)) ++open;
    if (open == limit || tokens_[open].is(TokenKind::Semi)) return std::nullopt;
    const std::optional<std::size_t> close = body_end(open);
    if (!close) return unbalanced(open);
    const bool has_semicolon = *close + 1 < tokens_.size() && tokens_[*close + 1].is(TokenKind::Semi);
    const Token& name = tokens_[first + 1];
    return item(Struct{name.is(TokenKind::Ident) ? std::optional(name.text) : std::nullopt}, first,
                *close + 1 + has_semicolon);
  }

  std::optional<Item> function(std::size_t first) {
    const std::size_t open = parameter_stops_[first];
    if (open == tokens_.size() || open - first >= kLookAhead || !tokens_[open].is(Operator::LParen))
      return std::nullopt;
    if (open - first < 2 || !tokens_[open - 1].is(TokenKind::Ident)) return std::nullopt;
    const Token& type = tokens_[open - 2];
    if (!type.is(TokenKind::Ident) && !type.is(TokenKind::TypeName) && !type.is(Keyword::Void)) return std::nullopt;
    const std::size_t close = closers_[open];
    if (close == kNoCloser) return unbalanced(open);
    const std::size_t body = close + 1;
    if (body == tokens_.size() || !tokens_[body].is(TokenKind::LBrace)) return std::nullopt;
    const std::optional<std::size_t> end = body_end(body);
    if (!end) return unbalanced(body);

    const Token& name = tokens_[open - 1];
    const std::uint32_t params_start = tokens_[open].end;
    const std::uint32_t params_end = tokens_[close].start;
    FunctionItem function{.return_type = type.text,
                          .name = name.text,
                          .params_text = text_.substr(params_start, params_end - params_start),
                          .params = facts::parameter_facts(tokens_, open, close),
                          .name_index = static_cast<std::uint32_t>(open - 1),
                          .name_start = name.start,
                          .name_end = name.end,
                          .params_start = params_start,
                          .params_end = params_end,
                          .close_paren_end = tokens_[close].end,
                          .start = tokens_[first].start,
                          .body_start = tokens_[body].start,
                          .body_end = tokens_[*end].end};
    return item(Function{std::make_unique<FunctionItem>(std::move(function))}, first, *end + 1);
  }

  Item declaration(std::size_t first) const {
    const std::size_t stop = declaration_stops_[first];
    const std::size_t size = stop - first;
    if (size >= kLookAhead) return item(Declaration{}, first, first + kLookAhead);
    if (stop == tokens_.size() || is_whole_line(tokens_[stop]))
      return item(Declaration{head(first, stop)}, first, stop);
    if (!tokens_[stop].is(TokenKind::Semi)) return item(Declaration{}, first, first + 1);
    return item(Declaration{head(first, stop + 1)}, first, stop + 1);
  }

  // What the declaration's words say, or null when it is no interface variable.
  std::unique_ptr<const DeclarationItem> head(std::size_t at, std::size_t end) const {
    std::vector<Segment> layouts;
    for (; at < end; ++at) {
      if (tokens_[at].is_declaration_modifier()) continue;
      if (!tokens_[at].is(Keyword::Layout) || at + 1 >= end || !tokens_[at + 1].is(Operator::LParen)) break;
      const std::size_t close = closers_[at + 1];
      if (close >= end) break;
      layouts.push_back({at + 2, close});
      at = close;
    }
    const std::optional<Storage> storage = at < end ? storage_of(tokens_[at]) : std::nullopt;
    if (!storage) return nullptr;
    auto result = std::make_unique<DeclarationItem>();
    result->storage = *storage;
    read_layout(layouts, *result);
    do ++at;
    while (at < end && tokens_[at].is_declaration_modifier());
    if (at >= end || !is_word(tokens_[at])) return result;
    result->type_name = tokens_[at].text;
    if (++at >= end || !is_word(tokens_[at])) return result;
    result->name = tokens_[at].text;
    result->name_index = static_cast<std::uint32_t>(at);
    if (++at < end && tokens_[at].is(Operator::LBracket) && closers_[at] < end) result->array = array_suffix(at);
    return result;
  }

  // One layout list counts: the first that has a binding, or else the last.
  void read_layout(const std::vector<Segment>& layouts, DeclarationItem& declaration) const {
    for (const Segment& layout : layouts) {
      declaration.set = facts::layout_field(tokens_, layout.first, layout.end, "set");
      declaration.binding = facts::layout_field(tokens_, layout.first, layout.end, "binding");
      if (declaration.binding) return;
    }
  }

  ArraySuffix array_suffix(std::size_t open) const {
    const std::size_t close = closers_[open];
    ArraySuffix suffix{.text = text_.substr(tokens_[open].start, tokens_[close].end - tokens_[open].start)};
    const Token& size = tokens_[open + 1];
    if (close != open + 2) return suffix;
    if (size.is(TokenKind::Ident)) suffix.size_name = size.text;
    if (size.is(TokenKind::Number)) suffix.size = facts::plain_unsigned(size.text);
    return suffix;
  }

  // The token that closes the body which the `{` at `open` begins.
  std::optional<std::size_t> body_end(std::size_t open) const {
    if (has_conditionals_) return body_end_across_branches(open);
    return closers_[open] == kNoCloser ? std::nullopt : std::optional<std::size_t>(closers_[open]);
  }

  // Every branch of a conditional starts at the same depth; behind it, the depth is that of the first branch.
  std::optional<std::size_t> body_end_across_branches(std::size_t open) const {
    struct Conditional {
      int depth;
      std::optional<int> after_first_branch;
    };
    std::vector<Conditional> conditionals;
    std::optional<int> before_outer_branch;  // of a conditional that began before the body
    int depth = 0;
    for (std::size_t i = open; i < tokens_.size(); ++i) {
      if (tokens_[i].is(TokenKind::LBrace)) ++depth;
      if (tokens_[i].is(TokenKind::RBrace) && --depth == 0 && conditionals.empty()) return i;
      if (!tokens_[i].is(TokenKind::Directive)) continue;
      const std::optional<ConditionalKind> kind = conditional_kind(preprocess::directive_name(tokens_[i].text));
      if (!kind) continue;
      if (*kind == ConditionalKind::Elif || *kind == ConditionalKind::Else) {
        std::optional<int>& kept = conditionals.empty() ? before_outer_branch : conditionals.back().after_first_branch;
        if (!kept) kept = depth;
        depth = conditionals.empty() ? 0 : conditionals.back().depth;
      } else if (*kind != ConditionalKind::Endif) {
        conditionals.push_back({depth, {}});
      } else {
        if (conditionals.empty()) {
          depth = std::exchange(before_outer_branch, std::nullopt).value_or(depth);
        } else {
          depth = conditionals.back().after_first_branch.value_or(depth);
          conditionals.pop_back();
        }
        if (depth == 0 && conditionals.empty() && !before_outer_branch) return i;
      }
    }
    return std::nullopt;
  }

  Tokens tokens_;
  std::string_view text_;
  bool has_conditionals_;
  std::vector<std::uint32_t> closers_;
  std::vector<std::uint32_t> parameter_stops_;    // where a function's parameters may begin
  std::vector<std::uint32_t> declaration_stops_;  // where a declaration ends or breaks off
  std::optional<ScanError> failure_;
};

}  // namespace

Result<std::vector<Item>, ScanError> scan_items(Tokens tokens, std::string_view text, bool has_conditionals) {
  return Scanner(tokens, text, has_conditionals).scan();
}

DirectiveRecord directive_kind(std::string_view text) {
  std::string line(text);
  std::erase(line, '\r');
  preprocess::DirectiveLine read = preprocess::parse_directive(line);
  DirectiveRecord record{std::move(read.name), std::move(read.args), OtherKind{}};
  if (const auto conditional = conditional_kind(record.word)) {
    record.kind = *conditional;
  } else if (record.word == "define") {
    if (auto definition = preprocess::parse_define(record.argument)) record.kind = std::move(*definition);
  } else if (record.word == "include") {
    if (auto path = preprocess::parse_include(record.argument)) record.kind = IncludeKind{std::move(*path)};
  }
  return record;
}

}  // namespace xlat::items
