// The front half of the translator, from a shader as its author wrote it to GLSL 450, beside what the shader-language
// library then takes to compile that text.
#include <string>
#include <vector>

#include "SideBySide/SideBySide.h"
#include "backend/ShaderLanguage.h"
#include "dialect/Stage.h"
#include "dialect/TestStage.h"
#include "pipeline/TestExampleShaders.h"
#include "preprocess/Preprocess.h"

namespace xlat::dialect {
namespace {

using request::StageKind;

struct Source {
  StageKind stage;
  std::string text;
  std::vector<request::Combo> combos;
};

ConvertedStage convert(const Source& source, source::IncludeSource& includes) {
  const auto expanded = preprocess::preprocess_stage_with(source.stage, source.text, source.combos, includes);
  return *convert_parsed(source.stage, *parse_stage(source.stage, expanded->text), false, false);
}

SIDE_BY_SIDE("translate-front") {
  ExampleFiles files;
  source::CachingSource includes(files);
  std::vector<Source> sources;
  std::vector<std::string> converted;
  for (const ExampleShader& example : example_shaders()) {
    for (const StageKind stage : {StageKind::Vertex, StageKind::Fragment}) {
      sources.push_back({stage, files.text(example.name, stage), example.combos});
      converted.push_back(LegalText::of(stage, convert(sources.back(), includes).module));
    }
  }

  side_by_side::compare(
      [&] {
        for (const Source& source : sources) side_by_side::keep(convert(source, includes));
      },
      [&] {
        for (std::size_t i = 0; i < sources.size(); ++i)
          side_by_side::keep(language::compile(sources[i].stage, converted[i]));
      });
}

}  // namespace
}  // namespace xlat::dialect
