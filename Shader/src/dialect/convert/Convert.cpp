#include "dialect/convert/Convert.h"

#include <utility>

#include "dialect/convert/Converter.h"

namespace xlat::dialect::convert {

Result<Converted, diagnostic::Diagnostics> convert(ast::Module module, Identifiers identifiers, Settings settings) {
  Converter converter(settings, std::move(identifiers));
  std::vector<ast::Item> items = converter.walk.module(std::move(module));
  if (!converter.state.diagnostics.empty()) return std::move(converter.state.diagnostics);
  return Converted{std::move(items), converter.state.names.renames()};
}

}  // namespace xlat::dialect::convert
