#include "point_geometry/PointGeometry.h"

#include <algorithm>
#include <optional>
#include <span>
#include <unordered_set>
#include <utility>
#include <vector>

#include "base/TextMap.h"
#include "dialect/Expand.h"
#include "dialect/Parse.h"
#include "dialect/Print.h"
#include "dialect/Stage.h"
#include "point_geometry/Bound.h"
#include "point_geometry/Interface.h"
#include "point_geometry/Rename.h"
#include "source/Lexer.h"

namespace xlat::point_geometry {
namespace {

using namespace dialect::ast;
using Failure = std::optional<LoweringError>;

// Names that neither stage uses.
class NewNames {
 public:
  NewNames(std::string_view vertex, std::string_view geometry) {
    for (const std::string_view text : {vertex, geometry})
      for (const lexer::Token& token : lexer::lex(text))
        if (token.is(lexer::TokenKind::Ident) || token.is(lexer::TokenKind::Keyword) ||
            token.is(lexer::TokenKind::TypeName))
          used_.emplace(token.text);
  }

  // Whether it was free.
  bool reserve(std::string_view name) { return used_.emplace(name).second; }

  std::string fresh(std::string_view base) {
    const std::string name = "zv_geometry_" + std::string(base);
    if (reserve(name)) return name;
    for (int i = 1;; ++i)
      if (std::string numbered = name + '_' + std::to_string(i); reserve(numbered)) return numbered;
  }

 private:
  std::unordered_set<std::string, TextHash, std::equal_to<>> used_;
};

Result<Module, LoweringError> parse_vertex(std::string_view text) {
  auto stage = dialect::parse_stage(request::StageKind::Vertex, text);
  if (!stage) return LoweringError{"point geometry syntax: " + stage.error().front().message};
  return std::move(stage->module);
}

bool has_one_entry(const Module& module) {
  int entries = 0;
  for (const Item& item : module.items) {
    const auto* function = item.as<Item::Function>();
    if (!function || function->name != "main" || !function->body) continue;
    if (function->ret.name != "void" || !function->params.empty()) return false;
    ++entries;
  }
  return entries == 1;
}

// The declarations with one of these words become ordinary globals.
void make_ordinary(Module& module, std::initializer_list<std::string_view> words) {
  for (Item& item : module.items) {
    auto* decl = item.as<Item::Var>();
    if (decl && std::ranges::any_of(words, [&](std::string_view word) { return decl->has_word(word); }))
      decl->quals.clear();
  }
}

// A type with all its array sizes, as text.
std::string full_type(const VarDecl& decl, const Declarator& declarator) {
  std::string text;
  dialect::print::write_type(text, decl.ty);
  Declarator sizes;
  sizes.dims = declarator.dims;
  std::vector<Declarator> list;
  list.push_back(std::move(sizes));
  dialect::print::write_declarators(text, list);
  return text;
}

TextMap<std::string> uniforms_of(const Module& module) {
  TextMap<std::string> types;
  for (const Item& item : module.items)
    if (const auto* decl = item.as<Item::Var>(); decl && decl->has_word("uniform"))
      for (const Declarator& each : decl->declarators) types.emplace(each.name, full_type(*decl, each));
  return types;
}

// A uniform that both stages declare stands in the combined text once.
Failure drop_shared_uniforms(Module& geometry, const TextMap<std::string>& vertex_uniforms) {
  for (Item& item : geometry.items) {
    auto* decl = item.as<Item::Var>();
    if (!decl || !decl->has_word("uniform")) continue;
    for (const Declarator& each : decl->declarators) {
      const auto shared = vertex_uniforms.find(each.name);
      if (shared != vertex_uniforms.end() && shared->second != full_type(*decl, each))
        return LoweringError{"conflicting geometry uniform `" + each.name + '`'};
    }
    std::erase_if(decl->declarators, [&](const Declarator& each) { return vertex_uniforms.contains(each.name); });
  }
  std::erase_if(geometry.items, [](const Item& item) {
    const auto* decl = item.as<Item::Var>();
    return decl && decl->declarators.empty();
  });
  return std::nullopt;
}

// The geometry stage, without the bound that was written before its entry point.
Result<Module, LoweringError> read_geometry(std::string_view text, std::uint32_t max_vertices) {
  const std::vector<lexer::Token> tokens = lexer::lex(text);
  auto expansion = dialect::expand::expand(tokens);
  if (!expansion) return LoweringError{"point geometry macros: " + expansion.error().message};
  const auto bound = take_bound(expansion->tokens);
  if (!bound) return bound.error();
  auto module = dialect::parse::parse(expansion->tokens);
  if (!module) return LoweringError{"point geometry syntax: " + module.error().message};

  const auto count = *bound ? constant_value(**bound, *module) : std::nullopt;
  if (!count) return LoweringError{"point geometry requires a constant maxvertexcount on main"};
  if (*count != std::int64_t(max_vertices))
    return LoweringError{"point geometry declares " + std::to_string(*count) + " output vertices, caller requested " +
                         std::to_string(max_vertices)};
  return *std::move(module);
}

Failure check_inputs(const std::vector<Field>& inputs, const std::vector<Field>& vertex_outputs) {
  TextMap<std::string_view> types;
  for (const Field& output : vertex_outputs) types.emplace(output.name, output.type);
  for (const Field& input : inputs) {
    const auto output = types.find(input.name);
    if (output == types.end())
      return LoweringError{"geometry input `" + input.name + "` is not produced by the vertex stage"};
    if (output->second != input.type)
      return LoweringError{"geometry input `" + input.name + "` has a different type from the vertex output"};
  }
  return std::nullopt;
}

Failure check_position(const std::vector<Field>& outputs) {
  const auto position = std::ranges::find_if(outputs, &Field::is_position);
  if (position == outputs.end() || position->type != "vec4")
    return LoweringError{"point geometry must declare an output vec4 gl_Position"};
  return std::nullopt;
}

// What the combined text calls its own parts.
struct Parts {
  explicit Parts(NewNames& names)
      : input_record(names.fresh("Input")),
        output_record(names.fresh("Output")),
        input(names.fresh("input")),
        selected(names.fresh("selected")),
        wanted(names.fresh("wanted")),
        count(names.fresh("count")),
        found(names.fresh("found")),
        append(names.fresh("append")),
        vertex(names.fresh("vertex")),
        entry(names.fresh("entry")) {}

  std::string input_record, output_record, input, selected, wanted, count, found, append, vertex, entry;
};

Renaming vertex_renaming(const std::vector<Field>& outputs, const Parts& parts, NewNames& names) {
  Renaming renaming;
  for (const Field& output : outputs) renaming.names.emplace(output.name, names.fresh("vs_" + output.name));
  renaming.names.emplace("main", parts.vertex);
  return renaming;
}

// Uniforms keep their names, which the host knows. Everything else could be declared in the vertex stage as well.
Result<Renaming, LoweringError> geometry_renaming(const Module& geometry, const Parts& parts, NewNames& names) {
  Renaming renaming;
  renaming.append = parts.append;
  renaming.types.emplace("PS_INPUT", parts.output_record);
  renaming.names = {{"main", parts.entry}, {"IN", parts.input}};
  const auto rename = [&](TextMap<std::string>& map, const std::string& name) {
    if (!map.contains(name)) map.emplace(name, names.fresh("gs_" + name));
  };
  for (const Item& item : geometry.items) {
    if (const auto* def = item.as<Item::Struct>()) {
      if (def->name == "PS_INPUT") return LoweringError{"PS_INPUT is the implicit geometry output record"};
      if (def->name) rename(renaming.types, *def->name);
      for (const Declarator& each : def->declarators) rename(renaming.names, each.name);
    } else if (const auto* decl = item.as<Item::Var>(); decl && !decl->has_word("uniform")) {
      for (const Declarator& each : decl->declarators) rename(renaming.names, each.name);
    } else if (const auto* function = item.as<Item::Function>()) {
      rename(renaming.names, function->name);
    }
  }
  return renaming;
}

std::string declarations(const Parts& p, const std::vector<Field>& vertex_outputs, const std::vector<Field>& outputs,
                         const request::PointGeometry& request) {
  std::string text = structure(p.input_record, vertex_outputs) + structure(p.output_record, outputs);
  text += p.input_record + ' ' + p.input + "[1];\n";
  text += p.output_record + ' ' + p.selected + ";\n";
  text += "int " + p.wanted + ";\nint " + p.count + ";\nbool " + p.found + ";\n";
  text += "attribute vec4 " + request.output_index_attribute + ";\n";
  for (const Field& output : outputs)
    if (!output.is_position()) text += "varying " + output.type + ' ' + output.name + ";\n";
  return text;
}

// Keeps the wanted record, and until that comes the latest one.
std::string append_function(const Parts& p, std::uint32_t max_vertices) {
  const std::string limit = std::to_string(max_vertices);
  return "void " + p.append + '(' + p.output_record + " value) {\n" +                                    //
         "if (" + p.count + " < " + limit + " && !" + p.found + ") { " + p.selected + " = value; }\n" +  //
         "if (" + p.count + " == " + p.wanted + ") { " + p.found + " = true; }\n" + p.count + "++;\n}\n";
}

std::string entry_point(const Parts& p, const std::vector<Field>& vertex_outputs, const Renaming& vertex_names,
                        const std::vector<Field>& outputs, const request::PointGeometry& request) {
  std::string text = "void main() {\n" + p.vertex + "();\n";
  for (const Field& output : vertex_outputs)
    text += p.input + "[0]." + std::string(output.member()) + " = " + vertex_names.names.at(output.name) + ";\n";
  text += p.wanted + " = clamp(int(" + request.output_index_attribute + ".x), 0, " +
          std::to_string(request.max_vertices - 1) + ");\n" + p.count + " = 0;\n" + p.found + " = false;\n";
  const auto selected = [&](const Field& output) { return p.selected + '.' + std::string(output.member()); };
  for (const Field& output : outputs) text += selected(output) + " = " + output.initial_value() + ";\n";
  text += p.entry + "();\n";
  for (const Field& output : outputs) text += output.name + " = " + selected(output) + ";\n";
  return text + "}\n";
}

}  // namespace

Result<std::string, LoweringError> lower(std::string_view vertex_text, std::string_view geometry_text,
                                         const request::PointGeometry& request) {
  auto vertex = parse_vertex(vertex_text);
  if (!vertex) return std::move(vertex.error());
  auto geometry = read_geometry(geometry_text, request.max_vertices);
  if (!geometry) return std::move(geometry.error());
  auto vertex_outputs = interface_of(*vertex, {"varying", "out"});
  if (!vertex_outputs) return std::move(vertex_outputs.error());
  const bool declares_position = std::ranges::any_of(*vertex_outputs, &Field::is_position);
  if (!declares_position) vertex_outputs->push_back({"gl_Position", "vec4"});
  const auto inputs = interface_of(*geometry, {"in"});
  if (!inputs) return inputs.error();
  if (auto failure = check_inputs(*inputs, *vertex_outputs)) return *std::move(failure);
  const auto outputs = interface_of(*geometry, {"out"});
  if (!outputs) return outputs.error();
  if (auto failure = check_position(*outputs)) return *std::move(failure);

  NewNames names(vertex_text, geometry_text);
  if (!names.reserve(request.output_index_attribute))
    return LoweringError{"point geometry output-index attribute collides with an author identifier"};
  const Parts parts(names);
  const Renaming vertex_names = vertex_renaming(*vertex_outputs, parts, names);
  const auto geometry_names = geometry_renaming(*geometry, parts, names);
  if (!geometry_names) return geometry_names.error();
  if (!has_one_entry(*vertex)) return LoweringError{"point vertex stage needs exactly one void main() entry"};
  if (!has_one_entry(*geometry)) return LoweringError{"point geometry stage needs exactly one void main() entry"};

  make_ordinary(*vertex, {"varying", "out"});
  std::erase_if(geometry->items, [](const Item& item) {
    const auto* decl = item.as<Item::Var>();
    return decl && decl->has_word("in");
  });
  make_ordinary(*geometry, {"out"});
  if (auto reason = rename(*vertex, vertex_names)) return LoweringError{*std::move(reason)};
  if (auto reason = rename(*geometry, *geometry_names)) return LoweringError{*std::move(reason)};
  if (auto failure = drop_shared_uniforms(*geometry, uniforms_of(*vertex))) return *std::move(failure);

  std::string text = declarations(parts, *vertex_outputs, *outputs, request);
  if (!declares_position) text += "vec4 " + vertex_names.names.at("gl_Position") + ";\n";
  text += append_function(parts, request.max_vertices);
  text += dialect::print::module_to_string(*vertex);
  text += dialect::print::module_to_string(*geometry);
  return text + entry_point(parts, *vertex_outputs, vertex_names, *outputs, request);
}

}  // namespace xlat::point_geometry
