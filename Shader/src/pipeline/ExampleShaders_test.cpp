#include "pipeline/TestExampleShaders.h"

#include <gmock/gmock.h>

#include "dialect/TestStage.h"
#include "preprocess/Preprocess.h"

namespace xlat {
namespace {

TEST(ExampleShaders, BecomeGlslThatTheLibraryAccepts) {
  ExampleFiles files;
  for (const ExampleShader& shader : example_shaders()) {
    for (const auto stage : {request::StageKind::Vertex, request::StageKind::Fragment}) {
      const auto output =
          preprocess::preprocess_stage_with(stage, files.text(shader.name, stage), shader.combos, files);
      ASSERT_TRUE(output) << output.error().text();
      EXPECT_THAT(output->diagnostics, testing::IsEmpty());
      const dialect::Translated translated = dialect::translate(stage, output->text);
      EXPECT_THAT(translated.errors, testing::IsEmpty()) << shader.name << ' ' << request::stage_word(stage);
      EXPECT_THAT(translated.refusals, testing::IsEmpty()) << shader.name << ' ' << request::stage_word(stage);
    }
  }
}

}  // namespace
}  // namespace xlat
