// Included files for tests, from a list in the test itself.
#pragma once

#include <map>
#include <string>
#include <string_view>

#include "source/Source.h"

namespace xlat {

class TestIncludes : public source::IncludeSource {
 public:
  TestIncludes(std::initializer_list<std::pair<const std::string, std::string>> files = {}) : files(files) {}

  source::ReadResult read(std::string_view path) override {
    ++reads;
    const auto file = files.find(std::string(path));
    if (file == files.end()) return include::IncludeError{std::string(path), include::NotFound{}};
    return std::make_shared<const std::string>(file->second);
  }

  std::map<std::string, std::string> files;
  int reads = 0;
};

}  // namespace xlat
