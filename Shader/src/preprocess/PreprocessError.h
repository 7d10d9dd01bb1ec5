// Why a stage could not be preprocessed.
#pragma once

#include <cstddef>
#include <optional>
#include <string>
#include <variant>

#include "base/Error.h"
#include "documents/Request.h"
#include "source/Include.h"

namespace xlat::preprocess {

struct SyntaxFailure {
  std::string message;
  std::string source;               // the whole text of the file that holds the fault
  std::optional<std::string> path;  // of that file, when it is an include
  std::size_t line = 0;             // from 1
  std::size_t start = 0;            // bytes of `source`
  std::size_t end = 0;
  request::StageKind stage = request::StageKind::Vertex;
  diagnostic::Pass pass = diagnostic::Pass::Preprocess;  // that has found it
};

struct PreprocessError {
  std::variant<SyntaxFailure, include::IncludeError> kind;

  std::string text() const;
  error::ShaderError into_shader_error(std::string shader_name) const;
};

}  // namespace xlat::preprocess
