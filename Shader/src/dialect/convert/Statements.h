// Converts function bodies, declarations and initialisers.
#pragma once

#include <cstdint>
#include <optional>
#include <vector>

#include "dialect/convert/State.h"

namespace xlat::dialect::convert {

class Converter;

class Statements {
 public:
  explicit Statements(Converter& converter) : c_(converter) {}

  // Converts a statement where it stands.
  void convert(ast::Stmt& statement);
  // The same for several, in a scope of their own.
  void block_scoped(std::vector<ast::Stmt>& body);

  // What is known of a variable's first value before the shader runs.
  struct InitialValue {
    bool constant = false;
    std::optional<std::int64_t> value;  // only of a `const` integer
  };
  // Converts the initialiser of a variable of this type, when it has one.
  InitialValue initialise(ast::Declarator& declarator, const ty::Ty& ty, bool is_const);

  // The initialiser of a variable of this type.
  void convert_init(ast::Expr& init, const ty::Ty& declared);
  void convert_dims(ast::Dims& dims);

 private:
  void in_scope(ast::Stmt& body);
  void condition(ast::Expr& cond);
  void declaration(ast::Stmt& statement, ast::VarDecl& decl);
  void for_loop(ast::Stmt& statement, ast::Stmt::For& loop);
  void return_value(ast::Stmt::Return& statement);

  Converter& c_;
};

// Whether a declaration must become one for each declarator: an array before the last one.
bool needs_split(const ast::VarDecl& decl);
std::vector<ast::VarDecl> split_decl(ast::VarDecl decl);

// Whether the printed expression begins with a type word, which GLSL takes for a declaration in a `for` condition.
bool starts_with_type_name(const ast::Expr& expr);

}  // namespace xlat::dialect::convert
