#include "source/Source.h"

#include <gmock/gmock.h>

#include "source/TestIncludes.h"

namespace xlat {
namespace {

using include::InvalidPathClass;

TEST(IncludePath, MustStayInsideTheShaderFiles) {
  const std::pair<std::string_view, std::optional<InvalidPathClass>> cases[] = {
      {"", InvalidPathClass::Empty},
      {std::string_view("/a\0", 3), InvalidPathClass::ContainsNul},
      {"/a.h", InvalidPathClass::Absolute},
      {"c:x.h", InvalidPathClass::DrivePrefix},
      {"a/../b.h", InvalidPathClass::ParentComponent},
      {"a/..", InvalidPathClass::ParentComponent},
      {"a/..b.h", {}},
      {"./a//b.h", {}},
      {"c", {}},
  };
  for (const auto& [path, expected] : cases) EXPECT_EQ(include::check_include_path(path), expected) << path;
}

TEST(IncludeError, Texts) {
  const auto text = [](include::IncludeErrorKind kind) { return include::IncludeError{"a\n\tb.h", kind}.text(); };
  EXPECT_EQ(text(include::NotFound{}), "shader include not found: a  b.h");
  EXPECT_EQ(text(include::NullWithLength{7}),
            "shader source read failed for a  b.h: the provider returned a null pointer with a non-zero length (7)");
  EXPECT_EQ(text(include::InvalidUtf8{}), "shader source utf-8 invalid for a  b.h");
  EXPECT_EQ(text(include::InvalidPath{InvalidPathClass::Absolute}),
            "#include path `a  b.h` is invalid: the path is absolute");
}

TEST(CachingSource, AsksOncePerPathFailuresIncluded) {
  TestIncludes files{{"a.h", "text"}};
  source::CachingSource source(files);
  EXPECT_EQ(**source.read("a.h"), "text");
  EXPECT_FALSE(source.read("b.h"));
  files.files = {{"a.h", "changed"}, {"b.h", "new"}};
  EXPECT_EQ(**source.read("a.h"), "text");
  EXPECT_EQ(source.read("b.h").error().text(), "shader include not found: b.h");
  EXPECT_EQ(files.reads, 2);
  EXPECT_THAT(source.paths_read(), testing::ElementsAre("a.h", "b.h"));
}

}  // namespace
}  // namespace xlat
