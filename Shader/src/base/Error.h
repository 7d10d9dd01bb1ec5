// The one error value of the translator. Its text is what the host reads as the last error.
#pragma once

#include <exception>
#include <optional>
#include <stdexcept>
#include <string>
#include <string_view>
#include <variant>
#include <vector>

#include "base/Diagnostic.h"
#include "documents/Request.h"
#include "source/Include.h"

namespace xlat::error {

// A diagnostic with the text that its span points into.
struct FailedDiagnostic {
  diagnostic::Diagnostic diagnostic;
  std::optional<std::string> source;

  bool operator==(const FailedDiagnostic&) const = default;
};

// A broken promise inside the translator, never the fault of a shader. It ends the compile of the whole program:
// the plain functions catch it and report it.
class InternalFault : public std::logic_error {
  using std::logic_error::logic_error;
};

// Throws InternalFault with this text unless the promise holds.
inline void expect(bool holds, const char* promise) {
  if (!holds) throw InternalFault(promise);
}

// The request document was refused; the message is whole.
struct Request {
  std::string message;
  bool operator==(const Request&) const = default;
};
using Include = include::IncludeError;
// Diagnostics about the sources of the shader with this name.
struct Failed {
  std::optional<std::string> shader_name;
  std::vector<FailedDiagnostic> diagnostics;
  bool operator==(const Failed&) const = default;
};
struct MissingEntryPoint {
  request::StageKind stage;
  bool operator==(const MissingEntryPoint&) const = default;
};
// The uniform block could not be laid out; the message is whole.
struct Uniform {
  std::string message;
  bool operator==(const Uniform&) const = default;
};
// The resources found no slots; the message is whole.
struct Binding {
  std::string message;
  bool operator==(const Binding&) const = default;
};
// The stage could not be reflected; the message is whole.
struct Reflection {
  std::string message;
  bool operator==(const Reflection&) const = default;
};
struct NonFiniteDefault {
  std::string uniform;
  bool operator==(const NonFiniteDefault&) const = default;
};
struct Internal {
  std::optional<std::string> fault;
  bool operator==(const Internal&) const = default;
};

struct ShaderError {
  using Kind = std::variant<Request, Include, Failed, MissingEntryPoint, Uniform, Binding, Reflection, NonFiniteDefault,
                            Internal>;
  Kind kind;

  // What a caught exception becomes: the text of a standard one, no text for any other.
  static ShaderError from_panic(std::exception_ptr fault);
  static ShaderError source_failure(std::string shader_name, std::vector<FailedDiagnostic> diagnostics);

  // The same error, with the name when it speaks of sources and has none yet.
  ShaderError named(std::string_view shader_name) const;

  std::string text() const;

  bool operator==(const ShaderError&) const = default;
};

}  // namespace xlat::error
