#include "source/Source.h"

namespace xlat::source {

ReadResult CachingSource::read(std::string_view path) {
  if (const auto known = cache_.find(path); known != cache_.end()) return known->second;
  ReadResult result = inner_.read(path);
  paths_.emplace_back(path);
  cache_.emplace(path, result);
  return result;
}

}  // namespace xlat::source
