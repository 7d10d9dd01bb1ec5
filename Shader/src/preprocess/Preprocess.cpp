#include "preprocess/Preprocess.h"

#include <algorithm>
#include <utility>
#include <vector>

#include "preprocess/Condition.h"
#include "preprocess/DirectiveLine.h"
#include "preprocess/Lighting.h"
#include "preprocess/LineReader.h"
#include "preprocess/MacroTable.h"
#include "source/Characters.h"

namespace xlat::preprocess {
namespace {

constexpr std::size_t kOutputLimit = 8'388'608;
// Text may be read without being written: inactive lines of included files, values of macros in conditions.
constexpr std::size_t kReadingLimit = 268'435'456;
constexpr std::size_t kIncludeDepthLimit = 64;
constexpr std::size_t kIncludeLimit = 20'000;
constexpr std::size_t kWarningLimit = 16;

using Failure = std::optional<PreprocessError>;

std::string with_limit(std::string_view what, std::size_t limit, std::string_view unit = "") {
  return std::string(what) + " (limit " + std::to_string(limit) + std::string(unit) + ")";
}

struct CondFrame {
  Place opened;
  bool parent_active = false;
  bool active = false;
  bool taken = false;  // some branch has been active
  bool seen_else = false;
};

// One file being expanded: the stage itself or an include.
struct File {
  std::string_view text;
  const std::string* path;  // null for the stage
  LineReader lines{text};
  std::vector<CondFrame> frames;

  bool active() const { return frames.empty() || frames.back().active; }
};

struct StackEntry {
  std::string path;
  std::string key;
};

std::string canonical_path(std::string_view path) {
  std::string key;
  while (!path.empty()) {
    const std::string_view segment = path.substr(0, path.find('/'));
    path.remove_prefix(std::min(segment.size() + 1, path.size()));
    if (segment.empty() || segment == ".") continue;
    if (!key.empty()) key += '/';
    key += segment;
  }
  return key;
}

std::string chain_text(const std::vector<StackEntry>& stack, const std::string& path) {
  std::vector<std::string_view> items;
  for (const StackEntry& entry : stack) items.push_back(entry.path);
  items.push_back(path);
  if (items.size() >= 9) {
    items[3] = "...";
    items.erase(items.begin() + 4, items.end() - 3);
  }
  std::string text;
  for (std::string_view item : items) text.append(text.empty() ? "" : " -> ").append(item);
  return text;
}

std::string on_one_line(std::string value) {
  std::ranges::replace_if(
      value, [](char c) { return c == '\n' || c == '\r'; }, ' ');
  return value;
}

std::string in_upper_case(std::string name) {
  for (char& c : name)
    if (c >= 'a' && c <= 'z') c -= 'a' - 'A';
  return name;
}

std::optional<std::string> fact_value(std::string_view value) {
  return value.empty() ? std::nullopt : std::optional<std::string>(value);
}

class Engine {
 public:
  Engine(request::StageKind stage, source::IncludeSource& includes, Options options)
      : stage_(stage), includes_(includes), options_(options) {
    macros_.set("HLSL", "1");
    macros_.set("HLSL_SM40", "1");
    if (options.define_glsl) macros_.set("GLSL", "1");
  }

  Result<StageOutput, PreprocessError> run(std::string_view source, std::span<const request::Combo> combos) {
    output_.text.reserve(source.size() + 256);
    for (const request::Combo& combo : combos) define_combo(combo);
    if (Failure failure = expand(source, nullptr)) return std::move(*failure);
    if (suppressed_ > 0)
      output_.diagnostics.push_back(
          {.stage = stage_,
           .pass = diagnostic::Pass::Preprocess,
           .message = std::to_string(suppressed_) + " more conditions that test run-time values are treated as false"});
    return std::move(output_);
  }

 private:
  void define_combo(const request::Combo& combo) {
    const std::string value = on_one_line(combo.value);
    const std::string name = in_upper_case(combo.name);
    macros_.set(combo.name, value);
    macros_.set(name, value);
    write("#define " + name + ' ' + value);
    output_.facts.define(name, fact_value(characters::trim(value)));
  }

  Failure expand(std::string_view text, const std::string* path) {
    File file{text, path};
    while (const std::optional<Line> line = file.lines.next()) {
      if (output_.text.size() > kOutputLimit)
        return fail_at(with_limit("the expanded shader source is too large", kOutputLimit, " bytes"), file,
                       line->place);
      const std::size_t written = output_.text.size();
      if (!line->is_directive)
        code_line(file, line->text);
      else if (Failure failure = directive_line(file, *line))
        return failure;
      if (options_.fault && options_.fault->at < output_.text.size()) return fault_in(file, *line, written);
    }
    if (!file.frames.empty()) return fail_at("unterminated conditional directive", file, file.frames.back().opened);
    return std::nullopt;
  }

  void code_line(const File& file, std::string_view line) {
    if (file.active() && ends_in_backslash(line)) {
      line = characters::trim_end(line);
      line.remove_suffix(1);
    }
    if (file.active() || options_.keep_inactive) emit_code(line);
  }

  Failure directive_line(File& file, Line directive) {
    std::string joined;
    file.lines.join_continuations(directive, joined);
    const std::string_view name = directive_name(directive.text);
    static constexpr std::string_view kConditionals[] = {"if", "ifdef", "ifndef", "elif", "else", "endif"};
    if (std::ranges::find(kConditionals, name) != std::end(kConditionals)) {
      Failure failure = conditional(file, directive, parse_directive(directive.text));
      if (!failure && options_.keep_inactive) emit_code(directive.text);
      return failure;
    }
    if (file.active()) return active_directive(file, directive, parse_directive(directive.text));
    if (options_.keep_inactive && name != "define" && name != "require")
      emit_code(name == "include" ? std::string(directive.text) : parse_directive(directive.text).normalized);
    return std::nullopt;
  }

  Failure active_directive(File& file, const Line& directive, const DirectiveLine& line) {
    if (line.name == "define") return define(file, directive, line);
    if (line.name == "undef") return undefine(file, directive, line);
    if (line.name == "include") return include(file, directive, line);
    if (line.name == "require")
      require(line);
    else
      emit_code(line.normalized);
    return std::nullopt;
  }

  Failure conditional(File& file, const Line& directive, const DirectiveLine& line) {
    if (line.name == "elif") return elif_branch(file, directive, line);
    if (line.name == "else") return else_branch(file, directive, line);
    if (line.name == "endif") {
      if (!line.args.empty()) return fail_at("#endif does not accept trailing tokens", file, directive.place);
      if (!file.frames.empty()) file.frames.pop_back();
      return std::nullopt;
    }
    const bool parent_active = file.active();
    bool holds = false;
    if (parent_active) {
      if (line.name == "if") {
        if (Failure failure = condition(file, directive, line, holds)) return failure;
      } else {
        if (!characters::is_name(line.args))
          return fail_at("conditional expects a single macro name", file, directive.place);
        holds = macros_.has(line.args) == (line.name == "ifdef");
      }
    }
    file.frames.push_back({.opened = directive.place, .parent_active = parent_active, .active = holds, .taken = holds});
    return std::nullopt;
  }

  Failure elif_branch(File& file, const Line& directive, const DirectiveLine& line) {
    if (file.frames.empty()) return fail_at("unmatched #elif directive", file, directive.place);
    CondFrame& frame = file.frames.back();
    if (frame.seen_else) return fail_at("#elif after #else directive", file, directive.place);
    bool holds = false;
    if (frame.parent_active && !frame.taken)
      if (Failure failure = condition(file, directive, line, holds)) return failure;
    frame.active = holds;
    frame.taken |= holds;
    return std::nullopt;
  }

  Failure else_branch(File& file, const Line& directive, const DirectiveLine& line) {
    if (file.frames.empty()) return fail_at("unmatched #else directive", file, directive.place);
    CondFrame& frame = file.frames.back();
    if (frame.seen_else) return fail_at("duplicate #else directive", file, directive.place);
    if (!line.args.empty()) return fail_at("#else does not accept trailing tokens", file, directive.place);
    frame.seen_else = true;
    frame.active = frame.parent_active && !frame.taken;
    frame.taken = true;
    return std::nullopt;
  }

  // A condition on values that only the running shader knows counts as false, with a warning.
  Failure condition(const File& file, const Line& directive, const DirectiveLine& line, bool& holds) {
    const Result<bool, std::string> result = expr::evaluate(line.args, macros_);
    if (reads_too_much()) return fail_at(too_much_read(), file, directive.place);
    if (result) {
      holds = *result;
      return std::nullopt;
    }
    const std::optional<std::string> token = expr::runtime_token(line.args);
    if (!token) {
      if (!output_.unjudged) output_.unjudged = fail_at(result.error(), file, directive.place);
      return std::nullopt;
    }
    if (output_.diagnostics.size() >= kWarningLimit) {
      ++suppressed_;
      return std::nullopt;
    }
    diagnostic::Diagnostic warning{.stage = stage_,
                                   .pass = diagnostic::Pass::Preprocess,
                                   .span = diagnostic::span_between(directive.place.start, directive.place.end),
                                   .message = "#" + line.name + " condition tests run-time values (" + *token +
                                              " cannot appear in a preprocessor expression); it is treated as false"};
    if (file.path) warning.origin = "include " + *file.path;
    output_.diagnostics.push_back(std::move(warning));
    return std::nullopt;
  }

  Failure define(const File& file, const Line& directive, const DirectiveLine& line) {
    const std::optional<Definition> definition = parse_define(line.args);
    if (!definition) return fail_at("#define expects a macro name", file, directive.place);
    macros_.set(definition->name, definition->body.empty() ? "1" : definition->body);
    write(line.normalized);
    if (recording_)
      output_.facts.define(definition->name, definition->function_like ? std::nullopt : fact_value(definition->body));
    return std::nullopt;
  }

  Failure undefine(const File& file, const Line& directive, const DirectiveLine& line) {
    if (!characters::is_name(line.args)) return fail_at("#undef expects a single macro name", file, directive.place);
    macros_.remove(line.args);
    write(line.normalized);
    if (recording_) output_.facts.undefine(line.args);
    return std::nullopt;
  }

  Failure include(const File& file, const Line& directive, const DirectiveLine& line) {
    const auto fail = [&](std::string message) { return fail_at(std::move(message), file, directive.place); };
    const std::optional<std::string> path = parse_include(line.args);
    if (!path) return fail("#include expects a quoted include path");
    if (include::check_include_path(*path)) return fail("#include path is invalid");
    std::string key = canonical_path(*path);
    if (std::ranges::find(stack_, key, &StackEntry::key) != stack_.end())
      return fail("include cycle detected: " + chain_text(stack_, *path));
    if (stack_.size() >= kIncludeDepthLimit)
      return fail(with_limit("include nesting is too deep", kIncludeDepthLimit) + ": " + chain_text(stack_, *path));
    if (++include_count_ > kIncludeLimit) return fail(with_limit("too many include expansions", kIncludeLimit));
    const source::ReadResult text = includes_.read(*path);
    if (!text) return PreprocessError{text.error()};
    included_bytes_ += (*text)->size();
    if (reads_too_much()) return fail(too_much_read());
    stack_.push_back({*path, std::move(key)});
    Failure failure = expand(**text, &*path);
    stack_.pop_back();
    return failure;
  }

  void require(const DirectiveLine& line) {
    if (options_.keep_inactive || line.args != "LightingV1" || !lighting::lighting_enabled(macros_)) return;
    for (const std::string& code : lighting::lighting_block(lighting::light_counts(macros_))) emit_code(code);
  }

  bool reads_too_much() const { return included_bytes_ + macros_.bytes_read() > kReadingLimit; }
  static std::string too_much_read() {
    return with_limit("the expanded shader source is too large", kReadingLimit, " bytes");
  }

  void write(std::string_view line) { output_.text.append(line).push_back('\n'); }

  // Any line but a macro definition ends the list of the macros that the stage starts with.
  void emit_code(std::string_view line) {
    write(line);
    recording_ = false;
  }

  // In the line whose output began at `written`. Code is written as it stands.
  PreprocessError fault_in(const File& file, const Line& line, std::size_t written) const {
    const auto& [at, message] = *options_.fault;
    Place place = line.place;
    if (!line.is_directive && at >= written) {
      place.start = std::min(place.start + at - written, place.end);
      place.end = std::min(place.start + 1, place.end);
    }
    PreprocessError error = fail_at(std::string(message), file, place);
    std::get<SyntaxFailure>(error.kind).pass = diagnostic::Pass::Parse;
    return error;
  }

  PreprocessError fail_at(std::string message, const File& file, const Place& place) const {
    return {SyntaxFailure{.message = std::move(message),
                          .source = std::string(file.text),
                          .path = file.path ? std::optional(*file.path) : std::nullopt,
                          .line = place.line,
                          .start = place.start,
                          .end = place.end,
                          .stage = stage_}};
  }

  request::StageKind stage_;
  source::IncludeSource& includes_;
  Options options_;
  StageOutput output_;
  MacroTable macros_;
  std::vector<StackEntry> stack_;  // the includes being expanded, outermost first
  std::size_t include_count_ = 0;
  std::size_t included_bytes_ = 0;
  std::size_t suppressed_ = 0;
  bool recording_ = true;
};

}  // namespace

Result<StageOutput, PreprocessError> preprocess_stage_with(request::StageKind stage, std::string_view source,
                                                           std::span<const request::Combo> combos,
                                                           source::IncludeSource& includes, Options options) {
  return Engine(stage, includes, options).run(source, combos);
}

}  // namespace xlat::preprocess
