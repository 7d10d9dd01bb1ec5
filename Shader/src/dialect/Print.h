// Writes a syntax tree as GLSL text: two spaces per level, one statement per line, parentheses only where the tree
// needs them. What it writes means the same when parsed again. Names and literals stand as the tree holds them.
#pragma once

#include <string>
#include <vector>

#include "dialect/Ast.h"

namespace xlat::dialect::print {

// Every item, each ending with a line end.
std::string module_to_string(const ast::Module& module);
void write_item(std::string& out, const ast::Item& item);

// Pieces of items. None of them writes a final line end except `write_stmt`; `depth` counts levels of indentation.
void write_struct(std::string& out, const ast::StructDef& def, int depth);
void write_var_decl(std::string& out, const ast::VarDecl& decl);
void write_declarators(std::string& out, const std::vector<ast::Declarator>& declarators);
void write_quals(std::string& out, const std::vector<ast::Qualifier>& quals);
void write_type(std::string& out, const ast::TypeRef& type);
void write_stmt(std::string& out, const ast::Stmt& stmt, int depth);
void write_body(std::string& out, const ast::Stmt& body, int depth);  // of an `if` or a loop
void indent(std::string& out, int depth);

// In parentheses when it binds more loosely than `min_level`, from 0 for anything to 16 for operands of `.` and `[]`.
void write_expr(std::string& out, const ast::Expr& expr, int min_level);

}  // namespace xlat::dialect::print
