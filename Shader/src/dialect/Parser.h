// The state of one parse, shared by the readers of items, statements and expressions. Only `parse` makes one.
//
// Each reader starts at the next token and leaves the position after what it took. One that fails returns nothing and
// leaves the position anywhere: its caller fails too, or goes back and takes raw text. No text may be read twice for
// each level that it is nested in, or a short hostile shader would take forever.
#pragma once

#include <cstddef>
#include <cstdint>
#include <optional>
#include <span>
#include <string>
#include <utility>
#include <vector>

#include "base/Result.h"
#include "dialect/Ast.h"
#include "dialect/Parse.h"
#include "source/Lexer.h"

namespace xlat::dialect::parse {

class Parser {
 public:
  // `closers` holds, for the index of each opening bracket, that of its closing one.
  Parser(std::span<const lexer::Token> tokens, std::vector<std::uint32_t> closers)
      : tokens_(tokens), closers_(std::move(closers)) {}

  Result<ast::Module, ParseError> module();

 private:
  // Items (Parse.cpp)
  std::optional<ast::Item> item();
  ast::Item precision();
  std::optional<ast::BlockDecl> interface_block(std::vector<ast::Qualifier> quals, std::size_t first);
  std::optional<ast::Function> function(std::vector<ast::Qualifier> quals, ast::TypeRef&& ret, std::size_t first);
  bool params(std::vector<ast::Param>& params);
  std::optional<ast::Param> param();
  std::optional<ast::VarDecl> global(std::vector<ast::Qualifier> quals, ast::TypeRef&& ty, std::size_t first);

  // What declarations are made of (ParseDeclarations.cpp)
  std::vector<ast::Qualifier> qualifiers(bool allow_sample);
  ast::Qualifier layout();
  bool at_qualifier_word(bool allow_sample) const;
  std::optional<ast::TypeRef> type_ref();
  // The names behind the qualifiers and the type that begin at the token `first`. With `check_suffix`, as for interface
  // variables, components after a name are dropped, and anything else there is an error about the whole declaration.
  std::optional<std::vector<ast::Declarator>> declarators(std::size_t first, bool check_suffix = false);
  bool may_repeat(std::size_t first, std::size_t end);
  bool drop_suffix(std::size_t item_start);
  std::optional<ast::VarDecl> field_decl();
  std::optional<ast::StructDef> struct_def(std::vector<ast::Qualifier> quals);

  // Statements (ParseStatements.cpp)
  std::optional<std::vector<ast::Stmt>> block_body();
  std::optional<ast::Stmt> stmt();
  std::optional<ast::Stmt> stmt_inner();
  std::optional<ast::Stmt> word_stmt();
  std::optional<ast::Stmt> simple_stmt();
  bool at_decl_start() const;
  std::optional<ast::VarDecl> local_decl();
  std::optional<ast::Stmt> if_stmt();
  std::optional<ast::Stmt> for_stmt();
  std::optional<ast::Stmt> while_stmt();
  std::optional<ast::Stmt> do_stmt();
  std::optional<ast::Stmt> switch_stmt();
  std::optional<ast::Stmt> return_stmt();
  std::optional<ast::Expr> condition();
  std::optional<ast::Stmt> branch();

  // Expressions (ParseExpressions.cpp)
  std::optional<ast::Expr> expr();
  std::optional<ast::Expr> comma(ast::Expr&& first);
  std::optional<ast::Expr> assign_inner();
  std::optional<ast::Expr> assign(ast::Expr&& target);
  std::optional<ast::Expr> ternary();
  std::optional<ast::Expr> conditional(ast::Expr&& cond);
  std::optional<ast::Expr> binary(lexer::Precedence looser);
  std::optional<ast::Expr> unary();
  std::optional<ast::Expr> unary_inner();
  std::optional<ast::Expr> cast();
  std::optional<ast::Expr> prefix();
  std::optional<ast::Expr> postfix();
  std::optional<ast::Expr> member(ast::Expr&& base);
  std::optional<ast::Expr> index(ast::Expr&& base);
  std::optional<ast::Expr> primary();
  std::optional<ast::Expr> named_primary();
  std::optional<ast::Expr> constructor();
  std::optional<std::vector<ast::Expr>> args();
  std::optional<ast::Expr> initializer_inner();
  bool dims(ast::Dims& dims);
  bool dim(ast::Dims& dims);

  // Runs a reader one level deeper, or fails it where the tree would become too deep to walk.
  template <class T>
  std::optional<T> guarded(std::optional<T> (Parser::*read)()) {
    if (nesting_ >= kMaxNesting) return std::nullopt;
    struct Level {
      explicit Level(std::uint32_t& nesting) : nesting(nesting) { ++nesting; }
      ~Level() { --nesting; }
      std::uint32_t& nesting;
    } level(nesting_);
    return (this->*read)();
  }

  bool at_end() const { return pos_ >= tokens_.size(); }
  // The token this many places on; past the end one that equals nothing.
  const lexer::Token& peek(std::size_t ahead = 0) const {
    return pos_ + ahead < tokens_.size() ? tokens_[pos_ + ahead] : kEnd;
  }
  template <class What>
  bool accept(What what) {
    if (!peek().is(what)) return false;
    ++pos_;
    return true;
  }
  // From the start of this token to the end of the last one taken. Tokens out of macros may end before they start.
  ast::Span span_from(std::size_t first) const;
  std::uint32_t last_end() const { return tokens_[pos_ - 1].end; }

  // How many tokens of a kind stand between here and the end of the enclosing brackets, outside of inner ones. Lists
  // are given their room at once by it: their elements are large to move.
  std::size_t count_ahead(lexer::TokenKind kind) const;

  // The tokens up to the next `;` or closed block, as text.
  std::string raw_tokens_text();
  std::string joined_text(std::size_t first, std::size_t end) const;

  static constexpr std::uint32_t kMaxNesting = 128;
  static constexpr std::uint32_t kMaxDepth = 256;
  static constexpr std::size_t kMaxDims = 32;
  static constexpr std::size_t kMaxRepeated = 1 << 20;
  static constexpr lexer::Token kEnd{{}, 0, 0, static_cast<lexer::TokenKind>(0xFF), 0};

  std::span<const lexer::Token> tokens_;
  std::vector<std::uint32_t> closers_;
  std::size_t pos_ = 0;
  std::uint32_t nesting_ = 0;
  std::size_t repeated_ = 0;  // bytes of qualifiers and types, once for each further name that shares them
  // Set when raw text ran past the end of its own block. The whole item then becomes raw text at once.
  bool overran_ = false;
  std::optional<ParseError> error_;
};

// Appends a token to raw text. Comments and preprocessor lines get the line breaks without which they'd swallow code.
void append_raw(std::string& text, const lexer::Token& token, bool spaced);

}  // namespace xlat::dialect::parse
