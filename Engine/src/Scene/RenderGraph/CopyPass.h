#pragma once

#include <string>
#include <utility>

#include "Scene/RenderGraph/Pass.h"

namespace zadaradud::rg {

struct CopyPass final : Pass {
  struct Desc : Origin {
    std::string source;
    std::string destination;
  };

  explicit CopyPass(Desc d) : desc(std::move(d)) {}

  Desc desc;
};

}  // namespace zadaradud::rg
