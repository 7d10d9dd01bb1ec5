// For tests: sends a text through the dialect, and asks the shader-language library what it thinks of the result.
#pragma once

#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "backend/ShaderLanguage.h"
#include "dialect/Print.h"
#include "dialect/Stage.h"
#include "documents/Request.h"

namespace xlat::dialect {

// Makes a converted stage whole, so that it can be compiled alone: uniforms go into a block, textures get bindings, and
// what crosses the stage's border gets a location.
class LegalText {
 public:
  static std::string of(request::StageKind stage, const ast::Module& module) {
    LegalText legal(stage);
    for (const ast::Item& item : module.items) legal.add(item);
    std::string text = "#version 450\nprecision highp float;\n" + legal.extensions_;
    if (!legal.uniforms_.empty()) text += "layout(binding = 0) uniform Globals {\n" + legal.uniforms_ + "};\n";
    if (stage == request::StageKind::Fragment) text += "layout(location = 31) out vec4 test_FragColor;\n";
    return text + legal.body_;
  }

 private:
  explicit LegalText(request::StageKind stage) : is_vertex_(stage == request::StageKind::Vertex) {}

  void add(const ast::Item& item) {
    std::string text;
    print::write_item(text, item);
    for (std::size_t at; (at = text.find("gl_FragColor")) != text.npos;) text.replace(at, 3, "test_");

    const auto* decl = item.as<ast::Item::Var>();
    if (text.starts_with("#extension")) {
      extensions_ += text;
    } else if (decl && decl->has_word("uniform") && decl->ty.name.starts_with("sampler")) {
      body_ += "layout(binding = " + std::to_string(++last_binding_) + ") " + text;
    } else if (decl && decl->has_word("uniform")) {
      add_uniform(*decl);
    } else if (decl && (decl->has_word("varying") || decl->has_word("attribute") || decl->has_word("in") ||
                        decl->has_word("out"))) {
      add_interface(*decl);
    } else {
      body_ += text;
    }
  }

  void add_uniform(ast::VarDecl decl) {
    std::erase_if(decl.quals, [](const ast::Qualifier& qualifier) { return qualifier.is_word("uniform"); });
    for (ast::Declarator& declarator : decl.declarators) declarator.init.reset();
    print::write_var_decl(uniforms_, decl);
    uniforms_ += '\n';
  }

  void add_interface(ast::VarDecl decl) {
    const bool goes_out = decl.has_word("out") || (is_vertex_ && decl.has_word("varying"));
    const bool is_integer = decl.ty.name.starts_with('i') || decl.ty.name.starts_with('u');
    const std::vector<ast::Declarator> declarators = std::exchange(decl.declarators, {});
    for (const ast::Declarator& declarator : declarators) {
      int& location = goes_out ? next_output_ : next_input_;
      decl.quals = {{ast::Qualifier::Layout{"location = " + std::to_string(location)}},
                    {ast::Qualifier::Word{is_integer && goes_out == is_vertex_ ? "flat" : "highp"}},
                    {ast::Qualifier::Word{goes_out ? "out" : "in"}}};
      // One for each column, and no matrix has more than four.
      location += decl.ty.name.starts_with("mat") ? 4 : 1;
      decl.declarators = {declarator};
      print::write_var_decl(body_, decl);
      body_ += '\n';
    }
  }

  const bool is_vertex_;
  int last_binding_ = 0;
  int next_input_ = 0, next_output_ = 0;
  std::string extensions_, uniforms_, body_;
};

struct Translated {
  std::string glsl;
  std::vector<std::string> errors;    // the converter's or parser's; then there is no text
  std::vector<std::string> refusals;  // the shader-language library's
};

inline Translated translate(request::StageKind stage, std::string_view source, bool accept_glsl = false) {
  Translated result;
  const auto fail = [&](const diagnostic::Diagnostics& diagnostics) {
    for (const auto& diagnostic : diagnostics) result.errors.push_back(diagnostic.message);
    return result;
  };
  auto parsed = parse_stage(stage, source);
  if (!parsed) return fail(parsed.error());
  auto converted = convert_parsed(stage, *std::move(parsed), false, accept_glsl);
  if (!converted) return fail(converted.error());

  result.glsl = std::move(converted->glsl);
  const std::string legal = LegalText::of(stage, converted->module);
  for (const auto& error : language::compile(stage, legal).errors)
    result.refusals.push_back(error.message + " in line " + std::to_string(error.line) + " of\n" + legal);
  return result;
}

inline Translated translate_fragment(std::string_view source, bool accept_glsl = false) {
  return translate(request::StageKind::Fragment, source, accept_glsl);
}

}  // namespace xlat::dialect
