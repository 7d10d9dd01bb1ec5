#include "dialect/Expand.h"

#include <algorithm>
#include <optional>
#include <string_view>
#include <utility>

#include "Characters.h"
#include "TextMap.h"
#include "dialect/HideSets.h"

namespace xlat::dialect::expand {
namespace {

using lexer::Operator;
using lexer::Token;
using lexer::TokenKind;

constexpr std::size_t kTokenLimit = 1'000'000;
// Tokens looked at for argument lists, and names looked at in hide sets: work that need not produce anything.
constexpr std::size_t kSearchLimit = 50'000'000;
constexpr int kDepthLimit = 64;

struct QueuedToken {
  Token token;
  HideSets::Set hidden = HideSets::kEmpty;
};

// Tokens still to be read, the next one last.
using Stack = std::vector<QueuedToken>;
using Failure = std::optional<ExpandFailure>;

constexpr std::uint32_t kNoParameter = 0xFFFF'FFFF;

struct BodyToken {
  Token token;
  std::uint32_t parameter = kNoParameter;
};

struct Macro {
  HideSets::Name name = 0;  // the same for every definition of the name
  bool defined = false;
  bool function_like = false;
  std::size_t parameter_count = 0;
  std::vector<BodyToken> body;
};

// The arguments of a call on top of the stack, each the range of its tokens there.
struct Call {
  std::vector<std::pair<std::size_t, std::size_t>> arguments;
  std::size_t close = 0;  // where the closing parenthesis stands
};

class Expander {
 public:
  Result<Expansion, ExpandFailure> run(std::span<const Token> tokens) {
    if (tokens.size() > kTokenLimit) return too_large(tokens[kTokenLimit]);
    queued_ = tokens.size();
    Stack stack;
    stack.reserve(tokens.size());
    for (std::size_t i = tokens.size(); i-- > 0;) stack.push_back({tokens[i]});
    std::vector<QueuedToken> output;
    output.reserve(tokens.size());
    if (Failure failure = expand(std::move(stack), true, output)) return std::move(*failure);
    Expansion result{.joined_bodies = std::move(joined_bodies_)};
    result.tokens.reserve(output.size());
    for (const QueuedToken& queued : output) result.tokens.push_back(queued.token);
    return result;
  }

 private:
  static ExpandFailure too_large(const Token& at) { return {"macro expansion is too large", at.start, at.end}; }

  bool searched_too_much() const { return searched_ + hide_sets_.work() > kSearchLimit; }

  Failure expand(Stack stack, bool directives, std::vector<QueuedToken>& output) {
    while (!stack.empty()) {
      const QueuedToken next = stack.back();
      stack.pop_back();
      // A line that was written among the arguments of a call is not applied, even when the call has passed it on.
      const bool is_line = directives && next.hidden == HideSets::kEmpty && next.token.is(TokenKind::Directive);
      if (is_line && take_directive(next.token.text)) continue;
      const Macro* macro = macro_of(next);
      if (searched_too_much()) return too_large(next.token);
      if (!macro) {
        output.push_back(next);
      } else if (macro->function_like) {
        if (Failure failure = expand_call(*macro, next, stack, output)) return failure;
      } else if (is_empty_array_size(*macro, stack, output)) {
        output.push_back(next);
        output.back().token.kind = TokenKind::Number;
        output.back().token.text = "1";
      } else if (Failure failure = queue_body(*macro, next, next.token.end, {}, stack)) {
        return failure;
      }
    }
    return std::nullopt;
  }

  // The macro that the token invokes, if any. Stays valid until the next directive.
  const Macro* macro_of(const QueuedToken& queued) {
    if (!queued.token.is(TokenKind::Ident)) return nullptr;
    const auto found = macros_.find(queued.token.text);
    if (found == macros_.end() || !found->second.defined) return nullptr;
    return hide_sets_.contains(queued.hidden, found->second.name) ? nullptr : &found->second;
  }

  // `float a[EMPTY];` declares one element.
  static bool is_empty_array_size(const Macro& macro, const Stack& stack, const std::vector<QueuedToken>& output) {
    return macro.body.empty() && !output.empty() && output.back().token.is(Operator::LBracket) && !stack.empty() &&
           stack.back().token.is(Operator::RBracket);
  }

  // A name without a complete argument list, or with a wrong number of arguments, stays as it is.
  Failure expand_call(const Macro& macro, const QueuedToken& name, Stack& stack, std::vector<QueuedToken>& output) {
    const std::optional<Call> call = find_call(macro, stack);
    if (!call) {
      output.push_back(name);
      return std::nullopt;
    }
    if (depth_ == kDepthLimit)
      return ExpandFailure{"macro invocations nest too deeply", name.token.start, name.token.end};
    std::vector<std::vector<QueuedToken>> arguments;
    ++depth_;
    for (const auto& [first, end] : call->arguments) {
      arguments.emplace_back();
      if (Failure failure = expand(Stack(stack.begin() + first, stack.begin() + end), false, arguments.back()))
        return failure;
    }
    --depth_;
    const std::uint32_t end = std::max(name.token.end, stack[call->close].token.end);
    stack.resize(call->close);
    return queue_body(macro, name, end, arguments, stack);
  }

  std::optional<Call> find_call(const Macro& macro, const Stack& stack) {
    if (stack.empty() || !stack.back().token.is(Operator::LParen)) return std::nullopt;
    Call call;
    int depth = 1;
    std::size_t argument_end = stack.size() - 1;
    for (std::size_t at = argument_end; at-- > 0;) {
      ++searched_;
      if (searched_too_much()) return std::nullopt;
      const Token& token = stack[at].token;
      if (token.is(Operator::LParen)) ++depth;
      if (token.is(Operator::RParen)) --depth;
      if (depth > 0 && !(depth == 1 && token.is(TokenKind::Comma))) continue;
      call.arguments.emplace_back(at + 1, argument_end);
      argument_end = at;
      if (depth > 0) {
        if (call.arguments.size() >= macro.parameter_count) return std::nullopt;
        continue;
      }
      call.close = at;
      if (macro.parameter_count == 0 && call.arguments.size() == 1 && at + 2 == stack.size()) call.arguments.clear();
      return call.arguments.size() == macro.parameter_count ? std::optional(std::move(call)) : std::nullopt;
    }
    return std::nullopt;
  }

  // Puts the macro's body in place of the invocation, which ends at `end`, to be read again.
  Failure queue_body(const Macro& macro, const QueuedToken& name, std::uint32_t end,
                     std::span<const std::vector<QueuedToken>> arguments, Stack& stack) {
    const HideSets::Set hidden = hide_sets_.extend(name.hidden, macro.name);
    for (std::size_t i = macro.body.size(); i-- > 0;) {
      const BodyToken& body = macro.body[i];
      const bool is_argument = body.parameter != kNoParameter;
      queued_ += is_argument ? arguments[body.parameter].size() : 1;
      if (queued_ > kTokenLimit) return too_large(name.token);
      if (!is_argument) {
        stack.push_back({body.token, hidden});
        stack.back().token.start = name.token.start;
        stack.back().token.end = end;
        continue;
      }
      const std::vector<QueuedToken>& argument = arguments[body.parameter];
      for (std::size_t k = argument.size(); k-- > 0;) {
        stack.push_back({argument[k].token, hide_sets_.merge(argument[k].hidden, hidden)});
        if (searched_too_much()) return too_large(name.token);
      }
    }
    return std::nullopt;
  }

  // Whether the line was for the expander and is thereby done.
  bool take_directive(std::string_view line) {
    if (!line.starts_with('#')) return false;
    const std::string_view text = characters::trim_start(line.substr(1));
    const auto arguments_of = [&](std::string_view word) -> std::optional<std::string_view> {
      if (!text.starts_with(word) || text.size() == word.size() || !characters::is_blank(text[word.size()]))
        return std::nullopt;
      return characters::without_leading_blanks(text.substr(word.size()));
    };
    if (const auto definition = arguments_of("define")) return define(*definition);
    if (const auto name = arguments_of("undef")) {
      const std::string_view word = characters::leading_word(*name);
      if (const auto macro = macros_.find(word); macro != macros_.end()) macro->second.defined = false;
      return !word.empty();
    }
    return text.starts_with("version");
  }

  bool define(std::string_view text) {
    const std::string_view name = characters::leading_word(text);
    if (name.empty() || characters::is_digit(name.front())) return false;
    text.remove_prefix(name.size());
    Macro macro{.defined = true, .function_like = text.starts_with('(')};
    TextMap<std::uint32_t> parameters;
    if (macro.function_like) {
      const std::size_t close = text.find(')');
      if (close == text.npos) return false;
      std::string_view list = text.substr(1, close - 1);
      for (bool more = !characters::trim(list).empty(); more;) {
        const std::size_t comma = list.find(',');
        const std::string_view parameter = characters::trim(list.substr(0, comma));
        if (parameter.empty() || characters::leading_word(parameter).size() != parameter.size()) return false;
        parameters.emplace(parameter, static_cast<std::uint32_t>(macro.parameter_count++));
        more = comma != list.npos;
        if (more) list.remove_prefix(comma + 1);
      }
      text.remove_prefix(close + 1);
    }
    for (const Token& token : lexer::lex(on_one_line(text))) {
      if (token.is(TokenKind::Annotation) || token.is(TokenKind::Directive)) continue;
      const auto parameter = token.is(TokenKind::Ident) ? parameters.find(token.text) : parameters.end();
      macro.body.push_back({token, parameter == parameters.end() ? kNoParameter : parameter->second});
    }
    const auto known = macros_.find(name);
    macro.name = static_cast<HideSets::Name>(known == macros_.end() ? macros_.size() : known->second.name);
    macros_.insert_or_assign(std::string(name), std::move(macro));
    return true;
  }

  // The body without its line ends, kept for the tokens that will point into it.
  std::string_view on_one_line(std::string_view body) {
    if (body.find('\n') == body.npos) return body;
    auto joined = std::make_unique<std::string>();
    for (std::size_t at = 0; at < body.size(); ++at) {
      const std::string_view rest = body.substr(at);
      const std::size_t continuation = rest.starts_with("\\\r\n") ? 3 : rest.starts_with("\\\n") ? 2 : 0;
      *joined += continuation ? ' ' : body[at];
      if (continuation) at += continuation - 1;
    }
    joined_bodies_.push_back(std::move(joined));
    return *joined_bodies_.back();
  }

  TextMap<Macro> macros_;
  HideSets hide_sets_;
  std::vector<std::unique_ptr<const std::string>> joined_bodies_;
  std::size_t queued_ = 0;    // all tokens that were ever to be read
  std::size_t searched_ = 0;  // tokens looked at for argument lists
  int depth_ = 0;             // calls whose arguments are being expanded
};

}  // namespace

Result<Expansion, ExpandFailure> expand(std::span<const Token> tokens) { return Expander().run(tokens); }

}  // namespace xlat::dialect::expand
