#include "base/Diagnostic.h"

#include <gtest/gtest.h>

namespace xlat::diagnostic {
namespace {

using request::StageKind;

TEST(Diagnostic, WithoutAnyPlaceNamesTheShader) {
  EXPECT_EQ(Diagnostic{.message = "no"}.render({}, {}), "error: no\n  --> shader\n");
}

TEST(Diagnostic, PointsAtTheCharactersOfItsSpan) {
  const std::string source = "void f()\r\n{\tü bad(x);\n}\nlast";
  const std::size_t start = source.find("bad");
  const Diagnostic diagnostic{
      .stage = StageKind::Fragment, .pass = Pass::Codegen, .span = Span{start, start + 3}, .message = "what?"};
  EXPECT_EQ(diagnostic.render("blur", source),
            "error: what?\n"
            "  --> blur.frag:2:5\n"
            "  |\n"
            "1 | void f()\n"
            "2 | { ü bad(x);\n"
            "  |     ^^^\n"
            "3 | }\n"
            "   = stage: fragment, pass: Codegen, shader: blur\n");
}

TEST(Diagnostic, ShowsTheStartOfALongSpan) {
  std::string source;
  for (int line = 1; line <= 14; ++line) source += "l" + std::to_string(line) + "\n";
  const Diagnostic diagnostic{
      .span = Span{source.find("l3"), source.find("l12") + 2}, .message = "m", .origin = "include a.h"};
  EXPECT_EQ(diagnostic.render({}, source),
            "error: m\n  --> include a.h:3:1\n  |\n2 | l2\n3 | l3\n4 | l4\n5 | l5\n6 | l6\n7 | l7\n  | ...\n8 | l8\n");
}

TEST(Diagnostic, CutsLongLinesAndMarksOnlyWhatIsShown) {
  const std::string line(200, 'x');
  const std::string shown = std::string(160, 'x') + "...";
  const auto rendered = [&](std::size_t start) {
    return Diagnostic{.span = Span{start, start + 20}, .message = "m"}.render({}, line);
  };
  EXPECT_EQ(rendered(155),
            "error: m\n  --> shader:1:156\n  |\n1 | " + shown + "\n  | " + std::string(155, ' ') + "^^^^^\n");
  EXPECT_EQ(rendered(169), "error: m\n  --> shader:1:170\n  |\n1 | " + shown + "\n");
}

TEST(Diagnostic, ASpanThatDoesNotFitTheTextShowsNoExcerpt) {
  for (const Span span : {Span{0, 9}, Span{1, 2}, Span{9, 9}}) {
    const Diagnostic diagnostic{.span = span, .message = "m"};
    EXPECT_FALSE(diagnostic.span_is_valid_for("üx"));
    EXPECT_EQ(diagnostic.render({}, "üx"), "error: m\n  --> shader\n");
  }
}

TEST(Diagnostic, Document) {
  EXPECT_EQ(diagnostics_json({}), "[]");
  const Diagnostic placed{.stage = StageKind::Vertex, .pass = Pass::Legalize, .span = Span{1, 2}, .message = "a \"b\""};
  EXPECT_EQ(diagnostics_json({placed, Diagnostic{.message = "m"}.in_generated_source(StageKind::Fragment)}),
            R"([{"stage":"Vertex","pass":"Legalize","span":{"start":1,"end":2},"message":"a \"b\"",)"
            R"("generated_source_path":null},{"stage":"Fragment","pass":null,"span":null,"message":"m",)"
            R"("generated_source_path":"generated/fragment.glsl"}])");
}

}  // namespace
}  // namespace xlat::diagnostic
