#include "Scripting/Engine/ScriptLimits.h"

#include <time.h>

#include <chrono>

namespace zadaradud {

std::int64_t ScriptLimits::NowNanoseconds() const {
  if (nanosecondClock) return nanosecondClock();
  timespec ran;
  clock_gettime(CLOCK_THREAD_CPUTIME_ID, &ran);
  return ran.tv_sec * 1'000'000'000 + ran.tv_nsec;
}

double ScriptLimits::LogSeconds() const {
  if (secondsClock) return secondsClock();
  return std::chrono::duration<double>(std::chrono::steady_clock::now().time_since_epoch()).count();
}

}  // namespace zadaradud
