// A message about a shader: an error that stopped its translation, or a note beside a successful one.
// Fill it by name: Diagnostic{.stage = ..., .pass = ..., .span = span_between(start, end), .message = ...}.
#pragma once

#include <cstddef>
#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "documents/Request.h"

namespace xlat::diagnostic {

// The step of the translation that speaks.
enum class Pass : std::uint8_t {
  Preprocess,
  Parse,
  Legalize,
  Codegen,
  GlslParse,
  Validate,
  MslWrite,
  Binding,
  Reflection
};

std::string_view pass_name(Pass pass);

// Bytes of the text that the message is about; `end` is past the last one.
struct Span {
  std::size_t start = 0;
  std::size_t end = 0;
  bool operator==(const Span&) const = default;
};

// The span, or none when it would end before it starts.
std::optional<Span> span_between(std::size_t start, std::size_t end);

struct Diagnostic {
  std::optional<request::StageKind> stage;
  std::optional<Pass> pass;
  std::optional<Span> span;
  std::string message;
  // Names the text that the span points into, when it is one that the translator wrote.
  std::optional<std::string> generated_source_path;
  // The same for any other text that is not the stage's own, such as "include common.h".
  std::optional<std::string> origin;

  // The note "vertex stage translated" that spans the stage's `length` bytes.
  static Diagnostic codegen_info(request::StageKind stage, std::size_t length);

  Diagnostic in_origin(std::string origin) const;
  Diagnostic in_generated_source(request::StageKind stage) const;

  // Whether the span lies in the text and cuts none of its characters.
  bool span_is_valid_for(std::string_view text) const;

  // Several lines for a person. With `source`, the text that the span points into, they show the place.
  std::string render(std::optional<std::string_view> shader_name, std::optional<std::string_view> source) const;

  std::string to_json() const;

  bool operator==(const Diagnostic&) const = default;
};

using Diagnostics = std::vector<Diagnostic>;

// The document that goes with every program.
std::string diagnostics_json(const Diagnostics& diagnostics);

// Finds lines and columns in a text that must outlive it.
class LineIndex {
 public:
  struct Position {
    std::size_t line;    // from 1
    std::size_t column;  // from 1, in characters
    bool operator==(const Position&) const = default;
  };

  explicit LineIndex(std::string_view text);

  std::size_t line_count() const { return starts_.size(); }
  Position position(std::size_t offset) const;
  // The line with this number, counted from 0, without its line end.
  std::string_view line_text(std::size_t index) const;

 private:
  std::string_view text_;
  std::vector<std::size_t> starts_;
};

}  // namespace xlat::diagnostic
