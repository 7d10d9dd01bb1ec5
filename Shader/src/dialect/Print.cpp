#include "dialect/Print.h"

#include <cstddef>
#include <string_view>

namespace xlat::dialect::print {
namespace {

using namespace ast;  // the tree is all that this file speaks of
using lexer::Operator;
using lexer::Precedence;

// How tightly an expression binds; `write_expr` compares these with what the place around it needs.
constexpr int kAnything = 0;
constexpr int kAssignment = 2;  // an element of a list: anything but a comma expression
constexpr int kTernary = 3;
constexpr int kLogicalOr = 4;
constexpr int kUnary = 15;
constexpr int kOperand = 16;  // what may stand before `.`, `[` and `++`
constexpr int kNever = 17;

int binary_level(Operator op) {
  const Precedence precedence = op.precedence();
  const bool is_binary = precedence >= Precedence::LogicalOr && precedence <= Precedence::Multiplicative;
  return static_cast<int>(is_binary ? precedence : Precedence::Multiplicative) + 1;
}

int level_of(const Expr& expr) {
  if (auto* binary = expr.as<ExprKind::Binary>()) return binary_level(binary->op);
  if (expr.as<ExprKind::Comma>()) return 1;
  if (expr.as<ExprKind::Assign>()) return kAssignment;
  if (expr.as<ExprKind::Ternary>()) return kTernary;
  if (expr.as<ExprKind::Unary>()) return kUnary;
  return kNever;
}

void write_list(std::string& out, const std::vector<Expr>& elements) {
  for (std::size_t i = 0; i < elements.size(); ++i) {
    if (i > 0) out += ", ";
    write_expr(out, elements[i], kAssignment);
  }
}

void write_dims(std::string& out, const Dims& dims) {
  for (const auto& dim : dims) {
    out += '[';
    if (dim) write_expr(out, *dim, kAnything);
    out += ']';
  }
}

void write_unary(std::string& out, const ExprKind::Unary& unary) {
  const std::string_view op = unary.op.text();
  out += op;
  const std::size_t operand = out.size();
  write_expr(out, *unary.operand, kUnary);
  // `- -x` must not become `--x`.
  const bool is_sign = op.front() == '+' || op.front() == '-';
  if (is_sign && operand < out.size() && out[operand] == op.front()) out.insert(operand, 1, ' ');
}

void write_call(std::string& out, const ExprKind::Call& call) {
  if (auto* cast = call.callee.as<Callee::Cast>()) {
    out += "((";
    write_type(out, cast->type);
    out += ")(";
    write_list(out, call.args);
    out += "))";
    return;
  }
  if (auto* name = call.callee.as<Callee::Name>()) out += name->text;
  if (auto* ctor = call.callee.as<Callee::Ctor>()) write_type(out, ctor->type);
  out += '(';
  write_list(out, call.args);
  out += ')';
}

void write_declarator(std::string& out, const Declarator& declarator) {
  out += declarator.name;
  write_dims(out, declarator.dims);
  if (declarator.init) {
    out += " = ";
    write_expr(out, *declarator.init, kAssignment);
  }
}

void write_fields(std::string& out, const std::vector<VarDecl>& fields, int depth) {
  for (const VarDecl& field : fields) {
    indent(out, depth);
    write_var_decl(out, field);
    out += '\n';
  }
}

// The statements of a body that needs braces; null for a single statement.
const std::vector<Stmt>* braced(const Stmt& body) {
  if (auto* block = body.as<Stmt::Block>()) return &block->body;
  if (auto* group = body.as<Stmt::Group>()) return &group->body;
  return nullptr;
}

void write_block(std::string& out, const std::vector<Stmt>& body, int depth) {
  out += "{\n";
  for (const Stmt& stmt : body) write_stmt(out, stmt, depth + 1);
  indent(out, depth);
  out += '}';
}

void write_item_block(std::string& out, const BlockDecl& block) {
  write_quals(out, block.quals);
  out += block.name;
  out += " {\n";
  write_fields(out, block.fields, 1);
  out += '}';
  if (block.instance) {
    out += ' ';
    write_declarator(out, *block.instance);
  }
  out += ';';
}

void write_function(std::string& out, const Function& function) {
  write_quals(out, function.quals);
  write_type(out, function.ret);
  out += ' ';
  out += function.name;
  out += '(';
  for (std::size_t i = 0; i < function.params.size(); ++i) {
    const Param& param = function.params[i];
    if (i > 0) out += ", ";
    for (const std::string& word : param.words) {
      out += word;
      out += ' ';
    }
    write_type(out, param.ty);
    if (param.name) {
      out += ' ';
      out += *param.name;
    }
    write_dims(out, param.dims);
  }
  out += ')';
  if (function.body) {
    out += ' ';
    write_block(out, *function.body, 0);
  } else {
    out += ';';
  }
}

void write_if(std::string& out, const Stmt::If& stmt, int depth) {
  out += "if (";
  write_expr(out, stmt.cond, kAnything);
  out += ')';
  write_body(out, *stmt.then, depth);
  if (!stmt.otherwise) return;
  if (braced(*stmt.then)) {
    out += ' ';
  } else {
    out += '\n';
    indent(out, depth);
  }
  out += "else";
  if (auto* chained = stmt.otherwise->as<Stmt::If>()) {
    out += ' ';
    write_if(out, *chained, depth);
  } else {
    write_body(out, *stmt.otherwise, depth);
  }
}

void write_for(std::string& out, const Stmt::For& stmt, int depth) {
  out += "for (";
  if (auto* decl = stmt.init ? stmt.init->as<Stmt::Decl>() : nullptr) {
    write_var_decl(out, decl->decl);
  } else {
    if (auto* expr = stmt.init ? stmt.init->as<Stmt::Expr>() : nullptr) write_expr(out, expr->expr, kAnything);
    out += ';';
  }
  if (stmt.cond) {
    out += ' ';
    write_expr(out, *stmt.cond, kAnything);
  }
  out += ';';
  if (stmt.step) {
    out += ' ';
    write_expr(out, *stmt.step, kAnything);
  }
  out += ')';
  write_body(out, *stmt.body, depth);
}

void write_while(std::string& out, const Expr& cond) {
  out += "while (";
  write_expr(out, cond, kAnything);
  out += ')';
}

void write_do(std::string& out, const Stmt::DoWhile& stmt, int depth) {
  out += "do";
  write_body(out, *stmt.body, depth);
  if (braced(*stmt.body)) {
    out += ' ';
  } else {
    out += '\n';
    indent(out, depth);
  }
  write_while(out, stmt.cond);
  out += ';';
}

}  // namespace

std::string module_to_string(const Module& module) {
  std::string out;
  for (const Item& item : module.items) write_item(out, item);
  return out;
}

void write_item(std::string& out, const Item& item) {
  std::visit(Overloaded{
                 [&](const Item::Precision& precision) { out += precision.text + ';'; },
                 [&](const StructDef& def) { write_struct(out, def, 0); },
                 [&](const VarDecl& decl) { write_var_decl(out, decl); },
                 [&](const BlockDecl& block) { write_item_block(out, block); },
                 [&](const Function& function) { write_function(out, function); },
                 [&](const auto& text) { out += text.text; },
             },
             item.kind);
  out += '\n';
}

void write_struct(std::string& out, const StructDef& def, int depth) {
  write_quals(out, def.quals);
  out += "struct";
  if (def.name) {
    out += ' ';
    out += *def.name;
  }
  out += " {\n";
  write_fields(out, def.fields, depth + 1);
  indent(out, depth);
  out += '}';
  if (!def.declarators.empty()) {
    out += ' ';
    write_declarators(out, def.declarators);
  }
  out += ';';
}

void write_var_decl(std::string& out, const VarDecl& decl) {
  write_quals(out, decl.quals);
  write_type(out, decl.ty);
  out += ' ';
  write_declarators(out, decl.declarators);
  out += ';';
}

void write_declarators(std::string& out, const std::vector<Declarator>& declarators) {
  for (std::size_t i = 0; i < declarators.size(); ++i) {
    if (i > 0) out += ", ";
    write_declarator(out, declarators[i]);
  }
}

void write_quals(std::string& out, const std::vector<Qualifier>& quals) {
  for (const Qualifier& qualifier : quals) {
    std::visit(Overloaded{
                   [&](const Qualifier::Word& word) { out += word.text; },
                   [&](const Qualifier::Layout& layout) { out += "layout(" + layout.text + ')'; },
               },
               qualifier.kind);
    out += ' ';
  }
}

void write_type(std::string& out, const TypeRef& type) {
  out += type.name;
  write_dims(out, type.dims);
}

void write_stmt(std::string& out, const Stmt& stmt, int depth) {
  if (auto* group = stmt.as<Stmt::Group>()) {
    for (const Stmt& member : group->body) write_stmt(out, member, depth);
    return;
  }
  auto* raw = stmt.as<Stmt::Raw>();
  const bool is_directive = raw && raw->text.starts_with('#');
  if (!is_directive) indent(out, depth);
  std::visit(
      Overloaded{
          [&](const Stmt::Block& s) { write_block(out, s.body, depth); },
          [&](const Stmt::Decl& s) { write_var_decl(out, s.decl); },
          [&](const Stmt::Expr& s) {
            write_expr(out, s.expr, kAnything);
            out += ';';
          },
          [&](const Stmt::If& s) { write_if(out, s, depth); }, [&](const Stmt::For& s) { write_for(out, s, depth); },
          [&](const Stmt::While& s) {
            write_while(out, s.cond);
            write_body(out, *s.body, depth);
          },
          [&](const Stmt::DoWhile& s) { write_do(out, s, depth); },
          [&](const Stmt::Switch& s) {
            out += "switch (";
            write_expr(out, s.subject, kAnything);
            out += ") ";
            write_block(out, s.body, depth);
          },
          [&](const Stmt::Case& s) {
            out += "case ";
            write_expr(out, s.value, kAnything);
            out += ':';
          },
          [&](const Stmt::Default&) { out += "default:"; },
          [&](const Stmt::Return& s) {
            out += "return";
            if (s.value) {
              out += ' ';
              write_expr(out, *s.value, kAnything);
            }
            out += ';';
          },
          [&](const Stmt::Break&) { out += "break;"; }, [&](const Stmt::Continue&) { out += "continue;"; },
          [&](const Stmt::Discard&) { out += "discard;"; }, [&](const Stmt::Empty&) { out += ';'; },
          [&](const Stmt::Raw& s) { out += s.text; }, [&](const Stmt::Struct& s) { write_struct(out, s.def, depth); },
          [](const Stmt::Group&) {},  // written above
      },
      stmt.kind);
  out += '\n';
}

void write_body(std::string& out, const Stmt& body, int depth) {
  if (auto* stmts = braced(body)) {
    out += ' ';
    write_block(out, *stmts, depth);
    return;
  }
  out += '\n';
  write_stmt(out, body, depth + 1);
  while (out.ends_with('\n')) out.pop_back();
}

void write_expr(std::string& out, const Expr& expr, int min_level) {
  const int level = level_of(expr);
  const bool enclosed = level < min_level;
  if (enclosed) out += '(';
  std::visit(Overloaded{
                 [&](const ExprKind::Number& e) { out += e.text; },
                 [&](const ExprKind::Bool& e) { out += e.value ? "true" : "false"; },
                 [&](const ExprKind::Ident& e) { out += e.text; },
                 [&](const ExprKind::Raw& e) { out += e.text; },
                 [&](const ExprKind::Paren& e) {
                   out += '(';
                   write_expr(out, *e.inner, kAnything);
                   out += ')';
                 },
                 [&](const ExprKind::Unary& e) { write_unary(out, e); },
                 [&](const ExprKind::Postfix& e) {
                   write_expr(out, *e.operand, kOperand);
                   out += e.op.text();
                 },
                 [&](const ExprKind::Binary& e) {
                   write_expr(out, *e.lhs, level);
                   out += ' ';
                   out += e.op.text();
                   out += ' ';
                   write_expr(out, *e.rhs, level + 1);
                 },
                 [&](const ExprKind::Assign& e) {
                   write_expr(out, *e.target, kOperand);
                   out += ' ';
                   out += e.op.text();
                   out += ' ';
                   write_expr(out, *e.value, kAssignment);
                 },
                 [&](const ExprKind::Ternary& e) {
                   write_expr(out, *e.cond, kLogicalOr);
                   out += " ? ";
                   write_expr(out, *e.then, kAssignment);
                   out += " : ";
                   write_expr(out, *e.otherwise, kAssignment);
                 },
                 [&](const ExprKind::Comma& e) { write_list(out, e.elements); },
                 [&](const ExprKind::Call& e) { write_call(out, e); },
                 [&](const ExprKind::Index& e) {
                   write_expr(out, *e.base, kOperand);
                   out += '[';
                   write_expr(out, *e.index, kAnything);
                   out += ']';
                 },
                 [&](const ExprKind::Member& e) {
                   write_expr(out, *e.base, kOperand);
                   out += '.';
                   out += e.name;
                 },
                 [&](const ExprKind::MethodCall& e) {
                   write_expr(out, *e.receiver, kOperand);
                   out += '.';
                   out += e.name;
                   out += '(';
                   write_list(out, e.args);
                   out += ')';
                 },
                 [&](const ExprKind::InitList& e) {
                   out += '{';
                   write_list(out, e.elements);
                   out += '}';
                 },
             },
             expr.kind);
  if (enclosed) out += ')';
}

void indent(std::string& out, int depth) { out.append(static_cast<std::size_t>(depth) * 2, ' '); }

}  // namespace xlat::dialect::print
