#include "source/Lexer.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <string>

namespace xlat::lexer {
namespace {

// "Ident:a Op:+ Number:1", with a line end shown as "|".
std::string tokens_of(std::string_view text) {
  constexpr const char* kKinds[] = {"Annotation", "Directive", "Str",  "Number", "Ident", "Keyword", "TypeName",
                                    "LBrace",     "RBrace",    "Semi", "Comma",  "Op",    "Other"};
  std::string result;
  for (const Token& token : lex(text)) {
    if (!result.empty()) result += ' ';
    result += kKinds[static_cast<int>(token.kind)];
    result += ':';
    result += token.text;
    const bool is_named = !token.is(TokenKind::Op) || token.op().text() == token.text;
    EXPECT_TRUE(is_named) << token.text;
  }
  for (char& c : result) {
    if (c == '\n') c = '|';
  }
  return result;
}

TEST(Lexer, CutsTextIntoTokens) {
  const std::pair<std::string_view, std::string_view> cases[] = {
      {"", ""},
      {" \t\r\n\f // words\n/* more\n * words */", ""},
      {"const mat3x3 m; // plain", "Keyword:const TypeName:mat3 Ident:m Semi:;"},
      {"float4 break inout", "Ident:float4 Ident:break Ident:inout"},
      {"x<<=1,a&&b^^c", "Ident:x Op:<<= Number:1 Comma:, Ident:a Op:&& Ident:b Op:^^ Ident:c"},
      {"a+++-b", "Ident:a Op:++ Op:+ Op:- Ident:b"},
      {"1.5e+3f .5 2u 3. 1.2.3 1e",
       "Number:1.5e+3f Number:.5 Number:2u Number:3. Number:1.2 Number:.3 Number:1 Ident:e"},
      {"0x1Fu 0XaB 0x 7.xy", "Number:0x1Fu Number:0XaB Number:0 Ident:x Number:7. Ident:xy"},
      {"a /* b", "Ident:a Op:/ Op:* Ident:b"},
      {"/* a */ /* b", "Op:/ Op:* Ident:b"},
      {"\"a \\\" b\" \"open\n;", "Str:\"a \\\" b\" Other:\" Ident:open Semi:;"},
      {"é$", "Other:é Other:$"},
      {"// [COMBO] {\"a\":1}\r\nx //\t{}\n// [combo]\n// []",
       "Annotation:// [COMBO] {\"a\":1} Ident:x Annotation://\t{}"},
      {"#define X 1 \\\n  + 2\nx", "Directive:#define X 1 \\|  + 2 Ident:x"},
      {"#a \\\r\nb\r\n#c", "Directive:#a \\\r|b Directive:#c"},
  };
  for (auto [text, expected] : cases) EXPECT_EQ(tokens_of(text), expected) << text;
}

TEST(Lexer, TokensOfALongTextCoverItExactly) {
  constexpr std::string_view kPiece =
      "#define SCALE(x) \\\n  (x * 2.0)\nuniform vec4 g_Color; // {\"material\":\"color\"}\n"
      "/* nothing */ void main() { gl_FragColor = texSample2D(g_Texture0, v_TexCoord.xy) * 1.5e-3; \"é\" }\n";
  std::string text;
  while (text.size() < 8'000'000) text += kPiece;

  std::size_t end = 0;
  for (const Token& token : lex(text)) {
    const std::string_view gap = std::string_view(text).substr(end, token.start - end);
    ASSERT_TRUE(gap.find_first_not_of(" \n") == std::string_view::npos || gap == "\n/* nothing */ ") << gap;
    ASSERT_EQ(token.text, text.substr(token.start, token.end - token.start));
    end = token.end;
  }
  EXPECT_EQ(end, text.size() - 1);
}

TEST(Lexer, UnclosedCommentsAndStringsTakeLinearTime) {
  // With a search from each of them, either text would take minutes.
  std::string comments;
  std::string quotes = "\"";
  for (int i = 0; i < 1'000'000; ++i) {
    comments += "/* ";
    quotes += "\\\"";
  }
  EXPECT_EQ(lex(comments).size(), 2'000'000u);
  EXPECT_EQ(lex(quotes).size(), 2'000'001u);
}

TEST(Lexer, DeclarationModifiersAreConstAndTheWordsOfPrecisionAndInterpolation) {
  auto is_modifier = [](std::string_view word) { return lex(word).front().is_declaration_modifier(); };
  for (auto word : {"const", "highp", "flat", "sample", "invariant"}) EXPECT_TRUE(is_modifier(word)) << word;
  for (auto word : {"uniform", "in", "precise", "x"}) EXPECT_FALSE(is_modifier(word)) << word;
}

}  // namespace
}  // namespace xlat::lexer
