#include "backend/Hazards.h"

#include <algorithm>
#include <unordered_set>

#include "Names.h"
#include "backend/Directives.h"

namespace xlat::backend {
namespace {

bool undefines_preamble(std::string_view glsl) {
  if (glsl.find("undef") == glsl.npos && glsl.find('\\') == glsl.npos) return false;
  return std::ranges::any_of(directives_of(glsl), [](const Directive& directive) {
    return directive.name == "undef" &&
           (directive.argument.starts_with("gl_VertexID") || directive.argument.starts_with("gl_InstanceID"));
  });
}

}  // namespace

std::optional<std::string> find_hazard(std::string_view glsl) {
  if (undefines_preamble(glsl)) return "'#undef' : names beginning with \"gl_\" cannot be undefined";
  return std::nullopt;
}

}  // namespace xlat::backend
