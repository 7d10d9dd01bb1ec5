// The walk over a stage's top level: globals, interface blocks, structures, functions, and what GLSL wants moved.
#pragma once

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

 private:
  void find_main_and_lighting(const ast::Module& module);
  void convert_item(ast::Item item);
  void global_var(ast::VarDecl decl);
  bool moves_initialiser(const ast::VarDecl& decl, const ast::Declarator& declarator) const;
  void move_initialiser(const ast::VarDecl& decl, ast::Declarator& declarator, const ty::Ty& ty);
  ast::BlockDecl interface_block(ast::BlockDecl block);
  std::vector<StructInfo::Field> convert_fields(std::vector<ast::VarDecl>& fields);
  void append_extra_items();

  void copy_written_inputs();
  void insert_pending_into_main();
  void insert_helpers();

  Converter& c_;
  std::vector<ast::Item> output_;
};

}  // namespace xlat::dialect::convert
