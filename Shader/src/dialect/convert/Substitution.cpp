#include "dialect/convert/Substitution.h"

#include <utility>

#include "dialect/convert/Coerce.h"

namespace xlat::dialect::convert {
namespace {

using ast::Expr;
namespace ExprKind = ast::ExprKind;
using ast::Stmt;

// Walks the statements as the compiler will, and knows at each point what a name is called now.
class Substitution {
 public:
  Substitution(const TextMap<std::string>& names, std::string_view local_prefix)
      : names_(names), local_prefix_(local_prefix) {
    for (const auto& [name, replacement] : names) inserted_.insert(replacement);
  }

  void block(std::vector<Stmt>& body) {
    const Scope scope(*this);
    for (Stmt& each : body) stmt(each);
  }

 private:
  class Scope {
   public:
    explicit Scope(Substitution& all) : all_(all), start_(all.hidden_.size()) {}
    ~Scope() {
      for (; all_.hidden_.size() > start_; all_.hidden_.pop_back())
        all_.names_.insert_or_assign(std::move(all_.hidden_.back().first), std::move(all_.hidden_.back().second));
    }
    Scope(const Scope&) = delete;
    Scope& operator=(const Scope&) = delete;

   private:
    Substitution& all_;
    std::size_t start_;
  };

  void in_scope(Stmt& body) {
    const Scope scope(*this);
    stmt(body);
  }

  void stmt(Stmt& statement) {
    std::visit(ast::Overloaded{
                   [&](Stmt::Block& nested) { block(nested.body); },
                   [&](Stmt::Group& group) {
                     for (Stmt& each : group.body) stmt(each);
                   },
                   [&](Stmt::Decl& decl) { declaration(decl.decl); },
                   [&](Stmt::Expr& expr) { this->expr(expr.expr); },
                   [&](Stmt::If& branch) {
                     expr(branch.cond);
                     in_scope(*branch.then);
                     if (branch.otherwise) in_scope(*branch.otherwise);
                   },
                   [&](Stmt::For& loop) {
                     const Scope scope(*this);
                     if (loop.init) stmt(*loop.init);
                     if (loop.cond) expr(*loop.cond);
                     if (loop.step) expr(*loop.step);
                     in_scope(*loop.body);
                   },
                   [&](Stmt::While& loop) {
                     expr(loop.cond);
                     in_scope(*loop.body);
                   },
                   [&](Stmt::DoWhile& loop) {
                     in_scope(*loop.body);
                     expr(loop.cond);
                   },
                   [&](Stmt::Switch& choice) {
                     expr(choice.subject);
                     block(choice.body);
                   },
                   [&](Stmt::Case& label) { expr(label.value); },
                   [&](Stmt::Return& result) {
                     if (result.value) expr(*result.value);
                   },
                   [&](Stmt::Struct& structure) { declarators(structure.def.declarators); },
                   [](auto&) {},
               },
               statement.kind);
  }

  void declaration(ast::VarDecl& decl) {
    dims(decl.ty.dims);
    declarators(decl.declarators);
  }

  void declarators(std::vector<ast::Declarator>& all) {
    for (ast::Declarator& declarator : all) {
      dims(declarator.dims);
      if (declarator.init) expr(*declarator.init);
      // Only now: in its own initialiser the name still means the outer variable.
      declarator.name = declare(std::move(declarator.name));
    }
  }

  void dims(ast::Dims& all) {
    for (auto& dim : all)
      if (dim) expr(*dim);
  }

  void expr(Expr& expr) {
    ast::rewrite_expr(expr, [&](Expr& node) {
      auto* ident = node.as<ExprKind::Ident>();
      if (!ident) return;
      if (const auto name = names_.find(ident->text); name != names_.end()) ident->text = name->second;
    });
  }

  std::string declare(std::string name) {
    const bool catches = inserted_.contains(name);
    const auto known = names_.find(name);
    if (!catches && known == names_.end()) return name;

    std::string now = catches ? local_prefix_ + name : name;
    hidden_.emplace_back(name, known == names_.end() ? name : known->second);
    names_.insert_or_assign(name, now);
    return now;
  }

  TextMap<std::string> names_;
  std::unordered_set<std::string> inserted_;
  const std::string local_prefix_;
  std::vector<std::pair<std::string, std::string>> hidden_;  // what names were called before the locals of open scopes
};

}  // namespace

void substitute_block(std::vector<Stmt>& body, const TextMap<std::string>& names, std::string_view local_prefix) {
  Substitution(names, local_prefix).block(body);
}

std::unordered_set<std::string_view> written_variables(const std::vector<Stmt>& stmts) {
  std::unordered_set<std::string_view> written;
  const auto changes = [&](const Expr& target) {
    if (const std::string* root = root_ident(target)) written.insert(*root);
  };
  ast::walk_stmts(stmts, [&](const Expr& expr) {
    if (const auto* assign = expr.as<ExprKind::Assign>()) changes(*assign->target);
    if (const auto* postfix = expr.as<ExprKind::Postfix>()) changes(*postfix->operand);
    const auto* unary = expr.as<ExprKind::Unary>();
    if (unary && (unary->op == lexer::Operator::Increment || unary->op == lexer::Operator::Decrement))
      changes(*unary->operand);
  });
  return written;
}

}  // namespace xlat::dialect::convert
