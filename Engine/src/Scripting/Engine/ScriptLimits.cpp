#include "Scripting/Engine/ScriptLimits.h"

#include <chrono>

namespace zadaradud {

std::int64_t ScriptLimits::NowNanoseconds() const {
  if (nanosecondClock) return nanosecondClock();
  return std::chrono::nanoseconds(std::chrono::steady_clock::now().time_since_epoch()).count();
}

double ScriptLimits::LogSeconds() const {
  return secondsClock ? secondsClock() : static_cast<double>(NowNanoseconds()) / 1e9;
}

}  // namespace zadaradud
