#include "preprocess/Preprocess.h"

#include <chrono>
#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <string>

#include "SideBySide/SideBySide.h"
#include "dialect/Expand.h"
#include "pipeline/TestExampleShaders.h"

namespace xlat {
namespace {

double seconds_of_cpp(const std::filesystem::path& file) {
  const std::string command =
      "cpp -P -undef -nostdinc -w -I" ZORVANE_TESTS "/Shaders " + file.string() + " > /dev/null";
  const auto start = std::chrono::steady_clock::now();
  if (std::system(command.c_str()) != 0) std::abort();
  return std::chrono::duration<double>(std::chrono::steady_clock::now() - start).count();
}

// Two megabytes of effects to plain tokens, beside the C preprocessor without its start.
SIDE_BY_SIDE("shader-macros") {
  ExampleFiles files;
  std::string effects = "#define PATTERN 1\n#define BLEND 2\n#define SWIRL 1\n";
  for (int i = 0; i < 400; ++i)
    for (const char* name : {"tint", "ripple", "cells", "dissolve", "spectrum"})
      effects += files.text(name, request::StageKind::Fragment) + "\n#undef BARS\n#undef g_Gain\n";

  const std::filesystem::path folder = std::filesystem::temp_directory_path();
  const std::filesystem::path all = folder / "zorvane-effects.txt", none = folder / "zorvane-nothing.txt";
  std::ofstream(all) << effects;
  std::ofstream(none) << '\n';
  side_by_side::compare(
      [&] {
        const auto text = preprocess::preprocess_stage_with(request::StageKind::Fragment, effects, {}, files);
        side_by_side::keep(dialect::expand::expand(lexer::lex(text->text)).ok());
      },
      [&] { return seconds_of_cpp(all) - seconds_of_cpp(none); });
  std::filesystem::remove(all);
  std::filesystem::remove(none);
}

}  // namespace
}  // namespace xlat
