// Settles what the two stages of a program disagree about, before either is converted: authors often declare a varying
// wider in one stage than in the other.
#pragma once

#include <optional>
#include <string_view>

#include "dialect/Ast.h"
#include "legalize/LegalizeError.h"

namespace xlat::legalize::interface {

// May change the types of varyings in the parsed modules. The sources are the texts that they were parsed from.
std::optional<error::LegalizeError> reconcile(dialect::ast::Module& vertex, dialect::ast::Module& fragment,
                                              std::string_view vertex_source, std::string_view fragment_source);

}  // namespace xlat::legalize::interface
