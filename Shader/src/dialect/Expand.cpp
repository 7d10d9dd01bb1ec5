#include "dialect/Expand.h"

#include <algorithm>
#include <optional>
#include <string_view>
#include <utility>

#include "base/NameFilter.h"
#include "base/TextMap.h"
#include "dialect/HideSets.h"
#include "source/Characters.h"

namespace xlat::dialect::expand {
namespace {

using lexer::Operator;
using lexer::Token;
using lexer::TokenKind;

constexpr std::size_t kTokenLimit = 1'000'000;
// A single token can be megabytes long.
constexpr std::size_t kByteLimit = 32 << 20;
// Tokens looked at for argument lists, and names looked at in hide sets: work that need not produce anything.
constexpr std::size_t kSearchLimit = 50'000'000;
constexpr int kDepthLimit = 64;

struct QueuedToken {
  Token token;
  HideSets::Set hidden = HideSets::kEmpty;
};

// The tokens still to be read: those that were put back, then the rest of a text.
class Queue {
 public:
  explicit Queue(std::span<const Token> text) : text_(text) {}

  std::size_t size() const { return put_back_.size() + text_.size(); }
  bool empty() const { return put_back_.empty() && text_.empty(); }

  const Token& token(std::size_t at) const {
    return at < put_back_.size() ? put_back_[put_back_.size() - 1 - at].token : text_[at - put_back_.size()];
  }

  QueuedToken take() {
    const QueuedToken next = at(0);
    drop(1);
    return next;
  }

  void drop(std::size_t count) {
    const std::size_t ours = std::min(count, put_back_.size());
    put_back_.resize(put_back_.size() - ours);
    text_ = text_.subspan(count - ours);
  }

  // Several tokens are put back from the last to the first.
  void put_back(const Token& token, HideSets::Set hidden) { put_back_.push_back({token, hidden}); }

  // Takes the tokens of the text up to the first one that `stops`; none while some are put back.
  template <class Stops>
  std::span<const Token> take_until(Stops stops) {
    if (!put_back_.empty()) return {};
    const std::span<const Token> taken(text_.begin(), std::ranges::find_if(text_, stops));
    text_ = text_.subspan(taken.size());
    return taken;
  }

  Queue part(std::size_t first, std::size_t end) const {
    Queue result({});
    result.put_back_.reserve(end - first);
    while (end-- > first) result.put_back_.push_back(at(end));
    return result;
  }

 private:
  QueuedToken at(std::size_t at) const {
    return at < put_back_.size() ? put_back_[put_back_.size() - 1 - at] : QueuedToken{text_[at - put_back_.size()]};
  }

  std::vector<QueuedToken> put_back_;  // the next one last
  std::span<const Token> text_;
};

// The hide sets stand beside the tokens, which then leave as they are.
struct Output {
  std::vector<Token> tokens;
  std::vector<HideSets::Set> hidden;

  void push(const QueuedToken& queued) {
    tokens.push_back(queued.token);
    hidden.push_back(queued.hidden);
  }

  void append(std::span<const Token> plain) {
    tokens.insert(tokens.end(), plain.begin(), plain.end());
    hidden.resize(tokens.size(), HideSets::kEmpty);
  }
};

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

// A call whose `(` is the next token; positions count from there.
struct Call {
  std::vector<std::pair<std::size_t, std::size_t>> arguments;  // the first token of each, and the one behind its last
  std::size_t close = 0;
};

class Expander {
 public:
  Result<Expansion, ExpandFailure> run(std::span<const Token> tokens) {
    if (tokens.size() > kTokenLimit) return too_large(tokens[kTokenLimit]);
    queued_ = tokens.size();
    Output output;
    output.tokens.reserve(tokens.size() + tokens.size() / 4);
    output.hidden.reserve(output.tokens.capacity());
    if (Failure failure = expand(Queue(tokens), true, output)) return std::move(*failure);
    return Expansion{std::move(output.tokens), std::move(joined_bodies_)};
  }

 private:
  static ExpandFailure too_large(const Token& at) { return {"macro expansion is too large", at.start, at.end}; }

  bool searched_too_much() const { return searched_ + hide_sets_.work() > kSearchLimit; }

  Failure expand(Queue queue, bool directives, Output& output) {
    while (true) {
      // Most tokens pass as they are, many at a time.
      output.append(
          queue.take_until([&](const Token& token) { return token.is(TokenKind::Directive) || may_be_macro(token); }));
      if (queue.empty()) break;
      const QueuedToken next = queue.take();
      // A line that was written among the arguments of a call is not applied, even when the call has passed it on.
      const bool is_line = directives && next.hidden == HideSets::kEmpty && next.token.is(TokenKind::Directive);
      if (is_line && take_directive(next.token.text)) continue;
      const Macro* macro = macro_of(next);
      if (searched_too_much()) return too_large(next.token);
      if (!macro) {
        output.push(next);
      } else if (macro->function_like) {
        if (Failure failure = expand_call(*macro, next, queue, output)) return failure;
      } else if (is_empty_array_size(*macro, queue, output)) {
        output.push(next);
        output.tokens.back().kind = TokenKind::Number;
        output.tokens.back().text = "1";
      } else if (Failure failure = queue_body(*macro, next, next.token.end, {}, queue)) {
        return failure;
      }
    }
    return std::nullopt;
  }

  bool may_be_macro(const Token& token) const { return token.is(TokenKind::Ident) && names_.may_hold(token.text); }

  // The macro that the token invokes, if any. Stays valid until the next directive.
  const Macro* macro_of(const QueuedToken& queued) {
    if (!may_be_macro(queued.token)) return nullptr;
    const auto found = macros_.find(queued.token.text);
    if (found == macros_.end() || !found->second.defined) return nullptr;
    return hide_sets_.contains(queued.hidden, found->second.name) ? nullptr : &found->second;
  }

  // `float a[EMPTY];` declares one element.
  static bool is_empty_array_size(const Macro& macro, const Queue& queue, const Output& output) {
    return macro.body.empty() && !output.tokens.empty() && output.tokens.back().is(Operator::LBracket) &&
           !queue.empty() && queue.token(0).is(Operator::RBracket);
  }

  // A name without a complete argument list, or with a wrong number of arguments, stays as it is.
  Failure expand_call(const Macro& macro, const QueuedToken& name, Queue& queue, Output& output) {
    const std::optional<Call> call = find_call(macro, queue);
    if (!call) {
      output.push(name);
      return std::nullopt;
    }
    if (depth_ == kDepthLimit)
      return ExpandFailure{"macro invocations nest too deeply", name.token.start, name.token.end};
    std::vector<Output> arguments(call->arguments.size());
    ++depth_;
    for (std::size_t i = 0; i < arguments.size(); ++i) {
      const auto [first, end] = call->arguments[i];
      if (Failure failure = expand(queue.part(first, end), false, arguments[i])) return failure;
    }
    --depth_;
    const std::uint32_t end = std::max(name.token.end, queue.token(call->close).end);
    queue.drop(call->close + 1);
    return queue_body(macro, name, end, arguments, queue);
  }

  std::optional<Call> find_call(const Macro& macro, const Queue& queue) {
    if (queue.empty() || !queue.token(0).is(Operator::LParen)) return std::nullopt;
    Call call;
    int depth = 1;
    std::size_t argument = 1;
    for (std::size_t at = 1; at < queue.size(); ++at) {
      ++searched_;
      if (searched_too_much()) return std::nullopt;
      const Token& token = queue.token(at);
      if (token.is(Operator::LParen)) ++depth;
      if (token.is(Operator::RParen)) --depth;
      if (depth > 0 && !(depth == 1 && token.is(TokenKind::Comma))) continue;
      call.arguments.emplace_back(argument, at);
      argument = at + 1;
      if (depth > 0) {
        if (call.arguments.size() >= macro.parameter_count) return std::nullopt;
        continue;
      }
      call.close = at;
      if (macro.parameter_count == 0 && at == 1) call.arguments.clear();
      return call.arguments.size() == macro.parameter_count ? std::optional(std::move(call)) : std::nullopt;
    }
    return std::nullopt;
  }

  // Puts the macro's body in place of the invocation, which ends at `end`, to be read again.
  Failure queue_body(const Macro& macro, const QueuedToken& name, std::uint32_t end, std::span<const Output> arguments,
                     Queue& queue) {
    const HideSets::Set hidden = hide_sets_.extend(name.hidden, macro.name);
    for (std::size_t i = macro.body.size(); i-- > 0;) {
      const BodyToken& body = macro.body[i];
      const bool is_argument = body.parameter != kNoParameter;
      if (!may_queue(is_argument ? arguments[body.parameter].tokens : std::span(&body.token, 1)))
        return too_large(name.token);
      if (!is_argument) {
        Token token = body.token;
        token.start = name.token.start;
        token.end = end;
        queue.put_back(token, hidden);
        continue;
      }
      const Output& argument = arguments[body.parameter];
      for (std::size_t k = argument.tokens.size(); k-- > 0;) {
        queue.put_back(argument.tokens[k], hide_sets_.merge(argument.hidden[k], hidden));
        if (searched_too_much()) return too_large(name.token);
      }
    }
    return std::nullopt;
  }

  bool may_queue(std::span<const Token> tokens) {
    queued_ += tokens.size();
    for (const Token& token : tokens) queued_bytes_ += token.text.size();
    return queued_ <= kTokenLimit && queued_bytes_ <= kByteLimit;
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
    names_.add(name);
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
  NameFilter names_;  // of `macros_`
  HideSets hide_sets_;
  std::vector<std::unique_ptr<const std::string>> joined_bodies_;
  std::size_t queued_ = 0;        // all tokens that were ever to be read
  std::size_t queued_bytes_ = 0;  // of those that came out of macros
  std::size_t searched_ = 0;      // tokens looked at for argument lists
  int depth_ = 0;                 // calls whose arguments are being expanded
};

}  // namespace

Result<Expansion, ExpandFailure> expand(std::span<const Token> tokens) { return Expander().run(tokens); }

}  // namespace xlat::dialect::expand
