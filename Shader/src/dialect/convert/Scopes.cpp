#include "dialect/convert/Scopes.h"

#include <utility>

namespace xlat::dialect::convert {

Scopes::OnlyGlobals::OnlyGlobals(Scopes& scopes) : scopes_(scopes) {
  if (scopes.starts_.size() == 1) return;
  hidden_starts_.assign(scopes.starts_.begin() + 1, scopes.starts_.end());
  scopes.starts_.resize(1);
  scopes.take_from(hidden_starts_.front(), &hidden_);
}

Scopes::OnlyGlobals::~OnlyGlobals() {
  if (hidden_starts_.empty()) return;
  const std::size_t moved = scopes_.vars_.size() - hidden_starts_.front();
  for (const std::size_t start : hidden_starts_) scopes_.starts_.push_back(start + moved);
  for (auto var = hidden_.rbegin(); var != hidden_.rend(); ++var) scopes_.declare(std::move(*var));
}

void Scopes::declare(Var var) {
  const auto [newest, added] = newest_.try_emplace(var.name, kNone);
  shadowed_.push_back(std::exchange(newest->second, vars_.size()));
  vars_.push_back(std::move(var));
}

const Var* Scopes::find(std::string_view name) const {
  const auto newest = newest_.find(name);
  return newest == newest_.end() || newest->second == kNone ? nullptr : &vars_[newest->second];
}

void Scopes::take_from(std::size_t start, std::vector<Var>* taken) {
  while (vars_.size() > start) {
    newest_.find(vars_.back().name)->second = shadowed_.back();
    if (taken) taken->push_back(std::move(vars_.back()));
    vars_.pop_back();
    shadowed_.pop_back();
  }
}

}  // namespace xlat::dialect::convert
