#include "preprocess/MacroFacts.h"

namespace xlat::preprocess {

void MacroFacts::define(std::string_view name, std::optional<std::string> value) {
  undefine(name);
  facts_.emplace(definitions_, MacroFact{std::string(name), std::move(value)});
  numbers_.emplace(name, definitions_++);
}

void MacroFacts::undefine(std::string_view name) {
  const auto known = numbers_.find(name);
  if (known == numbers_.end()) return;
  facts_.erase(known->second);
  numbers_.erase(known);
}

std::vector<MacroFact> MacroFacts::list() const {
  std::vector<MacroFact> result;
  result.reserve(facts_.size());
  for (const auto& [number, fact] : facts_) result.push_back(fact);
  return result;
}

}  // namespace xlat::preprocess
