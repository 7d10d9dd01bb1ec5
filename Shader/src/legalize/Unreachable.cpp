#include "legalize/Unreachable.h"

#include <algorithm>
#include <string_view>
#include <unordered_map>
#include <unordered_set>

#include "source/Characters.h"

namespace xlat::legalize {
namespace {

using namespace dialect::ast;  // this file speaks of little else

// What one piece of code calls.
struct Calls {
  std::unordered_set<std::string_view> functions;
  bool has_discard = false;

  void add_expr(const Expr& expr) {
    if (const auto* call = expr.as<ExprKind::Call>()) {
      if (const auto* name = call->callee.as<Callee::Name>()) functions.insert(name->text);
    } else if (const auto* raw = expr.as<ExprKind::Raw>()) {
      add_text(raw->text);
    }
  }

  void add_initialisers(const std::vector<Declarator>& declarators) {
    for (const Declarator& declarator : declarators)
      if (declarator.init) walk_expr(*declarator.init, [&](const Expr& expr) { add_expr(expr); });
  }

  // What nobody has parsed may call whatever it names.
  void add_text(std::string_view text) {
    while (!text.empty()) {
      const std::string_view word = characters::leading_word(text);
      if (!word.empty()) functions.insert(word);
      if (word == "discard") has_discard = true;
      text.remove_prefix(std::max<std::size_t>(word.size(), 1));
    }
  }

  // What a walk over the expressions of statements does not see.
  void add_stmts(const std::vector<Stmt>& stmts) {
    for (const Stmt& stmt : stmts) add_stmt(stmt);
  }
  void add_stmt(const Stmt& stmt) {
    std::visit(Overloaded{
                   [&](const Stmt::Block& s) { add_stmts(s.body); },
                   [&](const Stmt::Group& s) { add_stmts(s.body); },
                   [&](const Stmt::Switch& s) { add_stmts(s.body); },
                   [&](const Stmt::If& s) {
                     add_stmt(*s.then);
                     if (s.otherwise) add_stmt(*s.otherwise);
                   },
                   [&](const Stmt::For& s) { add_stmt(*s.body); },
                   [&](const Stmt::While& s) { add_stmt(*s.body); },
                   [&](const Stmt::DoWhile& s) { add_stmt(*s.body); },
                   [&](const Stmt::Struct& s) { add_initialisers(s.def.declarators); },
                   [&](const Stmt::Discard&) { has_discard = true; },
                   [&](const Stmt::Raw& s) { add_text(s.text); },
                   [](const auto&) {},
               },
               stmt.kind);
  }
};

Calls calls_of(const Function& function) {
  Calls calls;
  if (!function.body) return calls;
  walk_stmts(*function.body, [&](const Expr& expr) { calls.add_expr(expr); });
  calls.add_stmts(*function.body);
  return calls;
}

// What global variables and unparsed items call, whoever is called from `main`.
Calls calls_outside_functions(const std::vector<Item>& items) {
  Calls calls;
  for (const Item& item : items) {
    if (const auto* raw = item.as<Item::Raw>()) calls.add_text(raw->text);
    if (const auto* directive = item.as<Item::Directive>()) calls.add_text(directive->text);
    if (const auto* decl = item.as<Item::Var>()) calls.add_initialisers(decl->declarators);
    if (const auto* def = item.as<Item::Struct>()) calls.add_initialisers(def->declarators);
  }
  return calls;
}

}  // namespace

Dropped drop_unreachable(std::vector<Item>& items) {
  // Overloads share a name, and are kept or dropped together.
  std::unordered_map<std::string_view, std::vector<const Function*>> functions;
  bool has_main = false;
  for (const Item& item : items) {
    const auto* function = item.as<Item::Function>();
    if (!function) continue;
    functions[function->name].push_back(function);
    has_main |= function->name == "main" && function->body;
  }
  if (!has_main) return {};

  std::unordered_set<std::string_view> reached;
  std::vector<std::string_view> to_visit;
  const auto reach = [&](std::string_view name) {
    if (functions.contains(name) && reached.insert(name).second) to_visit.push_back(name);
  };
  reach("main");
  for (const std::string_view name : calls_outside_functions(items).functions) reach(name);
  while (!to_visit.empty()) {
    const std::string_view name = to_visit.back();
    to_visit.pop_back();
    for (const Function* function : functions[name])
      for (const std::string_view called : calls_of(*function).functions) reach(called);
  }

  Dropped dropped;
  std::vector<bool> stays(items.size(), true);
  for (std::size_t i = 0; i < items.size(); ++i) {
    const auto* function = items[i].as<Item::Function>();
    if (!function || reached.contains(function->name)) continue;
    stays[i] = false;
    dropped.had_discard |= calls_of(*function).has_discard;
  }
  std::vector<Item> kept;
  for (std::size_t i = 0; i < items.size(); ++i)
    if (stays[i]) kept.push_back(std::move(items[i]));
  items = std::move(kept);
  return dropped;
}

}  // namespace xlat::legalize
