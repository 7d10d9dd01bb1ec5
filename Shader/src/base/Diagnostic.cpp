#include "base/Diagnostic.h"

#include <algorithm>

#include "base/Json.h"
#include "base/Text.h"

namespace xlat::diagnostic {
namespace {

constexpr std::size_t kShownColumns = 160;
constexpr std::size_t kMoreHighlightedLines = 4;

std::string on_one_line(std::string_view text) {
  std::string line = text::sanitize(text);
  std::ranges::replace(line, '\n', ' ');
  return line;
}

bool begins_character(std::string_view text, std::size_t offset) {
  return offset == text.size() || (offset < text.size() && (static_cast<unsigned char>(text[offset]) & 0xC0) != 0x80);
}

std::string label_of(const Diagnostic& diagnostic, std::optional<std::string_view> shader_name) {
  if (diagnostic.generated_source_path) return on_one_line(*diagnostic.generated_source_path);
  if (diagnostic.origin) return on_one_line(*diagnostic.origin);
  if (!shader_name) return diagnostic.stage ? std::string(request::stage_word(*diagnostic.stage)) + " stage" : "shader";
  const std::string name = on_one_line(*shader_name);
  if (!diagnostic.stage) return name;
  return name + (*diagnostic.stage == request::StageKind::Vertex ? ".vert" : ".frag");
}

std::string shown_line(std::string_view line) {
  const std::string_view start = text::first_characters(line, kShownColumns);
  return text::sanitize(start) + (start.size() < line.size() ? "..." : "");
}

// The lines around the span, each with its number, and a marker below a span on one line.
std::string excerpt(const LineIndex& lines, std::string_view source, Span span) {
  const LineIndex::Position start = lines.position(span.start);
  const std::size_t first = start.line - 1;
  const std::size_t last = std::max(first, lines.position(span.end > span.start ? span.end - 1 : span.start).line - 1);
  const std::size_t last_highlighted = std::min(first + kMoreHighlightedLines, last);
  const std::size_t last_shown = std::min(lines.line_count() - 1, last_highlighted + 1);
  const std::size_t width = std::to_string(last_shown + 1).size();
  const std::string gutter = std::string(width, ' ') + " |";

  std::string text = gutter + '\n';
  for (std::size_t i = first > 0 ? first - 1 : 0; i <= last_shown; ++i) {
    const std::string number = std::to_string(i + 1);
    text += std::string(width - number.size(), ' ') + number + " | " + shown_line(lines.line_text(i)) + '\n';
    if (i != last_highlighted) continue;
    if (last_highlighted < last) {
      text += gutter + " ...\n";
    } else if (first == last && start.column <= kShownColumns) {
      const std::string_view line = lines.line_text(i);
      const std::size_t line_end = line.data() + line.size() - source.data();
      const std::size_t end = std::max(span.start, std::min(span.end, line_end));
      const std::size_t marked =
          std::max<std::size_t>(1, text::character_count(source.substr(span.start, end - span.start)));
      text += gutter + ' ' + std::string(start.column - 1, ' ') +
              std::string(std::min(kShownColumns + 1 - start.column, marked), '^') + '\n';
    }
  }
  return text;
}

std::string notes(const Diagnostic& diagnostic, std::optional<std::string_view> shader_name) {
  std::string text;
  const auto add = [&text](std::string_view key, std::string_view value) {
    text += text.empty() ? "   = " : ", ";
    text.append(key).append(value);
  };
  if (diagnostic.stage) add("stage: ", request::stage_word(*diagnostic.stage));
  if (diagnostic.pass) add("pass: ", pass_name(*diagnostic.pass));
  if (shader_name) add("shader: ", on_one_line(*shader_name));
  return text.empty() ? text : text + '\n';
}

}  // namespace

std::string_view pass_name(Pass pass) {
  switch (pass) {
    case Pass::Preprocess:
      return "Preprocess";
    case Pass::Parse:
      return "Parse";
    case Pass::Legalize:
      return "Legalize";
    case Pass::Codegen:
      return "Codegen";
    case Pass::GlslParse:
      return "GlslParse";
    case Pass::Validate:
      return "Validate";
    case Pass::MslWrite:
      return "MslWrite";
    case Pass::Binding:
      return "Binding";
    case Pass::Reflection:
      return "Reflection";
  }
  return "";
}

std::optional<Span> span_between(std::size_t start, std::size_t end) {
  return start <= end ? std::optional<Span>({start, end}) : std::nullopt;
}

Diagnostic Diagnostic::codegen_info(request::StageKind stage, std::size_t length) {
  return {.stage = stage,
          .pass = Pass::Codegen,
          .span = Span{0, length},
          .message = std::string(request::stage_word(stage)) + " stage translated"};
}

Diagnostic Diagnostic::in_origin(std::string name) const {
  Diagnostic result = *this;
  result.origin = std::move(name);
  return result;
}

Diagnostic Diagnostic::in_generated_source(request::StageKind kind) const {
  Diagnostic result = *this;
  result.stage = kind;
  result.generated_source_path = "generated/" + std::string(request::stage_word(kind)) + ".glsl";
  return result;
}

bool Diagnostic::span_is_valid_for(std::string_view text) const {
  return !span ||
         (span->end <= text.size() && begins_character(text, span->start) && begins_character(text, span->end));
}

std::string Diagnostic::render(std::optional<std::string_view> shader_name,
                               std::optional<std::string_view> source) const {
  std::string text = "error: " + text::sanitize(message) + "\n  --> " + label_of(*this, shader_name);
  if (source && span && span_is_valid_for(*source)) {
    const LineIndex lines(*source);
    const LineIndex::Position start = lines.position(span->start);
    text += ':' + std::to_string(start.line) + ':' + std::to_string(start.column) + '\n';
    text += excerpt(lines, *source, *span);
  } else {
    text += '\n';
  }
  return text + notes(*this, shader_name);
}

std::string Diagnostic::to_json() const {
  return json::object({
      {"stage", stage ? json::string(request::stage_name(*stage)) : json::null()},
      {"pass", pass ? json::string(pass_name(*pass)) : json::null()},
      {"span", span ? json::object({{"start", std::to_string(span->start)}, {"end", std::to_string(span->end)}})
                    : json::null()},
      {"message", json::string(message)},
      {"generated_source_path", generated_source_path ? json::string(*generated_source_path) : json::null()},
  });
}

std::string diagnostics_json(const Diagnostics& diagnostics) {
  return json::array(diagnostics, [](const Diagnostic& diagnostic) { return diagnostic.to_json(); });
}

LineIndex::LineIndex(std::string_view text) : text_(text), starts_{0} {
  for (std::size_t at = 0; (at = text.find('\n', at)) != text.npos;) starts_.push_back(++at);
}

LineIndex::Position LineIndex::position(std::size_t offset) const {
  const auto next = std::ranges::upper_bound(starts_, offset);
  const std::size_t line = next - starts_.begin();
  const std::size_t start = starts_[line - 1];
  return {line, text::character_count(text_.substr(start, offset - start)) + 1};
}

std::string_view LineIndex::line_text(std::size_t index) const {
  const std::size_t end = index + 1 < starts_.size() ? starts_[index + 1] - 1 : text_.size();
  std::string_view line = text_.substr(starts_[index], end - starts_[index]);
  if (line.ends_with('\r')) line.remove_suffix(1);
  return line;
}

}  // namespace xlat::diagnostic
