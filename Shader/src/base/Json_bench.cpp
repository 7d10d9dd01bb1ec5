#include "base/Json.h"

#include <nlohmann/json.hpp>
#include <string>

#include "SideBySide/SideBySide.h"
#include "pipeline/TestExampleShaders.h"

namespace xlat::json {
namespace {

// The documents that a host sends: mostly the sources of shaders.
SIDE_BY_SIDE("shader-request") {
  ExampleFiles files;
  std::vector<std::string> documents;
  for (const ExampleShader& example : example_shaders()) {
    const auto stage = [&](request::StageKind kind) {
      return object({{"kind", string(stage_word(kind))}, {"source", string(files.text(example.name, kind))}});
    };
    documents.push_back(object(
        {{"shader_name", string(example.name)},
         {"stages", '[' + stage(request::StageKind::Vertex) + ',' + stage(request::StageKind::Fragment) + ']'}}));
  }
  constexpr int kRepeats = 200;
  const auto each = [&](auto read) {
    return [&documents, read] {
      for (int i = 0; i < kRepeats; ++i)
        for (const std::string& document : documents) side_by_side::keep(read(document));
    };
  };
  side_by_side::compare(each([](const std::string& text) { return parse(text); }),
                        each([](const std::string& text) { return nlohmann::json::parse(text); }));
}

}  // namespace
}  // namespace xlat::json
