// The walk over a stage's top level: globals, interface blocks, structures, functions, and what GLSL wants moved.
#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "dialect/convert/State.h"

namespace xlat::dialect::convert {

class Converter;

class ModuleWalk {
 public:
  explicit ModuleWalk(Converter& converter) : c_(converter) {}

  // The converted items, complete; called once in a conversion.
  std::vector<ast::Item> module(ast::Module module);

  // Converts a structure, records it, and declares its variables in the innermost scope.
  ast::StructDef struct_def(ast::StructDef def);

  // The scene's lights, for a shader that calls them and doesn't define the function itself.
  static constexpr std::string_view kLighting = "PerformLighting_V1";
  void provide_lighting();

 private:
  void find_functions(const ast::Module& module);

  void convert_item(ast::Item&& item);
  void global_var(ast::VarDecl&& decl);
  // What `main` does for a global whose value is only known when the shader runs.
  ast::Stmt initialisation(std::string_view name, ast::Expr init, const ty::Ty& ty) const;
  ast::BlockDecl interface_block(ast::BlockDecl block);
  // The fields of a block without an instance name are variables of the stage.
  StructInfo convert_fields(std::string name, std::vector<ast::VarDecl>& fields, bool are_variables = false);
  void declare_instance(ast::Declarator& declarator, const ty::Ty& element, VarKind kind);

  void copy_written_inputs();
  void start_main_with_pending();
  void insert_helpers();

  Converter& c_;
  std::vector<ast::Item> output_;
  bool has_lighting_ = false;
};

}  // namespace xlat::dialect::convert
