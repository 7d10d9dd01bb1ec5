#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <functional>
#include <memory>
#include <string>

#include "xlat_shader.h"

namespace xlat::ffi {
namespace {

using ::testing::EndsWith;
using ::testing::HasSubstr;

using Program = std::unique_ptr<XlatShaderProgram, decltype(&xlat_shader_program_free)>;

// A program whose fragment stage includes "a.h".
const std::string kIncluding =
    R"({"shader_name":"a","stages":[{"kind":"vertex","source":"void main() { gl_Position = CAST4(1); }"},)"
    R"({"kind":"fragment","source":"#include \"a.h\"\nvoid main() { gl_FragColor = CAST4(one); }"}]})";

struct Host {
  std::string data;
  bool is_null = false;
  std::size_t len = 0;
  int releases = 0;

  static XlatShaderIncludeBuffer include(const char* name, void* host) {
    EXPECT_STREQ(name, "a.h");
    auto& self = *static_cast<Host*>(host);
    const auto release = [](const uint8_t*, size_t, void* context) { ++static_cast<Host*>(context)->releases; };
    if (self.is_null) return {nullptr, self.len, release, host};
    return {reinterpret_cast<const uint8_t*>(self.data.data()), self.data.size(), release, host};
  }
};

Program compile(const std::string& request, Host& host) {
  XlatShaderProgram* program = nullptr;
  const int status = xlat_shader_compile_program(request.c_str(), Host::include, &host, &program);
  EXPECT_EQ(status == 0, program != nullptr);
  return {program, xlat_shader_program_free};
}

TEST(PlainFunctions, IncludesAreCopiedAndGivenBack) {
  Host host{.data = "const float one = 1.0;\n"};
  EXPECT_TRUE(compile(kIncluding, host)) << xlat_shader_last_error();
  EXPECT_EQ(host.releases, 1);
  EXPECT_STREQ(xlat_shader_last_error(), "no shader error");

  host = {.data = "\xFF\xFFx"};
  EXPECT_FALSE(compile(kIncluding, host));
  EXPECT_THAT(xlat_shader_last_error(), HasSubstr("shader source utf-8 invalid for"));
  EXPECT_EQ(host.releases, 1);

  host = {.is_null = true};
  EXPECT_FALSE(compile(kIncluding, host));
  EXPECT_THAT(xlat_shader_last_error(), HasSubstr("shader include not found: "));
  host.len = 7;
  EXPECT_FALSE(compile(kIncluding, host));
  EXPECT_THAT(xlat_shader_last_error(), HasSubstr("(7)"));
  EXPECT_EQ(host.releases, 0);

  XlatShaderProgram* program = nullptr;
  EXPECT_EQ(xlat_shader_compile_program(kIncluding.c_str(), nullptr, nullptr, &program), 1);
  EXPECT_THAT(xlat_shader_last_error(), HasSubstr("shader include not found: "));
}

TEST(PlainFunctions, NullsAndBadIndexesAreAnswered) {
  EXPECT_EQ(xlat_shader_compile_program(nullptr, nullptr, nullptr, nullptr), 1);
  EXPECT_STREQ(xlat_shader_last_error(), "compile request failed: the request pointer is null");
  EXPECT_EQ(xlat_shader_compile_program("{}", nullptr, nullptr, nullptr), 1);
  EXPECT_STREQ(xlat_shader_last_error(), "compile request failed: the out program pointer is null");
  xlat_shader_program_free(nullptr);

  Host host{.data = "const float one = 1.0;\n"};
  const Program program = compile(kIncluding, host);
  ASSERT_EQ(xlat_shader_program_stage_count(program.get()), 2u);
  const XlatShaderProgram* const both[] = {nullptr, program.get()};
  for (const XlatShaderProgram* each : both) {
    std::size_t words = 1;
    EXPECT_EQ(xlat_shader_program_stage_kind(each, 2), -1);
    EXPECT_EQ(xlat_shader_program_stage_target(each, 2), -1);
    EXPECT_STREQ(xlat_shader_program_stage_msl_source(each, 2), "");
    EXPECT_STREQ(xlat_shader_program_stage_metal_json(each, 2), "{}");
    EXPECT_EQ(xlat_shader_program_stage_spirv(each, 2, &words), nullptr);
    EXPECT_EQ(words, 0u);
  }
  EXPECT_STREQ(xlat_shader_program_metadata_json(nullptr), "{}");
  EXPECT_STREQ(xlat_shader_program_diagnostics_json(nullptr), "[]");
  EXPECT_THAT(xlat_shader_program_diagnostics_json(program.get()), HasSubstr("fragment stage translated"));
  EXPECT_THAT(xlat_shader_cache_identity(), testing::StartsWith("10:glslang-"));
  EXPECT_THAT(xlat_shader_cache_identity(), EndsWith("-msl2.0-untransformed"));
}

}  // namespace
}  // namespace xlat::ffi
