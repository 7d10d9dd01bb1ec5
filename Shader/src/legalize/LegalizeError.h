// Why a program could not be made legal. Every step of legalization returns one of these, and the first ends it.
#pragma once

#include <string>
#include <string_view>
#include <variant>

#include "base/Diagnostic.h"
#include "base/Error.h"
#include "dialect/Ast.h"
#include "documents/Request.h"
#include "legalize/Uniforms.h"

// Inside xlat::legalize, the translator's own `error` namespace is `xlat::error`.
namespace xlat::legalize::error {

// Spans point into the stage's prepared text.
struct StageLocal {
  diagnostic::Diagnostic diagnostic;
  bool operator==(const StageLocal&) const = default;
};
struct CrossStage {
  diagnostic::Diagnostic diagnostic;
  bool operator==(const CrossStage&) const = default;
};
struct Request {
  std::string message;
  bool operator==(const Request&) const = default;
};
// Too much goes from stage to stage. The pipeline has another way to prepare a program that fails like this.
struct Limit {
  std::string message;
  bool operator==(const Limit&) const = default;
};
using Uniform = uniforms::UniformError;
// What the parser or the converter said, usually all that is wrong with the stage.
struct Diagnostics {
  diagnostic::Diagnostics list;
  bool operator==(const Diagnostics&) const = default;
};

struct LegalizeError {
  using Kind = std::variant<StageLocal, CrossStage, Request, Limit, Uniform, Diagnostics>;
  Kind kind;

  static LegalizeError stage_local(request::StageKind stage, dialect::ast::Span span, std::string message);
  static LegalizeError cross_stage(request::StageKind stage, dialect::ast::Span span, std::string message);
  static LegalizeError request(std::string message) { return {Request{std::move(message)}}; }

  std::string message() const;
  // Those that it carries; a plain message has none.
  diagnostic::Diagnostics diagnostics() const;

  // For a caller without the texts that the diagnostics point into.
  xlat::error::ShaderError into_shader_error() &&;

  bool operator==(const LegalizeError&) const = default;
};

}  // namespace xlat::legalize::error
