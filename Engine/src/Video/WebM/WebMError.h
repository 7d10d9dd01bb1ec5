#pragma once

#include <string>

namespace zadaradud::video {

inline constexpr const char* kZVWebMErrorDomain = "ZVWebMErrorDomain";

enum class ZVWebMErrorCode { kNotThisFormat = 1, kUnsupported = 2, kOther = 3, kCannotRead = 4 };

struct ZVWebMError {
  ZVWebMErrorCode code = ZVWebMErrorCode::kOther;
  std::string description;
  std::string formatName;  // of the codec concerned, as people call it; empty when none is known
};

}  // namespace zadaradud::video
