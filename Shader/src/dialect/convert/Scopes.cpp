#include "dialect/convert/Scopes.h"

#include <utility>

namespace xlat::dialect::convert {

void Scopes::declare(Var var) {
  const auto [newest, added] = newest_.try_emplace(var.name, kNone);
  shadowed_.push_back(std::exchange(newest->second, vars_.size()));
  vars_.push_back(std::move(var));
}

const Var* Scopes::find(std::string_view name) const {
  const auto newest = newest_.find(name);
  return newest == newest_.end() || newest->second == kNone ? nullptr : &vars_[newest->second];
}

void Scopes::end_from(std::size_t start) {
  while (vars_.size() > start) {
    newest_.find(vars_.back().name)->second = shadowed_.back();
    vars_.pop_back();
    shadowed_.pop_back();
  }
}

}  // namespace xlat::dialect::convert
