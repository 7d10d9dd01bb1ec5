#include "dialect/Stage.h"

#include <cstdint>
#include <utility>
#include <vector>

#include "dialect/Expand.h"
#include "dialect/Parse.h"
#include "dialect/Print.h"
#include "dialect/convert/Convert.h"
#include "source/Lexer.h"

namespace xlat::dialect {
namespace {

using ast::Item;
using namespace std::string_view_literals;

diagnostic::Diagnostics parse_failure(request::StageKind stage, std::string message, std::uint32_t start,
                                      std::uint32_t end) {
  return {{.stage = stage,
           .pass = diagnostic::Pass::Parse,
           .span = diagnostic::span_between(start, end),
           .message = std::move(message),
           .generated_source_path = {},
           .origin = {}}};
}

// The dialect has two sampler types of its own.
void retype_sampler(ast::TypeRef& type, bool back_buffer_ms) {
  if (type.name == "sampler2DComparison"sv) type.name = "sampler2DShadow";
  if (type.name == "sampler2DBackBuffer"sv) type.name = back_buffer_ms ? "sampler2DMS" : "sampler2D";
}

void retype_samplers(ast::Module& module, bool back_buffer_ms) {
  for (Item& item : module.items) {
    if (auto* decl = item.as<Item::Var>()) retype_sampler(decl->ty, back_buffer_ms);
    if (auto* function = item.as<Item::Function>())
      for (ast::Param& param : function->params) retype_sampler(param.ty, back_buffer_ms);
  }
}

bool repeats_header(const Item& item) {
  const auto* precision = item.as<Item::Precision>();
  return precision && precision->text == "precision highp float";
}

}  // namespace

Result<ParsedStage, diagnostic::Diagnostics> parse_stage(request::StageKind stage, std::string_view source) {
  const std::vector<lexer::Token> tokens = lexer::lex(source);
  auto expansion = expand::expand(tokens);
  if (!expansion) {
    auto& failure = expansion.error();
    return parse_failure(stage, std::move(failure.message), failure.start, failure.end);
  }

  convert::Identifiers identifiers = convert::collect_identifiers(source, expansion->tokens);
  auto module = parse::parse(expansion->tokens);
  if (!module) {
    auto& failure = module.error();
    return parse_failure(stage, std::move(failure.message), failure.start, failure.end);
  }
  return ParsedStage{*std::move(module), std::move(identifiers)};
}

Result<ConvertedStage, diagnostic::Diagnostics> convert_parsed(request::StageKind stage, ParsedStage parsed,
                                                               bool back_buffer_ms, bool accept_glsl) {
  retype_samplers(parsed.module, back_buffer_ms);
  auto converted = convert::convert(std::move(parsed.module), std::move(parsed.identifiers),
                                    {.stage = stage, .back_buffer_ms = back_buffer_ms, .accept_glsl = accept_glsl});
  if (!converted) return std::move(converted.error());

  std::erase_if(converted->items, repeats_header);
  ast::Module module{std::move(converted->items)};
  std::string glsl = "#version 450\nprecision highp float;\n";
  for (const Item& item : module.items) print::write_item(glsl, item);
  return ConvertedStage{std::move(glsl), std::move(module), std::move(converted->renames)};
}

}  // namespace xlat::dialect
