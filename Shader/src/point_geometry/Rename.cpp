#include "point_geometry/Rename.h"

#include <algorithm>
#include <string_view>
#include <unordered_set>
#include <utility>
#include <vector>

#include "source/Characters.h"

namespace xlat::point_geometry {
namespace {

using namespace dialect::ast;

bool is_zero_literal(const Expr& expr) {
  if (const auto* paren = expr.as<ExprKind::Paren>()) return is_zero_literal(*paren->inner);
  const auto* number = expr.as<ExprKind::Number>();
  return number && number->text.starts_with('0') && number->text.find_first_not_of("uU", 1) == std::string::npos;
}

class Walk {
 public:
  explicit Walk(const Renaming& renaming) : renaming_(renaming) {}

  std::optional<std::string> run(Module& module) {
    for (Item& each : module.items) item(each);
    return std::move(failure_);
  }

 private:
  // Names declared while one lives are forgotten with it.
  class Scope {
   public:
    explicit Scope(Walk& walk) : walk_(walk), size_(walk.declaring_order_.size()) {}
    Scope(const Scope&) = delete;
    Scope& operator=(const Scope&) = delete;
    ~Scope() {
      for (auto& order = walk_.declaring_order_; order.size() > size_; order.pop_back())
        walk_.locals_.erase(order.back());
    }

   private:
    Walk& walk_;
    const std::size_t size_;
  };

  void refuse(std::string reason) {
    if (!failure_) failure_ = std::move(reason);
  }

  void declare(const std::string& name) {
    if (locals_.insert(name).second) declaring_order_.push_back(name);
  }

  bool is_local(std::string_view name) const { return locals_.contains(name); }

  bool replace(std::string& name, const TextMap<std::string>& names) {
    const auto found = names.find(name);
    if (found == names.end()) return false;
    name = found->second;
    return true;
  }

  void name(std::string& name) {
    if (is_local(name)) return;
    if (renaming_.append && name == "OUT") return refuse_stream_use();
    if (!replace(name, renaming_.names)) replace(name, renaming_.types);
  }

  void refuse_stream_use() {
    refuse("point geometry supports OUT.Append(value), not RestartStrip or other stream methods");
  }

  bool is_global(const Expr& expr, std::string_view wanted) const {
    const auto* ident = expr.as<ExprKind::Ident>();
    return renaming_.append && ident && ident->text == wanted && !is_local(wanted);
  }

  void member_name(std::string& name) {
    if (renaming_.append && name == "gl_Position") name = kPositionMember;
  }

  void dims(Dims& dims) {
    for (auto& size : dims)
      if (size) expression(*size);
  }

  void type(TypeRef& type) {
    replace(type.name, renaming_.types);
    dims(type.dims);
  }

  void expression(Expr& expr) {
    if (auto* ident = expr.as<ExprKind::Ident>()) return name(ident->text);
    if (auto* method = expr.as<ExprKind::MethodCall>(); method && is_global(*method->receiver, "OUT")) {
      if (method->name != "Append" || method->args.size() != 1) return refuse_stream_use();
      expression(method->args[0]);
      expr = Expr::call(*renaming_.append, std::move(method->args), expr.start, expr.end);
      return;
    }
    if (const auto* index = expr.as<ExprKind::Index>();
        index && is_global(*index->base, "IN") && !is_zero_literal(*index->index))
      refuse("point geometry input is exactly IN[0]");
    if (auto* member = expr.as<ExprKind::Member>()) member_name(member->name);
    if (auto* call = expr.as<ExprKind::Call>()) callee(call->callee);
    visit_children(expr, [this](Expr& child) { expression(child); });
  }

  void callee(Callee& callee) {
    if (auto* function = callee.as<Callee::Name>()) name(function->text);
    if (auto* made = callee.as<Callee::Ctor>()) type(made->type);
    if (auto* cast = callee.as<Callee::Cast>()) type(cast->type);
  }

  // A variable is known from its own name on, but not to its initial value.
  void locals(std::vector<Declarator>& declarators) {
    for (Declarator& each : declarators) {
      dims(each.dims);
      if (each.init) expression(*each.init);
      declare(each.name);
    }
  }

  void globals(std::vector<Declarator>& declarators) {
    for (Declarator& each : declarators) {
      dims(each.dims);
      if (each.init) expression(*each.init);
      replace(each.name, renaming_.names);
    }
  }

  void fields(std::vector<VarDecl>& fields) {
    for (VarDecl& field : fields) {
      type(field.ty);
      for (Declarator& each : field.declarators) {
        dims(each.dims);
        member_name(each.name);
      }
    }
  }

  void function(Function& function) {
    replace(function.name, renaming_.names);
    type(function.ret);
    const Scope scope(*this);
    for (Param& param : function.params) {
      type(param.ty);
      dims(param.dims);
      if (param.name) declare(*param.name);
    }
    if (function.body) statements(*function.body);
  }

  void statements(std::vector<Stmt>& body) {
    for (Stmt& each : body) statement(each);
  }

  void scoped(Box<Stmt>& body) {
    if (!body) return;
    const Scope scope(*this);
    statement(*body);
  }

  void statement(Stmt& stmt) {
    std::visit(Overloaded{
                   [&](Stmt::Block& block) {
                     const Scope scope(*this);
                     statements(block.body);
                   },
                   [&](Stmt::Group& group) { statements(group.body); },
                   [&](Stmt::Decl& decl) {
                     type(decl.decl.ty);
                     locals(decl.decl.declarators);
                   },
                   [&](Stmt::Struct& local) {
                     fields(local.def.fields);
                     locals(local.def.declarators);
                   },
                   [&](Stmt::Expr& value) { expression(value.expr); },
                   [&](Stmt::If& branch) {
                     expression(branch.cond);
                     scoped(branch.then);
                     scoped(branch.otherwise);
                   },
                   [&](Stmt::For& loop) {
                     const Scope scope(*this);
                     if (loop.init) statement(*loop.init);
                     if (loop.cond) expression(*loop.cond);
                     if (loop.step) expression(*loop.step);
                     scoped(loop.body);
                   },
                   [&](Stmt::While& loop) {
                     expression(loop.cond);
                     scoped(loop.body);
                   },
                   [&](Stmt::DoWhile& loop) {
                     scoped(loop.body);
                     expression(loop.cond);
                   },
                   [&](Stmt::Switch& choice) {
                     expression(choice.subject);
                     const Scope scope(*this);
                     statements(choice.body);
                   },
                   [&](Stmt::Case& label) { expression(label.value); },
                   [&](Stmt::Return& result) {
                     if (result.value) expression(*result.value);
                   },
                   [](auto&) {},
               },
               stmt.kind);
  }

  void item(Item& item) {
    std::visit(Overloaded{
                   [&](VarDecl& decl) {
                     type(decl.ty);
                     globals(decl.declarators);
                   },
                   [&](StructDef& def) {
                     if (def.name) replace(*def.name, renaming_.types);
                     fields(def.fields);
                     globals(def.declarators);
                   },
                   [&](Function& code) { function(code); },
                   [&](BlockDecl& block) {
                     for (VarDecl& field : block.fields) type(field.ty);
                   },
                   [&](Item::Raw& raw) {
                     const std::string_view text = characters::trim(raw.text);
                     if (!text.empty()) refuse("unsupported point geometry declaration: " + std::string(text));
                   },
                   [](auto&) {},
               },
               item.kind);
  }

  const Renaming& renaming_;
  std::unordered_set<std::string, TextHash, std::equal_to<>> locals_;
  std::vector<std::string> declaring_order_;
  std::optional<std::string> failure_;
};

}  // namespace

std::optional<std::string> rename(Module& module, const Renaming& renaming) { return Walk(renaming).run(module); }

}  // namespace xlat::point_geometry
