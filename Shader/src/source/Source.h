// Where the preprocessor gets the files that #include names.
#pragma once

#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "base/Result.h"
#include "base/TextMap.h"
#include "source/Include.h"

namespace xlat::source {

// Shared, so that a file which many others include is kept once.
using FileText = std::shared_ptr<const std::string>;
using ReadResult = Result<FileText, include::IncludeError>;

// Used by one thread at a time.
class IncludeSource {
 public:
  virtual ~IncludeSource() = default;

  // The whole text, valid UTF-8, of the file with this path. The path is as written in the shader, with slashes only,
  // and has passed `include::check_include_path`. The same path may be asked for again at any time.
  virtual ReadResult read(std::string_view path) = 0;
};

// Asks another source, which must outlive it, for every path at most once, failures included. One serves all stages
// of a program.
class CachingSource : public IncludeSource {
 public:
  explicit CachingSource(IncludeSource& inner) : inner_(inner) {}

  ReadResult read(std::string_view path) override;

  // Every path asked for, in the order of its first reading.
  const std::vector<std::string>& paths_read() const { return paths_; }

 private:
  IncludeSource& inner_;
  TextMap<ReadResult> cache_;
  std::vector<std::string> paths_;
};

}  // namespace xlat::source
