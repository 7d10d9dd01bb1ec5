// The key under which the host keeps a translated program: a digest of everything that decides what comes out.
#pragma once

#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "documents/Request.h"
#include "documents/ShaderRequest.h"

namespace xlat::cache_key {

struct StageKeyInput {
  request::StageKind kind;
  std::string_view prepared;
  std::string_view legal;
};

// 32 hexadecimal digits. `combos` are those that the texts were prepared with; their order means nothing.
std::string program_key(std::string_view identity, const request::ValidRequest& request,
                        std::vector<request::Combo> combos, std::span<const StageKeyInput> stages);

}  // namespace xlat::cache_key
