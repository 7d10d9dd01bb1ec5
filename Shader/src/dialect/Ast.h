// The one syntax tree of the translator's front half. The parser builds it from the dialect, the converter writes a
// second one that holds GLSL 450, legalization rewrites that, and the printer turns any of them into text. Its nodes
// are syntax only: they carry names and literals as texts, never resolved types.
//
// The tree is a plain value: every node owns its children and its texts. Move it; where a whole subtree must be copied,
// write the copy out: `Expr(e)`, `Stmt(s)`. Reading a node's payload:
//
//   if (auto* call = expr.as<ExprKind::Call>()) ...        // null when it is something else
//   std::visit(Overloaded{[](ExprKind::Paren& p) {...}, [](auto&) {...}}, expr.kind);
//
// Positions are half-open byte ranges of the stage's source text. Nodes made later carry what their maker gives them.
#pragma once

#include <concepts>
#include <cstdint>
#include <functional>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <utility>
#include <variant>
#include <vector>

#include "source/Lexer.h"

namespace xlat::dialect::ast {

struct Expr;
struct Stmt;

struct Span {
  std::uint32_t start = 0;
  std::uint32_t end = 0;
  bool operator==(const Span&) const = default;
};

// One owned child; copying it copies the child. An empty one is a child that is absent.
template <class T>
class Box {
 public:
  Box() = default;
  template <std::same_as<T> U>
  Box(U&& node) : node_(std::make_unique<U>(std::move(node))) {}
  Box(Box&&) noexcept = default;
  Box(const Box& other) : node_(other.node_ ? std::make_unique<T>(*other.node_) : nullptr) {}
  Box& operator=(Box&&) noexcept = default;
  Box& operator=(const Box& other) { return *this = Box(other); }

  explicit operator bool() const { return node_ != nullptr; }
  T& operator*() & { return *node_; }
  const T& operator*() const& { return *node_; }
  T&& operator*() && { return std::move(*node_); }
  T* operator->() { return node_.get(); }
  const T* operator->() const { return node_.get(); }

 private:
  std::unique_ptr<T> node_;
};

// What all nodes with alternatives share. `Self` holds the alternative that it is in the variant `kind`.
template <class Self>
struct Node {
  // The node's payload when it is a T, else null.
  template <class T>
  T* as() {
    return std::get_if<T>(&static_cast<Self*>(this)->kind);
  }
  template <class T>
  const T* as() const {
    return std::get_if<T>(&static_cast<const Self*>(this)->kind);
  }
};

// Whether a node of the type `Self`, with these alternatives, can be made of a T.
template <class T, class Self, class Kind>
concept PayloadOf = !std::same_as<std::remove_cvref_t<T>, Self> && std::constructible_from<Kind, T&&>;

template <class... F>
struct Overloaded : F... {
  using F::operator()...;
};
template <class... F>
Overloaded(F...) -> Overloaded<F...>;  // clang 14 needs it said

// Array dimensions in source order; an absent one is written `[]`.
using Dims = std::vector<std::optional<Expr>>;

struct TypeRef {
  std::string name;               // the canonical type word
  Dims dims;                      // those written after the type word itself
  const char* written = nullptr;  // the word in the source where it differs, for messages; never printed

  static TypeRef named(std::string_view name);
  // The same for a word of the source, which need not be canonical.
  static TypeRef of_word(std::string_view word);

  std::string_view word() const { return written ? std::string_view(written) : name; }
};

// Who is called.
struct Callee : Node<Callee> {
  struct Name {  // a function, built-in or the shader's own
    std::string text;
  };
  struct Ctor {  // `vec3(...)`, `float[2](...)`
    TypeRef type;
  };
  struct Cast {  // `(float)x`; the operand is the only argument
    TypeRef type;
  };

  using Kind = std::variant<Name, Ctor, Cast>;
  Kind kind;

  template <PayloadOf<Callee, Kind> T>
  Callee(T&& payload) : kind(std::forward<T>(payload)) {}
};

namespace ExprKind {
struct Number {  // as written, suffixes included
  std::string text;
};
struct Bool {
  bool value;
};
struct Ident {
  std::string text;
};
struct Paren {
  Box<Expr> inner;
};
struct Unary {  // ++ -- + - ! ~ before the operand
  lexer::Operator op;
  Box<Expr> operand;
};
struct Postfix {  // ++ -- after it
  Box<Expr> operand;
  lexer::Operator op;
};
struct Binary {
  Box<Expr> lhs;
  lexer::Operator op;
  Box<Expr> rhs;
};
struct Assign {  // `=` or a compound assignment
  Box<Expr> target;
  lexer::Operator op;
  Box<Expr> value;
};
struct Ternary {
  Box<Expr> cond;
  Box<Expr> then;
  Box<Expr> otherwise;
};
struct Comma {  // two or more
  std::vector<Expr> elements;
};
struct Call {
  Callee callee;
  std::vector<Expr> args;
};
struct Index {
  Box<Expr> base;
  Box<Expr> index;
};
struct Member {  // a field or a swizzle
  Box<Expr> base;
  std::string name;
};
struct MethodCall {
  Box<Expr> receiver;
  std::string name;
  std::vector<Expr> args;
};
struct InitList {  // `{a, b}`
  std::vector<Expr> elements;
};
struct Raw {  // printed as it is: a string, a stray character, an array size that is no expression
  std::string text;
};
}  // namespace ExprKind

struct Expr : Node<Expr> {
  using Kind = std::variant<ExprKind::Number, ExprKind::Bool, ExprKind::Ident, ExprKind::Paren, ExprKind::Unary,
                            ExprKind::Postfix, ExprKind::Binary, ExprKind::Assign, ExprKind::Ternary, ExprKind::Comma,
                            ExprKind::Call, ExprKind::Index, ExprKind::Member, ExprKind::MethodCall, ExprKind::InitList,
                            ExprKind::Raw>;

  Kind kind;
  std::uint32_t start = 0;
  std::uint32_t end = 0;
  std::uint32_t depth = 1;  // the height of the node: 1 without children

  Expr() = default;
  // The way to make any node from its payload: computes its depth.
  template <class Payload>
  requires std::constructible_from<Kind, Payload&&> Expr(Payload&& payload, std::uint32_t start, std::uint32_t end)
      : kind(std::forward<Payload>(payload)), start(start), end(end), depth(height()) {}
  Expr(Expr&&) noexcept = default;
  explicit Expr(const Expr&) = default;
  Expr& operator=(Expr&&) noexcept = default;
  Expr& operator=(const Expr&) = default;

  static Expr call(std::string_view function, std::vector<Expr> args, std::uint32_t start, std::uint32_t end);
  static Expr ctor(std::string_view type, std::vector<Expr> args, std::uint32_t start, std::uint32_t end);
  static Expr ident(std::string_view name, std::uint32_t start, std::uint32_t end);
  static Expr number(std::string_view literal, std::uint32_t start, std::uint32_t end);
  // These take their range from their operands.
  static Expr paren(Expr inner);
  static Expr binary(lexer::Operator op, Expr&& lhs, Expr&& rhs);
  static Expr member(Expr base, std::string_view name);

  // The expression without any parentheses around it.
  const Expr& peeled() const;
  Expr into_peeled() &&;

  // Whether evaluating it may change state, judged by the tree alone: every call of a named function may.
  bool has_effects() const;

 private:
  std::uint32_t height() const;
};

// `list(a, b)` is a std::vector that took its elements over; braces would copy them.
template <class T, class... Rest>
std::vector<T> list(T first, Rest... rest) {
  std::vector<T> all;
  all.reserve(1 + sizeof...(rest));
  all.push_back(std::move(first));
  (all.push_back(std::move(rest)), ...);
  return all;
}

struct Qualifier {
  struct Word {  // `uniform`, `flat`, `highp`
    std::string text;
  };
  struct Layout {  // what stands between `layout(` and `)`
    std::string text;
  };

  std::variant<Word, Layout> kind;

  bool is_word(std::string_view word) const;
};

struct Declarator {
  std::string name;
  Dims dims;  // those written after the name
  std::optional<Expr> init;
  Span span;  // of the name
};

struct VarDecl {
  std::vector<Qualifier> quals;
  TypeRef ty;
  std::vector<Declarator> declarators;
  Span span;

  // Whether this is one of its qualifier words; layouts are not looked into.
  bool has_word(std::string_view word) const;
};

struct StructDef {
  std::vector<Qualifier> quals;
  std::optional<std::string> name;
  std::vector<VarDecl> fields;
  std::vector<Declarator> declarators;  // the variables declared after the closing brace
  Span span;
};

// `uniform Name { ... } instance;`
struct BlockDecl {
  std::vector<Qualifier> quals;
  std::string name;
  std::vector<VarDecl> fields;
  std::optional<Declarator> instance;
  Span span;
};

enum class ParamDir : std::uint8_t { In, Out, InOut };

struct Param {
  std::vector<std::string> words;  // its qualifiers as written
  TypeRef ty;
  std::optional<std::string> name;
  Dims dims;  // those written after the name
  Span span;
  bool from_macro = false;  // written as DECLARE_SAMPLER2D_PARAMETER(name) or its COMPARE sister

  ParamDir dir() const;
};

struct Stmt : Node<Stmt> {
  struct Block {
    std::vector<Stmt> body;
  };
  struct Decl {
    VarDecl decl;
  };
  struct Expr {
    ast::Expr expr;
  };
  struct If {
    ast::Expr cond;
    Box<Stmt> then;
    Box<Stmt> otherwise;  // may be absent
  };
  struct For {
    Box<Stmt> init;       // a Decl or an Expr; may be absent
    Box<ast::Expr> cond;  // may be absent
    Box<ast::Expr> step;  // may be absent
    Box<Stmt> body;
  };
  struct While {
    ast::Expr cond;
    Box<Stmt> body;
  };
  struct DoWhile {
    Box<Stmt> body;
    ast::Expr cond;
  };
  struct Switch {
    ast::Expr subject;
    std::vector<Stmt> body;  // labels and statements side by side
  };
  struct Case {
    ast::Expr value;
  };
  struct Default {};
  struct Return {
    std::optional<ast::Expr> value;
    Span span;
  };
  struct Break {};
  struct Continue {};
  struct Discard {};
  struct Empty {};
  struct Raw {  // printed as it is
    std::string text;
  };
  struct Struct {
    StructDef def;
  };
  struct Group {  // several statements in the place of one, without braces; the converter makes them
    std::vector<Stmt> body;
  };

  using Kind = std::variant<Block, Decl, Expr, If, For, While, DoWhile, Switch, Case, Default, Return, Break, Continue,
                            Discard, Empty, Raw, Struct, Group>;
  Kind kind;

  Stmt() = default;  // an empty block
  template <PayloadOf<Stmt, Kind> T>
  Stmt(T&& payload) : kind(std::forward<T>(payload)) {}
  Stmt(Stmt&&) noexcept = default;
  explicit Stmt(const Stmt&) = default;
  Stmt& operator=(Stmt&&) noexcept = default;
  Stmt& operator=(const Stmt&) = default;

  // The statements inside a block, or the statement itself as the only one.
  static std::vector<Stmt> block_or_single(Stmt stmt);
};

struct Function {
  std::vector<Qualifier> quals;
  TypeRef ret;
  std::string name;
  std::vector<Param> params;
  std::optional<std::vector<Stmt>> body;  // absent for a prototype
  Span name_span;
  Span span;
};

struct Item : Node<Item> {
  struct Directive {  // a `#` line, with its continuation lines
    std::string text;
  };
  struct Annotation {  // a comment that holds settings
    std::string text;
  };
  struct Precision {  // without its `;`
    std::string text;
  };
  struct Raw {  // what the parser could not read
    std::string text;
  };
  using Struct = StructDef;
  using Var = VarDecl;
  using Block = BlockDecl;
  using Function = ast::Function;

  using Kind = std::variant<Directive, Annotation, Precision, Struct, Var, Block, Function, Raw>;
  Kind kind;

  template <PayloadOf<Item, Kind> T>
  Item(T&& payload) : kind(std::forward<T>(payload)) {}
};

struct Module {
  std::vector<Item> items;
};

// Walkers: the callback sees every expression once, a node before its children, in source order (only the condition of
// a `do` comes before its body). They pass by the dimensions inside a callee and absent dimensions.
using Visit = std::function<void(const Expr&)>;
void walk_expr(const Expr& expr, const Visit& visit);
void walk_stmt(const Stmt& stmt, const Visit& visit);
void walk_stmts(const std::vector<Stmt>& stmts, const Visit& visit);
// Without return types, the types of parameters, and what a structure or block declares after its brace.
void walk_module(const Module& module, const Visit& visit);

// The children of one node, in source order, for walks that decide themselves where to go on.
void visit_children(Expr& expr, const std::function<void(Expr&)>& visit);

// Children before their node, which the callback may replace. Depths are not computed again.
void rewrite_expr(Expr& expr, const std::function<void(Expr&)>& rewrite);

}  // namespace xlat::dialect::ast
