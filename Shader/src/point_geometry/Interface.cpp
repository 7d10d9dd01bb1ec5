#include "point_geometry/Interface.h"

#include <algorithm>
#include <unordered_set>

#include "dialect/Ty.h"
#include "point_geometry/Rename.h"

namespace xlat::point_geometry {
namespace {

using dialect::ty::ScalarKind;
using dialect::ty::Ty;

template <class Declaration>
bool has_any(const Declaration& declaration, std::initializer_list<std::string_view> words) {
  return std::ranges::any_of(declaration.quals, [&](const auto& qualifier) {
    return std::ranges::any_of(words, [&](std::string_view word) { return qualifier.is_word(word); });
  });
}

bool is_numeric(const dialect::ast::TypeRef& type) {
  const auto known = dialect::ty::builtin_type(type.name);
  return type.dims.empty() && known &&
         (known->is(Ty::Tag::Scalar) || known->is(Ty::Tag::Vector) || known->is(Ty::Tag::Matrix));
}

std::string_view zero_of(const Ty& type) {
  if (type.is(Ty::Tag::Matrix)) return "0";
  return type.kind == ScalarKind::Bool ? "false" : type.kind == ScalarKind::Uint ? "0u" : "0";
}

}  // namespace

std::string_view Field::member() const { return is_position() ? kPositionMember : std::string_view(name); }

std::string Field::initial_value() const {
  if (is_position()) return "vec4(0, 0, 0, 1)";
  const Ty numbers = dialect::ty::builtin_type(type).value_or(Ty::Unknown());
  const std::string zero(zero_of(numbers));
  if (numbers.is(Ty::Tag::Scalar)) return zero;
  const int count = numbers.is(Ty::Tag::Matrix) ? numbers.cols * numbers.rows : numbers.width;
  std::string text = type + '(' + zero;
  for (int i = 1; i < count; ++i) text += ", " + zero;
  return text + ')';
}

Result<std::vector<Field>, LoweringError> interface_of(const dialect::ast::Module& stage,
                                                       std::initializer_list<std::string_view> words) {
  std::vector<Field> fields;
  std::unordered_set<std::string_view> names;
  for (const dialect::ast::Item& item : stage.items) {
    if (const auto* block = item.as<dialect::ast::Item::Block>(); block && has_any(*block, words))
      return LoweringError{"point geometry interface blocks are not supported"};
    const auto* decl = item.as<dialect::ast::Item::Var>();
    if (!decl || !has_any(*decl, words)) continue;
    for (const dialect::ast::Declarator& each : decl->declarators) {
      const std::string shown = "point geometry interface `" + each.name + '`';
      if (!is_numeric(decl->ty) || !each.dims.empty())
        return LoweringError{shown + " must be a numeric scalar, vector, or matrix"};
      if (!names.insert(each.name).second) return LoweringError{"duplicate " + shown};
      fields.push_back({each.name, decl->ty.name});
    }
  }
  return fields;
}

std::string structure(std::string_view name, const std::vector<Field>& fields) {
  std::string text = "struct " + std::string(name) + " {\n";
  for (const Field& field : fields) text += field.type + ' ' + std::string(field.member()) + ";\n";
  return text + "};\n";
}

}  // namespace xlat::point_geometry
