#include "legalize/Rewrite.h"

#include <algorithm>
#include <initializer_list>
#include <string_view>
#include <unordered_set>
#include <utility>

#include "base/Names.h"

namespace xlat::legalize::rewrite {
namespace {

using namespace dialect::ast;  // this file speaks of little else
using block::ReadAs;
using error::LegalizeError;
using lexer::Operator;

// An array that is read as a whole becomes a list of its elements. A stage may hold so many reads that their lists
// together would exhaust the memory.
constexpr std::uint32_t kMostElements = 4096;
constexpr std::uint32_t kMostElementsOfStage = 65536;

bool is_sampling(std::string_view function) {
  static constexpr std::string_view kFunctions[] = {"texture",        "textureLod",      "textureGrad",
                                                    "textureProj",    "textureOffset",   "textureGather",
                                                    "textureProjLod", "textureQueryLod", "textureLodOffset"};
  return std::ranges::find(kFunctions, function) != std::end(kFunctions);
}

Expr& peeled(Expr& expr) {
  Expr* inner = &expr;
  while (auto* paren = inner->as<ExprKind::Paren>()) inner = &*paren->inner;
  return *inner;
}

Expr array_of(const std::string& element, std::vector<Expr> values, Span at) {
  TypeRef type = TypeRef::named(element);
  type.dims.emplace_back(Expr::number(std::to_string(values.size()), at.start, at.end));
  return {ExprKind::Call{{Callee::Ctor{std::move(type)}}, std::move(values)}, at.start, at.end};
}

// What the author declared, made of what the block holds. An index or a member may follow.
Expr as_declared(const ReadAs& read, Expr value) {
  const Span at{value.start, value.end};
  if (!read.swizzle.empty()) value = Expr::member(std::move(value), read.swizzle);
  switch (read.conversion) {
    case ReadAs::Conversion::None:
      return value;
    case ReadAs::Conversion::NotZero: {
      Expr zero = Expr::number("0u", at.start, at.end);
      if (read.type == "bool") return Expr::paren(Expr::binary(Operator::NotEqual, std::move(value), std::move(zero)));
      zero = Expr::ctor("uvec" + read.type.substr(read.type.size() - 1), list(std::move(zero)), at.start, at.end);
      return Expr::call("notEqual", list(std::move(value), std::move(zero)), at.start, at.end);
    }
    case ReadAs::Conversion::FloatBits:
      value = Expr::call(read.type.starts_with('u') ? "uintBitsToFloat" : "intBitsToFloat", list(std::move(value)),
                         at.start, at.end);
      break;
    case ReadAs::Conversion::Constructor:
      break;
  }
  return Expr::paren(Expr::ctor(read.type, list(std::move(value)), at.start, at.end));
}

class Rewriter {
 public:
  Rewriter(Globals& globals, request::StageKind stage) : globals_(globals), stage_(stage) {}

  void item(Item& item) {
    if (auto* decl = item.as<Item::Var>()) {
      dims(decl->ty.dims);
      for (Declarator& declarator : decl->declarators) initialised(declarator);
    } else if (auto* def = item.as<Item::Struct>()) {
      for (Declarator& declarator : def->declarators) initialised(declarator);
    } else if (auto* function = item.as<Item::Function>(); function && function->body) {
      const Scope scope(*this);
      for (Param& param : function->params) dims(param.dims);
      for (const Param& param : function->params)
        if (param.name) hide(*param.name);
      stmts(*function->body);
    }
  }

  std::optional<LegalizeError> failure;  // the first

 private:
  // The names that are declared while it lives hide global ones until it ends.
  class Scope {
   public:
    explicit Scope(Rewriter& rewriter) : rewriter_(rewriter), outer_(rewriter.hiding_order_.size()) {}
    ~Scope() {
      for (auto& order = rewriter_.hiding_order_; order.size() > outer_; order.pop_back())
        rewriter_.hidden_.erase(order.back());
    }
    Scope(const Scope&) = delete;
    Scope& operator=(const Scope&) = delete;

   private:
    Rewriter& rewriter_;
    const std::size_t outer_;
  };

  // Only what is global and special can be hidden; of other names nothing is kept.
  void hide(std::string_view name) {
    const auto global = globals_.find(name);
    if (global != globals_.end() && hidden_.insert(&global->second).second) hiding_order_.push_back(&global->second);
  }

  // What an identifier stands for; null for anything without a meaning of its own here.
  template <class Kind>
  Kind* global(const Expr& expr) {
    const auto* ident = expr.as<ExprKind::Ident>();
    const auto found = ident ? globals_.find(ident->text) : globals_.end();
    if (found == globals_.end()) return nullptr;
    auto* kind = std::get_if<Kind>(&found->second);
    return kind && !hidden_.contains(&found->second) ? kind : nullptr;
  }

  void fail(LegalizeError error) {
    if (!failure) failure = std::move(error);
  }

  void refuse(std::uint8_t slot, std::string_view reason) {
    fail(LegalizeError::request("texture slot " + std::to_string(slot) +
                                " cannot be sampled as planes: " + std::string(reason)));
  }

  void dims(Dims& dims) {
    for (auto& dimension : dims)
      if (dimension) expr(*dimension);
  }

  void initialised(Declarator& declarator) {
    dims(declarator.dims);
    if (declarator.init) expr(*declarator.init);
  }

  void locals(std::vector<Declarator>& declarators) {
    for (Declarator& declarator : declarators) {
      initialised(declarator);
      hide(declarator.name);
    }
  }

  void stmts(std::vector<Stmt>& body) {
    for (Stmt& each : body) stmt(each);
  }

  void scoped(Stmt& body) {
    const Scope scope(*this);
    stmt(body);
  }

  void stmt(Stmt& stmt) {
    std::visit(Overloaded{
                   [&](Stmt::Block& s) {
                     const Scope scope(*this);
                     stmts(s.body);
                   },
                   [&](Stmt::Group& s) { stmts(s.body); },
                   [&](Stmt::Decl& s) {
                     dims(s.decl.ty.dims);
                     locals(s.decl.declarators);
                   },
                   [&](Stmt::Struct& s) { locals(s.def.declarators); }, [&](Stmt::Expr& s) { expr(s.expr); },
                   [&](Stmt::Return& s) {
                     if (s.value) expr(*s.value);
                   },
                   [&](Stmt::If& s) {
                     expr(s.cond);
                     scoped(*s.then);
                     if (s.otherwise) scoped(*s.otherwise);
                   },
                   [&](Stmt::For& s) {
                     const Scope scope(*this);
                     if (s.init) this->stmt(*s.init);
                     if (s.cond) expr(*s.cond);
                     if (s.step) expr(*s.step);
                     scoped(*s.body);
                   },
                   [&](Stmt::While& s) {
                     expr(s.cond);
                     scoped(*s.body);
                   },
                   [&](Stmt::DoWhile& s) {
                     expr(s.cond);
                     scoped(*s.body);
                   },
                   [&](Stmt::Switch& s) {
                     expr(s.subject);
                     const Scope scope(*this);
                     stmts(s.body);
                   },
                   [&](Stmt::Case& s) { expr(s.value); }, [](auto&) {},  // the others read nothing
               },
               stmt.kind);
  }

  void expr(Expr& expr) {
    if (array_read(expr) || sample(expr)) return;
    if (auto* renamed = global<Renamed>(expr)) {
      renamed->is_used = true;
      expr.as<ExprKind::Ident>()->text = renamed->name;
    } else if (auto* texture = global<Texture>(expr)) {
      if (texture->plane)
        refuse(texture->plane->slot, "the texture is used other than as the first argument of a plain sample");
    } else if (const auto* uniform = global<Uniform>(expr)) {
      read(expr, *uniform);
    } else {
      visit_children(expr, [&](Expr& child) { this->expr(child); });
    }
  }

  // The whole uniform.
  void read(Expr& name, const Uniform& uniform) {
    if (!uniform.narrowing.empty())
      name = Expr::paren(Expr::member(std::move(name), uniform.narrowing));
    else if (!uniform.count)
      name = as_declared(uniform.read, std::move(name));
    else if (uniform.read.conversion != ReadAs::Conversion::None || !uniform.read.swizzle.empty())
      read_elements(name, *uniform.count, uniform.read);
  }

  void read_elements(Expr& name, std::uint32_t count, const ReadAs& read) {
    const Span at{name.start, name.end};
    const std::string& array = name.as<ExprKind::Ident>()->text;
    if (count > kMostElements) {
      fail(LegalizeError::stage_local(stage_, at,
                                      "uniform array `" + array + "` has " + std::to_string(count) +
                                          " elements and is read as a whole: a whole read of a widened array is "
                                          "limited to " +
                                          std::to_string(kMostElements) + " elements"));
      return;
    }
    elements_ += count;
    if (elements_ > kMostElementsOfStage) {
      fail(LegalizeError::stage_local(stage_, at,
                                      "uniform arrays are read as a whole too often: all whole reads of a stage are "
                                      "limited to " +
                                          std::to_string(kMostElementsOfStage) + " elements"));
      return;
    }
    std::vector<Expr> values;
    values.reserve(count);
    for (std::uint32_t i = 0; i < count; ++i)
      values.push_back(as_declared(
          read,
          Expr(ExprKind::Index{Expr(name), Expr::number(std::to_string(i), at.start, at.end)}, at.start, at.end)));
    name = array_of(read.type, std::move(values), at);
  }

  // Reads that need no copy of the whole array. Answers whether it has dealt with the expression.
  bool array_read(Expr& expr) {
    if (auto* call = expr.as<ExprKind::MethodCall>()) {
      if (!array(*call->receiver)) return false;
      for (Expr& arg : call->args) this->expr(arg);
      return true;
    }
    if (auto* member = expr.as<ExprKind::Member>()) {  // the element's own member, which the wider one has as well
      auto* index = peeled(*member->base).as<ExprKind::Index>();
      const Uniform* vectors = index ? array(*index->base) : nullptr;
      if (!vectors || vectors->read.swizzle.empty() || vectors->read.conversion != ReadAs::Conversion::None)
        return false;
      this->expr(*index->index);
      return true;
    }
    auto* index = expr.as<ExprKind::Index>();
    if (!index) return false;

    if (auto* inner = peeled(*index->base).as<ExprKind::Index>()) {  // `numbers[i][0]` is the number itself
      const Uniform* numbers = array(*inner->base);
      if (!numbers || numbers->read.swizzle != "x") return false;
      Expr element = std::move(peeled(*index->base));
      expr = std::move(element);
      return array_read(expr);
    }
    const Uniform* uniform = array(*index->base);
    if (!uniform) return false;
    this->expr(*index->index);
    expr = as_declared(uniform->read, std::move(expr));
    return true;
  }

  const Uniform* array(Expr& expr) {
    const Uniform* uniform = global<Uniform>(peeled(expr));
    return uniform && uniform->count ? uniform : nullptr;
  }

  // A call that samples a texture of the stage. Answers whether it was one.
  bool sample(Expr& expr) {
    auto* call = expr.as<ExprKind::Call>();
    const auto* callee = call ? call->callee.as<Callee::Name>() : nullptr;
    if (!callee || call->args.empty() || !is_sampling(callee->text)) return false;
    Expr* sampled = &peeled(call->args.front());
    // Hosts bind nothing to arrays of textures, so that one stands for all elements.
    if (auto* element = sampled->as<ExprKind::Index>()) sampled = &peeled(*element->base);
    auto* texture = global<Texture>(*sampled);
    if (!texture) return false;
    if (texture->plane) {
      sample_planes(expr, *texture->plane);
      return true;
    }

    Expr name = std::move(*sampled);
    const Span at{name.start, name.end};
    Expr sampler = Expr::ident(names::sampler_name(name.as<ExprKind::Ident>()->text), at.start, at.end);
    call->args.front() =
        Expr::ctor(collect::combined_type(texture->kind), list(std::move(name), std::move(sampler)), at.start, at.end);
    for (std::size_t i = 1; i < call->args.size(); ++i) this->expr(call->args[i]);
    return true;
  }

  void sample_planes(Expr& expr, Texture::Plane& plane) {
    auto* call = expr.as<ExprKind::Call>();
    const std::string& callee = call->callee.as<Callee::Name>()->text;
    const std::size_t count = call->args.size();
    if (callee == "textureLod") return refuse(plane.slot, "a mip-level sample is not available on a video plane");
    if (count == 1) return refuse(plane.slot, "the call has no coordinate");
    if (callee != "texture") return refuse(plane.slot, '`' + callee + "` is not a plain sample");
    if (count > 2)
      return refuse(plane.slot, "the call has surplus arguments (only the texture and a coordinate are translated)");
    this->expr(call->args[1]);
    plane.is_sampled = true;
    Expr coordinate = std::move(call->args[1]);
    expr = Expr::call(plane.function, list(std::move(coordinate)), expr.start, expr.end);
  }

  Globals& globals_;
  const request::StageKind stage_;
  std::unordered_set<const Global*> hidden_;
  std::vector<const Global*> hiding_order_;
  std::uint32_t elements_ = 0;  // written out so far
};

}  // namespace

std::optional<LegalizeError> rewrite(std::vector<Item>& items, Globals& globals, request::StageKind stage) {
  Rewriter rewriter(globals, stage);
  for (Item& item : items) rewriter.item(item);
  return std::move(rewriter.failure);
}

}  // namespace xlat::legalize::rewrite
