#include "Scripting/Engine/Natives/LocalTimeOfDay.h"

#include <cmath>
#include <ctime>

namespace zadaradud {

std::optional<double> LocalTimeOfDay(std::chrono::system_clock::time_point instant) {
  constexpr double kDay = 86400;
  const auto whole = std::chrono::floor<std::chrono::seconds>(instant);
  const std::time_t seconds = std::chrono::system_clock::to_time_t(whole);
  std::tm local{};
  if (!localtime_r(&seconds, &local)) return std::nullopt;
  const double fraction = std::chrono::duration<double>(instant - whole).count();
  return std::fmod(fraction + local.tm_hour * 3600 + local.tm_min * 60 + local.tm_sec, kDay) / kDay;
}

}  // namespace zadaradud
