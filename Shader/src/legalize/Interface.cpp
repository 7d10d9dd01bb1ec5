#include "legalize/Interface.h"

#include <algorithm>
#include <limits>
#include <string_view>
#include <utility>

#include "dialect/Ty.h"

namespace xlat::legalize::interface {
namespace {

using collect::IfaceDecl;
using collect::StageDecls;
using error::LegalizeError;
using request::StageKind;

constexpr std::uint32_t kHighestLocation = 31;
constexpr std::size_t kLast = std::numeric_limits<std::size_t>::max();

std::uint32_t clamped(std::uint64_t number) {
  return static_cast<std::uint32_t>(std::min<std::uint64_t>(number, std::numeric_limits<std::uint32_t>::max()));
}

std::uint32_t component_count(const IfaceDecl& decl) {
  using Tag = dialect::ty::Ty::Tag;
  const auto type = dialect::ty::builtin_type(decl.type);
  std::uint64_t components = 4;
  if (type && type->is(Tag::Scalar)) components = 1;
  if (type && type->is(Tag::Vector)) components = type->width;
  if (type && type->is(Tag::Matrix)) components = std::uint64_t(type->cols) * type->rows;
  return clamped(components * collect::count_of(decl.bound).value_or(1));
}

std::vector<IfaceDecl> in_source_order(std::vector<IfaceDecl> decls) {
  std::ranges::stable_sort(decls, {}, &IfaceDecl::item);
  return decls;
}

std::string suffix(const IfaceDecl& decl) {
  const auto count = collect::count_of(decl.bound);
  return count ? '[' + std::to_string(*count) + ']' : "";
}

// Hands out locations one after another.
class Locations {
 public:
  // What the host binds, on either end of the program, has an upper limit.
  std::optional<LegalizeError> check(const IfaceDecl& decl, StageKind stage) const {
    const std::uint32_t last = clamped(std::uint64_t(next_) + decl.location_count() - 1);
    if (last <= kHighestLocation) return std::nullopt;
    return LegalizeError::request("interface location " + std::to_string(last) + " of `" + decl.interface +
                                  "` in the " + std::string(request::stage_word(stage)) +
                                  " stage is above the highest location " + std::to_string(kHighestLocation));
  }

  std::uint32_t take(const IfaceDecl& decl) {
    return std::exchange(next_, clamped(std::uint64_t(next_) + decl.location_count()));
  }

 private:
  std::uint32_t next_ = 0;
};

Result<StageInterface, LegalizeError> place_checked(const std::vector<IfaceDecl>& decls, StageKind stage) {
  StageInterface placed;
  Locations locations;
  for (IfaceDecl& decl : in_source_order(decls)) {
    if (auto failure = locations.check(decl, stage)) return *std::move(failure);
    const std::uint32_t location = locations.take(decl);
    placed.push_back({std::move(decl), location});
  }
  return placed;
}

std::string output_name(const std::string& wanted, const StageDecls& vertex) {
  std::string name = wanted;
  if (vertex.names.contains(name)) name = "_we_out_" + wanted;
  for (std::uint32_t n = 1; vertex.names.contains(name); ++n) name = "_we_out_" + wanted + '_' + std::to_string(n);
  return name;
}

// An output for what the fragment stage reads and the vertex stage never declares.
Placed missing_output(const IfaceDecl& input, std::uint32_t location, StageDecls& vertex) {
  Placed output{.decl = input, .location = location, .zero = true};
  output.decl.name = output_name(input.interface, vertex);
  output.decl.item = kLast;
  output.decl.is_output = true;
  vertex.names.insert(output.decl.name);
  return output;
}

// Without the stages that declare it.
VaryingPlan varying_plan(const IfaceDecl& decl, std::uint32_t location) {
  return {.name = decl.interface,
          .type = decl.type,
          .vertex_name = {},
          .count = collect::count_of(decl.bound),
          .location = location};
}

void append(StageInterface& to, StageInterface from) {
  to.insert(to.end(), std::move_iterator(from.begin()), std::move_iterator(from.end()));
}

void sort_by_source(StageInterface& interface) {
  std::ranges::stable_sort(interface, {}, [](const Placed& placed) { return placed.decl.item; });
}

template <class Wanted>
std::vector<InterfacePlan> plans(const StageInterface& interface, Wanted wanted) {
  std::vector<InterfacePlan> result;
  for (const Placed& placed : interface)
    if (wanted(placed)) result.push_back(plan_of(placed));
  return result;
}

}  // namespace

std::string Placed::declaration() const {
  std::string text = "layout(location = " + std::to_string(location) + ") ";
  for (const std::string& word : decl.interpolation) text += word + ' ';
  return text + (decl.is_output ? "out " : "in ") + decl.type + ' ' + decl.name + suffix(decl) + ";\n";
}

std::string Placed::zero_statement() const {
  const std::string zero = decl.type == "float"           ? "0.0"
                           : decl.type.starts_with("vec") ? decl.type + "(0.0)"
                                                          : decl.type + "(0)";
  const auto count = collect::count_of(decl.bound);
  if (!count) return decl.name + " = " + zero + ';';
  std::string text = decl.name + " = " + decl.type + suffix(decl) + '(' + zero;
  for (std::uint32_t i = 1; i < *count; ++i) text += ", " + zero;
  return text + ");";
}

std::optional<LegalizeError> check_component_budget(const std::vector<IfaceDecl>& fragment_inputs) {
  std::uint32_t total = 0;
  const IfaceDecl* crossing = nullptr;
  for (const IfaceDecl& decl : fragment_inputs) {
    total = clamped(std::uint64_t(total) + component_count(decl));
    if (total > kMostComponents && !crossing) crossing = &decl;
  }
  if (!crossing) return std::nullopt;
  return LegalizeError{error::Limit{"the fragment stage declares " + std::to_string(total) +
                                    " components of stage-to-stage varyings, above the limit of " +
                                    std::to_string(kMostComponents) + " (the addition of `" + crossing->interface +
                                    "` crossed it)"}};
}

Result<StageInterface, LegalizeError> assign_standalone(const StageDecls& decls) {
  if (decls.stage == StageKind::Fragment)
    if (auto failure = check_component_budget(in_source_order(decls.inputs))) return *std::move(failure);

  std::vector<IfaceDecl> all = decls.inputs;
  all.insert(all.end(), decls.outputs.begin(), decls.outputs.end());
  StageInterface placed;
  Locations inputs, outputs;
  for (IfaceDecl& decl : in_source_order(std::move(all))) {
    Locations& locations = decl.is_output ? outputs : inputs;
    const bool is_varying = decl.is_output == (decls.stage == StageKind::Vertex);
    if (!is_varying)
      if (auto failure = locations.check(decl, decls.stage)) return *std::move(failure);
    const std::uint32_t location = locations.take(decl);
    placed.push_back({std::move(decl), location});
  }
  return placed;
}

Result<ProgramInterfaces, LegalizeError> assign_program(StageDecls& vertex, const StageDecls& fragment) {
  ProgramInterfaces program;
  auto vertex_inputs = place_checked(vertex.inputs, StageKind::Vertex);
  if (!vertex_inputs) return std::move(vertex_inputs).error();
  const std::vector<IfaceDecl> fragment_inputs = in_source_order(fragment.inputs);
  const std::vector<IfaceDecl> vertex_outputs = in_source_order(vertex.outputs);
  if (auto failure = check_component_budget(fragment_inputs)) return *std::move(failure);

  Locations varyings;
  std::vector<std::optional<std::uint32_t>> matched(vertex_outputs.size());
  StageInterface added;
  for (const IfaceDecl& input : fragment_inputs) {
    const std::uint32_t location = varyings.take(input);
    program.fragment.push_back({input, location});
    VaryingPlan& plan = program.varyings.emplace_back(varying_plan(input, location));
    plan.in_fragment = true;
    const auto output = std::ranges::find(vertex_outputs, input.interface, &IfaceDecl::interface);
    plan.in_vertex = output != vertex_outputs.end();
    if (plan.in_vertex)
      matched[static_cast<std::size_t>(output - vertex_outputs.begin())] = location;
    else
      plan.vertex_name = added.emplace_back(missing_output(input, location, vertex)).decl.name;
  }
  for (std::size_t i = 0; i < vertex_outputs.size(); ++i) {
    const IfaceDecl& output = vertex_outputs[i];
    const std::uint32_t location = matched[i] ? *matched[i] : varyings.take(output);
    program.vertex.push_back({output, location});
    if (!matched[i]) program.varyings.emplace_back(varying_plan(output, location)).in_vertex = true;
  }

  auto fragment_outputs = place_checked(fragment.outputs, StageKind::Fragment);
  if (!fragment_outputs) return std::move(fragment_outputs).error();
  append(program.vertex, *std::move(vertex_inputs));
  append(program.fragment, *std::move(fragment_outputs));
  sort_by_source(program.vertex);
  sort_by_source(program.fragment);
  append(program.vertex, std::move(added));
  return program;
}

InterfacePlan plan_of(const Placed& placed) {
  const IfaceDecl& decl = placed.decl;
  return {decl.interface, decl.name, decl.type, collect::count_of(decl.bound), placed.location};
}

std::vector<InterfacePlan> input_plans(const StageInterface& interface) {
  return plans(interface, [](const Placed& placed) { return !placed.decl.is_output; });
}

std::vector<InterfacePlan> output_plans(const StageInterface& interface) {
  return plans(interface, [](const Placed& placed) { return placed.decl.is_output && !placed.zero; });
}

}  // namespace xlat::legalize::interface
