// The values that macros have for the conditions of a stage, while it is preprocessed.
#pragma once

#include <cstddef>
#include <string>
#include <string_view>

#include "base/TextMap.h"

namespace xlat::preprocess {

class MacroTable {
 public:
  void set(std::string_view name, std::string_view value) { values_.insert_or_assign(std::string(name), value); }
  void remove(std::string_view name) {
    if (const auto found = values_.find(name); found != values_.end()) values_.erase(found);
  }

  bool has(std::string_view name) const { return values_.contains(name); }

  // The value as it was defined, or null. Valid until the table changes.
  const std::string* value(std::string_view name) const {
    const auto found = values_.find(name);
    if (found == values_.end()) return nullptr;
    bytes_read_ += found->second.size();
    return &found->second;
  }

  // The length of all values handed out so far: a short line may ask for a value of megabytes, again and again.
  std::size_t bytes_read() const { return bytes_read_; }

 private:
  TextMap<std::string> values_;
  mutable std::size_t bytes_read_ = 0;
};

}  // namespace xlat::preprocess
