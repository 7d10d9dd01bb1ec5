// The names that authors gave to vertex inputs, by the names that the legal text declares.
#pragma once

#include <map>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

namespace xlat::reflect {

class InputNames {
 public:
  static InputNames from_pairs(const std::vector<std::pair<std::string, std::string>>& declared_and_authored) {
    InputNames names;
    names.authored_.insert(declared_and_authored.begin(), declared_and_authored.end());
    return names;
  }

  // The name itself when it was never changed.
  std::string author(std::string_view declared) const {
    const auto found = authored_.find(declared);
    return found == authored_.end() ? std::string(declared) : found->second;
  }

 private:
  std::map<std::string, std::string, std::less<>> authored_;
};

}  // namespace xlat::reflect
