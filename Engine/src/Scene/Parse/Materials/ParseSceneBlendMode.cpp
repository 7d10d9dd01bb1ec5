#include "Scene/Parse/Materials/ParseSceneBlendMode.h"

#include "Utils/Log.h"

namespace zadaradud {

BlendMode ParseSceneBlendMode(std::string_view word) {
  if (word == "translucent") return BlendMode::Translucent;
  if (word == "additive") return BlendMode::Additive;
  if (word == "alphatocoverage") return BlendMode::AlphaToCoverage;
  if (word != "normal" && word != "disabled")
    ZLOG_ERROR("unknown blending '%.*s', reading it as normal", static_cast<int>(word.size()), word.data());
  return BlendMode::Normal;
}

}  // namespace zadaradud
