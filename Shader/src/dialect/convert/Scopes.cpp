#include "dialect/convert/Scopes.h"

#include <utility>

namespace xlat::dialect::convert {

Scopes::Scopes() {
  constexpr std::size_t kUsualNames = 64;
  vars_.reserve(kUsualNames);
  newest_.reserve(kUsualNames);
}

void Scopes::declare(Var&& var) {
  std::size_t& newest = newest_.try_emplace(var.name, kNone).first->second;
  vars_.push_back({std::move(var), &newest, newest});
  newest = vars_.size() - 1;
}

const Var* Scopes::find(std::string_view name) const {
  const auto newest = newest_.find(name);
  return newest == newest_.end() || newest->second == kNone ? nullptr : &vars_[newest->second].var;
}

void Scopes::end_from(std::size_t start) {
  for (; vars_.size() > start; vars_.pop_back()) *vars_.back().newest = vars_.back().shadowed;
}

}  // namespace xlat::dialect::convert
