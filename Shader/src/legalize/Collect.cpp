#include "legalize/Collect.h"

#include <algorithm>
#include <array>
#include <charconv>
#include <iterator>
#include <limits>

#include "base/Names.h"
#include "dialect/Print.h"
#include "dialect/Ty.h"
#include "dialect/convert/Statements.h"
#include "source/Characters.h"

namespace xlat::legalize::collect {
namespace {

using namespace dialect::ast;  // this file speaks of little else
using error::LegalizeError;
using request::StageKind;

constexpr std::string_view kInputCopy = "_we_in_";  // the converter's prefix for an input that the shader writes to

constexpr std::array<std::string_view, 4> kCombinedTypes = {"sampler2D", "sampler3D", "sampler2DShadow", "sampler2DMS"};

bool is_qualified(const VarDecl& decl) {
  for (const std::string_view word : {"in", "out", "uniform", "varying", "attribute"})
    if (decl.has_word(word)) return true;
  return false;
}

bool is_sampler(std::string_view type) {
  if (type.starts_with('i') || type.starts_with('u')) type.remove_prefix(1);
  if (!type.starts_with("sampler")) return false;
  type.remove_prefix(std::string_view("sampler").size());
  return type.empty() || (type.front() >= 'A' && type.front() <= 'Z') || (type.front() >= '0' && type.front() <= '9');
}

// GLSL has these without a declaration, and most of them cannot be declared again.
bool is_builtin(std::string_view name) {
  static constexpr std::string_view kNames[] = {
      "gl_Position",   "gl_SampleID",    "gl_PointSize",   "gl_FragCoord",    "gl_FragDepth",    "gl_BaseVertex",
      "gl_PointCoord", "gl_VertexIndex", "gl_FrontFacing", "gl_BaseInstance", "gl_InstanceIndex"};
  return std::ranges::find(kNames, name) != std::end(kNames);
}

bool is_integer(std::string_view type) {
  using dialect::ty::ScalarKind;
  const auto ty = dialect::ty::builtin_type(type);
  return ty && (ty->is(dialect::ty::Ty::Tag::Scalar) || ty->is(dialect::ty::Ty::Tag::Vector)) &&
         (ty->kind == ScalarKind::Int || ty->kind == ScalarKind::Uint);
}

std::vector<std::string> interpolation(const VarDecl& decl, bool is_varying) {
  std::vector<std::string> words;
  for (const Qualifier& qualifier : decl.quals)
    for (const std::string_view word : {"noperspective", "smooth", "flat"})
      if (qualifier.is_word(word)) words.emplace_back(word);
  // An integer cannot be blended over a triangle. Authors leave that unsaid, GLSL wants it said.
  if (is_varying && is_integer(decl.ty.name)) words = {"flat"};
  return words;
}

std::optional<std::uint32_t> layout_value(const VarDecl& decl, std::string_view key) {
  for (const Qualifier& qualifier : decl.quals)
    if (auto* layout = std::get_if<Qualifier::Layout>(&qualifier.kind))
      if (const auto value = layout_number(layout->text, key)) return value;
  return std::nullopt;
}

void add_names(StageDecls& decls, const Item& item) {
  const auto add_all = [&](const std::vector<Declarator>& declarators) {
    for (const Declarator& declarator : declarators) decls.names.insert(declarator.name);
  };
  std::visit(Overloaded{
                 [&](const Function& function) { decls.names.insert(function.name); },
                 [&](const StructDef& def) {
                   if (def.name) decls.names.insert(*def.name);
                   add_all(def.declarators);
                 },
                 [&](const BlockDecl& block) {
                   decls.names.insert(block.name);
                   if (block.instance) decls.names.insert(block.instance->name);
                 },
                 [&](const VarDecl& decl) { add_all(decl.declarators); },
                 [](const auto&) {},
             },
             item.kind);
}

// Whether something generated takes the declaration's place.
Result<bool, LegalizeError> add_uniform(StageDecls& decls, const VarDecl& decl) {
  const std::string& name = decl.declarators.front().name;
  const std::string& type = decl.ty.name;
  if (!is_sampler(type)) {
    decls.uniforms.push_back({name, type, bound_of(decl)});
    if (const auto binding = layout_value(decl, "binding")) decls.requested_bindings.emplace_back(*binding, name);
    return true;
  }
  const auto combined = std::ranges::find(kCombinedTypes, type);
  if (combined == kCombinedTypes.end()) {
    decls.kept.push_back({name, layout_value(decl, "binding"), layout_value(decl, "set").value_or(0)});
    return false;
  }
  if (std::holds_alternative<names::LeadingZero>(names::classify_slot_name(name)))
    return LegalizeError::stage_local(decls.stage, decl.span,
                                      "texture `" + name +
                                          "` has a non-canonical slot suffix: write `g_TextureN` with N in plain "
                                          "decimal digits, without leading zeros");
  decls.textures.push_back({name, decl.span, static_cast<TextureKind>(combined - kCombinedTypes.begin())});
  return true;
}

void add_interface(StageDecls& decls, const VarDecl& decl, std::size_t item) {
  const std::string& name = decl.declarators.front().name;
  if (is_builtin(name)) return;
  const bool is_vertex = decls.stage == StageKind::Vertex;
  const bool is_output = is_vertex ? !(decl.has_word("attribute") || decl.has_word("in")) : decl.has_word("out");
  const bool is_copied = !is_output && name.starts_with(kInputCopy);
  (is_output ? decls.outputs : decls.inputs)
      .push_back({.name = name,
                  .interface = is_copied ? name.substr(kInputCopy.size()) : name,
                  .type = decl.ty.name,
                  .interpolation = interpolation(decl, is_output == is_vertex),
                  .bound = bound_of(decl),
                  .span = decl.span,
                  .item = item,
                  .is_output = is_output});
}

std::string printed(const std::optional<Expr>& dimension) {
  std::string text;
  if (dimension) dialect::print::write_expr(text, *dimension, 0);
  return text;
}

std::optional<std::uint32_t> number_of(std::string_view digits) {
  std::uint32_t value = 0;
  const char* end = digits.data() + digits.size();
  const auto [after, failure] = std::from_chars(digits.data(), end, value);
  return failure == std::errc() && after == end ? std::optional(value) : std::nullopt;
}

std::string without_blanks(std::string_view text) {
  std::string rest;
  std::ranges::copy_if(text, std::back_inserter(rest), [](char c) { return !characters::is_ascii_space(c); });
  return rest;
}

// What stands between the brackets behind the declared name.
std::optional<std::string_view> written_bound(std::string_view source, const IfaceDecl& decl) {
  std::string_view text = source.substr(std::min<std::size_t>(decl.span.start, source.size()));
  text = text.substr(0, decl.span.end - decl.span.start);
  const std::size_t name = text.find(decl.name);
  const std::size_t open = name == text.npos ? text.npos : text.find('[', name + decl.name.size());
  if (open == text.npos) return std::nullopt;
  std::size_t depth = 0;
  for (std::size_t at = open; at < text.size(); ++at) {
    if (text[at] == '[') ++depth;
    if (text[at] == ']' && --depth == 0) return characters::trim(text.substr(open + 1, at - open - 1));
  }
  return std::nullopt;
}

}  // namespace

std::string_view texture_type(TextureKind kind) {
  return kind == TextureKind::D3 ? "texture3D" : kind == TextureKind::Multisampled ? "texture2DMS" : "texture2D";
}

std::string_view sampler_type(TextureKind kind) { return kind == TextureKind::Shadow ? "samplerShadow" : "sampler"; }

std::string_view combined_type(TextureKind kind) { return kCombinedTypes[static_cast<std::size_t>(kind)]; }

std::optional<std::uint32_t> TextureDecl::encoded() const {
  const names::SlotName slot = names::classify_slot_name(name);
  const auto* number = std::get_if<std::uint32_t>(&slot);
  // Numbers that are too large all read as the largest one.
  return number && names::texture_name(*number) == name ? std::optional(*number) : std::nullopt;
}

std::optional<std::uint32_t> count_of(const Bound& bound) {
  const auto* count = std::get_if<std::uint32_t>(&bound);
  return count ? std::optional(*count) : std::nullopt;
}

std::uint32_t IfaceDecl::location_count() const {
  const auto ty = dialect::ty::builtin_type(type);
  const std::uint64_t columns = ty && ty->is(dialect::ty::Ty::Tag::Matrix) ? ty->cols : 1;
  constexpr std::uint64_t kMost = std::numeric_limits<std::uint32_t>::max();
  return static_cast<std::uint32_t>(std::min(kMost, columns * count_of(bound).value_or(1)));
}

std::optional<LegalizeError> StageDecls::check_interface_bounds(std::string_view source) const {
  for (const std::vector<IfaceDecl>* list : {&inputs, &outputs}) {
    for (const IfaceDecl& decl : *list) {
      const auto* text = std::get_if<std::string>(&decl.bound);
      if (!text) continue;
      std::string shown = "`[" + *text + "]`";
      if (const auto written = written_bound(source, decl);
          written && without_blanks(*written) != without_blanks(*text))
        shown = "`[" + std::string(*written) + "]` (read as `[" + *text + "]`)";
      return LegalizeError::request("unsupported stage-interface array bound " + shown + " on `" + decl.name +
                                    "` in the " + std::string(request::stage_word(stage)) +
                                    " stage: an interface array is sized by a positive decimal integer literal, or by "
                                    "a macro whose value at that declaration is one");
    }
  }
  return std::nullopt;
}

void normalize(Module& module) {
  const auto has_several = [](const Item& item) {
    const auto* decl = item.as<Item::Var>();
    return decl && decl->declarators.size() > 1 && is_qualified(*decl);
  };
  if (std::ranges::none_of(module.items, has_several)) return;
  std::vector<Item> items;
  items.reserve(module.items.size() + 8);
  for (Item& item : module.items) {
    if (!has_several(item)) {
      items.push_back(std::move(item));
      continue;
    }
    for (VarDecl& decl : dialect::convert::split_decl(std::move(*item.as<Item::Var>())))
      items.push_back({std::move(decl)});
  }
  module.items = std::move(items);
}

Result<StageDecls, LegalizeError> collect(const Module& module, StageKind stage) {
  StageDecls decls;
  decls.stage = stage;
  decls.removed.assign(module.items.size(), false);
  for (std::size_t i = 0; i < module.items.size(); ++i) {
    add_names(decls, module.items[i]);
    const auto* decl = module.items[i].as<Item::Var>();
    if (!decl || decl->declarators.size() != 1 || !is_qualified(*decl)) continue;
    if (decl->has_word("uniform")) {
      const auto removed = add_uniform(decls, *decl);
      if (!removed) return removed.error();
      decls.removed[i] = *removed;
    } else {
      add_interface(decls, *decl, i);
      decls.removed[i] = true;
    }
  }
  return decls;
}

Bound bound_of(const VarDecl& decl) {
  std::vector<const std::optional<Expr>*> dims;
  for (const Dims* list : {&decl.ty.dims, &decl.declarators.front().dims})
    for (const auto& dimension : *list) dims.push_back(&dimension);

  if (dims.empty()) return NoArray{};
  if (dims.size() > 1) {
    std::string text;
    for (const auto* dimension : dims) text += '[' + printed(*dimension) + ']';
    return text;
  }
  if (const Expr* size = *dims.front() ? &**dims.front() : nullptr) {
    while (const auto* paren = size->as<ExprKind::Paren>()) size = &*paren->inner;
    const auto* number = size->as<ExprKind::Number>();
    if (const auto count = number ? number_of(number->text) : std::nullopt; count && *count > 0) return *count;
  }
  return printed(*dims.front());
}

std::optional<std::uint32_t> layout_number(std::string_view layout, std::string_view key) {
  while (!layout.empty()) {
    const std::size_t end = std::min(layout.find(','), layout.size());
    const std::string_view piece = layout.substr(0, end);
    layout.remove_prefix(std::min(end + 1, layout.size()));
    const std::size_t equals = piece.find('=');
    if (equals == piece.npos || characters::trim(piece.substr(0, equals)) != key) continue;
    std::string_view value = characters::trim(piece.substr(equals + 1));
    if (value.starts_with('+')) value.remove_prefix(1);
    return number_of(value);
  }
  return std::nullopt;
}

}  // namespace xlat::legalize::collect
