#include "base/Error.h"

#include <gtest/gtest.h>

namespace xlat::error {
namespace {

TEST(ShaderError, TextsOfEveryKind) {
  const std::pair<ShaderError, std::string> cases[] = {
      {{Request{"bad\trequest"}}, "bad request"},
      {{Include{"a.h", include::NotFound{}}}, "shader include not found: a.h"},
      {{Failed{}}, "shader failed without a diagnostic"},
      {{Failed{{}, {{{.message = "one"}, {}}, {{.message = "two"}, {}}}}},
       "error: one\n  --> shader\n\nerror: two\n  --> shader\n"},
      {{MissingEntryPoint{request::StageKind::Vertex}},
       "the vertex stage has no entry point: its source defines no `main` function"},
      {{NonFiniteDefault{"g_Speed"}}, "the default value of uniform `g_Speed` is not a finite number"},
      {{Internal{}}, "the shader layer failed internally"},
  };
  for (const auto& [error, text] : cases) EXPECT_EQ(error.text(), text);
}

TEST(ShaderError, OnlyAnUnnamedSourceFailureTakesAName) {
  const ShaderError unnamed{Failed{{}, {{{.message = "m"}, {}}}}};
  EXPECT_EQ(unnamed.named("blur").text(), "error: m\n  --> blur\n   = shader: blur\n");
  EXPECT_EQ(unnamed.named("blur").named("glow"), unnamed.named("blur"));
  EXPECT_EQ(ShaderError{Internal{}}.named("blur"), ShaderError{Internal{}});
}

TEST(ShaderError, ABrokenPromiseKeepsItsText) {
  const auto caught = [](auto broken) {
    try {
      broken();
    } catch (...) {
      return ShaderError::from_panic(std::current_exception()).text();
    }
    return std::string();
  };
  EXPECT_EQ(caught([] { expect(false, "a scope is open"); }), "the shader layer failed internally: a scope is open");
  EXPECT_EQ(caught([] { throw 1; }), "the shader layer failed internally");
}

}  // namespace
}  // namespace xlat::error
