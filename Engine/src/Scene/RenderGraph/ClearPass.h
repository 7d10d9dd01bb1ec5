#pragma once

#include <string>
#include <utility>

#include "Scene/RenderGraph/Pass.h"

namespace zadaradud::rg {

struct ClearPass final : Pass {
  struct Desc : Origin {
    std::string target;
    bool transparent = false;  // to transparent black; otherwise to the scene's clear colour
  };

  explicit ClearPass(Desc d) : desc(std::move(d)) {}

  Desc desc;
};

}  // namespace zadaradud::rg
