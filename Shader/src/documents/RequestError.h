// Why a request document was refused: by its form, by a rule between its fields, or by an annotation of its shader.
#pragma once

#include <string>
#include <string_view>

#include "base/Error.h"

namespace xlat::request {

struct RequestError {
  std::string message;

  static RequestError not_utf8(std::size_t valid_prefix);
  static RequestError malformed(std::string_view reason);  // as a document
  static RequestError invalid(std::string_view reason);    // a document that asks for something impossible

  static RequestError empty_combo_name();
  static RequestError invalid_combo_name(std::string_view name);
  static RequestError slot_out_of_range(unsigned slot);

  std::string text() const;
  error::ShaderError into_shader_error() const { return {error::Request{text()}}; }

  bool operator==(const RequestError&) const = default;
};

}  // namespace xlat::request
