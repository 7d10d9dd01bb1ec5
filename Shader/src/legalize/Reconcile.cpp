#include "legalize/Reconcile.h"

#include <algorithm>
#include <string>
#include <unordered_set>
#include <vector>

#include "dialect/Usage.h"
#include "legalize/Collect.h"
#include "legalize/Interface.h"

namespace xlat::legalize::interface {
namespace {

using collect::IfaceDecl;
using collect::StageDecls;
using dialect::ast::Module;
using error::LegalizeError;
using request::StageKind;

// 1 to 4 for a float or a vector of them, the only types that are ever changed; 0 for any other.
std::uint8_t width_of(std::string_view type) {
  constexpr std::string_view kTypes[] = {"float", "vec2", "vec3", "vec4"};
  const auto found = std::ranges::find(kTypes, type);
  return found == std::end(kTypes) ? 0 : static_cast<std::uint8_t>(found - std::begin(kTypes) + 1);
}

void set_type(Module& module, const IfaceDecl& decl, std::string_view type) {
  dialect::ast::TypeRef& ref = module.items[decl.item].as<dialect::ast::Item::Var>()->ty;
  ref.name = type;
  ref.written = nullptr;
}

std::optional<LegalizeError> check_duplicates(StageKind stage, const std::vector<IfaceDecl>& decls) {
  std::unordered_set<std::string_view> seen;
  for (const IfaceDecl& decl : decls)
    if (!seen.insert(decl.interface).second)
      return LegalizeError::cross_stage(stage, decl.span,
                                        "cross-stage varying `" + decl.interface + "` is declared twice in the " +
                                            std::string(request::stage_word(stage)) + " stage");
  return std::nullopt;
}

const IfaceDecl* output_for(const StageDecls& vertex, const IfaceDecl& input) {
  const auto output = std::ranges::find(vertex.outputs, input.interface, &IfaceDecl::interface);
  return output == vertex.outputs.end() ? nullptr : &*output;
}

// Gives both the same type, the wider or the narrower one, whichever the code of both stages can live with.
bool agree_on_type(Module& vertex, Module& fragment, const IfaceDecl& output, const IfaceDecl& input) {
  const std::uint8_t given = width_of(output.type), wanted = width_of(input.type);
  if (given == 0 || wanted == 0) return false;
  const auto writer = dialect::usage::use_facts(vertex, input.interface);
  const auto reader = dialect::usage::use_facts(fragment, input.interface);
  const bool is_array =
      !std::holds_alternative<collect::NoArray>(output.bound) || !std::holds_alternative<collect::NoArray>(input.bound);

  if (wanted < given && !writer.read && writer.components <= wanted && reader.components <= wanted) {
    set_type(vertex, output, input.type);
  } else if ((wanted > given && !reader.read && reader.components <= given) ||
             (wanted < reader.components && reader.components <= given && !is_array)) {
    set_type(fragment, input, output.type);
  } else {
    return false;
  }
  return true;
}

std::string described(const IfaceDecl& decl) {
  const auto count = collect::count_of(decl.bound);
  return decl.type + (count ? '[' + std::to_string(*count) + ']' : " (not an array)");
}

LegalizeError mismatch(const IfaceDecl& input, std::string_view what, const std::string& output,
                       const std::string& wanted) {
  return LegalizeError::cross_stage(StageKind::Fragment, input.span,
                                    "cross-stage varying `" + input.interface + "` " + std::string(what) +
                                        " mismatch: vertex outputs " + output + " but fragment inputs " + wanted);
}

}  // namespace

std::optional<LegalizeError> reconcile(Module& vertex, Module& fragment, std::string_view vertex_source,
                                       std::string_view fragment_source) {
  const auto vertex_decls = collect::collect(vertex, StageKind::Vertex);
  if (!vertex_decls) return vertex_decls.error();
  const auto fragment_decls = collect::collect(fragment, StageKind::Fragment);
  if (!fragment_decls) return fragment_decls.error();
  if (auto failure = vertex_decls->check_interface_bounds(vertex_source)) return failure;
  if (auto failure = fragment_decls->check_interface_bounds(fragment_source)) return failure;
  if (auto failure = check_duplicates(StageKind::Vertex, vertex_decls->outputs)) return failure;
  if (auto failure = check_duplicates(StageKind::Fragment, fragment_decls->inputs)) return failure;

  // Every input has at least one component, so that these can never fit, and comparing them all would take long.
  if (fragment_decls->inputs.size() > kMostComponents) return check_component_budget(fragment_decls->inputs);

  for (const IfaceDecl& input : fragment_decls->inputs) {
    const IfaceDecl* output = output_for(*vertex_decls, input);
    if (output && output->type != input.type && !agree_on_type(vertex, fragment, *output, input))
      return mismatch(input, "type", output->type, input.type);
  }
  for (const IfaceDecl& input : fragment_decls->inputs) {
    const IfaceDecl* output = output_for(*vertex_decls, input);
    if (!output || output->bound == input.bound) continue;
    const auto type_in = [](const Module& module, IfaceDecl decl) {
      decl.type = module.items[decl.item].as<dialect::ast::Item::Var>()->ty.name;
      return described(decl);
    };
    return mismatch(input, "array bound", type_in(vertex, *output), type_in(fragment, input));
  }
  return std::nullopt;
}

}  // namespace xlat::legalize::interface
