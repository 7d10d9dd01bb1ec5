// Writes the legal text of one stage, from its converted module and the plans of the program.
#pragma once

#include <cstdint>
#include <deque>
#include <string>
#include <string_view>
#include <unordered_set>
#include <utility>
#include <vector>

#include "base/Result.h"
#include "dialect/Stage.h"
#include "documents/Request.h"
#include "legalize/Bindings.h"
#include "legalize/Block.h"
#include "legalize/Collect.h"
#include "legalize/Interface.h"
#include "legalize/Legalize.h"
#include "legalize/LegalizeError.h"

namespace xlat::legalize::stage {

// Every word of a stage's text, so that new names collide with none. The text must outlive it.
class TakenNames {
 public:
  explicit TakenNames(std::string_view text);

  bool contains(std::string_view name) const { return names_.contains(name); }
  void insert(std::string name) { names_.insert(added_.emplace_back(std::move(name))); }

 private:
  std::unordered_set<std::string_view> names_;
  std::deque<std::string> added_;
};

// The name itself or, when it is taken, with "_1", "_2" and so on behind it. Taken from now on.
std::string fresh(std::string base, TakenNames& taken);

struct StageInput {
  dialect::ConvertedStage converted;
  const collect::StageDecls& decls;
  const interface::StageInterface& interface;
  const std::vector<block::Member>& members;
  const bindings::Bindings& bindings;
  const std::vector<std::uint8_t>& planes;  // the slots with a video in two planes
  std::string_view source;                  // the prepared text
};

Result<LegalStage, error::LegalizeError> finish(StageInput input);

}  // namespace xlat::legalize::stage
