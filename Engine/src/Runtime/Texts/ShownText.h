// What a text layer shows of a live value. Numbers stand there as people write them: 0.5, and not 0.500000.
#pragma once

#include <charconv>
#include <string>

#include "Runtime/DynamicValue.h"

namespace zadaradud {

inline std::string ShownText(const DynamicValue& value) {
  if (value.getType() != DynamicValueType::Float) return value.toString();
  char text[64];
  return {text, std::to_chars(text, text + sizeof text, value.getFloat(), std::chars_format::fixed).ptr};
}

}  // namespace zadaradud
